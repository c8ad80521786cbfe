/*
 * Fills a viewpoint's scene with the representations of its attached roots, empties it again, and
 * prints what it holds.
 */
#include "platform/visualization/KIV3DViewer.h"

#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVVisManager.h"

KIV_DEFINE_CLASS(KIV3DViewer, KIVBaseUnknown, KIVImplementation)

KIV3DViewpoint::KIV3DViewpoint() : m_scene(KIVNew<KIV3DBagRep>()) {}

KIV3DViewpoint::~KIV3DViewpoint() { Clear(); }

void KIV3DViewpoint::ShowRoots() {
  KIVVisManager* const manager = KIVVisManager::GetVisManager();
  if (!manager) return;
  // Walks a copy, so the loop stays valid if m_roots changes while a representation is built.
  for (const KIVBaseUnknown_var& root : std::vector(m_roots)) {
    m_scene->AddChild(manager->BuildRep(KIVModelIdentificator(root)));
  }
}

// Children count from 1, so removing the first until none is left needs no index.
void KIV3DViewpoint::Clear() {
  while (KIVRep* const rep = m_scene->GetChild(1)) m_scene->RemoveChild(rep);
  // m_roots is empty before the first view is asked, while the exchanged list keeps the roots
  // alive until the loop ends.
  for (const KIVBaseUnknown_var& root : std::exchange(m_roots, {})) {
    if (KIVExtIVisu* const view = KIVExtIVisu::Of(root)) view->UnreferenceIfUnused();
  }
}

KIVUnicodeString KIV3DViewer::Print() const {
  KIVUnicodeString text;
  m_viewpoint.GetScene().ForEachChild([&](const KIVRep& root) { text += root.Print(); });
  return text;
}
