#pragma once

#include "platform/feature/KIVISpecObject.h"

/// A walk over objects. It is always new: the caller deletes it.
class KIVSpecIterator {
 public:
  /// S_OK with the next object; E_FAIL and an empty handle at the end, and ever after.
  virtual HRESULT Next(KIVBaseUnknown_var& object) = 0;
  virtual ~KIVSpecIterator() = default;
};

// These walks cover every document in session and leave the feature itself out. They yield the
// stored instances and the copies that exist, in order of creation, and make neither copies nor
// lists. Instances may be added and removed between two steps. Null only for what is no feature.

/// The features whose reference is this one.
KIVSpecIterator* KIVSpecListInstances(KIVISpecObject* feature);
/// These, each followed by its own instances, at every level.
KIVSpecIterator* KIVSpecListAllInstances(KIVISpecObject* feature);
/// Those of them that are stored: their KIVGetUniqueIdentifier is not 0.
KIVSpecIterator* KIVSpecListAllConcreteInstances(KIVISpecObject* feature);
