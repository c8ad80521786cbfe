#pragma once

#include "platform/system/KIVUnicodeString.h"

/// The number of columns that the text takes in a font of fixed width. Chinese, Japanese and Korean
/// letters take two; an accent that is a character of its own takes none.
int KIVTextWidth(const KIVUnicodeString& text);

/// The text with a blank for each line break, tab and other control character, for one line of a
/// table, a list or a terminal. (Control characters could give the terminal commands.)
KIVUnicodeString KIVOnOneLine(const KIVUnicodeString& text);

/// How many UTF-16 units of the text, from its start, fit into `width` columns.
int KIVUnitsWithin(const KIVUnicodeString& text, int width);
