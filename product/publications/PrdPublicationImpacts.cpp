#include "product/publications/PrdPublicationImpacts.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVIPublicationImpacts2.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

using List = KIVListValKIVBaseUnknown_var;

constexpr int kReferenceDepth = -1;  // of an object whose path starts at a reference

/// The elements of one of the product's lists, in order. Without `all`, leaves out copies that have
/// no data of their own, since no object has registered with them or anything below them.
std::vector<KIVBaseUnknown_var> ListElements(const KIVISpecObject_var& product,
                                             KIVISpecAttrKey* key, bool all) {
  const KIVISpecAttrAccess_var attributes(product);
  std::map<int, KIVBaseUnknown_var> byPosition;
  for (int position = attributes->GetListSize(key); position >= 1; --position) {
    const KIVISpecObject_var element = attributes->GetSpecObject(key, position);
    if (!element) continue;
    // the list begins with the copies, and is read from its end: only copies are left
    if (!all && KIVSpecCopies::IsCopy(element)) break;
    byPosition.emplace(position, element);
  }
  for (const KIVISpecObject_var& copy : KIVSpecCopies::ListTelling(product, key)) {
    if (const int position = attributes->GetPosition(key, copy)) byPosition.emplace(position, copy);
  }
  std::vector<KIVBaseUnknown_var> elements;
  for (auto& [position, element] : byPosition) elements.push_back(std::move(element));
  return elements;
}

bool IsLinkThroughConnector(const KIVIPrdLink_var& link) {
  return link &&
         (link->GetLinkType() == PRDLinkGeometry || link->GetLinkType() == PRDLinkPublication);
}

/// A connector's product and its fathers, counted from 1.
class Ancestry {
 public:
  explicit Ancestry(KIVIProduct_var product) {
    for (int position = 1; product; product = product->GetFatherProduct()) {
      m_positions.emplace(product, position++);
    }
  }

  /// The position of the product in this list; 0 when it is not in the list.
  int PositionOf(const KIVIProduct_var& product) const {
    const auto found = m_positions.find(product);
    return found == m_positions.end() ? 0 : found->second;
  }

  /// The position of the product in this list of fathers. When it is not in the list, that of its
  /// nearest father that is.
  int MeetingWith(KIVIProduct_var product) const {
    while (product && PositionOf(product) == 0) product = product->GetFatherProduct();
    return PositionOf(product);
  }

 private:
  std::unordered_map<KIVIProduct_var, int> m_positions;
};

/// The features that point at the connector through this attribute, the last one first.
std::vector<KIVISpecObject_var> PointingThrough(const KIVISpecAttrAccess_var& connector,
                                                KIVISpecAttrKey* key) {
  std::vector<KIVISpecObject_var> features;
  const List pointing = TakeList(connector->ListPointingObjects("KIVISpecObject", key));
  for (int i = pointing.Size(); i >= 1; --i) features.push_back(pointing[i]);
  return features;
}

/// The object waits at the product for a name. Answers the number of products on the object's path;
/// 0 without a path. Also 0 for a link, whose depth is known to the inverse links of the product.
int DepthOfWaiting(const KIVBaseUnknown_var& object, const KIVIProduct_var& product) {
  if (const KIVIPrdConnection_var connection = object) {
    const auto owner = KIVIProduct_var::Adopt(connection->GetOwnerProduct());
    return std::max(0, Ancestry(product).PositionOf(owner) - 1);
  }
  const KIVISpecAttrAccess_var values(object);
  if (!values) return 0;
  return PrdCountInstanceNames(values->GetString(object->Answers<KIVIPrdContextInput>()
                                                     ? kPrdKeys.PRDCTXINPUT_CntrName
                                                     : kPrdKeys.PUBLISHING_Etiquette));
}

bool HasEntries(const List* list) { return list && !list->IsEmpty(); }

/// Only features have a stored path to repair.
bool IsFeature(const KIVBaseUnknown_var& object) {
  return object && !object->IsNull() && object->Answers<KIVISpecObject>();
}

/// The product to which a publication or connector belongs. A product is answered itself.
KIVIProduct_var OwnerOf(const KIVBaseUnknown_var& holder) {
  if (KIVIProduct_var product = holder) return product;
  if (const KIVIConnector_var connector = holder) return PrdGetProductOfConnector(connector);
  return PrdProductAbove(holder);
}

/// Goes up from the holder at which a path ends to the product that shows the component `product`.
/// An assembly further up can know the component by another name than its father's reference does,
/// and the path then has that name.
KIVIProduct_var OnTheWayTo(const List* holders, int position, const KIVIProduct_var& product) {
  const KIVIProduct_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  const bool hasHolder = holders && position <= holders->Size();
  KIVIProduct_var seen = hasHolder ? OwnerOf((*holders)[position]) : nullptr;
  const auto isIt = [&] {
    return stored ? KIVPrdPrivateServices::PrdGiveFirstInstance(seen) == stored
                  : seen->GetReferenceProduct() == product;
  };
  while (seen && !isIt()) seen = seen->GetFatherProduct();
  return seen ? seen : product;
}

}  // namespace

// The search

int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances, List*& objects,
                               KIVRawCollint*& deltas, List*& holders) {
  PrdAnalyseInstancePubImpacts(product, allInstances, 0, objects, deltas, holders, 0);
  PubCheckImpactsRecursif(product, allInstances, 0, objects, deltas, holders, 0);
  return HasEntries(objects) && deltas && !deltas->IsEmpty();
}

int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances, List*& objects,
                               KIVRawCollint*& deltas) {
  List unwanted;
  List* holders = &unwanted;
  return CheckImpactsForPublication(product, allInstances, objects, deltas, holders);
}

int CheckImpactsOnReplace(KIVIProduct_var& product, List*& objects) {
  objects = nullptr;
  KIVRawCollint unwantedDeltas, *deltas = &unwantedDeltas;
  List unwantedHolders, *holders = &unwantedHolders;
  PrdAnalyseInstancePubImpacts(product, 1, 0, objects, deltas, holders, 1);
  PubCheckImpactsRecursif(product, 1, 0, objects, deltas, holders, 1);
  return HasEntries(objects);
}

void PubCheckImpactsRecursif(KIVIProduct_var& product, unsigned char allInstances, int level,
                             List*& objects, KIVRawCollint*& deltas, List*& holders,
                             unsigned char replace) {
  if (!product) return;
  if (KIVSpecCopies::LiesInItsReference(KIVISpecObject_var(product))) return;  // it contains itself
  const bool all = replace || (allInstances && KIVPrdDevelFlags::ProtoRefRef());
  for (KIVIProduct_var child : ListElements(product, kPrdKeys.ASMPRODUCT_Component, all)) {
    PrdAnalyseInstancePubImpacts(child, allInstances, level + 1, objects, deltas, holders, replace);
    PubCheckImpactsRecursif(child, allInstances, level + 1, objects, deltas, holders, replace);
  }
}

void PrdAnalyseInstancePubImpacts(KIVIProduct_var& product, unsigned char allInstances, int level,
                                  List*& objects, KIVRawCollint*& deltas, List*& holders,
                                  unsigned char replace) {
  const auto analyse = [&](KIVIProduct_var each) {
    PrdAnalysePubImpacts(each, level, objects, deltas, holders, replace);
  };
  if (!product || !allInstances) return analyse(product);
  PrdForEachInstance(product, analyse);
  if (KIVPrdDevelFlags::ProtoRefRef()) analyse(product->GetReferenceProduct());
}

void PrdAnalysePubImpacts(KIVIProduct_var& product, int level, List*& objects,
                          KIVRawCollint*& deltas, List*& holders, unsigned char replace) {
  if (!product) return;
  // `depth` is the number of components on the path from the object down to `holder`, and `level`
  // the number of levels from the component that changes down to `product`. So the path leads
  // through that component when `depth` is greater.
  const auto append = [&](const KIVBaseUnknown_var& object, int depth,
                          const KIVBaseUnknown_var& holder) {
    PrdListAt(objects).Append(object);
    PrdListAt(deltas).Append(depth - level);
    PrdListAt(holders).Append(holder);
  };
  const auto record = [&](const KIVBaseUnknown_var& object, const KIVIPrdInverseLink_var& holder,
                          bool countsFromReference = false) {
    const int depth = holder->GetInverseLinkDepth(object);
    if (depth > level || (countsFromReference && depth == kReferenceDepth)) {
      append(object, depth, holder);
    }
  };

  for (const auto& holder : ListElements(product, kPrdKeys.ASMPRODUCT_PubConnectors, false)) {
    for (const KIVBaseUnknown_var& object : PrdListPointing(holder)) {
      record(object, holder, KIVPrdDevelFlags::ProtoRefRef());
    }
  }
  for (const auto& connector : ListElements(product, kPrdKeys.ASMPRODUCT_Connectors, replace)) {
    for (const KIVBaseUnknown_var& object : PrdListPointing(connector)) {
      if (IsLinkThroughConnector(object)) record(object, connector);
    }
    if (replace) GetImpactsForConnector(KIVISpecObject_var(connector), level, objects);
  }
  if (const auto manager = KIVIPrdVConnectors_var::Existing(product)) {
    List connectors;
    (void)manager->ListConnectors(connectors, PrdVirtualConnectors);
    for (const KIVBaseUnknown_var& connector : connectors) {
      for (const KIVBaseUnknown_var& object : PrdListPointing(connector)) record(object, connector);
    }
  }
  for (auto users = PrdListPointing(product); !users.empty(); users.pop_back()) {
    record(users.back(), product);
  }

  // The objects that wait at the product for a name, since it does not exist or is not loaded.
  // Their paths go through the component too, and must follow its new name.
  if (replace) return;
  for (const KIVBaseUnknown_var& object : PrdListWaiting(product)) {
    if (!IsFeature(object)) continue;
    if (const int depth = DepthOfWaiting(object, product); depth > level) {
      append(object, depth, product);
    }
  }
}

int GetImpactsForConnector(KIVISpecObject* feature, int level, List*& objects) {
  const KIVIConnector_var connector(feature);
  if (!connector) return 0;
  const Ancestry ancestry(connector->GiveAssociatedConnectable());
  const auto isAbove = [&](int position) { return position > level + 1; };
  List impacted;

  for (const auto& family : PointingThrough(feature, kPrdKeys.CONNECTORSFAMILY_ToConnectors)) {
    const KIVIPrdConnection_var connection = family->GetFather();
    if (!connection) continue;
    const auto owner = KIVIProduct_var::Adopt(connection->GetOwnerProduct());
    if (isAbove(ancestry.PositionOf(owner))) impacted.Append(connection);
  }
  for (const auto& pointing : PointingThrough(feature, kPrdKeys.PRDCTXINPUT_CntrPtr)) {
    KIVIProduct_var context;
    if (const KIVIPrdContextInput_var input = pointing) (void)input->GetContext(context.Out());
    const int meeting = ancestry.MeetingWith(context);
    if (meeting == 0 || isAbove(meeting)) impacted.Append(pointing);
  }
  for (const auto& publication : PointingThrough(feature, kPrdKeys.PUBLISHING_Pointage)) {
    if (isAbove(ancestry.PositionOf(publication->GetFather()))) impacted.Append(publication);
  }

  if (impacted.IsEmpty()) return 0;
  PrdListAt(objects).Append(impacted);
  return 1;
}

// The repair

void ReconnectElementsAfterImpacts(KIVIProduct_var& product, List* objects, KIVRawCollint* deltas,
                                   List* holders) {
  if (!objects || !deltas || objects->Size() != deltas->Size()) return;
  for (int i = 1; i <= objects->Size(); ++i) {
    const KIVBaseUnknown_var object = (*objects)[i];
    if (!IsFeature(object)) continue;
    if (const KIVIPublicationImpacts_var user = object) {
      const int level = (*deltas)[i];
      // A path that starts at the father of the component is stored in the father's reference, and
      // has the names that are used there.
      user->ChangePath(level > 1 ? OnTheWayTo(holders, i, product) : product, level);
    }
    const KIVIPublicationImpacts2_var user = object;
    if (user && holders && i <= holders->Size()) {
      user->ChangePath((*holders)[i], product, (*deltas)[i]);
    }
  }
}

namespace {

/// Undo record for renaming a component. When an undo or redo renames it again, two kinds of paths
/// are followed anew: those that have been led through the component since the rename, and those
/// that broke off because nothing had the name that the component gets back.
class NameReturn final : public KIVPrdModification {
 public:
  explicit NameReturn(const KIVIProduct_var& component)
      : KIVPrdModification(component, nullptr, PrdForThisProduct, 1), m_laterPaths(component) {}

  void Redo() override { Replay(PrdRedo); }
  void Refuse() override { Replay(PrdUndo); }
  void ReplayRedo() override { PrdFollowPathsThatMiss({m_product.Get()}); }
  void ReplayUndo() override { PrdFollowPathsThatMiss({m_product.Get()}); }

 private:
  void Replay(PrdEditionType edition) {
    m_laterPaths.Follow();
    AddModificationToDocument(edition);
  }

  const PrdLaterPaths m_laterPaths;
};

}  // namespace

HRESULT PrdRename(KIVIProduct_var product, const KIVUnicodeString& name) {
  const KIVUnicodeString before = PrdInstanceNameOf(product);
  const HRESULT result = product->SetPrdInstanceName(name);
  if (FAILED(result) || name == before || SUCCEEDED(product->IsReference())) return result;

  List users, places, *objects = &users, *holders = &places;
  KIVRawCollint levels, *deltas = &levels;
  if (CheckImpactsForPublication(product, true, objects, deltas, holders)) {
    ReconnectElementsAfterImpacts(product, objects, deltas, holders);
  }
  PrdFollowPathsThatMiss({product});
  const KIVIProduct_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  PrdRecordForUndo<NameReturn>(stored, stored);
  return result;
}

void ReconnectElementsAfterNameChange(KIVIProduct_var& product, List* objects,
                                      const KIVUnicodeString& newName,
                                      const KIVUnicodeString& oldName, List* holders) {
  for (int i = 1; objects && i <= objects->Size(); ++i) {
    const KIVBaseUnknown_var object = (*objects)[i];
    if (!IsFeature(object)) continue;
    if (const KIVIPublicationImpacts_var user = object) {
      user->ChangePubName(newName, OnTheWayTo(holders, i, product), oldName);
    }
    const KIVIPublicationImpacts2_var user = object;
    if (user && holders && i <= holders->Size()) {
      user->ChangePubName(newName, (*holders)[i], product);
    }
  }
  // Called once, after all paths have the new name, since each object that looks for its target
  // again also goes through all objects that wait at the product.
  if (product) PrdWakeWaiting(product->GetReferenceProduct());
}
