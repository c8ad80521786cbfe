/*
 * Pairs elements held in kept attributes with their namesakes in the reference of the holder.
 * PlugByName rebases on what NamesakeInReference finds, while AwaitsNamesake and ReleaseCopiesOf
 * act only where the holder's chain of references breaks off.
 */
#include "platform/feature/store/Kept.h"

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Reattaching.h"

namespace kiv_feature {

Feature* NamesakeInReference(const Feature& father, const Key& key, const Feature& element) {
  Feature* const source = key.isKept ? father.reference : nullptr;
  if (!source || !StoreOf(*source)) return nullptr;
  if (source->IsAlive()) return ShownByName(*source, key, element.Name());
  if (source->life < Life::Absent) return nullptr;
  Feature* namesake = nullptr;
  // The walk goes on after a match, so the test of `namesake` makes the first child win.
  ForEachChild(*source, [&](Feature& each) {
    if (!namesake && each.role == &key && each.Name() == element.Name()) namesake = &each;
  });
  return namesake;
}

bool AwaitsNamesake(const Feature& holder, const Key& key, const Feature& element) {
  // Holds only while the element has no father; one already based on a namesake no longer refers
  // to its type's feature.
  return key.isKept && !(holder.StateOf(key) & (Slot::kUnset | Slot::kFrozen)) && !element.father &&
         element.reference == element.type->feature && ChainBreaksOff(holder);
}

void ReleaseCopiesOf(const Feature& element, Feature& holder, const Key& key) {
  if (!key.isKept || !ChainBreaksOff(holder)) return;
  ForEachCopyOf(element, Detach);
  Reattach(holder);
}

void TakeTypeOfReference(Feature& feature) {
  const Feature* const reference = feature.reference;
  if (!feature.role || !feature.role->isKept || !reference || reference->IsStandIn()) return;
  if (reference->type == feature.type || reference->IsBroken()) return;
  Retype(feature, *reference->type);
  // Retype must come first, since each instance compares its type with this feature's; equal types
  // end the descent.
  for (const Held& instance : InstancesOf(feature)) TakeTypeOfReference(*instance);
}

void PlugByName(Feature& instance, const Key& key, Feature& leftOver) {
  if (!instance.reference || !instance.reference->IsWritable()) return;
  if (Feature* const namesake = NamesakeInReference(instance, key, leftOver)) {
    // Fails, and changes nothing, if that would close a ring of references.
    (void)Rebase(leftOver, *namesake, nullptr);
  }
}

}  // namespace kiv_feature
