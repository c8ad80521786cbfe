#include "product/documents/PrdProductLinks.h"

#include "product/documents/KIVPrdDocServices.h"
#include "product/services/KIVPrdPrivateServices.h"

void PrdLinkBeforeUse(KIVDocument* pointing, KIVDocument* pointed) {
  if (!pointing || !pointed) return;
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) return;
  const HRESULT result = KIVPrdDocServices::AddProductLink(pointing, pointed, /*recordUndo=*/1);
  if (FAILED(result)) KIVPrdPrivateServices::ReleaseError(result);
}

void PrdUnlinkWhenUnused(KIVDocument* pointing, KIVDocument* pointed) {
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) return;
  const HRESULT result = KIVPrdDocServices::RemoveProductLink(pointing, pointed, /*recordUndo=*/1);
  if (FAILED(result)) KIVPrdPrivateServices::ReleaseError(result);
}
