#pragma once

// Records of the auto-save log, from which an operation is run again after a restart. The default
// constructors serve the reading of the log.

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

/// A component was replaced, by a product or by a file.
class KIVPrdModReplace : public KIVSpecModification {
  KIV_CLASS(KIVPrdModReplace)

 public:
  KIVPrdModReplace();
  KIVPrdModReplace(const KIVIProduct_var& old, const KIVIProduct_var& product, int allInstances);
  KIVPrdModReplace(const KIVIProduct_var& old, const KIVUnicodeString& path, int allInstances);
};

/// A new part was made.
class KIVPrdModStartup : public KIVSpecModification {
  KIV_CLASS(KIVPrdModStartup)

 public:
  KIVPrdModStartup();
  explicit KIVPrdModStartup(KIVIProduct* product);
};

/// A component was unloaded.
class KIVPrdModUnload : public KIVSpecModification {
  KIV_CLASS(KIVPrdModUnload)

 public:
  KIVPrdModUnload();
  explicit KIVPrdModUnload(const KIVIProduct_var& product);
};
