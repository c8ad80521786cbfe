#pragma once

#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/feature/KIVSpecUpkeepScope.h"

KIV_DECLARE(KIVPrdSpecUpdateAdapter)

/// Base of the features that point at something in an assembly and go out of date with it:
/// connector families, links, inputs and publications.
class KIVPrdSpecUpdateAdapter : public KIVSpecObjectExt, public KIVISpecUpdate {
  KIV_CLASS(KIVPrdSpecUpdateAdapter)

 public:
  /// When the feature has a virtual link (KIVIVirtualLinkUpdate), this updates the link first.
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;

  /// The feature is also out of date while its virtual link is.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;

  // KIVISpecUpdate shares these with KIVISpecObject.
  void SetUpToDate(unsigned char upToDate) override { KIVSpecMarkAsFound(this, upToDate); }
  int GetUpdateStamp() override { return KIVSpecObjectExt::GetUpdateStamp(); }

  int IsInactive() override;
};
