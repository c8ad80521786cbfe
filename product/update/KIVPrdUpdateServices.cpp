#include "product/update/KIVPrdUpdateServices.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVHashTable.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"

namespace {

bool IsSoft(const KIVIBlockMovable_var& product) { return product && product->IsSoft(); }

bool PrdHoldsRuleBase(const KIVISpecAttrAccess_var& reference) {
  KIVListValKIVISpecObject_var ruleBases;
  for (const KIVIParmPublisher_var set :
       TakeList(reference->ListValues(kPrdKeys.ASMPRODUCT_AttrForLiterals, "KIVICkeRelationSet"))) {
    if (set) set->GetDirectChildren("KIVIRuleBase", ruleBases);
  }
  return !ruleBases.IsEmpty();
}

/// Collects the instances that go out of date with their references: active, rigid instances whose
/// father is a reference or flexible. Each reference is visited once.
class LinkCollector {
 public:
  enum Purpose { kToLink, kToUnlink };

  static std::vector<KIVIProduct_var> Collect(const KIVIProduct_var& product, Purpose purpose) {
    LinkCollector collector(purpose);
    collector.RetrievePrdsToLink(product);
    return std::move(collector.m_instances);
  }

 private:
  explicit LinkCollector(Purpose purpose) : m_purpose(purpose) {}

  void RetrievePrdsToLink(const KIVIProduct_var& product) {
    // Rules must hear of changes also while nobody works in their product.
    if (m_purpose == kToUnlink && SUCCEEDED(product->IsReference()) && PrdHoldsRuleBase(product)) {
      return;
    }
    const KIVIPrdGhost_var reference = product->GetReferenceProduct();
    if (!reference) return;
    if (IsSoft(product)) PrdRetrieveSoftPrdsToLink(product);

    for (const KIVIProduct_var child : PrdAllComponentsOf(reference, "KIVIProduct")) {
      if (KIVIPrdGhost_var(child)->IsActive()) {
        IsSoft(child) ? PrdRetrieveSoftPrdsToLink(child) : m_instances.push_back(child);
      }
      const KIVIProduct_var below = child->GetReferenceProduct();
      if (below && m_entered.insert(below).second) RetrievePrdsToLink(below);
    }
  }

  void PrdRetrieveSoftPrdsToLink(const KIVIProduct_var& soft) {
    for (const KIVIProduct_var each : TakeList(soft->GetAllChildren("KIVIProduct"))) {
      if (!IsSoft(each) && IsSoft(each->GetFatherProduct())) m_instances.push_back(each);
    }
  }

  const Purpose m_purpose;
  std::vector<KIVIProduct_var> m_instances;
  std::unordered_set<KIVIProduct_var> m_entered;
};

/// A component of a rigid assembly goes out of date with the assembly, and needs no inputs of its
/// own.
enum class Father { Reference, Flexible, Rigid };

Father KindOf(const KIVIProduct_var& father) {
  if (!father) return Father::Rigid;
  if (IsSoft(father)) return Father::Flexible;
  return SUCCEEDED(father->IsReference()) ? Father::Reference : Father::Rigid;
}

/// Found once for each father, since all parts of a load can have the same ones.
using Fathers =
    std::unordered_map<KIVBaseUnknown_var, Father, std::hash<KIVBaseUnknown_var>, std::equal_to<>,
                       KIVSlabAllocator<std::pair<const KIVBaseUnknown_var, Father>>>;

/// Makes the instances of the reference go out of date with it. False when there is no reference.
bool PrdLinkAllInstances(const KIVISpecObject_var& reference, Fathers& fathers) {
  if (!reference) return false;
  std::optional<bool> isUpToDate;  // found when the first instance needs it
  PrdForEachInstanceInUse(reference, [&](const KIVBaseUnknown_var& instance) {
    KIVBaseUnknown* const father = KIVSpecStructure::FatherOf(instance);
    if (!father) return;
    const auto [known, isNew] = fathers.try_emplace(father);
    if (isNew) known->second = KindOf(father);
    if (known->second == Father::Rigid) return;
    const KIVAsmPartUpdtCalls_var inputs(instance);
    if (!inputs || !inputs->NeedToFollowItsRef(known->second == Father::Flexible)) return;
    if (!isUpToDate) isUpToDate = reference->IsUpToDate();
    inputs->FollowItsRef(*isUpToDate);
  });
  return true;
}

}  // namespace

HRESULT KIVPrdUpdateServices::InitUpdateLinks(const KIVIProduct_var& product) {
  if (!product) return E_POINTER;
  HRESULT result = E_UNEXPECTED;
  for (const KIVIProduct_var& instance : LinkCollector::Collect(product, LinkCollector::kToLink)) {
    const bool hasReference = instance->GetReferenceProduct() != nullptr;
    KIVAsmPartUpdtCalls_var(instance)->SetFollowingItsRef(hasReference);
    if (hasReference) result = S_OK;
  }
  return result;
}

HRESULT KIVPrdUpdateServices::RemoveUpdateLinks(const KIVIProduct_var& product) {
  if (!product) return E_POINTER;
  const KIVNoLoadScope noLoad;
  HRESULT result = E_UNEXPECTED;
  for (const KIVIProduct_var& instance :
       LinkCollector::Collect(product, LinkCollector::kToUnlink)) {
    if (!instance->GetReferenceProduct()) continue;
    if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(instance)) {
      inputs->SetFollowingItsRef(false);
    }
    result = S_OK;
  }
  return result;
}

HRESULT KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(KIVListValKIVISpecObject_var& references) {
  HRESULT result = E_FAIL;
  Fathers fathers;
  for (const KIVISpecObject_var& reference : references) {
    if (PrdLinkAllInstances(reference, fathers)) result = S_OK;
  }
  return result;
}

HRESULT KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(KIVSysSimpleHashTable& references) {
  KIVListValKIVISpecObject_var list;
  for (void* reference : references) list.Append(static_cast<KIVBaseUnknown*>(reference));
  return ReinitUpdateLinksAfterLoad(list);
}
