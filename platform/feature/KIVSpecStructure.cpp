/*
 * Reads the structure around a feature: its references, father, attribute values, elements and the
 * pointers at it. Questions about the feature itself start from AsLiveFeature, while those about
 * an attribute usually go through HolderOf, which can move from an extension to its base.
 * ElementToRead and PresentElementOf sort out bare copies before they call ElementOf, so that
 * reading adds nothing below such a copy. Callers count positions from 1 and the store from 0, and
 * the conversion is made here.
 */
#include "platform/feature/KIVSpecStructure.h"

#include "platform/feature/store/Attribute.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Store.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

/// The feature that has the attribute: the object itself or, for an extension, its base. Null when
/// neither has it.
Feature* HolderOf(const KIVBaseUnknown* object, const Key* key) {
  Feature* const feature = AsFeature(object);
  return feature ? HolderOf(*feature, key) : nullptr;
}

/// Whether it has nothing, own or copy, and so shows what its element shows. Most copies in a view
/// are such.
bool IsBareCopy(const Feature& feature) {
  // The reference has to be alive because ElementToRead steps on to it from a bare copy.
  return feature.isCopy && feature.copies.IsEmpty() && feature.slotCount == 0 &&
         feature.reference && feature.reference->IsAlive();
}

}  // namespace

KIVBaseUnknown* KIVSpecStructure::ReferenceOf(const KIVBaseUnknown* object) {
  Feature* const feature = AsLiveFeature(object);
  int flavor = DEFAULT_PRIORITY;
  return feature ? Reference(*feature, flavor) : nullptr;
}

// Walks the live references first, which loads nothing. Only when the walk stops at a reference
// that is not alive does EndOfChain run, from the object again; AsFeature cannot give null there,
// as the same object has passed AsLiveFeature.
KIVBaseUnknown* KIVSpecStructure::StartUpOf(const KIVBaseUnknown* object) {
  Feature* end = AsLiveFeature(object);
  if (!end) return nullptr;
  while (end->reference && end->reference->IsAlive()) end = end->reference;
  if (end->reference)
    end = &EndOfChain(*AsFeature(object));  // Tries to load the rest of the chain.
  // An end that still has a reference means that the chain could not be completed. A copy without
  // a reference is no start-up either.
  return !end->reference && !end->isCopy ? end : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::StartUpBehind(const KIVBaseUnknown* object,
                                                KIVISpecAttrKey* key) {
  Feature* end = AsLiveFeature(object);
  while (end && end->reference) {
    end = end->reference->IsAlive() && !end->FindSlot(*AsKey(key)) ? end->reference : nullptr;
  }
  return end && !end->isCopy ? end : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::FatherOf(const KIVBaseUnknown* object) {
  const Feature* const feature = AsLiveFeature(object);
  return feature ? feature->father : nullptr;
}

bool KIVSpecStructure::IsStored(const KIVBaseUnknown* object) {
  const Feature* const feature = AsLiveFeature(object);
  return feature && feature->isStored;
}

int KIVSpecStructure::SizeOf(const KIVBaseUnknown* object, KIVISpecAttrKey* attribute) {
  const Key* const key = AsKey(attribute);
  const Feature* const feature = AsLiveFeature(object);
  // A covered attribute is answered at once, without a search for its holder.
  if (feature && key && Blanks::Cover(*feature, *key)) return 0;
  Feature* const holder = HolderOf(object, key);
  // -1 keeps a missing attribute or a broken holder apart from an attribute that is there and
  // empty, which gives 0.
  return holder && !holder->IsBroken() ? CountEntries(*holder, *key) : -1;
}

KIVUnicodeString KIVSpecStructure::TextOf(const KIVBaseUnknown* object,
                                          KIVISpecAttrKey* attribute) {
  const Key* const key = AsKey(attribute);
  Feature* const holder = HolderOf(object, key);
  // The kind of the key is checked before ReadPlain, whose type argument must fit what the
  // attribute holds.
  if (!holder || holder->IsBroken() || !key->HoldsTexts()) return {};
  const std::span<const KIVUnicodeString> text = ReadPlain<KIVUnicodeString>(*holder, *key);
  return text.empty() ? KIVUnicodeString() : text.front();
}

KIVISpecAttribute_var KIVSpecStructure::AttributeOf(const KIVBaseUnknown* object,
                                                    const KIVUnicodeString& name) {
  Feature* const feature = AsFeature(object);
  return feature ? AttributeNamed(*feature, name) : nullptr;
}

bool KIVSpecStructure::ReadIntegers(const KIVBaseUnknown* object, const KIVUnicodeString& name,
                                    KIVRawCollint& values) {
  // Emptied before any check, so the caller never sees old values, even when the answer is false.
  values.RemoveAll();
  Feature* const feature = AsFeature(object);
  const auto [holder, key] = feature ? HolderOf(*feature, name) : std::pair<Feature*, const Key*>();
  if (!holder) return false;
  // The attribute exists but holds no integers: the answer is true with an empty list, since false
  // is kept for a missing attribute.
  if (!key->HoldsIntegers()) return true;
  const std::span<const std::int32_t> stored = ReadPlain<std::int32_t>(*holder, *key);
  values.Reserve(static_cast<int>(stored.size()));
  for (const std::int32_t value : stored) values.Append(value);
  return true;
}

// An empty list gives true. A feature without the attribute makes the answer false, because SizeOf
// gives -1 for it and not 0. With a live feature in the list, the key must not be null.
bool KIVSpecStructure::AllLack(const KIVListValKIVBaseUnknown_var& features, KIVISpecAttrKey* key) {
  return std::all_of(features.begin(), features.end(), [key](const KIVBaseUnknown_var& object) {
    const Feature* const feature = AsLiveFeature(object.Get());
    return (feature && Blanks::Cover(*feature, *AsKey(key))) || SizeOf(object, key) == 0;
  });
}

KIVBaseUnknown* KIVSpecStructure::ElementOf(const KIVBaseUnknown* object,
                                            KIVISpecAttrKey* attribute,
                                            const KIVUnicodeString& name) {
  const Key* const key = AsKey(attribute);
  Feature* const holder = HolderOf(object, key);
  const bool isThere = holder && holder->IsAlive() && key->Owns();
  return isThere ? ShownByName(*holder, *key, name, DEFAULT_PRIORITY) : nullptr;
}

// If copy C refers to copy B and B to E, and both copies are bare, the search happens in E. The
// element found may thus belong to another feature than the object, so its father is not a safe
// way back to the object.
const KIVBaseUnknown* KIVSpecStructure::ElementToRead(const KIVBaseUnknown* object,
                                                      KIVISpecAttrKey* attribute,
                                                      const KIVUnicodeString& name) {
  const Feature* level = AsLiveFeature(object);
  while (level && IsBareCopy(*level)) level = level->reference;
  return ElementOf(level, attribute, name);
}

const KIVBaseUnknown* KIVSpecStructure::PresentElementOf(const KIVBaseUnknown* object,
                                                         KIVISpecAttrKey* attribute,
                                                         const KIVUnicodeString& name) {
  const Feature* const feature = AsLiveFeature(object);
  return feature && !IsBareCopy(*feature) ? ElementOf(feature, attribute, name) : nullptr;
}

// Position 1 is index 0 in the store. A key that does not own gives null before the store is
// asked.
KIVBaseUnknown* KIVSpecStructure::ElementAt(const KIVBaseUnknown* object,
                                            KIVISpecAttrKey* attribute, int position) {
  const Key* const key = AsKey(attribute);
  Feature* const holder = HolderOf(object, key);
  return holder && key->Owns() ? ShownAt(*holder, *key, position - 1) : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::TargetOf(const KIVBaseUnknown* object, KIVISpecAttrKey* attribute,
                                           int position) {
  const Key* const key = AsKey(attribute);
  Feature* const holder = HolderOf(object, key);
  if (!holder || !key->Points()) return nullptr;
  Feature* const target =
      TargetAt(*holder, *key, key->isList ? position - 1 : 0, IN_SESSION).feature;
  return target && target->IsAlive() ? target : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::FindPointing(
    const KIVBaseUnknown* object, KIVISpecAttrKey* key,
    const std::function<bool(KIVBaseUnknown*)>& accepts) {
  const Feature* const feature = AsLiveFeature(object);
  const Pointer* up = feature && feature->rare ? feature->rare->firstPointer : nullptr;
  if (!up) return nullptr;
  // The cheap tests come first, so `accepts` is called only for a live holder whose pointer is in
  // use. It must not add or remove pointers at the feature, because the walk reads the neighbours
  // of the current pointer after it returns.
  const auto isWanted = [&](const Pointer& pointer) {
    return pointer.key == AsKey(key) && pointer.isInUse && pointer.holder->IsAlive() &&
           accepts(pointer.holder);
  };
  // The pointers form a ring, so the one before the first is the latest. Four pointers are tried
  // in the order 1, 4, 2, 3, and three in the order 1, 3, 2.
  for (const Pointer* down = up->previous;; up = up->next, down = down->previous) {
    if (isWanted(*up)) return up->holder;
    // With an odd number, both ends meet on one pointer, which must not be tried twice.
    if (up == down) return nullptr;
    if (isWanted(*down)) return down->holder;
    // With an even number, the ends become neighbours. Without this stop they would pass each
    // other and go round the ring for ever.
    if (up->next == down) return nullptr;
  }
}

void KIVSpecStructure::ForEachPointerAt(
    const KIVBaseUnknown* object,
    const std::function<void(KIVBaseUnknown*, KIVISpecAttrKey*, int)>& visit) {
  const Feature* const feature = AsLiveFeature(object);
  if (!feature) return;
  for (const Pointer* const pointer : PointersAt(*feature)) {
    Feature& holder = *pointer->holder;
    // This has to come before the next line, which dereferences the holder's slot without a check
    // and so counts on a pointer in use having one.
    if (!pointer->isInUse || !holder.IsAlive()) continue;
    const int index = holder.FindSlot(*pointer->key)->Pointers()->IndexOf(*pointer);
    visit(&holder, pointer->key->Interface(), index + 1);
  }
}

// Compares stores, which can be had from a document and from an instance alike. A document without
// a store, or a feature without instances, gives false.
bool KIVSpecStructure::HasInstanceIn(const KIVBaseUnknown* object, const KIVDocument* document) {
  const Feature* const feature = AsFeature(object);
  const Store* const store = StoreOf(document);
  return feature && feature->instances && store &&
         feature->instances->alive.HasAny(
             [store](const Feature& instance) { return StoreOf(instance) == store; });
}
