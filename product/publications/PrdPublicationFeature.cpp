/*
 * Reads and writes what a publication points at, and finds the objects that depend on it. A
 * publication leads on by a path of names to another publication, or by a path of steps to a
 * parameter or geometry, which PrdTechnoPathTo builds as text and PrdTechnoTargetOf resolves. For
 * a parameter, PrdKeepParameter also stores the object itself or a proxy, which is tried before
 * the path because it outlives a rename. The functions hold no state of their own: it lies in
 * attributes of the features.
 */
#include "product/publications/PrdPublicationFeature.h"

#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "platform/tree/KIVRedrawObject.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdProxyCounting.h"
#include "product/publications/PrdPathPlaces.h"
#include "product/publications/PrdPublicationPaths.h"

namespace {

/// The reference of the product that owns the parameter or geometry, directly or through features
/// in between; else the root product of its document.
KIVIProduct_var ReferenceHolding(const KIVBaseUnknown* object) {
  for (KIVISpecObject_var owner(object); owner; owner = owner->GetFather()) {
    if (const KIVIProduct_var product = owner) return product->GetReferenceProduct();
  }
  return PrdGiveDocRootProduct(PrdDocumentOf(object));
}

/// The components that lead from the publisher down to an instance of the reference. Empty when the
/// reference is the publisher's own, or lies outside.
KIVListValKIVBaseUnknown_var WayTo(const KIVIProduct_var& reference,
                                   const KIVIProduct_var& publisher,
                                   const KIVIProduct_var& pickedAt) {
  KIVListValKIVBaseUnknown_var way;
  const KIVIProduct_var top = publisher->GetReferenceProduct();
  if (!reference || reference == top) return way;
  // The component that the user picked decides between several instances of the same part. One
  // that shows another reference is ignored, and the search below takes over.
  if (pickedAt && pickedAt->GetReferenceProduct() == reference &&
      SUCCEEDED(PrdInstancesBetween(publisher, pickedAt, way))) {
    return way;
  }
  way.RemoveAll();

  // Goes up from the reference, level by level, so that only assemblies that contain it are
  // visited.
  std::unordered_map<KIVIProduct_var, KIVIProduct_var> componentOf{{reference, nullptr}};
  // Serves as the queue of a breadth-first search, so the first way found to an assembly has the
  // fewest levels. componentOf holds for each assembly the component in it that leads down to the
  // reference.
  std::vector<KIVIProduct_var> reached{reference};
  for (std::size_t i = 0; i < reached.size() && !componentOf.contains(top); ++i) {
    // Passes a copy of the entry, because push_back in the callback can move the vector's
    // elements.
    PrdForEachInstance(KIVIProduct_var(reached[i]), [&](const KIVIProduct_var instance) {
      const KIVIProduct_var father = instance->GetFatherProduct();
      const KIVIProduct_var above = father ? father->GetReferenceProduct() : nullptr;
      if (!above || !KIVIPrdGhost_var(instance)->IsActive()) return;
      // Only the first component counts for an assembly. This also ends the search when assemblies
      // contain each other.
      if (componentOf.emplace(above, instance).second) reached.push_back(above);
    });
  }
  if (!componentOf.contains(top)) return way;
  // Reads the way from the top down. If A contains B.1, and its reference B contains C.1 of the
  // searched part C, the map holds A: B.1, B: C.1 and C: null, and the way is B.1, C.1.
  for (KIVIProduct_var next = componentOf[top]; next;
       next = componentOf[next->GetReferenceProduct()]) {
    way.Append(next);
  }
  return way;
}

/// Whether the product to which the publication's path leads has the parameter itself.
bool IsWhereItLeads(const KIVISpecObject_var& publication, const KIVICkeParm_var& parameter) {
  // Without component steps the path stays in the publisher, for which PrdComponentOfTechnoTarget
  // would return null.
  const bool isOwn = PrdInstanceSteps(PrdTechnoPathOf(publication)).count == 0;
  const KIVIProduct_var product =
      isOwn ? KIVIProduct_var(publication->GetFather()) : PrdComponentOfTechnoTarget(publication);
  return product && product->GetReferenceProduct() == ReferenceHolding(parameter);
}

/// The parameter that the publication was given, as long as the path leads to the part of this
/// parameter. The parameter may have another name than in the path: it was renamed while only its
/// part was open, or its new name cannot stand in a path. Another parameter can have the former
/// name.
KIVBaseUnknown_var KnownParameterOf(const KIVISpecObject_var& publication) {
  const KIVISpecAttrAccess_var values(publication);
  const KIVBaseUnknown_var kept = values->GetObject(PrdValuedKey(values, kPrdTargetProxy));
  // The value is either the parameter, when it is in the same document, or a proxy, whose target
  // replaces it below.
  KIVICkeParm_var parameter = kept;
  const KIVIProxyObject_var proxy = kept;
  if (proxy) (void)proxy->GetTarget(IID_KIVICkeParm, parameter.OutVoid());
  // After the part was replaced, the kept parameter may still exist but is no longer meant. Then
  // the result is empty and the caller goes by the path.
  return parameter && IsWhereItLeads(publication, parameter) ? parameter.GetComponent() : nullptr;
}

}  // namespace

KIVISpecAttrKey* PrdValuedKey(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name) {
  KIVISpecAttrKey* const key = feature->GetAttrKey(name);
  return feature->HasValue(key) ? key : nullptr;
}

void PrdUnsetIfValued(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name) {
  if (KIVISpecAttrKey* const key = PrdValuedKey(feature, name)) (void)feature->Unset(key);
}

bool PrdIsPublicName(const KIVUnicodeString& name) {
  const std::u16string_view text = name.View();
  // The empty text must be ruled out first, because back() needs a character. "Pump 1" passes;
  // "Pump " and "A!B" do not. ".." is refused only as the whole name, so "..A" passes.
  return !text.empty() && text != u".." && text.back() != u' ' &&
         text.find_first_of(u"!:<>") == text.npos;
}

KIVUnicodeString PrdPublicNameOf(const KIVBaseUnknown* publication) {
  return KIVSpecStructure::TextOf(publication, kPrdKeys.PUBLISHING_PubName);
}

int PrdRefusePublication(const char* key, const KIVIProduct_var& product,
                         const KIVUnicodeString& name) {
  (void)PrdRefuseOn(product, key, name);
  return 0;
}

std::vector<KIVBaseUnknown_var> PrdListPublications(const KIVBaseUnknown* product) {
  std::vector<KIVBaseUnknown_var> publications;
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_PubConnectors;
  const int count = KIVSpecStructure::SizeOf(product, key);
  publications.reserve(std::max(count, 0));
  for (int i = 1; i <= count; ++i) {
    if (KIVBaseUnknown* const entry = KIVSpecStructure::ElementAt(product, key, i)) {
      publications.emplace_back(entry);
    }
  }
  return publications;
}

bool PrdIsOriginal(const KIVISpecObject_var& publication) {
  return publication->GetReference() == publication->GetStartUp();
}

KIVISpecObject_var PrdReferencePublication(const KIVISpecObject_var& publication) {
  const KIVIProduct_var product = publication->GetFather();
  if (!product) return nullptr;
  if (SUCCEEDED(product->IsReference())) return publication;
  // A copy and its reference publication are matched by name alone, so they must have the same
  // name when this is called.
  return PrdFindPublication(product->GetReferenceProduct(), PrdPublicNameOf(publication));
}

PrdPublicName PrdLowerNameOf(const KIVISpecObject_var& publication) {
  KIVUnicodeString path = KIVSpecStructure::TextOf(publication, kPrdKeys.PUBLISHING_Etiquette);
  if (path.IsEmpty()) return {};
  KIVIProduct_var product = publication->GetFather();
  KIVListValKIVBaseUnknown_var* walked = nullptr;
  PrdPublicName lower;
  const PrdPathWalk walk(publication);
  if (!FromNameToPath(product, path, walked, lower.name, lower.depth)) return {};
  const KIVListValKIVBaseUnknown_var products = TakeList(walked);
  lower.publisher = products[products.Size()];
  return lower;
}

KIVBaseUnknown_var PrdTechnoTargetOf(const KIVISpecObject_var& publication) {
  KIVISpecAttrKey* const key = PrdValuedKey(publication, kPrdTechnoTarget);
  if (!key) return nullptr;
  // Comes before Resolve, which goes by the name in the path and could find another parameter that
  // has taken over this name.
  if (const KIVBaseUnknown_var parameter = KnownParameterOf(publication)) return parameter;
  const KIVITechnoLinkable_var origin = publication->GetFather();
  KIVBaseUnknown_var target;
  if (!origin || FAILED(KIVISpecAttrTechno_var(publication)->Resolve(key, &target.Out(), origin))) {
    return nullptr;
  }
  // Resolve finds the parameter by its name. When an assembly has replaced the part, that can be a
  // parameter of the same name in a component of the assembly, which was never published.
  const KIVICkeParm_var parameter(target);
  // Paths without components are exempt: older ones can lead to a parameter in a component without
  // naming it, and would fail this test. Geometry is not tested either.
  const bool isNamesake = parameter && PrdInstanceSteps(PrdTechnoPathOf(publication)).count > 0 &&
                          !IsWhereItLeads(publication, parameter);
  return isNamesake ? nullptr : target.GetComponent();
}

KIVIProduct_var PrdComponentOfTechnoTarget(const KIVISpecObject_var& publication) {
  const PrdInstanceSteps components(PrdTechnoPathOf(publication));
  if (components.count == 0) return nullptr;
  // PrdPathReach::Of takes the last name for a public name and does not count it. "target" fills
  // this place, so that the walk covers all the components.
  const auto reach = PrdPathReach::Of(publication->GetFather(), components.names + "target");
  // For "Components:Bolt.1!Parameters:Mass!" the count is 1. A depth of 0 means that Bolt.1 was
  // not found, and reach.product is then still the publisher, not the component.
  const bool isThere =
      reach.depth == components.count && KIVIPrdGhost_var(reach.product)->IsActiveInStructure();
  return isThere ? reach.product : nullptr;
}

PrdAtTechnoTarget PrdWhatStandsAt(const KIVISpecObject_var& publication,
                                  const KIVBaseUnknown* parameter) {
  const PrdInstanceSteps components(PrdTechnoPathOf(publication));
  if (components.count == 0) return PrdAtTechnoTarget::ItsPart;
  // Only asks what is there now: a part that is not loaded counts as Nothing, and must not be
  // loaded by the question.
  const KIVNoLoadScope noLoad;
  const auto reach = PrdPathReach::Of(publication->GetFather(), components.names + "target");
  const KIVIProduct_var part =
      reach.depth == components.count ? reach.product->GetReferenceProduct() : nullptr;
  if (!part) return PrdAtTechnoTarget::Nothing;
  return part == ReferenceHolding(parameter) ? PrdAtTechnoTarget::ItsPart
                                             : PrdAtTechnoTarget::AnotherPart;
}

void PrdKeepParameter(const KIVISpecObject_var& publication, const KIVICkeParm_var& parameter) {
  KIVDocument* const document = PrdDocumentOf(publication);
  KIVIProxyObject_var proxy;
  if (PrdDocumentOf(parameter) != document) {
    const KIVIProxyFactory_var element(parameter);
    const KIVIContainer_var container = KIVKweServices::GetKweProxyContainer(document);
    if (!element || !container || FAILED(element->CreateProxy(container, proxy.Out())) || !proxy) {
      // Nothing was changed up to here, so the publication keeps its former value.
      return;
    }
  }
  const KIVISpecAttrAccess_var attributes(publication);
  if (!attributes->GetAttrKey(kPrdTargetProxy)) {
    publication->AddAttribute(kPrdTargetProxy, tk_external, KIVAttrIn);
  }
  // Read again, because the attribute may have been added just now. PrdValuedKey would not do: it
  // gives null while there is no value.
  KIVISpecAttrKey* const key = attributes->GetAttrKey(kPrdTargetProxy);
  if (!key) return;
  if (proxy) (void)AddRefAProxy(proxy);  // add before releasing: it may be the same proxy
  (void)ReleaseAProxy(attributes, key, 0);
  (void)attributes->SetSpecObject(key, proxy ? proxy.GetComponent() : parameter.GetComponent());
}

KIVUnicodeString PrdTechnoPathOf(const KIVISpecAttrAccess_var& publication) {
  KIVUnicodeString path;
  KIVISpecAttrKey* const key = PrdValuedKey(publication, kPrdTechnoTarget);
  if (key) (void)KIVISpecAttrTechno_var(publication)->GetPath(key, path);
  return path;
}

KIVUnicodeString PrdTechnoPathTo(KIVBaseUnknown* object, const KIVIProduct_var& publisher,
                                 const KIVIProduct_var& pickedAt) {
  KIVWChar* text = nullptr;
  if (KIVPrdIsAProductFromKIVPart(publisher) &&
      SUCCEEDED(KIVPrdTechnoLinks::ComputePublicationString(
          object, KIVIPrdObjectPublisher_var(publisher), &text))) {
    return KIVWideText(text).get();
  }
  const KIVListValKIVBaseUnknown_var way = WayTo(ReferenceHolding(object), publisher, pickedAt);
  constexpr const GUID& component = IID_KIVITechnoLinkableComponents;
  constexpr const GUID& last = IID_KIVITechnoLinkableParameters;
  KIVTechnoSteps steps;
  // The first step already depends on the way: into a component, or straight to the parameters
  // when no component lies between.
  const KIVITechnoLinkable_var first =
      KIVTechnoRootExt::GetStep(publisher, way.IsEmpty() ? last : component);
  if (!first || FAILED(PrdAppendInstanceSteps(way, way.Size(), component, last, steps)) ||
      FAILED(first->GetPathName(steps, object, &text))) {
    return {};
  }
  return KIVWideText(text).get();
}

KIVUnicodeString PrdWithParameterName(const KIVUnicodeString& path, KIVBaseUnknown* parameter,
                                      const KIVIProduct_var& publisher) {
  const KIVUnicodeString names = PrdInstanceSteps(path).names;
  // Without components in the path there is nothing to preserve, and the whole path is built anew.
  if (names.IsEmpty()) return PrdTechnoPathTo(parameter, publisher);
  // Only the last step changes. The components in the path stay, also when one of them is not
  // loaded.
  KIVWChar* last = nullptr;
  const KIVIPrdObjectPublisher_var holder = ReferenceHolding(parameter);
  if (!holder ||
      FAILED(KIVPrdTechnoLinks::ComputePrdParameterPublication(parameter, holder, &last))) {
    return {};
  }
  const std::u16string_view text = path.View();
  // Searching from size - 2 skips the "!" at the end. In "Components:Bolt.1!Parameters:Mass!", 34
  // characters long, the search starts at 32 and finds the "!" at 17. So the first 18 characters,
  // "Components:Bolt.1!", stay and the new last step follows.
  return KIVUnicodeString(text.substr(0, text.rfind(u'!', text.size() - 2) + 1)) +
         KIVWideText(last).get();
}

std::vector<KIVBaseUnknown_var> PrdListPublicationsAbove(const KIVBaseUnknown_var& publication) {
  std::vector<KIVBaseUnknown_var> above;
  std::unordered_set<KIVBaseUnknown_var> seen{publication};  // damaged data has rings
  const auto appendUsersOf = [&](const KIVBaseUnknown_var& copy) {
    for (const KIVBaseUnknown_var& user : PrdListPointing(copy)) {
      if (user->Answers<KIVIPrdPublication>() && seen.insert(user).second) above.push_back(user);
    }
  };
  PrdForEachInstance(publication, appendUsersOf);
  // The list grows during the loop, which so reaches the users of users. An index and a copy of
  // the entry stay valid when push_back moves the elements.
  for (std::size_t i = 0; i < above.size(); ++i) {
    const KIVBaseUnknown_var next = above[i];
    PrdForEachInstance(next, appendUsersOf);
  }
  return above;
}

void PrdLogChange(const KIVBaseUnknown* written, KIVBaseUnknown* publication, KIVPDMModType type) {
  if (const KIVIPDMLog_var log = PrdDocumentOf(written)) {
    (void)log->LogModification(publication->GetImpl(), type, "");
  }
}

std::vector<KIVBaseUnknown_var> PrdListWaitingForNames(const KIVBaseUnknown* product) {
  std::vector<KIVBaseUnknown_var> waiting = PrdListWaiting(product);
  // Entries that are not links convert to null and stay in the list.
  std::erase_if(waiting, [](const KIVIPrdLink_var& link) {
    return link && link->GetLinkType() == PRDLinkProduct;
  });
  return waiting;
}

void PrdWakeWaiting(const KIVISpecObject_var& product) {
  PrdForEachInstance(product, [](const KIVBaseUnknown_var& instance) {
    if (!instance->HasDataExtension()) return;
    // Runs over a list of its own, so Reconnect may end or renew waits at the product without
    // disturbing the loop.
    for (const KIVIPublicationImpacts_var user : PrdListWaitingForNames(instance)) {
      if (user && !user->IsNull()) user->Reconnect();
    }
  });
}

void PrdRedrawPublication(const KIVISpecObject_var& publication) {
  // Without a tree there is nothing to redraw, and the search for all publications above is saved.
  if (!KIVRedrawObject::AnyTree()) return;
  PrdRedrawNodes(publication);
  for (const KIVBaseUnknown_var& upper : PrdListPublicationsAbove(publication)) {
    PrdRedrawNodes(upper);
  }
}

void PrdRecordRedraw(const KIVISpecObject_var& feature) {
  PrdRecordForUndo<KIVRenamePubModification>(feature, feature);
}
