#pragma once

#include "platform/tree/KIVIRedrawEvent.h"

/// Implements KIVIRedrawEvent, without data. A base for extensions.
class KIVRedrawObject : public KIVIRedrawEvent {
  KIV_CLASS(KIVRedrawObject)

 public:
  /// Whether any tree has a node; 0 when none has. Ask this before walking many objects only to
  /// draw them again.
  static int AnyTree();
  /// Whether a tree shows the object as a node.
  static bool IsInTree(const KIVBaseUnknown* object);

  void Redraw() override;
  void RedrawChildren() override;
  void Refresh() override;
  void RefreshState() override;
  void RefreshAll() override;
};
