#pragma once

#include <functional>

#include "platform/system/KIVUnicodeString.h"

/// A moment, to the second.
class KIVTime {
 public:
  /// Now.
  KIVTime();
  /// Seconds since 1970; 0 is no time.
  KIVTime(long long seconds) : seconds_(seconds) {}
  /// `zone` is the hours east of Greenwich. No time when a field lies outside its range.
  KIVTime(int year, int month, int day, int hour, int minute, int second, int zone);

  long long GetTimeInSeconds() const { return seconds_; }
  /// 0 for no time.
  int GetStatus() const { return seconds_ != 0; }
  /// Local time, as `strftime` writes it in English.
  KIVUnicodeString ConvertToString(const char* format) const;

  bool operator==(const KIVTime&) const = default;

 private:
  long long seconds_;
};

/// Texts are written in local time, so the correction is always 0.
void KIVGetCurrentTime(KIVTime& now, int& hourCorrection);
/// Replaces the clock for this session, for tests of what carries a date. Empty: the real one.
void KIVSetClock(std::function<long long()> seconds);
