#pragma once

/// The settings of a KIVNavigContainer: a tree (KIVNavigBox) or an expanded node.
class KIVNavigController {
 public:
  /// How many levels below the container expand by themselves: 0 none, -1 all. For a tree it is 1
  /// at first; for an expanded node, one less than for the container that holds it. A change
  /// affects only nodes that appear afterwards.
  int GetDepth() const { return m_depth; }
  void SetDepth(int depth) { m_depth = depth; }

  // SetDataCreateSubscribe and SetNoDuplicate have an effect only for a tree as a whole, and none
  // for an expanded node.

  /// With 0, the tree ignores KIVCreate and KIVDelete notifications. 1 at first.
  void SetDataCreateSubscribe(int on) { m_followsStructure = on != 0; }
  int GetDataCreateSubscribe() const { return m_followsStructure; }
  /// From now on, an object gets no second node in the tree.
  void SetNoDuplicate() { m_noDuplicate = true; }
  int GetNoDuplicate() const { return m_noDuplicate; }

  // These have no effect here; a program that paints the tree can read them. Children always stand
  // in the order in which their object lists them.
  void SetOrderedList(int mode) { m_orderedList = mode; }
  int GetOrderedList() const { return m_orderedList; }
  void SetExtensionMode(int mode) { m_extensionMode = mode; }
  int GetExtensionMode() const { return m_extensionMode; }
  void SetDereferenceMode(int mode) { m_dereferenceMode = mode; }
  int GetDereferenceMode() const { return m_dereferenceMode; }

 private:
  int m_depth = 1;
  int m_orderedList = 0;
  int m_extensionMode = 0;
  int m_dereferenceMode = 0;
  bool m_followsStructure = true;
  bool m_noDuplicate = false;
};

/// Something that holds nodes: a tree (KIVNavigBox) or an expanded node.
class KIVNavigContainer {
 public:
  KIVNavigController* GetController() { return &m_controller; }

 private:
  KIVNavigController m_controller;
};
