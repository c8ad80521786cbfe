#pragma once

#include <locale.h>

#include "platform/system/KIVBasicTypes.h"

/// While such an object lives, the C library does not follow the user's language in this thread:
/// numbers have a decimal point, days and the reasons of failures are English, letters are those of
/// Unicode.
///
/// Programs with windows make it follow that language. What this library writes and compares must
/// not: files and bills are also read in other countries.
class KIVPlainLocale {
 public:
  KIVPlainLocale() : m_former(uselocale(Get())) {}
  KIVPlainLocale(const KIVPlainLocale&) = delete;
  KIVPlainLocale& operator=(const KIVPlainLocale&) = delete;
  ~KIVPlainLocale() { uselocale(m_former); }

  /// For the functions of the C library that take one.
  static locale_t Get();

 private:
  const locale_t m_former;
};

/// What printf writes in the plain locale, of any length.
[[gnu::format(printf, 1, 2)]] KIVString KIVFormatted(const char* format, ...);
