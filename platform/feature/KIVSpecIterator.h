#pragma once

#include "platform/feature/KIVISpecObject.h"

/// A walk over objects. It is always new: the caller deletes it.
class KIVSpecIterator {
 public:
  /// Gives the next object. At the end, and for each call after that: E_FAIL and an empty handle.
  virtual HRESULT Next(KIVBaseUnknown_var& object) = 0;
  virtual ~KIVSpecIterator() = default;
};

// These walks cover every document in session and leave the feature itself out. They yield the
// stored instances and the copies that exist, in order of creation, and make neither copies nor
// lists. Instances may be added and removed between two steps. Null only for what is no feature.

/// The features whose reference is this one.
KIVSpecIterator* KIVSpecListInstances(KIVISpecObject* feature);
/// The instances of the feature, each followed by its own instances, at every level.
KIVSpecIterator* KIVSpecListAllInstances(KIVISpecObject* feature);
/// What KIVSpecListAllInstances gives, but only the stored ones: their KIVGetUniqueIdentifier is
/// not 0.
KIVSpecIterator* KIVSpecListAllConcreteInstances(KIVISpecObject* feature);
/// What KIVSpecListAllInstances gives, but of the copies only those that have anything of their
/// own, stored or noted, those that a program has singled out, and those from which such copies are
/// made (KIVSpecCopies.h). Costs by these, and not by the others.
KIVSpecIterator* KIVSpecListAllSingledOut(KIVISpecObject* feature);
