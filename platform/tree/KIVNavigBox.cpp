/*
 * Turns paths of objects into nodes, and passes what a user does with them to KIVNavigTree or to
 * the node class. ShownNode has the marked nodes drawn, then goes down one level for each object
 * of the path. GetSelectionPath goes the other way, from a node up to its root. Code of node
 * classes and objects may change the tree while an operation runs, so nodes are held here by
 * counted references.
 */
#include "platform/tree/KIVNavigBox.h"

#include <algorithm>

#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVINavigateObjectModify.h"
#include "platform/tree/KIVNavigTree.h"
#include "platform/tree/KIVNodeExtension.h"

namespace {

using Nodes = std::vector<KIVNavigNode_var>;

// State of the session behind GetPathElementPtr. The pointer is borrowed from GetSelectionPath and
// is set only while that runs.
struct Selection {
  KIVPathElement* underConstruction = nullptr;
};

template <class Fits>
KIVNavigNode_var FirstOf(const Nodes& nodes, const Fits& fits) {
  const auto found = std::find_if(nodes.begin(), nodes.end(), fits);
  return found == nodes.end() ? nullptr : *found;
}

// Finds the node of an object among `nodes`. For a grouping object (KIVIsGroupingObject) the path
// may hold an earlier object of the group, or leave the group out.
KIVNavigNode_var NodeAmong(const Nodes& nodes, KIVBaseUnknown* object) {
  // The very same object is looked for among all siblings first, so that a group that still has
  // its object is not mistaken for another one with the same text.
  if (auto same = FirstOf(nodes, [&](auto& node) { return node->GetObject() == object; })) {
    return same;
  }
  const bool isGroup = KIVIsGroupingObject(object);
  for (const KIVNavigNode_var& node : nodes) {
    if (!KIVIsGroupingObject(node->GetObject())) continue;
    if (isGroup && node->GetObject()->GetMetaObject() == object->GetMetaObject() &&
        node->text == KIVNodeTextOf(object)) {
      return node;
    }
    // If a tree shows A, below it a group and in that B, the path A, B has no entry for the group.
    // B is not among the children of A, so the search goes on inside the group, and in groups
    // within it.
    if (KIVNavigNode_var inside = NodeAmong(node->children, object)) return inside;
  }
  return nullptr;
}

// Gives null for an empty path too. It expands nothing: an object below a collapsed node is not
// found.
KIVNavigNode_var ShownNode(KIVNavigTree& tree, const KIVPathElement& path) {
  tree.Update();
  KIVNavigNode_var node;
  for (const KIVBaseUnknown_var& object : path) {
    node = NodeAmong(node ? node->children : tree.GetRootNodes(), object);
    if (!node) break;
  }
  return node;
}

// An answer of Always ends the test before the children are listed. When the code asked throws,
// the node counts as one that cannot be expanded.
bool CanExpand(KIVNavigNode& node) {
  bool canExpand = false;
  KIVAskForNode([&] {
    KIVINavigNodeCtrl::ExpansionMode mode = KIVINavigNodeCtrl::ByChildren;
    const HRESULT result = KIVINavigNodeCtrl_var(&node)->GetExpansionMode(mode);
    canExpand = (SUCCEEDED(result) && mode == KIVINavigNodeCtrl::Always) ||
                KIVNodeChildrenOf(node.GetObject());
  });
  return canExpand;
}

// Takes the list as a copy, because CanExpand runs code that others have written: list and nodes
// stay valid even if that code changes the tree.
void PrintNodes(Nodes nodes, int depth, std::string& out) {
  for (const KIVNavigNode_var& node : nodes) {
    const char* const sign = !node->children.empty() ? "- " : CanExpand(*node) ? "+ " : ". ";
    out.append(2 * depth, ' ').append(sign);
    node->Describe(out);
    out += '\n';
    PrintNodes(node->children, depth + 1, out);
  }
}

// Each element goes in front of the path, so a part is read from its leaf upwards. With the path C
// and the part A, B, first B is added and then A, which gives A, B, C. An empty part adds nothing,
// not even the object.
void PutInFront(KIVPathElement& path, KIVBaseUnknown* object) {
  int done = 0;
  const KIVINavigateObjectModify_var contributor(object);
  const auto part = KIVPathElement_var::Adopt(contributor ? contributor->GetPath(done) : nullptr);
  if (part) {
    part->InitToLeafElement();
    while (KIVBaseUnknown* const element = part->NextFatherElement())
      path.AddFatherElement(element);
  } else if (!done && !KIVIsGroupingObject(object)) {
    path.AddFatherElement(object);
  }
}

}  // namespace

KIVPathElement* KIVPoolPathElement::GetPathElementPtr() {
  return KIVSessionState<Selection>().underConstruction;
}

KIVNavigBox::KIVNavigBox() : m_tree(std::make_unique<KIVNavigTree>()) {}

KIVNavigBox::~KIVNavigBox() = default;

void KIVNavigBox::AddRoot(KIVBaseUnknown* object) { m_tree->AddRoot(object); }

void KIVNavigBox::RemoveAllRoots() { m_tree->RemoveAllRoots(); }

KIVNavigContainer* KIVNavigBox::GetContainer() { return &m_tree->GetContainer(); }

KIVNavigController* KIVNavigBox::GetController() { return GetContainer()->GetController(); }

void KIVNavigBox::Update() { m_tree->Update(); }

HRESULT KIVNavigBox::Expand(const KIVPathElement& path) {
  const KIVNavigNode_var node = ShownNode(*m_tree, path);
  if (!node) return E_FAIL;
  KIVINavigElement_var(node)->ProcessAfterExpand();
  // ProcessAfterExpand may have taken the node out of the tree. The reference held here keeps it
  // alive for this test.
  if (!node->tree) return E_FAIL;
  m_tree->Expand(*node);
  m_tree->Update();
  return S_OK;
}

HRESULT KIVNavigBox::Collapse(const KIVPathElement& path) {
  const KIVNavigNode_var node = ShownNode(*m_tree, path);
  if (!node) return E_FAIL;
  m_tree->Collapse(*node);
  return S_OK;
}

HRESULT KIVNavigBox::Select(const KIVPathElement& path, int selected) {
  const KIVINavigModify_var node(ShownNode(*m_tree, path));
  if (!node) return E_FAIL;
  node->Select(selected);
  return S_OK;
}

HRESULT KIVNavigBox::DoubleClick(const KIVPathElement& path) {
  const KIVINavigElement_var node(ShownNode(*m_tree, path));
  if (!node) return E_FAIL;
  node->ProcessAfterAction();
  return S_OK;
}

HRESULT KIVNavigBox::GetShortHelp(const KIVPathElement& path, KIVUnicodeString& text) {
  const KIVNavigNode_var node = ShownNode(*m_tree, path);
  if (!node) return E_FAIL;
  text = node->text;
  return KIVINavigModify_var(node)->ModifyShortHelp(text);
}

KIVPathElement* KIVNavigBox::GetSelectionPath(const KIVPathElement& path) {
  KIVNavigNode_var node = ShownNode(*m_tree, path);
  if (!node) return nullptr;
  KIVPathElement_var selection = KIVNew<KIVPathElement>();
  // Lets GetPath see, through KIVPoolPathElement, what the nodes below have added. It is declared
  // after `selection`, so on an exception the pointer is put back before the path is released.
  const KIVScopedValue pool(KIVSessionState<Selection>().underConstruction, selection.Get());
  for (; node; node = node->father) PutInFront(*selection, node->GetObject());
  return selection.Detach();
}

// Takes the first match on each level and does not come back to a later sibling. Grouping objects
// are part of the result, and NodeAmong can find their nodes by type and text even after the
// objects were replaced.
KIVPathElement KIVNavigBox::FindNode(std::initializer_list<KIVUnicodeString> texts) {
  m_tree->Update();
  KIVPathElement path;
  KIVNavigNode_var node;
  for (const KIVUnicodeString& text : texts) {
    node = FirstOf(node ? node->children : m_tree->GetRootNodes(),
                   [&](auto& candidate) { return candidate->text == text; });
    if (!node) return KIVPathElement();
    path.AddChildElement(node->GetObject());
  }
  return path;
}

KIVUnicodeString KIVNavigBox::Print() {
  const auto read = [&] {
    m_tree->Update();
    std::string text;
    PrintNodes(m_tree->GetRootNodes(), 0, text);
    return text;
  };
  // There are at most two readings, so this ends even when each of them marks nodes again.
  const std::string text = read();
  // Finding out whether a node can be expanded may have loaded a document, which marks nodes to be
  // drawn again. Then the text is out of date, and is made anew.
  return m_tree->HasMarks() ? read() : text;
}
