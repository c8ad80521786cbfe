#include "product/events/KIVPrdSmallRecords.h"

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"

namespace {

/// Call it when an assembly has become flexible or rigid. That decides whether the assembly itself
/// or its components go out of date with their references. The next test whether they are up to
/// date finds it out.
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
  PrdRedrawNodes(m_product);
}

KIV_DEFINE_CLASS(KIVRenamePubModification, KIVSpecModification, KIVImplementation)

KIVRenamePubModification::KIVRenamePubModification(KIVBaseUnknown* feature) : m_feature(feature) {}

void KIVRenamePubModification::Redo() { PrdRedrawNodes(m_feature); }

void KIVRenamePubModification::Refuse() { PrdRedrawNodes(m_feature); }

KIV_DEFINE_CLASS(KIVSoftRigidModification, KIVSpecModification, KIVImplementation)

KIVSoftRigidModification::KIVSoftRigidModification(KIVIBlockMovable* assembly)
    : m_assembly(assembly) {}

void KIVSoftRigidModification::Redo() { FindWhoFollowsLater(m_assembly); }

void KIVSoftRigidModification::Refuse() { FindWhoFollowsLater(m_assembly); }
