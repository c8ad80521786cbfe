#pragma once

// Giving an instance another reference, and bringing what the instance shows in step with that.

#include <functional>

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// The attributes that a synchronization is asked for; by default all.
class KeySet {
 public:
  KeySet() = default;
  explicit KeySet(const KIVListValKIVISpecAttrKey_var* keys) : m_isAll(!keys), m_keys(keys) {}

  bool Has(const Key& key) const;

 private:
  bool m_isAll = true;
  const KIVListValKIVISpecAttrKey_var* m_keys = nullptr;
};

/// The keys of attributes; null lists give none.
KIVListValKIVISpecAttrKey_var KeysOf(const KIVListValKIVISpecAttribute_var* attributes,
                                     const KIVListValKIVISpecAttribute_var* more = nullptr);

HRESULT Plug(Feature& instance, Feature& reference);
HRESULT Rebase(Feature& instance, Feature& reference,
               const std::function<Feature*(Feature& element)>& replace);

bool IsInStep(const Feature& instance);
void Synchronize(Feature& instance, const KeySet& keys);
enum class Settling { FrozenOnly, Everything };
/// Synchronizes the instances of the reference at all levels, and the elements that they own in
/// these attributes.
void SynchronizeInstances(Feature& reference, const KeySet& keys, Settling settling);
/// Synchronizes the instances given or, with null, all.
void SynchronizeSome(Feature& reference, const KeySet& keys,
                     const KIVListValKIVISpecObject_var* instances);
void RestoreRemovedCopies(Feature& instance, const Key& key);
/// Call this when the reference of the instance was loaded. If the synchronization of frozen
/// attributes (Slot::kFrozen) had to wait for the reference, it is done now.
void ThawIfLoadedFrozen(Feature& instance);

}  // namespace kiv_feature
