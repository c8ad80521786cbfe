#pragma once

#include <vector>

#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIProduct.h"

/// How far a path leads.
struct PrdPathReach {
  /// For a path to a publication, such as "..!Pump.1!Flange".
  static PrdPathReach Of(KIVIProduct_var from, KIVUnicodeString path);

  /// Whether everything below the last product is loaded. Then the next name of the path does not
  /// exist.
  bool IsFinal() const;

  KIVIProduct_var product;  ///< The last one reached, which may be where the path starts.
  int depth = 0;            ///< The instance names that were found.
};

/// The products at which the paths of one object break off, for instance a sub-assembly that is not
/// loaded. The object is registered at these products. So it hears of renames on the part of the
/// path that exists, and PrdFollowPathsThatMiss finds it when a component is added.
class PrdPathBreaks {
 public:
  void Add(KIVBaseUnknown* object, const PrdPathReach& reach);

  /// Unregisters the object at all these products.
  void Clear(KIVBaseUnknown* object);

 private:
  std::vector<KIVIPrdInverseLink_var> m_products;
};
