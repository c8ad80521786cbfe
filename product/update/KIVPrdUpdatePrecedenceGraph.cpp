#include "product/update/KIVPrdUpdatePrecedenceGraph.h"

#include <algorithm>
#include <unordered_map>

#include "platform/feature/KIVISpecObject.h"

KIVPrdUpdatePrecedenceGraph::KIVPrdUpdatePrecedenceGraph(KIVPrdUpdateAncestry ancestry,
                                                         KIVBaseUnknown* root) {
  std::unordered_map<KIVBaseUnknown_var, int> positions;
  const auto positionOf = [&](const KIVBaseUnknown_var& object) {
    const auto [entry, isNew] = positions.try_emplace(object, int(m_nodes.size()));
    if (isNew) m_nodes.push_back({object});
    return entry->second;
  };

  positionOf(root);
  for (int node = 0; node < int(m_nodes.size()); ++node) {  // m_nodes grows meanwhile
    KIVListValKIVBaseUnknown_var ancestors;
    ancestry(m_nodes[node].object, ancestors);
    for (const KIVBaseUnknown_var& ancestor : ancestors) {
      if (!ancestor) continue;
      const int position = positionOf(ancestor);
      m_nodes[position].dependents.push_back(node);
      m_nodes[node].ancestors.push_back(position);
    }
  }
}

// A node joins the queue when all nodes on which it depends have left it. So the queue is sorted by
// level. Nodes that depend on each other would wait for ever: one of them joins at once.
int KIVPrdUpdatePrecedenceGraph::SortByLevel(KIVListValKIVBaseUnknown_var& objects) const {
  objects.RemoveAll();
  if (m_nodes.size() < 2) return 0;

  std::vector<int> waitingFor, queue;
  for (const KIVPrdUpdateGraphNode& node : m_nodes) {
    if (node.ancestors.empty()) queue.push_back(int(waitingFor.size()));
    waitingFor.push_back(int(node.ancestors.size()));
  }
  bool hasRing = false;
  std::size_t next = 0;
  for (int node = 0; node < int(m_nodes.size());) {
    for (; next < queue.size(); ++next) {
      for (const int dependent : m_nodes[queue[next]].dependents) {
        if (--waitingFor[dependent] == 0) queue.push_back(dependent);
      }
    }
    if (waitingFor[node] <= 0) {
      ++node;
      continue;
    }
    hasRing = true;
    queue.push_back(FindRingAbove(node, waitingFor));
    waitingFor[queue.back()] = 0;
  }
  for (const int node : queue) objects.Append(m_nodes[node].object);
  return hasRing;
}

/// A node that depends on itself, and on which `node` depends. Whoever waits depends on one that
/// waits, so the way up ends in a ring.
int KIVPrdUpdatePrecedenceGraph::FindRingAbove(int node, const std::vector<int>& waitingFor) const {
  std::vector<bool> isPassed(m_nodes.size());
  while (!isPassed[node]) {
    isPassed[node] = true;
    node = *std::ranges::find_if(m_nodes[node].ancestors,
                                 [&](int ancestor) { return waitingFor[ancestor] > 0; });
  }
  return node;
}
