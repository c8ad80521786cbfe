/*
 * Measures text in the columns of a fixed-width font, and makes it fit on one line. Take walks the
 * text character by character, adds up the widths that follow from the two tables, and stops
 * before the limit would be passed. KIVTextWidth runs it with a limit out of reach and uses the
 * total; KIVUnitsWithin passes the caller's limit and uses the count.
 */
#include "platform/system/KIVTextWidth.h"

#include <algorithm>
#include <climits>

namespace {

struct Range {
  char32_t first, last;
};

constexpr Range kNoPlace[] = {{0x0300, 0x036F}, {0x200B, 0x200F}, {0x20D0, 0x20FF},
                              {0x3099, 0x309A}, {0xFE00, 0xFE0F}, {0xFE20, 0xFE2F}};
constexpr Range kTwoPlaces[] = {{0x1100, 0x115F},   {0x2E80, 0x303E},   {0x3041, 0xA4CF},
                                {0xA960, 0xA97F},   {0xAC00, 0xD7A3},   {0xF900, 0xFAFF},
                                {0xFE30, 0xFE6F},   {0xFF01, 0xFF60},   {0xFFE0, 0xFFE6},
                                {0x1F300, 0x1F64F}, {0x1F900, 0x1F9FF}, {0x20000, 0x3FFFD}};

template <std::size_t count>
bool IsIn(const Range (&ranges)[count], char32_t letter) {
  return std::ranges::any_of(ranges,
                             [=](const Range& r) { return r.first <= letter && letter <= r.last; });
}

int WidthOf(char32_t letter) {
  if (letter < 0x0300) return 1;
  // The order matters: U+3099 and U+309A lie in both tables, and must take no column.
  return IsIn(kNoPlace, letter) ? 0 : IsIn(kTwoPlaces, letter) ? 2 : 1;
}

/// Counts the units from the start of the text that fit into `width` columns. `width` becomes the
/// columns that they take.
int Take(std::u16string_view text, int& width) {
  const int limit = std::exchange(width, 0);
  std::size_t taken = 0;
  while (taken < text.size()) {
    const bool isPair = (text[taken] & 0xFC00) == 0xD800 && taken + 1 < text.size();
    const char32_t letter =
        isPair ? 0x10000 + ((text[taken] & 0x3FF) << 10) + (text[taken + 1] & 0x3FF) : text[taken];
    const int wider = width + WidthOf(letter);
    // An accent of width 0 still fits when all columns are used up, so it stays with its letter.
    if (wider > limit) break;
    width = wider;
    taken += isPair ? 2 : 1;
  }
  return static_cast<int>(taken);
}

}  // namespace

int KIVTextWidth(const KIVUnicodeString& text) {
  int width = INT_MAX;
  Take(text.View(), width);
  return width;
}

int KIVUnitsWithin(const KIVUnicodeString& text, int width) { return Take(text.View(), width); }

KIVUnicodeString KIVOnOneLine(const KIVUnicodeString& text) {
  const auto isControl = [](char16_t unit) { return unit < ' ' || (unit >= 0x7F && unit < 0xA0); };
  const std::u16string_view units = text.View();
  if (std::ranges::none_of(units, isControl)) return text;
  std::u16string line;
  for (std::size_t i = 0; i < units.size(); ++i) {
    // Skips the CR, so that CR LF becomes one blank and not two.
    if (units.substr(i).starts_with(u"\r\n")) ++i;
    line += isControl(units[i]) ? u' ' : units[i];
  }
  return KIVUnicodeString(line);
}
