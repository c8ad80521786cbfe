#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Appends the objects that a feature depends on directly.
using KIVPrdUpdateAncestry = int (*)(const KIVISpecObject_var&, KIVListValKIVBaseUnknown_var&);

/// Everything that a root depends on, at any distance.
class KIVPrdUpdatePrecedenceGraph {
 public:
  KIVPrdUpdatePrecedenceGraph(KIVPrdUpdateAncestry ancestry, KIVBaseUnknown* root);
  ~KIVPrdUpdatePrecedenceGraph();

  /// A new array in which each object follows those it depends on, the root last; none when the
  /// root stands alone. 0, or 1 for a cycle.
  int SortByLevel(int& count, KIVBaseUnknown**& objects);
};
