/*
 * Switches a feature to another reference in two ways and settles what that leaves open. Plug
 * first freezes the attributes that own elements, so the instance keeps showing what it had, and a
 * later synchronization thaws them. Rebase freezes nothing: it carries copies over to matching
 * elements of the new reference at once. The synchronizing functions lead to Settle, which
 * restores removed copies and thaws between two hooks of the instance. SynchronizeInstances finds
 * its candidates in the `unsettled` list of World. A thaw that meets an unloaded reference is put
 * off until ThawIfLoadedFrozen.
 */
#include "platform/feature/store/Plugging.h"

#include <unordered_set>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecSynchronize.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Kept.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/feature/store/Values.h"

namespace kiv_feature {
namespace {

// Rules out cycles: the new reference may neither derive from the instance nor lie below it. A
// copy is refused too, so Rebase turns copies into own elements before it recurses into them.
bool MayPlug(const Feature& instance, const Feature& reference) {
  return instance.IsWritable() && !instance.isCopy && reference.IsAlive() &&
         !IsOrDerivesFrom(reference, &instance) && !IsOrLiesBelow(reference, &instance);
}

/// The copies that the instance shows in the attribute become its own elements, and it inherits no
/// more until Thaw.
void Freeze(Feature& instance, const Key& key) {
  const std::uint8_t state = instance.StateOf(key);
  if (state & (Slot::kFrozen | Slot::kUnset)) return;
  const FeatureList shown = ShownElements(instance, key, IN_SESSION);
  int index = 0;
  // `index` counts copies alone: for a copy, an own element and another copy, PutIn gets 0 and
  // then 1.
  for (const Held& element : HeldList(shown.begin(), shown.end())) {
    if (element->isCopy) PutIn(*element, instance, key, index++);
  }
  WriteState(instance, key, state | Slot::kFrozen);
}

// Collects the keys first, so that Thaw can write slot states without changing what it walks
// through.
std::vector<const Key*> FrozenKeys(const Feature& instance, const KeySet& keys) {
  std::vector<const Key*> frozen;
  for (const Slot& slot : instance.Slots()) {
    if ((slot.state & Slot::kFrozen) && keys.Has(*slot.key)) frozen.push_back(slot.key);
  }
  return frozen;
}

HeldList RemovedCopies(const Feature& instance, const KeySet& keys) {
  HeldList removed;
  if (!instance.rare) return removed;
  for (Feature* copy : instance.rare->removedCopies) {
    if (keys.Has(*copy->role) && LifeAllowed(*copy) == Life::Alive) removed.emplace_back(copy);
  }
  return removed;
}

void Thaw(Feature& instance, const KeySet& keys);

void Thaw(Feature& instance, const Key& key) {
  WriteState(instance, key, instance.StateOf(key) & ~Slot::kFrozen);
  const HeldList elements = OwnElementsOf(instance, key);
  // One element per reference becomes a copy. If two own elements have the same reference, the
  // first is adopted and the second stays an own element, or is removed when it is a left-over.
  std::unordered_set<const Feature*> taken;
  const auto adopt = [&](Feature& element) {
    if (!CouldBeCopyIn(instance, key, element) || !taken.insert(element.reference).second) return;
    AdoptAsCopy(instance, key, element);
    if (element.IsAlive()) Thaw(element, KeySet());
  };
  for (const Held& element : elements) {
    if (element->IsAlive()) adopt(*element);
  }
  // Left-overs get their turn after the first pass, so they cannot take a reference that an
  // element adopted there already has. One that finds no match even by name is removed.
  for (const Held& element : elements) {
    if (!element->IsAlive() || !element->isLeftOver) continue;
    PlugByName(instance, key, *element);
    adopt(*element);
    if (element->isLeftOver) Remove(*element);
  }
}

void Thaw(Feature& instance, const KeySet& keys) {
  const std::vector<const Key*> frozen = FrozenKeys(instance, keys);
  if (frozen.empty()) return;
  // The elements to match with are not loaded yet. Thawing now would find no match for them, so
  // the attributes stay frozen and a mark is set.
  if (instance.reference && instance.reference->IsStandIn() && ChainBreaksOff(instance)) {
    instance.MakeRare().thawsWhenBound = true;
    return;
  }
  for (const Key* key : frozen) {
    if (instance.IsAlive()) Thaw(instance, *key);
  }
  // Copies in other documents may look for elements that the instance shows only now.
  Reattach(instance);
}

void Settle(Feature& instance, const KeySet& keys, Settling settling) {
  const bool isWhole = settling == Settling::Everything;
  const HeldList removed = isWhole ? RemovedCopies(instance, keys) : HeldList();
  const bool hasStamp = isWhole && OwnValue(instance, SyncStampKey());
  // Returns before the hooks are asked for, so an instance with nothing to settle is not told of a
  // synchronization.
  if (removed.empty() && !hasStamp && FrozenKeys(instance, keys).empty()) return;

  const Held keep(&instance);
  const KIVISpecSynchronize_var hooks(&instance);
  // The hook can refuse, or end the life of the instance. Nothing has been changed up to here, so
  // leaving is possible without undoing anything.
  if ((hooks && FAILED(hooks->OnBeforeSynchronize())) || !instance.IsAlive()) return;
  if (hasStamp) (void)Reset(instance, SyncStampKey());
  for (const Held& copy : removed) {
    // Checked again, because the hook or an earlier round may have changed this copy since the
    // list was made.
    if (copy->isCopy && copy->isRemoved) SetRemoved(*copy, false);
  }
  Thaw(instance, keys);
  if (hooks) (void)hooks->OnAfterSynchronize();
}

bool IsUnsettled(const Feature& feature) {
  return (feature.rare && !feature.rare->removedCopies.empty()) ||
         !FrozenKeys(feature, KeySet()).empty();
}

}  // namespace

bool KeySet::Has(const Key& key) const {
  if (m_isAll) return true;
  // Keys are compared by address. `m_keys` is not null here, since the constructor sets `m_isAll`
  // for a null list.
  return std::ranges::any_of(*m_keys, [&](const auto& each) { return AsKey(each) == &key; });
}

KIVListValKIVISpecAttrKey_var KeysOf(const KIVListValKIVISpecAttribute_var* attributes,
                                     const KIVListValKIVISpecAttribute_var* more) {
  KIVListValKIVISpecAttrKey_var keys;
  for (const auto* list : {attributes, more}) {
    if (!list) continue;
    for (const KIVISpecAttribute_var& attribute : *list) {
      if (attribute) keys.Append(attribute->GetKey());
    }
  }
  return keys;
}

HRESULT Plug(Feature& instance, Feature& reference) {
  // Plugging a feature into itself counts as success without effect; MayPlug would refuse it.
  if (&instance == &reference || instance.reference == &reference) return S_OK;
  if (!MayPlug(instance, reference)) return E_FAIL;
  {
    const KIVNoLoadScope oldReferenceStaysAway;
    // Must run before WriteReference: the elements to keep are those shown through the old
    // reference.
    for (const Key* key : AttributesOf(instance)) {
      if (key->Owns() && !key->isShared) Freeze(instance, *key);
    }
  }
  WriteReference(instance, &reference);
  Feature* const father = instance.father;
  // Under its new reference the instance may be just what its father would inherit here. It then
  // becomes that copy, unless the father's attribute is frozen or unset.
  if (father && !(father->StateOf(*instance.role) & (Slot::kFrozen | Slot::kUnset)) &&
      CouldBeCopyIn(*father, *instance.role, instance)) {
    AdoptAsCopy(*father, *instance.role, instance);
  }
  return S_OK;
}

HRESULT Rebase(Feature& instance, Feature& reference,
               const std::function<Feature*(Feature& element)>& replace) {
  if (instance.reference == &reference) return S_OK;
  if (!MayPlug(instance, reference)) return E_FAIL;

  // Copies of the same origin find their new element by themselves.
  std::vector<std::pair<Held, Held>> moving;
  for (const Held& copy : CopiesBelow(instance)) {
    // A copy that has nothing stored is needed, too, when copies below instances of its father are
    // made from it: these may have something stored
    // (Clipboard.NewReferencesHaveAllThatWasSaidOfComponentsDeepBelow).
    const bool isNeeded = copy->isStored || HasInstances(*copy);
    if (!replace || !isNeeded || !copy->IsAlive() || !copy->reference) continue;
    Feature* const element = replace(*copy->reference);
    if (element && element->father == &reference && element->role == copy->role) {
      moving.emplace_back(copy, element);
    }
  }
  // The copies become own elements before the reference changes, and copies again once they are
  // rebased. Say `replace` maps element x of the old reference to y of the new one: the copy of x
  // is put in as an own element, rebased to y, then adopted as the copy of y.
  for (const auto& [copy, element] : moving) PutIn(*copy, instance, *copy->role, 0);
  WriteReference(instance, &reference);
  for (const auto& [copy, element] : moving) {
    // Deeper down the caller's choice still comes first; without one, the element of the same
    // origin below the new element is taken.
    const auto replaceBelow = [&, &owner = *element](Feature& inner) {
      Feature* const replaced = replace(inner);
      return replaced ? replaced : ElementByOrigin(owner, inner.Origin());
    };
    if (SUCCEEDED(Rebase(*copy, *element, replaceBelow))) {
      AdoptAsCopy(instance, *copy->role, *copy);
    } else {
      Remove(*copy);
    }
  }
  return S_OK;
}

// Tests the same three things as Settle does with Everything and all keys, so true means that
// Synchronize has nothing to do.
bool IsInStep(const Feature& instance) {
  return !OwnValue(instance, SyncStampKey()) && FrozenKeys(instance, KeySet()).empty() &&
         RemovedCopies(instance, KeySet()).empty();
}

void Synchronize(Feature& instance, const KeySet& keys) {
  if (instance.IsWritable()) Settle(instance, keys, Settling::Everything);
}

void SynchronizeInstances(Feature& reference, const KeySet& keys, Settling settling) {
  auto& unsettled = World::Get().unsettled;
  if (unsettled.empty()) return;
  std::erase_if(unsettled, [](const auto& entry) { return !IsUnsettled(*entry.second); });
  // Settling changes features and runs hooks, so the loops below walk through a held copy of the
  // list and check again that each feature is alive.
  HeldList waiting;
  for (const auto& [serial, feature] : unsettled) waiting.emplace_back(feature);

  const auto isInstance = [&](const Feature& feature) {
    return &feature != &reference && IsOrDerivesFrom(feature, &reference);
  };
  const auto liesInAnInstance = [&](const Feature& feature) {
    for (const Feature* level = &feature; level->father; level = level->father) {
      if (isInstance(*level->father) && keys.Has(*level->role)) return true;
    }
    return false;
  };
  for (const Held& feature : waiting) {
    if (feature->IsAlive() && isInstance(*feature)) Settle(*feature, keys, settling);
  }
  for (const Held& feature : waiting) {
    if (feature->IsAlive() && liesInAnInstance(*feature)) {
      // The keys have been tested at the instance above, so the element thaws in all its
      // attributes. Its own removed copies stay removed.
      Settle(*feature, KeySet(), Settling::FrozenOnly);
    }
  }
}

void SynchronizeSome(Feature& reference, const KeySet& keys,
                     const KIVListValKIVISpecObject_var* instances) {
  if (!instances) return SynchronizeInstances(reference, keys, Settling::Everything);
  for (const KIVISpecObject_var& object : *instances) {
    if (Feature* const instance = AsFeature(object)) Synchronize(*instance, keys);
  }
}

void RestoreRemovedCopies(Feature& instance, const Key& key) {
  // Brings the copies back without hooks and without thawing.
  for (const Held& copy : RemovedCopies(instance, KeySet())) {
    if (copy->role == &key) SetRemoved(*copy, false);
  }
}

void ThawIfLoadedFrozen(Feature& instance) {
  if (!instance.rare || !instance.IsAlive()) return;
  // The mark is cleared before the thaw, which may set it again if the chain still breaks off. It
  // does not record keys, so all frozen attributes are thawed.
  if (std::exchange(instance.rare->thawsWhenBound, false)) Thaw(instance, KeySet());
}

}  // namespace kiv_feature
