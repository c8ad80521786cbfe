#include "product/pointing/KIVPrdSpecUpdateAdapter.h"

#include "product/interfaces/KIVIVirtualLinkUpdate.h"

KIV_DEFINE_CLASS(KIVPrdSpecUpdateAdapter, KIVSpecObjectExt, KIVDataExtension)

int KIVPrdSpecUpdateAdapter::Update(const KIVBaseUnknown_var& domain) {
  if (const KIVIVirtualLinkUpdate_var link{this}) {
    // A link whose target is not loaded counts as up to date after this, and the feature is
    // updated. A link that has lost its target stays out of date, and the feature with it.
    (void)link->UpdateVirtualLink();
    if (!link->IsVirtualLinkUpToDate()) return 0;
  }
  return KIVSpecObjectExt::Update(domain);
}

unsigned char KIVPrdSpecUpdateAdapter::IsUpToDate(const KIVBaseUnknown_var& domain) {
  const KIVIVirtualLinkUpdate_var link(this);
  const bool isLinkUpToDate = !link || link->IsVirtualLinkUpToDate();
  return KIVSpecObjectExt::IsUpToDate(domain) && isLinkUpToDate;
}

int KIVPrdSpecUpdateAdapter::IsInactive() { return !IsActiveUpdate(); }
