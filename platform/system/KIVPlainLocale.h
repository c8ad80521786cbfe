#pragma once

#include <locale.h>

#include "platform/system/KIVBasicTypes.h"

/// While a KIVPlainLocale lives, the C library ignores the user's language in this thread: numbers
/// have a decimal point, names of days and reasons of failures are English, letters are those of
/// Unicode.
///
/// Programs with windows switch the C library to the user's language. What this library writes and
/// compares must not depend on it: files and bills are also read in other countries.
class KIVPlainLocale {
 public:
  KIVPlainLocale() : m_former(uselocale(Get())) {}
  KIVPlainLocale(const KIVPlainLocale&) = delete;
  KIVPlainLocale& operator=(const KIVPlainLocale&) = delete;
  ~KIVPlainLocale() { uselocale(m_former); }

  /// The plain locale, for functions of the C library that take one as argument.
  static locale_t Get();

 private:
  const locale_t m_former;
};

/// The text that printf would write, of any length, and the same whatever the user's language.
[[gnu::format(printf, 1, 2)]] KIVString KIVFormatted(const char* format, ...);
