#include "platform/feature/KIVSpecStructure.h"

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

KIVBaseUnknown* KIVSpecStructure::StartUpOf(const KIVBaseUnknown* object) {
  Feature* const feature = AsLiveFeature(object);
  Feature* const end = feature ? &EndOfChain(*feature) : nullptr;
  return end && !end->reference && !end->isCopy ? end : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::FatherOf(const KIVBaseUnknown* object) {
  const Feature* const feature = AsLiveFeature(object);
  return feature ? feature->father : nullptr;
}

KIVBaseUnknown* KIVSpecStructure::ElementOf(const KIVBaseUnknown* object,
                                            KIVISpecAttrKey* attribute,
                                            const KIVUnicodeString& name) {
  const Key* const key = AsKey(attribute);
  Feature* const feature = AsFeature(object);
  Feature* const holder = feature ? HolderOf(*feature, key) : nullptr;
  if (!holder || !key->Owns()) return nullptr;
  for (int index = 0; holder->IsAlive(); ++index) {
    Feature* const element = ShownAt(*holder, *key, index);
    if (!element || element->Name() == name) return element;
  }
  return nullptr;
}
