/*
 * Brings instances in step with their references and manages the stamp that can put one out of
 * step. The calls for one instance end in KIVSpecSynchronize, while those for all instances of a
 * reference go to SynchronizeInstances or SynchronizeSome. The smart variants first turn their two
 * attribute lists into one list of keys with KeysOf. The stamp functions share the value under
 * SyncStampKey, which KIVSpecSetSyncTimeStamp writes or resets and KIVSpecGetSyncTimeStamp reads
 * first.
 */
#include "platform/feature/KIVSpecSynchronization.h"

#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

// 0 stands for a reference that is missing or not alive.
int ReferenceStampOf(const Feature& instance) {
  const Feature* const reference = instance.reference;
  return reference && reference->IsAlive() ? TimeStampOf(*reference) : 0;
}

}  // namespace

HRESULT KIVSpecSynchronize(KIVISpecObject* object, const KIVListValKIVISpecAttrKey_var& keys, int,
                           int resetLocal) {
  Feature* const instance = AsLiveFeature(object);
  if (!instance) return E_FAIL;
  Synchronize(*instance, KeySet(&keys));
  // A feature that is no instance keeps its own values, as it has no reference to show others
  // from; that counts as success.
  if (!resetLocal || !instance->IsInstance()) return S_OK;
  for (const KIVISpecAttrKey_var& key : keys) {
    // Skips an attribute that the instance lacks or that another feature holds for it, so that
    // only the instance's own values are deleted.
    if (HolderOf(*instance, AsKey(key)) != instance) continue;
    // Stops at the first failure without taking anything back: if the second of three keys fails,
    // the first stays reset and the third is untouched.
    if (const HRESULT result = Reset(*instance, *AsKey(key)); FAILED(result)) return result;
  }
  return S_OK;
}

HRESULT KIVSpecSynchronizeAllInstances(KIVISpecObject* object,
                                       const KIVListValKIVISpecAttrKey_var& keys, int) {
  Feature* const reference = AsLiveFeature(object);
  if (!reference) return E_FAIL;
  SynchronizeInstances(*reference, KeySet(&keys), Settling::Everything);
  return S_OK;
}

// Leaves resetLocal at 0, so the instance keeps its own value of the attribute.
HRESULT KIVSpecSynchronizeAttribute(KIVISpecObject* instance, KIVISpecAttrKey* key) {
  KIVListValKIVISpecAttrKey_var keys;
  keys.Append(key);
  return key ? KIVSpecSynchronize(instance, keys) : E_FAIL;
}

HRESULT KIVSpecSmartSynchro(KIVISpecObject* instance, const KIVListValKIVISpecAttribute_var* plain,
                            int, const KIVListValKIVISpecAttribute_var* smart, int, int) {
  return KIVSpecSynchronize(instance, KeysOf(plain, smart));
}

HRESULT KIVSpecSmartSynchroAllInstances(KIVISpecObject* object,
                                        const KIVListValKIVISpecAttribute_var* plain, int,
                                        const KIVListValKIVISpecAttribute_var* smart,
                                        KIVISpecObject*, KIVListValKIVISpecObject_var* instances,
                                        int, int) {
  Feature* const reference = AsLiveFeature(object);
  if (!reference) return E_FAIL;
  // KeySet is given the address of this list, so the list must stay alive until the call below
  // returns.
  const KIVListValKIVISpecAttrKey_var keys = KeysOf(plain, smart);
  SynchronizeSome(*reference, KeySet(&keys), instances);
  return S_OK;
}

HRESULT SynchronizeExtensionsOn(KIVISpecObject* instance, const char*, void*, int) {
  return AsLiveFeature(instance) ? S_OK : E_FAIL;
}

// Not 0 means out of step, the reverse of what the name suggests. A null or dead feature gives 0
// as well.
int KIVSpecIsObjectSynchronised(KIVISpecObject* object) {
  const Feature* const instance = AsLiveFeature(object);
  return instance && !IsInStep(*instance);
}

int KIVSpecGetSyncTimeStamp(KIVISpecObject* object) {
  const Feature* const instance = AsLiveFeature(object);
  if (!instance) return 0;
  // A stamp that was set takes precedence over the reference's. An instance that is out of step
  // for another reason has none and gives 0.
  if (const Slot* const set = OwnValue(*instance, SyncStampKey())) {
    return set->Plain<std::int32_t>().front();
  }
  return IsInStep(*instance) ? ReferenceStampOf(*instance) : 0;
}

void KIVSpecSetSyncTimeStamp(KIVISpecObject* object, int stamp) {
  Feature* const instance = AsFeature(object);
  if (!instance || !instance->IsWritable()) return;
  // Only a stamp older than the reference's is stored. With the reference at 100, a stamp of 40 is
  // written, while 100 or 120 deletes the stored one, and an instance in step then reports 100
  // again.
  if (KIVSpecIsLater(ReferenceStampOf(*instance), stamp)) {
    WritePlain<std::int32_t>(*instance, SyncStampKey(), {&stamp, 1});
  } else {
    (void)Reset(*instance, SyncStampKey());
  }
}

int KIVOsmLevelManager::IsVirtualInstanceOn() { return 0; }
