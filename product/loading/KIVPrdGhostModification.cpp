// What happens in the session when a component is activated or deactivated, by the user or by an
// undo.

#include "product/loading/KIVPrdGhostModification.h"

#include "platform/feature/KIVISpecObject.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

KIVIPrdGhostInSession_var NearestInactiveAncestor(const KIVIProduct_var& product) {
  KIVIProduct_var ancestor = product->GetFatherProduct();
  while (ancestor && KIVIPrdGhost_var(ancestor)->IsActive())
    ancestor = ancestor->GetFatherProduct();
  return ancestor;
}

/// Updates everything that depends on the state of a component, except the views.
void FollowState(const KIVISpecObject_var& storingInstance, bool isActive) {
  if (!storingInstance) return;
  PrdForEachInstance(storingInstance, [&](const KIVBaseUnknown_var& instance) {
    KIVIRedrawEvent_var(instance)->Redraw();
    KIVIPrdGhostInSession_var(instance)->SetStateCache(isActive);
  });
  PrdForEachInstance(storingInstance, [&](const KIVBaseUnknown_var& instance) {
    const KIVIPrdGhostInSession_var occurrence(instance);
    // A component below an inactive father stays outside the structure, even if it is active
    // itself.
    const bool isInStructure = isActive && !NearestInactiveAncestor(instance);
    occurrence->SetActivatedInSession(isInStructure, /*recursive=*/1);
    if (isInStructure) occurrence->PropagateInactivation();
  });
  if (isActive) (void)PrdResumePaths(PrdListPathsInto({storingInstance}));
  // While the component was inactive, paths through it ended at its father. They are followed to
  // their end again, so that their owners hear of the component's next rename.
  if (isActive) PrdFollowPathsThatMiss({storingInstance});
}

}  // namespace

void KIVPrdGhostServices::ManageFlagSession(const KIVIPrdGhostInSession_var& component,
                                            const KIVISpecObject_var& storingInstance, int value) {
  if (!component || !storingInstance) return;
  FollowState(storingInstance, value != 0);
  component->Visualize(value != 0);
}

KIV_DEFINE_CLASS(KIVPrdGhostModification, KIVPrdModification, KIVImplementation)

KIVPrdGhostModification::KIVPrdGhostModification(const KIVIPrdGhostInSession_var& component,
                                                 unsigned char activated)
    : KIVPrdModification(KIVIProduct_var(component), nullptr, PrdForThisProduct, 1),
      m_activated(activated) {}

void KIVPrdGhostModification::Redo() {
  FollowState(KIVPrdPrivateServices::PrdGiveFirstInstance(m_product.Get()), m_activated);
  AddModificationToDocument(PrdRedo);
}

void KIVPrdGhostModification::Refuse() {
  FollowState(KIVPrdPrivateServices::PrdGiveFirstInstance(m_product.Get()), !m_activated);
  AddModificationToDocument(PrdUndo);
}

void KIVPrdGhostModification::ShowPresentState() const {
  if (m_product->IsNull()) return;
  const KIVIPrdGhostInSession_var shown(m_product.Get());
  shown->Visualize(KIVPrdGhostServices::IsActive(m_product.Get()));
}
