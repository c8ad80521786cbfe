#pragma once

#include <vector>

#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIProduct.h"

/// How far a path leads.
struct PrdPathReach {
  /// For a path to a publication, such as "..!Pump.1!Flange".
  static PrdPathReach Of(KIVIProduct_var from, KIVUnicodeString path);

  /// Whether all below the last product is in session, so that what the path lacks there is gone.
  bool IsFinal() const;

  KIVIProduct_var product;  ///< The last one reached, which may be where the path starts.
  int depth = 0;            ///< The instance names that were found.
};

/// Where the paths of one object break off, as at a sub-assembly that is not loaded. The object
/// stands among the inverse links of these products, so that it follows renames on the part of its
/// way that is there, and is found when a component comes (PrdFollowPathsThatMiss).
class PrdPathBreaks {
 public:
  void Add(KIVBaseUnknown* object, const PrdPathReach& reach);

  /// The object leaves them all.
  void Clear(KIVBaseUnknown* object);

 private:
  std::vector<KIVIPrdInverseLink_var> m_products;
};
