/*
 * Finds the designs that have their context at or below a component, and gives them a context in
 * the product that takes its place. Designs walks down from some products once and indexes the
 * designs it meets by their contexts and the fathers of these. The constructor of PrdContextsAt
 * asks that index, and stores a Place for each context that really lies there. NoteUsers adds
 * connector users and waiting designs, and needs the component while it still exists. MoveTo comes
 * last: it looks up the stored places in the successor and changes the contexts and inputs.
 */
#include "product/context/PrdContextsAt.h"

#include <set>
#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/context/PrdContextRepositories.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"

namespace {

/// Whether the product lies in another assembly than the successor's reference.
bool LiesElsewhere(const KIVIProduct_var& product, const KIVIProduct_var& successor) {
  const KIVIProduct_var top = PrdTopOf(product);
  // A top that is the successor's own reference is the place that was just taken, so it does not
  // count as another assembly. Neither does a top that is not a root product.
  return KIVPrdIsItARootProduct(top) && top != successor->GetReferenceProduct();
}

/// The context of a design was deleted. The design stores the link to it, and finds it again when
/// an undo or a paste brings it back. When another product has the identity of the context already,
/// the design gets no context.
void AwaitLostContext(const KIVIProduct_var& designed, int index, const _SEQUENCE_octet& link) {
  const PrdContextRepository context = PrdContextList(designed)[index];
  if (!context || context.Context()) return;
  (void)context.Feature()->SetLink(kPrdKeys.PRDCTXREPO_Ctx, link);
  // The context was empty before the link was set, so a product that shows up now was found
  // through the link and has the same identity. The design must not see its neighbours from that
  // one: the link goes again, and the inputs lose their context instead of waiting for it.
  const bool isTaken = context.Context() != nullptr;
  if (isTaken) (void)context.SetContext(nullptr);
  for (const KIVPrdCtxInput_var input : context.ContextualInputs()) {
    isTaken ? input->ReplaceContext(nullptr) : input->AwaitContext(link);
  }
}

/// A bracket was designed in a component whose place `successor` has taken. Whether the bracket
/// that is shown there now keeps the context that it has. The same bracket does so while that
/// context is in use. Another one (`isAnother`) does so when its context lies in another assembly,
/// which may be closed (Contexts.OfANewVersionAreThoseOfTheOldOneAndThoseOfAnotherPartStay).
bool KeepsItsContext(const PrdContextRepository& context, bool isAnother,
                     const KIVIProduct_var& successor) {
  const KIVIProduct_var present = context.Context();
  // A context that is not loaded counts for another bracket alone, and then only when its document
  // is known. The same bracket without a context gets the new one.
  if (!present) return isAnother && context.ContextDocument();
  return PrdIsInUse(present) && (!isAnother || LiesElsewhere(present, successor));
}

/// The design gets `product` as its context, and its inputs see their neighbours from there.
void SeeFrom(const PrdContextRepository& context, const KIVIProduct_var& design,
             const KIVIProduct_var& product) {
  const auto inputs = context.ContextualInputs();
  (void)context.SetContext(product);
  PrdRedrawInstances(design);  // the tree marks the instance that is the context
  for (const KIVPrdCtxInput_var input : inputs) input->ReplaceContext(product);
  for (const KIVPrdInputAdapter_var& input : context.PlainInputs()) {
    (void)input->SwapContext(product);
  }
}

/// The instance names that lead from the root of the product's assembly to the product.
std::vector<KIVUnicodeString> NamesDownTo(KIVIProduct_var product) {
  // Climbs to the root and puts each name in front, so the list reads from the top down. The root
  // has no father and adds no name: for C in B in root A the result is B, C, and for A itself it
  // is empty.
  std::vector<KIVUnicodeString> names;
  while (const KIVIProduct_var father = product->GetFatherProduct()) {
    names.insert(names.begin(), PrdInstanceNameOf(product));
    product = father;
  }
  return names;
}

/// Loads the reference of a component. Parts that the cache draws stay closed, since few of them
/// are designed in a context.
KIVIProduct_var LoadedAlone(const KIVIProduct_var& component) {
  if (PrdPresenceOf(component) == PrdPresence::NotLoaded) {
    (void)KIVSpecUpdateStartUpFromReference(KIVISpecObject_var(component), nullptr);
  }
  return PrdLoadedReferenceOf(component);
}

/// The documents that contain one of these products, at any level.
KIVListPtrKIVDocument ListDocumentsAround(const KIVListValKIVBaseUnknown_var& products) {
  KIVListPtrKIVDocument holders;
  for (const KIVIProduct_var product : products) {
    if (KIVDocument* const holder = PrdReferenceDocumentOf(product->GetFatherProduct())) {
      holders.Append(holder);
    }
  }
  holders.RemoveDuplicates();
  KIVListPtrKIVDocument around = PrdListPointingAtAny(holders);
  around.Append(holders);
  return around;
}

}  // namespace

PrdContextsAt::Designs::Designs(const KIVListValKIVBaseUnknown_var& products, Closed closed) {
  std::vector<KIVIProduct_var>& references = m_references;
  // A reference with many instances is listed once, which also keeps the walk below from searching
  // its components again.
  std::unordered_set<KIVIProduct_var> seen;
  const bool loads = closed == Closed::Load;
  const auto around = loads ? ListDocumentsAround(products) : KIVListPtrKIVDocument();
  std::unordered_set<KIVUnicodeString> closedFiles;
  const auto mayHoldDesigns = [&](const KIVIProduct_var& product) {
    const KIVUnicodeString path = KIVPrdReferencePath(product);
    // The insert comes first, so a file is judged once, however many components show it. When it
    // was turned down, or loaded already, later components of the same file are skipped.
    return closedFiles.insert(path).second && KIVMayFileLeadTo(around, path);
  };
  const auto add = [&](const KIVListValKIVBaseUnknown_var& shown) {
    for (const KIVIProduct_var product : shown) {
      KIVIProduct_var reference = product->GetReferenceProduct();
      if (!reference && loads && mayHoldDesigns(product)) reference = LoadedAlone(product);
      if (reference && seen.insert(reference).second) references.push_back(reference);
    }
  };
  add(products);
  // The list grows during this loop: the components of one reference add theirs at the end, until
  // no new ones appear. Use a position and not an iterator, since push_back may move the elements.
  for (std::size_t next = 0; next < references.size(); ++next) {
    add(PrdAllComponentsOf(references[next]));
  }
  // Wait with this until the walk is done, because an assembly without contexts still leads to its
  // components. It has to come before NoteWayTo, which stores positions in this list that a later
  // removal would shift.
  std::erase_if(references, [](const auto& each) { return PrdContextList(each).Size() == 0; });
  for (std::size_t design = 0; design < references.size(); ++design) {
    const PrdContextList contexts(references[design]);
    // The positions of contexts count from 1, those of the references from 0.
    for (int index = 1; index <= contexts.Size(); ++index) {
      if (contexts[index]) NoteWayTo(contexts[index].Context(), static_cast<int>(design));
    }
  }
}

void PrdContextsAt::Designs::NoteWayTo(KIVIProduct_var context, int design) {
  const auto note = [&](const KIVISpecObject_var& feature) {
    std::vector<int>& designs = m_designsAt[feature];
    // Designs are noted in ascending order, so a look at the last entry is enough to avoid
    // duplicates. When design 3 has two contexts under the same father, that father gets 3 once.
    if (designs.empty() || designs.back() != design) designs.push_back(design);
  };
  for (; context; context = context->GetFatherProduct()) {
    KIVISpecObject_var feature(context);
    note(feature);
    // Stop before the reference, since it has instances in other places too.
    while ((feature = feature->GetReference()) && feature->GetReference()) note(feature);
  }
}

std::vector<KIVIProduct_var> PrdContextsAt::Designs::ListAt(
    const KIVIProduct_var& component) const {
  // The set merges both searches below: a design found twice is listed once, and the order stays
  // that of m_references.
  std::set<int> designs;
  // A context seen in the component's own document has the reference as its topmost father, and
  // its way up never meets the component. So both are looked up.
  for (const KIVISpecObject_var place : {component, component->GetReferenceProduct()}) {
    const auto found = m_designsAt.find(place);
    if (found != m_designsAt.end()) designs.insert(found->second.begin(), found->second.end());
  }
  std::vector<KIVIProduct_var> references;
  for (const int design : designs) references.push_back(m_references[design]);
  return references;
}

KIVIProduct_var PrdContextsAt::Place::Find(const KIVIProduct_var& successor) const {
  // Without a stored father, the context lay in the component's reference, and the search starts
  // at the successor's reference. Otherwise it starts at the successor as that father shows it
  // now.
  return Follow(father.Former() ? successor->FindInstance(father.Present())
                                : successor->GetReferenceProduct());
}

KIVIProduct_var PrdContextsAt::Place::Follow(KIVIProduct_var product) const {
  const bool isThere = inDocument && !inDocument->IsNull();
  // Takes one step down per name: B, C leads from the start to its component B and from there to
  // C. Without names, the result is the start itself. The stored names serve when the product in
  // the document is gone or was never noted.
  for (const KIVUnicodeString& name : isThere ? NamesDownTo(inDocument) : names) {
    product = PrdComponentNamed(product, name);
  }
  return product;
}

// Climbs from the product until it meets the component or its reference, and collects the names
// passed on the way. For C in B in the component, the names are B, C; for the component itself
// there are none, since the return comes before its name is added. An empty product gives no
// place, which the constructor relies on for missing contexts.
std::optional<PrdContextsAt::Place> PrdContextsAt::PlaceOf(const KIVIProduct_var& product) const {
  Place place;
  const KIVIProduct_var reference = m_component->GetReferenceProduct();
  for (KIVIProduct_var level = product; level; level = level->GetFatherProduct()) {
    // The reference is left out here, because a product reached through it is not seen through a
    // father of the component. The place then keeps an empty father, and Find tells the two cases
    // apart by that.
    const bool isComponent =
        level != reference && KIVSpecObjServices::IsMadeFrom(level, m_component);
    if (isComponent) place.father = PrdLasting(level->GetFatherProduct());
    if (isComponent || level == reference) {
      if (m_document) place.inDocument = product->FindInstance(m_document);
      return place;
    }
    place.names.insert(place.names.begin(), PrdInstanceNameOf(level));
  }
  return std::nullopt;
}

PrdContextsAt::PrdContextsAt(const KIVIProduct_var& component, const Designs& designs)
    : m_component(component),
      m_father(component->GetFatherProduct()),
      m_document(component->GetReferenceProduct()) {
  // A local reference has no document of its own that could show the product, so PlaceOf then
  // relies on the stored names. This has to be settled before the loop below calls PlaceOf.
  if (!KIVPrdIsItARootProduct(m_document)) m_document = nullptr;
  for (const KIVIProduct_var& reference : designs.ListAt(component)) {
    const PrdContextList contexts(reference);
    for (int index = 1; index <= contexts.Size(); ++index) {
      const KIVIProduct_var product = contexts[index] ? contexts[index].Context() : nullptr;
      const auto place = PlaceOf(product);
      // ListAt answers designs, and a design can have further contexts in other places. Those are
      // dropped here.
      if (!place) continue;
      const bool isInstance = product->GetReferenceProduct() == reference;
      Context context{PrdLasting(reference), index, isInstance, false, *place, {}, {}};
      context.link = KIVLastingLink(contexts[index].Feature()->GetLink(kPrdKeys.PRDCTXREPO_Ctx));

      const auto inputs = contexts[index].ContextualInputs();
      for (std::size_t i = 0; i < inputs.size(); ++i) {
        const KIVISpecAttrAccess_var values(inputs[i]);
        const KIVIConnector_var connector(
            values->GetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, 0, IN_SESSION));
        const auto target = PlaceOf(PrdGetProductOfConnector(connector));
        // Stores the position of the input, not the input itself, because MoveTo may have to apply
        // it to the inputs of another design. Inputs whose connector lies outside the component
        // get no entry.
        if (target) context.pointers.push_back({i, *target, PrdConnectorTarget(connector)});
      }
      m_contexts.push_back(std::move(context));
    }
  }
}

void PrdContextsAt::NoteUsers() {
  KIVListValKIVBaseUnknown_var open{KIVBaseUnknown_var(m_component)};
  // Also search the copies of the component, since objects can point at their connectors.
  open.Append(TakeAll(KIVSpecListAllInstances(KIVISpecObject_var(m_component))));
  // The list grows while it is read: each product adds its components, so the loop gets down to
  // all levels that ListExisting answers. Size has to be asked again in each round.
  for (int i = 1; i <= open.Size(); ++i) {
    const KIVIProduct_var product = open[i];
    NoteAwaiting(product);
    PrdConnectorUsers users(product);
    const auto place = users.IsEmpty() ? std::nullopt : PlaceOf(product);
    if (place) m_users.emplace_back(*place, std::move(users));
    for (const KIVISpecObject_var& child :
         KIVSpecCopies::ListExisting(product, kPrdKeys.ASMPRODUCT_Component)) {
      open.Append(KIVBaseUnknown_var(child));
    }
  }
}

void PrdContextsAt::NoteAwaiting(const KIVIProduct_var& product) {
  const auto listUsers = [](const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* through) {
    return TakeList(feature->ListPointingObjects(nullptr, through));
  };
  for (const KIVISpecAttrAccess_var feature : listUsers(product, kPrdKeys.PRDCTXREPO_Ctx)) {
    // A repository that still has a context was left to the constructor. Here the link leads to
    // the product, but the design does not see it as its context.
    const auto place = PrdContextRepository(feature).Context() ? std::nullopt : PlaceOf(product);
    const auto designs = listUsers(feature, kPrdKeys.ASMPRODUCT_CtxRepos);
    if (!place || designs.IsEmpty()) continue;
    const KIVIProduct_var designed = KIVIProduct_var(designs[1])->GetReferenceProduct();
    const int index =
        KIVISpecAttrAccess_var(designed)->GetPosition(kPrdKeys.ASMPRODUCT_CtxRepos, feature);
    const KIVLastingLink link(feature->GetLink(kPrdKeys.PRDCTXREPO_Ctx));
    // Being marked as awaited, this entry gives a context to the same design alone. When the
    // successor shows another design in that place, MoveTo passes over it.
    m_contexts.push_back({PrdLasting(designed), index, true, true, *place, link, {}});
  }
}

bool PrdContextsAt::MoveTo(const KIVIProduct_var& successor) {
  if (successor->GetFatherProduct() != m_father.Present()) return false;
  for (const auto& [original, index, isInstance, isAwaited, place, link, pointers] : m_contexts) {
    const KIVIProduct_var designed = original.Present();
    const KIVIProduct_var product = place.Find(successor);
    // A context that is an instance of its design takes the design along. Suppose entry 2 of
    // design D had its context at Bracket, and Bracket in the successor is an instance of E: D
    // then waits for its old context, and entry 2 of E is treated instead.
    const KIVIProduct_var design =
        isInstance && product ? product->GetReferenceProduct() : designed;
    const bool isAnother = design != designed;
    if (!product || isAnother) AwaitLostContext(designed, index, link.Present());
    if (!product || (isAnother && isAwaited)) continue;
    const PrdContextRepository context = PrdContextList(design)[index];
    if (!context) continue;

    const auto inputs = context.ContextualInputs();
    // Ask this before SeeFrom, which changes the context that the answer depends on. The answer is
    // needed again for the connectors below.
    const bool stays = KeepsItsContext(context, isAnother, successor);
    if (context.Context() == product) {
      // The successor has the identity of the former component. The inputs still watch the moves of
      // the former component, and have to register again.
      for (const KIVPrdInputAdapter_var& input : context.Inputs()) PrdFollowPath(input);
    } else if (!stays) {
      SeeFrom(context, design, product);
    }
    for (const auto& [input, at, target] : pointers) {
      const KIVIProduct_var neighbour = at.Find(successor);
      // Another design may have fewer inputs than the former one: with two inputs, a stored
      // position 2 is skipped.
      if (!neighbour || input >= inputs.size()) continue;
      KIVBaseUnknown_var present;
      (void)inputs[input]->GetObject(present.Out());
      // When the design keeps its context, a target that can still be read is kept wherever it
      // lies. Otherwise it has to lie on the neighbour in the successor already, or the input gets
      // a new connector.
      const bool isThere = stays || PrdGetProductOfConnector(present) == neighbour;
      if (present && isThere) continue;
      const KIVIConnector_var connector = target.ConnectTo(neighbour);
      // without a connector, the input keeps its target
      if (connector) (void)inputs[input]->SetObject(connector);
    }
  }
  for (const auto& [place, users] : m_users) {
    // Users of a product that the successor does not have at this place are left as they are.
    if (const KIVIProduct_var product = place.Find(successor)) users.MoveTo(product);
  }
  return true;
}

bool PrdIsInUse(const KIVIProduct_var& product) {
  const KIVIProduct_var top = PrdTopOf(product);
  // The root of a document counts even without instances, for example when it is open on its own.
  // The number of instances decides for the other tops.
  return top == PrdGiveDocRootProduct(PrdDocumentOf(top)) ||
         KIVISpecObject_var(top)->GetNumberOfInstances() > 0;
}

KIVIProduct_var PrdComponentNamed(const KIVIProduct_var& father, const KIVUnicodeString& name) {
  return KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(father, name));
}

std::vector<KIVPrdInputAdapter_var> PrdListInputsSeenFrom(const KIVIProduct_var& context) {
  std::vector<KIVPrdInputAdapter_var> inputs;
  // Starts from the product and asks which repositories point at it, so no assembly has to be
  // searched for designs. The result is empty when there are none.
  for (const KIVISpecAttrAccess_var repository :
       TakeList(KIVISpecAttrAccess_var(context)->ListPointingObjects(nullptr,
                                                                     kPrdKeys.PRDCTXREPO_Ctx))) {
    std::ranges::move(PrdContextRepository(repository).Inputs(), std::back_inserter(inputs));
  }
  return inputs;
}
