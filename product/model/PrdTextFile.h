#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Writes the lines of a bill, a report or an export in UTF-8, each with a blank before its end.
/// E_FAIL, with the reason as last error, leaves the earlier file as it was, and that of an open
/// document always.
HRESULT PrdWriteLines(const KIVUnicodeString& path, const KIVListValKIVUnicodeString& lines);

/// In decimal.
KIVUnicodeString PrdDecimal(long long number);

/// The text cut to that width in a line of fixed letters, or filled up to it.
KIVUnicodeString PrdResized(KIVUnicodeString text, int width, KIVWChar fill = ' ');
