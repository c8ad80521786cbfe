#pragma once

#include <initializer_list>
#include <memory>

#include "platform/system/KIVUnicodeString.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/visualization/KIVPathElement.h"

class KIVNavigTree;

/// The specification tree of a window, as a model in memory. Nodes exist only for what the box
/// shows. Redraw requests (KIVIRedrawEvent) and the model events of its roots mark nodes to be
/// drawn again.
///
/// A node is named by the path of objects from a root down to it. Operations with such a path draw
/// the marked nodes first.
class KIVNavigBox {
 public:
  KIVNavigBox();
  ~KIVNavigBox();

  /// Adds an object as a root. Takes constant time: the node is made when the tree is next drawn.
  /// Does nothing for an object that does not answer KIVINavigateObject.
  void AddRoot(KIVBaseUnknown* object);
  void RemoveAllRoots();
  KIVNavigContainer* GetContainer();
  KIVNavigController* GetController();
  /// Has no effect here; a program that paints the tree can read it.
  void SetHorizontalCentered(int centered) { m_centered = centered; }
  int GetHorizontalCentered() const { return m_centered; }
  /// Draws the nodes that are marked.
  void Update();

  // What a user does with a node. E_FAIL when the box does not show the node.
  HRESULT Expand(const KIVPathElement& node);
  HRESULT Collapse(const KIVPathElement& node);
  HRESULT Select(const KIVPathElement& node, int selected = 1);
  HRESULT DoubleClick(const KIVPathElement& node);
  HRESULT GetShortHelp(const KIVPathElement& node, KIVUnicodeString& text);
  /// The path that selecting the node adds to the selection, as a new object. Null when the node is
  /// not shown.
  KIVPathElement* GetSelectionPath(const KIVPathElement& node);

  /// Finds a shown node by the texts of the nodes from a root down to it. Of several, the first; an
  /// empty path when there is none.
  KIVPathElement FindNode(std::initializer_list<KIVUnicodeString> texts);
  /// The shown nodes, one a line: `  + Pump (Pump.1) [I_PRDProduct I_PRDGearsMask(0,0)] selected`.
  /// "+" stands before a node that can be expanded, "-" before an expanded one, "." before one
  /// without children.
  KIVUnicodeString Print();

 private:
  std::unique_ptr<KIVNavigTree> m_tree;
  int m_centered = 0;
};
