#include "product/publications/KIVPrdPublisher.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVOtherApplications.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIAsmStartUpsFactory.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdUpgrade.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/KIVPrdPublicationExt.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublishNotifications.h"
#include "product/publications/PrdPublisher.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVPrdPublisher, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIPrdObjectPublisher, KIVPrdPublisher)

namespace {

struct PartGraphRefresh {
  bool isSuspended = false;
};

void Announce(const KIVISpecObject_var& publication, const KIVUnicodeString& name) {
  KIVPrdNewPubNotification notification(name);
  if (KIVDocument* const document = PrdDocumentOf(publication)) {
    DispatchCallbacks(document, KIVPrdNewPubCBEvent, &notification);
  }
}

/// Redraws the tree of the edited object. Documents of parts and analyses do this themselves.
void RedrawEditedObject() {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  if (!editor) return;
  KIVPathElement path = editor->GetUIActiveObject();
  if (const KIVIPartGraph_var graph = path.FindElement(IID_KIVIPartGraph)) {
    if (!KIVSessionState<PartGraphRefresh>().isSuspended) graph->Refresh();
  } else if (KIVDocument* const document = editor->GetDocument();
             document && document->IsAKindOf("KIVAnalysis")) {
    path.InitToLeafElement();
    while (const KIVBaseUnknown* const element = path.NextFatherElement()) {
      if (element->IsAKindOf("DEQFeatureLink")) PrdRedraw(element);
    }
  }
}

/// The object itself when it is a parameter or geometry, to which a path of steps can lead. For a
/// selected path (KIVPathElement) that contains a parameter, its last object. Null for anything
/// else.
KIVBaseUnknown* TechnoElementOf(KIVBaseUnknown* object) {
  if (const auto* const path = dynamic_cast<KIVPathElement*>(object->GetImpl())) {
    return path->FindElement(IID_KIVICkeParm) ? path->GetLeafElement() : nullptr;
  }
  return object->Answers<KIVICkeParm>() || object->Answers<KIVILinkableObject>() ? object : nullptr;
}

/// The path of steps from the publisher to a parameter or geometry, such as "Parameters:Mass!".
/// Empty for any other object, and when no path leads to it.
KIVUnicodeString StepsTo(KIVBaseUnknown* object, const KIVIProduct_var& publisher) {
  KIVBaseUnknown* const element = TechnoElementOf(object);
  if (!element || !KIVPrdDevelFlags::PublishParameters()) return {};
  const auto* const picked = dynamic_cast<KIVPathElement*>(object->GetImpl());
  return PrdTechnoPathTo(element, publisher,
                         picked ? picked->FindElement(IID_KIVIProduct) : nullptr);
}

bool IsOtherFeature(KIVBaseUnknown* object) {
  return object->Answers<KIVISpecObject>() && !object->Answers<KIVICkeParm>();
}

HRESULT SetTarget(const KIVISpecObject_var& publication, KIVBaseUnknown* object) {
  const KIVIPrdPublication_var editable(publication);
  if (IsOtherFeature(object)) return editable->SetObject(object);
  return editable->SetTechnoPath(StepsTo(object, publication->GetFather()));
}

/// Finds the product inside `reference` that has a connector: `owner` itself, or the product of
/// which `owner` is a copy. Empty when the connector belongs to a product outside of `reference`.
KIVISpecObject_var PlaceInside(const KIVIProduct_var& reference, const KIVIProduct_var& owner) {
  for (KIVISpecObject_var product = owner; product; product = product->GetReference()) {
    if (product->GetRootFather() == reference) return product;
  }
  // The connector may belong to the reference of a component below `reference`. Such a connector is
  // published as it is.
  const bool isReference = owner && SUCCEEDED(owner->IsReference());
  return isReference && PrdReferencesBelow(reference).contains(owner) ? owner : nullptr;
}

/// Answers the connector that the reference has itself, in place of one that an instance of the
/// reference shows. A publication of the latter would lead nowhere when the document of the
/// reference is opened alone.
KIVBaseUnknown_var InsideReference(KIVBaseUnknown* object, const KIVIProduct_var& reference) {
  if (!object->IsAKindOf("CONNECTOR")) return object;
  const KIVISpecObject_var place = PlaceInside(reference, PrdOwnerOfConnector(object));
  if (!place) return nullptr;
  for (KIVISpecObject_var connector(object); connector; connector = connector->GetReference()) {
    if (PrdOwnerOfConnector(connector) == place) return connector;
  }
  // The connector was made on the instance, and the reference has no such connector yet.
  return PrdConnectorTarget(object).ConnectTo(place);
}

bool HasShapeOf(const KIVIProduct_var& reference, const KIVISpecObject_var& face) {
  KIVListValKIVBaseUnknown_var shapes;
  for (const KIVIPrdRepresentation_var shown : PrdRepsIn(PrdMainBagOf(reference))) {
    if (shown) (void)KIVPrdRepServices::ListShapeAndRoots(shown, shapes);
  }
  for (KIVISpecObject_var owner = face; owner; owner = owner->GetFather()) {
    if (shapes.Locate(owner)) return true;
  }
  return false;
}

/// A face that is to be published, and the product that gets the connector on it: the component
/// through which the user picked the face, or else `reference` itself.
struct PickedFace {
  PickedFace(KIVBaseUnknown* object, const KIVIProduct_var& reference) {
    const auto* const picked = dynamic_cast<KIVPathElement*>(object->GetImpl());
    face = picked ? picked->GetLeafElement() : object;
    if (!face || !face->IsAKindOf("KIVGeometry")) {
      face = nullptr;
      return;
    }
    const KIVIProduct_var seenAt(picked ? picked->FindElement(IID_KIVIProduct) : nullptr);
    place = seenAt ? KIVIProduct_var(PlaceInside(reference, seenAt)) : reference;
    if (place && !HasShapeOf(place->GetReferenceProduct(), face)) place = nullptr;
  }

  KIVBaseUnknown* face;   ///< Null for any other object.
  KIVIProduct_var place;  ///< Empty when that product does not show the face.
};

/// Publishing a face needs a connector on it, which is made here. Any other object is answered as
/// it is.
KIVBaseUnknown_var ConnectorOn(KIVBaseUnknown* object, const KIVIProduct_var& reference) {
  const PickedFace picked(object, reference);
  if (!picked.face) return object;
  return picked.place ? picked.place->AddConnector(picked.face, nullptr) : nullptr;
}

/// Whether the reference can publish the object, which is no publication. Changes nothing.
bool CanPublish(KIVBaseUnknown* object, const KIVIProduct_var& reference) {
  if (object->IsAKindOf("CONNECTOR")) {
    return !!PlaceInside(reference, PrdOwnerOfConnector(object));
  }
  const PickedFace picked(object, reference);
  if (picked.face) return !!picked.place;
  return !IsOtherFeature(object) && !StepsTo(object, reference).IsEmpty();
}

}  // namespace

void ActivatePubPCS(unsigned char on) { KIVSessionState<PartGraphRefresh>().isSuspended = on; }

KIVISpecObject* CreatePublication(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name) {
  const KIVISpecObject_var product(publisher);
  if (!product || !PrdIsPublicName(name)) return nullptr;
  const KIVIContainer_var container = product->GetFeatContainer();
  const KIVIAsmStartUpsFactory_var startUps(container);
  const KIVISpecObject_var startUp = startUps ? startUps->GetPublicationStartUp() : nullptr;
  KIVISpecObject_var publication = startUp ? startUp->Instanciate(name, container) : nullptr;
  if (!publication) return nullptr;
  PrdNameNewPublication(publication, name);
  PrdDeclareListChange(publication, kPrdKeys.PUBLISHING_PubName);

  const KIVISpecAttrAccess_var attributes(product);
  const KIVISpecAttrKey_var& list = kPrdKeys.ASMPRODUCT_PubConnectors;
  if (!attributes->HasAttribute(list)) {
    // The product lacks the list of publications: adds it. When this fails, PrdAppendPublication
    // fails too.
    (void)KIVPrdUpdateStructureFromLocalR1(KIVIProduct_var(product)->GetReferenceProduct());
  }
  Announce(publication, name);
  if (FAILED(PrdAppendPublication(attributes, publication))) {
    publication->remove(0);
    return nullptr;
  }
  PrdNoteNewName(product, PrdNamed::Publication, publication, "", name);
  PrdDeclareListChange(attributes, list);
  if (const KIVIPDMLog_var log = PrdDocumentOf(publication)) {
    (void)log->LogCreation(publication.GetComponent());
  }
  return publication.Detach();
}

KIVIPrdObjectPublisher_var KIVPrdPublisher::Reference() { return PrdLoadedReferenceOf(this); }

/// Whether the publication belongs to a product below this one.
bool KIVPrdPublisher::CanReach(const KIVIPrdPublication_var& lower) {
  KIVUnicodeString path;
  int depth = 0;
  return SUCCEEDED(BuildLowerPublicationPath(this, "", PrdPublisherOf(lower), "", path, depth)) &&
         depth > 0;
}

int KIVPrdPublisher::Publish(const KIVUnicodeString& name, KIVBaseUnknown* object) {
  if (!PrdIsPublicName(name)) return PrdRefusePublication("ProductERR_827", this, name);
  const KIVIPrdObjectPublisher_var reference = Reference();
  const KIVIPrdPublication_var lower(object);
  if (!reference || (object && !(lower ? CanReach(lower) : CanPublish(object, reference)))) {
    return PrdRefusePublication("ProductERR_829", this, name);
  }

  KIVISpecObject_var publication;
  if (reference != this) {
    if (!reference->Publish(name, nullptr)) return 0;  // Publish has left the reason
  } else if (const KIVISpecObject_var taken = PrdFindPublication(this, name)) {
    Announce(taken, name);
    return PrdRefusePublication("ProductERR_828", this, name);
  } else if (!(publication = KIVISpecObject_var::Adopt(CreatePublication(this, name)))) {
    return 0;
  }

  int result = 1;
  if (lower) {
    result = PublishLowerPublication(name, PrdPublisherOf(lower), lower->GetName());
  } else if (object) {
    result = SetPublishedObject(name, object);
  }
  if (publication) {
    if (!object) PrdRedrawInstances(this);  // the tree also shows a publication without a target
    Announce(publication, name);
  }
  return result;
}

int KIVPrdPublisher::SetPublishedObject(const KIVUnicodeString& name, KIVBaseUnknown* object) {
  const KIVIPrdObjectPublisher_var reference = Reference();
  const KIVISpecObject_var publication = PrdFindPublication(this, name);
  if (!publication) return PrdRefusePublication("ProductERR_835", this, name);

  const KIVBaseUnknown_var target = object && reference ? ConnectorOn(object, reference) : nullptr;
  const KIVBaseUnknown_var inside = target ? InsideReference(target, reference) : nullptr;
  if (!inside || (reference == this && FAILED(SetTarget(publication, inside)))) {
    return PrdRefusePublication("ProductERR_829", this, name);
  }
  if (reference == this) {
    PrdRedrawInstances(this);
    RedrawEditedObject();
    return 1;
  }

  if (reference->SetPublishedObject(name, inside) != 1) return 0;
  // A copy without a target of its own shows the new target already.
  const KIVPrdPublicationExt_var shown = KIVPrdPublicationExt::Of(publication);
  if (KIVSpecIsLocalValue(publication, kPrdKeys.PUBLISHING_Pointage) == S_OK) {
    return SUCCEEDED(SetTarget(publication, target));
  }
  shown->JoinTarget();
  return 1;
}

int KIVPrdPublisher::PublishLowerPublication(const KIVUnicodeString& name,
                                             KIVIPrdObjectPublisher* lower,
                                             const KIVUnicodeString& lowerName) {
  const KIVPrdPublicationExt_var publication =
      KIVPrdPublicationExt::Of(PrdFindPublication(this, name));
  KIVUnicodeString path;
  int depth = 0;
  if (!publication || lowerName.IsEmpty() ||
      FAILED(BuildLowerPublicationPath(this, name, lower, lowerName, path, depth)) || depth == 0 ||
      FAILED(publication->SetPath(path))) {
    return PrdRefusePublication(publication ? "ProductERR_829" : "ProductERR_835", this, name);
  }
  publication->JoinTarget();
  PrdRedrawInstances(this);
  return 1;
}

int KIVPrdPublisher::Unpublish(const KIVUnicodeString& name) {
  const KIVIPrdObjectPublisher_var reference = Reference();
  if (reference && reference != this) return reference->Unpublish(name);
  KIVISpecObject_var publication;
  int position = 0;
  GetPublication(name, publication.Out(), position);
  if (!reference || !publication) return PrdRefusePublication("ProductERR_835", this, name);

  if (const KIVIPDMLog_var log = PrdDocumentOf(publication)) {
    (void)log->LogRemoval(publication.GetComponent());
  }
  // The tree nodes of publications show whether these have a target, and an undo changes that.
  for (const KIVBaseUnknown_var& upper : PrdListPublicationsAbove(publication)) {
    PrdRecordRedraw(upper);
  }
  const KIVISpecAttrAccess_var attributes(this);
  if (FAILED(PrdRemoveListed(attributes, position))) return 0;
  PrdDeclareListChange(attributes, kPrdKeys.ASMPRODUCT_PubConnectors);
  PrdRedrawInstances(this);
  return 1;
}

int KIVPrdPublisher::UnsetPublication(const KIVUnicodeString& name) {
  const KIVIPrdObjectPublisher_var reference = Reference();
  const KIVISpecObject_var publication = PrdFindPublication(this, name);
  if (!reference || !publication) return PrdRefusePublication("ProductERR_835", this, name);
  if (reference != this) {
    if (reference->UnsetPublication(name) != 1) return 0;
    if (KIVSpecIsLocalValue(publication, kPrdKeys.PUBLISHING_Pointage) == S_OK) {
      (void)KIVIPrdPublication_var(publication)->UnsetObject();
      // From now on, the copy shows the target of its reference again.
      (void)KIVSpecReset(publication, kPrdKeys.PUBLISHING_Pointage);
      (void)KIVSpecReset(publication, kPrdKeys.PUBLISHING_Etiquette);
    }
    return 1;
  }

  const auto published = KIVBaseUnknown_var::Adopt(GetPublishedObject(name));
  PrdForEachInstance(publication, [&](const KIVBaseUnknown_var& instance) {
    for (const KIVBaseUnknown_var& object : PrdListPointing(instance)) {
      if (const KIVIPublicationImpacts_var user = object) user->WarnOrDelete(published);
    }
  });
  return SUCCEEDED(KIVIPrdPublication_var(publication)->UnsetObject());
}
