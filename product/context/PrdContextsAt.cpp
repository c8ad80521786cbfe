#include "product/context/PrdContextsAt.h"

#include <set>
#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecUpdate.h"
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
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPathBreaks.h"

namespace {

/// False below a reference that has lost its last component, as it does when another replaces it.
bool IsInUse(const KIVIProduct_var& product) {
  const KIVIProduct_var top = PrdTopOf(product);
  return top == PrdGiveDocRootProduct(PrdDocumentOf(top)) ||
         KIVISpecObject_var(top)->GetNumberOfInstances() > 0;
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

/// Where a successor is designed, and what shows its neighbours there.
struct Standing {
  KIVIProduct_var context, assembly;
};

std::vector<KIVIProduct_var> LevelsFrom(KIVIProduct_var product) {
  std::vector<KIVIProduct_var> levels;
  for (; product; product = product->GetFatherProduct()) levels.push_back(product);
  return levels;
}

/// For what has come for something below `levels`, which the user saw below `shown`: each from the
/// father up, and some may have gone.
Standing FindStanding(const std::vector<KIVIProduct_var>& levels,
                      const std::vector<KIVIProduct_var>& shown, const KIVIProduct_var& successor) {
  const KIVIProduct_var& top = levels.back();
  for (const KIVIProduct_var& level : levels) {
    const KIVIProduct_var there = level ? successor->FindInstance(level) : nullptr;
    if (there) return {there, top};
  }
  const KIVIProduct_var& seen = shown.size() < levels.size() ? top : shown[levels.size() - 1];
  if (!seen) return {};
  for (const KIVIProduct_var& level : LevelsFrom(successor->GetFatherProduct())) {
    const KIVIProduct_var assembly = level->GetReferenceProduct();
    if (const KIVIProduct_var there = seen->FindInstance(assembly)) {
      return {successor->FindInstance(assembly), there};
    }
  }
  return {};
}

KIVIProduct_var ComponentNamed(const KIVIProduct_var& father, const KIVUnicodeString& name) {
  return KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(father, name));
}

/// Of the component or its successor; empty when it has gone. While its document is closed it is
/// the name that it had, as another version of the assembly may stand there.
KIVUnicodeString PresentNameOf(const PrdLevel& level) {
  const KIVIProduct_var component = level.component.Present();
  if (component) return PrdInstanceNameOf(component);
  const KIVIDocId_var id = KIVCreateDocIdFromNameB(level.component.Link().Present());
  return id && !KIVDocumentServices::GetDocumentInSession(id.Get()) ? level.name : "";
}

/// From the top of its fathers.
std::vector<KIVUnicodeString> NamesDownTo(const KIVIProduct_var& product) {
  std::vector<KIVUnicodeString> names;
  for (const KIVIProduct_var& level : LevelsFrom(product))
    names.push_back(PrdInstanceNameOf(level));
  names.pop_back();
  std::ranges::reverse(names);
  return names;
}

PrdWayUp WayUpFrom(KIVIProduct_var product) {
  PrdWayUp way;
  for (; product; product = product->GetFatherProduct()) {
    const KIVIProduct_var component = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    way.push_back(
        {product, PrdLasting(component ? component : product), PrdInstanceNameOf(product)});
  }
  return way;
}

/// Of the top, or of one that is still there.
KIVIProduct_var PresentOf(const PrdLevel& level) {
  return level.product->IsNull() ? level.component.Present() : level.product;
}

/// The products on the way as they are now, also when their documents were closed and opened again.
/// Empty for those that have gone.
std::vector<KIVIProduct_var> PresentLevels(const PrdWayUp& way) {
  std::vector<KIVIProduct_var> levels(way.size());
  for (std::size_t i = way.size(); i-- > 0;) {
    const bool isBelow = way[i].product->IsNull() && i + 1 < way.size();
    levels[i] = isBelow ? ComponentNamed(levels[i + 1], PresentNameOf(way[i])) : PresentOf(way[i]);
  }
  return levels;
}

/// What corresponds to a product in a successor of it or of an assembly around it, as `top` shows
/// that. Empty when there is none.
KIVIProduct_var FindIn(const PrdSuccessors& successors, const PrdWayUp& wayUp,
                       const KIVIProduct_var& top) {
  for (auto at = wayUp.begin(); at != wayUp.end(); ++at) {
    const auto found = successors.find(at->component.Former());
    if (found == successors.end()) continue;
    KIVIProduct_var product = found->second->FindInstance(top);
    while (product && at != wayUp.begin()) product = ComponentNamed(product, (--at)->name);
    return product;
  }
  return nullptr;
}

PrdNeighbour NeighbourOf(const KIVPrdCtxInput_var& input) {
  const auto seen = input->FindNeighbour();
  return {input, seen, WayUpFrom(seen.product)};
}

bool CameAlong(const PrdNeighbour& neighbour, const PrdSuccessors& successors) {
  return std::ranges::any_of(neighbour.wayUp, [&](const auto& level) {
    return successors.contains(level.component.Former());
  });
}

/// The neighbour as it is now, or what has replaced it or an assembly above it.
KIVPrdCtxInput::Neighbour PresentOf(const PrdNeighbour& former) {
  KIVPrdCtxInput::Neighbour neighbour = former.seen;
  const PrdWayUp& way = former.wayUp;
  auto at = std::ranges::find_if(way, [](const auto& level) { return !level.product->IsNull(); });
  if (at == way.end() && !way.empty()) --at;  // the top, which may have been opened again
  KIVIProduct_var product = at == way.end() ? nullptr : PresentOf(*at);
  while (product && at != way.begin()) {
    const KIVIProduct_var below = ComponentNamed(product, PresentNameOf(*--at));
    if (!below && !PrdPathReach{product}.IsFinal()) {
      neighbour.WaitAt(product, static_cast<int>(at - way.begin()) + 1);
      return neighbour;
    }
    product = below;
  }
  neighbour.product = product;
  return neighbour;
}

/// The neighbour as it is now around another context, or what came for it there.
KIVPrdCtxInput::Neighbour PresentOf(const PrdNeighbour& former, const Standing& standing,
                                    const PrdSuccessors& successors) {
  KIVPrdCtxInput::Neighbour neighbour = PresentOf(former);
  neighbour.FindIn(standing.assembly);
  const auto successor = FindIn(successors, former.wayUp, PrdTopOf(standing.context));
  // A local one was cloned when it was copied, and may publish the object by the name of then only.
  const KIVUnicodeString name = neighbour.PublicName();
  if (successor && (name.IsEmpty() || PrdFindPublication(successor, name))) {
    neighbour = former.seen;
    neighbour.product = neighbour.there = successor;
  }
  return neighbour;
}

/// Gives a successor the design of what was copied, or its own one after a move.
void PassOn(const std::vector<PrdNeighbour>& neighbours, const KIVIProduct_var& designed, int index,
            const Standing& standing, const PrdSuccessors& successors) {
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
  const auto heirs = heir.ContextualInputs();
  if (heirs.size() != neighbours.size() || FAILED(heir.SetContext(context))) return;
  for (std::size_t i = 0; i < heirs.size(); ++i) {
    const auto neighbour = PresentOf(neighbours[i], standing, successors);
    KIVPrdCtxInput_var(heirs[i])->MoveTo(context, neighbour);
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
    const auto wanted = PresentOf(former, standing, successors), present = input->FindNeighbour();
    const KIVUnicodeString name = wanted.PublicName();
    return !wanted.there ||
           (present.product == wanted.there && (name.IsEmpty() || present.PublicName() == name));
  };
  return design.Context() == standing.context &&
         std::ranges::equal(design.ContextualInputs(), neighbours, isOn);
}

/// To the place that the link names, which may be closed and have been saved under another name.
bool LeadsTo(const PrdContextRepository& design, _SEQUENCE_octet place) {
  int equal = 0;
  (void)KIVReplaceDocInfo(place, place, design.ContextDocument().Get());
  (void)KIVCompareName_B(design.Feature()->GetLink(kPrdKeys.PRDCTXREPO_Ctx), place, equal);
  return equal;
}

/// In another assembly, where only neighbours can be that came along.
Standing FindStandingAmong(const PrdSuccessors& successors,
                           const std::vector<PrdNeighbour>& neighbours,
                           const KIVIProduct_var& successor) {
  const KIVIProduct_var context = KIVPrdPrivateServices::PrdGiveFirstInstance(successor);
  const KIVIProduct_var assembly = PrdTopOf(context);
  const bool isAnyThere = std::ranges::any_of(neighbours, [&](const PrdNeighbour& neighbour) {
    return FindIn(successors, neighbour.wayUp, assembly) != nullptr;
  });
  return isAnyThere ? Standing{context, assembly} : Standing();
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

/// Brings an assembly without the parts that the cache stands in for: few of them are designs.
KIVIProduct_var LoadedAlone(const KIVIProduct_var& component) {
  if (PrdPresenceOf(component) == PrdPresence::NotLoaded) {
    (void)KIVSpecUpdateStartUpFromReference(KIVISpecObject_var(component), nullptr);
  }
  return PrdLoadedReferenceOf(component);
}

/// Those that hold one of the products, at any level.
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
  std::unordered_set<KIVIProduct_var> seen;
  const bool loads = closed == Closed::Load;
  const auto around = loads ? ListDocumentsAround(products) : KIVListPtrKIVDocument();
  std::unordered_set<KIVUnicodeString> closedFiles;
  const auto mayHoldDesigns = [&](const KIVIProduct_var& product) {
    const KIVUnicodeString path = KIVPrdReferencePath(product);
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
  return Follow(father.Former() ? successor->FindInstance(father.Present())
                                : successor->GetReferenceProduct());
}

KIVIProduct_var PrdContextsAt::Place::Follow(KIVIProduct_var product) const {
  const bool isThere = inDocument && !inDocument->IsNull();
  for (const KIVUnicodeString& name : isThere ? NamesDownTo(inDocument) : names) {
    product = ComponentNamed(product, name);
  }
  return product;
}

std::optional<PrdContextsAt::Place> PrdContextsAt::PlaceOf(const KIVIProduct_var& product) const {
  Place place;
  const KIVIProduct_var reference = m_component->GetReferenceProduct();
  for (KIVIProduct_var level = product; level; level = level->GetFatherProduct()) {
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
  if (!KIVPrdIsItARootProduct(m_document)) m_document = nullptr;
  for (const KIVIProduct_var& reference : designs.ListAt(component)) {
    const PrdContextList contexts(reference);
    for (int index = 1; index <= contexts.Size(); ++index) {
      const KIVIProduct_var product = contexts[index] ? contexts[index].Context() : nullptr;
      const auto place = PlaceOf(product);
      if (!place) continue;
      const bool isInstance = product->GetReferenceProduct() == reference;
      Context context{PrdLasting(reference), index, isInstance, false, *place, {}, {}, {}, {}};
      context.link = KIVLastingLink(contexts[index].Feature()->GetLink(kPrdKeys.PRDCTXREPO_Ctx));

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

void PrdContextsAt::NoteNeighbours(const KIVIProduct_var& shown) {
  if (!m_contexts.empty()) m_shownLevels = WayUpFrom(shown->GetFatherProduct());
  for (Context& context : m_contexts) {
    if (!context.place.father.Former()) continue;  // all of it goes along
    context.levels = WayUpFrom(context.place.father.Former());
    const PrdContextRepository design = PrdContextList(context.designed.Former())[context.index];
    for (const KIVPrdCtxInput_var input : design.ContextualInputs()) {
      context.neighbours.push_back(NeighbourOf(input));
    }
  }
}

void PrdContextsAt::NoteUsers() {
  m_isToGo = true;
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
    const KIVLastingLink link(feature->GetLink(kPrdKeys.PRDCTXREPO_Ctx));
    m_contexts.push_back({PrdLasting(designed), index, true, true, *place, link, {}, {}, {}});
  }
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor) {
  if (successor->GetFatherProduct() != m_father.Present()) return;
  m_returnedAt = KIVSpecCountReplays();
  for (const auto& [original, index, isInstance, isAwaited, place, link, pointers, levels,
                    neighbours] : m_contexts) {
    const KIVIProduct_var designed = original.Present();
    const KIVIProduct_var product = place.Find(successor);
    const KIVIProduct_var reference =
        isInstance && product ? product->GetReferenceProduct() : designed;
    if (!product || reference != designed) AwaitLostContext(designed, index, link.Present());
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
    } else if (former == product) {
      // It has come in the place of the former component, whose moves they went on watching.
      for (const KIVPrdInputAdapter_var& input : context.Inputs()) PrdFollowPath(input);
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

std::vector<PrdNeighbour> PrdContextsAt::NeighboursFor(const KIVIProduct_var& designed,
                                                       const Context& former,
                                                       const PrdSuccessors& successors) const {
  std::vector<KIVPrdCtxInput_var> inputs;
  const KIVIProduct_var& original = former.designed.Former();
  const bool isClone = designed != original && !m_document;  // made with the copy
  if (isClone || original->IsNull()) {                       // or its document was closed
    for (const PrdNeighbour& neighbour : former.neighbours) inputs.push_back(neighbour.input);
  } else {
    const auto present = PrdContextList(original)[former.index].ContextualInputs();
    inputs.assign(present.begin(), present.end());
  }
  std::unordered_map<KIVPrdCtxInput_var, const PrdNeighbour*> atCopy;
  for (const PrdNeighbour& neighbour : former.neighbours) atCopy[neighbour.input] = &neighbour;
  std::vector<PrdNeighbour> neighbours;
  for (const KIVPrdCtxInput_var& input : inputs) {
    const auto noted = atCopy.find(input);
    const bool isNew = noted == atCopy.end();
    const bool isThere = !m_component->IsNull() && !input->IsNull();
    PrdNeighbour neighbour = isNew || isThere ? NeighbourOf(input) : *noted->second;
    const KIVPrdCtxInput::Neighbour& seen = neighbour.seen;
    const bool hasGone = !isNew && !seen.IsReached();
    if (hasGone && (!seen.product || CameAlong(*noted->second, successors))) {
      neighbour = *noted->second;
    }
    neighbours.push_back(std::move(neighbour));
  }
  return neighbours;
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor,
                           const PrdSuccessors& successors) const {
  const bool isAway = m_isToGo && m_returnedAt != KIVSpecCountReplays();
  for (const Context& former : m_contexts) {
    if (former.levels.empty()) continue;  // it went along, or something else stands there
    Standing standing =
        FindStanding(PresentLevels(former.levels), PresentLevels(m_shownLevels), successor);
    if (!standing.context) standing = FindStandingAmong(successors, former.neighbours, successor);
    standing.context = former.place.Follow(standing.context);
    if (!standing.context) continue;
    const KIVIProduct_var original = former.designed.Present();
    const KIVIProduct_var designed =
        former.isInstance ? standing.context->GetReferenceProduct() : original;
    const PrdContextRepository design = PrdContextList(designed)[former.index];
    if (!design) continue;
    // That of the original stays, also where documents were closed since. But it may have come
    // along, as an assembly further below shows it.
    const KIVIProduct_var own = design.Context();
    const bool isOriginal = designed == original || (own && own->GetReferenceProduct() == designed);
    const bool isThere =
        own ? IsInUse(own) && !KIVSpecObjServices::IsMadeFrom(standing.context, own)
            : design.IsContextClosed() && !(isAway && LeadsTo(design, former.link.Present()));
    if (isOriginal && isThere) continue;
    const std::vector<PrdNeighbour> neighbours = NeighboursFor(designed, former, successors);
    if (IsOnNeighbours(design, neighbours, standing, successors)) continue;
    PassOn(neighbours, designed, former.index, standing, successors);
  }
}

std::vector<KIVPrdInputAdapter_var> PrdListInputsSeenFrom(const KIVIProduct_var& context) {
  std::vector<KIVPrdInputAdapter_var> inputs;
  for (const KIVISpecAttrAccess_var repository :
       TakeList(KIVISpecAttrAccess_var(context)->ListPointingObjects(nullptr,
                                                                     kPrdKeys.PRDCTXREPO_Ctx))) {
    std::ranges::move(PrdContextRepository(repository).Inputs(), std::back_inserter(inputs));
  }
  return inputs;
}

void PrdFollowCopies(const KIVIProduct_var& copy, const PrdSuccessors& copyOf) {
  const KIVIProduct_var designed = copy->GetReferenceProduct();
  for (const PrdContextRepository& design : PrdContextList(designed).All()) {
    const KIVIProduct_var context = design.Context();
    if (context && context->GetReferenceProduct() == designed) continue;
    for (const KIVPrdInputAdapter_var& input : design.Inputs()) FollowCopies(input, copyOf);
  }
}
