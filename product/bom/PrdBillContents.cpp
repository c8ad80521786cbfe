#include "product/bom/PrdBillContents.h"

#include <algorithm>
#include <map>

#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "product/bom/PrdBomValues.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

bool DiffersBelow(const KIVISpecObject_var& instance) {
  return KIVSpecIsLocalValue(instance, kPrdKeys.ASMPRODUCT_Component) == S_OK ||
         !KIVSpecCopies::ListStored(instance, kPrdKeys.ASMPRODUCT_Component).IsEmpty();
}

/// Follows the features from which the product was made, as long as they show the same components.
/// Answers the last of them.
KIVISpecObject_var ModelOf(KIVISpecObject_var product) {
  for (;;) {
    KIVISpecObject_var reference = product->GetReference();
    if (!reference || DiffersBelow(product)) return product;
    product = std::move(reference);
  }
}

/// Whether two contents have equal rows, in whatever order.
bool SaysTheSame(const PrdBillContent& one, const PrdBillContent& other) {
  const auto counts = [](const PrdBillContent& content) {
    std::map<const PrdBillContent*, int> counts;
    for (const auto& [what, first, count] : content.rows) counts[what] = count;
    return counts;
  };
  return one.hasComponents == other.hasComponents && one.rows.size() == other.rows.size() &&
         counts(one) == counts(other);
}

/// Adds up the parts that are made from the same reference.
class Sum {
 public:
  /// Adds the parts of a component as often as the component occurs. A component without parts is
  /// itself added.
  void Add(const PrdBillContent& content, const KIVISpecObject_var& component, long long times) {
    if (content.parts.empty()) Add(content.reference, component, times);
    for (const auto& part : content.parts) {
      const auto known = m_placeOf.find(part.reference);
      Add(part.reference,
          known == m_placeOf.end() ? PrdBillContents::Shown(component, part.first) : nullptr,
          part.count * times);
    }
  }

  std::vector<PrdBillContent::Part> parts;

 private:
  void Add(const KIVIProduct_var& reference, const KIVISpecObject_var& first, long long times) {
    const auto [place, isFirst] = m_placeOf.try_emplace(reference, parts.size());
    if (isFirst) parts.push_back({reference, first, 0});
    parts[place->second].count += times;
  }

  std::unordered_map<KIVIProduct_var, std::size_t> m_placeOf;
};

}  // namespace

const PrdBillContent& PrdBillContents::Of(const KIVIProduct_var& product) {
  PrdBillTooDeep::Check();
  const KIVISpecObject_var model = ModelOf(product);
  if (const auto [known, isNew] = m_ofModel.try_emplace(model); !isNew) {
    // In a damaged file, an assembly can contain itself. The walk then ends here.
    return known->second ? *known->second : Shared({.reference = ReferenceOf(product)});
  }
  PrdBillContent content{.reference = ReferenceOf(product)};
  std::unordered_map<const PrdBillContent*, std::size_t> placeOf;
  for (const KIVIProduct_var& component : PrdListChildren(model)) {
    content.hasComponents = true;
    if (!PrdIsInBill(component)) continue;
    const PrdBillContent* const what = &Of(component);
    const auto [place, isFirst] = placeOf.try_emplace(what, content.rows.size());
    if (isFirst) content.rows.push_back({what, component, 0});
    ++content.rows[place->second].count;
  }
  Sum sum;
  for (const auto& [what, first, count] : content.rows) sum.Add(*what, first, count);
  content.parts = std::move(sum.parts);
  return *(m_ofModel[model] = &Shared(std::move(content)));
}

std::vector<PrdBillContent::Part> PrdBillContents::PartsOf(
    const KIVListValKIVBaseUnknown_var& products) {
  Sum sum;
  for (const KIVIProduct_var product : products) {
    const PrdBillContent& content = Of(product);
    if (!content.hasComponents || !content.rows.empty()) sum.Add(content, product, 1);
  }
  return std::move(sum.parts);
}

KIVISpecObject_var PrdBillContents::Shown(const KIVISpecObject_var& occurrence,
                                          const KIVISpecObject_var& component) {
  const KIVISpecObject_var shown = KIVSpecCopies::GetCounterpart(occurrence, component);
  return shown ? shown : component;
}

KIVIProduct_var PrdBillContents::ReferenceOf(const KIVIProduct_var& component) {
  if (const KIVIProduct_var reference = component->GetReferenceProduct()) return reference;
  const KIVUnicodeString file = KIVPrdReferencePath(component);
  return file.IsEmpty() ? component : m_firstWithout.try_emplace(file, component).first->second;
}

const PrdBillContent& PrdBillContents::Shared(PrdBillContent content) {
  const auto [begin, end] = m_ofReference.equal_range(content.reference);
  const auto known = std::find_if(
      begin, end, [&](const auto& other) { return SaysTheSame(other.second, content); });
  if (known != end) return known->second;
  const KIVIProduct_var reference = content.reference;
  return m_ofReference.emplace(reference, std::move(content))->second;
}
