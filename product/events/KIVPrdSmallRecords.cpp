#include "product/events/KIVPrdSmallRecords.h"

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/tree/KIVRedrawObject.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/services/KIVPrdPrivateServices.h"
#include "product/services/PrdRedraw.h"
#include "product/services/PrdWalks.h"

namespace {

/// A tree may have made copies since the record was taken.
void RedrawWithCopies(const KIVBaseUnknown_var& feature) {
  if (!KIVRedrawObject::AnyTree()) return;
  PrdRedraw(feature);
  if (KIVISpecObject_var(feature)) PrdForEachInstance(feature, PrdRedraw);
}

/// Whether an assembly is flexible decides who follows its reference: the assembly, or each of its
/// components.
void FindWhoFollowsLater(const KIVBaseUnknown* assembly) {
  PrdFindUpdateInputsLater(assembly);
  for (const auto& component :
       KIVSpecCopies::ListExisting(assembly, kPrdKeys.ASMPRODUCT_Component)) {
    PrdFindUpdateInputsLater(component);
  }
}

}  // namespace

KIV_DEFINE_CLASS(KIVRedrawModification, KIVSpecModification, KIVImplementation)

KIVRedrawModification::KIVRedrawModification(KIVIProduct* product) : m_product(product) {}

void KIVRedrawModification::Redo() { Redraw(false); }

void KIVRedrawModification::Refuse() { Redraw(true); }

void KIVRedrawModification::Redraw(bool undone) {
  if (!m_product || std::exchange(m_isUndone, undone) == undone) return;
  (void)KIVPrdPrivateServicesUI::RedrawVisualizeInstancesNodesOfTree(m_product);
}

KIV_DEFINE_CLASS(KIVRenamePubModification, KIVSpecModification, KIVImplementation)

KIVRenamePubModification::KIVRenamePubModification(KIVBaseUnknown* feature) : m_feature(feature) {}

void KIVRenamePubModification::Redo() { RedrawWithCopies(m_feature); }

void KIVRenamePubModification::Refuse() { RedrawWithCopies(m_feature); }

KIV_DEFINE_CLASS(KIVShapeLinksModif, KIVSpecModification, KIVImplementation)

KIVShapeLinksModif::KIVShapeLinksModif(KIVDocument* product, KIVDocument* shape,
                                       unsigned char added)
    : m_product(product), m_shape(shape), m_wasAdded(added) {}

void KIVShapeLinksModif::Redo() { SetLinked(m_wasAdded); }

void KIVShapeLinksModif::Refuse() { SetLinked(!m_wasAdded); }

// An undo has nobody to report to, so a failure leaves no error behind.
void KIVShapeLinksModif::SetLinked(bool linked) {
  if (!m_product || !m_shape) return;
  const HRESULT result = linked ? KIVPrdDocServices::AddProductLink(m_product, m_shape, 0)
                                : KIVPrdDocServices::RemoveProductLink(m_product, m_shape, 0);
  if (FAILED(result)) KIVPrdPrivateServices::ReleaseError(result);
}

KIV_DEFINE_CLASS(KIVSoftRigidModification, KIVSpecModification, KIVImplementation)

KIVSoftRigidModification::KIVSoftRigidModification(KIVIBlockMovable* movable,
                                                   unsigned char madeRigid)
    : m_movable(movable), m_wasMadeRigid(madeRigid) {}

void KIVSoftRigidModification::Redo() { SetSoft(!m_wasMadeRigid); }

void KIVSoftRigidModification::Refuse() { SetSoft(m_wasMadeRigid); }

void KIVSoftRigidModification::SetSoft(bool soft) {
  if (!m_movable) return;
  m_movable->SetSoft(soft);
  FindWhoFollowsLater(m_movable);
  PrdRedraw(m_movable);
}

KIV_DEFINE_CLASS(KIVPrdLifeCycleModification, KIVSpecModification, KIVImplementation)

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification() = default;

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification(KIVIProduct* product)
    : m_product(product) {}

void KIVPrdLifeCycleModification::Redo() {
  if (m_product) KIVPrdGhostCBManager::RemoveGhostCB(m_product);
}

void KIVPrdLifeCycleModification::Refuse() {
  if (m_product) KIVPrdGhostCBManager::AddGhostCB(m_product);
}
