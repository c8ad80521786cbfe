#include "product/connectors/KIVEPrdConnector.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVError.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGeoSynchronize.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/paths/KIVGeoSynchronizeAdapter.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/pointing/KIVPrdCacheServices.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVEPrdConnector, KIVSpecObjectExt, KIVDataExtension, "CONNECTOR")
KIV_TIE(KIVISpecObject, KIVEPrdConnector)
KIV_TIE(KIVIConnector, KIVEPrdConnector)
KIV_TIE(KIVIBuild, KIVEPrdConnector)
KIV_TIE(KIVICstChanged, KIVEPrdConnector)
KIV_TIE(KIVIPrsConnectorAdv, KIVEPrdConnector)
KIV_TIE(KIVEPrdConnectorCalls, KIVEPrdConnector)
KIV_TIE(LifeCycleObject, KIVEPrdConnector)

namespace {

/// The result of Evaluate: `object` at the place that `context` describes. `object` is the target
/// of the connector, or the geometry to which the target leads.
KIVListValKIVBaseUnknown_var Placed(const KIVBaseUnknown_var& object,
                                    const KIVILinkableObject_var& target, const char* interfaceName,
                                    KIVMathTransformation& context) {
  const bool isGeometry = object->IsAKindOf("KIVGeometry");
  if (KIVPrdDevelFlags::EvaluateByConnector()) {
    if (const KIVIConnector_var next{target}) return next->Evaluate(interfaceName, &context);
    const KIVBaseUnknown_var placed = GetInstance(object, context);
    return {placed ? placed : object};
  }
  if (!isGeometry && !object->IsAKindOf("KIVGeoAxis")) return {object};
  if (const KIVIConnector_var next{object}) return next->Evaluate(interfaceName, &context);
  if (const KIVBaseUnknown_var placed = GetInstance(object, context)) return {placed};
  return {};
}

/// Whether the product, or a component below it, has a shape from this document, also a hidden one.
/// A product that is not loaded counts as having one.
bool MayHaveShapeIn(const KIVIProduct_var& product, KIVIDocId* document) {
  const auto liesThere = [&](const KIVIPrsRep_var& shapes) {
    return shapes && TakeList(shapes->ListDocIds()).Locate(document) != 0;
  };
  std::unordered_set<KIVIProduct_var> seen;
  for (std::vector<KIVIProduct_var> open{product}; !open.empty();) {
    const KIVIProduct_var reference = open.back()->GetReferenceProduct();
    open.pop_back();
    if (!reference) return true;
    if (!seen.insert(reference).second) continue;
    if (std::ranges::any_of(PrdRepsIn(PrdMainBagOf(reference)), liesThere)) return true;
    for (const KIVBaseUnknown_var& each : PrdAllComponentsOf(reference)) open.emplace_back(each);
  }
  return false;
}

}  // namespace

int KIVEPrdConnector::Update(const KIVBaseUnknown_var& domain) {
  if (!IsDeactivated()) CheckGeometry();
  if (IsBroken()) return 0;  // an update would only write another stamp
  return KIVSpecObjectExt::Update(domain);
}

int KIVEPrdConnector::Build() {
  const KIVIPrdGeoSynchronize_var synchronize(this);
  KIVPrsGeoSynchroState state = PrsGeoNotComputed;
  if (!synchronize || FAILED(synchronize->Synchronize(state))) return E_FAIL;
  return state == PrsGeoInStep ? 0 : 1;
}

unsigned char KIVEPrdConnector::IsUpToDate(const KIVBaseUnknown_var& domain) {
  if (IsDeactivated()) {
    if (IsActiveUpdate()) m_isUpdatePaused = true;
    SetActiveUpdate(false);
    return true;
  }
  CheckGeometry();
  return KIVSpecObjectExt::IsUpToDate(domain) && !IsBroken();
}

bool KIVEPrdConnector::IsBroken() {
  const KIVIPrdGeoSynchronize_var synchronize(this);
  const auto* const geometry = KIVDownCast<KIVGeoSynchronizeAdapter>(synchronize.Get());
  return geometry && geometry->GetCheckState() == PrsGeoBroken && HasLostTarget();
}

/// Puts the connector out of date when its geometry changed while the connector did not watch it,
/// for instance between two sessions.
void KIVEPrdConnector::CheckGeometry() {
  if (std::exchange(m_isUpdatePaused, false)) SetActiveUpdate(true);
  KIVPrsGeoSynchroState state = PrsGeoNotComputed;
  if (const KIVIPrdGeoSynchronize_var synchronize{this}) (void)synchronize->IsSynchronized(state);
}

KIVIConnectable_var KIVEPrdConnector::GiveAssociatedConnectable() {
  if (IsDeactivated()) return nullptr;
  return KIVSpecStructure::FatherOf(this);
}

void KIVEPrdConnector::SetConnectorElement(const KIVILinkableObject_var& target) {
  if (const KIVEPrdConnector_var reference = _GetReferenceCtor(); reference != this) {
    reference->SetConnectorElement(target);
    return;
  }
  const KIVIConnector_var self(this);
  const KIVISpecAttrAccess_var attributes(this);
  if (attributes->HasAttribute(kPrdKeys.CONNECTOR_ShapeConnector)) {
    const KIVILinkableObject_var watched = m_watch.target;
    if (target || HasPath() || attributes->HasValue(kPrdKeys.CONNECTOR_ShapeConnector)) {
      (void)_RemoveCBModifGeoOncst(self, 0, nullptr);
      if (IsNull()) return;  // An object that was told has removed the connector.
      // An object that was told may have asked for the old target, which restarts the watch.
      RemoveCallBacks();
      StoreTarget(target);
      PrdForEachInstanceInUse(this, [](const KIVIConnector_var& copy) {
        for (const auto& each : TakeList(copy->ListConnections())) PrdPutOutOfDate(each);
      });
    }
    if (target) {
      m_isFrozen = false;  // The old target was frozen; the users are to hear of the new one.
      (void)_AddCBModifGeoOncst(self, 1, nullptr);
      _DispatchConnectorEvents();
    }
    RecordWatchChange(watched);
    if (const KIVIPrdGeoSynchronize_var synchronize{this}) {
      synchronize->UnsetSynchronizationStatus(synchronize->GetGeometryAvailably(), 0);
    }
  }
  (void)SynchronizeAllInstances(nullptr, nullptr);
}

/// Stores the target as a path where one can be made, otherwise as a link, and clears the other
/// attribute. When no link can name the target, the connector keeps its former target.
void KIVEPrdConnector::StoreTarget(const KIVILinkableObject_var& target) {
  const KIVISpecAttrAccess_var attributes(this);
  if (target && FAILED(attributes->SetSpecObject(kPrdKeys.CONNECTOR_ShapeConnector, target))) {
    return;
  }
  m_cachedCell = nullptr;
  const bool isPathStored = target && !target->Answers<KIVIProduct>() && StorePath(target);
  if (!isPathStored && HasPath()) (void)attributes->Unset(kPrdKeys.CONNECTOR_TechnoLinkAttr);
  if ((isPathStored || !target) && attributes->HasValue(kPrdKeys.CONNECTOR_ShapeConnector)) {
    (void)attributes->Unset(kPrdKeys.CONNECTOR_ShapeConnector);
  }
  // The program has cleared the target. Without a time stamp, HasLostTarget does not take it for
  // lost.
  if (!target && attributes->GetInteger(kPrdKeys.CONNECTOR_geosynchrots) != 0) {
    (void)attributes->SetInteger(kPrdKeys.CONNECTOR_geosynchrots, 0);
  }
}

bool KIVEPrdConnector::StorePath(const KIVILinkableObject_var& target) {
  if (!KIVISpecAttrAccess_var(this)->HasAttribute(kPrdKeys.CONNECTOR_TechnoLinkAttr)) return false;
  KIVWChar* text = nullptr;
  const HRESULT computed = KIVPrdTechnoLinks::ComputeConnectorString(this, target, &text);
  const KIVWideText path(text);
  if (FAILED(computed) || !path) return false;
  if (FAILED(
          KIVISpecAttrTechno_var(this)->SetPath(kPrdKeys.CONNECTOR_TechnoLinkAttr, path.get()))) {
    return false;
  }

  const KIVILinkableObject_var resolved = ResolvePath();
  if (!resolved) return false;
  if (KIVPrdDevelFlags::PS_EnableConnectorCaching() &&
      (resolved->IsAKindOf("KIVREdgeImpl") || resolved->IsAKindOf("KIVRSurImpl"))) {
    m_cachedCell = resolved;
  }
  return true;
}

KIVUnicodeString KIVEPrdConnector::GiveConnectorType() { return GetImpl()->IsA(); }

KIVListValKIVBaseUnknown_var* KIVEPrdConnector::ListConnections() {
  KIVListValKIVBaseUnknown_var connections;
  const KIVISpecAttrAccess_var attributes(this);
  for (const KIVISpecObject_var family :
       TakeList(attributes->ListPointingObjects(nullptr, kPrdKeys.CONNECTORSFAMILY_ToConnectors))) {
    if (const KIVIConnection_var connection{family->GetFather()}) connections.Append(connection);
  }
  connections.Append(TakeList(PrdGiveInverseLinkObjects(this, "KIVIConnection")));
  connections.RemoveDuplicates();
  return NewListOrNull(std::move(connections));
}

KIVListValKIVUnicodeString* KIVEPrdConnector::ListFamilies() {
  KIVListValKIVUnicodeString names;
  for (const KIVIConnection_var connection : TakeList(ListConnections())) {
    for (const KIVUnicodeString& name : TakeList(connection->ListFamilies())) {
      KIVListValKIVUnicodeString family{name};
      const KIVListValKIVBaseUnknown_var members = TakeList(connection->ListConnectors(&family));
      const auto isThis = [&](const KIVIConnector_var& each) { return PrdUnwrapped(each) == this; };
      if (std::ranges::any_of(members, isThis)) names.Append(name);
    }
  }
  return NewListOrNull(std::move(names));
}

KIVMathTransformation* KIVEPrdConnector::GiveContext() {
  const KIVIMovable_var product(GetFather());
  if (!product) return nullptr;
  KIVMathTransformation position;
  (void)product->GetAbsPosition(position);
  return new KIVMathTransformation(position);
}

KIVListValKIVBaseUnknown_var KIVEPrdConnector::Evaluate(const char* interfaceName,
                                                        KIVMathTransformation* context) {
  KIVPrdCacheServices::ResetTechnoCacheFromApplication(
      this, true, "Extra Reset from KIVEPrdConnector::Evaluate");
  const KIVILinkableObject_var target = GiveReferenceObject();
  if (!target) return {};
  const KIVBaseUnknown_var object =
      target->Answers(interfaceName) ? KIVBaseUnknown_var(target) : m_cachedCell;
  if (!object) return {};
  if (!context) return {object};
  return Placed(object, target, interfaceName, *context);
}

KIVILinkableObject_var KIVEPrdConnector::GiveReferenceObject() {
  if (IsDeactivated()) {
    // Watch the geometry also after an open, so that the users hear of changes as soon as the
    // component is active.
    if (!m_isBeingRemoved && !IsWatchful()) (void)WatchGeometry(nullptr, true);
    return nullptr;
  }
  return GiveTarget();
}

KIVILinkableObject_var KIVEPrdConnector::GiveTarget() {
  const KIVILinkableObject_var pointed = _GetPointed();
  if (!pointed) return nullptr;
  if (m_isRestricted && !pointed->Answers<KIVIProduct>() && !HasPath() && !IsOwnGeometry(pointed)) {
    return nullptr;
  }
  KeepWatching(pointed);
  // The connector stands for a whole component. Its copy in a placed assembly leads to the
  // component in that assembly.
  const KIVEPrdConnector_var reference = _GetReferenceCtor();
  if (reference != this && pointed == reference->GetFather()) return GetFather();
  return pointed;
}

/// Whether the geometry of the connector was deleted. If the connector has no link to it, a time
/// stamp that is still stored tells so. If the link leads into a closed document, the geometry
/// counts as deleted unless the product may have a shape from that document.
bool KIVEPrdConnector::HasLostTarget() {
  const KIVIProduct_var product(GiveAssociatedConnectable());
  if (!product || !product->GetReferenceProduct() || HasPath() || _GetPointed()) return false;
  const KIVISpecAttrAccess_var attributes(this);
  const _SEQUENCE_octet link = attributes->GetLink(kPrdKeys.CONNECTOR_ShapeConnector);
  if (link.empty()) return attributes->GetInteger(kPrdKeys.CONNECTOR_geosynchrots) != 0;
  const KIVIDocId_var document = KIVCreateDocIdFromNameB(link);
  return KIVDocumentServices::GetDocumentInSession(document) || !MayHaveShapeIn(product, document);
}

unsigned char KIVEPrdConnector::SetNoRestrictionFlag(unsigned char value) {
  const bool former = std::exchange(m_isRestricted, value != 0);
  if (former != m_isRestricted)
    KIVPrdCacheServices::ResetTechnoCacheFromApplication(this, true, "");
  return former;
}

/// Whether the geometry lies in the document of the product's reference, or in that of its active
/// shape.
bool KIVEPrdConnector::IsOwnGeometry(const KIVILinkableObject_var& pointed) {
  const KIVNoLoadScope noLoad;
  const KIVIProduct_var product(GetFather());
  const KIVIProductInSession_var reference(product ? product->GetReferenceProduct() : nullptr);
  if (!reference) return false;
  if (PrdDocumentOf(reference) == pointed->GetDocument()) return true;

  KIVILinkableObject_var shape;
  return SUCCEEDED(reference->IsAssociatedToShape("Any")) &&
         SUCCEEDED(reference->GetActiveShapeRep(shape)) && shape &&
         shape->GetDocument() == pointed->GetDocument();
}

KIVILinkableObject_var KIVEPrdConnector::_GetPointed() {
  const KIVIPrdGeoSynchronize_var synchronize(this);
  if (!synchronize || !synchronize->GetGeometryAvailably()) return nullptr;

  KIVILinkableObject_var pointed = ResolvePath();
  if (!pointed) pointed = FollowLink();
  (void)synchronize->ManageSynchronizationWhenBroken(pointed);
  return pointed;
}

/// The object to which the stored link leads. If the part was exchanged for another version while
/// the connector's document was closed, the link still names the old version: then finds the object
/// of the same name in the new one.
KIVILinkableObject_var KIVEPrdConnector::FollowLink() {
  const KIVNoLoadScope noLoad;
  const KIVISpecAttrAccess_var attributes(this);
  KIVDocument* const shown = PrdReferenceDocumentOf(GetFather());
  if (!shown) return attributes->GetObject(kPrdKeys.CONNECTOR_ShapeConnector);
  // This mode does not report a lost face: the new version may have it.
  const KIVILinkableObject_var named =
      attributes->GetObject(kPrdKeys.CONNECTOR_ShapeConnector, 0, IN_SESSION);
  if (PrdDocumentOf(named) == shown) return FindPartWith(named) ? named : KIVILinkableObject_var();

  _SEQUENCE_octet link = attributes->GetLink(kPrdKeys.CONNECTOR_ShapeConnector);
  KIVBaseUnknown_var same;
  if (SUCCEEDED(KIVReplaceDocInfo(link, link, shown->GetDocId()))) {
    (void)KIVBindInterface(link, "KIVBaseUnknown", KIVFlavorParam(IN_SESSION), same);
  }
  // A part that gets a document of its own takes a copy of the shape that it shared with others.
  // When a part of the assembly replaces it later, `same` is the original, which those others still
  // show: no new version of the lost face.
  if (same && same->Answers<KIVISpecObject>() && FindPartWith(same)) return same;
  if (!named) return attributes->GetObject(kPrdKeys.CONNECTOR_ShapeConnector);  // reports the loss
  return IsLeftBehind(named) ? KIVILinkableObject_var() : named;
}

/// Whether the link leads to a face of the part that stood in this place before it was replaced.
bool KIVEPrdConnector::IsLeftBehind(const KIVILinkableObject_var& named) {
  const KIVIProduct_var component(GetFather());
  return component->GetFatherProduct() && !FindPartWith(named) &&
         !MayHaveShapeIn(component, PrdDocumentOf(named)->GetDocId());
}

KIVIProduct_var KIVEPrdConnector::FindPartWith(const KIVILinkableObject_var& target) {
  const KIVIProduct_var component(GetFather());
  if (!component || !target->IsAKindOf("KIVGeometry")) return component;
  const KIVIProduct_var reference = component->GetReferenceProduct();
  KIVDocument* const document = PrdDocumentOf(target);
  if (document != PrdDocumentOf(reference)) {
    const KIVIProduct_var part = PrdGiveDocRootProduct(document);
    return part ? part->FindInstance(component) : component;
  }
  // A root product has all that lies in its document. A part inside has only the shapes it shows.
  if (!component->GetFatherProduct() || KIVPrdIsItARootProduct(reference)) return component;
  const KIVISpecAttrAccess_var shape(KIVSpecStructure::FatherOf(target));
  if (!shape) return component;  // such as an edge that is no feature
  const auto shownIn = TakeList(shape->ListPointingObjects(nullptr, kPrdKeys.PRDREP_Shapes));
  for (const auto& representation : shownIn) {
    const KIVIProduct_var part = PrdProductAbove(representation);
    if (!part) continue;
    if (part->GetReferenceProduct() == reference) return component;
    if (KIVIProduct_var below = part->FindInstance(component)) return below;
  }
  return shownIn.IsEmpty() ? component : nullptr;
}

KIVILinkableObject_var KIVEPrdConnector::ResolvePath() {
  if (!HasPath()) return nullptr;
  const KIVNoLoadScope noLoad;
  KIVBaseUnknown_var object;
  try {
    const KIVISpecAttrTechno_var paths(this);
    if (FAILED(paths->Resolve(kPrdKeys.CONNECTOR_TechnoLinkAttr, &object.Out(), nullptr))) {
      return nullptr;
    }
  } catch (const KIVThrownError&) {
    return nullptr;
  }
  return object;
}

bool KIVEPrdConnector::HasPath() {
  return KIVISpecAttrTechno_var(this)->HasPath(kPrdKeys.CONNECTOR_TechnoLinkAttr);
}

bool KIVEPrdConnector::IsDeactivated() {
  const KIVIPrdGhost_var product = KIVSpecStructure::FatherOf(this);
  return product && !product->IsActiveInStructure();
}

KIVEPrdConnector_var KIVEPrdConnector::_GetReferenceCtor() {
  const KIVNoLoadScope noLoad;
  const KIVBaseUnknown* last = GetImpl();  // ends as the connector that was made from the start-up
  while (const KIVBaseUnknown* const above = KIVSpecStructure::ReferenceOf(last)) {
    if (!KIVSpecStructure::ReferenceOf(above)) break;
    last = above;
  }
  if (last == GetImpl()) return this;
  const KIVEPrdConnector_var reference{KIVIPrsConnectorAdv_var(last)};
  return reference ? reference : KIVEPrdConnector_var(this);
}
