#pragma once

/// A switch that other modules still set, though shapes are always enabled.
class KIVPrdReconciliateKIVShape {
 public:
  static void EnableKIVShape() {}
  static void DisableKIVShape() {}
  static unsigned char IsKIVShapeEnabled() { return 1; }
};

/// Whether the module redraws after a change. Starts on.
unsigned char Get_PrdDoRedraw();
void Set_PrdDoRedraw(unsigned char on);
