/*
 * Answers questions about single features and makes small changes to them. The usual path turns
 * the component it is given into a store Feature with AsFeature or AsLiveFeature, and ends in
 * E_FAIL, null, 0 or false when that yields nothing. Work on an attribute then goes through
 * HolderOf, whose holder need not be the feature that was passed. KIVSpecReset and ChronoTop ask
 * IsWritable before they change anything. The bytes that KIVSpecGetStreamFromFeature writes are
 * the input of KIVSpecGetFeatureFromStream.
 */
#include "platform/feature/KIVSpecServices.h"

#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Update.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVUuid.h"

using namespace kiv_feature;

HRESULT KIVSpecIsAStartUp(KIVISpecObject* object) {
  const Feature* const feature = AsFeature(object);
  return feature && feature->IsStartUp() ? S_OK : E_FAIL;
}

// Asks the same question as KIVSpecIsAStartUp, so both give the same result for the same feature.
HRESULT KIVSpecIsInCatalog(KIVISpecObject* feature) { return KIVSpecIsAStartUp(feature); }

HRESULT KIVOsmSetName(KIVISpecObject* feature, const KIVUnicodeString& name) {
  return feature ? feature->SetName(name) : E_FAIL;
}

// The dereferences of the key below rely on HolderOf finding no holder for a null key.
HRESULT KIVSpecIsLocalValue(const KIVBaseUnknown* object, KIVISpecAttrKey* attribute) {
  Feature* const feature = AsFeature(object);
  const Key* const key = AsKey(attribute);
  Feature* const holder = feature ? HolderOf(*feature, key) : nullptr;
  if (!holder) return E_FAIL;
  const Slot* const own = holder->FindSlot(*key);
  // A slot can be there and hold nothing; such a slot does not count as an own value.
  const bool isOwn = own && own->Size() > 0;
  // Entries in an own slot settle the matter unless the attribute points. With one own pointer and
  // a SizeOf of 0, the result is E_FAIL in spite of the slot; with a SizeOf of 1 it is S_OK.
  // Without an own slot, a SizeOf of 1 gives S_FALSE.
  if (isOwn && !key->Points()) return S_OK;
  if (SizeOf(*holder, *key) == 0) return E_FAIL;
  return isOwn ? S_OK : S_FALSE;
}

// It is the holder that must be writable, since the value is deleted there, not necessarily on the
// object passed.
HRESULT KIVSpecReset(KIVISpecObject* object, KIVISpecAttrKey* key) {
  Feature* const feature = AsFeature(object);
  Feature* const holder = feature ? HolderOf(*feature, AsKey(key)) : nullptr;
  return holder && holder->IsWritable() ? Reset(*holder, *AsKey(key)) : E_FAIL;
}

// The id is assigned on failure too, so callers such as GetTag may ignore the result. A live
// feature that is not stored gives S_OK with 0.
HRESULT KIVGetUniqueIdentifier(KIVISpecObject* object, unsigned int& id) {
  const Feature* const feature = AsLiveFeature(object);
  id = feature && feature->isStored ? feature->id.number : 0;
  return feature ? S_OK : E_FAIL;
}

// Climbs from a until the owner is b or holds b. With a at Root/Part/Hole and b at Root/Axis, it
// tries Hole, then Part, and stops at Root. The climb starts at a itself, so a can be the answer;
// running past the top gives null.
KIVISpecObject_var KIVClosestCommonOwner(KIVISpecObject* a, KIVISpecObject* b) {
  Feature* owner = AsLiveFeature(a);
  const Feature* const other = AsLiveFeature(b);
  if (!other) return nullptr;
  while (owner && !IsOrLiesBelow(*other, owner)) owner = owner->father;
  return owner;
}

// The outputs are cleared first, so a failed call leaves a null buffer and a length of 0. On
// success the caller must release the buffer with `delete[]`. The bytes have no terminator and
// need the length to be read.
HRESULT KIVSpecGetStreamFromFeature(const KIVISpecObject_var& object, char*& buffer, int& length) {
  buffer = nullptr;
  length = 0;
  const Feature* const feature = AsFeature(object);
  if (!feature || !feature->container) return E_FAIL;
  const _SEQUENCE_octet link = LinkBytes(*StoreOf(*feature), *feature);
  length = link.length();
  buffer = new char[length];
  std::copy(link.begin(), link.end(), buffer);
  return S_OK;
}

KIVISpecObject_var KIVSpecGetFeatureFromStream(const char* buffer, int length) {
  // A negative length must stop here: the cast to std::size_t below would turn it into a huge one.
  if (!buffer || length <= 0) return nullptr;
  KIVBaseUnknown_var found;
  (void)KIVBindInterface(KIVBytesOf({buffer, std::size_t(length)}), "KIVISpecObject", {}, found);
  return found;
}

KIVISpecObject_var KIVCreateOleLinkedObject(const KIVUnicodeString& path, KIVIContainer* container,
                                            const KIVUnicodeString& startUp,
                                            const KIVUnicodeString& catalog, int, int) {
  const KIVOsmSUHandler handler(startUp, "", catalog);
  const KIVISpecAttrAccess_var declared(handler.RetrieveSU());
  KIVISpecAttrKey* const key = declared ? declared->GetAttrKey("Path") : nullptr;
  // The instance is made only once the start-up is known to have "Path", so a start-up without it
  // adds nothing to the container. The key found on the start-up also serves to write to the
  // instance.
  const KIVISpecAttrAccess_var site(key ? handler.Instanciate("", container) : nullptr);
  return site && SUCCEEDED(site->SetString(key, path)) ? site : nullptr;
}

KIVISpecObject_var KIVSpecObjServices::GetConcreteReference(KIVISpecObject* feature) {
  return feature ? feature->GetReference() : nullptr;
}

// Follows the references from the feature on, so a feature counts as made from itself. The
// parameter is a copy because the walk overwrites it. A null original gives false, as the walk
// then ends at null.
bool KIVSpecObjServices::IsMadeFrom(KIVISpecObject_var feature,
                                    const KIVISpecObject_var& original) {
  while (feature && feature != original) feature = feature->GetReference();
  return feature != nullptr;
}

// Compares ids, not addresses, so two different objects can match. A null or dead feature matches
// nothing, not even itself.
bool KIVSpecObjServices::HaveOneOrigin(KIVISpecObject* a, KIVISpecObject* b) {
  const Feature *const first = AsLiveFeature(a), *const second = AsLiveFeature(b);
  return first && second && first->id == second->id;
}

std::uint32_t KIVSpecObjServices::GetBirth(const KIVBaseUnknown* object) {
  const Feature* const feature = AsFeature(object);
  return feature ? feature->Origin().birth : 0;
}

// Looks only for a slot of that name and not at its size, hence a "may". An extension without such
// a slot passes the question on to its father, and the recursion ends in false where there is no
// live father.
bool KIVSpecObjServices::MayHaveOwnValue(const KIVBaseUnknown* object, std::string_view attribute) {
  const Feature* const feature = AsLiveFeature(object);
  if (!feature) return false;
  for (const Slot& slot : feature->Slots()) {
    if (slot.key->name == attribute) return true;
  }
  return feature->role == &ExtensionsKey() && MayHaveOwnValue(feature->father, attribute);
}

HRESULT KIVSpecObjServices::GetSequenceStartUp(KIVISpecObject* object, _SEQUENCE_octet& link) {
  Feature* const feature = AsLiveFeature(object);
  if (!feature) return E_FAIL;
  const Feature& end = EndOfChain(*feature, IN_SESSION);
  // No link can be made through a store here, so the link is derived from the feature's type
  // alone.
  if (feature->IsBroken() || !end.container) {
    link = StartUpLink(*feature->type);
  } else {
    link = LinkBytes(*StoreOf(end), end.reference ? *end.reference : end);
  }
  return link.empty() ? E_FAIL : S_OK;
}

KIVListValKIVBaseUnknown_var* KIVSpecObjServices::ListPointingObjects(const KIVBaseUnknown* object,
                                                                      const char* interfaceName,
                                                                      KIVISpecAttrKey* through) {
  Feature* const feature = AsFeature(object);
  const Key* const key = AsKey(through);
  if (!feature || !feature->IsAlive()) return nullptr;
  std::vector<Feature*> holders;
  // A plain value can only be observed, so its observers are listed. An attribute that points or
  // owns, and also a null key, leads to the search for pointers.
  if (key && !key->Points() && !key->Owns()) {
    holders = ObserversOf(*feature, key);
    std::erase_if(holders, [](const Feature* holder) { return !holder->IsAlive(); });
  } else {
    std::unordered_set<const Feature*> seen;
    for (const Pointing& pointing : PointingAt(*feature, key)) {
      // A holder that points here several times is listed once, at its first place: holders A, B,
      // A give A, B.
      if (seen.insert(pointing.first).second) holders.push_back(pointing.first);
    }
  }
  return NewListOf(holders, InterfaceFilter(interfaceName));
}

int KIVSpecObjServices::GetTag(KIVISpecObject* feature) {
  unsigned int id = 0;
  (void)KIVGetUniqueIdentifier(feature, id);
  return int(id);
}

KIVSpecIterator* KIVSpecObjServices::ListInstances(KIVISpecObject* feature) {
  return KIVSpecListInstances(feature);
}

KIVSpecTransaction* KIVSpecObjServices::GetCurrentTransaction(KIVISpecObject* feature) {
  return KIVSpecGetCurrentTransaction(feature);
}

HRESULT KIVSpecObjServices::GetTimeStamps(KIVISpecObject* object, time_t* creation,
                                          time_t* modification) {
  const Feature* const feature = AsLiveFeature(object);
  for (time_t* stamp : {creation, modification}) {
    // The detour through std::uint32_t keeps a stamp with its top bit set from becoming a negative
    // time: -1 becomes 4294967295 where time_t has 64 bits. Either output may be null, and both
    // receive the same stamp.
    if (stamp) *stamp = feature ? std::uint32_t(TimeStampOf(*feature)) : 0;
  }
  return feature ? S_OK : E_FAIL;
}

// Gives the feature the stamp that NextStamp derives from its present one; a feature that is not
// writable keeps its stamp.
void KIVSpecObjServices::ChronoTop(KIVISpecObject* object, int) {
  Feature* const feature = AsFeature(object);
  if (feature && feature->IsWritable()) WriteTimeStamp(*feature, NextStamp(TimeStampOf(*feature)));
}

HRESULT KIVSpecObjServices::PlugInstanceToReference(KIVISpecObject* instance,
                                                    KIVISpecObject* reference, int) {
  Feature* const plugged = AsLiveFeature(instance);
  Feature* const target = AsLiveFeature(reference);
  return plugged && target ? Plug(*plugged, *target) : E_FAIL;
}

/// Mixes the container's identifier with the feature's address, so the identifier of a copy does
/// not depend on whether the copy is stored.
class KIVSpecUuid final : public KIVIUuid {
  KIV_CLASS(KIVSpecUuid)

 public:
  HRESULT GetUuid(KIVUuid& out) override {
    const Feature& feature = FeatureOf(this);
    const KIVIUuid_var container(feature.container ? feature.container->component : nullptr);
    if (!container || FAILED(container->GetUuid(out))) return E_FAIL;
    for (const KIVFeatureId id : AddressOf(feature)) {
      // Birth fills the high 32 bits and number the low ones, so birth 5 and number 3 mix in
      // 21474836483. The cast has to come before the shift, because shifting a 32-bit value by 32
      // is undefined.
      out = out.MixedWith(std::uint64_t(id.birth) << 32 | id.number);
    }
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVSpecUuid, KIVBaseUnknown, KIVCodeExtension, kAnyFeature)
KIV_TIE(KIVIUuid, KIVSpecUuid)
