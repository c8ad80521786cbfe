#pragma once

#include <deque>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "platform/tree/KIVNavigNode.h"

/// The nodes of one KIVNavigBox. Draws the marked ones when they are read, in passes. Private to
/// this library.
///
/// Drawing calls objects and node classes, which may mark further nodes. These are drawn in the
/// same pass. But a pass draws the same thing of a node only once, and so it always ends.
class KIVNavigTree final : public KIVBaseUnknown {
  KIV_CLASS(KIVNavigTree)

 public:
  KIVNavigTree();
  ~KIVNavigTree() override;

  /// All trees of the process.
  static const std::vector<KIVNavigTree*>& All();

  void AddRoot(KIVBaseUnknown* object);
  void RemoveAllRoots();
  /// The nodes of the roots, without those whose object is removed (an undo may bring it back).
  std::vector<KIVNavigNode_var> GetRootNodes() const;
  bool Shows(const KIVBaseUnknown* object) const { return m_nodesOf.contains(object); }
  bool HasNodes() const { return !m_nodesOf.empty(); }
  bool HasMarks() const { return !m_marked.empty(); }
  KIVNavigContainer& GetContainer() { return m_container; }
  KIVNavigContainer& ContainerOf(const KIVNavigNode& node);

  void Mark(const KIVBaseUnknown* object, unsigned marks);
  void Update();
  /// Expands a node. The children appear with the next Update.
  void Expand(KIVNavigNode& node);
  void Collapse(KIVNavigNode& node);

 private:
  struct Root {
    KIVBaseUnknown_var object;
    int subscription;
  };

  void OnModelEvent(const char*, void*, KIVNotification* notification, void*, int);
  void Mark(KIVNavigNode& node, unsigned marks);
  void Draw(KIVNavigNode& node);
  void ListChildren(KIVNavigNode& node);
  KIVNavigNode_var MakeNode(KIVNavigNode* father, KIVBaseUnknown* object);
  void Rebind(KIVNavigNode& node, KIVBaseUnknown* object);
  void Index(KIVNavigNode& node);
  void Drop(std::vector<KIVNavigNode_var> nodes);

  KIVNavigContainer m_container;
  std::vector<Root> m_roots;
  std::size_t m_rootsShown = 0;
  std::vector<KIVNavigNode_var> m_rootNodes;
  KIVNodesOfObjects m_nodesOf;
  /// The objects that got no second node, because of KIVNavigController::SetNoDuplicate. Each with
  /// the node below which the second one would have appeared; of several, the latest.
  std::unordered_map<const KIVBaseUnknown*, KIVNavigNode_var> m_refused;
  std::deque<KIVNavigNode_var> m_marked;
  unsigned m_pass = 0;
  bool m_drawing = false;
};
