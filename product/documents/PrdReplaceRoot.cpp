#include "product/documents/PrdReplaceRoot.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVAsmDocumentCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdRemoval.h"
#include "product/model/PrdRoots.h"

namespace {

/// 0 when the new root can replace the old one. Otherwise the number of components of the old root,
/// or 1 when something else prevents it.
int ObjectionToReplacing(const KIVIProduct_var& oldRoot, const KIVISpecObject_var& newRoot) {
  if (const int children = oldRoot->GetChildrenCount()) return children;
  const KIVISpecObject_var old(oldRoot);
  return old->GetNumberOfInstances() > 0 || (old->GetFather() && newRoot->GetFather());
}

/// Moves the shape from the old root of a part to the new one. False when there is no shape.
bool MovePartShape(const KIVIProduct_var& from, const KIVIProduct_var& to) {
  if (!KIVPrdIsAProductFromKIVPart(from) || FAILED(from->IsAssociatedToShape("Any"))) return false;
  KIVILinkableObject_var shape;
  (void)from->GetShapeRep(shape, "Default", KIVRep3D, 1, /*load=*/0);
  if (!shape || to->AddShapeRepresentation(shape, "") != 1) return false;
  (void)from->RemoveShapeRep("Default");  // may fail: the old root is removed anyway
  return true;
}

void RetireRoot(const KIVISpecObject_var& oldRoot, const KIVIProduct_var& newRoot) {
  const KIVPrdRootReplacement replacement;
  if (const KIVISpecObject_var owner = oldRoot->GetFather()) {
    // when this fails, the entry disappears with the old root, which is removed below
    (void)owner->RemoveComponent(oldRoot);
    if (const KIVIProduct_var father{owner}) father->AddProduct(newRoot, nullptr);
  }
  const LifeCycleObject_var life(oldRoot);
  if (life && !life->IsNull()) life->remove(0);
}

}  // namespace

int PrdReplaceRoot(KIVDocument* document, const KIVIProduct_var& newRoot) {
  if (!document || PrdDocumentOf(newRoot) != document) return 1;
  bool standsForPart = false;
  if (const KIVIProduct_var oldRoot = PrdGiveDocRootProduct(document)) {
    if (oldRoot == newRoot) return 0;
    if (const int objection = ObjectionToReplacing(oldRoot, newRoot)) return objection;
    standsForPart = MovePartShape(oldRoot, newRoot);
    RetireRoot(oldRoot, newRoot);
  }

  const KIVIProperty_var properties(newRoot);
  properties->define_property("IsRoot", short{1});
  if (standsForPart) properties->define_property("FromKIVPart", short{1});
  if (const KIVAsmDocumentCalls_var assembly{document}) assembly->SetRootProduct(newRoot);
  KIVIProductInSession_var(newRoot)->ConnectAndVisualize(nullptr, /*redraw=*/0, /*allInstances=*/0);
  return 0;
}
