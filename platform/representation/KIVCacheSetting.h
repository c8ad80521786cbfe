#pragma once

/// The settings of the visualization cache, kept in the repository "KIVCacheSetting".
class KIVCacheSetting {
 public:
  /// The session's object: borrowed, never null.
  static KIVCacheSetting* CreateCacheSetting();

  /// Whether the cache is on. 0, the default: it is off, and every shape is loaded. Above 0: shapes
  /// are drawn from their visualization files until somebody needs their geometry.
  int GetActivationMode();
  void SetActivationMode(int mode);
  /// How the date in the name of a visualization file is written: 0 in UTC, 1 in local time.
  int GetTimeFormatW();
};
