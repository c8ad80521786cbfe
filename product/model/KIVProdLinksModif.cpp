/*
 * Replays the adding or removing of a product link for undo and redo. mRedo repeats the recorded
 * action and mRefuse reverses it, both through AddLink and RemoveLink, with m_added telling which
 * action was recorded.
 */
#include "product/model/KIVProdLinksModif.h"

#include "platform/document/KIVDocument.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/services/KIVPrdPrivateServices.h"

KIV_DEFINE_CLASS(KIVProdLinksModif, KIVSpecModification, KIVImplementation)

KIVProdLinksModif::KIVProdLinksModif(KIVDocument* holding, KIVDocument* pointed,
                                     unsigned char added)
    : m_holding(holding), m_pointed(pointed), m_lock(pointed), m_added(added) {}

void KIVProdLinksModif::mRedo(int, KIVSetSpec&) {
  if (m_added) {
    AddLink();
  } else {
    RemoveLink();
  }
}

void KIVProdLinksModif::mRefuse(KIVSetSpec&) {
  if (!m_added) {
    // A link that was added is removed again just when IsDocUsedAsProduct fails. As long as it
    // succeeds, the holding document still needs the link.
    AddLink();
  } else if (FAILED(KIVPrdDocServices::IsDocUsedAsProduct(m_holding, m_pointed))) {
    RemoveLink();
  }
}

// A replay has nobody to tell of a failure.

void KIVProdLinksModif::AddLink() {
  const HRESULT result = KIVPrdDocServices::AddProductLink(m_holding, m_pointed, 0);
  // The error that belongs to the result is released here, as it goes no further.
  if (FAILED(result)) KIVPrdPrivateServices::ReleaseError(result);
}

void KIVProdLinksModif::RemoveLink() {
  (void)KIVPrdDocServices::RemoveProductLink(m_holding, m_pointed, 0);
}
