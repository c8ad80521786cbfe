/*
 * Keeps a value for each type in a fixed array, beside a mask of the types that were set, so an
 * entry of 0 differs from no entry. Writes go through SetValue, which keeps array and mask in
 * step. A number that is not a single type is ignored on writing and fails on reading, so it
 * cannot index past the array.
 */
#include "platform/visualization/KIVVisPropertiesValues.h"

namespace {

bool IsSingleType(KIVVisPropertyType type) { return type >= 0 && type < KIVVisAll; }

// The entry KIVVisInheritance holds two bits for each type: whether it was set, and to what.
unsigned SetBit(KIVVisPropertyType type) { return 0x10000u << type; }
// SetInheritance(KIVVisShow, 1) turns on 0x800000 and 0x80; with 0 it turns on just the first, so
// "set to no" can be told from "never set".
unsigned ImposedBit(KIVVisPropertyType type) { return 1u << type; }

}  // namespace

std::span<const KIVVisPropertyType> KIVVisTypesOf(int geometryType) {
  static constexpr KIVVisPropertyType global[] = {KIVVisShow, KIVVisPick};
  static constexpr KIVVisPropertyType look[] = {KIVVisColor, KIVVisOpacity, KIVVisInheritance,
                                                KIVVisThickness, KIVVisLineType};
  if (geometryType == KIVVisGlobal) return global;
  if (geometryType == KIVVisLook) return look;
  return {};
}

void KIVVisPropertiesValues::SetValue(KIVVisPropertyType type, unsigned value) {
  if (!IsSingleType(type)) return;
  m_values[type] = value;
  m_present |= 1u << type;
}

HRESULT KIVVisPropertiesValues::GetValue(KIVVisPropertyType type, unsigned& value) const {
  if (!Has(type)) return E_FAIL;
  value = m_values[type];
  return S_OK;
}

bool KIVVisPropertiesValues::Has(KIVVisPropertyType type) const {
  return IsSingleType(type) && (m_present >> type & 1);
}

void KIVVisPropertiesValues::SetInheritance(KIVVisPropertyType type, int imposed) {
  if (!IsSingleType(type)) return;
  const unsigned others = m_values[KIVVisInheritance] & ~ImposedBit(type);
  SetValue(KIVVisInheritance, others | SetBit(type) | (imposed ? ImposedBit(type) : 0));
}

HRESULT KIVVisPropertiesValues::GetInheritance(KIVVisPropertyType type, int& imposed) const {
  // No call to Has is needed: without the entry the word is still zero, so the set bit is missing.
  if (!IsSingleType(type) || !(m_values[KIVVisInheritance] & SetBit(type))) return E_FAIL;
  imposed = (m_values[KIVVisInheritance] & ImposedBit(type)) != 0;
  return S_OK;
}

bool KIVVisPropertiesValues::Take(const KIVVisPropertiesValues& source, KIVVisPropertyType type,
                                  int geometryType) {
  bool taken = false;
  for (const KIVVisPropertyType one :
       type == KIVVisAll ? KIVVisTypesOf(geometryType) : std::span(&type, 1)) {
    if (!source.Has(one)) continue;
    // Entries that the source lacks stay as they are. KIVVisInheritance is copied as one word, so
    // it replaces the bits of all types together.
    SetValue(one, source.m_values[one]);
    taken = true;
  }
  return taken;
}
