#pragma once

#include <locale.h>

/// While one lives, printf writes the numbers of this thread with a point, whatever language the
/// program speaks.
class KIVPointsInNumbers {
 public:
  KIVPointsInNumbers();
  KIVPointsInNumbers(const KIVPointsInNumbers&) = delete;
  ~KIVPointsInNumbers() { uselocale(m_former); }

 private:
  const locale_t m_former;
};
