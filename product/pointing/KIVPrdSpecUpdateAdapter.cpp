#include "product/pointing/KIVPrdSpecUpdateAdapter.h"

#include "product/interfaces/KIVIVirtualLinkUpdate.h"

KIV_DEFINE_CLASS(KIVPrdSpecUpdateAdapter, KIVSpecObjectExt, KIVDataExtension)

int KIVPrdSpecUpdateAdapter::Update(const KIVBaseUnknown_var& domain) {
  if (const KIVIVirtualLinkUpdate_var link{this}) {
    // One that finds no target does not keep the feature from its own update. One that has lost it
    // for good would have that repeated for nothing.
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
