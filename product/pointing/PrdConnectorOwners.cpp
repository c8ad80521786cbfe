/*
 * Finds a connector's product and target, and makes or reuses connectors that lead to the
 * corresponding target on another product. PrdConnectorTarget records the target once, as an
 * object and as a link; FindObjectFor later translates the object for a given product.
 * PrdConnectorsOf sorts a product's connectors into queues by that translated object, or by link
 * while the object is missing. Take empties these queues and falls back on ConnectAnewTo.
 * ConnectTo does a single lookup and builds a PrdConnectorsOf itself when the target is not
 * loaded.
 */
#include "product/pointing/PrdConnectorOwners.h"

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVPrdCacheServices.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIVIProduct_var PrdGetProductOfConnector(const KIVIConnector_var& connector) {
  return connector ? connector->GiveAssociatedConnectable() : nullptr;
}

KIVIProduct_var PrdOwnerOfConnector(const KIVIConnector_var& connector) {
  // A connector that answers KIVEPrdConnectorCalls is owned by its father in the feature tree,
  // which does not depend on the product being switched on.
  if (!KIVEPrdConnectorCalls_var(connector)) return PrdGetProductOfConnector(connector);
  return KIVISpecObject_var(connector)->GetFather();
}

bool PrdHasLostTarget(const KIVIConnector_var& connector) {
  if (const KIVEPrdConnectorCalls_var stored{connector}) return stored->HasLostTarget();
  const KIVIVirtualConnector_var unstored(connector);
  // A failed ResolveTarget counts as a loss only when the product has all its shapes. Otherwise a
  // target that is merely not loaded would be reported as removed.
  return unstored && PrdHasAllShapes(PrdGetProductOfConnector(connector)) &&
         FAILED(unstored->ResolveTarget());
}

bool PrdHasLostTarget(const KIVISpecAttrAccess_var& holder, KIVISpecAttrKey* key, int position) {
  const KIVIConnector_var connector = holder->GetObject(key, position, IN_SESSION);
  // With no connector in session there is nothing to ask, so the link in the attribute decides.
  return connector ? PrdHasLostTarget(connector) : KIVSpecLeadsNowhere(holder, key, position);
}

KIVIProduct_var PrdFindCxCtorCommonAncestor(const KIVIProduct_var& first,
                                            const KIVIProduct_var& second) {
  if (!first || !second) return nullptr;
  const auto lineOf = [](const KIVIProduct_var& product) {
    KIVListValKIVBaseUnknown_var ancestors = PrdGetAncestors(product);
    // A root has an empty ancestor list, which has nothing in common with any other. With itself
    // in the list, root R and a component directly below R give R.
    if (ancestors.IsEmpty()) ancestors.Append(product);
    return ancestors;
  };
  return PrdFindCommonAncestor(lineOf(first), lineOf(second));
}

HRESULT KIVPrdPrivateServices::GiveReferenceObjectName(const KIVIConnector_var& connector,
                                                       _SEQUENCE_octet& name) {
  // Cleared first, so that a caller who ignores E_FAIL, as PrdConnectorTarget does, gets an empty
  // link and not an old value.
  name = {};
  const KIVISpecAttrAccess_var attributes(connector);
  KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey("_ShapeConnector") : nullptr;
  if (!key || !attributes->HasValue(key)) return E_FAIL;
  name = attributes->GetLink(key);
  return S_OK;
}

HRESULT KIVPrdServices::CreateConnectorByLink(const KIVIProduct_var& product,
                                              const _SEQUENCE_octet& link,
                                              KIVIConnector_var& connector) {
  connector = product ? product->AddConnector(nullptr, nullptr) : nullptr;
  const KIVISpecAttrAccess_var attributes(connector);
  return attributes ? attributes->SetLink(kPrdKeys.CONNECTOR_ShapeConnector, link) : E_FAIL;
}

PrdConnectorTarget::PrdConnectorTarget(const KIVIConnector_var& connector) {
  // While its product is switched off, a connector tells its target only through
  // KIVEPrdConnectorCalls.
  const KIVEPrdConnectorCalls_var calls(connector);
  m_object = calls ? calls->GiveTarget() : connector->GiveReferenceObject();
  m_owner = PrdOwnerOfConnector(connector);
  // The stored link may still name the document from which the target was moved into another one.
  _SEQUENCE_octet link;
  if (m_object) {
    link = m_object->GetName_B(0);
  } else {
    (void)KIVPrdPrivateServices::GiveReferenceObjectName(connector, link);
  }
  m_link = KIVLastingLink(std::move(link));
  const KIVIProduct_var reference = m_object && m_owner ? m_owner->GetReferenceProduct() : nullptr;
  // Without the check of m_object, an empty target and an empty owner could pass as equal.
  m_isOwner = m_object && m_object == m_owner;
  m_isInPart = reference && PrdDocumentOf(reference) == PrdDocumentOf(m_object);
}

// Needs a set m_object; callers handle the missing target before they come here.
KIVILinkableObject_var PrdConnectorTarget::FindObjectFor(const KIVIProduct_var& product) const {
  if (m_isOwner) return product;
  KIVDocument* const shown = m_isInPart ? PrdDocumentOf(product->GetReferenceProduct()) : nullptr;
  KIVILinkableObject_var object = m_object;
  if (object->IsNull()) object = m_link.Find();  // its document may have been opened again
  // Example: the target lies in document A, and the product is an instance of its duplicate B.
  // Then shown is B, and the object's counterpart in B is looked up. A target outside the part has
  // no shown document and is returned as it is.
  if (!object || !shown || shown == PrdDocumentOf(object)) return object;
  KIVISpecObject_var same;
  (void)KIVSpecLinkServices::GetSameObjectInDocument(KIVISpecObject_var(object), shown, 2,
                                                     same.Out());
  return same;
}

KIVIConnector_var PrdConnectorTarget::ConnectTo(const KIVIProduct_var& product) const {
  // The target is not loaded, so it cannot tell which connectors point at it. All connectors of the
  // product are searched.
  if (IsMissing()) return PrdConnectorsOf(product, PrdConnectorsOf::Kind::Any).Take(*this);
  const KIVILinkableObject_var object = FindObjectFor(product);
  return object && !object->IsNull() ? product->AddConnector(object, nullptr) : nullptr;
}

KIVIConnector_var PrdConnectorTarget::ConnectAnewTo(const KIVIProduct_var& product) const {
  KIVIConnector_var connector;
  if (!m_object) {
    const _SEQUENCE_octet link = m_link.Present();
    if (!link.empty()) (void)KIVPrdServices::CreateConnectorByLink(product, link, connector);
    return connector;
  }
  const KIVILinkableObject_var object = FindObjectFor(product);
  // The object is checked before anything is added, so a target that cannot be found leaves no
  // empty connector on the product. The connector is created without the object because
  // AddConnector with it, as in ConnectTo, may give one that exists already, and Take may have
  // handed that out.
  if (object && !object->IsNull()) connector = product->AddConnector(nullptr, nullptr);
  if (!connector) return nullptr;
  connector->SetConnectorElement(object);
  KIVISpecObject_var(connector)->Update();
  return connector;
}

PrdConnectorsOf::PrdConnectorsOf(const KIVIProduct_var& product, Kind kind) : m_product(product) {
  const auto add = [&](const KIVISpecObject_var& connector) {
    // Reads m_product through QueueFor, so that member has to be set before the first connector is
    // added.
    QueueFor(PrdConnectorTarget(connector)).push(connector);
  };
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_Connectors;
  if (kind == Kind::Any) {  // makes the copies that nobody has asked for yet
    const KIVISpecAttrAccess_var attributes(product);
    for (const KIVBaseUnknown_var& each : TakeList(attributes->ListValues(key, "KIVIConnector"))) {
      add(each);
    }
  } else {
    for (const KIVISpecObject_var& each : KIVSpecCopies::ListPresent(product, key)) {
      if (!KIVSpecCopies::IsCopy(each)) add(each);
    }
  }
  // Must follow the loops, which file such connectors under the empty keys. If they stayed, Take
  // would hand them out for a target that cannot be found; now it gets an empty queue and returns
  // an empty connector.
  m_onObjects.erase(nullptr);  // connectors without a target
  m_onLinks.erase(_SEQUENCE_octet());
}

KIVIConnector_var PrdConnectorsOf::Take(const PrdConnectorTarget& target) {
  Queue& queue = QueueFor(target);
  // With two connectors to one target, the first two calls return these in list order and the
  // third makes a new one. The new one is not queued, so no connector is handed out twice.
  if (queue.empty()) return target.ConnectAnewTo(m_product);
  KIVIConnector_var next = queue.front();
  queue.pop();
  return next;
}

PrdConnectorsOf::Queue& PrdConnectorsOf::QueueFor(const PrdConnectorTarget& target) {
  // The key is the object as it corresponds on m_product, so a target recorded on another product
  // reaches the matching queue. An unknown key creates an empty queue, which Take relies on.
  return target.m_object ? m_onObjects[target.FindObjectFor(m_product)]
                         : m_onLinks[target.m_link.Present()];
}

void KIVPrdCacheServices::ResetTechnoCacheFromApplication(KIVIConnector* connector, unsigned char,
                                                          KIVUnicodeString) {
  if (KIVPrdDevelFlags::PS_DisableTechnoCache()) return;
  if (const KIVEPrdConnectorCalls_var cached{connector}) cached->OnMOdifiedGeo();
}
