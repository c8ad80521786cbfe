#include "product/connectors/KIVConnectionExt.h"

#include <algorithm>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/connectors/KIVPrdCxModification.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/publications/PrdPublisher.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// Removes the connection and its copies from the list of users that the publication keeps. Copies
/// that have paths of their own are added again.
void LeavePublication(KIVBaseUnknown* connection, const PrdPublicPath& target) {
  target.publisher->RemovePointingObject(connection, target.name);
  const KIVNoLoadScope noLoad;
  PrdForEachInstance(connection, [&](const KIVBaseUnknown_var& each) {
    const auto hasOwnPaths = [](const PrdConnectorFamily& family) {
      return family.PathCount() > 0 && family.OwnsPaths();
    };
    if (each != connection && std::ranges::any_of(PrdConnectorFamily::ListOf(each), hasOwnPaths)) {
      if (const KIVPathKeeperCalls_var copy = each) copy->FollowPath();
    }
  });
}

}  // namespace

/// Undo record: a path that names a publication is added or removed, and with it the connection's
/// place among the users of that publication.
class KIVPrdCxRegistration final : public KIVSpecModification {
  KIV_CLASS(KIVPrdCxRegistration)

 public:
  KIVPrdCxRegistration(KIVBaseUnknown* connection, const PrdPublicPath& target, int depth,
                       bool hasEntered)
      : m_connection(connection), m_target(target), m_depth(depth), m_hasEntered(hasEntered) {}

  void mRedo(int, KIVSetSpec&) override { Set(m_hasEntered); }
  void mRefuse(KIVSetSpec&) override { Set(!m_hasEntered); }

 private:
  void Set(bool isRegistered) const {
    if (!isRegistered) return LeavePublication(m_connection, m_target);

    // LeavePublication took the copies of the connection off the publication too, so they register
    // again as well.
    const KIVISpecObject_var publisher(m_target.publisher);
    PrdForEachInstance(m_connection, [&](const KIVBaseUnknown_var& each) {
      const KIVISpecObject_var product(PrdGetProductOfConnection(each));
      const KIVIPrdObjectPublisher_var shown(
          each == m_connection ? publisher : KIVSpecCopies::GetCounterpart(product, publisher));
      if (shown) shown->AddPointingObject(each, m_target.name, m_depth);
    });
  }

  const KIVBaseUnknown_var m_connection;
  const PrdPublicPath m_target;
  const int m_depth;
  const bool m_hasEntered;
};

KIV_DEFINE_CLASS(KIVPrdCxRegistration, KIVSpecModification, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdCxModification, KIVSpecModification, KIVImplementation)

namespace {

/// Lists the products below `top` down to `product`. False when `product` is neither `top` nor
/// below it.
bool ListWayDown(const KIVIProduct_var& top, KIVIProduct_var product,
                 KIVListValKIVBaseUnknown_var& way) {
  for (; product && product != top; product = product->GetFatherProduct()) way.Insert(1, product);
  return product != nullptr;
}

/// Call it when `renamed` has got a new name, and the path still contains the former one. Whether
/// the path, which leads down from `top`, names `renamed` at this level. The path still leads to
/// `renamed` when PrdPresentName knows the former name. Otherwise it ends at the father.
bool IsProductOnPublisherPath(const KIVIProduct_var& top, const KIVUnicodeString& path, int level,
                              const KIVIProduct_var& renamed) {
  const KIVNoLoadScope noLoad;
  PrdPathReach reach = PrdPathReach::Of(top, path);
  if (reach.depth < level) {
    return reach.depth == level - 1 &&
           reach.product->GetReferenceProduct() == renamed->GetFatherProduct() &&
           PrdWithInstanceName(path, level, PrdNameBeforeRename(renamed)) == path;
  }
  for (; reach.depth > level; --reach.depth) reach.product = reach.product->GetFatherProduct();
  return KIVPrdPrivateServices::PrdGiveFirstInstance(reach.product) == renamed;
}

/// Whether the publication has no target, for instance because its part was replaced by one without
/// the target.
bool IsEmpty(const KIVISpecAttrAccess_var& publication) {
  return !publication->HasValue(kPrdKeys.PUBLISHING_Pointage) &&
         !publication->HasValue(kPrdKeys.PUBLISHING_Etiquette);
}

/// Whether the component that the publisher stands for lies in another document than the
/// connection.
bool StandsElsewhere(const KIVIProduct_var& publisher, const KIVISpecObject_var& connection) {
  const KIVIProduct_var component = KIVPrdPrivateServices::PrdGiveFirstInstance(publisher);
  return PrdDocumentOf(component) != PrdDocumentOf(connection);
}

/// Whether the publication was renamed, and the user chose that the path of this connection keeps
/// the old name.
bool IsReleased(const PrdPublicPath& target, KIVBaseUnknown* connection) {
  const KIVUnicodeString name =
      PrdPresentName(KIVIProduct_var(target.publisher), PrdNamed::Publication, target.name);
  return PrdPublicPath{target.publisher, name}.IsPointedAtBy(connection);
}

/// Whether the reference of the product is loaded. Only then can the product tell what it
/// publishes.
bool KnowsItsPublications(const KIVIProduct_var& publisher) {
  const KIVNoLoadScope noLoad;
  return publisher->GetReferenceProduct() != nullptr;
}

}  // namespace

// The cache

void KIVConnectionExt::AddEntryInCnctorFamilyPathToPubCache(const PrdConnectorFamily& family,
                                                            int position,
                                                            const PrdPublicPath& target) {
  std::vector<CacheEntry>& entries = m_cache[family.Feature()];
  if (entries.size() < static_cast<std::size_t>(position)) entries.resize(position);
  entries[position - 1] = {family.PathAt(position), target};
}

/// The cached target of the path at this position. It has no publisher when nothing valid is
/// cached.
PrdPublicPath KIVConnectionExt::GetPublisherAndPublicationEntryInCache(
    const PrdConnectorFamily& family, int position) const {
  const auto entries = m_cache.find(family.Feature());
  if (entries == m_cache.end() || entries->second.size() < static_cast<std::size_t>(position)) {
    return {};
  }
  const auto& [path, target] = entries->second[position - 1];
  const bool counts =
      target.publisher && !target.publisher->IsNull() && path == family.PathAt(position);
  return counts ? target : PrdPublicPath();
}

void KIVConnectionExt::RemoveEntryInCnctorFamilyPathToPubCache(const PrdConnectorFamily& family,
                                                               int position) {
  std::vector<CacheEntry>& entries = m_cache[family.Feature()];
  if (entries.size() >= static_cast<std::size_t>(position)) {
    entries.erase(entries.begin() + position - 1);
  }
}

void KIVConnectionExt::RemoveAllPublishers() { std::exchange(m_cache, {}); }

// Following a path

/// Finds the publication to which the path leads. In contrast to FollowPath, does not register the
/// connection with it, and caches nothing.
PrdPublicPath KIVConnectionExt::FindTarget(const PrdConnectorFamily& family, int position) {
  const PrdPublicPath cached = GetPublisherAndPublicationEntryInCache(family, position);
  const PrdPathWalk walk(this);
  return cached.publisher ? cached : PrdPublicPath::Resolve(GetProduct(), family.PathAt(position));
}

/// Finds the published connector, and registers the connection with the publication. The answer is
/// a KIVPrdProxyConnector when the connector has a proxy.
KIVIConnector_var KIVConnectionExt::FollowPath(const PrdConnectorFamily& family, int position) {
  PrdPublicPath target = GetPublisherAndPublicationEntryInCache(family, position);
  if (!target.publisher) {
    target = PrdPublicPath::Resolve(GetProduct(), family.PathAt(position));
    if (!target.publisher) {
      m_places.Register(GetImpl(), PrdPathReach::Of(GetProduct(), family.PathAt(position)));
      return nullptr;
    }
    AddEntryInCnctorFamilyPathToPubCache(family, position, target);
    Register(target);
  }

  KIVIConnector_var wrapped;
  if (KIVPrdDevelFlags::ProxyForPubConnector()) {
    (void)KIVPrdProxyServices::CreateCtorProxyForPublication(
        KIVISpecObject_var(this), target.publisher, target.name, wrapped.Out());
  }
  return wrapped ? wrapped : target.GetConnector();
}

void KIVConnectionExt::Register(const PrdPublicPath& target) {
  target.publisher->AddPointingObject(GetImpl(), target.name,
                                      GetPublicationDepth(target.publisher));
}

int KIVConnectionExt::GetPublicationDepth(KIVIProduct_var publisher) {
  const KIVIProduct_var product = GetProduct();
  int depth = 0;
  for (; product && publisher && publisher != product; ++depth) {
    publisher = publisher->GetFatherProduct();
  }
  return depth;
}

bool KIVConnectionExt::NamesPublication(const PrdPublicPath& target) {
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = 1; position <= family.PathCount(); ++position) {
      if (FindTarget(family, position) == target) return true;
    }
  }
  return false;
}

// Adding and removing a path

/// Adds the connector to the family as the path of its publication. False when no path leads to the
/// connector: it is not published, or only outside the connection's product.
bool KIVConnectionExt::AddAPublishedConnectorOntoConnection(const PrdConnectorFamily& family,
                                                            KIVIConnector* connector,
                                                            bool withProxy) {
  const KIVIProduct_var product = GetProduct();
  const KIVIPrdObjectPublisher_var top(product);
  KIVListValKIVBaseUnknown_var* foundPublishers = nullptr;
  KIVListValKIVUnicodeString* foundNames = nullptr;
  if (top) (void)FromConnectorToUpperPublications(connector, top, foundPublishers, foundNames);
  const auto publishers = TakeList(foundPublishers);
  const auto names = TakeList(foundNames);
  if (publishers.IsEmpty() || names.IsEmpty()) return false;

  const PrdPublicPath target{publishers[1], names[1]};
  KIVListValKIVBaseUnknown_var way;
  if (!ListWayDown(product, target.publisher, way)) return false;
  if (withProxy) (void)KIVPrdProxyServices::StoreHasProxy(KIVISpecAttrAccess_var(this));
  AppendPath(family, std::move(way), target);
  return true;
}

void KIVConnectionExt::AddPublicPath(const KIVUnicodeString& name,
                                     const KIVIPrdObjectPublisher_var& publisher,
                                     const KIVUnicodeString& publicName) {
  if (IsNull() || !publisher || publicName.IsEmpty()) return;
  const PrdConnectorFamily family = FindOrAddFamily(name);
  KIVIProduct_var product = GetProduct();
  if (!family || !product) return;
  KIVBaseUnknown_var end(publisher);
  AppendPath(family, TakeList(MakePath(product, end)), {publisher, publicName});
  FinishEdit();
}

/// Adds the path of a publication to the family. `way` holds the products that lead to the
/// publisher.
void KIVConnectionExt::AppendPath(const PrdConnectorFamily& family,
                                  KIVListValKIVBaseUnknown_var way, const PrdPublicPath& target) {
  KIVUnicodeString steps;
  FromPathToName(&way, steps);
  PrdRecordForUndo<KIVPrdCxModification>(this, GetImpl());
  family.AppendPath(steps + PrdNameInPaths(target.publisher, PrdNamed::Publication, target.name));
  AddEntryInCnctorFamilyPathToPubCache(family, family.PathCount(), target);
  if (!target.IsPointedAtBy(GetImpl())) {
    Register(target);
    PrdRecordForUndo<KIVPrdCxRegistration>(this, GetImpl(), target, way.Size(), true);
  }
}

void KIVConnectionExt::RemovePath(const PrdConnectorFamily& family, int position) {
  const PrdPublicPath target = FindTarget(family, position);
  PrdRecordForUndo<KIVPrdCxModification>(this, GetImpl());
  family.RemovePathAt(position);
  RemoveEntryInCnctorFamilyPathToPubCache(family, position);
  if (!NamesPublication(target)) Unregister(target);
}

/// Finds an end whose target was removed, and is not only switched off or not loaded. Answers a
/// function that removes this end; null when there is no such end.
std::function<void()> KIVConnectionExt::FindLostEnd(const PrdConnectorFamily& family) {
  const KIVNoLoadScope noLoad;
  const PrdPathWalk walk(this);
  for (int position = 1; position <= family.ConnectorCount(); ++position) {
    if (PrdHasLostTarget(family.Attributes(), kPrdKeys.CONNECTORSFAMILY_ToConnectors, position)) {
      return [=, this] {
        const KIVIConnector_var connector = family.ConnectorAt(position);
        family.RemoveConnectorAt(position);
        if (connector) LeaveConnector(connector);
      };
    }
  }
  const auto breaksOff = [&](const KIVUnicodeString& path) {
    return PrdPathReach::Of(GetProduct(), path).IsFinal();
  };
  for (int position = 1; position <= family.PathCount(); ++position) {
    const KIVISpecAttrAccess_var publication(FindTarget(family, position).GetPublication());
    const bool isLost =
        publication ? IsEmpty(publication) || KIVPrdRelayUserUpdate::LeadsNowhere(publication)
                    : breaksOff(family.PathAt(position));
    if (isLost) return [=, this] { RemovePath(family, position); };
  }
  const KIVUnicodeString path =
      family.Attributes()->GetString(kPrdKeys.CONNECTORSFAMILY_TechnoPath);
  if (path.IsEmpty()) return nullptr;
  const KIVIVirtualLink_var link(family.Feature());
  KIVIConnector_var connector;
  (void)link->GetVirtualConnector(connector.Out(), false);
  const bool isLost =
      connector ? PrdHasLostTarget(connector) : breaksOff(PrdInstanceSteps(path).names + "target");
  if (isLost) return [=] { (void)link->SetState(KIVVirtualLinkNoPath); };
  return nullptr;
}

bool KIVConnectionExt::LeadsNowhere() {
  return std::ranges::any_of(PrdConnectorFamily::ListOf(GetImpl()),
                             [&](const auto& family) { return LeadsNowhere(family); });
}

void KIVConnectionExt::Unregister(const PrdPublicPath& target) {
  if (!target.IsPointedAtBy(GetImpl())) return;
  LeavePublication(GetImpl(), target);
  PrdRecordForUndo<KIVPrdCxRegistration>(this, GetImpl(), target,
                                         GetPublicationDepth(target.publisher), false);
}

void KIVConnectionExt::LeaveTargets() {
  // A copy is removed and restored together with the original, whose document has the undo records.
  if (KIVSpecCopies::IsCopy(KIVISpecObject_var(this))) return;
  const KIVNoLoadScope noLoad;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = 1; position <= family.PathCount(); ++position) {
      Unregister(FindTarget(family, position));
    }
    // This needs no undo record: after an undo, the connector finds the connection again through
    // the pointer that the family stores.
    for (int position = 1; position <= family.ConnectorCount(); ++position) {
      const auto links = KIVIPrdInverseLink_var::Existing(family.ConnectorAt(position));
      if (links) links->RemoveInverseLink(GetImpl());
    }
  }
}

/// ListConnectors registers the connection with all publications that it can reach.
/// GiveReferenceObject makes each connector watch its geometry.
void KIVConnectionExt::FollowPath() {
  RemoveAllPublishers();
  for (const KIVIConnector_var connector : TakeList(ListConnectors(nullptr))) {
    if (connector) connector->GiveReferenceObject();
  }
}

void KIVConnectionExt::LeavePlaces() {
  const KIVNoLoadScope noLoad;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = 1; position <= family.PathCount(); ++position) {
      const PrdPublicPath target = FindTarget(family, position);
      if (!target.publisher) continue;
      target.publisher->RemovePointingObject(GetImpl(), target.name);
      if (const auto waiting = KIVIPrdTempoInverseLink_var::Existing(target.publisher)) {
        (void)waiting->RemoveTempoInverseLink(GetImpl());
      }
    }
  }
  RemoveAllPublishers();
}

// Renames

void KIVConnectionExt::ChangePath(const KIVBaseUnknown_var& object, int level) {
  const PrdPathWalk walk(this);
  const KIVIProduct_var renamed = KIVPrdPrivateServices::PrdGiveFirstInstance(object);
  const KIVIProduct_var product = GetProduct();
  if (!renamed || !product) return;
  const KIVUnicodeString name = PrdNameInPaths(KIVIProduct_var(object));
  // Clear the cache: a changed path can read like a cached one that led elsewhere.
  RemoveAllPublishers();
  PrdRecordForUndo<KIVPrdCxModification>(renamed, GetImpl());
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = 1; position <= family.PathCount(); ++position) {
      const KIVUnicodeString path = family.PathAt(position);
      const KIVUnicodeString changed = PrdWithInstanceName(path, level, name);
      if (changed.IsEmpty() || changed == path) continue;
      if (IsProductOnPublisherPath(product, path, level, renamed)) {
        family.ReplacePath(position, changed);
      }
    }
  }
}

void KIVConnectionExt::ChangePubName(const KIVUnicodeString& newName,
                                     const KIVBaseUnknown_var& object,
                                     const KIVUnicodeString& oldName) {
  const KIVIProduct_var product(object);
  if (!product || oldName.IsEmpty()) return;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    // A copy shows the paths of its reference, which is told of the rename too.
    for (int position = 1; family.OwnsPaths() && position <= family.PathCount(); ++position) {
      KIVUnicodeString path = family.PathAt(position);
      const PrdPublicPath target = FindTarget(family, position);
      if (target.name != oldName && target.name != newName) continue;
      const KIVIProduct_var publisher(target.publisher);
      if (!publisher || publisher->GetReferenceProduct() != product->GetReferenceProduct())
        continue;

      KIVUnicodeString name = PrdNameInPaths(product, PrdNamed::Publication, newName), changed;
      ChangePubNameInOldPath(path, name, changed, /*typed=*/0);
      family.ReplacePath(position, changed);
      AddEntryInCnctorFamilyPathToPubCache(family, position, {publisher, newName});
      if (const KIVIPDMLog_var log{PrdDocumentOf(GetImpl())}) {
        (void)log->LogModification(GetImpl(), PdmPath, "");
      }
    }
  }
}

// Reconnection

void KIVConnectionExt::WarnOrDelete(KIVBaseUnknown* publication) {
  const KIVISpecObject_var original = PrdReferenceObjectOf(publication);
  if (original) m_formerParts.Append(original->GetFather());
  KIVGetConnectorEventDispatcher()->AddConnection(GetImpl(), PrdReconnectOrGo, nullptr);
}

void KIVConnectionExt::Reconnect() {
  RemoveAllPublishers();  // a new part in this place may name the target differently
  const KIVISpecObject_var self(this);
  // A connection can wait until one publisher publishes several names, but the publisher lists it
  // once.
  std::unordered_set<KIVBaseUnknown_var> answered, stillAwaited;
  const auto formerParts = std::exchange(m_formerParts, {});
  const auto isReplaced = [&](const KIVIProduct_var& publisher) {
    return !formerParts.IsEmpty() && !formerParts.Locate(publisher->GetReferenceProduct());
  };

  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    for (int position = family.PathCount(); position >= 1; --position) {
      const PrdPublicPath target = FindTarget(family, position);
      if (!target.publisher || !KnowsItsPublications(target.publisher)) continue;
      const bool isUser = target.IsPointedAtBy(GetImpl());
      const bool isWaiting = PrdIsWaitingAt(self, target.publisher);
      const KIVISpecObject_var publication = target.GetPublication();

      if (publication && (isUser || isWaiting || target.GetConnector())) {
        AddEntryInCnctorFamilyPathToPubCache(family, position, target);
        Register(target);
        if (isWaiting) answered.insert(target.publisher);
        if (const KIVIPublicationImpacts_var next{publication}; next && isUser) next->Reconnect();
      } else if (isWaiting) {
        stillAwaited.insert(target.publisher);
      } else if ((isReplaced(target.publisher) || StandsElsewhere(target.publisher, self)) &&
                 !IsReleased(target, GetImpl())) {
        // Keep the path: the next part in this place may have the name again. And if the user never
        // saves what was done in another document, the next open finds the name there.
        Register(target);
      } else if (family.OwnsPaths()) {
        RemovePath(family, position);
      }
    }
  }
  for (const KIVBaseUnknown_var& publisher : answered) {
    if (!stillAwaited.contains(publisher)) PrdEndWait(self, publisher);
  }
}

void KIVConnectionExt::GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                                      KIVUnicodeString& path) {
  type = KIVMsgCatalog::BuildMessage(
      "KIVWarningCatalog", "KIVWarningCatalog.Information.Connection.Type", nullptr, 0, type);

  KIVISpecObject_var shape;
  KIVIAlias_var alias;
  if (SUCCEEDED(FromConnectionToShape(this, shape))) {
    alias = shape;
  } else if (const KIVIExtendable_var extendable{this};
             !extendable || FAILED(extendable->QueryTopExtension(IID_KIVIAlias, alias.OutVoid()))) {
    alias = this;
  }
  if (alias) name = alias->GetAlias();
  if (const KIVIProduct_var product = GetProduct()) path = PrdPathFromRoot(product);
}
