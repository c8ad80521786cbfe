/*
 * Adds up the parts below products without walking through each occurrence. An instance is first
 * traced back to its model, the farthest feature that shows the same components; Below then counts
 * that model once and keeps the result in m_below. The tallies of the components are multiplied by
 * how often they occur and merged upwards, until Add puts them into the total. Parts reports this
 * total over all calls of Add.
 */
#include "product/bom/PrdPartCounter.h"

#include <algorithm>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "product/bom/PrdBomValues.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

bool IsStoredComponent(const KIVISpecObject_var& copy) {
  return PrdIsStored(copy) && copy->Answers<KIVIProduct>();
}

bool DiffersBelow(const KIVISpecObject_var& instance) {
  // Compares with S_OK instead of using SUCCEEDED, since an HRESULT such as S_FALSE also counts as
  // success.
  if (KIVSpecIsLocalValue(instance, kPrdKeys.ASMPRODUCT_Component) == S_OK) return true;
  const KIVListValKIVISpecObject_var copies = KIVSpecCopies::ListExisting(instance);
  return std::any_of(copies.begin(), copies.end(), IsStoredComponent);
}

/// The farthest of the features that the product is made from which shows the same components.
KIVISpecObject_var ModelOf(KIVISpecObject_var product) {
  // Climbs one reference at a time and stops at a feature that differs or has no reference. A
  // Pump.1 like its reference leads to Pump; a Pump.2 with a stored change below it stays itself
  // and gets its own tally.
  for (;;) {
    KIVISpecObject_var reference = product->GetReference();
    if (!reference || DiffersBelow(product)) return product;
    product = std::move(reference);
  }
}

}  // namespace

void PrdPartCounter::Add(const KIVIProduct_var& product) {
  const Tally& below = Below(ModelOf(product));
  if (!below.isRetrievable) return;
  // A product that has components but none that count adds nothing here, whereas Below counts such
  // a sub-assembly as one part of its parent.
  if (below.hasComponents) {
    m_total.Add(below, product, 1);
  } else {
    m_total.Add(product, 1);
  }
}

const PrdPartCounter::Tally& PrdPartCounter::Below(const KIVISpecObject_var& model) {
  // Entered before it is filled: in a damaged file that contains itself, the walk ends here.
  const auto [known, isNew] = m_below.try_emplace(model);
  // The reference stays valid while the recursion below adds entries: an unordered_map moves its
  // iterators on a rehash, but not its elements.
  Tally& entry = known->second;
  if (!isNew) return entry;

  const std::vector<KIVIProduct_var> components = PrdListChildren(model);
  // Takes in components that do not count. It is set before the recursion, so a model met again
  // inside itself already shows that it has components and is counted as one part.
  entry.hasComponents = !components.empty();
  entry.isRetrievable = AreModelDocumentsRetrievable(model, PrdDocumentOf(model));
  if (!entry.isRetrievable) return entry;

  struct Kind {
    KIVISpecObject_var model, first;
    long long count;
  };
  // Groups equal components in the order of their first appearance. A pump of bolt, seal and bolt
  // gives two kinds, with counts 2 and 1, and each needs one call of Below.
  std::vector<Kind> kinds;
  std::unordered_map<KIVISpecObject_var, std::size_t> placeOf;
  for (const KIVIProduct_var& component : components) {
    if (!PrdBomFlagOf(component).value_or(false)) continue;
    const auto [place, isFirst] = placeOf.try_emplace(ModelOf(component), kinds.size());
    if (isFirst) kinds.push_back({place->first, component, 0});
    ++kinds[place->second].count;
  }

  // Built apart from `entry`, which the recursion may read. It has to carry hasComponents along,
  // because the assignment at the end replaces the whole entry.
  Tally tally{.parts = {}, .placeOf = {}, .hasComponents = entry.hasComponents};
  for (const Kind& kind : kinds) {
    const Tally& below = Below(kind.model);
    if (!below.parts.empty()) {
      // With two pumps of two bolts and one seal each, this adds 2*2 = 4 bolts and 1*2 = 2 seals;
      // a further bolt beside the pumps brings the bolts to 5.
      tally.Add(below, kind.first, kind.count);
    } else if (below.hasComponents || below.isRetrievable) {
      tally.Add(kind.first, kind.count);  // a sub-assembly of which nothing counts is one part
    }
  }
  return entry = std::move(tally);
}

void PrdPartCounter::Tally::Add(const Tally& other, const KIVISpecObject_var& occurrence,
                                long long times) {
  // `other` must not be this tally, as adding can reallocate the vector that is being walked.
  for (const Part& part : other.parts) {
    if (const auto known = placeOf.find(part.reference); known != placeOf.end()) {
      parts[known->second].count += part.count * times;
    } else {
      // The recorded occurrence lies below the model; its counterpart lies below the occurrence
      // that is being added. Where none is found, the recorded one is kept.
      const KIVISpecObject_var seen = KIVSpecCopies::GetCounterpart(occurrence, part.first);
      Add(seen ? seen : part.first, part.count * times);
    }
  }
}

void PrdPartCounter::Tally::Add(const KIVISpecObject_var& part, long long times) {
  const KIVIProduct_var reference = KIVIProduct_var(part)->GetReferenceProduct();
  if (!reference) {
    // Parts without a reference cannot be compared, so each gets an entry of its own with count 1
    // and none goes into placeOf: three of them make three entries.
    parts.insert(parts.end(), times, {nullptr, part, 1});
    return;
  }
  const auto [place, isFirst] = placeOf.try_emplace(reference, parts.size());
  // Starts at 0, because the line below adds `times` for new and known parts alike.
  if (isFirst) parts.push_back({reference, part, 0});
  parts[place->second].count += times;
}
