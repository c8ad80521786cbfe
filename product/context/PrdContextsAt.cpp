#include "product/context/PrdContextsAt.h"

#include <set>
#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/context/PrdContextRepositories.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

/// False below a reference that has lost its last component, as it does when another replaces it.
bool IsInUse(KIVIProduct_var product) {
  while (const KIVIProduct_var father = product->GetFatherProduct()) product = father;
  return product == PrdGiveDocRootProduct(PrdDocumentOf(product)) ||
         KIVISpecObject_var(product)->GetNumberOfInstances() > 0;
}

/// It is placed in some assembly, and not in what the successor is made from.
bool LiesElsewhere(const KIVIProduct_var& product, const KIVIProduct_var& successor) {
  const KIVIProduct_var top = PrdTopOf(product);
  return KIVPrdIsItARootProduct(top) && top != successor->GetReferenceProduct();
}

/// The link leads to the place, as that of a closed design does, so both find the context again
/// when the former component or assembly comes back. But where another one has the identity of the
/// place and would be taken for the context, nothing waits.
void AwaitLostContext(const KIVIProduct_var& designed, int index, const _SEQUENCE_octet& link) {
  const PrdContextRepository context = PrdContextList(designed)[index];
  if (!context || context.Context()) return;
  (void)context.Feature()->SetLink(kPrdKeys.PRDCTXREPO_Ctx, link);
  const bool isTaken = context.Context() != nullptr;
  if (isTaken) (void)context.SetContext(nullptr);
  for (const KIVPrdCtxInput_var input : context.ContextualInputs()) {
    isTaken ? input->ReplaceContext(nullptr) : input->AwaitContext(link);
  }
}

/// Where a copy is designed, and what shows its neighbours there.
struct Standing {
  KIVIProduct_var context, assembly;
};

/// Of a copy of `original`, which shows the context of its own design. Of something that has moved,
/// the two are its former fathers.
Standing FindStanding(const KIVIProduct_var& context, const KIVIProduct_var& original,
                      const KIVIProduct_var& copy) {
  KIVIProduct_var top = context, shown = original;
  while (const KIVIProduct_var father = top->GetFatherProduct()) {
    top = father;
    if (shown) shown = shown->GetFatherProduct();
  }
  if (!shown) shown = top;
  if (const KIVIProduct_var there = copy->FindInstance(top)) return {there, top};
  for (KIVIProduct_var level = copy->GetFatherProduct(); level; level = level->GetFatherProduct()) {
    const KIVIProduct_var assembly = level->GetReferenceProduct();
    if (const KIVIProduct_var there = shown->FindInstance(assembly)) {
      return {copy->FindInstance(assembly), there};
    }
  }
  return {};
}

PrdWayUp WayUpFrom(KIVIProduct_var product) {
  PrdWayUp way;
  for (; product; product = product->GetFatherProduct()) {
    way.emplace_back(KIVPrdPrivateServices::PrdGiveFirstInstance(product),
                     PrdInstanceNameOf(product));
  }
  return way;
}

/// What corresponds to a product in a successor of it or of an assembly around it, as `top` shows
/// that. Empty when there is none.
KIVIProduct_var FindIn(const PrdSuccessors& successors, const PrdWayUp& wayUp,
                       const KIVIProduct_var& top) {
  for (auto at = wayUp.begin(); at != wayUp.end(); ++at) {
    const auto found = successors.find(at->first);
    if (found == successors.end()) continue;
    KIVIProduct_var product = found->second->FindInstance(top);
    while (product && at != wayUp.begin()) {
      product =
          KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(product, (--at)->second));
    }
    return product;
  }
  return nullptr;
}

std::vector<PrdNeighbour> NeighboursOf(const PrdContextRepository& design) {
  std::vector<PrdNeighbour> neighbours;
  for (const KIVPrdCtxInput_var input : design.ContextualInputs()) {
    const auto seen = input->FindNeighbour();
    neighbours.push_back({seen, WayUpFrom(seen.product)});
  }
  return neighbours;
}

/// The neighbour as it is now around another context, or what came for it there.
KIVPrdCtxInput::Neighbour PresentOf(const PrdNeighbour& former, const Standing& standing,
                                    const PrdSuccessors& successors) {
  KIVPrdCtxInput::Neighbour neighbour = former.seen;
  neighbour.FindIn(standing.assembly);
  const auto successor = FindIn(successors, former.wayUp, PrdTopOf(standing.context));
  if (successor) neighbour.product = neighbour.there = successor;
  return neighbour;
}

/// Gives a successor the design of a copied product, or its own one after a move.
void PassOn(const PrdContextRepository& design, const std::vector<PrdNeighbour>& neighbours,
            const KIVIProduct_var& designed, int index, const Standing& standing,
            const PrdSuccessors& successors) {
  const KIVIProduct_var& context = standing.context;
  const PrdContextList contexts(designed);
  // All contexts of a product lie in one document. In another one, a local copy has lost them.
  for (int other = 1; other <= contexts.Size(); ++other) {
    const KIVIProduct_var present = contexts[other] ? contexts[other].Context() : nullptr;
    const bool isElsewhere = present && PrdDocumentOf(present) != PrdDocumentOf(context);
    if (other != index && isElsewhere) return;
  }
  const PrdContextRepository heir = contexts[index];
  if (!heir) return;
  const auto inputs = design.ContextualInputs(), heirs = heir.ContextualInputs();
  const bool isSame = inputs.size() == heirs.size() && inputs.size() == neighbours.size();
  if (!isSame || FAILED(heir.SetContext(context))) return;  // one was made since
  for (std::size_t i = 0; i < inputs.size(); ++i) {
    KIVPrdCtxInput_var(inputs[i])->PassOn(KIVPrdCtxInput_var(heirs[i]), context,
                                          PresentOf(neighbours[i], standing, successors));
  }
  for (const KIVPrdInputAdapter_var& input : heir.PlainInputs()) (void)input->SwapContext(context);
  KIVISpecObject_var(designed)->SetUpToDate(0);
  PrdRedrawInstances(designed);
}

/// So it is for what comes back to its father, unless it has been elsewhere since, or a neighbour
/// was renamed.
bool IsOnNeighbours(const PrdContextRepository& design, const std::vector<PrdNeighbour>& neighbours,
                    const Standing& standing, const PrdSuccessors& successors) {
  const auto isOn = [&](const KIVPrdCtxInput_var& input, const PrdNeighbour& former) {
    const KIVIProduct_var there = PresentOf(former, standing, successors).there;
    return !there || input->FindNeighbour().product == there;
  };
  return design.Context() == standing.context &&
         std::ranges::equal(design.ContextualInputs(), neighbours, isOn);
}

void PassContextOn(const KIVIProduct_var& original, const KIVIProduct_var& copy,
                   const PrdSuccessors& copyOf) {
  const KIVIProduct_var designed = copy->GetReferenceProduct();
  const PrdContextList contexts(original->GetReferenceProduct());
  KIVIProduct_var context = original;  // an assembly above shows a copy of it
  while (context && contexts.Find(context) == 0) {
    context = KIVISpecObject_var(context)->GetReference();
  }
  if (!context || contexts.Size() != PrdContextList(designed).Size()) return;
  const Standing standing = FindStanding(context, original, copy);
  if (!standing.context) return;
  const int index = contexts.Find(context);
  PassOn(contexts[index], NeighboursOf(contexts[index]), designed, index, standing, copyOf);
}

void FollowCopies(const KIVPrdInputAdapter_var& input, const PrdSuccessors& copyOf) {
  KIVIProduct_var context;
  KIVBaseUnknown_var target;
  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
  if (FAILED(input->GetContext(context.Out())) || FAILED(input->GetObject(target.Out()))) return;
  (void)input->GetPublisher(&publisher.Out(), name, nullptr);
  const KIVIProduct_var top = PrdTopOf(context);
  if (publisher) {
    publisher = FindIn(copyOf, WayUpFrom(publisher), top);
    if (publisher) (void)input->SetObject(publisher, name);
  } else if (const KIVIConnector_var connector = target) {
    const auto neighbour = FindIn(copyOf, WayUpFrom(PrdGetProductOfConnector(connector)), top);
    if (neighbour) (void)input->SetObject(PrdConnectorTarget(connector).ConnectTo(neighbour));
  }
}

}  // namespace

PrdContextsAt::Designs::Designs(const KIVListValKIVBaseUnknown_var& products) {
  std::vector<KIVIProduct_var>& references = m_references;
  std::unordered_set<KIVIProduct_var> seen;
  const auto add = [&](const KIVListValKIVBaseUnknown_var& shown) {
    for (const KIVIProduct_var product : shown) {
      const KIVIProduct_var reference = product->GetReferenceProduct();
      if (reference && seen.insert(reference).second) references.push_back(reference);
    }
  };
  add(products);
  for (std::size_t next = 0; next < references.size(); ++next) {
    add(PrdAllComponentsOf(references[next]));
  }
  std::erase_if(references, [](const auto& each) { return PrdContextList(each).Size() == 0; });
  for (std::size_t design = 0; design < references.size(); ++design) {
    const PrdContextList contexts(references[design]);
    for (int index = 1; index <= contexts.Size(); ++index) {
      if (contexts[index]) NoteWayTo(contexts[index].Context(), static_cast<int>(design));
    }
  }
}

void PrdContextsAt::Designs::NoteWayTo(KIVIProduct_var context, int design) {
  const auto note = [&](const KIVISpecObject_var& feature) {
    std::vector<int>& designs = m_designsAt[feature];
    if (designs.empty() || designs.back() != design) designs.push_back(design);
  };
  for (; context; context = context->GetFatherProduct()) {
    KIVISpecObject_var feature(context);
    note(feature);
    // The last of them is the reference, which is shared with instances elsewhere.
    while ((feature = feature->GetReference()) && feature->GetReference()) note(feature);
  }
}

std::vector<KIVIProduct_var> PrdContextsAt::Designs::ListAt(
    const KIVIProduct_var& component) const {
  std::set<int> designs;
  for (const KIVISpecObject_var place : {component, component->GetReferenceProduct()}) {
    const auto found = m_designsAt.find(place);
    if (found != m_designsAt.end()) designs.insert(found->second.begin(), found->second.end());
  }
  std::vector<KIVIProduct_var> references;
  for (const int design : designs) references.push_back(m_references[design]);
  return references;
}

KIVIProduct_var PrdContextsAt::Place::Find(const KIVIProduct_var& successor) const {
  return Follow(father ? successor->FindInstance(father) : successor->GetReferenceProduct());
}

KIVIProduct_var PrdContextsAt::Place::Follow(KIVIProduct_var product) const {
  for (const KIVUnicodeString& name : names) {
    product = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(product, name));
  }
  return product;
}

std::optional<PrdContextsAt::Place> PrdContextsAt::PlaceOf(KIVIProduct_var product) const {
  Place place;
  const KIVIProduct_var reference = m_component->GetReferenceProduct();
  for (; product; product = product->GetFatherProduct()) {
    if (product == reference) return place;
    if (KIVSpecObjServices::IsMadeFrom(product, m_component)) {
      place.father = product->GetFatherProduct();
      return place;
    }
    place.names.insert(place.names.begin(), PrdInstanceNameOf(product));
  }
  return std::nullopt;
}

PrdContextsAt::PrdContextsAt(const KIVIProduct_var& component, const Designs& designs)
    : m_component(component), m_father(component->GetFatherProduct()) {
  for (const KIVIProduct_var& reference : designs.ListAt(component)) {
    const PrdContextList contexts(reference);
    for (int index = 1; index <= contexts.Size(); ++index) {
      const KIVIProduct_var product = contexts[index] ? contexts[index].Context() : nullptr;
      const auto place = PlaceOf(product);
      if (!place) continue;
      const bool isInstance = product->GetReferenceProduct() == reference;
      Context context{reference, index, isInstance, false, *place, {}, {}, {}};
      context.link = contexts[index].Feature()->GetLink(kPrdKeys.PRDCTXREPO_Ctx);

      const auto inputs = contexts[index].ContextualInputs();
      for (std::size_t i = 0; i < inputs.size(); ++i) {
        const KIVISpecAttrAccess_var values(inputs[i]);
        const KIVIConnector_var connector(
            values->GetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, 0, IN_SESSION));
        const auto target = PlaceOf(PrdGetProductOfConnector(connector));
        if (target) context.pointers.push_back({i, *target, PrdConnectorTarget(connector)});
      }
      m_contexts.push_back(std::move(context));
    }
  }
}

void PrdContextsAt::NoteNeighbours() {
  for (Context& context : m_contexts) {
    context.neighbours = NeighboursOf(PrdContextList(context.designed)[context.index]);
  }
}

void PrdContextsAt::NoteUsers() {
  KIVListValKIVBaseUnknown_var open{KIVBaseUnknown_var(m_component)};
  // Also the copies that are not stored: something may point at a connector that they show.
  open.Append(TakeAll(KIVSpecListAllInstances(KIVISpecObject_var(m_component))));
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
    const auto place = PrdContextRepository(feature).Context() ? std::nullopt : PlaceOf(product);
    const auto designs = listUsers(feature, kPrdKeys.ASMPRODUCT_CtxRepos);
    if (!place || designs.IsEmpty()) continue;
    const KIVIProduct_var designed = KIVIProduct_var(designs[1])->GetReferenceProduct();
    const int index =
        KIVISpecAttrAccess_var(designed)->GetPosition(kPrdKeys.ASMPRODUCT_CtxRepos, feature);
    const _SEQUENCE_octet link = feature->GetLink(kPrdKeys.PRDCTXREPO_Ctx);
    m_contexts.push_back({designed, index, true, true, *place, link, {}, {}});
  }
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor) const {
  if (successor->GetFatherProduct() != m_father) return;
  for (const auto& [designed, index, isInstance, isAwaited, place, link, pointers, neighbours] :
       m_contexts) {
    const KIVIProduct_var product = place.Find(successor);
    const KIVIProduct_var reference =
        isInstance && product ? product->GetReferenceProduct() : designed;
    if (!product || reference != designed) AwaitLostContext(designed, index, link);
    if (!product || (isAwaited && reference != designed)) continue;
    const PrdContextRepository context = PrdContextList(reference)[index];
    if (!context) continue;

    const auto inputs = context.ContextualInputs();
    const KIVIProduct_var former = context.Context();
    // A copy leaves what is shared where the original has it, and another part was designed
    // elsewhere.
    const bool isAnother = reference != designed;
    const bool stays = former ? IsInUse(former) && (!isAnother || LiesElsewhere(former, successor))
                              : isAnother && context.ContextDocument();  // which may be closed
    if (former != product && !stays) {
      (void)context.SetContext(product);
      PrdRedrawInstances(reference);  // their marks tell which one is the context
      for (const KIVPrdCtxInput_var input : inputs) input->ReplaceContext(product);
      for (const KIVPrdInputAdapter_var& input : context.PlainInputs()) {
        (void)input->SwapContext(product);
      }
    }
    for (const auto& [input, at, target] : pointers) {
      const KIVIProduct_var neighbour = at.Find(successor);
      if (!neighbour || input >= inputs.size()) continue;
      KIVBaseUnknown_var present;
      (void)inputs[input]->GetObject(present.Out());
      const bool isThere = stays || PrdGetProductOfConnector(present) == neighbour;
      if (present && isThere) continue;
      const KIVIConnector_var connector = target.ConnectTo(neighbour);
      if (connector) (void)inputs[input]->SetObject(connector);  // refused, it keeps what it has
    }
  }
  for (const auto& [place, users] : m_users) {
    if (const KIVIProduct_var product = place.Find(successor)) users.MoveTo(product);
  }
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor, const KIVIProduct_var& formerFather,
                           const PrdSuccessors& successors) const {
  for (const Context& former : m_contexts) {
    const KIVIProduct_var& father = former.place.father;
    if (!father || father->IsNull() || former.isAwaited) continue;
    Standing standing;
    for (KIVIProduct_var level = father; level && !standing.context;
         level = level->GetFatherProduct()) {
      standing = {successor->FindInstance(level), PrdTopOf(father)};
    }
    if (!standing.context) standing = FindStanding(father, formerFather, successor);
    standing.context = former.place.Follow(standing.context);
    if (!standing.context) continue;
    const KIVIProduct_var designed =
        former.isInstance ? standing.context->GetReferenceProduct() : former.designed;
    const PrdContextRepository design = PrdContextList(designed)[former.index];
    const KIVIProduct_var present = design ? design.Context() : nullptr;
    // It may have come along, as an assembly further below shows it.
    const bool stays =
        present && IsInUse(present) && !KIVSpecObjServices::IsMadeFrom(standing.context, present);
    if (!design || stays || IsOnNeighbours(design, former.neighbours, standing, successors)) {
      continue;
    }
    PassOn(design, former.neighbours, designed, former.index, standing, successors);
  }
}

std::vector<PrdDesignCopy> PrdContextsAt::ListBelow(const PrdDesignCopy& top) const {
  // The document of a root is duplicated at the paste, with the names of then. All else was cloned
  // when it was copied, and may have other names now.
  const bool hasPresentNames = KIVPrdIsItARootProduct(top.original->GetReferenceProduct());
  std::vector<PrdDesignCopy> found;
  for (const Context& context : m_contexts) {
    if (!context.isInstance || !context.place.father || context.place.names.empty()) continue;
    const PrdContextRepository design = PrdContextList(context.designed)[context.index];
    const auto present = design ? PlaceOf(design.Context()) : std::nullopt;
    if (!present) continue;
    const Place& ofCopy = hasPresentNames ? *present : context.place;
    const PrdDesignCopy pair{present->Follow(top.original), ofCopy.Follow(top.copy)};
    if (pair.original && pair.copy &&
        pair.original->GetReferenceProduct() != pair.copy->GetReferenceProduct()) {
      found.push_back(pair);
    }
  }
  return found;
}

void PrdMoveContextsToCopies(const std::vector<PrdDesignCopy>& copies) {
  PrdSuccessors copyOf;
  for (const auto& [original, copy] : copies) {
    const auto component = KIVPrdPrivateServices::PrdGiveFirstInstance(original);
    if (component) copyOf.emplace(component, copy);  // a root stands beside nothing
  }
  for (const auto& [original, copy] : copies) PassContextOn(original, copy, copyOf);
  for (const auto& [original, copy] : copies) {
    for (const PrdContextRepository& context : PrdContextList(copy->GetReferenceProduct()).All()) {
      for (const KIVPrdInputAdapter_var& input : context.Inputs()) FollowCopies(input, copyOf);
    }
  }
}
