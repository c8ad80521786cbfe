#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// KIVIPublicationImpacts for objects of applications that store several paths. `holder` tells
/// which path is meant: it is the publication, connector or product whose inverse links contain
/// this object.
KIV_INTERFACE(KIVIPublicationImpacts2, "")
class KIVIPublicationImpacts2 : public virtual KIVBaseUnknown {
 public:
  virtual void ChangePubName(const KIVUnicodeString& newName, KIVBaseUnknown* holder,
                             const KIVBaseUnknown_var& product) = 0;
  virtual void ChangePath(KIVBaseUnknown* holder, const KIVBaseUnknown_var& product, int level) = 0;
};
