#include "product/publications/PrdUpperPublications.h"

#include <algorithm>
#include <map>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/KIVPrdCtorAndPubCheckServices.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationPaths.h"

namespace {

using List = KIVListValKIVBaseUnknown_var;

/// The publications of the product that may point at an object, in their order. `users` are the
/// stored features that point at the object. Copies that an instance shows are not among them, so
/// for an instance all publications are answered.
template <class Users>
std::vector<KIVBaseUnknown_var> CandidatesOf(KIVISpecObject* product, const Users& users) {
  if (!PrdIsReference(product)) return PrdListPublications(product);
  std::map<int, KIVBaseUnknown_var> byPosition;
  const KIVISpecAttrAccess_var attributes(product);
  for (const KIVBaseUnknown_var& user : users) {
    if (!user->Answers<KIVIPrdPublication>() || KIVISpecObject_var(user)->GetFather() != product) {
      continue;
    }
    const int position = attributes->GetPosition(kPrdKeys.ASMPRODUCT_PubConnectors, user);
    if (position) byPosition.emplace(position, user);
  }
  std::vector<KIVBaseUnknown_var> candidates;
  for (const auto& [position, user] : byPosition) candidates.push_back(user);
  return candidates;
}

/// What points at the publication; of that only the publications of `product`, if it has fewer than
/// there are joints and links on one face.
std::vector<KIVBaseUnknown_var> UsersOf(KIVISpecObject* publication, KIVISpecObject* product) {
  const auto links = KIVIPrdInverseLink_var::Existing(publication);
  if (!links) return {};
  const std::unique_ptr<KIVRawCollint> depths(links->GetInverseLinkDepths());
  if (!depths ||
      depths->Size() <= KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_PubConnectors)) {
    return PrdListPointing(publication);
  }
  std::vector<KIVBaseUnknown_var> users = PrdListPublications(product);
  std::erase_if(users, [&](const auto& each) { return !links->FindInverseLink(each); });
  return users;
}

template <class Test>
HRESULT AppendPublications(const std::vector<KIVBaseUnknown_var>& candidates, List*& found,
                           Test test) {
  HRESULT result = E_FAIL;
  for (const KIVBaseUnknown_var& publication : candidates) {
    if (!test(KIVISpecAttrAccess_var(publication))) continue;
    PrdListAt(found).Append(publication);
    result = S_OK;
  }
  return result;
}

/// A face can have a stored connector and a virtual one. Publications point at the stored one,
/// which is answered here.
KIVIConnector_var StoredConnectorFor(KIVIConnector* connector) {
  if (!connector->Answers<KIVIVirtualConnector>()) return connector;
  const KIVIProduct_var product(connector->GiveAssociatedConnectable());
  const KIVILinkableObject_var face = connector->GiveReferenceObject();
  const KIVIConnector_var stored = product && face ? product->GetConnector(face) : nullptr;
  return stored ? stored : KIVIConnector_var(connector);
}

/// Calls `visit` for the feature and its fathers up to `top`. S_OK when one of the calls succeeds.
template <class Visit>
HRESULT Climb(KIVISpecObject_var feature, KIVISpecObject* top, Visit visit) {
  HRESULT result = E_FAIL;
  for (; feature; feature = feature->GetFather()) {
    if (SUCCEEDED(visit(feature))) result = S_OK;
    if (feature == top) break;
  }
  return result;
}

/// Of these publications, the ones that lie nearest to `top`, in their order.
List Nearest(const List& publications, KIVISpecObject* top) {
  List nearest;
  int least = 0;
  for (const KIVBaseUnknown_var& publication : publications) {
    int levels = 0;
    (void)Climb(publication, top, [&](KIVISpecObject*) { return ++levels, S_OK; });
    if (nearest.IsEmpty() || levels < least) {
      nearest.RemoveAll();
      least = levels;
    }
    if (levels == least) nearest.Append(publication);
  }
  return nearest;
}

/// Goes up from the publications in `round` to those that point at them, and so on. Answers the
/// ones at which nothing points. Each round goes up by one product at least, so the search ends
/// even when paths lead in a circle.
List Uppermost(List round, KIVISpecObject* top) {
  List uppermost;
  while (!round.IsEmpty()) {
    List next;
    List* above = &next;
    for (int i = round.Size(); i >= 1; --i) {
      if (FAILED(FromPublicationToAllPublications(KIVISpecObject_var(round[i]), top, above))) {
        uppermost.Append(round[i]);
      }
    }
    round = std::move(next);
  }
  return uppermost;
}

/// The publications that point at the connector itself, up to `top`.
List DirectPublications(KIVIConnector* connector, KIVISpecObject* top) {
  List direct;
  List* found = &direct;
  (void)FromConnectorToAllPublications(connector, top, found);
  return direct;
}

}  // namespace

int AreSameObject(KIVIConnector* first, KIVIConnector* second) {
  if (!first || !second) return first == second;
  if (first->IsEqual(second)) return 1;
  const KIVIConnector_var wrapped = PrdUnwrapped(first);
  return wrapped && wrapped == PrdUnwrapped(second);
}

int FromPubToName(KIVISpecAttrAccess_var& publication, KIVUnicodeString& name) {
  if (!publication || !publication->HasValue(kPrdKeys.PUBLISHING_PubName)) return 0;
  name = PrdPublicNameOf(publication);
  return 1;
}

HRESULT FromConnectorToPublications(KIVIConnector* connector, KIVISpecObject* product,
                                    List*& publications) {
  if (!connector) return E_FAIL;
  const KIVIConnector_var stored = StoredConnectorFor(connector);
  const KIVISpecAttrAccess_var pointed(PrdUnwrapped(stored));
  const List users =
      pointed ? TakeList(pointed->ListPointingObjects(nullptr, kPrdKeys.PUBLISHING_Pointage))
              : List();
  const auto candidates = CandidatesOf(product, users);
  return AppendPublications(candidates, publications, [&](const KIVISpecAttrAccess_var& candidate) {
    if (candidate->HasValue(kPrdKeys.PUBLISHING_Etiquette)) return 0;
    const KIVIConnector_var pointed = candidate->GetObject(kPrdKeys.PUBLISHING_Pointage);
    return AreSameObject(pointed, stored);
  });
}

HRESULT FromConnectorToAllPublications(KIVIConnector* connector, KIVISpecObject* top,
                                       List*& publications) {
  if (!connector || !top) return E_FAIL;
  return Climb(connector->GiveAssociatedConnectable(), top, [&](KIVISpecObject* product) {
    return FromConnectorToPublications(connector, product, publications);
  });
}

HRESULT FromPublicationToPublications(KIVISpecObject* publication, KIVISpecObject* product,
                                      List*& publications) {
  const KIVIProduct_var publisher = publication ? publication->GetFather() : nullptr;
  if (!publisher || !product) return E_FAIL;
  KIVIProduct_var above = publisher->GetFatherProduct();
  while (above && above != product) above = above->GetFatherProduct();
  if (!above) return E_FAIL;

  const KIVUnicodeString name = PrdPublicNameOf(publication);
  std::vector<KIVBaseUnknown_var> users = UsersOf(publication, product);
  // In files of older versions, publications point at the publisher and not at its publication.
  std::ranges::move(TakeList(KIVISpecAttrAccess_var(publisher)->ListPointingObjects(
                        nullptr, kPrdKeys.PUBLISHING_Pointage)),
                    std::back_inserter(users));
  const auto candidates = CandidatesOf(product, users);
  return AppendPublications(candidates, publications, [&](const KIVISpecAttrAccess_var& candidate) {
    const KIVUnicodeString path = candidate->GetString(kPrdKeys.PUBLISHING_Etiquette);
    if (candidate->HasValue(kPrdKeys.PUBLISHING_Pointage)) {  // older data
      return path == name && candidate->GetObject(kPrdKeys.PUBLISHING_Pointage) == publisher;
    }
    // Compare the names first: most paths end at another publication, and need not be followed. A
    // path may have a name that the publication had before, so PrdPresentName looks up today's
    // name.
    if (PrdPresentName(publisher, PrdNamed::Publication, PrdLastElement(path)) != name)
      return false;
    const PrdPublicName lower = PrdLowerNameOf(candidate);
    return lower.publisher == publisher && lower.name == name;
  });
}

HRESULT FromPublicationToAllPublications(KIVISpecObject* publication, KIVISpecObject* top,
                                         List*& publications) {
  if (!publication || !top) return E_FAIL;
  return Climb(publication->GetFather(), top, [&](KIVISpecObject* product) {
    return FromPublicationToPublications(publication, product, publications);
  });
}

HRESULT FindUpperPublications(List* publications, KIVISpecObject* top, List*& upper) {
  if (!publications || publications->IsEmpty() || !top) return E_FAIL;
  PrdListAt(upper).Append(Uppermost(*publications, top));
  return S_OK;
}

HRESULT ExtractUpperPublication(List* candidates, KIVISpecObject* top, KIVISpecObject*& upper) {
  upper = nullptr;
  if (!candidates || candidates->IsEmpty() || !top) return E_FAIL;
  upper = KIVISpecObject_var(Nearest(*candidates, top)[1]).Detach();
  return upper ? S_OK : E_FAIL;
}

HRESULT FindUpperPublication(KIVIConnector* connector, KIVISpecObject* top,
                             KIVISpecObject*& upper) {
  List candidates = Uppermost(DirectPublications(connector, top), top);
  return ExtractUpperPublication(&candidates, top, upper);
}

HRESULT FindUpperPublication(KIVISpecObject* publication, KIVISpecObject* top,
                             KIVISpecObject*& upper) {
  List candidates = Uppermost({publication}, top);
  return ExtractUpperPublication(&candidates, top, upper);
}

HRESULT FromConnectorToUpperPublications(KIVIConnector* connector, KIVISpecObject* top,
                                         List*& publications) {
  publications = nullptr;
  const List direct = DirectPublications(connector, top);
  if (direct.IsEmpty()) return E_FAIL;
  const bool staysDirect = KIVPrdCtorAndPubCheckServices::GetCheckOnePub();
  publications = new List(Nearest(staysDirect ? direct : Uppermost(direct, top), top));
  std::reverse(publications->begin(), publications->end());
  return S_OK;
}
