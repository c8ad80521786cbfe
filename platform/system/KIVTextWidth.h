#pragma once

#include "platform/system/KIVUnicodeString.h"

/// The places that the text takes in a line of fixed letters: Chinese, Japanese and Korean ones
/// take two, an accent that is a character of its own none.
int KIVTextWidth(const KIVUnicodeString& text);

/// The text for one line of a table, a list or a terminal: a blank stands for each line break, tab
/// and other control character, which could command the terminal.
KIVUnicodeString KIVOnOneLine(const KIVUnicodeString& text);

/// The number of units with which the text begins that fit into this width.
int KIVUnitsWithin(const KIVUnicodeString& text, int width);
