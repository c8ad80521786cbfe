#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVICkeParm)

/// The number that KIVIProductNumbering gave to a component's reference.
KIV_INTERFACE(KIVIAccessNumbering, "")
class KIVIAccessNumbering : public virtual KIVBaseUnknown {
 public:
  /// The number of the component. E_FAIL when it has none.
  virtual HRESULT GetNumber(KIVICkeParm_var& number) = 0;
};
