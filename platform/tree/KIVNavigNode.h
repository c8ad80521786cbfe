#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/tree/KIVIGraphNode.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/tree/KIVNavigInstance.h"

KIV_DECLARE(KIVNavigNode)
class KIVNavigTree;

/// What of a node is to be drawn again.
enum KIVNodeMarks : unsigned char {
  KIVNodeText = 1,
  KIVNodeLook = 2,
  KIVNodeChildren = 4,
  KIVNodeBelow = 8,  ///< everything that is shown below it
  KIVNodeNew = 16,   ///< it may expand by itself
  KIVNodeItself = KIVNodeText | KIVNodeLook | KIVNodeChildren
};

/// One line of a tree: the component that node classes extend. Private to this library.
class KIVNavigNode final : public KIVIGraphNode {
  KIV_CLASS(KIVNavigNode)

 public:
  KIVNavigNode(KIVNavigTree& tree, KIVNavigNode* father, KIVBaseUnknown* object);

  void Reset() override;
  void SetIcon(const KIVUnicodeString& name) override { look_.icon = name; }
  void AddMask(const KIVUnicodeString& name, int place1, int place2, int value) override;
  void SetUIActiveMark(int marked) override { look_.uiActive = marked != 0; }
  int GetUIActiveMark() override { return look_.uiActive; }
  void SetDisplayCode(int code) override { look_.displayCode = code; }

  KIVBaseUnknown* GetObject() const { return instance.GetReference(); }
  /// Asks the node class; the look stays as it was when that fails.
  void DrawLook();
  /// Text, look and marks, without a line end.
  void Describe(std::string& line) const;

  KIVNavigTree* tree;    // null once the node has left it
  KIVNavigNode* father;  // null for a root
  KIVNavigInstance instance;
  KIVUnicodeString text;
  std::unique_ptr<KIVNavigContainer> container;  // while it is expanded
  std::vector<KIVNavigNode_var> children;
  unsigned pass = 0;         // the last one that drew something of it,
  unsigned char drawn = 0;   // and what
  unsigned char marked = 0;  // what waits to be drawn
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

  Look look_;
};

/// Calls what others have written for a node. False when that raises an error, which is logged: a
/// tree is drawn at the end of a command, and neither that nor the other nodes must suffer.
bool KIVAskForNode(const std::function<void()>& ask);

/// The text of the object's node; empty when it gives none.
KIVUnicodeString KIVNodeTextOf(KIVBaseUnknown* object);
/// The children that the object gives the tree; null for none.
std::unique_ptr<KIVListValKIVBaseUnknown_var> KIVNodeChildrenOf(KIVBaseUnknown* object);
/// Whether the object is no part of a document. Such an object only groups others, and is made anew
/// each time its father is asked.
bool KIVIsGroupingObject(const KIVBaseUnknown* object);
