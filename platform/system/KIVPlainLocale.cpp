/*
 * Provides the locale that is independent of the user's language, and formats text under it.
 */
#include "platform/system/KIVPlainLocale.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

locale_t KIVPlainLocale::Get() {
  static const locale_t plain = [] {
    const locale_t unicode = newlocale(LC_ALL_MASK, "C.UTF-8", nullptr);
    return unicode ? unicode : newlocale(LC_ALL_MASK, "C", nullptr);  // which knows ASCII letters
  }();
  return plain;
}

KIVString KIVFormatted(const char* format, ...) {
  const KIVPlainLocale plain;
  std::va_list arguments, again;
  va_start(arguments, format);
  // The first vsnprintf uses up `arguments`, so the second needs a copy made before it.
  va_copy(again, arguments);
  // A failure gives a negative length, hence an empty text.
  KIVString text(std::max(0, std::vsnprintf(nullptr, 0, format, arguments)), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  va_end(arguments);
  return text;
}
