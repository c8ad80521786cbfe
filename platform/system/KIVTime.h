#pragma once

#include <functional>

#include "platform/system/KIVUnicodeString.h"

/// A moment, to the second.
class KIVTime {
 public:
  /// The present time.
  KIVTime();
  /// Seconds since 1970; 0 is no time.
  KIVTime(long long seconds) : m_seconds(seconds) {}
  /// `zone` is the hours east of Greenwich. When a field is outside its range, the result is no
  /// time (0).
  KIVTime(int year, int month, int day, int hour, int minute, int second, int zone);

  long long GetTimeInSeconds() const { return m_seconds; }
  /// 1 for a time; 0 for no time.
  int GetStatus() const { return m_seconds != 0; }
  /// Local time, as `strftime` writes it in English.
  KIVUnicodeString ConvertToString(const char* format) const;

  bool operator==(const KIVTime&) const = default;

 private:
  long long m_seconds;
};

/// The present time. `hourCorrection` is always 0, since texts are written in local time.
void KIVGetCurrentTime(KIVTime& now, int& hourCorrection);
/// Replaces the clock for this session, for tests of what carries a date. An empty function brings
/// the real one back.
void KIVSetClock(std::function<long long()> seconds);
