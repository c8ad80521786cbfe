/*
 * Keeps the objects that point at a product's publications and geometry registered with their
 * present target, and answers who points at what. After a load, a walk down the product tree makes
 * publications join their targets. For removals, the affected objects are listed while the old
 * connectors still exist; then the model changes and the listed links follow their paths again.
 * PrdListPathsInto gives a list in the form that PrdResumePaths takes, repeats included. The
 * questions at the end read the same pointing relations. Nothing is remembered between calls: the
 * sets that stop rings and repeats live for one call.
 */
#include "product/publications/PrdPublicationLinks.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdInput.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/KIVPrdPublicationExt.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationPaths.h"

namespace {

using List = KIVListValKIVBaseUnknown_var;
using Seen = std::unordered_set<KIVBaseUnknown_var>;

/// A product that contains itself shows a new copy at each level. Only its reference is the same
/// each time, so a search for rings compares references.
KIVBaseUnknown_var ReferenceOrSelf(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  // Without a reference the product stands for itself, so the key is null only for a null product.
  return reference ? reference : product;
}

void ReportRing(const KIVBaseUnknown* reference) {
  KIVDocument* const document = PrdDocumentOf(reference);
  // A product without a document is still reported, with an empty storage name.
  PrdReportLoadError("ProductERR_912", document ? document->StorageName() : "");
}

// Joins the publications of this product first and then goes down. `above` holds the references on
// the way from the start to here, not all that were ever visited.
void JoinTargets(const KIVIProduct_var& product, Seen& above, bool recursive) {
  for (const KIVBaseUnknown_var& entry : PrdListPublications(product)) {
    if (const auto publication = KIVPrdPublicationExt::Of(entry)) publication->JoinTarget();
  }
  if (!recursive) return;
  for (const KIVIProduct_var& child : PrdListChildren(product)) {
    const KIVBaseUnknown_var reference = ReferenceOrSelf(child);
    // A reference that is already on the way down means a ring, and going on would never end.
    // Erasing it after the descent lets the same part stand in several branches: when A holds B
    // twice, B is inserted, walked and erased, then walked again for the second copy, with no
    // report.
    if (above.insert(reference).second) {
      JoinTargets(child, above, true);
      above.erase(reference);
    } else {
      // The ring is cut at this child; the loop goes on with its siblings.
      ReportRing(reference);
    }
  }
}

// Finds the links by way of the product's virtual connectors. Callers that delete or renew these
// connectors therefore take this list first. Empty when the product has no connector manager.
std::vector<KIVBaseUnknown_var> ListVirtualLinks(const KIVIProduct_var& product) {
  const auto manager = KIVIPrdVConnectors_var::Existing(product);
  if (!manager) return {};
  List connectors;
  (void)manager->ListConnectors(connectors, PrdVirtualConnectors);
  std::vector<KIVBaseUnknown_var> links;
  for (const KIVBaseUnknown_var& connector : connectors) {
    std::ranges::move(PrdListPointing(connector), std::back_inserter(links));
  }
  return links;
}

KIVUnicodeString PathOf(const KIVISpecAttrAccess_var& link) {
  return link->GetString(link->GetAttrKey("_TechnoPath"));
}

/// Objects whose paths end at geometry of the product.
std::vector<KIVBaseUnknown_var> ListUsersOfGeometry(const KIVIProduct_var& product) {
  // Three sources are joined: links at virtual connectors, links at the product itself, and
  // objects at its connectors. Nothing removes repeats between them.
  std::vector<KIVBaseUnknown_var> users = ListVirtualLinks(product);
  const KIVIPrdInverseLink_var pointing(product);
  for (const KIVBaseUnknown_var& object : PrdListPointing(product)) {
    // A link is registered here when its path ends at geometry of this product, or when its path
    // breaks off here. In the second case, which does not count, the path has more instance names
    // than the depth at which the link is registered.
    if (!object->Answers<KIVIVirtualLink>()) continue;
    const PrdInstanceSteps names(PathOf(object));
    // With two instance names and a registered depth of 2 the link counts. The same path
    // registered at depth 1 has one name left over, so it broke off here and is passed over.
    if (names.count == pointing->GetInverseLinkDepth(object)) users.push_back(object);
  }
  if (const KIVIConnectable_var connectable = product) {
    for (const KIVBaseUnknown_var& connector : TakeList(connectable->ListConnectors(nullptr))) {
      std::ranges::move(PrdListPointing(connector), std::back_inserter(users));
    }
  }
  return users;
}

/// Appends the objects that point at the product, its geometry or its publications, and those that
/// wait there for a name.
void AppendUsersOf(const KIVISpecObject_var& product, std::vector<KIVBaseUnknown_var>& users) {
  // Repeats are left in `users`. PrdResumePaths drops them with its own set.
  std::ranges::move(ListVirtualLinks(product), std::back_inserter(users));
  std::ranges::move(PrdListPointing(product), std::back_inserter(users));
  std::ranges::move(PrdListWaiting(product), std::back_inserter(users));
  for (KIVISpecAttrKey* const key :
       {kPrdKeys.ASMPRODUCT_PubConnectors.Get(), kPrdKeys.ASMPRODUCT_Connectors.Get()}) {
    // Publication connectors and geometry connectors are treated alike. Besides the objects that
    // point at them, context inputs and connections are asked for separately.
    for (const KIVISpecAttrAccess_var target : KIVSpecCopies::ListPresent(product, key)) {
      std::ranges::move(PrdListPointing(target), std::back_inserter(users));
      std::ranges::copy(TakeList(target->ListPointingObjects("KIVIPrdContextInput")),
                        std::back_inserter(users));
      if (const KIVIConnector_var connector = target) {
        std::ranges::copy(TakeList(connector->ListConnections()), std::back_inserter(users));
      }
    }
  }
}

/// Appends to `users` those of the objects that answer the interface, and searches on among the
/// objects that point at them. Depth first; each object once.
void CollectUsers(const std::vector<KIVBaseUnknown_var>& objects, const char* interfaceName,
                  Seen& seen, List& users) {
  for (const KIVBaseUnknown_var& object : objects) {
    // The object is marked before its interface is tested, which ends the recursion in a ring. One
    // that does not answer the interface is still passed through, so that users behind it are
    // found.
    if (!seen.insert(object).second) continue;
    if (object->Answers(interfaceName)) users.Append(object);
    CollectUsers(PrdListPointing(object), interfaceName, seen, users);
  }
}

void RedrawWithUndo(const KIVISpecObject_var& feature) {
  PrdRedraw(feature);
  PrdRecordRedraw(feature);
}

void RedrawUsersOf(const KIVISpecAttrAccess_var& input) {
  if (!input) return;
  List users = TakeList(input->ListPointingObjects("KIVICstChanged"));
  // The second interface is a fallback: its owners are asked for only when no user answers
  // KIVICstChanged.
  if (users.IsEmpty()) users = TakeList(input->ListPointingObjects("KIVIContextualLinkOwner"));
  for (const KIVISpecObject_var user : users) {
    const KIVISpecObject_var father = user->GetFather();
    // Normally the father is redrawn in place of the user. The user itself is redrawn when it has
    // no father or is a parameter literal; a literal with a father causes both redraws.
    if (!father || user->IsAKindOf("KIVCkeParmFeatureLiteral")) RedrawWithUndo(user);
    if (!father) continue;
    RedrawWithUndo(father);
    // For a geometrical element the redraw goes one level higher as well, to the element's own
    // father.
    if (father->IsAKindOf("KIVMf3DGeometricalElement") && father->GetFather()) {
      RedrawWithUndo(father->GetFather());
    }
  }
}

}  // namespace

// Registering after a load

void PrdInitPublicationLinks(const KIVIProduct_var& product, List& visited, int recursive) {
  if (!product) return;
  Seen above;
  // The given products count as lying above the start, so meeting one of their references further
  // down is reported as a ring. The caller's list is read here and not extended.
  for (const KIVBaseUnknown_var& each : visited) above.insert(ReferenceOrSelf(each));
  JoinTargets(product, above, recursive);
}

void PrdInitPublicationLinks(const KIVIProduct_var& product, int recursive) {
  // The product itself is put in the list, so a direct component with the same reference is
  // reported at once. With an empty list, the ring would be noticed one level deeper.
  List visited{product};
  PrdInitPublicationLinks(product, visited, recursive);
}

void PrdInitPublicationLinksLM(KIVIContainer_var& container) {
  PrdFollowMembers(container, "KIVIPrdPublication");
}

// Registering after an edit

void PrdBreakPathsAt(const KIVIProduct_var& product, const std::function<void()>& remove) {
  // List the links first: the removal deletes the virtual connectors, which know them.
  const std::vector<KIVBaseUnknown_var> virtualLinks = ListVirtualLinks(product);
  remove();
  // Both calls need the product to be gone already: a path followed before `remove` would still
  // lead to it. The virtual links come from the saved list, the others are found at the product.
  for (const KIVBaseUnknown_var& link : virtualLinks) PrdFollowPath(link);
  PrdFollowPathsAt(product);
}

void PrdRenameRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                         const KIVUnicodeString& newName) {
  PrdForEachInstance(product, [&](const KIVBaseUnknown_var& instance) {
    // The users are collected in a list of their own before the loop, so following a path again
    // cannot disturb the iteration.
    for (const KIVBaseUnknown_var& object : ListUsersOfGeometry(instance)) {
      const KIVIVirtualLink_var path = object;
      // The closing separator makes the whole name match: renaming "Part1" searches for
      // "ProdToRep:Part1!", which is not found in "ProdToRep:Part10!". Only links whose path was
      // really rewritten are registered again.
      if (path && SUCCEEDED(path->ReplaceConnectorSubPath("ProdToRep:" + oldName + "!",
                                                          "ProdToRep:" + newName + "!", 0, 0))) {
        PrdFollowPath(object);
      }
    }
  });
}

void PrdBreakRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& name) {
  // All instances are searched before the virtual connectors are renewed, because part of the
  // users are found through those connectors.
  std::vector<KIVBaseUnknown_var> users;
  PrdForEachInstance(product, [&](const KIVBaseUnknown_var& instance) {
    std::ranges::move(ListUsersOfGeometry(instance), std::back_inserter(users));
  });
  PrdRenewVirtualConnectors(product);
  const KIVUnicodeString step = "ProdToRep:" + name + "!";
  for (const KIVBaseUnknown_var& object : users) {
    if (!object->Answers<KIVIVirtualLink>()) continue;
    const KIVICstChanged_var link = KIVIPrdLink_var(object);
    // Only links that lead through the removed representation are told that their connector is
    // gone. The other virtual links of the list just follow their paths again, since the
    // connectors were renewed for them too.
    if (link && PathOf(object).SearchSubString(step) >= 0) link->OnConnectorRemoved(nullptr);
    PrdFollowPath(object);
  }
}

std::vector<KIVBaseUnknown_var> PrdListPathsInto(const std::vector<KIVIProduct_var>& products) {
  Seen passed;
  std::vector<KIVBaseUnknown_var> users;
  for (const KIVIProduct_var& product : products) {
    // What is registered at a copy, or below it, has singled it out.
    PrdForEachSingledOut(product, [&](const KIVBaseUnknown_var& instance) {
      // `passed` is shared by all products of the argument. An instance that was already covered
      // from above, or through another product, is not searched a second time.
      if (passed.contains(instance)) return;
      List present = PrdListPresentBelow(instance);
      present.Append(instance);
      for (const KIVBaseUnknown_var& each : present) {
        // Each product adds its users once, but one user can point at several products and then
        // appears several times in the result.
        if (passed.insert(each).second) AppendUsersOf(each, users);
      }
    });
  }
  return users;
}

std::vector<KIVBaseUnknown_var> PrdResumePaths(std::vector<KIVBaseUnknown_var> users) {
  Seen followed;
  std::vector<KIVBaseUnknown_var> resumed;
  // The list grows while it is worked through, hence the index instead of iterators. With P a
  // publication and L a link that points at it, the start {P} follows P, appends L, follows L and
  // answers {P, L}. So a publication is followed before the users it appends.
  for (std::size_t next = 0; next < users.size(); ++next) {
    // A copy, not a reference: the appending below can move the elements of `users`.
    const KIVBaseUnknown_var user = users[next];
    // Objects that are null or were already followed are skipped, which also ends the loop when
    // publications point at each other in a ring.
    if (user->IsNull() || !followed.insert(user).second) continue;
    PrdFollowPath(user);
    resumed.push_back(user);
    if (!user->Answers<KIVIPrdPublication>()) continue;
    // Users may point at a copy of the publication in an instance, so the search covers its
    // instances and not just the object itself.
    PrdForEachInstance(user, [&](const KIVBaseUnknown_var& each) {
      std::ranges::move(PrdListPointing(each), std::back_inserter(users));
    });
  }
  return resumed;
}

// Questions

void PrdGetAllPublicationsPointed(const KIVIProduct_var& product, KIVListValKIVUnicodeString& names,
                                  List& objects) {
  for (const KIVISpecAttrAccess_var publication : PrdListPublications(product)) {
    const auto append = [&](const KIVBaseUnknown_var& target) {
      names.Append(PrdPublicNameOf(publication));
      objects.Append(target);
    };
    KIVISpecAttrKey* const pointer = kPrdKeys.PUBLISHING_Pointage;
    if (const KIVBaseUnknown_var connector = publication->GetObject(pointer)) append(connector);
    KIVISpecAttrKey* const path = publication->GetAttrKey(kPrdTechnoTarget);
    if (const KIVBaseUnknown_var parameter = PrdTechnoTargetOf(publication)) append(parameter);
    // A publication without a target is listed with a null object, so that both lists keep the
    // same length. One with both a connector and a parameter gives two entries under the same
    // name, so the length is not the number of publications.
    if (path && !publication->HasValue(path) && !publication->HasValue(pointer)) append(nullptr);
  }
}

int PrdGetNumberOfPublications(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var attributes(product);
  return attributes ? attributes->GetListSize(kPrdKeys.ASMPRODUCT_PubConnectors) : 0;
}

KIVISpecObject_var PrdPublicationToWatch(const KIVIProduct_var& product,
                                         const KIVUnicodeString& name) {
  // The choice depends on whether the product has components: with at least one, the search is
  // made in the product itself, with none in its reference.
  const bool hasComponents = KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_Component) > 0;
  return PrdFindPublication(hasComponents ? product : product->GetReferenceProduct(), name);
}

KIVBaseUnknown* PrdGetPublication(const KIVBaseUnknown_var& object) {
  const KIVIPublicationImpacts_var user(object);
  return user ? user->GetPublication() : nullptr;
}

void PrdGetInformation(const KIVBaseUnknown_var& object, KIVUnicodeString& type,
                       KIVUnicodeString& name, KIVUnicodeString& path) {
  if (const KIVIPublicationImpacts_var user = object) user->GetInformation(type, name, path);
}

void PrdGetObjectInformations(List* objects, KIVListValKIVUnicodeString*& types,
                              KIVListValKIVUnicodeString*& names,
                              KIVListValKIVUnicodeString*& paths) {
  if (!objects || objects->IsEmpty()) return;
  types = new KIVListValKIVUnicodeString(objects->Size());
  names = new KIVListValKIVUnicodeString(objects->Size());
  paths = new KIVListValKIVUnicodeString(objects->Size());
  for (const KIVBaseUnknown_var& object : *objects) {
    // New texts for each object: one without the interface adds three empty entries instead of
    // those of its predecessor, and position i means the same object in all three lists.
    KIVUnicodeString type, name, path;
    PrdGetInformation(object, type, name, path);
    types->Append(type);
    names->Append(name);
    paths->Append(path);
  }
}

HRESULT PrdGetInverseLinks(KIVBaseUnknown* object, List* links) {
  const std::vector<KIVBaseUnknown_var> pointing = PrdListPointing(object);
  for (const KIVBaseUnknown_var& each : pointing) {
    // `links` may be null. The result then just tells whether anything points at the object.
    if (links) links->Append(each);
  }
  return pointing.empty() ? E_FAIL : S_OK;
}

void PrdGetRecursivePubInverseLinkObjects(KIVIPrdInverseLink_var& link, const char* interfaceName,
                                          List* objects) {
  Seen seen;
  if (objects) CollectUsers(PrdListPointing(link), interfaceName, seen, *objects);
}

List* PrdGiveInverseLinkObjects(KIVIConnector* connector, const char* interfaceName) {
  const KIVISpecAttrAccess_var attributes(connector);
  if (!attributes) return nullptr;
  // The caller owns the list. It is empty when nothing matches, and null only when the connector
  // gives no access to attributes.
  auto users = std::make_unique<List>();
  const List publications = TakeList(attributes->ListPointingObjects("KIVIPrdPublication"));
  Seen seen;
  // The search starts with the publications themselves, so one that answers the interface is in
  // the list too.
  CollectUsers(std::vector(publications.begin(), publications.end()), interfaceName, seen, *users);
  return users.release();
}

void PrdGiveCtxInputPath(KIVIPrdContextInput_var& input, KIVUnicodeString& path) {
  const KIVISpecAttrAccess_var attributes(input);
  KIVISpecAttrKey* const key = kPrdKeys.PRDCTXINPUT_CntrName;
  if (attributes && attributes->HasValue(key)) path = attributes->GetString(key);
}

void PrdGiveCtxPublication(KIVIPrdContextInput_var& input, KIVUnicodeString& publicName) {
  KIVUnicodeString path;
  PrdGiveCtxInputPath(input, path);
  if (path.IsEmpty()) return;
  // For the path "A!B!Axis" the stored name is "Axis"; what is answered is its present form.
  publicName = PrdPresentName(nullptr, PrdNamed::Publication, PrdLastElement(path));
}

void PrdRedrawExternalReferences(KIVIPrdInput_var& input) { RedrawUsersOf(input); }

void PrdRedrawExternalReferences(KIVIPrdContextInput_var& input) { RedrawUsersOf(input); }

void GetSynchroStatus(const KIVIConnector_var& connector, int& status, unsigned char& flag) {
  const KIVISpecUpdate_var element = connector ? connector->GiveReferenceObject() : nullptr;
  // Without a connector or a reference object the stamp is 0, and the flag follows from the stamp
  // alone.
  status = element ? element->GetUpdateStamp() : 0;
  flag = status != 0;
}
