/*
 * Draws objects into viewpoints and turns picks back into model paths. AttachTo notes the leaf of
 * a path as a root, has BuildRep ask its view for a representation, and hangs that in the scene.
 * Drawings are numbered per session.
 */
#include "platform/visualization/KIVVisManager.h"

#include <algorithm>

#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVPathElement.h"

namespace {

// `current` is 0 outside a drawing; `count` is the last number given out.
struct Drawings {
  unsigned long current = 0, count = 0;
};

Drawings& AllDrawings() { return KIVSessionState<Drawings>(); }

}  // namespace

// A drawing begun inside another shares its number. After four drawings the next gets 5, and so
// does one nested in it.
KIVDrawing::KIVDrawing()
    : m_current(AllDrawings().current, Current() ? Current() : ++AllDrawings().count) {}

unsigned long KIVDrawing::Current() { return AllDrawings().current; }

KIVVisManager* KIVVisManager::GetVisManager() { return &KIVSessionState<KIVVisManager>(); }

KIVRep* KIVVisManager::BuildRep(const KIVModelIdentificator& identificator) {
  const KIVBaseUnknown_var object(identificator.GetObject());
  KIVExtIVisu* const view = KIVExtIVisu::Of(object);
  const KIVDrawing drawing;
  return view ? view->Show() : nullptr;
}

HRESULT KIVVisManager::AttachTo(KIVPathElement* root, KIV3DViewpoint* viewpoint) {
  if (!root || !viewpoint || root->GetSize() == 0) return E_INVALIDARG;
  KIVBaseUnknown* const object = root->GetLeafElement();
  auto& roots = viewpoint->m_roots;
  // Noted once, and before drawing, so the root stays even when there is no representation and the
  // result is E_FAIL.
  if (std::find(roots.begin(), roots.end(), object) == roots.end()) roots.emplace_back(object);
  KIVRep* const rep = BuildRep(KIVModelIdentificator(object));
  viewpoint->m_scene->AddChild(rep);
  return rep ? S_OK : E_FAIL;
}

void KIVVisManager::Detach(KIV3DViewpoint* viewpoint) {
  if (viewpoint) viewpoint->Clear();
}

HRESULT KIVVisManager::Decode(const KIVPickPath& pick, KIVPathElement& model) {
  // The topmost representation decides which object decodes the pick; an empty pick gives E_FAIL.
  const KIVRep* const top = pick.GetRep(1);
  const KIVI3DGeoVisu_var view(top ? top->GetModelObject() : nullptr);
  return view ? view->DecodeGraphic(pick, model) : E_FAIL;
}
