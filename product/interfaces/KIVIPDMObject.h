#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// An object that the data-management side knows.
KIV_INTERFACE(KIVIPDMObject, "")
class KIVIPDMObject : public virtual KIVBaseUnknown {
 public:
  /// The identifier of the object; null when it has none.
  virtual HRESULT GetIdentifier(KIVIPDMId*& identifier) = 0;

  virtual HRESULT Reserved1() = 0;
};
