// How a change of activation reaches the session, when it is made and when it is replayed.

#include "product/loading/KIVPrdGhostModification.h"

#include "platform/feature/KIVISpecObject.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdWalks.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

KIVIPrdGhostInSession_var NearestInactiveAncestor(const KIVIProduct_var& product) {
  KIVIProduct_var ancestor = product->GetFatherProduct();
  while (ancestor && KIVIPrdGhost_var(ancestor)->IsActive())
    ancestor = ancestor->GetFatherProduct();
  return ancestor;
}

}  // namespace

void KIVPrdGhostServices::ManageFlagSession(const KIVIPrdGhostInSession_var& component,
                                            const KIVISpecObject_var& storingInstance, int value) {
  if (!component || !storingInstance) return;
  const bool isActive = value != 0;
  PrdForEachInstance(storingInstance, [&](const KIVBaseUnknown_var& instance) {
    KIVIRedrawEvent_var(instance)->Redraw();
    KIVIPrdGhostInSession_var(instance)->SetStateCache(isActive);
  });
  PrdForEachInstance(storingInstance, [&](const KIVBaseUnknown_var& instance) {
    const KIVIPrdGhostInSession_var occurrence(instance);
    // Below an inactive ancestor it stays out of the structure.
    const bool isInStructure = isActive && !NearestInactiveAncestor(instance);
    occurrence->SetActivatedInSession(isInStructure, /*recursive=*/1);
    if (isInStructure) occurrence->PropagateInactivation();
  });
  if (isActive) PrdForEachInstance(storingInstance, PrdResumePathsInto);
  // A link whose path ended before an inactive component would miss the next rename of that one.
  if (isActive) PrdResumePathsThrough({storingInstance});
  component->Visualize(isActive);
}

KIV_DEFINE_CLASS(KIVPrdGhostModification, KIVSpecModification, KIVImplementation)

KIVPrdGhostModification::KIVPrdGhostModification(const KIVIPrdGhostInSession_var& component,
                                                 unsigned char activated)
    : m_component(component), m_activated(activated) {}

void KIVPrdGhostModification::mRedo(int, KIVSetSpec&) {
  KIVPrdGhostServices::ManageFlagSession(
      m_component, KIVPrdPrivateServices::PrdGiveFirstInstance(m_component), m_activated);
}

void KIVPrdGhostModification::mRefuse(KIVSetSpec&) {
  KIVPrdGhostServices::ManageFlagSession(
      m_component, KIVPrdPrivateServices::PrdGiveFirstInstance(m_component), !m_activated);
}
