#include "product/update/KIVPrdUpdateServices.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVTransientModelServices.h"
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

/// The places in which an assembly is flexible. Each is stored, since it has components with
/// positions of their own.
std::vector<KIVISpecObject_var> ListSoftPlaces(const KIVBaseUnknown* assembly) {
  std::vector<KIVISpecObject_var> soft;
  PrdForEachStoredInstance(KIVISpecObject_var(assembly), [&](const KIVBaseUnknown_var& place) {
    if (IsSoft(place)) soft.emplace_back(place);
  });
  return soft;
}

/// Makes the instances of references go out of date with them.
class InstanceLinker {
 public:
  /// False when there is no reference.
  bool Link(const KIVISpecObject_var& reference) {
    if (!reference) return false;
    m_isUpToDate.reset();
    // A scene can make any place flexible, without storing anything.
    const bool asksAll = KIVTransientModelServices::AnyScene();
    const auto forEach = asksAll ? PrdForEachInstanceInUse : PrdForEachStoredInstance;
    forEach(reference, [&](const KIVISpecObject_var& component) {
      KIVBaseUnknown* const father = KIVSpecStructure::FatherOf(component);
      if (!father) return;
      const auto [known, isNew] = m_fathers.try_emplace(father);
      auto& [kind, softPlaces] = known->second;
      if (isNew) kind = KindOf(father);
      if (isNew && !asksAll) softPlaces = ListSoftPlaces(father);
      if (kind != Father::Rigid) Link(reference, component, kind);
      for (const KIVISpecObject_var& place : softPlaces) {
        const KIVISpecObject_var copy = KIVSpecCopies::GetCopy(place, component);
        if (copy && PrdIsInUse(copy)) Link(reference, copy, Father::Flexible);
      }
    });
    return true;
  }

 private:
  void Link(const KIVISpecObject_var& reference, const KIVAsmPartUpdtCalls_var& inputs,
            Father father) {
    if (!inputs || !inputs->NeedToFollowItsRef(father == Father::Flexible)) return;
    if (!m_isUpToDate) m_isUpToDate = reference->IsUpToDate();
    inputs->FollowItsRef(*m_isUpToDate);
  }

  /// Found once for each father, since all parts of a load can have the same ones.
  using Known = std::pair<Father, std::vector<KIVISpecObject_var>>;
  std::unordered_map<KIVBaseUnknown_var, Known, std::hash<KIVBaseUnknown_var>, std::equal_to<>,
                     KIVSlabAllocator<std::pair<const KIVBaseUnknown_var, Known>>>
      m_fathers;
  std::optional<bool> m_isUpToDate;  ///< The reference; found when the first instance needs it.
};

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
  InstanceLinker linker;
  for (const KIVISpecObject_var& reference : references) {
    if (linker.Link(reference)) result = S_OK;
  }
  return result;
}

HRESULT KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(KIVSysSimpleHashTable& references) {
  KIVListValKIVISpecObject_var list;
  for (void* reference : references) list.Append(static_cast<KIVBaseUnknown*>(reference));
  return ReinitUpdateLinksAfterLoad(list);
}
