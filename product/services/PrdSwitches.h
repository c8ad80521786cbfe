#pragma once

/// A switch that other modules still set, though shapes are always enabled.
class KIVPrdReconciliateKIVShape {
 public:
  static void EnableKIVShape();
  static void DisableKIVShape();

  /// Always 1.
  static unsigned char IsKIVShapeEnabled();
};
