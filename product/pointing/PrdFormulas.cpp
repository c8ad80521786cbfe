#include "product/pointing/PrdFormulas.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecUnrecordedScope.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVUuid.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"

namespace {

constexpr const char *kOperands = "Operands", *kWays = "Ways", *kSeparator = "!";

/// The reference product that has the relation or parameter.
KIVIProduct_var HolderOf(const KIVISpecObject_var& feature) {
  if (const KIVIProduct_var product{feature}) return product->GetReferenceProduct();
  const KIVIProduct_var product = PrdProductAbove(feature);
  return product ? product->GetReferenceProduct() : PrdGiveDocRootProduct(PrdDocumentOf(feature));
}

/// What the relation computes with; empty when that is not in session.
KIVISpecObject_var OperandAt(const KIVISpecAttrAccess_var& relation, int index) {
  return relation->GetSpecObject(relation->GetAttrKey(kOperands), index, IN_SESSION);
}

/// The first parameter of that name in the part; empty when there is none.
KIVBaseUnknown_var ParameterNamed(const KIVIProduct_var& part, const KIVUnicodeString& name) {
  KIVBaseUnknown_var parameter;
  (void)KIVITechnoLinkableParameters_var(part)->GetNamedObject(name.ConvertToWChar(),
                                                               IID_KIVICkeParm, &parameter.Out());
  return parameter;
}

/// What a relation calls the operand: a parameter by its name in the part that has it, and the part
/// itself, one of whose properties is used, by an empty name. Nothing for anything else, and for a
/// parameter that its name does not lead to.
std::optional<KIVUnicodeString> NameOf(const KIVISpecObject_var& operand,
                                       const KIVIProduct_var& part) {
  if (operand == part) return "";
  const KIVICkeParm_var parameter = operand;
  if (!parameter) return {};
  const KIVUnicodeString name = parameter->RelativeName(part);
  return ParameterNamed(part, name) == parameter ? std::optional(name) : std::nullopt;
}

/// Points the relation at what has this name in the part, and puts it out of date. Answers whether
/// the part has such a thing.
bool PointAt(const KIVISpecAttrAccess_var& relation, int index, const KIVIProduct_var& part,
             const KIVUnicodeString& name) {
  const KIVBaseUnknown_var operand =
      part && !name.IsEmpty() ? ParameterNamed(part, name) : KIVBaseUnknown_var(part);
  if (operand) (void)relation->SetSpecObject(relation->GetAttrKey(kOperands), operand, index);
  KIVISpecObject_var(relation)->SetUpToDate(0);
  return operand != nullptr;
}

/// The reference in which the component stands; empty for a reference.
KIVIProduct_var PlaceOf(const KIVIProduct_var& component) {
  const KIVIProduct_var father = component->GetFatherProduct();
  return father ? father->GetReferenceProduct() : nullptr;
}

/// The component to which these names lead from the product; empty when it is not in session.
KIVIProduct_var ComponentBelow(KIVIProduct_var product,
                               const std::vector<KIVUnicodeString>& names) {
  for (const KIVUnicodeString& name : names) {
    if (!product) break;
    product = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(
        product->GetReferenceProduct(), PrdPresentName(product, PrdNamed::Component, name)));
  }
  return product;
}

/// Which open products show which others.
class Surroundings {
 public:
  /// A product, and all those that show it at any depth.
  struct Around {
    std::vector<KIVIProduct_var> nearestFirst;
    /// The component of each that is the product, or holds it. Empty for the product itself.
    std::unordered_map<KIVIProduct_var, KIVIProduct_var> components;
  };

  const Around& Of(const KIVIProduct_var& product) {
    const auto [entry, isNew] = m_known.try_emplace(product);
    auto& products = entry->second.nearestFirst;
    auto& components = entry->second.components;
    if (!isNew) return entry->second;
    products.push_back(product);
    components.emplace(product, nullptr);
    for (std::size_t next = 0; next < products.size(); ++next) {
      PrdForEachStoredInstance(products[next], [&](const KIVIProduct_var component) {
        const KIVIProduct_var above = PlaceOf(component);
        if (above && components.try_emplace(above, component).second) products.push_back(above);
      });
    }
    return entry->second;
  }

  /// Whether the product is the part or shows it at any depth. Goes all the way up from one place
  /// of the part before it looks at the next: a screw may have a hundred thousand.
  bool Shows(const KIVIProduct_var& product, const KIVIProduct_var& part) {
    if (!product || !part) return false;
    if (product == part) return true;
    const auto [known, isNew] = m_shown[product].try_emplace(part);
    bool& isShown = known->second;
    if (!isNew) return isShown;
    const std::unique_ptr<KIVSpecIterator> places(
        KIVSpecListAllConcreteInstances(KIVISpecObject_var(part)));
    for (KIVBaseUnknown_var next; !isShown && SUCCEEDED(places->Next(next));) {
      isShown = Shows(product, PlaceOf(next));
    }
    return isShown;
  }

  /// The root of the nearest open document that shows both products. Empty when there is none, or
  /// when that is the part itself.
  KIVIProduct_var RootAround(const KIVIProduct_var& part, const KIVIProduct_var& holder) {
    const auto [known, isNew] = m_rootsAround[part].try_emplace(holder);
    if (!isNew) return known->second;
    const auto& products = Of(part).nearestFirst;
    const auto around = std::ranges::find_if(products, [&](const KIVIProduct_var& each) {
      return KIVPrdIsItARootProduct(each) && Shows(each, holder);
    });
    if (around != products.end() && *around != part) known->second = *around;
    return known->second;
  }

  /// Another part has come into the place of the former one, as this component. Whether formulas of
  /// `holder` see it, and see the former part no more. What counts is the nearest assembly around
  /// both: the former part may well be used elsewhere.
  bool HasLost(const KIVIProduct_var& holder, const KIVIProduct_var& former,
               const KIVIProduct_var& component) {
    const KIVIProduct_var place = PlaceOf(component);
    if (!place) return false;
    const auto& around = Of(place).nearestFirst;
    const auto common = std::ranges::find_if(
        around, [&](const KIVIProduct_var& each) { return Shows(each, holder); });
    return common != around.end() && !Shows(*common, former);
  }

 private:
  std::unordered_map<KIVIProduct_var, Around> m_known;
  std::unordered_map<KIVIProduct_var, std::unordered_map<KIVIProduct_var, bool>> m_shown;
  std::unordered_map<KIVIProduct_var, std::unordered_map<KIVIProduct_var, KIVIProduct_var>>
      m_rootsAround;
};

KIVUuid UuidOf(KIVDocument* document) {
  KIVUuid uuid = KIVUuid::Nil();
  (void)KIVIUuid_var(document)->GetUuid(uuid);
  return uuid;
}

/// Stores the way to something of that name in the part: the name, the nearest document that shows
/// both the part and the relation, and the components from there down to the part, as in
/// "Load!<uuid>!Frame.1!Shelf.1". Keeps the former way when no open document shows both.
void StoreWay(const KIVISpecAttrAccess_var& relation, int index, const KIVIProduct_var& part,
              const KIVUnicodeString& name, Surroundings& surroundings) {
  const KIVIProduct_var around = surroundings.RootAround(part, HolderOf(relation));
  if (!around) return;
  const auto& components = surroundings.Of(part).components;
  KIVUnicodeString way = name + kSeparator + UuidOf(PrdDocumentOf(around)).ToString();
  for (KIVIProduct_var above = around; above != part;) {
    const KIVIProduct_var& component = components.at(above);
    way += kSeparator + PrdNameInPaths(component);
    above = component->GetReferenceProduct();
  }
  KIVISpecAttrKey* const ways = relation->GetAttrKey(kWays);
  while (relation->GetListSize(ways) < index) (void)relation->AppendString(ways, "");
  (void)relation->SetString(ways, way, index);
}

/// A way as StoreWay has written it.
struct Way {
  KIVUnicodeString name;
  KIVUuid document = KIVUuid::Nil();  ///< Nil: the relation has no way to this operand.
  std::vector<KIVUnicodeString> components;
};

Way ReadWay(const KIVISpecAttrAccess_var& relation, int index) {
  KIVToken text(relation->GetString(relation->GetAttrKey(kWays), index));
  Way way;
  way.name = text.GetNextToken(kSeparator);
  KIVUnicodeString next = text.GetNextToken(kSeparator);
  // A parameter may have separators in its name, a component has none.
  while (FAILED(KIVUuid::FromString(next.ToUtf8(), way.document)) && !text.IsAtEnd()) {
    way.name += kSeparator + next;
    next = text.GetNextToken(kSeparator);
  }
  while (!text.IsAtEnd()) way.components.push_back(text.GetNextToken(kSeparator));
  return way;
}

/// What StartOf has found, for the next question.
struct DocumentsAround {
  std::map<std::pair<KIVDocument*, KIVUuid>, KIVDocument*> found;
};

/// The root of the document in which the way starts: that of the relation, or an open one that uses
/// it. Empty when that is not open.
KIVIProduct_var StartOf(const Way& way, const KIVBaseUnknown* relation) {
  if (way.document.IsNil()) return nullptr;
  KIVDocument* const document = PrdDocumentOf(relation);
  KIVDocument*& found = KIVSessionState<DocumentsAround>().found[{document, way.document}];
  if (found && !found->IsNull() && UuidOf(found) == way.document) {
    return PrdGiveDocRootProduct(found);
  }
  found = nullptr;
  std::vector<KIVDocument*> around{document};
  std::unordered_set<KIVDocument*> known{document};
  for (std::size_t next = 0; !found && next < around.size(); ++next) {
    if (UuidOf(around[next]) == way.document) found = around[next];
    for (KIVDocument* const user : around[next]->IsPointedBy()) {
      if (known.insert(user).second) around.push_back(user);
    }
  }
  return PrdGiveDocRootProduct(found);
}

}  // namespace

PrdFormulasOver::PrdFormulasOver(const KIVIProduct_var& part) {
  if (!part) return;
  std::unordered_set<KIVIProduct_var> inside{part};
  std::vector<std::pair<KIVIProduct_var, std::vector<KIVUnicodeString>>> open{{part, {}}};
  for (std::size_t next = 0; next < open.size(); ++next) {
    const auto [holder, components] = open[next];
    Note(holder, components);
    for (const KIVIProduct_var component : PrdAllComponentsOf(holder)) {
      const KIVIProduct_var below = component->GetReferenceProduct();
      if (!below || PrdDocumentOf(below) != PrdDocumentOf(part) || !inside.insert(below).second) {
        continue;
      }
      open.emplace_back(below, components);
      open.back().second.push_back(PrdNameInPaths(component));
    }
  }
  // Leave out the relations that lie inside the part: they are removed together with it.
  std::erase_if(m_operands, [&](const Operand& operand) {
    return inside.contains(HolderOf(operand.relation.Former()));
  });
}

void PrdFormulasOver::Note(const KIVIProduct_var& holder,
                           const std::vector<KIVUnicodeString>& components) {
  // Those that compute with a property, such as the part number, point at the product itself.
  NoteUsers(holder, holder, components);
  for (const KIVISpecObject_var& owned : KIVSpecCopies::ListPresent(holder)) {
    if (owned->Answers<KIVIProduct>()) continue;
    KIVListValKIVISpecObject_var features = KIVSpecCopies::ListPresentTree(owned);
    features.Append(owned);
    for (const KIVISpecObject_var& each : features) {
      if (each->Answers<KIVICkeParm>()) NoteUsers(each, holder, components);
    }
  }
}

void PrdFormulasOver::NoteUsers(const KIVISpecObject_var& operand, const KIVIProduct_var& holder,
                                const std::vector<KIVUnicodeString>& components) {
  const auto relations =
      TakeList(KIVISpecAttrAccess_var(operand)->ListPointingObjects("KIVICkeRelation"));
  if (relations.IsEmpty()) return;
  const std::optional<KIVUnicodeString> name = NameOf(operand, holder);
  if (!name) return;
  for (const KIVISpecAttrAccess_var relation : relations) {
    for (int i = 1; i <= relation->GetListSize(relation->GetAttrKey(kOperands)); ++i) {
      if (OperandAt(relation, i) != operand) continue;
      m_operands.push_back({PrdLasting<KIVISpecObject>(relation), i, components, *name});
    }
  }
}

void PrdFormulasOver::MoveTo(const KIVListValKIVIProduct_var& successors) const {
  if (m_operands.empty()) return;
  std::vector<KIVIProduct_var> candidates;  // one in each assembly
  std::unordered_set<KIVIProduct_var> places;
  for (const KIVIProduct_var& each : successors) {
    if (places.insert(PlaceOf(each)).second) candidates.push_back(each);
  }

  Surroundings surroundings;
  for (const Operand& operand : m_operands) {
    const KIVISpecAttrAccess_var relation = operand.relation.Present();
    const KIVIProduct_var holder = HolderOf(relation);
    if (!holder) continue;
    const KIVIProduct_var former = HolderOf(OperandAt(relation, operand.index));
    const Way way = ReadWay(relation, operand.index);
    const bool hasWay = former && !way.document.IsNil();
    const KIVIProduct_var start = StartOf(way, relation);
    const auto successor = std::ranges::find_if(candidates, [&](const KIVIProduct_var& each) {
      const KIVIProduct_var place = PlaceOf(each);
      const bool isElsewhere =
          hasWay && !surroundings.Shows(start, place) && !surroundings.Shows(holder, place);
      return !isElsewhere && surroundings.HasLost(holder, former, each);
    });
    if (successor == candidates.end()) continue;

    const KIVIProduct_var component = ComponentBelow(*successor, operand.components);
    const KIVIProduct_var part = component ? component->GetReferenceProduct() : nullptr;
    if (part == holder) continue;  // its own result is nothing to compute that from
    if (PointAt(relation, operand.index, part, operand.name) || !part) continue;
    // It goes on using the former part, and by this way it knows that it should not.
    StoreWay(relation, operand.index, part, operand.name, surroundings);
  }
}

/// A relation stores the way to each operand in another document. So it finds out what has come in
/// the place of that part while its own document, or the one around both, was closed.
class PrdOperandPlaces final : public KIVIOperandPlaces {
  KIV_CLASS(PrdOperandPlaces)

 public:
  bool HaveSuccessors() override { return !ListSuccessors().empty(); }

  void Follow() override {
    const KIVISpecAttrAccess_var relation(this);
    for (const auto& [index, component] : ListSuccessors()) {
      const KIVIProduct_var part = PrdLoadedReferenceOf(component);
      // The way has the name of an earlier save, and the operand may have been renamed since.
      const KIVISpecObject_var operand = OperandAt(relation, index);
      const auto present = operand ? NameOf(operand, HolderOf(operand)) : std::nullopt;
      if (present && PointAt(relation, index, part, *present)) continue;
      PointAt(relation, index, part, ReadWay(relation, index).name);
    }
  }

  void Note(Surroundings& surroundings) {
    const KIVISpecAttrAccess_var relation(this);
    for (int i = 1; i <= relation->GetListSize(relation->GetAttrKey(kOperands)); ++i) {
      const KIVISpecObject_var operand = OperandAt(relation, i);
      const KIVIProduct_var part = HolderOf(operand);
      if (!part || PrdDocumentOf(part) == PrdDocumentOf(this)) continue;
      const KIVIProduct_var component = ComponentAt(i);
      if (component && (component->GetReferenceProduct() == part ||
                        surroundings.HasLost(HolderOf(this), part, component))) {
        continue;
      }
      // Ask for the name only where it can be stored: that takes a search through the whole part.
      if (!surroundings.RootAround(part, HolderOf(this))) continue;
      if (const auto name = NameOf(operand, part)) StoreWay(relation, i, part, *name, surroundings);
    }
  }

 private:
  /// The component to which the way to this operand leads today; empty when it is not in session.
  KIVIProduct_var ComponentAt(int index) const {
    const Way way = ReadWay(this, index);
    return ComponentBelow(StartOf(way, this), way.components);
  }

  /// The components that stand today where the parts of operands have stood, each with the position
  /// of its operand. Their parts may not be loaded.
  std::vector<std::pair<int, KIVIProduct_var>> ListSuccessors() const {
    const KIVISpecAttrAccess_var relation(this);
    Surroundings surroundings;
    std::vector<std::pair<int, KIVIProduct_var>> successors;
    for (int i = 1; i <= relation->GetListSize(relation->GetAttrKey(kWays)); ++i) {
      const KIVIProduct_var component = ComponentAt(i);
      if (!component) continue;
      const KIVIProduct_var former = HolderOf(OperandAt(relation, i));
      const KIVIProduct_var part = component->GetReferenceProduct(), holder = HolderOf(this);
      if (part != former && part != holder && surroundings.HasLost(holder, former, component)) {
        successors.emplace_back(i, component);
      }
    }
    return successors;
  }
};

KIV_DEFINE_CLASS(PrdOperandPlaces, KIVBaseUnknown, KIVCodeExtension, "Relation")
KIV_TIE(KIVIOperandPlaces, PrdOperandPlaces)

void PrdNoteOperandPlaces(const KIVDocument* document) {
  const KIVIContainer_var container = document->GetRootContainer("KIVIContainer");
  // A copy may be saved of a document without changes, which stays so.
  if (!container || !document->GetDirty()) return;
  const KIVSpecUnrecordedScope unrecorded;
  Surroundings surroundings;
  for (const KIVIOperandPlaces_var each : container->ListMembersHere("KIVIOperandPlaces")) {
    KIVDownCast<PrdOperandPlaces>(each.Get())->Note(surroundings);
  }
}
