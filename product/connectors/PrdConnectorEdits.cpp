/*
 * Creates and deletes connectors of a product, finds the connector or linked object that fits a
 * context, and passes news about connectors to the objects that use them. Deletion first takes the
 * connector out of its connections at every instance, then out of its product, and dispatches the
 * queued events last. The two lookups for contextual inputs share one helper, and detach what they
 * find into raw pointers that carry a reference for the caller. The warnings go from a product to
 * its connectors, from these to their publications, and on to the users of the publications.
 */
#include "product/connectors/PrdConnectorEdits.h"

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVConnectionExtCalls.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

/// The objects that use a publication of the connector.
KIVListValKIVBaseUnknown_var ListPublicationUsers(const KIVISpecAttrAccess_var& connector) {
  KIVListValKIVBaseUnknown_var users;
  // An object that uses two publications of the connector can appear twice in the list, as nothing
  // here removes duplicates.
  for (const KIVIPrdInverseLink_var publication :
       TakeList(connector->ListPointingObjects(nullptr, kPrdKeys.PUBLISHING_Pointage))) {
    if (publication) users.Append(TakeList(publication->GetInverseLinks()));
  }
  return users;
}

/// Finds the connector at which an input points, and its product as `context` shows it.
HRESULT FindInputTarget(const KIVIPrdContextInput_var& input, const KIVIProduct_var& context,
                        KIVIConnector_var& connector, KIVIProduct_var& instance) {
  if (!input || !context) return E_FAIL;
  KIVBaseUnknown_var target;
  if (const HRESULT result = input->GetObject(target.Out()); FAILED(result)) return result;
  connector = target;
  const KIVIProduct_var owner = PrdGetProductOfConnector(connector);
  // The connector may already be set when this gives E_FAIL, because its product has no instance
  // in the context. Both answers count only after a success code.
  instance = owner ? owner->FindInstance(context) : nullptr;
  return instance ? S_OK : E_FAIL;
}

}  // namespace

HRESULT KIVPrdServices::CreateConnectorByLink(const KIVIProduct_var& product,
                                              const KIVUnicodeString& path,
                                              KIVIConnector_var& connector) {
  connector = product ? product->AddConnector(nullptr, nullptr) : nullptr;
  const KIVISpecObject_var feature(connector);
  // Catches a missing product too: the connector is then null, and so is the feature made from it.
  if (!feature) return E_FAIL;
  const KIVISpecAttribute_var attribute =
      feature->AddAttribute("_TechnoLinkAttr", tk_techno, KIVAttrIn);
  if (!attribute) return E_FAIL;
  // The attribute has to exist by now, since SetPath finds it by its key. The path is not stored
  // as given: PrdStepsMeantToday converts it first, for this product.
  return KIVISpecAttrTechno_var(feature)->SetPath(attribute->GetKey(),
                                                  PrdStepsMeantToday(product, path));
}

void KIVPrdPrivateServices::AddPathToConnection(const KIVIConnection_var& connection,
                                                const KIVUnicodeString& familyPath,
                                                const KIVIPrdObjectPublisher_var& publisher,
                                                const KIVUnicodeString& publicName) {
  // A connection without this interface stays as it is, and the caller gets no sign of it.
  if (const KIVConnectionExtCalls_var paths{connection}) {
    paths->AddPublicPath(familyPath, publisher, publicName);
  }
}

void KIVPrdPrivateServices::DeleteConnector(const KIVIConnector_var& connector) {
  // Deletion starts from the reference, so a call with a copy removes the connector from the
  // product that defines it, and not just from the place where the copy is shown.
  const KIVISpecObject_var reference(KIVAsmGetReferenceCtor(connector));
  if (!reference) return;
  // Connections can point at any instance, so each one is detached separately. This comes before
  // the removal below because the connections are found through the links that lead to the
  // connector.
  PrdForEachInstance(reference, [](const KIVIConnector_var& each) {
    RemoveConnectorFromPointingConnections(each);
  });
  // Asks the feature for its father: while the product is switched off, the connector does not name
  // it.
  if (const KIVISpecObject_var product = reference->GetFather()) {
    (void)KIVISpecAttrAccess_var(product)->RemoveSpecObject(kPrdKeys.ASMPRODUCT_Connectors,
                                                            reference);
    // Holds the single attribute that the instances of the product have to take over after the
    // removal.
    KIVListValKIVISpecAttribute_var connectors{product->GetAttribute("_Connectors")};
    (void)product->SynchronizeAllInstances(&connectors);
  }
  // Delivers the events that RemoveConnectorFromPointingConnections queued, now that the connector
  // has left its product. It also runs when the feature has no father, as connections may have
  // been queued all the same.
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdReconnectOrGo);
}

void RemoveConnectorFromPointingConnections(const KIVIConnector_var& connector) {
  for (const KIVIConnection_var connection :
       TakeList(PrdGiveInverseLinkObjects(connector, "KIVIConnection"))) {
    // Queue the connection before RemoveConnector, after which the connector no longer knows it.
    KIVGetConnectorEventDispatcher()->AddConnection(connection, PrdReconnectOrGo, nullptr);
    // The inverse link tells which connection uses the connector, but not in which family, so the
    // removal is tried in each.
    for (const KIVUnicodeString& family : TakeList(connection->ListFamilies())) {
      connection->RemoveConnector(connector, family);
    }
  }
}

// Null is a normal answer here and not an error. The callers in this file hand the result straight
// to TakeList, so that the list is released after use.
KIVListValKIVBaseUnknown_var* GetConnectorsFromProduct(const KIVIProduct_var& product) {
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_Connectors;
  // This is called for every instance when its document is opened or closed, and few instances have
  // connectors.
  if (KIVSpecStructure::SizeOf(product, key) <= 0) return nullptr;
  return KIVISpecAttrAccess_var(product)->ListValues(key, "KIVIConnector");
}

KIVListValKIVBaseUnknown_var PrdListConnectorsOfBothKinds(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var connectors = TakeList(GetConnectorsFromProduct(product));
  // A product without a manager simply gives its own connectors. Otherwise the manager adds to the
  // same list, which keeps the virtual ones behind them.
  if (const auto manager = KIVIPrdVConnectors_var::Existing(product)) {
    (void)manager->ListConnectors(connectors, PrdVirtualConnectors);
  }
  return connectors;
}

HRESULT KIVPrdRealPrivateServices::FindRightConnectorForContext(
    const KIVIPrdContextInput_var& input, const KIVIProduct_var& context, KIVBaseUnknown*& found) {
  // Cleared first, so that the caller sees null after each early return.
  found = nullptr;
  KIVIConnector_var connector;
  KIVIProduct_var instance;
  HRESULT result = FindInputTarget(input, context, connector, instance);
  if (FAILED(result)) return result;
  // The connector may be a copy that a larger assembly shows. The wanted one is then among its
  // references.
  KIVISpecObject_var right(connector);
  while (right && PrdGetProductOfConnector(right) != instance) right = right->GetReference();
  // The loop ends with a match or with nothing. If the connector belongs to A, its reference to B,
  // and the instance is B, one step finds it, `result` is still a success code, and this search is
  // skipped.
  if (!right) result = KIVPrdGetRightConnector(connector, instance, right);
  if (FAILED(result)) return result;
  // Detach hands the reference over to the caller, who has to release it.
  found = KIVBaseUnknown_var(right).Detach();
  return S_OK;
}

HRESULT KIVPrdRealPrivateServices::FindRightVirtualConnectorForContext(
    const KIVIPrdContextInput_var& input, const KIVIProduct_var& context,
    KIVIConnectable*& connectable, KIVILinkableObject*& target) {
  connectable = nullptr;
  target = nullptr;
  KIVIConnector_var connector;
  KIVIProduct_var instance;
  if (const HRESULT result = FindInputTarget(input, context, connector, instance); FAILED(result)) {
    return result;
  }
  connectable = KIVIConnectable_var(instance).Detach();
  // A separate code tells the caller that the instance was found but cannot take part in
  // connections.
  if (!connectable) return E_NOINTERFACE;
  // Unlike FindRightConnectorForContext, this does not look for a connector in the instance. It
  // gives the object to which the connector leads, for use with the connectable instance.
  target = connector->GiveReferenceObject().Detach();
  return target ? S_OK : E_FAIL;
}

void KIVPrdRealPrivateServices::RefreshPrdCnx(const KIVIProductInSession_var& product) {
  // Does nothing unless this environment variable is set.
  if (!product || !KIVIsEnvSetOnce("PS_REFRESH_CONNECTOR_REPLACE")) return;
  KIVListValKIVBaseUnknown_var references;
  for (const KIVIProduct_var component : TakeList(product->GetAllChildren("KIVIProduct"))) {
    if (const KIVIProduct_var reference = component->GetReferenceProduct()) {
      references.Append(reference);
    }
  }
  // Components often share a reference: three instances of one part add it three times, and it
  // must be processed just once.
  references.RemoveDuplicates();

  for (const KIVIProduct_var reference : references) {
    KIVListValKIVUnicodeString names;
    KIVListValKIVBaseUnknown_var targets;
    // The names are filled because the call needs a place for them; only the targets matter below.
    PrdGetAllPublicationsPointed(reference, names, targets);
    // A publication can also lead to something other than a connector. Such a target converts to
    // empty and is skipped.
    for (const KIVIConnector_var connector : targets) {
      if (connector) connector->GiveReferenceObject();  // Resolving starts the watch.
    }
  }
}

void ListPubsFromConnectorsAndWarn(const KIVIProduct_var& product) {
  if (!product) return;
  WarnPubsFromProductConnectors(product);
  for (const KIVIProduct_var component : TakeList(product->GetAllChildren("KIVIProduct"))) {
    WarnPubsFromProductConnectors(component);
  }
}

void WarnPubsFromProductConnectors(const KIVIProduct_var& product) {
  for (const KIVBaseUnknown_var& connector : TakeList(GetConnectorsFromProduct(product))) {
    // The list of users is complete before the first WarnOrDelete, so links that such a call
    // removes do not disturb the loop. Users without this interface are passed over.
    for (const KIVIPublicationImpacts_var user : ListPublicationUsers(connector)) {
      if (user) user->WarnOrDelete(connector);
    }
  }
}
