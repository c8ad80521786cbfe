#include "product/context/PrdContextsElsewhere.h"

#include <algorithm>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "product/context/PrdContextRepositories.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPathPlaces.h"

namespace {

/// The context of a pasted design, and the assembly that shows it and its neighbours.
struct Standing {
  KIVIProduct_var context, assembly;
};

std::vector<KIVIProduct_var> LevelsFrom(KIVIProduct_var product) {
  std::vector<KIVIProduct_var> levels;
  for (; product; product = product->GetFatherProduct()) levels.push_back(product);
  return levels;
}

/// Finds the smallest assembly around the pasted product that also shows the old place. `levels`
/// are the fathers of the component that was copied; `shown` are its fathers as the user has
/// selected it. Deleted fathers are empty.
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

/// The present name of the component; empty when it was deleted. While its document is closed, the
/// name that it had at the copy.
KIVUnicodeString PresentNameOf(const PrdLevel& level) {
  const KIVIProduct_var component = level.component.Present();
  if (component) return PrdInstanceNameOf(component);
  const KIVIDocId_var id = KIVCreateDocIdFromNameB(level.component.Link().Present());
  return id && !KIVDocumentServices::GetDocumentInSession(id.Get()) ? level.name : "";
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

/// The product at this level as it is now, also after its document was closed and opened again.
/// Only for the top of an assembly, and for a product that was not deleted.
KIVIProduct_var PresentOf(const PrdLevel& level) {
  return level.product->IsNull() ? level.component.Present() : level.product;
}

/// The products on the way as they are now, also after their documents were closed and opened
/// again. Empty for deleted products.
std::vector<KIVIProduct_var> PresentLevels(const PrdWayUp& way) {
  std::vector<KIVIProduct_var> levels(way.size());
  for (std::size_t i = way.size(); i-- > 0;) {
    const bool isBelow = way[i].product->IsNull() && i + 1 < way.size();
    levels[i] =
        isBelow ? PrdComponentNamed(levels[i + 1], PresentNameOf(way[i])) : PresentOf(way[i]);
  }
  return levels;
}

/// A product was pasted, or an assembly that contains it. Answers the pasted product as `top` shows
/// it; empty when neither was pasted.
KIVIProduct_var FindIn(const PrdSuccessors& successors, const PrdWayUp& wayUp,
                       const KIVIProduct_var& top) {
  for (auto at = wayUp.begin(); at != wayUp.end(); ++at) {
    const auto found = successors.find(at->component.Former());
    if (found == successors.end()) continue;
    KIVIProduct_var product = found->second->FindInstance(top);
    while (product && at != wayUp.begin()) product = PrdComponentNamed(product, (--at)->name);
    return product;
  }
  return nullptr;
}

PrdNeighbour NeighbourOf(const KIVPrdCtxInput_var& input) {
  const auto seen = input->FindNeighbour();
  return {input, seen, WayUpFrom(seen.product)};
}

/// Whether the neighbour, or an assembly that contains it, was pasted too.
bool IsPasted(const PrdNeighbour& neighbour, const PrdSuccessors& successors) {
  return std::ranges::any_of(neighbour.wayUp, [&](const auto& level) {
    return successors.contains(level.component.Former());
  });
}

/// The neighbour as it is now. When the neighbour or an assembly above it was replaced, answers the
/// successor.
KIVPrdCtxInput::Neighbour PresentOf(const PrdNeighbour& former) {
  KIVPrdCtxInput::Neighbour neighbour = former.seen;
  const PrdWayUp& way = former.wayUp;
  auto at = std::ranges::find_if(way, [](const auto& level) { return !level.product->IsNull(); });
  if (at == way.end() && !way.empty()) --at;  // the top, which may have been opened again
  KIVIProduct_var product = at == way.end() ? nullptr : PresentOf(*at);
  while (product && at != way.begin()) {
    const KIVIProduct_var below = PrdComponentNamed(product, PresentNameOf(*--at));
    if (!below && !PrdPathReach{product}.IsFinal()) {
      neighbour.WaitAt(product, static_cast<int>(at - way.begin()) + 1);
      return neighbour;
    }
    product = below;
  }
  neighbour.product = product;
  return neighbour;
}

/// The neighbour as the assembly around the pasted product shows it. When the neighbour was pasted
/// too, answers the pasted one.
KIVPrdCtxInput::Neighbour PresentOf(const PrdNeighbour& former, const Standing& standing,
                                    const PrdSuccessors& successors) {
  KIVPrdCtxInput::Neighbour neighbour = PresentOf(former);
  neighbour.FindIn(standing.assembly);
  const auto successor = FindIn(successors, former.wayUp, PrdTopOf(standing.context));
  // When the user copied, a local reference was cloned. The clone does not have the new name of a
  // publication that was renamed since.
  const KIVUnicodeString name = neighbour.PublicName();
  if (successor && (name.IsEmpty() || PrdFindPublication(successor, name))) {
    neighbour = former.seen;
    neighbour.product = neighbour.there = successor;
  }
  return neighbour;
}

/// Makes the pasted product the context of the part `designed`, whose inputs then use `neighbours`.
void PassOn(const std::vector<PrdNeighbour>& neighbours, const KIVIProduct_var& designed, int index,
            const Standing& standing, const PrdSuccessors& successors) {
  const KIVIProduct_var& context = standing.context;
  const PrdContextList contexts(designed);
  // All contexts of a product have to lie in one document. When another one lies elsewhere, change
  // nothing.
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

/// Whether the design uses these neighbours already. This is so when the user pastes a part back
/// into its father, unless the part was pasted elsewhere meanwhile or a neighbour was renamed.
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

/// Whether `place` is the link that the design stores to its missing context. The document in the
/// link does not count: it may have been saved under another name since.
bool LeadsTo(const PrdContextRepository& design, _SEQUENCE_octet place) {
  int equal = 0;
  (void)KIVReplaceDocInfo(place, place, design.ContextDocument().Get());
  (void)KIVCompareName_B(design.Feature()->GetLink(kPrdKeys.PRDCTXREPO_Ctx), place, equal);
  return equal;
}

/// For a paste into another assembly, which can only show neighbours that were pasted too. Answers
/// the context of the pasted part there; empty when no neighbour was pasted.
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

/// The input of a pasted part uses a neighbour of the original. When that neighbour was pasted too,
/// makes the input use the pasted one.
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

PrdContextsElsewhere::PrdContextsElsewhere(const KIVIProduct_var& component, const Designs& designs,
                                           const KIVIProduct_var& shown, bool isCut)
    : PrdContextsAt(component, designs), m_isCut(isCut) {
  const std::vector<Context>& contexts = Contexts();
  if (!contexts.empty()) m_shownLevels = WayUpFrom(shown->GetFatherProduct());
  for (std::size_t i = 0; i < contexts.size(); ++i) {
    const KIVIProduct_var& father = contexts[i].place.father.Former();
    if (!father) continue;  // the whole design lies in the component, and is copied with it
    Surroundings around{i, WayUpFrom(father), {}};
    const PrdContextList designed(contexts[i].designed.Former());
    for (const KIVPrdCtxInput_var input : designed[contexts[i].index].ContextualInputs()) {
      around.neighbours.push_back(NeighbourOf(input));
    }
    m_surroundings.push_back(std::move(around));
  }
  if (isCut) NoteUsers();
}

void PrdContextsElsewhere::PutBack(const KIVIProduct_var& successor) {
  if (MoveTo(successor)) m_putBackAt = KIVSpecCountReplays();
}

std::vector<PrdNeighbour> PrdContextsElsewhere::NeighboursFor(
    const KIVIProduct_var& designed, const Surroundings& former,
    const PrdSuccessors& successors) const {
  std::vector<KIVPrdCtxInput_var> inputs;
  const Context& context = Contexts()[former.context];
  const KIVIProduct_var& original = context.designed.Former();
  const bool isClone = designed != original && !DocumentRoot();
  if (isClone || original->IsNull()) {
    for (const PrdNeighbour& neighbour : former.neighbours) inputs.push_back(neighbour.input);
  } else {
    const auto present = PrdContextList(original)[context.index].ContextualInputs();
    inputs.assign(present.begin(), present.end());
  }
  std::unordered_map<KIVPrdCtxInput_var, const PrdNeighbour*> atCopy;
  for (const PrdNeighbour& neighbour : former.neighbours) atCopy[neighbour.input] = &neighbour;
  std::vector<PrdNeighbour> neighbours;
  for (const KIVPrdCtxInput_var& input : inputs) {
    const auto noted = atCopy.find(input);
    const bool isNew = noted == atCopy.end();
    const bool isThere = !Component()->IsNull() && !input->IsNull();
    PrdNeighbour neighbour = isNew || isThere ? NeighbourOf(input) : *noted->second;
    const KIVPrdCtxInput::Neighbour& seen = neighbour.seen;
    const bool hasGone = !isNew && !seen.IsReached();
    if (hasGone && (!seen.product || IsPasted(*noted->second, successors))) {
      neighbour = *noted->second;
    }
    neighbours.push_back(std::move(neighbour));
  }
  return neighbours;
}

void PrdContextsElsewhere::PasteElsewhere(const KIVIProduct_var& successor,
                                          const PrdSuccessors& successors) const {
  const bool isAway = m_isCut && m_putBackAt != KIVSpecCountReplays();
  for (const Surroundings& around : m_surroundings) {
    const Context& former = Contexts()[around.context];
    Standing standing =
        FindStanding(PresentLevels(around.levels), PresentLevels(m_shownLevels), successor);
    if (!standing.context) standing = FindStandingAmong(successors, around.neighbours, successor);
    standing.context = former.place.Follow(standing.context);
    if (!standing.context) continue;
    const KIVIProduct_var original = former.designed.Present();
    const KIVIProduct_var designed =
        former.isInstance ? standing.context->GetReferenceProduct() : original;
    const PrdContextRepository design = PrdContextList(designed)[former.index];
    if (!design) continue;
    // An original design keeps its context, even if that is closed now. But when `standing.context`
    // is a copy of this context, the design gets the copy: it lies in the assembly that also shows
    // the neighbours.
    const KIVIProduct_var own = design.Context();
    const bool isOriginal = designed == original || (own && own->GetReferenceProduct() == designed);
    const bool isThere =
        own ? PrdIsInUse(own) && !KIVSpecObjServices::IsMadeFrom(standing.context, own)
            : design.IsContextClosed() && !(isAway && LeadsTo(design, former.link.Present()));
    if (isOriginal && isThere) continue;
    const std::vector<PrdNeighbour> neighbours = NeighboursFor(designed, around, successors);
    if (IsOnNeighbours(design, neighbours, standing, successors)) continue;
    PassOn(neighbours, designed, former.index, standing, successors);
  }
}

void PrdFollowCopies(const KIVIProduct_var& copy, const PrdSuccessors& copyOf) {
  const KIVIProduct_var designed = copy->GetReferenceProduct();
  for (const PrdContextRepository& design : PrdContextList(designed).All()) {
    const KIVIProduct_var context = design.Context();
    if (context && context->GetReferenceProduct() == designed) continue;
    for (const KIVPrdInputAdapter_var& input : design.Inputs()) FollowCopies(input, copyOf);
  }
}
