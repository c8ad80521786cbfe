#pragma once

/// The settings of a KIVNavigContainer: a tree (KIVNavigBox) or an expanded node.
class KIVNavigController {
 public:
  /// How many levels below the container expand by themselves: 0 none, -1 all. For a tree it is 1
  /// at first; for an expanded node, one less than for the container that holds it. A change
  /// affects only nodes that appear afterwards.
  int GetDepth() const { return depth_; }
  void SetDepth(int depth) { depth_ = depth; }

  // SetDataCreateSubscribe and SetNoDuplicate have an effect only for a tree as a whole, and none
  // for an expanded node.

  /// With 0, the tree ignores KIVCreate and KIVDelete notifications. 1 at first.
  void SetDataCreateSubscribe(int on) { followsStructure_ = on != 0; }
  int GetDataCreateSubscribe() const { return followsStructure_; }
  /// From now on, an object gets no second node in the tree.
  void SetNoDuplicate() { noDuplicate_ = true; }
  int GetNoDuplicate() const { return noDuplicate_; }

  // These have no effect here; a program that paints the tree can read them. Children always stand
  // in the order in which their object lists them.
  void SetOrderedList(int mode) { orderedList_ = mode; }
  int GetOrderedList() const { return orderedList_; }
  void SetExtensionMode(int mode) { extensionMode_ = mode; }
  int GetExtensionMode() const { return extensionMode_; }
  void SetDereferenceMode(int mode) { dereferenceMode_ = mode; }
  int GetDereferenceMode() const { return dereferenceMode_; }

 private:
  int depth_ = 1;
  int orderedList_ = 0;
  int extensionMode_ = 0;
  int dereferenceMode_ = 0;
  bool followsStructure_ = true;
  bool noDuplicate_ = false;
};

/// Something that holds nodes: a tree (KIVNavigBox) or an expanded node.
class KIVNavigContainer {
 public:
  KIVNavigController* GetController() { return &controller_; }

 private:
  KIVNavigController controller_;
};
