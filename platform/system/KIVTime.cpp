/*
 * Builds moments as seconds since 1970 and writes them as local time. A clock in the session
 * state, once set, takes the place of the system's, so KIVTime() and KIVGetCurrentTime, which
 * calls it, both follow KIVSetClock.
 */
#include "platform/system/KIVTime.h"

#include <ctime>
#include <string>

#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct Clock {
  std::function<long long()> seconds;
};

}  // namespace

KIVTime::KIVTime() {
  const Clock& clock = KIVSessionState<Clock>();
  m_seconds = clock.seconds ? clock.seconds() : std::time(nullptr);
}

KIVTime::KIVTime(int year, int month, int day, int hour, int minute, int second, int zone)
    : m_seconds(0) {
  if (year < 1 || month < 1) return;
  std::tm fields{};
  fields.tm_year = year - 1900;
  fields.tm_mon = month - 1;
  fields.tm_mday = day;
  fields.tm_hour = hour;
  fields.tm_min = minute;
  fields.tm_sec = second;
  const std::time_t utc = timegm(&fields);  // carries what overflows into the next field
  // A field that timegm had to carry no longer has the value that was given: 31 April comes back
  // as 1 May, and the result stays 0.
  const bool inRange = fields.tm_mon == month - 1 && fields.tm_mday == day &&
                       fields.tm_hour == hour && fields.tm_min == minute;
  // Noon in zone 2 is 10:00 UTC, so the zone is subtracted.
  if (inRange) m_seconds = utc - zone * 3600LL;
}

KIVUnicodeString KIVTime::ConvertToString(const char* format) const {
  const std::time_t moment = m_seconds;
  std::tm fields{};
  if (!format || !localtime_r(&moment, &fields)) return "";
  constexpr std::size_t kLongestField = 64;
  std::string text(std::string_view(format).size() * kLongestField + 1, '\0');
  // strftime_l returns 0 when the result does not fit, which leaves the text empty.
  text.resize(strftime_l(text.data(), text.size(), format, &fields, KIVPlainLocale::Get()));
  return text.c_str();
}

void KIVGetCurrentTime(KIVTime& now, int& hourCorrection) {
  now = KIVTime();
  hourCorrection = 0;
}

void KIVSetClock(std::function<long long()> seconds) {
  KIVSessionState<Clock>().seconds = std::move(seconds);
}
