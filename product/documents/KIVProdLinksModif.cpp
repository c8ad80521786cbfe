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
    RemoveLink();
  }
}

void KIVProdLinksModif::mRefuse(KIVSetSpec&) {
  if (!m_added) {
    PrdLinkInReplay(m_holding, m_pointed);
  } else if (FAILED(KIVPrdDocServices::IsDocUsedAsProduct(m_holding, m_pointed))) {
    RemoveLink();
  }
}

void KIVProdLinksModif::RemoveLink() {
  (void)KIVPrdDocServices::RemoveProductLink(m_holding, m_pointed, 0);
}
