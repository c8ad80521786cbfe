#include "product/loading/KIVPrdVisuModification.h"

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/model/KIVPrdReplayScope.h"
#include "product/model/PrdScenes.h"

KIV_DEFINE_CLASS(KIVPrdVisuModification, KIVPrdModification, KIVImplementation)

KIVPrdVisuModification::Side::Side(PrdShownShapes shapes) : shown(std::move(shapes)) {
  for (const KIVIPrdRepresentation_var each : shown.representations) {
    names.push_back(each->GetName());
  }
}

KIVPrdVisuModification::KIVPrdVisuModification() = default;

KIVPrdVisuModification::KIVPrdVisuModification(KIVIProduct* product, const PrdShownShapes& before)
    : KIVPrdModification(product, nullptr, PrdForThisProduct, 1),
      m_before(before),
      m_after(KIVProductExtCalls_var(product)->GetShownShapes()),
      m_isOfScene(SceneOf(product)) {}

// In its turn, and not at the end of the step: one step may make several choices for a product, and
// the views that are told of them ask what is active.

void KIVPrdVisuModification::Redo() {
  if (!m_product || m_product->IsNull() || !m_isUndone) return;
  m_isUndone = false;
  Restore(m_after);
}

void KIVPrdVisuModification::Refuse() {
  if (!m_product || m_product->IsNull() || m_isUndone) return;
  m_isUndone = true;
  Restore(m_before);
}

void KIVPrdVisuModification::WriteFields(KIVMarshalArchive& archive) const {
  PrdWriteFeature(archive, m_product.Get());
  for (const Side* const side : {&m_before, &m_after}) {
    const auto& active = side->shown.representations;
    PrdWriteFeature(archive, active.IsEmpty() ? KIVBaseUnknown_var() : active[1]);
  }
}

void KIVPrdVisuModification::ReadFields(KIVMarshalArchive& archive) {
  m_isUndone = true;
  m_product = KIVIProduct_var(PrdReadFeature(archive)).Get();
  for (Side* const side : {&m_before, &m_after}) {
    PrdShownShapes shown;
    if (const KIVIPrdRepresentation_var active = PrdReadFeature(archive)) {
      shown.representations.Append(active);
    }
    shown.activation = shown.representations.IsEmpty() ? -1 : 1;
    *side = Side(shown);
  }
}

void KIVPrdVisuModification::Restore(const Side& side) {
  if (m_isOfScene && !SceneOf(m_product.Get())) {
    // Its choices have ended with it, but the views are told of them once more.
    return AddModificationToDocument(m_isUndone ? PrdUndo : PrdRedo);
  }
  const KIVPrdReplayScope replay;
  PrdShownShapes shown = side.shown;
  for (std::size_t i = 0; i < side.names.size(); ++i) {
    KIVBaseUnknown_var& active = shown.representations[i + 1];
    active = PrdPresentRepOf(m_product.Get(), active, side.names[i]);
  }
  KIVProductExtCalls_var(m_product.Get())->RestoreShownShapes(shown, m_isOfScene);
}

void KIVPrdVisuModification::DrawAnew() const {
  const auto view = KIVI3DGeoVisu_var::Existing(m_product.Get());
  if (view && view->GiveRep()) view->ModifyRep(KIVModify(m_product.Get(), IID_KIVBaseUnknown));
}
