#include "product/connectors/KIVConnectionExt.h"

#include <algorithm>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLog.h"
#include "product/connectors/PrdConnectors.h"
#include "product/events/PrdModificationLog.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/settings/KIVPrdDevelFlags.h"

/// Tells data management of a publication that a connector family uses, but that its publisher does
/// not have.
class KIVEPrdPDMMissingPub final : public KIVIPDMMissingPub {
  KIV_CLASS(KIVEPrdPDMMissingPub)

 public:
  KIVEPrdPDMMissingPub(const PrdPublicPath& path, const KIVUnicodeString& family)
      : m_path(path), m_family(family) {}

  HRESULT GetMissingPub(KIVBaseUnknown_var& publisher, KIVUnicodeString& name,
                        KIVUnicodeString* family) override {
    publisher = m_path.publisher;
    name = m_path.name;
    if (family) *family = m_family;
    return S_OK;
  }

 private:
  const PrdPublicPath m_path;
  const KIVUnicodeString m_family;
};

KIV_DEFINE_CLASS(KIVEPrdPDMMissingPub, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPDMMissingPub, KIVEPrdPDMMissingPub)

KIV_DEFINE_CLASS(KIVConnectionExt, KIVBaseUnknown, KIVDataExtension, "CONNECTION")
KIV_TIE(KIVIConnection, KIVConnectionExt)
KIV_TIE(KIVIPrsConnectionAdv, KIVConnectionExt)
KIV_TIE(KIVConnectionExtCalls, KIVConnectionExt)
KIV_TIE(KIVICstChanged, KIVConnectionExt)
KIV_TIE(KIVIPublicationImpacts, KIVConnectionExt)
KIV_TIE(KIVPathKeeperCalls, KIVConnectionExt)

namespace {

/// CheckAndCleanProxy answers this when the proxies of a family cannot be compared with its
/// connectors.
constexpr int kProxiesNotCheckable = 2;

/// Stores a proxy of the connector's target in the family. While the target is not loaded, stores
/// the proxy `known`.
void StoreProxyOf(KIVIConnector* connector, const KIVIProxyObject_var& known,
                  const PrdConnectorFamily& family, KIVIProduct* product,
                  const KIVIContainer_var& container) {
  const KIVILinkableObject_var target = connector->GiveReferenceObject();
  KIVILinkableObject_var proxy;
  if (!target) {
    proxy = known;
  } else if (target->Answers<KIVIProxyFactory>()) {
    (void)KIVPrdProxyServices::CreateProxy(target, product, container, &proxy.Out());
  }
  // A family can be used without proxies too, so the result does not matter.
  if (proxy) (void)KIVPrdProxyServices::StoreProxy(family.Attributes(), proxy, nullptr, true);
}

void AppendDirectConnectors(const PrdConnectorFamily& family,
                            KIVListValKIVBaseUnknown_var& connectors) {
  const int count = family.ConnectorCount();
  const bool wraps = count > 0 && family.HasParallelProxies() &&
                     KIVPrdDevelFlags::ProxyForConnector() &&
                     !KIVIsEnvSet("EXTRACT_CTOR_WITHOUTProxy");
  for (int position = 1; position <= count; ++position) {
    KIVBaseUnknown_var connector;
    if (wraps && FAILED(KIVPrdProxyServices::CreateProxyForConnector(
                     family.Attributes(), kPrdKeys.CONNECTORSFAMILY_ToConnectors, position,
                     &connector.Out()))) {
      continue;
    }
    if (!connector) connector = family.ConnectorAt(position);
    if (connector) connectors.Append(connector);
  }
}

}  // namespace

KIVListValKIVUnicodeString* KIVConnectionExt::ListFamilies() {
  KIVListValKIVUnicodeString names;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    names.Append(family.Name());
  }
  return NewListOrNull(std::move(names));
}

KIVListValKIVUnicodeString* KIVConnectionExt::GiveMatchingConnectorsType() {
  const KIVISpecAttrAccess_var attributes(this);
  KIVListValKIVUnicodeString types;
  for (int i = 1; attributes && i <= attributes->GetListSize(kPrdKeys.CONNECTION_MatchingTypes);
       ++i) {
    types.Append(attributes->GetString(kPrdKeys.CONNECTION_MatchingTypes, i));
  }
  return NewListOrNull(std::move(types));
}

KIVUnicodeString KIVConnectionExt::GiveConnectionType() { return GetImpl()->IsA(); }

HRESULT KIVConnectionExt::ChangeComponentState(int from, int to, const void* context) {
  if (to != KIVComponentLive) RemoveAllPublishers();
  if (to == KIVComponentGone) m_places.Leave(GetImpl());
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

// Adding

void KIVConnectionExt::AddConnector(const KIVIConnector_var& connector,
                                    const KIVUnicodeString& family) {
  AddConnector(connector, family, false, nullptr);
}

void KIVConnectionExt::AddConnector(const KIVIConnector_var& given, const KIVUnicodeString& name,
                                    unsigned char withProxy, const KIVIContainer_var& container) {
  const KIVIConnector_var connector = PrdUnwrapped(given);
  if (!connector || IsNull()) return;
  KIVIProxyObject_var proxy;
  if (withProxy) (void)KIVPrdProxyServices::GetProxyObjectFromCtor(given, proxy.Out());

  const KIVIProduct_var product = GetProduct();
  if (!product || !PrdGetProductOfConnector(connector)) return;
  const PrdConnectorFamily family = FindOrAddFamily(name);
  if (!family) return;

  const int before = family.Size();
  const std::function<void()> takeOutLost = FindLostEnd(family);
  const bool isReal =
      KIVPrdVCtorsServices::SetVirtualConnector(family.Attributes(), connector, withProxy,
                                                container, product, proxy) == S_FALSE;
  if (isReal) {
    if (!AddAPublishedConnectorOntoConnection(family, connector, withProxy)) {
      family.AppendConnector(connector);
      if (withProxy) StoreProxyOf(connector, proxy, family, product, container);
    }
    JoinConnector(connector);
  }
  // The family has an end that lost its connector, and the new one takes its place. If both stayed,
  // an undo of the loss would leave the connection with one end too many.
  if (family.Size() > before && takeOutLost) takeOutLost();
  if (family.IsEmpty()) RemoveFamily(family);  // no path leads to the connector
  FinishEdit();
}

void KIVConnectionExt::FillGap(const KIVISpecObject_var& feature, int position,
                               const KIVIConnector_var& connector, bool withProxy) {
  const PrdConnectorFamily family(feature);
  family.ReplaceConnectorAt(position, connector);
  // When a family loses its last connector, its proxies are removed too. So the new connector needs
  // one.
  if (withProxy && !family.HasParallelProxies()) {
    StoreProxyOf(connector, nullptr, family, GetProduct(), nullptr);
  }
  JoinConnector(connector);
  PrdFollowPath(GetImpl());
  FinishEdit();
}

/// Registers the connection with the connector if that lies outside the connection's assembly.
void KIVConnectionExt::JoinConnector(const KIVIConnector_var& connector) {
  if (PrdFindCxCtorCommonAncestor(GetProduct(), PrdGetProductOfConnector(connector))) return;
  if (const KIVIPrdInverseLink_var links{connector}) links->AddInverseLink(GetImpl(), 0);
}

PrdConnectorFamily KIVConnectionExt::FindOrAddFamily(const KIVUnicodeString& name) {
  const PrdConnectorFamily family = FindFamily(name);
  return family ? family : CreateConnectorsFamily(name);
}

PrdConnectorFamily KIVConnectionExt::CreateConnectorsFamily(const KIVUnicodeString& name) {
  const KIVISpecObject_var self(this);
  const KIVIAsmPiecesFactory_var factory(self->GetFeatContainer());
  const KIVISpecObject_var family = factory ? factory->CreateConnectorsFamily(name) : nullptr;
  if (!family || FAILED(KIVISpecAttrAccess_var(this)->AppendSpecObject(
                     kPrdKeys.CONNECTION_ToConnectorsFamily, family))) {
    return PrdConnectorFamily();
  }
  (void)self->SynchronizeAllInstances(nullptr);
  return PrdConnectorFamily(family);
}

// Removing

void KIVConnectionExt::RemoveConnector(const KIVIConnector_var& given,
                                       const KIVUnicodeString& name) {
  const PrdConnectorFamily family = FindFamily(name);
  if (!family) return;
  if (!given) {
    RemoveFamily(family);
  } else if (const KIVIConnector_var connector = PrdUnwrapped(given)) {
    TakeOut(family, connector);
    if (family.IsEmpty()) RemoveFamily(family);
    if (!connector->Answers<KIVIVirtualConnector>()) LeaveConnector(connector);
  }
  FinishEdit();
}

void KIVConnectionExt::TakeOut(const PrdConnectorFamily& family,
                               const KIVIConnector_var& connector) {
  if (connector->Answers<KIVIVirtualConnector>()) {
    const KIVIVirtualLink_var link(family.Feature());
    if (link->IsPointingTo(connector)) (void)link->SetState(KIVVirtualLinkNoPath);
  } else if (const int position = family.PositionOf(connector)) {
    return family.RemoveConnectorAt(position);
  }
  for (int position = 1; position <= family.PathCount(); ++position) {
    if (FindTarget(family, position).GetConnector() == connector) {
      return RemovePath(family, position);
    }
  }
}

void KIVConnectionExt::RemoveFamily(const PrdConnectorFamily& family) {
  for (int position = family.PathCount(); position >= 1; --position) RemovePath(family, position);
  const KIVListValKIVBaseUnknown_var connectors =
      TakeList(family.Attributes()->ListValues(kPrdKeys.CONNECTORSFAMILY_ToConnectors));

  const KIVISpecAttrAccess_var attributes(this);
  (void)attributes->RemoveSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, family.Feature());
  for (const KIVIConnector_var connector : connectors) {
    if (connector) LeaveConnector(connector);
  }
}

/// Removes the connection from the list of users that the connector keeps.
void KIVConnectionExt::LeaveConnector(const KIVIConnector_var& connector) {
  const auto holdsIt = [&](const PrdConnectorFamily& each) { return each.PositionOf(connector); };
  if (const auto links = KIVIPrdInverseLink_var::Existing(connector)) {
    if (std::ranges::none_of(PrdConnectorFamily::ListOf(GetImpl()), holdsIt)) {
      links->RemoveInverseLink(GetImpl());
    }
  }
  const KIVISpecAttrAccess_var attributes(connector);
  if (attributes && attributes->GetPosition(kPrdKeys.CONNECTOR_Connections, GetImpl())) {
    (void)attributes->RemoveSpecObject(kPrdKeys.CONNECTOR_Connections, GetImpl());
    const KIVListValKIVISpecAttrKey_var changed{kPrdKeys.CONNECTOR_Connections};
    (void)attributes->SynchronizeKeys(&changed);
  }
}

// Listing

KIVListValKIVBaseUnknown_var* KIVConnectionExt::ListConnectors(KIVListValKIVUnicodeString* names) {
  const PrdPathWalk walk(this);
  const std::vector<PrdConnectorFamily> families = PrdConnectorFamily::ListOf(GetImpl());
  if (!names) m_places.Leave(GetImpl());  // all paths are followed anew
  if (families.empty()) return nullptr;
  CheckConsistencyOfProxiesAndConnectors(families);

  KIVListValKIVBaseUnknown_var* connectors = nullptr;
  for (const PrdConnectorFamily& family : families) {
    const bool isFirstFound = !connectors || connectors->IsEmpty();
    if (!names || names->Locate(family.Name()) ||
        (isFirstFound && names->Locate(family.ShortName()))) {
      Extract(family, connectors);
    }
  }
  if (!names) NoteEnds(families, connectors->Size());
  m_isBroken = !connectors || connectors->size() != families.size();
  return connectors;
}

/// Notes how many ends have a connector. When one has found its lost connector again, tells the
/// feature that the connection serves, such as a constraint.
void KIVConnectionExt::NoteEnds(const std::vector<PrdConnectorFamily>& families, int found) {
  int lost = -found;
  for (const PrdConnectorFamily& family : families) lost += family.Size();
  const bool hasOneBack = found > m_foundEnds && lost < m_lostEnds;
  m_foundEnds = found;
  m_lostEnds = lost;
  // Outside of a transaction this may be an undo. That itself restores the feature that the
  // connection serves, so do not tell it.
  if (!hasOneBack || !KIVApplication::IsInTransaction()) return;
  KIVGetConnectorEventDispatcher()->AddConnection(GetImpl(), PrdGeometryChanged, nullptr);
}

void KIVConnectionExt::ExtractConnectors(KIVISpecObject* feature,
                                         KIVListValKIVBaseUnknown_var*& connectors) {
  if (!feature) {
    KIVSysLogAbend("KIVConnectionExt::ExtractConnectors called with a NULL argument");
  } else if (const PrdConnectorFamily family{feature}) {
    CheckConsistencyOfProxiesAndConnectors(PrdConnectorFamily::ListOf(GetImpl()));
    Extract(family, connectors);
  }
}

void KIVConnectionExt::Extract(const PrdConnectorFamily& family,
                               KIVListValKIVBaseUnknown_var*& connectors) {
  AppendDirectConnectors(family, PrdListAt(connectors));
  for (int position = 1; position <= family.PathCount(); ++position) {
    if (const KIVIConnector_var found = FollowPath(family, position)) connectors->Append(found);
  }
  if (family.Attributes()->HasValue(kPrdKeys.CONNECTORSFAMILY_TechnoPath)) {
    (void)KIVPrdVCtorsServices::GetListConnectors(family.Attributes(), connectors);
  }
}

void KIVConnectionExt::CheckConsistencyOfProxiesAndConnectors(
    const std::vector<PrdConnectorFamily>& families) {
  if (KIVIsEnvSetOnce("KIVPrd_RollbackCheckProxies")) return;
  if (std::exchange(m_checkProxiesDone, true)) return;
  bool isComplete = true;
  for (const PrdConnectorFamily& family : families) {
    isComplete &=
        KIVPrdProxyServices::CheckAndCleanProxy(family.Attributes()) != kProxiesNotCheckable;
  }
  m_checkProxiesDone = isComplete;
}

void KIVConnectionExt::GetObjectsForPDM(KIVListValKIVBaseUnknown_var*& objects,
                                        KIVListValKIVBaseUnknown_var*& connectors,
                                        KIVListValKIVUnicodeString*& names,
                                        KIVListValKIVBaseUnknown_var** missing) {
  const PrdPathWalk walk(this);
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    const auto append = [&](const KIVBaseUnknown_var& product, const KIVBaseUnknown_var& used) {
      if (!product) return;
      PrdListAt(objects).Append(product);
      PrdListAt(connectors).Append(used);
      PrdListAt(names).Append(family.Name());
    };
    const auto appendConnector = [&](const KIVIConnector_var& connector) {
      if (connector) append(connector->GiveAssociatedConnectable(), connector);
    };

    KIVIConnector_var linked;
    (void)KIVIVirtualLink_var(family.Feature())->GetVirtualConnector(linked.Out(), false);
    appendConnector(linked);
    for (int position = 1; position <= family.ConnectorCount(); ++position) {
      appendConnector(family.ConnectorAt(position));
    }
    for (int position = 1; position <= family.PathCount(); ++position) {
      const auto target = PrdPublicPath::Resolve(GetProduct(), family.PathAt(position));
      if (const KIVISpecObject_var publication = target.GetPublication()) {
        append(target.publisher, publication);
      } else if (target.publisher && missing) {
        PrdListAt(*missing).Append(KIVNew<KIVEPrdPDMMissingPub>(target, family.Name()));
      }
    }
  }
}

// Helpers

KIVIProduct_var KIVConnectionExt::GetProduct() { return PrdGetProductOfConnection(this); }

PrdConnectorFamily KIVConnectionExt::FindFamily(const KIVUnicodeString& name) {
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    if (family.Name() == name) return family;
  }
  return PrdConnectorFamily();
}

void KIVConnectionExt::FinishEdit() {
  PrdPutOutOfDate(this);
  KIVPrdLogModifAllInstances(this, PdmDefinition, "");
}

// Faces

namespace {

bool HasNoTarget(const KIVISpecAttrAccess_var& connector) {
  return connector && !connector->HasValue(kPrdKeys.CONNECTOR_ShapeConnector) &&
         !connector->HasValue(kPrdKeys.CONNECTOR_TechnoLinkAttr);
}

/// The stamp of the face at which the connector points. A component as a whole has none: a
/// connection does not go out of date when the component moves. Unknown while it is not loaded.
/// `top` is the product that has the connection. The faces of one shape have the same time, and a
/// publication may go from one to another: so it also counts which face it is.
PrdStamp StampOfFace(const KIVIConnector_var& connector, const KIVIProduct_var& top) {
  const KIVILinkableObject_var target = connector ? connector->GiveReferenceObject() : nullptr;
  if (!target) return {HasNoTarget(connector) ? 0 : PrdStamp::kUnknown};
  const KIVISpecUpdate_var face(target->Answers<KIVIProduct>() ? nullptr : target);
  const unsigned part = PrdStamp::NumberBetween(PrdGetProductOfConnector(connector), top);
  const unsigned whose = PrdStamp::NumberOf(face) + part;
  return {face ? face->GetUpdateStamp() : 0, int(whose)};
}

/// The stamp of the publication in the part that has it. Each copy that an assembly shows of it has
/// a stamp of its own, and another connection up there may have updated that one.
PrdStamp StampOfPublication(KIVISpecObject_var publication) {
  while (KIVSpecCopies::IsCopy(publication)) publication = publication->GetReference();
  return publication ? PrdStamp::OfUpdate(publication) : PrdStamp();
}

}  // namespace

/// The stamps of all faces. For a published face, the stamp of the publication comes first.
PrdSeenStamps KIVConnectionExt::StampsOfFaces() {
  const KIVNoLoadScope noLoad;
  const KIVIProduct_var top = GetProduct();
  PrdSeenStamps stamps;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = 1; position <= family.ConnectorCount(); ++position) {
      stamps.Append(StampOfFace(family.ConnectorAt(position), top));
    }
    for (int position = 1; position <= family.PathCount(); ++position) {
      const PrdPublicPath target = FindTarget(family, position);
      stamps.Append(StampOfPublication(target.GetPublication()));
      stamps.Append(StampOfFace(target.GetConnector(), top));
    }
    if (family.Attributes()->HasValue(kPrdKeys.CONNECTORSFAMILY_TechnoPath)) {
      KIVIConnector_var connector;
      (void)KIVIVirtualLink_var(family.Feature())->GetVirtualConnector(connector.Out(), false);
      stamps.Append(StampOfFace(connector, top));
    }
  }
  return stamps;
}

bool KIVConnectionExt::HasSeenItsFaces() {
  return std::ranges::equal(StampsOfFaces(), PrdSeenStamps::Of(GetImpl()),
                            [](PrdStamp face, PrdStamp seen) {
                              return face.time == PrdStamp::kUnknown || face.Fits(seen);
                            });
}

/// Stores the present stamps. A face that is not loaded gets none. So the connection is out of date
/// again once that face is loaded: an application needs all faces to compute anything.
void KIVConnectionExt::NoteFaces() { (void)StampsOfFaces().StoreIn(this); }
