// A product document and undo: after an undo or redo, it tells the views which components were
// moved, hidden or shown. This happens after all data is back.

#include <optional>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecNotification.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVAsmDocument.h"

namespace {

const KIVListValKIVBaseUnknown_var& Touched(KIVNotification* notification) {
  static const KIVListValKIVBaseUnknown_var kNone;
  auto* const step = dynamic_cast<KIVSpecNotification*>(notification);
  const KIVListValKIVBaseUnknown_var* const features = step ? step->GivePath() : nullptr;
  return features ? *features : kNone;
}

/// Whether the component is shown or hidden. Empty when the feature is no component, or was
/// deleted.
std::optional<KIVShowAttribut> ShowAttribute(const KIVBaseUnknown_var& feature) {
  constexpr int kShowAndPick = 0;
  if (!feature || feature->IsNull() || !feature->IsAKindOf("ASMPRODUCT")) return std::nullopt;
  if (!KIVISpecObject_var(feature)->GetFather()) return std::nullopt;
  const KIVIVisProperties_var properties(feature);
  if (!properties || properties->IsGeomTypeDefined(kShowAndPick) == E_FAIL) return std::nullopt;
  KIVVisPropertiesValues values;
  (void)properties->GetPropertiesAtt(values, KIVVisShow, kShowAndPick);  // not set: shown
  return values.GetShowAttr();
}

/// Moves the drawn instances of a component to their stored positions. The undo record of a move
/// does not know instances that were drawn later.
void PlaceAsStored(const KIVISpecObject_var& component) {
  for (const KIVIProduct_var& shown : PrdListVisualizableInstances(component)) {
    const auto view = KIVI3DGeoVisu_var::Existing(shown);
    const KIV3DBagRep_var bag = view ? view->GiveRep() : nullptr;
    if (!bag || bag->GetMatrix() == KIV4x4Matrix(KIVIMovable_var(shown)->GetPosition(nullptr))) {
      continue;
    }
    KIVIModelEvents_var(shown)->Dispatch(KIVPrdMovedNotification(shown));
  }
}

}  // namespace

void KIVAsmDocument::WatchUndoRedo() {
  RemoveCallbacksOn(this, Document());  // a document may be started twice
  AddCallback(this, Document(), KIVDocument::UNDO_REDO, &KIVAsmDocument::_OnUndoRedo);
  AddCallback(this, Document(), KIVDocument::BEFORE_UNDO_REDO, &KIVAsmDocument::_OnBeforeUndoRedo);
}

// Notes the components whose bag the undo or redo removes, restores or changes. Called before the
// undo or redo, while a bag that it removes still exists, and afterwards, when a bag that it
// restores is back.
void KIVAsmDocument::NoteBags(KIVNotification* step) {
  if (!PrdIsAnythingOnView()) return;
  for (const KIVBaseUnknown_var& feature : Touched(step)) {
    if (!feature || feature->IsNull() || !feature->IsAKindOf("PRDBAGREP")) continue;
    const KIVISpecObject_var owner = KIVISpecObject_var(feature)->GetFather();
    if (owner && owner->GetFather()) m_withBags.Append(owner);
  }
}

// Notes which of the components that the undo or redo will change are hidden now.
void KIVAsmDocument::_OnBeforeUndoRedo(const char*, void*, KIVNotification* step, void*, int) {
  m_wasHidden.clear();
  m_withBags.RemoveAll();
  NoteBags(step);
  for (const KIVBaseUnknown_var& feature : Touched(step)) {
    if (const auto show = ShowAttribute(feature)) m_wasHidden[feature] = *show != KIVShown;
  }
}

void KIVAsmDocument::_OnUndoRedo(const char*, void*, KIVNotification* step, void*, int) {
  const auto wasHidden = std::exchange(m_wasHidden, {});
  KIVPrdModification::ApplyUndoRedo(Document());

  NoteBags(step);
  m_withBags.RemoveDuplicates();
  for (const KIVBaseUnknown_var& component : std::exchange(m_withBags, {})) {
    if (!component->IsNull()) PlaceAsStored(component);
  }
  for (const KIVBaseUnknown_var& feature : Touched(step)) {
    // The masks on the icon of an assembly can depend on its components, for instance on their
    // positions.
    if (feature && !feature->IsNull() && feature->IsAKindOf("ASMPRODUCT")) PrdRedrawLook(feature);
    const auto before = wasHidden.find(feature);
    if (before == wasHidden.end()) continue;
    const std::optional<KIVShowAttribut> show = ShowAttribute(feature);
    if (!show || before->second == (*show != KIVShown)) continue;
    if (const KIVIModelEvents_var events = feature) {
      events->Dispatch(KIVModifyShowAttribut(feature, *show, 0, 1));
    }
  }
}
