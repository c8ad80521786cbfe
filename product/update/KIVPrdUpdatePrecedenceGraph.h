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
  /// Returns 1 when some objects depend on themselves, else 0. An object of such a ring comes
  /// first, as if it depended on nothing, and the others follow it.
  int SortByLevel(KIVListValKIVBaseUnknown_var& objects) const;

 private:
  struct KIVPrdUpdateGraphNode {
    KIVBaseUnknown_var object;
    // Positions in m_nodes
    std::vector<int> ancestors = {};
    std::vector<int> dependents = {};
  };

  int FindRingAbove(int node, const std::vector<int>& waitingFor) const;

  std::vector<KIVPrdUpdateGraphNode> m_nodes;
};
