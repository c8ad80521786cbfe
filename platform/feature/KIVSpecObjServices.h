#pragma once

#include <cstdint>
#include <ctime>
#include <string_view>

#include "platform/feature/KIVISpecObject.h"

class KIVSpecIterator;
class KIVSpecTransaction;

class KIVSpecObjServices {
 public:
  /// The same as KIVISpecObject::GetReference.
  static KIVISpecObject_var GetConcreteReference(KIVISpecObject* feature);
  /// Whether the feature is `original`, or was made from it, directly or not. Both may be null.
  static bool IsMadeFrom(KIVISpecObject_var feature, const KIVISpecObject_var& original);
  /// Whether both were the same feature until somebody copied its document.
  static bool HaveOneOrigin(KIVISpecObject* a, KIVISpecObject* b);
  /// A random number that the feature keeps, also in copies of its document. What an instance shows
  /// of its reference has the number of the element there. 0 for what is no feature.
  static std::uint32_t GetBirth(const KIVBaseUnknown* feature);
  /// Whether the feature or, for an extension, its base may have a value of its own for the
  /// attribute. Faster than reading the value by name, which goes through the chain of references.
  static bool MayHaveOwnValue(const KIVBaseUnknown* feature, std::string_view attribute);
  /// The stored link to its start-up, also of a broken feature. Loads nothing.
  static HRESULT GetSequenceStartUp(KIVISpecObject* feature, _SEQUENCE_octet& link);
  /// KIVISpecAttrAccess::ListPointingObjects, also of a broken feature.
  static KIVListValKIVBaseUnknown_var* ListPointingObjects(const KIVBaseUnknown* feature,
                                                           const char* interfaceName,
                                                           KIVISpecAttrKey* through = nullptr);
  /// See KIVGetUniqueIdentifier.
  static int GetTag(KIVISpecObject* feature);
  /// See KIVSpecListInstances.
  static KIVSpecIterator* ListInstances(KIVISpecObject* feature);
  /// See KIVSpecGetCurrentTransaction.
  static KIVSpecTransaction* GetCurrentTransaction(KIVISpecObject* feature);
  /// Writes the time stamp of the feature to both pointers; either may be null.
  static HRESULT GetTimeStamps(KIVISpecObject* feature, time_t* creation, time_t* modification);
  /// Gives the feature a new time stamp.
  static void ChronoTop(KIVISpecObject* feature, int = 0);

  /// Gives the instance another reference; its identity and own values stay.
  ///
  /// Its owned attributes go on showing what they did, so that the caller can plug these elements,
  /// one by one, to those of the new reference. That lasts until the next synchronization of the
  /// attribute, NotifyListChange on the new reference, or a load. Then the elements that were
  /// plugged become copies of their new elements, the others are deleted, and the instance's own
  /// elements come after the copies.
  ///
  /// Plugging a feature to itself or to the reference that it has changes nothing. E_FAIL when the
  /// reference was made from the instance.
  static HRESULT PlugInstanceToReference(KIVISpecObject* instance, KIVISpecObject* reference,
                                         int = 0);
};
