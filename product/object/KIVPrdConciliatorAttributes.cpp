// Which of the features that an instance holds outlive the change of its reference. Only copies
// that exist are looked at: one that was never asked for has no value of its own and no user, and
// is made from the new reference when its time comes. So a large assembly that nobody has opened
// is replaced without being expanded.

#include <unordered_map>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVUuid.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/object/KIVPrdConciliator.h"

namespace {

/// The attributes through which the feature owns others.
std::vector<KIVISpecAttrKey*> ListFeatureKeys(const KIVISpecAttrAccess_var& feature) {
  std::vector<KIVISpecAttrKey*> keys;
  for (const KIVISpecAttrKey_var& key : TakeList(feature->ListAttrKeys())) {
    const int kind = key->GetType() == tk_list ? key->GetListType() : key->GetType();
    if (kind == tk_specobject) keys.push_back(key);
  }
  return keys;
}

KIVISpecObject_var GetListElement(const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* key,
                                  int position) {
  return position <= feature->GetListSize(key) ? feature->GetSpecObject(key, position) : nullptr;
}

/// Visits the copies that exist directly below the instance, each with the attribute that lists it
/// and its position in that list.
template <class Visit>
void ForEachCopy(const KIVISpecObject_var& instance, Visit visit) {
  const KIVListValKIVISpecObject_var copies = KIVSpecCopies::ListExisting(instance);
  if (copies.IsEmpty()) return;
  const KIVISpecAttrAccess_var attributes(instance);
  for (KIVISpecAttrKey* const key : ListFeatureKeys(attributes)) {
    for (const KIVISpecObject_var& copy : copies) {
      if (const int position = attributes->GetPosition(key, copy)) visit(copy, key, position);
    }
  }
}

/// Whether the feature is active. Only a component can be inactive.
bool IsActive(const KIVISpecAttrAccess_var& feature) {
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_ComponentActivationState;
  return !feature->HasValue(key) || feature->GetBoolean(key);
}

KIVUuid UuidOf(const KIVIUuid_var& feature) {
  KIVUuid uuid = KIVUuid::Nil();
  if (feature) (void)feature->GetUuid(uuid);
  return uuid;
}

/// The features that a new reference owns, by identifier. Each attribute is read at its first use.
class Successors {
 public:
  explicit Successors(KIVISpecAttrAccess_var reference) : m_reference(std::move(reference)) {}

  KIVISpecObject_var Of(KIVISpecAttrKey* key, const KIVISpecObject_var& element) {
    const auto [entry, isNew] = m_byKey.try_emplace(key);
    auto& byUuid = entry->second;
    if (isNew) {
      for (const KIVBaseUnknown_var& each : TakeList(m_reference->ListValues(key))) {
        if (const KIVUuid uuid = UuidOf(each); !uuid.IsNil()) byUuid.try_emplace(uuid, each);
      }
    }
    const auto found = byUuid.find(UuidOf(element));
    const bool matches = found != byUuid.end() && IsActive(found->second) == IsActive(element);
    return matches ? found->second : nullptr;
  }

 private:
  const KIVISpecAttrAccess_var m_reference;
  std::unordered_map<KIVISpecAttrKey*, std::unordered_map<KIVUuid, KIVISpecObject_var>> m_byKey;
};

/// Call it when an instance has got another reference. Deletes the instance's copies of old
/// features that have no successor, and makes the instance show the features of the new reference.
void SmartSynchronize(const KIVISpecObject_var& instance) {
  (void)instance->Synchronize(nullptr);
  (void)instance->SynchronizeAllInstances(nullptr);
}

/// A connector that was made on an instance stays when its reference changes: connections use it.
bool HoldsConnectors(KIVISpecAttrKey* key) { return kPrdKeys.ASMPRODUCT_Connectors == key; }

}  // namespace

void KIVPrdConciliator::ConciliateAttributes(const Move& move) {
  std::vector<Move> below;
  Successors successors(move.to);
  ForEachCopy(move.instance, [&](const KIVISpecObject_var& copy, KIVISpecAttrKey* key, int) {
    const KIVISpecObject_var element = copy->GetReference();
    if (auto successor = successors.Of(key, element)) below.push_back({copy, element, successor});
  });

  PlugToReference(move);
  for (const Move& pair : below) ConciliatePair(pair);
  RemoveExtensions(move);
  SmartSynchronize(move.instance);
  if (!move.instance->Answers<KIVIProduct>()) return;
  PrdFindUpdateInputsAgain(move.instance);
  RetargetInstanceConnectors(move);
}

void KIVPrdConciliator::ConciliatePair(const Move& move) {
  const bool wasActive = IsActive(move.instance);
  WarnPointingObjects(move.instance);
  ConciliateAttributes(move);

  // Components that the new reference brings to an inactive component become inactive too.
  const bool isActive = IsActive(move.instance);
  if (const KIVIPrdGhost_var ghost{move.instance}; ghost && !(wasActive && isActive)) {
    (void)KIVPrdGhostServices::ChangeComponentActivation(ghost, !isActive, /*withDependents=*/1);
  }
  KIVIRedrawEvent_var(move.instance)->Refresh();
}

void KIVPrdConciliator::RebuildAttributes(const Move& move) {
  KIVISpecAttrKey* const bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  const Move bag{GetListElement(move.instance, bags, 1), GetListElement(move.from, bags, 1),
                 GetListElement(move.to, bags, 1)};

  PlugToReference(move);
  if (bag.instance && bag.to) {
    (void)KIVSpecReset(bag.instance, kPrdKeys.PRDBAGREP_DftRep);
    RebuildAttributes(bag);
  }
  RemoveExtensions(move);
  SmartSynchronize(move.instance);
  for (KIVISpecAttrKey* const key : ListFeatureKeys(move.instance)) {
    if (key != bags && !HoldsConnectors(key)) (void)KIVSpecReset(move.instance, key);
  }
  if (!move.instance->Answers<KIVIProduct>()) return;
  PrdFindUpdateInputsAgain(move.instance);
  ReleaseOldConnectors(move);
}

void KIVPrdConciliator::ConciliateByPosition(const Move& move) {
  std::vector<Move> below;
  ForEachCopy(move.instance, [&](const KIVISpecObject_var& copy, KIVISpecAttrKey* key, int rank) {
    if (auto successor = GetListElement(move.to, key, rank)) below.push_back({copy, {}, successor});
  });

  RemoveExtensions(move);
  PlugToReference(move);
  for (const Move& pair : below) ConciliateByPosition(pair);
  SmartSynchronize(move.instance);

  const KIVISpecAttrAccess_var instance(move.instance), reference(move.to);
  for (KIVISpecAttrKey* const key : ListFeatureKeys(instance)) {
    if (HoldsConnectors(key)) continue;
    for (int i = instance->GetListSize(key), last = reference->GetListSize(key); i > last; --i) {
      (void)instance->RemoveElement(key, i);
    }
  }
  if (!move.instance->Answers<KIVIProduct>()) return;
  PrdFindUpdateInputsAgain(move.instance);
  RetargetConnectorsByPosition(move);
}
