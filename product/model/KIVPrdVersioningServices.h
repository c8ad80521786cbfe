#pragma once

/// Makes the replay of a recorded session behave like the version that recorded it.
class KIVPrdVersioningServices {
 public:
  /// True only while a session is captured or replayed at this record level or a later one.
  static bool IsRecordGE(int level);
};
