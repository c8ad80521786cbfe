#pragma once

#include "platform/feature/KIVISpecAttrKey.h"

KIV_DECLARE(KIVISpecObject)

/// One attribute of one feature: a pair of holder and key.
KIV_INTERFACE(KIVISpecAttribute, "")
class KIVISpecAttribute : public virtual KIVBaseUnknown {
 public:
  virtual KIVISpecObject_var GetHolder() = 0;
  virtual KIVISpecAttrKey* GetKey() = 0;
  /// Grows with every write of the attribute on this feature; 0 when there was none. Stored.
  virtual int GetStamp() = 0;
};
