#include "product/loading/KIVPrdVisuModification.h"

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/model/KIVPrdReplayScope.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdScenes.h"

KIV_DEFINE_CLASS(KIVPrdVisuModification, KIVPrdModification, KIVImplementation)

namespace {

/// The number of the open scene; 0 when no scene is open.
int NumberOfScene(KIVBaseUnknown* product) {
  const KIVITransientModel_var scene = SceneOf(product);
  return scene ? scene->GetNumber() : 0;
}

}  // namespace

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
      m_scene(NumberOfScene(product)) {}

// Redo and Refuse restore at once which representations are shown, and not after all data is back.
// One transaction can change them several times for a product, and the views ask for the state
// after each change.

void KIVPrdVisuModification::Redo() {
  if (!m_product || m_product->IsNull() || !m_isUndone) return;
  m_isUndone = false;
  Restore(m_before, m_after);
}

void KIVPrdVisuModification::Refuse() {
  if (!m_product || m_product->IsNull() || m_isUndone) return;
  m_isUndone = true;
  Restore(m_after, m_before);
}

void KIVPrdVisuModification::WriteFields(KIVMarshalArchive& archive) const {
  PrdWriteFeature(archive, m_product.Get());
  for (const Side* const side : {&m_before, &m_after}) {
    PrdWriteFeature(archive, PrdFirstOf(side->shown.representations));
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

void KIVPrdVisuModification::Restore(const Side& from, const Side& to) {
  const KIVProductExtCalls_var product(m_product.Get());
  const bool isElsewhere = m_scene != NumberOfScene(m_product.Get());
  // When another scene is open than at the change, or the product shows something else by now, the
  // product is drawn once more after all data is back.
  if (isElsewhere || product->GetShownShapes().representations != from.shown.representations) {
    AddModificationToDocument(m_isUndone ? PrdUndo : PrdRedo);
  }
  const bool isOfScene = m_after.shown.isOfScene;
  if (isOfScene && isElsewhere) return;  // the choices of a scene end with the scene
  const KIVPrdReplayScope replay;
  PrdShownShapes shown = to.shown;
  for (std::size_t i = 0; i < to.names.size(); ++i) {
    KIVBaseUnknown_var& active = shown.representations[i + 1];
    active = PrdPresentRepOf(m_product.Get(), active, to.names[i]);
  }
  product->RestoreShownShapes(shown, isOfScene);
}

void KIVPrdVisuModification::DrawAnew() const {
  if (!m_product || m_product->IsNull()) return;
  const auto view = KIVI3DGeoVisu_var::Existing(m_product.Get());
  if (view && view->GiveRep()) view->ModifyRep(KIVModify(m_product.Get(), IID_KIVBaseUnknown));
}
