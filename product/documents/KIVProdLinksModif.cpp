/*
 * Redo repeats the recorded change and undo applies its opposite, so both methods choose between
 * linking and unlinking by m_added. They work on the pair of documents that was fixed when the
 * record was made.
 */
#include "product/documents/KIVProdLinksModif.h"

#include "platform/document/KIVDocument.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdProductLinks.h"

KIV_DEFINE_CLASS(KIVProdLinksModif, KIVSpecModification, KIVImplementation)

KIVProdLinksModif::KIVProdLinksModif(KIVDocument* holding, KIVDocument* pointed,
                                     unsigned char added)
    : m_holding(holding), m_pointed(pointed), m_lock(pointed, holding), m_added(added) {}

void KIVProdLinksModif::mRedo(int, KIVSetSpec&) {
  if (m_added) {
    PrdLinkInReplay(m_holding, m_pointed);
  } else {
    (void)KIVPrdDocServices::RemoveProductLink(m_holding, m_pointed, 0);
  }
}

void KIVProdLinksModif::mRefuse(KIVSetSpec&) {
  // Undoing a removal links in the same way as redoing an addition.
  m_added ? PrdUnlinkWhenUnused(m_holding, m_pointed) : PrdLinkInReplay(m_holding, m_pointed);
}
