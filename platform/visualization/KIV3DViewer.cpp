#include "platform/visualization/KIV3DViewer.h"

#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVVisManager.h"

KIV_DEFINE_CLASS(KIV3DViewer, KIVBaseUnknown, KIVImplementation)

KIV3DViewpoint::KIV3DViewpoint() : scene_(KIVNew<KIV3DBagRep>()) {}

KIV3DViewpoint::~KIV3DViewpoint() { Clear(); }

void KIV3DViewpoint::ShowRoots() {
  KIVVisManager* const manager = KIVVisManager::GetVisManager();
  if (!manager) return;
  for (const KIVBaseUnknown_var& root : std::vector(roots_)) {
    scene_->AddChild(manager->BuildRep(KIVModelIdentificator(root)));
  }
}

void KIV3DViewpoint::Clear() {
  while (KIVRep* const rep = scene_->GetChild(1)) scene_->RemoveChild(rep);
  for (const KIVBaseUnknown_var& root : std::exchange(roots_, {})) {
    if (KIVExtIVisu* const view = KIVExtIVisu::Of(root)) view->UnreferenceIfUnused();
  }
}

KIVUnicodeString KIV3DViewer::Print() const {
  KIVUnicodeString text;
  viewpoint_.GetScene().ForEachChild([&](const KIVRep& root) { text += root.Print(); });
  return text;
}
