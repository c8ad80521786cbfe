#include "platform/feature/KIVSpecBinding.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrCountExternal.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"

using namespace kiv_feature;

namespace {

/// The feature in the chain of references whose own reference is not loaded, and known only by a
/// link. Null when there is none.
const Feature* UnboundEnd(Feature& feature) {
  const Feature& end = EndOfChain(feature, IN_SESSION);
  const bool isUnbound = end.reference && end.reference->IsStandIn();
  return isUnbound && StandInOf(*end.reference).link.document ? &end : nullptr;
}

KIVIDocId_var DocumentIdOf(Store& holder, const Feature& target) {
  if (target.IsStartUp()) return KIVCreateDocIdFromNameB(StartUpLink(*target.type));
  if (const Store* const store = StoreOf(target)) return store->owner.GetDocument()->GetDocId();
  KIVPointedDocument* const entry = StandInOf(target).link.document;
  return entry ? holder.host->GetId(entry) : nullptr;
}

}  // namespace

void SetBindParameter_rec(KIVISpecObject* object) {
  // Wraps the feature in a list, so both overloads share one walk; null does nothing.
  if (object) SetBindParameter_rec(KIVListValKIVBaseUnknown_var{object});
}

void SetBindParameter_rec(const KIVListValKIVBaseUnknown_var& objects) {
  KIVSlabVector<Feature*> reached;
  const auto reach = [&](Feature& feature) {
    // A feature that is not writable also ends the walk there: its reference and children are not
    // reached through it. The mark keeps shared references from being listed twice and circular
    // paths from running on.
    if (!feature.IsWritable() || feature.isReached) return;
    reached.push_back(&feature);
    feature.isReached = true;
  };
  for (const KIVBaseUnknown_var& object : objects) {
    if (Feature* const feature = AsFeature(object)) reach(*feature);
  }
  // Uses an index because reach appends to the list during the loop. For two components A and B
  // with a common reference R, the list grows from A, B to A, B, R, and R is then visited once.
  for (std::size_t i = 0; i < reached.size(); ++i) {
    if (reached[i]->reference) reach(*reached[i]->reference);
    ForEachChild(*reached[i], reach);
  }
  for (Feature* const feature : reached) {
    // The marks are stored in the features themselves and have to be cleared, or the next call
    // would skip these features.
    feature->isReached = false;
    SetFlavor(*feature, LINK_PRIORITY);
  }
}

void RestoreBindParameters() {
  // The list is taken out of the World before the walk, which leaves an empty one behind for
  // flavors set later.
  std::exchange(World::Get().flavored, {}).ForEach([](Feature& feature) {
    feature.flavorCode = DEFAULT_PRIORITY;
  });
}

KIVBindFlavorScope::KIVBindFlavorScope(KIVISpecObject* feature, int flavor) : m_feature(feature) {
  if (!m_feature) return;
  // The former flavor must be read before the new one is set. Nested scopes on one feature then
  // unwind correctly, each to the flavor it found.
  m_before = m_feature->GetBindParameter();
  (void)m_feature->SetBindParameter(flavor);
}

KIVBindFlavorScope::~KIVBindFlavorScope() {
  if (m_feature) (void)m_feature.Get()->SetBindParameter(m_before);
}

HRESULT KIVSpecUpdateStartUpFromReference(KIVISpecObject* object, KIVSpecAfterUpdateStartUp* hook) {
  Feature* const instance = AsLiveFeature(object);
  if (!instance) return E_FAIL;
  const Feature& end = EndOfChain(*instance, LINK_PRIORITY);
  // A reference left at the end means that the chain is still incomplete, and a copy is not
  // accepted as its end. The instance is checked again because following the chain may have ended
  // its life.
  if (end.reference || end.isCopy || !instance->IsAlive()) return E_FAIL;
  // The hook's result is ignored; the answer stays S_OK even if it fails.
  if (hook) (void)hook->AfterUpdate(instance);
  return S_OK;
}

KIVListValKIVISpecObject_var KIVSpecListPointingAtWhole(KIVDocument* document,
                                                        KIVISpecAttrKey* through) {
  KIVListValKIVISpecObject_var pointing;
  for (KIVDocument* const user : document->IsPointedBy()) {
    const Store* const holder = StoreOf(user);
    const Feature* const whole =
        holder ? StandInForWhole(*holder, holder->host->GetEntry(document)) : nullptr;
    if (!whole) continue;
    for (const Pointer* pointer : PointersAt(*whole)) {
      const bool counts = pointer->isInUse && pointer->holder->IsAlive();
      // Appends once per matching pointer, so a feature with several of them appears several
      // times.
      if (counts && pointer->key == AsKey(through)) pointing.Append(pointer->holder);
    }
  }
  return pointing;
}

int KIVPrdNewVisuMode() {
  struct Cache {
    KIVFrequentSetting mode{"KIVCacheSetting", "ActivationMode", 0};
  };
  return KIVSessionState<Cache>().mode.Read() != 0;
}

int IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject* object, void*) {
  Feature* const feature = AsLiveFeature(object);
  const Feature* const end = feature ? UnboundEnd(*feature) : nullptr;
  if (!end || !KIVPrdNewVisuMode()) return 0;
  // The link lies in the store where the chain breaks, which may be another one than that of the
  // given feature, so that store's host has to resolve it.
  KIVFeatureHost& host = *StoreOf(*end)->host;
  KIVPointedDocument* const entry = StandInOf(*end->reference).link.document;
  // Three conditions must hold: the document is a part, it is not to be had within the session,
  // and the host could follow the link. A broken link thus gives 0.
  return host.GetId(entry)->GetType() == "KIVPart" && !host.Follow(entry, IN_SESSION) &&
         host.CanFollow(entry);
}

HRESULT KIVSpecLinkServices::GetReferenceDocId(KIVISpecObject* object, KIVIDocId*& id) {
  // Set first, so that the caller finds null after every failure.
  id = nullptr;
  const Feature* const feature = AsLiveFeature(object);
  // The container is needed as well, since the store is dereferenced below.
  if (!feature || !feature->container || !feature->reference) return E_FAIL;
  id = DocumentIdOf(*StoreOf(*feature), *feature->reference).Detach();
  return id ? S_OK : E_FAIL;
}

HRESULT KIVSpecLinkServices::GetSameObjectInDocument(KIVISpecObject* object, KIVDocument* document,
                                                     int, KIVISpecObject*& found) {
  const KIVFeatureStore* const store = KIVFeatureStore::Of(document);
  // Takes the address of the feature in its own store and looks for the same address in the store
  // of the other document.
  KIVBaseUnknown* const same =
      store ? store->Find(KIVFeatureStore::AddressOf(object), DEFAULT_PRIORITY) : nullptr;
  found = KIVISpecObject_var(same).Detach();
  return found ? S_OK : E_FAIL;
}

bool KIVSpecLeadsNowhere(KIVBaseUnknown* object, KIVISpecAttrKey* attribute, int position) {
  const Key* const key = AsKey(attribute);
  Feature* const given = AsLiveFeature(object);
  Feature* const holder = given ? HolderOf(*given, key) : nullptr;
  if (!holder || !key->Points()) return false;
  const Target target = TargetAt(*holder, *key, key->isList ? position - 1 : 0, IN_SESSION);
  // A target without a store gives false: there is no pointer to judge, which differs from one
  // whose target is gone.
  return target.store && (IsDead(target.feature) || IsLost(*target.feature));
}

HRESULT KIVSpecPubServices::DeclareDocLink(KIVISpecAttrAccess*, KIVILinkableObject*) {
  return S_OK;
}

class KIVSpecAttrCountExternal final : public KIVISpecAttrCountExternal {
  KIV_CLASS(KIVSpecAttrCountExternal)

 public:
  HRESULT AddExternalCount(KIVISpecAttrKey* attribute, int position) override {
    const Key* const key = AsKey(attribute);
    Feature* const holder = HolderOf(FeatureOf(this), key);
    if (!holder || !key->Points()) return E_FAIL;
    const Target target = TargetAt(*holder, *key, key->isList ? position - 1 : 0, IN_SESSION);
    if (IsDead(target.feature)) return E_FAIL;
    KIVDocument* document = DocumentOf(target);
    // A pointer within the same document needs no lock, and a failed lock is not reported. Both
    // are recorded with a null document, so that RemoveExternalCount finds the record but unlocks
    // nothing.
    if (document == StoreOf(*holder)->owner.GetDocument() || FAILED(KIVLockDocument(document))) {
      document = nullptr;
    }
    // Each call adds a record, even for the same key and position, so each needs its own
    // RemoveExternalCount.
    FeatureOf(this).MakeRare().countedPointers.push_back({key, position, document});
    return S_OK;
  }

  HRESULT RemoveExternalCount(KIVISpecAttrKey* key, int position, int) override {
    if (!FeatureOf(this).rare) return S_OK;
    std::vector<CountedPointer>& counted = FeatureOf(this).rare->countedPointers;
    const auto found =
        std::find_if(counted.begin(), counted.end(), [&](const CountedPointer& each) {
          return each.key == AsKey(key) && each.position == position;
        });
    // Removing a count that was never added is no error.
    if (found == counted.end()) return S_OK;
    // Copied before the erase, which invalidates the iterator.
    KIVDocument* const locked = found->locked;
    counted.erase(found);
    // A document that no longer has a store is left alone.
    if (locked && StoreOf(locked)) KIVUnLockDocument(locked);
    return S_OK;
  }

 private:
  static KIVDocument* DocumentOf(const Target& target) {
    if (const Store* const store = StoreOf(*target.feature)) return store->owner.GetDocument();
    return target.store->host->Follow(StandInOf(*target.feature).link.document, IN_SESSION);
  }
};

KIV_DEFINE_CLASS(KIVSpecAttrCountExternal, KIVBaseUnknown, KIVCodeExtension, kSoundFeature)
KIV_TIE(KIVISpecAttrCountExternal, KIVSpecAttrCountExternal)
