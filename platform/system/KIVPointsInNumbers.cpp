/*
 * Switches the thread to a "C" locale that all instances share.
 */
#include "platform/system/KIVPointsInNumbers.h"

KIVPointsInNumbers::KIVPointsInNumbers()
    : m_former(uselocale([] {
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        return plain;
      }())) {}
