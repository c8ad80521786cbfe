#pragma once

/// Makes the replay of a recorded session behave like the version that recorded it.
class KIVPrdVersioningServices {
 public:
  /// Whether a session is being recorded, or one is replayed, at this level or a later one. A
  /// version of the module gets a new level when it would replay older records differently.
  static bool IsRecordGE(int level);
};
