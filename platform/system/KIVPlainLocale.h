#pragma once

#include <locale.h>

#include "platform/system/KIVBasicTypes.h"

/// While one lives, the C library serves this thread as it does in no country: numbers have a
/// point, days and the reasons of failures are English, letters are those of Unicode.
///
/// Programs with windows have it follow their user's language. What this library writes and
/// compares does not: files and bills are read elsewhere.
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
