#pragma once

#include "platform/tree/KIVIRedrawEvent.h"

/// The behaviour of redraw requests, without data; a base for extensions.
class KIVRedrawObject : public KIVIRedrawEvent {
  KIV_CLASS(KIVRedrawObject)

 public:
  /// 0 while no tree has a node: ask before walking many objects only to redraw them.
  static int AnyTree();
  /// Whether a tree shows the object as a node.
  static bool IsInTree(const KIVBaseUnknown* object);

  void Redraw() override;
  void RedrawChildren() override;
  void Refresh() override;
  void RefreshState() override;
  void RefreshAll() override;
};
