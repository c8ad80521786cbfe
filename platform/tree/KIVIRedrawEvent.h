#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Asks every tree to draw the nodes of an object again; answered by all features, containers and
/// documents. A request only marks the nodes. They are drawn once, at the end of the transaction or
/// when the tree is read.
KIV_INTERFACE(KIVIRedrawEvent, "")
class KIVIRedrawEvent : public virtual KIVBaseUnknown {
 public:
  /// Text, icon and masks, and the list of children where the node is expanded.
  virtual void Redraw() = 0;
  /// Only the list of children.
  virtual void RedrawChildren() = 0;
  /// The node and all that is shown below it.
  virtual void Refresh() = 0;
  /// Only icon and masks.
  virtual void RefreshState() = 0;
  /// The same as Refresh.
  virtual void RefreshAll() = 0;
};
