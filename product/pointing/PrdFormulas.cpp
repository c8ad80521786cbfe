#include "product/pointing/PrdFormulas.h"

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
  const KIVIProduct_var product = PrdProductAbove(feature);
  return product ? product->GetReferenceProduct() : PrdGiveDocRootProduct(PrdDocumentOf(feature));
}

bool Shows(const KIVIProduct_var& assembly, const KIVIProduct_var& part) {
  bool isShown = part == assembly;
  PrdForEachInstance(part, [&](const KIVIProduct_var instance) {
    isShown = isShown || instance->FindInstance(assembly);
  });
  return isShown;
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
  for (const KIVISpecObject_var& owned : KIVSpecCopies::ListPresent(holder)) {
    if (owned->Answers<KIVIProduct>()) continue;
    KIVListValKIVISpecObject_var features = KIVSpecCopies::ListPresentTree(owned);
    features.Append(owned);
    for (const KIVISpecObject_var& parameter : features) {
      if (!parameter->Answers<KIVICkeParm>()) continue;
      const auto relations =
          TakeList(KIVISpecAttrAccess_var(parameter)->ListPointingObjects("KIVICkeRelation"));
      KIVWChar* name = nullptr;
      if (relations.IsEmpty() || FAILED(KIVITechnoLinkableParameters_var(holder)->GetName(
                                     parameter.GetComponent(), &name))) {
        continue;
      }
      const KIVUnicodeString text = KIVWideText(name).get();
      for (const KIVISpecAttrAccess_var relation : relations) {
        KIVISpecAttrKey* const operands = relation->GetAttrKey(kOperands);
        for (int i = 1; i <= relation->GetListSize(operands); ++i) {
          if (relation->GetSpecObject(operands, i, IN_SESSION) == parameter) {
            m_operands.push_back({PrdLasting<KIVISpecObject>(relation), i, components, text});
          }
        }
      }
    }
  }
}

void PrdFormulasOver::MoveTo(const KIVIProduct_var& successor) const {
  for (const Operand& operand : m_operands) {
    const KIVISpecAttrAccess_var relation = operand.relation.Present();
    const KIVIProduct_var assembly = relation ? HolderOf(relation) : nullptr;
    if (!assembly || !successor->FindInstance(assembly)) continue;
    KIVISpecAttrKey* const operands = relation->GetAttrKey(kOperands);
    const KIVISpecObject_var present = relation->GetSpecObject(operands, operand.index, IN_SESSION);
    if (present && Shows(assembly, HolderOf(present))) continue;

    KIVIProduct_var part = successor;
    for (const KIVUnicodeString& name : operand.components) {
      if (part) part = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(part, name));
    }
    const KIVITechnoLinkableParameters_var names = part ? part->GetReferenceProduct() : nullptr;
    KIVBaseUnknown_var parameter;
    if (!names || FAILED(names->GetNamedObject(operand.name.ConvertToWChar(), IID_KIVICkeParm,
                                               &parameter.Out()))) {
      continue;
    }
    (void)relation->SetSpecObject(operands, parameter, operand.index);
    KIVISpecObject_var(relation)->SetUpToDate(0);
  }
}
