#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Asks every tree to draw the nodes of an object again; answered by all features, containers and
/// documents. A call only marks the nodes. They are drawn once, when somebody next reads the tree.
KIV_INTERFACE(KIVIRedrawEvent, "")
class KIVIRedrawEvent : public virtual KIVBaseUnknown {
 public:
  /// Draws text, icon and masks again, and lists the children again if the node is expanded.
  virtual void Redraw() = 0;
  /// Lists the children again, and nothing else.
  virtual void RedrawChildren() = 0;
  /// Draws the node again, and all that is shown below it.
  virtual void Refresh() = 0;
  /// Draws icon and masks again, and nothing else.
  virtual void RefreshState() = 0;
  /// Does what Refresh does.
  virtual void RefreshAll() = 0;
};
