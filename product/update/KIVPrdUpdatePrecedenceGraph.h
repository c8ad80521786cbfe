#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Appends the objects that a feature depends on directly.
using KIVPrdUpdateAncestry = int (*)(const KIVISpecObject_var&, KIVListValKIVBaseUnknown_var&);

/// Everything that a root depends on, at any distance. Each object is asked once, and held while
/// the graph lives.
class KIVPrdUpdatePrecedenceGraph {
 public:
  KIVPrdUpdatePrecedenceGraph(KIVPrdUpdateAncestry ancestry, KIVBaseUnknown* root);

  /// Lists the objects by level: first the objects that depend on nothing, then those that depend
  /// only on these, and so on up to the root. The list is empty when the root depends on nothing.
  /// Returns 1 when some objects depend on themselves; these are left out, with all that depend on
  /// them. Otherwise returns 0.
  int SortByLevel(KIVListValKIVBaseUnknown_var& objects) const;

 private:
  struct KIVPrdUpdateGraphNode {
    KIVBaseUnknown_var object;
    int ancestryCount = 0;
    std::vector<int> dependents = {};  ///< Positions in m_nodes.
  };

  std::vector<KIVPrdUpdateGraphNode> m_nodes;
};
