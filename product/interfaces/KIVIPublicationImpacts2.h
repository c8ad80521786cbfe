#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// KIVIPublicationImpacts for objects of applications that store several paths. `holder` is the
/// object with which this one was registered.
KIV_INTERFACE(KIVIPublicationImpacts2, "")
class KIVIPublicationImpacts2 : public virtual KIVBaseUnknown {
 public:
  virtual void ChangePubName(const KIVUnicodeString& newName, KIVBaseUnknown* holder,
                             const KIVBaseUnknown_var& product) = 0;
  virtual void ChangePath(KIVBaseUnknown* holder, const KIVBaseUnknown_var& product, int level) = 0;
};
