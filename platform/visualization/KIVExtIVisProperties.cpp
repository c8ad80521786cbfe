/*
 * Keeps a feature's own graphic properties in one integer list attribute and answers questions
 * about them. Reading decodes the list into a KIVVisPropertiesValues. Setting reads the stored
 * values, merges the change into them and writes the whole list back, so properties outside the
 * change survive. The questions about types and geometry are answered from KIVVisTypesOf alone,
 * without reading the feature.
 */
#include "platform/visualization/KIVExtIVisProperties.h"

#include <algorithm>
#include <memory>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/visualization/KIVIAsmGraphicProperties.h"

KIV_DEFINE_CLASS(KIVExtIVisProperties, KIVBaseUnknown, KIVDataExtension)
KIV_DEFINE_CLASS(KIVExtIAsmGraphicProperties, KIVBaseUnknown, KIVDataExtension)

namespace {

// The attribute that holds the properties: a list of integers, type and value in turn. A feature
// gets it when its first property is set.
constexpr char kAttribute[] = "_VisProperties";

// The result is empty when the feature gives no attribute access, lacks the attribute, or holds a
// value that is not local.
KIVVisPropertiesValues ReadOwn(const KIVBaseUnknown* feature) {
  KIVVisPropertiesValues values;
  const KIVISpecAttrAccess_var attributes(feature);
  KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey(kAttribute) : nullptr;
  if (!key || KIVSpecIsLocalValue(KIVISpecObject_var(feature), key) != S_OK) return values;
  const std::unique_ptr<KIVRawCollint> stored(attributes->GetIntegerList(key));
  // Positions count from 1 and each pair takes two. With four entries, i is 1 and then 3; a fifth
  // entry without a partner would be ignored, as 5 < 5 fails.
  for (int i = 1; stored && i < stored->Size(); i += 2) {
    values.SetValue(KIVVisPropertyType{(*stored)[i]}, static_cast<unsigned>((*stored)[i + 1]));
  }
  return values;
}

HRESULT WriteOwn(const KIVISpecObject_var& feature, const KIVVisPropertiesValues& values) {
  KIVRawCollint stored;
  for (int type = 0; type < KIVVisAll; ++type) {
    // A type without a value is left out of the list, which is how a property that is no longer
    // set vanishes from the feature.
    if (unsigned value = 0; SUCCEEDED(values.GetValue(KIVVisPropertyType{type}, value))) {
      stored.Append({type, static_cast<int>(value)});
    }
  }
  const KIVUnicodeString name = kAttribute;
  if (!feature || !feature->AddAttribute(name, tk_list, tk_integer, KIVAttrIn)) return E_FAIL;
  const KIVISpecAttrAccess_var attributes(feature);
  return attributes->SetIntegerList(attributes->GetAttrKey(name), &stored);
}

bool BelongsTo(int geometryType, KIVVisPropertyType type) {
  const auto types = KIVVisTypesOf(geometryType);
  return std::find(types.begin(), types.end(), type) != types.end();
}

}  // namespace

HRESULT KIVExtIVisProperties::GetPropertiesAtt(KIVVisPropertiesValues& values,
                                               KIVVisPropertyType type, int geometryType, unsigned,
                                               int) {
  // The quick test comes first, so that a feature without properties of its own is never decoded.
  return MayHaveOwn(this) && values.Take(ReadOwn(this), type, geometryType) ? S_OK : KIVVisNotSet;
}

bool KIVExtIVisProperties::MayHaveOwn(const KIVBaseUnknown* feature) {
  return KIVSpecObjServices::MayHaveOwnValue(feature, kAttribute);
}

HRESULT KIVExtIVisProperties::SetPropertiesAtt(const KIVVisPropertiesValues& values,
                                               KIVVisPropertyType type, int geometryType, unsigned,
                                               int) {
  const KIVVisPropertiesValues before = ReadOwn(this);
  KIVVisPropertiesValues after = before;
  // When nothing can be taken from the given values, the stored list stays untouched.
  if (!after.Take(values, type, geometryType)) return E_INVALIDARG;
  // Setting what is already stored writes nothing, and so does not create the attribute either.
  return after == before ? S_OK : WriteOwn(this, after);
}

HRESULT KIVExtIVisProperties::GetSubTypeFromPath(const KIVPathElement&, KIVVisPropertyType type,
                                                 int& geometryType, unsigned& sub) {
  const bool isGlobal = BelongsTo(KIVVisGlobal, type);
  // KIVVisAll passes without being a member of either group, and then counts as look.
  if (!isGlobal && type != KIVVisAll && !BelongsTo(KIVVisLook, type)) return E_FAIL;
  geometryType = isGlobal ? KIVVisGlobal : KIVVisLook;
  sub = 0;
  return S_OK;
}

HRESULT KIVExtIVisProperties::IsGeomTypeDefined(int geometryType) {
  return KIVVisTypesOf(geometryType).empty() ? E_FAIL : S_OK;
}

HRESULT KIVExtIVisProperties::IsPropertyDefined(int geometryType, KIVVisPropertyType type) {
  if (type == KIVVisAll) return IsGeomTypeDefined(geometryType);
  return BelongsTo(geometryType, type) ? S_OK : E_FAIL;
}
