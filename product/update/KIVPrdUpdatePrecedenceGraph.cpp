#include "product/update/KIVPrdUpdatePrecedenceGraph.h"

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
      ++m_nodes[node].ancestryCount;
    }
  }
}

// A node joins the queue when all nodes on which it depends have left it. So the queue is sorted by
// level. Nodes that depend on each other in a ring never join, nor do nodes that depend on these.
int KIVPrdUpdatePrecedenceGraph::SortByLevel(KIVListValKIVBaseUnknown_var& objects) const {
  objects.RemoveAll();
  if (m_nodes.size() < 2) return 0;

  std::vector<int> waitingFor, queue;
  for (const KIVPrdUpdateGraphNode& node : m_nodes) {
    if (node.ancestryCount == 0) queue.push_back(int(waitingFor.size()));
    waitingFor.push_back(node.ancestryCount);
  }
  for (std::size_t next = 0; next < queue.size(); ++next) {
    for (const int dependent : m_nodes[queue[next]].dependents) {
      if (--waitingFor[dependent] == 0) queue.push_back(dependent);
    }
  }
  for (const int node : queue) objects.Append(m_nodes[node].object);
  return queue.size() < m_nodes.size();
}
