// Deletes each selected object through its owner, which tells the objects that depend on it.

#include "product/clipboard/ImplementationCCP_ASM.h"
#include "product/events/PrdOnView.h"

#include <algorithm>

#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/clipboard/PrdCCPChecks.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/connectors/PrdConnectors.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdConnections.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/publications/PrdUpperPublications.h"

namespace {

/// The connection that a selected feature shows to the user, as it is stored in the reference of
/// its owner. Empty when the feature shows none.
KIVIPrdConnection_var ConnectionBehind(const KIVISpecObject_var& feature) {
  // An empty feature gives an empty father, so the test below turns away both an empty selection
  // and a feature without an owner. Products are turned away too, because they are removed as
  // components.
  const KIVISpecObject_var father = feature ? feature->GetFather() : nullptr;
  if (!father || feature->Answers<KIVIProduct>()) return nullptr;

  KIVIPrdConnection_var connection;
  if (const KIVIPrdConnection_var outer{father}) {
    PrdObjects* inner = nullptr;
    (void)outer->ListConnections(inner, IID_KIVIPrdConnection);
    // The feature under a connection may be a mere piece of it or a connection in its own right.
    // When the father lists no inner connections, the father is taken; when it lists at least one,
    // the feature itself is. Under a discipline no such choice is needed.
    connection = TakeList(inner).IsEmpty() ? father : feature;
  } else if (father->Answers<KIVIPrdDiscipline>()) {
    connection = feature;
  }
  return connection ? PrdGetConnectionReference2(connection) : nullptr;
}

int RemoveProduct(const KIVIProduct_var& product, PrdObjects& all, const KIVFormat* format) {
  // Deleting the last component of a local reference also deletes the reference. An instance in the
  // clipboard would keep it, so the clipboard is emptied.
  const bool isCut = (KIVCCP_Actor::GetCCPType() & KIVCCPCut) == KIVCCPCut;
  // This must be asked before the removal, while the product still has its place below the father.
  // A cut skips it, because emptying the clipboard would throw away the objects waiting to be
  // pasted.
  if (!isCut && IsLastInstanceOfLocalReference(product)) {
    KIVOpenClipboard();
    KIVCloseClipboard();
  }
  return KIVICutAndPastable_var(product)->Remove(all, format);
}

int RemoveRelation(const KIVISpecObject_var& relation, const KIVISpecObject_var& father) {
  // The father may be a node somewhere below the product, so the walk climbs to the nearest
  // product. That product is needed for the event; the removal itself goes through the direct
  // father.
  KIVISpecObject_var owner = father;
  while (owner && !owner->Answers<KIVIProduct>()) owner = owner->GetFather();
  if (!owner) return 0;
  // Raised before the removal, so that listeners still find the relation in place. Without an
  // interactive session no event is sent.
  if (__InteractiveMode)
    PrdRaise<KIVPrdDelete>(PrdForAllInstances, KIVIProduct_var(owner), relation);
  return SUCCEEDED(father->RemoveComponent(relation));
}

// Follows the references down to the last one, because the dead value is stored in the component
// list of that feature's father. The parameter is taken by value since the loop overwrites it.
int RemoveBroken(KIVISpecObject_var feature) {
  while (KIVISpecObject_var reference = feature->GetReference()) feature = std::move(reference);
  const KIVIProduct_var father = feature->GetFather();
  if (!father) return 0;
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  // The call names no single feature but clears the dead values of the whole list. With three
  // broken components under one father, the first call can therefore return 3.
  const int removed = KIVISpecAttrAccess_var(father)->RemoveDeadValues(components);
  KIVIRedrawEvent_var(father)->Redraw();
  return removed;
}

int RemoveConnection(const KIVIPrdConnection_var& connection) {
  // Removing a constraint also removes its connection.
  const LifeCycleObject_var constraint =
      KIVISpecAttrAccess_var(connection)->GetObject(kPrdKeys.CONNECTION_ShapeConnector);
  // The result is read from the constraint after the deletion: 1 when it is gone, 0 when something
  // kept it. The connection needs no call of its own on this path.
  if (constraint) {
    constraint->remove(0);
    return constraint->IsNull();
  }
  const KIVISpecObject_var father = KIVISpecObject_var(connection)->GetFather();
  if (const KIVIPrdDiscipline_var discipline{father}) {
    return discipline->RemovePrdConnection(connection);
  }
  // The manager stays empty when the father is no connection or has no manager yet. None is
  // created just to delete from it, and the result is then 0.
  KIVIPrdConnections_var manager;
  if (const KIVIPrdConnection_var owner{father}) {
    (void)owner->GetConnectionsManager(manager.Out(), /*create=*/0);
  }
  // A negative result is an error and must not lower the sum that Remove builds: -1 counts as 0.
  return manager ? std::max(manager->RemovePrdConnection(connection, nullptr), 0) : 0;
}

int RemovePublication(const KIVISpecObject_var& publication) {
  const KIVIProduct_var owner = publication->GetFather();
  // Publications are withdrawn by name at the reference product, not at the instance. The result
  // depends on whether the feature is really gone, so a missing publisher or name gives 0 for a
  // living publication.
  const KIVIPrdObjectPublisher_var publisher = owner ? owner->GetReferenceProduct() : nullptr;
  KIVISpecAttrAccess_var attributes(publication);
  KIVUnicodeString name;
  if (publisher && FromPubToName(attributes, name)) publisher->Unpublish(name);
  return publication->IsNull();
}

/// Also deletes a representation when its only shape is deleted. Otherwise an empty node would stay
/// in the tree.
void RemoveRepresentationsOf(const KIVISpecObject_var& shape) {
  // Has to run while the shape still exists, since the representations are found through their
  // pointers to it. The shape is still counted then: a list size of 1 means that nothing else is
  // shown, while at 2 the representation stays for the other shape.
  const KIVISpecAttrAccess_var values(shape);
  for (const KIVISpecAttrAccess_var shown :
       TakeList(values->ListPointingObjects("KIVIPrdRepresentation", kPrdKeys.PRDREP_Shapes))) {
    const KIVIProduct_var product = PrdProductAbove(shown);
    if (!product || !PrdIsReference(product) || shown->GetListSize(kPrdKeys.PRDREP_Shapes) != 1) {
      continue;
    }
    (void)product->RemoveShapeRep(KIVIPrdRepresentation_var(shown)->GetName());
  }
}

/// The editors that show any of the products.
KIVListPtr<KIVFrmEditor> EditorsShowing(const PrdObjects& objects) {
  KIVListPtr<KIVFrmEditor> editors;
  for (const KIVIProduct_var product : objects) {
    // Starts from the first instance and lists the visible ones from there, so that windows on
    // other documents are found as well, not just the one in which the user selected.
    const KIVISpecObject_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    if (!first) continue;
    for (const KIVIProduct_var& instance : PrdListVisualizableInstances(first)) {
      KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(PrdDocumentOf(instance));
      if (editor) editors.Append(editor);
    }
  }
  // Several instances often appear in one window. Three instances in a single editor would
  // otherwise give a size of 3, and Remove would take this for a deletion seen in several editors.
  editors.RemoveDuplicates();
  return editors;
}

}  // namespace

int ImplementationCCP_ASM::BoundaryRemove(PrdObjects& boundary, const PrdObjects* selection,
                                          const KIVFormat* format) const {
  if (!format) return 0;
  // Must be tested before the base class fills the list, as an empty list on entry can't be
  // recognised afterwards.
  if (boundary.IsEmpty()) MarkEmptyRemoveBoundary();
  if (ImplementationCCP_SPEC::BoundaryRemove(boundary, selection, format) == 0) return 0;
  (void)RestrictBoundaryByCCPProviders(this, boundary, selection, format);

  // The loop variable is a reference, so the connection replaces the selected feature within the
  // list. Two selected pieces of one connection then become the same entry twice, and the step
  // below reduces them to one.
  for (KIVBaseUnknown_var& object : boundary) {
    if (const KIVIPrdConnection_var connection = ConnectionBehind(object)) object = connection;
  }
  boundary.RemoveDuplicates();
  return boundary.Size();
}

int ImplementationCCP_ASM::Remove(PrdObjects& objects, const KIVFormat* format) {
  KIVListPtr<KIVFrmEditor> editors;
  // The editors are collected before the deletion, because a removed product has no instances left
  // through which to find them.
  if (KIVPrdDocServices::IsDisableMultiEditorUndoActive()) editors = EditorsShowing(objects);

  int removed = 0;
  // Iterates over a copy, since RemoveOne hands the original list on to the products, which may
  // change it. Deleting one object can also delete a later one, hence the IsNull test at each
  // turn.
  for (const KIVBaseUnknown_var& object : PrdObjects(objects)) {
    if (object && !object->IsNull()) removed += RemoveOne(object, objects, format);
  }
  // One editor keeps its history. The list is also empty when the setting is off, so nothing is
  // emptied then.
  if (editors.Size() > 1) {
    for (KIVFrmEditor* const editor : editors) editor->GetNoEngine()->Empty();
  }
  return removed;
}

// The order of the tests matters: a product is handled first, and the general deletion at the end
// takes what no earlier case has claimed. The result is the number of removed objects, 0 for
// something that is no feature.
int ImplementationCCP_ASM::RemoveOne(const KIVBaseUnknown_var& object, PrdObjects& all,
                                     const KIVFormat* format) {
  const KIVISpecObject_var feature(object);
  if (!feature) return 0;
  if (const KIVIProduct_var product{feature}) return RemoveProduct(product, all, format);

  const KIVISpecObject_var father = feature->GetFather();
  if (feature->Answers<KIVICkeRelation>()) {
    if (!father) return 0;
    // A relation stored in another container than its father leaves this chain without a return
    // and goes on to the general deletion below.
    if (father->GetFeatContainer() == feature->GetFeatContainer()) {
      return RemoveRelation(feature, father);
    }
  } else if (feature->GetImpl()->IsAKindOf("KIVSpecObject_Broken")) {
    return RemoveBroken(feature);
  } else if (const KIVIPrdConnection_var connection{feature}) {
    return RemoveConnection(connection);
  } else if (feature->GetImpl()->IsAKindOf("PUBLISHING")) {
    return RemovePublication(feature);
  } else if (const KIVIParmPublisher_var publisher{father}) {
    publisher->RemoveChild(feature);
    return feature->IsNull();
  }

  RemoveRepresentationsOf(feature);
  // The base class gets a list with this one feature. With the whole selection it would also
  // delete objects that need their own route through RemoveOne.
  PrdObjects alone{feature};
  const int removed = ImplementationCCP_SPEC::Remove(alone, format);
  PrdRedraw(feature);
  return removed;
}
