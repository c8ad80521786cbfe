#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

/// A choice of things to insert into an assembly.
KIV_INTERFACE(KIVIProductSelection, "")
class KIVIProductSelection : public virtual KIVBaseUnknown {
 public:
  /// Turns the choice into reference products that can be inserted under `father`. The choice
  /// stays.
  virtual HRESULT ExtractProducts(KIVIContainer* container, KIVIProduct* father,
                                  KIVListValKIVBaseUnknown_var*& products) = 0;

  /// The number of things chosen.
  virtual HRESULT GetSelectionCount(int& count) = 0;
};
