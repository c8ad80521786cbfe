#include "product/pointing/PrdFormulas.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

constexpr const char* kOperands = "Operands";

/// The reference product that has the relation or parameter.
KIVIProduct_var HolderOf(const KIVISpecObject_var& feature) {
  if (const KIVIProduct_var product{feature}) return product->GetReferenceProduct();
  const KIVIProduct_var product = PrdProductAbove(feature);
  return product ? product->GetReferenceProduct() : PrdGiveDocRootProduct(PrdDocumentOf(feature));
}

KIVListValKIVBaseUnknown_var RelationsOn(const KIVISpecAttrAccess_var& operand) {
  return TakeList(operand->ListPointingObjects("KIVICkeRelation"));
}

/// Which products show which others.
class Surroundings {
 public:
  /// The product, and all open ones that show it at any depth.
  const std::unordered_set<KIVIProduct_var>& Of(const KIVIProduct_var& product) {
    const auto [entry, isNew] = m_known.try_emplace(product);
    std::unordered_set<KIVIProduct_var>& around = entry->second;
    if (!isNew) return around;
    std::vector<KIVIProduct_var> open{product};
    around.insert(product);
    while (!open.empty()) {
      const KIVIProduct_var next = std::move(open.back());
      open.pop_back();
      PrdForEachStoredInstance(next, [&](const KIVIProduct_var instance) {
        const KIVIProduct_var father = instance->GetFatherProduct();
        const KIVIProduct_var above = father ? father->GetReferenceProduct() : nullptr;
        if (above && around.insert(above).second) open.push_back(above);
      });
    }
    return around;
  }

  /// The innermost products that show both. Formulas of one see the other there.
  std::vector<KIVIProduct_var> WithBoth(const KIVIProduct_var& one, const KIVIProduct_var& other) {
    std::vector<KIVIProduct_var> both;
    for (const KIVIProduct_var& each : Of(one)) {
      if (Of(other).contains(each)) both.push_back(each);
    }
    const std::vector<KIVIProduct_var> all = both;
    std::erase_if(both, [&](const KIVIProduct_var& each) {
      return std::ranges::any_of(all, [&](const KIVIProduct_var& inner) {
        return inner != each && Of(inner).contains(each) && !Of(each).contains(inner);
      });
    });
    return both;
  }

 private:
  std::unordered_map<KIVIProduct_var, std::unordered_set<KIVIProduct_var>> m_known;
};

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
      open.back().second.push_back(PrdInstanceNameOf(component));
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
  NoteUsers(holder, RelationsOn(holder), components, "");
  for (const KIVISpecObject_var& owned : KIVSpecCopies::ListPresent(holder)) {
    if (owned->Answers<KIVIProduct>()) continue;
    KIVListValKIVISpecObject_var features = KIVSpecCopies::ListPresentTree(owned);
    features.Append(owned);
    for (const KIVISpecObject_var& parameter : features) {
      if (!parameter->Answers<KIVICkeParm>()) continue;
      const KIVListValKIVBaseUnknown_var relations = RelationsOn(parameter);
      KIVWChar* name = nullptr;
      if (!relations.IsEmpty() && SUCCEEDED(KIVITechnoLinkableParameters_var(holder)->GetName(
                                      parameter.GetComponent(), &name))) {
        NoteUsers(parameter, relations, components, KIVWideText(name).get());
      }
    }
  }
}

void PrdFormulasOver::NoteUsers(const KIVISpecObject_var& operand,
                                const KIVListValKIVBaseUnknown_var& relations,
                                const std::vector<KIVUnicodeString>& components,
                                const KIVUnicodeString& name) {
  for (const KIVISpecAttrAccess_var relation : relations) {
    KIVISpecAttrKey* const operands = relation->GetAttrKey(kOperands);
    for (int i = 1; i <= relation->GetListSize(operands); ++i) {
      if (relation->GetSpecObject(operands, i, IN_SESSION) == operand) {
        m_operands.push_back({PrdLasting<KIVISpecObject>(relation), i, components, name});
      }
    }
  }
}

void PrdFormulasOver::MoveTo(const KIVIProduct_var& successor) const {
  const KIVIProduct_var father = successor->GetFatherProduct();
  const KIVIProduct_var place = father ? father->GetReferenceProduct() : nullptr;
  if (!place) return;
  Surroundings surroundings;
  for (const Operand& operand : m_operands) {
    const KIVISpecAttrAccess_var relation = operand.relation.Present();
    const KIVIProduct_var holder = relation ? HolderOf(relation) : nullptr;
    if (!holder) continue;
    const std::vector<KIVIProduct_var> views = surroundings.WithBoth(place, holder);
    if (views.empty()) continue;
    KIVISpecAttrKey* const operands = relation->GetAttrKey(kOperands);
    const KIVISpecObject_var present = relation->GetSpecObject(operands, operand.index, IN_SESSION);
    const KIVIProduct_var former = present ? HolderOf(present) : nullptr;
    const auto showsFormer = [&](const auto& view) {
      return surroundings.Of(former).contains(view);
    };
    if (former && std::ranges::any_of(views, showsFormer)) continue;

    KIVIProduct_var part = successor;
    for (const KIVUnicodeString& name : operand.components) {
      if (part) part = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(part, name));
    }
    const KIVITechnoLinkableParameters_var names = part ? part->GetReferenceProduct() : nullptr;
    KIVBaseUnknown_var parameter = names;
    if (!names) continue;
    if (!operand.name.IsEmpty() &&
        FAILED(names->GetNamedObject(operand.name.ConvertToWChar(), IID_KIVICkeParm,
                                     &parameter.Out()))) {
      continue;
    }
    (void)relation->SetSpecObject(operands, parameter, operand.index);
    KIVISpecObject_var(relation)->SetUpToDate(0);
  }
}
