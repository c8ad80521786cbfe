#pragma once

/// The settings of a box or of an expanded node.
class KIVNavigController {
 public:
  /// How many levels expand by themselves below the container: 0 none, -1 all. A box starts with
  /// 1, an expanded node with one less than its own container. It acts on nodes as they appear.
  int GetDepth() const { return depth_; }
  void SetDepth(int depth) { depth_ = depth; }

  // These count on the controller of a box only.

  /// 0: the tree ignores KIVCreate and KIVDelete notifications. 1 at first.
  void SetDataCreateSubscribe(int on) { followsStructure_ = on != 0; }
  int GetDataCreateSubscribe() const { return followsStructure_; }
  /// An object gets no second node in the box.
  void SetNoDuplicate() { noDuplicate_ = true; }
  int GetNoDuplicate() const { return noDuplicate_; }

  // Kept for a program that paints the tree. Children always stand in the order given.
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

/// What holds nodes: a box, or an expanded node.
class KIVNavigContainer {
 public:
  KIVNavigController* GetController() { return &controller_; }

 private:
  KIVNavigController controller_;
};
