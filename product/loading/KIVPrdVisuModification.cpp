#include "product/loading/KIVPrdVisuModification.h"

#include "platform/representation/KIVIProductRep.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/model/KIVPrdReplayScope.h"

KIV_DEFINE_CLASS(KIVPrdVisuModification, KIVPrdModification, KIVImplementation)

namespace {

KIVUnicodeString NameOf(KIVIPrdRepresentation* representation) {
  return representation ? representation->GetName() : KIVUnicodeString();
}

}  // namespace

KIVPrdVisuModification::KIVPrdVisuModification() = default;

KIVPrdVisuModification::KIVPrdVisuModification(KIVIProduct* product, KIVIPrdRepresentation* before,
                                               KIVIPrdRepresentation* after, int shownBefore)
    : KIVPrdModification(product, nullptr, PrdForThisProduct, 1),
      m_before(before),
      m_after(after),
      m_nameBefore(NameOf(before)),
      m_nameAfter(NameOf(after)),
      m_shownBefore(shownBefore),
      m_shownAfter(KIVIPrdActivation_var(product)->GetShapeActivated()) {}

// In its turn, and not at the end of the step: one step may make several choices for a product, and
// the views that are told of them ask what is active.

void KIVPrdVisuModification::Redo() {
  if (!m_product || !m_isUndone) return;
  LockDocumentUndoRedo();
  m_isUndone = false;
  Switch(m_before, m_after, m_nameAfter, m_shownAfter);
}

void KIVPrdVisuModification::Refuse() {
  if (!m_product || m_isUndone) return;
  LockDocumentUndoRedo();
  m_isUndone = true;
  Switch(m_after, m_before, m_nameBefore, m_shownBefore);
}

void KIVPrdVisuModification::WriteFields(KIVMarshalArchive& archive) const {
  PrdWriteFeature(archive, m_product.Get());
  PrdWriteFeature(archive, m_before);
  PrdWriteFeature(archive, m_after);
}

void KIVPrdVisuModification::ReadFields(KIVMarshalArchive& archive) {
  m_isUndone = true;
  m_product = KIVIProduct_var(PrdReadFeature(archive)).Get();
  m_before = PrdReadFeature(archive);
  m_after = PrdReadFeature(archive);
  m_nameBefore = NameOf(m_before);
  m_nameAfter = NameOf(m_after);
  m_shownBefore = m_before ? 1 : -1;
  m_shownAfter = m_after ? 1 : -1;
}

void KIVPrdVisuModification::Switch(KIVIPrdRepresentation* from, KIVIPrdRepresentation* to,
                                    const KIVUnicodeString& name, int shown) const {
  const KIVPrdReplayScope replay;
  const KIVProductExtCalls_var product(m_product.Get());
  if (from) (void)KIVIProductRep_var(product)->SetActiveRep("");
  if (to) product->RestoreActiveRep(PrdPresentRepOf(m_product.Get(), to, name));
  product->RestoreShapeActivation(shown);
}
