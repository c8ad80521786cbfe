#pragma once

#include <initializer_list>
#include <memory>

#include "platform/system/KIVUnicodeString.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/visualization/KIVPathElement.h"

class KIVNavigTree;

/// The specification tree of a window, as a model in memory. Nodes exist only for what the box
/// shows. The box follows redraw requests (KIVIRedrawEvent) and the model events of its roots.
///
/// A node is named by the path of objects from a root down to it. Every operation that takes or
/// gives one first draws what is marked.
class KIVNavigBox {
 public:
  KIVNavigBox();
  ~KIVNavigBox();

  /// Constant time: the node is made when the tree is next drawn. Ignores an object without
  /// KIVINavigateObject.
  void AddRoot(KIVBaseUnknown* object);
  void RemoveAllRoots();
  KIVNavigContainer* GetContainer();
  KIVNavigController* GetController();
  /// Kept for a program that paints the tree.
  void SetHorizontalCentered(int centered) { centered_ = centered; }
  int GetHorizontalCentered() const { return centered_; }
  /// Draws what is marked.
  void Update();

  // What a user does. E_FAIL when the box does not show the node.
  HRESULT Expand(const KIVPathElement& node);
  HRESULT Collapse(const KIVPathElement& node);
  HRESULT Select(const KIVPathElement& node, int selected = 1);
  HRESULT DoubleClick(const KIVPathElement& node);
  HRESULT GetShortHelp(const KIVPathElement& node, KIVUnicodeString& text);
  /// A new path: what selecting the node puts into the selection. Null when it is not shown.
  KIVPathElement* GetSelectionPath(const KIVPathElement& node);

  /// The first shown node with these texts from a root down; an empty path when there is none.
  KIVPathElement FindNode(std::initializer_list<KIVUnicodeString> texts);
  /// One line a node, such as `  + Pump (Pump.1) [I_PRDProduct I_PRDGearsMask(0,0)] selected`:
  /// "+" can be expanded, "-" is expanded, "." has no children.
  KIVUnicodeString Print();

 private:
  std::unique_ptr<KIVNavigTree> tree_;
  int centered_ = 0;
};
