#pragma once

#include "platform/system/KIVUnicodeString.h"

/// The places that the text takes in a line of fixed letters: Chinese, Japanese and Korean ones
/// take two, an accent that is a character of its own none.
int KIVTextWidth(const KIVUnicodeString& text);

/// The number of units with which the text begins that fit into this width.
int KIVUnitsWithin(const KIVUnicodeString& text, int width);
