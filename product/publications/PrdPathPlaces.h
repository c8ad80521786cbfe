#pragma once

#include <vector>

#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"

/// How far a path leads.
struct PrdPathReach {
  /// Follows a path to a publication, such as "..!Pump.1!Flange", up to the first name that does
  /// not exist or is not loaded.
  static PrdPathReach Of(KIVIProduct_var from, KIVUnicodeString path);

  /// Whether everything below the last product is loaded. Then the next name of the path does not
  /// exist.
  bool IsFinal() const;

  KIVIProduct_var product;  ///< The last one reached, which may be where the path starts.
  int depth = 0;            ///< The instance names that were found.
};

/// Remembers where an object with a path is registered. So the object can leave these places
/// without following its path, which an undo or a rename may have changed.
///
/// Links, inputs, publications and connections hold one each. When a path ends early, for instance
/// at a sub-assembly that is not loaded, the object registers there. So the object hears of renames
/// on the part of the path that exists, and PrdFollowPathsThatMiss finds it when a component is
/// added. A publication or connector need not be remembered here when the object finds it again by
/// a stored name or pointer.
class PrdPathPlaces {
 public:
  /// Enters the object among the inverse links of a target. Does nothing for an empty one.
  void Register(KIVBaseUnknown* object, const KIVIPrdInverseLink_var& target, int depth);
  void Register(KIVBaseUnknown* object, const PrdPathReach& reach) {
    Register(object, reach.product, reach.depth);
  }

  /// Enters the object among those that wait at a product for a component or a public name.
  void Wait(KIVBaseUnknown* object, const KIVIPrdTempoInverseLink_var& product);
  bool IsWaiting() const { return m_waitsAt != nullptr; }

  /// Unregisters the object wherever it was registered through this class, and ends its wait.
  void Leave(KIVBaseUnknown* object);

 private:
  std::vector<KIVIPrdInverseLink_var> m_targets;
  KIVIPrdTempoInverseLink_var m_waitsAt;
};
