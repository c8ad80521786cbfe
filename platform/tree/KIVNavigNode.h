#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/tree/KIVIGraphNode.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/tree/KIVNavigInstance.h"

KIV_DECLARE(KIVNavigNode)
class KIVNavigTree;

/// What is to be drawn again of a node.
enum KIVNodeMarks : unsigned char {
  KIVNodeText = 1,
  KIVNodeLook = 2,
  KIVNodeChildren = 4,
  KIVNodeBelow = 8,  ///< all nodes that are shown below it
  KIVNodeNew = 16,   ///< it has just appeared, and may expand by itself
  KIVNodeItself = KIVNodeText | KIVNodeLook | KIVNodeChildren
};

/// The nodes of a tree by their objects. A shape may have nodes in a hundred thousand places.
using KIVNodesOfObjects = std::multimap<const KIVBaseUnknown*, KIVNavigNode*>;

/// A node: one line of a tree. The node class (see KIVNodeExtension) is an extension of this
/// component. Private to this library.
class KIVNavigNode final : public KIVIGraphNode {
  KIV_CLASS(KIVNavigNode)

 public:
  KIVNavigNode(KIVNavigTree& tree, KIVNavigNode* father, KIVBaseUnknown* object);

  void Reset() override;
  void SetIcon(const KIVUnicodeString& name) override { m_look.icon = name; }
  void AddMask(const KIVUnicodeString& name, int place1, int place2, int value) override;
  void SetUIActiveMark(int marked) override { m_look.uiActive = marked != 0; }
  int GetUIActiveMark() override { return m_look.uiActive; }
  void SetDisplayCode(int code) override { m_look.displayCode = code; }

  KIVBaseUnknown* GetObject() const { return instance.GetReference(); }
  /// Lets the node class set the look. When that throws, the look stays as it was.
  void DrawLook();
  /// Appends text, look and marks to `line`, without a line end.
  void Describe(std::string& line) const;

  KIVNavigTree* tree;    // null once the node has left it
  KIVNavigNode* father;  // null for a root
  KIVNavigInstance instance;
  KIVNodesOfObjects::iterator entry;  // of this node in the tree
  KIVUnicodeString text;
  std::unique_ptr<KIVNavigContainer> container;  // while it is expanded
  std::vector<KIVNavigNode_var> children;
  unsigned pass = 0;         // the last drawing pass that drew some of it,
  unsigned char drawn = 0;   // and what it drew
  unsigned char marked = 0;  // what is to be drawn again
  bool selected = false;

 private:
  struct Mask {
    KIVUnicodeString name;
    int place1, place2;
  };

  struct Look {
    bool uiActive = false;
    int displayCode = 0;
    KIVUnicodeString icon;
    std::vector<Mask> masks;
  };

  Look m_look;
};

/// Calls code that others have written for a node. When it throws, the error is logged and the
/// result is false: neither the other nodes nor who reads the tree must suffer.
bool KIVAskForNode(const std::function<void()>& ask);

/// The text for the node of an object; empty when the object gives none.
KIVUnicodeString KIVNodeTextOf(KIVBaseUnknown* object);
/// The children that an object has in the tree; null for none.
std::unique_ptr<KIVListValKIVBaseUnknown_var> KIVNodeChildrenOf(KIVBaseUnknown* object);
/// Whether the object is in no document. Such an object only groups others, and its father makes a
/// new one each time that it lists its children.
bool KIVIsGroupingObject(const KIVBaseUnknown* object);
