#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Writes the lines of a bill, a report or an export in UTF-8, each with a blank at its end. On
/// E_FAIL the former file is unchanged, and the last error tells the reason. The file of an open
/// document is never overwritten.
HRESULT PrdWriteLines(const KIVUnicodeString& path, const KIVListValKIVUnicodeString& lines);

/// The number as decimal text.
KIVUnicodeString PrdDecimal(long long number);

/// Cuts or fills the text to this width, for text in a font of fixed width.
KIVUnicodeString PrdResized(KIVUnicodeString text, int width, KIVWChar fill = ' ');
