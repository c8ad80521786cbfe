/*
 * Keeps the nodes of a tree in step with their objects. Model events and other callers only mark
 * nodes, which puts them into the queue m_marked; Update makes the nodes of new roots and then
 * draws from the queue until it is empty, while Draw may add more to it. m_nodesOf finds the nodes
 * of an object by plain pointers, so each node must enter it through Index and leave it through
 * Drop. Drawing calls code of others that may remove nodes, which is why `tree` is tested again
 * after such calls.
 */
#include "platform/tree/KIVNavigTree.h"

#include <algorithm>

#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"

KIV_DEFINE_CLASS(KIVNavigTree, KIVBaseUnknown, KIVImplementation)

namespace {

// All trees of the process. A tree lives as long as its window, which may be longer than the
// session.
std::vector<KIVNavigTree*>& Trees() {
  // Never deleted, so that a tree that goes away while the program ends can still remove itself
  // from the list.
  static auto* const trees = new std::vector<KIVNavigTree*>;
  return *trees;
}

// Stops expansion without end at depth -1: if A holds B and B holds A again, the second A does not
// expand by itself.
bool ShowsAFatherAgain(const KIVNavigNode& node) {
  for (const KIVNavigNode* father = node.father; father; father = father->father) {
    if (father->GetObject() == node.GetObject()) return true;
  }
  return false;
}

// A null `object` already fails the first comparison, so child lists may contain null.
bool IsNodeOf(const KIVNavigNode& node, const KIVBaseUnknown* object) {
  const KIVBaseUnknown* const shown = node.GetObject();
  return shown == object && shown->GetMetaObject() == object->GetMetaObject();
}

// The nodes that were children of a node before its children are listed again. An object that is
// still a child keeps its node.
class FormerChildren {
 public:
  explicit FormerChildren(std::vector<KIVNavigNode_var> nodes) : m_nodes(std::move(nodes)) {
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
      m_indexOf.emplace(m_nodes[i]->GetObject(), i);
      if (KIVIsGroupingObject(m_nodes[i]->GetObject())) m_groupsOfText.emplace(m_nodes[i]->text, i);
    }
  }

  KIVNavigNode_var TakeSame(const KIVBaseUnknown* object) {
    return Take(m_indexOf.equal_range(object), object);
  }

  // The objects of groups are new after each listing, so type and text have to identify them.
  KIVNavigNode_var TakeEqualGroup(KIVBaseUnknown* object) {
    if (m_groupsOfText.empty() || !KIVIsGroupingObject(object)) return nullptr;
    return Take(m_groupsOfText.equal_range(KIVNodeTextOf(object)), object);
  }

  std::vector<KIVNavigNode_var> TakeRest() { return std::move(m_nodes); }

 private:
  template <class Range>
  KIVNavigNode_var Take(Range candidates, const KIVBaseUnknown* object) {
    for (auto entry = candidates.first; entry != candidates.second; ++entry) {
      KIVNavigNode_var& node = m_nodes[entry->second];
      // A node that was taken has left null behind. An object listed twice thus gets two different
      // nodes.
      if (node && node->GetObject()->GetMetaObject() == object->GetMetaObject()) {
        return std::move(node);
      }
    }
    return nullptr;
  }

  std::vector<KIVNavigNode_var> m_nodes;
  std::unordered_multimap<const KIVBaseUnknown*, std::size_t> m_indexOf;
  std::unordered_multimap<KIVUnicodeString, std::size_t> m_groupsOfText;
};

}  // namespace

KIVNavigTree::KIVNavigTree() { Trees().push_back(this); }

KIVNavigTree::~KIVNavigTree() {
  // Ends the subscriptions, which would otherwise call a tree that is gone, and sets `tree` to
  // null in nodes that others still hold.
  RemoveAllRoots();
  std::erase(Trees(), this);
}

const std::vector<KIVNavigTree*>& KIVNavigTree::All() { return Trees(); }

void KIVNavigTree::AddRoot(KIVBaseUnknown* object) {
  if (!object || !object->Answers<KIVINavigateObject>()) return;
  const KIVIModelEvents_var events(object);
  KIVNotificationDispatcher* const dispatcher = events ? events->GetDispatcher() : nullptr;
  const int subscription = dispatcher ? AddCallback(this, dispatcher, dispatcher->GetConnexion(),
                                                    &KIVNavigTree::OnModelEvent)
                                      : 0;
  m_roots.push_back({object, subscription});
}

void KIVNavigTree::RemoveAllRoots() {
  for (const Root& root : std::exchange(m_roots, {})) {
    RemoveCallback(this, nullptr, root.subscription);
  }
  m_rootsShown = 0;
  // Cleared before Drop, which would otherwise mark nodes to list refused objects while everything
  // is being removed.
  m_refused.clear();
  Drop(std::exchange(m_rootNodes, {}));
  m_marked.clear();
}

std::vector<KIVNavigNode_var> KIVNavigTree::GetRootNodes() const {
  std::vector<KIVNavigNode_var> present;
  std::ranges::copy_if(m_rootNodes, std::back_inserter(present),
                       [](const auto& node) { return !node->GetObject()->IsNull(); });
  return present;
}

// Needs no test for null: a node has children only while it has a container.
KIVNavigContainer& KIVNavigTree::ContainerOf(const KIVNavigNode& node) {
  return node.father ? *node.father->container : m_container;
}

void KIVNavigTree::OnModelEvent(const char*, void*, KIVNotification* notification, void*, int) {
  if (const auto* const modified = dynamic_cast<KIVModify*>(notification)) {
    return Mark(modified->GetObject(), KIVNodeItself);
  }
  // Changes of an object are followed in any case; the setting concerns only created and deleted
  // ones.
  if (!m_container.GetController()->GetDataCreateSubscribe()) return;
  if (const auto* const created = dynamic_cast<KIVCreate*>(notification)) {
    Mark(created->GetFather(), KIVNodeChildren);
  } else if (const auto* const deleted = dynamic_cast<KIVDelete*>(notification)) {
    for (auto [entry, end] = m_nodesOf.equal_range(deleted->GetObject()); entry != end; ++entry) {
      if (KIVNavigNode* const father = entry->second->father) Mark(*father, KIVNodeChildren);
    }
  }
}

void KIVNavigTree::Mark(const KIVBaseUnknown* object, unsigned marks) {
  if (!object) return;
  for (auto [entry, end] = m_nodesOf.equal_range(object->GetImpl()); entry != end; ++entry) {
    Mark(*entry->second, marks);
  }
}

void KIVNavigTree::Mark(KIVNavigNode& node, unsigned marks) {
  // Code called by Draw may ask for the same node to be redrawn, which would never end. What this
  // pass has drawn is therefore taken out: with text, look and children drawn (7), a request for
  // these and all below (15) leaves 8.
  if (m_drawing && node.pass == m_pass) marks &= ~node.drawn;
  if (!marks) return;
  // Nonzero marks mean that the node is already queued, so this test must come before they are
  // added.
  if (!node.marked) m_marked.emplace_back(&node);
  node.marked |= marks;
}

void KIVNavigTree::Update() {
  // Code called while drawing may read the tree. It gets the tree as it is at that moment.
  if (m_drawing) return;
  const KIVScopedValue drawing(m_drawing, true);
  const KIVDrawing asOne;  // nodes may have components drawn anew
  // Makes `drawn` out of date in all nodes at once, without visiting them.
  ++m_pass;
  while (m_rootsShown < m_roots.size()) {
    if (KIVNavigNode_var node = MakeNode(nullptr, m_roots[m_rootsShown++].object)) {
      m_rootNodes.push_back(std::move(node));
    }
  }
  while (!m_marked.empty()) {
    const KIVNavigNode_var node = std::move(m_marked.front());
    m_marked.pop_front();
    if (node->tree) Draw(*node);
  }
}

void KIVNavigTree::Draw(KIVNavigNode& node) {
  if (std::exchange(node.pass, m_pass) != m_pass) node.drawn = 0;
  // Cleared before any code of others runs, so that a mark set meanwhile queues the node again and
  // is not lost.
  const unsigned marks = std::exchange(node.marked, 0);
  node.drawn |= marks;

  if (marks & KIVNodeText) KIVAskForNode([&] { node.text = KIVNodeTextOf(node.GetObject()); });
  if (marks & KIVNodeLook) node.DrawLook();
  if (!node.tree) return;
  // A new node may expand by itself, but only after DrawLook: that calls the node class, which may
  // set how many levels do so (KIVNavigController::SetDepth).
  if ((marks & KIVNodeNew) && ContainerOf(node).GetController()->GetDepth() != 0 &&
      !ShowsAFatherAgain(node)) {
    // The mark that Expand sets has no effect here, since the marks of a new node include
    // KIVNodeChildren and count as drawn. The next step lists the children, now that there is a
    // container.
    Expand(node);
  }
  if ((marks & KIVNodeChildren) && node.container) KIVAskForNode([&] { ListChildren(node); });
  if (marks & KIVNodeBelow) {
    // Goes down one level; each child passes the mark on when it is drawn itself.
    for (const KIVNavigNode_var& child : node.children) Mark(*child, KIVNodeItself | KIVNodeBelow);
  }
}

void KIVNavigTree::Expand(KIVNavigNode& node) {
  if (!node.container) {
    const int depth = ContainerOf(node).GetController()->GetDepth();
    node.container = std::make_unique<KIVNavigContainer>();
    // At depth 1 a root expands and its container gets 0, so its children stay closed. -1 is
    // passed on unchanged, for all levels.
    node.container->GetController()->SetDepth(depth > 0 ? depth - 1 : depth);
  }
  Mark(node, KIVNodeChildren);
}

void KIVNavigTree::Collapse(KIVNavigNode& node) {
  Drop(std::exchange(node.children, {}));
  node.container.reset();
}

void KIVNavigTree::ListChildren(KIVNavigNode& node) {
  const auto objects = KIVNodeChildrenOf(node.GetObject());
  // Listing the children runs code of the object, which may have collapsed or removed the node.
  if (!node.container) return;
  const int count = objects ? objects->Size() : 0;
  std::vector<KIVNavigNode_var> children(count);
  // A change concerns few of thousands: before and after it, all have stayed.
  const std::vector<KIVNavigNode_var>& before = node.children;
  // Skips what is equal at both ends. From A, B, C, D to A, B, X, C, D, `first` becomes 2, `last`
  // 3 and `end` 2: only X needs a search. The vectors count from 0, the list from 1.
  int first = 0, last = count, end = static_cast<int>(before.size());
  for (; first < std::min(last, end) && IsNodeOf(*before[first], (*objects)[first + 1]); ++first) {
    children[first] = before[first];
  }
  for (; first < std::min(last, end) && IsNodeOf(*before[end - 1], (*objects)[last]);
       --last, --end) {
    children[last - 1] = before[end - 1];
  }
  FormerChildren former({before.begin() + first, before.begin() + end});
  // All unchanged objects take their nodes before groups are compared by text, so that no group
  // loses its node to another one of equal text.
  for (int i = first; i < last; ++i) children[i] = former.TakeSame((*objects)[i + 1]);
  for (int i = 0; i < count; ++i) {
    KIVBaseUnknown* const object = (*objects)[i + 1];
    if (children[i] || !object) continue;
    children[i] = former.TakeEqualGroup(object);
    if (children[i]) Rebind(*children[i], object);
  }
  // Must come before MakeNode, which under SetNoDuplicate refuses an object as long as an old node
  // of it is in m_nodesOf.
  Drop(former.TakeRest());
  for (int i = 0; i < count; ++i) {
    if (!children[i]) children[i] = MakeNode(&node, (*objects)[i + 1]);
  }
  // Removes the places of objects that got no node.
  std::erase(children, nullptr);
  node.children = std::move(children);
}

KIVNavigNode_var KIVNavigTree::MakeNode(KIVNavigNode* father, KIVBaseUnknown* object) {
  if (!object || !object->Answers<KIVINavigateObject>()) return nullptr;
  if (m_container.GetController()->GetNoDuplicate() && m_nodesOf.contains(object)) {
    // Remembers who wanted the object, for Drop. A later refusal replaces an earlier one.
    if (father) m_refused[object] = father;
    return nullptr;
  }
  KIVNavigNode_var node = KIVNew<KIVNavigNode>(*this, father, object);
  Index(*node);
  Mark(*node, KIVNodeItself | KIVNodeNew);
  return node;
}

// Gives a node another object. A father makes a new object for a group each time that it lists its
// children (KIVIsGroupingObject). The node of the group then gets the new object, and is drawn
// again.
void KIVNavigTree::Rebind(KIVNavigNode& node, KIVBaseUnknown* object) {
  // Comes first, because Index overwrites `entry` and the old place could then no longer be
  // erased.
  m_nodesOf.erase(node.entry);
  node.instance = KIVNavigInstance(object);
  Index(node);
  Mark(node, KIVNodeItself);
}

// A walk over the instances of a feature must find those that have a node to be drawn again.
void KIVNavigTree::Index(KIVNavigNode& node) {
  // The stored place lets Drop erase the node without a search among all nodes of the same object.
  node.entry = m_nodesOf.emplace(node.GetObject(), &node);
  KIVSpecCopies::SingleOut(KIVISpecObject_var(node.GetObject()));
}

void KIVNavigTree::Drop(std::vector<KIVNavigNode_var> nodes) {
  for (const KIVNavigNode_var& node : nodes) {
    if (!node) continue;
    Collapse(*node);
    m_nodesOf.erase(node->entry);
    node->tree = nullptr;
    node->father = nullptr;
    const auto refused = m_refused.extract(node->GetObject());
    if (!refused || !refused.mapped()->tree) continue;
    // Say X moves from A to B and B is drawn first: X is refused, as A still has its node. When A
    // drops it, B must list again in the same pass, which Mark would ignore if the children of B
    // still counted as drawn.
    refused.mapped()->drawn &= ~KIVNodeChildren;
    Mark(*refused.mapped(), KIVNodeChildren);
  }
}
