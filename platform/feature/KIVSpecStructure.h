#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;
class KIVISpecAttrKey;
KIV_DECLARE(KIVISpecAttribute)

/// Short cuts for code that runs once for each occurrence. They take a feature through any of its
/// interfaces and give a borrowed component, so the only query is the one that the caller needs.
/// The functions answer null when there is no such feature, and for an argument that is no live
/// feature.
struct KIVSpecStructure {
  /// As KIVISpecObject::GetReference, GetStartUp and GetFather.
  static KIVBaseUnknown* ReferenceOf(const KIVBaseUnknown* feature);
  static KIVBaseUnknown* StartUpOf(const KIVBaseUnknown* feature);
  /// The start-up of the feature, if it is in session and the feature shows the start-up's value of
  /// the attribute. Null when the feature, or one between the two, has a value of its own.
  static KIVBaseUnknown* StartUpBehind(const KIVBaseUnknown* feature, KIVISpecAttrKey* key);
  static KIVBaseUnknown* FatherOf(const KIVBaseUnknown* feature);
  /// Whether the next save writes the feature, so that KIVGetUniqueIdentifier gives more than 0.
  static bool IsStored(const KIVBaseUnknown* feature);
  /// As KIVISpecAttrAccess::GetListSize, but -1 where there is no such attribute.
  static int SizeOf(const KIVBaseUnknown* feature, KIVISpecAttrKey* key);
  /// As KIVISpecAttrAccess::GetString, for an attribute that is no list.
  static KIVUnicodeString TextOf(const KIVBaseUnknown* feature, KIVISpecAttrKey* key);
  /// As KIVISpecAttrAccess::GetAttribute.
  static KIVISpecAttribute_var AttributeOf(const KIVBaseUnknown* feature,
                                           const KIVUnicodeString& name);
  /// The integers of the attribute of that name; false where there is no such attribute.
  static bool ReadIntegers(const KIVBaseUnknown* feature, const KIVUnicodeString& name,
                           KIVRawCollint& values);
  /// As KIVIProperty::is_property_defined.
  static bool HasProperty(const KIVBaseUnknown* feature, const char* name);
  /// Whether SizeOf gives 0 for each of these features.
  static bool AllLack(const KIVListValKIVBaseUnknown_var& features, KIVISpecAttrKey* key);
  /// The first element of that name, own or copy, that the feature shows in an owned attribute.
  static KIVBaseUnknown* ElementOf(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                   const KIVUnicodeString& name);
  /// As ElementOf, but a copy that has nothing below it yet gets nothing by this. ElementToRead
  /// then gives the nearest element in its chain of references, which shows the same values, and
  /// PresentElementOf gives null: for properties, which are not inherited.
  static const KIVBaseUnknown* ElementToRead(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                             const KIVUnicodeString& name);
  static const KIVBaseUnknown* PresentElementOf(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                                const KIVUnicodeString& name);
  /// The element that the feature shows at a position, from 1 on, in an owned attribute. Loads it
  /// if need be.
  static KIVBaseUnknown* ElementAt(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                   int position);
  /// The feature that an attribute points at, at a position from 1 on, where that is in session.
  static KIVBaseUnknown* TargetOf(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                  int position);
  /// A feature that points at this one through that attribute and is accepted; null for none. The
  /// search goes on from the first and from the latest pointer by turns, so either end is found
  /// fast, however many there are.
  static KIVBaseUnknown* FindPointing(const KIVBaseUnknown* feature, KIVISpecAttrKey* key,
                                      const std::function<bool(KIVBaseUnknown*)>& accepts);
  /// Calls `visit` for each pointer at the feature that is not inherited, with its position, from 1
  /// on.
  static void ForEachPointerAt(
      const KIVBaseUnknown* feature,
      const std::function<void(KIVBaseUnknown* holder, KIVISpecAttrKey* key, int position)>& visit);
  /// Whether one of the instances that KIVSpecListInstances gives lies in the document. Fast when
  /// the first or the latest one does, however many there are.
  static bool HasInstanceIn(const KIVBaseUnknown* feature, const KIVDocument* document);
};
