/*
 * Keeps text as UTF-16 units in a counted buffer, converts it from and to UTF-8, and compares,
 * searches, edits and formats it. The constructors fill a buffer from Allocate. Append, Insert,
 * Erase and the replacing methods go through Splice, which writes in place only when no other text
 * shares the buffer. A change of the units must end in SetLength, since that drops the UTF-8 copy
 * and the hash that ToUtf8 and Hash keep in the buffer. Ill-formed UTF-8, and half a surrogate
 * pair on the way out, becomes U+FFFD.
 */
#include "platform/system/KIVUnicodeString.h"

#include <wctype.h>

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <ostream>

#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVSlabs.h"

namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr char32_t kFirstOfPairs = 0x10000;
constexpr auto npos = std::u16string_view::npos;

bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

/// Cuts a character of several bytes off the front. When the bytes are ill-formed, cuts off as many
/// as could have begun a character, and returns U+FFFD.
char32_t TakeLongUtf8(std::string_view& bytes) {
  const unsigned lead = static_cast<unsigned char>(bytes.front());
  bytes.remove_prefix(1);
  // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin overlong forms, and
  // what follows 0xF4 would lie beyond U+10FFFF.
  if (lead < 0xC2 || lead > 0xF4) return kReplacement;

  const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
  // The range of the second byte rules out overlong forms, surrogates and values beyond U+10FFFF.
  unsigned low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
  unsigned high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
  // Keeps the payload bits of the lead. For E2 82 AC that is 2; the loop then makes 0x82 and
  // 0x20AC of it.
  char32_t character = lead & (0x3F >> following);
  for (int i = 0; i < following; ++i, low = 0x80, high = 0xBF) {
    // The end of the input counts as byte 0, which is below each lower bound, so a character that
    // is cut short is ill-formed.
    const unsigned byte = bytes.empty() ? 0 : static_cast<unsigned char>(bytes.front());
    // The byte that does not fit stays in the input, since it may begin a character itself: E2 82
    // 41 gives one U+FFFD and then "A".
    if (byte < low || byte > high) return kReplacement;
    character = character << 6 | (byte & 0x3F);
    bytes.remove_prefix(1);
  }
  return character;
}

/// Cuts any character off the front, as TakeLongUtf8 does.
inline char32_t TakeUtf8(std::string_view& bytes) {
  const unsigned char lead = bytes.front();
  if (lead >= 0x80) return TakeLongUtf8(bytes);
  bytes.remove_prefix(1);
  return lead;
}

/// Cuts one character off the front. Half of a surrogate pair is returned as it is.
char32_t TakeUtf16(std::u16string_view& units) {
  const char32_t first = units.front();
  units.remove_prefix(1);
  if (!IsHighSurrogate(first) || units.empty() || !IsLowSurrogate(units.front())) return first;
  const char32_t second = units.front();
  units.remove_prefix(1);
  return kFirstOfPairs + ((first - 0xD800) << 10) + (second - 0xDC00);
}

void AppendUtf8(KIVString& bytes, char32_t character) {
  if (character < 0x80) return bytes.push_back(static_cast<char>(character));
  if (IsHighSurrogate(character) || IsLowSurrogate(character)) character = kReplacement;
  const int following = character < 0x800 ? 1 : character < kFirstOfPairs ? 2 : 3;
  // The low byte of the shifted mask is 0xC0, 0xE0 or 0xF0 for one, two or three following bytes.
  // U+20AC has two, so its lead is 0xE0 | 2 = 0xE2.
  bytes.push_back(static_cast<char>((0xFF80 >> following) | (character >> 6 * following)));
  for (int i = following - 1; i >= 0; --i) {
    bytes.push_back(static_cast<char>(0x80 | ((character >> 6 * i) & 0x3F)));
  }
}

KIVWChar* PutUtf16(KIVWChar* out, char32_t character) {
  if (character >= kFirstOfPairs) {
    *out++ = static_cast<KIVWChar>(0xD800 + ((character - kFirstOfPairs) >> 10));
    // Subtracting 0x10000 would not change the low ten bits, so they are taken directly.
    character = 0xDC00 + (character & 0x3FF);
  }
  *out++ = static_cast<KIVWChar>(character);
  return out;
}

KIVWChar Lower(KIVWChar unit) {
  if (unit >= u'A' && unit <= u'Z') return unit - u'A' + u'a';
  return unit >= 0x80 ? KIVWChar(towlower_l(unit, KIVPlainLocale::Get())) : unit;
}

KIVWChar Upper(KIVWChar unit) {
  if (unit >= u'a' && unit <= u'z') return unit - u'a' + u'A';
  return unit >= 0x80 ? KIVWChar(towupper_l(unit, KIVPlainLocale::Get())) : unit;
}

// Maps unit by unit, so the length stays the same. It works on a copy, because other texts may
// share the buffer.
KIVUnicodeString Mapped(std::u16string_view text, KIVWChar (*map)(KIVWChar)) {
  std::u16string mapped(text);
  for (KIVWChar& unit : mapped) unit = map(unit);
  return KIVUnicodeString(std::u16string_view(mapped));
}

/// The part of the range that lies within the text.
std::u16string_view Cut(std::u16string_view text, int from, int length) {
  // The sums are made in long long, so that a length of INT_MAX cannot overflow. In a text of 5
  // units, from -2 and length 4 give the first 2 units; a negative length gives none.
  const auto size = static_cast<long long>(text.size());
  const long long begin = std::clamp<long long>(from, 0, size);
  const long long end = std::clamp(static_cast<long long>(from) + length, begin, size);
  return text.substr(begin, end - begin);
}

/// Checks a printf format: it must have exactly one conversion, and that must be one of
/// `conversions`, so that printf reads one argument of the right type. Returns the format without
/// size letters.
std::optional<KIVString> CheckedFormat(const char* format, const char* conversions) {
  if (!format) return std::nullopt;
  KIVString checked;
  int count = 0;
  while (*format) {
    checked += *format;
    if (*format++ != '%') continue;
    // "%%" prints a percent sign and reads no argument, so it is copied without being counted.
    if (*format != '%') {
      const std::size_t options = std::strspn(format, "-+ #0123456789.");
      checked.append(format, options);
      format += options;
      // Drops the size letters, since the value is an int or a double whatever the format says:
      // "%5ld" becomes "%5d".
      format += std::strspn(format, "lLh");
      // The test for the end comes first, because strchr would also find the closing zero. A "*"
      // is refused here, too: it would read a second argument.
      if (!*format || !std::strchr(conversions, *format)) return std::nullopt;
      ++count;
    }
    checked += *format++;
  }
  return count == 1 ? std::optional(checked) : std::nullopt;
}

template <class Number>
int Print(KIVUnicodeString& text, Number value, const char* format, const char* conversions) {
  // When the format is refused, the text stays as it was and the result is 0.
  const std::optional<KIVString> checked = CheckedFormat(format, conversions);
  if (!checked) return 0;
  text = KIVFormatted(checked->c_str(), value);
  return 1;
}

// The size of a buffer with room for the units and a closing zero. Allocate and Release must both
// use it, since KIVSlabs has to get back the size that it gave.
template <class Header>
std::size_t BytesFor(std::size_t capacity) {
  return sizeof(Header) + (capacity + 1) * sizeof(KIVWChar);
}

}  // namespace

// The buffer

KIVUnicodeString::Buffer* KIVUnicodeString::Allocate(std::size_t capacity) {
  // Lengths and capacities are kept as int.
  KIV_ASSERT(capacity < INT_MAX);
  void* const memory = KIVSlabs::Take(BytesFor<Buffer>(capacity));
  return ::new (memory) Buffer{1, 0, static_cast<int>(capacity), 0, nullptr};
}

void KIVUnicodeString::Release(Buffer* buffer) noexcept {
  if (--buffer->references != 0) return;
  delete buffer->utf8;
  KIVSlabs::Give(buffer, BytesFor<Buffer>(buffer->capacity));
}

/// Sets the length after a change to the units, in a buffer that no other text shares.
void KIVUnicodeString::SetLength(std::size_t length) {
  m_buffer->length = static_cast<int>(length);
  m_buffer->Units()[length] = 0;
  // 0 stands for a hash that is not computed yet.
  m_buffer->hash = 0;
  delete std::exchange(m_buffer->utf8, nullptr);
}

/// Replaces a range of the text by `by`, which may lie in this text.
void KIVUnicodeString::Splice(int from, int length, std::u16string_view by) {
  if (length == 0 && by.empty()) return;
  const std::u16string_view old = View();
  const std::size_t size = old.size() - length + by.size();
  // Only an addition at the end of an unshared buffer may be written in place.
  const bool isOwnEnd = m_buffer && m_buffer->references == 1 && from == m_buffer->length;
  if (isOwnEnd && size <= std::size_t(m_buffer->capacity)) {
    // Even when `by` lies in this text, it ends before the place written to, so the copy does not
    // overwrite its source.
    std::copy(by.begin(), by.end(), m_buffer->Units() + from);
    return SetLength(size);
  }

  // A text that is appended to gets room to grow, so that building one takes linear time.
  KIVUnicodeString result;
  // Adding 1 unit to a full buffer of 10 makes room for 11 + 5 = 16, so the next 5 units need no
  // new buffer.
  result.m_buffer = Allocate(isOwnEnd ? size + size / 2 : size);
  KIVWChar* out = result.m_buffer->Units();
  for (const std::u16string_view part : {old.substr(0, from), by, old.substr(from + length)}) {
    out = std::copy(part.begin(), part.end(), out);
  }
  result.SetLength(size);
  // The old buffer is given up only now, after `by`, which may point into it, has been copied.
  std::swap(m_buffer, result.m_buffer);
}

KIVUnicodeString::KIVUnicodeString(const char* utf8)
    : KIVUnicodeString(std::string_view(utf8 ? utf8 : "")) {}

KIVUnicodeString::KIVUnicodeString(const KIVWChar* text)
    : KIVUnicodeString(std::u16string_view(text ? text : u"")) {}

KIVUnicodeString::KIVUnicodeString(std::string_view utf8) {
  if (utf8.empty()) return;
  // Three bytes make one unit at most and four make two, so the loop below needs no check for
  // room.
  m_buffer = Allocate(utf8.size());  // No character has more units than bytes.
  KIVWChar* out = m_buffer->Units();
  while (!utf8.empty()) out = PutUtf16(out, TakeUtf8(utf8));
  SetLength(out - m_buffer->Units());
}

KIVUnicodeString::KIVUnicodeString(std::u16string_view text) {
  if (text.empty()) return;
  m_buffer = Allocate(text.size());
  std::copy(text.begin(), text.end(), m_buffer->Units());
  SetLength(text.size());
}

// Comparison

bool KIVUnicodeString::operator==(const char* utf8) const {
  std::u16string_view units = View();
  if (!utf8) return units.empty();
  // This operator mostly compares with a short name in ASCII.
  std::size_t equal = 0;
  // Runs as long as the name is ASCII, where one byte matches one unit; the rest is compared by
  // whole characters.
  for (; utf8[equal] && !(utf8[equal] & 0x80); ++equal) {
    if (equal == units.size() || units[equal] != utf8[equal]) return false;
  }
  if (!utf8[equal]) return equal == units.size();
  std::string_view bytes(utf8 + equal);
  units.remove_prefix(equal);
  while (!bytes.empty() && !units.empty()) {
    // Decodes as the constructor does, so ill-formed bytes equal the U+FFFD that they would have
    // become in a text.
    if (TakeUtf8(bytes) != TakeUtf16(units)) return false;
  }
  return bytes.empty() && units.empty();
}

// Returns 2 for equal texts, 1 for texts that differ only in case, and 0 for others.
int KIVUnicodeString::Compare(const KIVUnicodeString& other) const {
  if (*this == other) return 2;
  const std::u16string_view a = View(), b = other.View();
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](KIVWChar x, KIVWChar y) {
    // Both cases are tried, since letters may share only one: the two small forms of the Greek
    // sigma differ, but have the same capital.
    return Lower(x) == Lower(y) || Upper(x) == Upper(y);
  });
}

std::size_t KIVUnicodeString::Hash() const {
  if (IsEmpty()) return 0;
  // A hash that happens to be 0 is computed again at each call, with the same result.
  if (m_buffer->hash == 0) {
    m_buffer->hash = static_cast<unsigned>(std::hash<std::u16string_view>()(View()));
  }
  return m_buffer->hash;
}

// Reading

KIVWChar KIVUnicodeString::operator[](int position) const {
  // The closing zero is not part of the text, so a position equal to the length is refused.
  KIV_ASSERT(position >= 0 && position < GetLengthInChar());
  return m_buffer->Units()[position];
}

// The view points into the copy kept in the buffer. It ends when SetLength drops that copy or the
// buffer is released.
std::string_view KIVUnicodeString::ToUtf8() const {
  if (IsEmpty()) return "";
  if (!m_buffer->utf8) {
    KIVString bytes;
    bytes.reserve(m_buffer->length);
    for (std::u16string_view units = View(); !units.empty();) AppendUtf8(bytes, TakeUtf16(units));
    m_buffer->utf8 = new KIVString(std::move(bytes));
  }
  return *m_buffer->utf8;
}

// Returns the position of a match that begins at `from` or later, or -1. Backward takes the last
// match in the whole text and then checks it against `from`: in "abcabc", "abc" is found at 3 for
// `from` 2, and not at all for 4.
int KIVUnicodeString::SearchSubString(const KIVUnicodeString& what, int from, int mode) const {
  if (what.IsEmpty()) return -1;
  const std::size_t start = std::max(from, 0);
  const std::size_t found =
      mode == SearchBackward ? View().rfind(what.View()) : View().find(what.View(), start);
  return found == npos || found < start ? -1 : static_cast<int>(found);
}

KIVUnicodeString KIVUnicodeString::SubString(int from, int length) const {
  const std::u16string_view part = Cut(View(), from, length);
  // Only a true part is built from its units; the whole text is returned as it is.
  return part.size() == View().size() ? *this : KIVUnicodeString(part);
}

// Changing

void KIVUnicodeString::Append(const KIVUnicodeString& text) {
  if (IsEmpty()) {
    *this = text;
  } else {
    Splice(GetLengthInChar(), 0, text.View());
  }
}

void KIVUnicodeString::Insert(int at, const KIVUnicodeString& text) {
  // A position outside the text means its nearer end.
  Splice(std::clamp(at, 0, GetLengthInChar()), 0, text.View());
}

void KIVUnicodeString::Erase(int from, int length) {
  const std::u16string_view part = Cut(View(), from, length);
  // Cut has already shortened the range, so Splice gets a start and a length within the text.
  // Erasing 4 units from -2 removes the first 2.
  Splice(std::clamp(from, 0, GetLengthInChar()), static_cast<int>(part.size()), {});
}

// Replaces the first match only. Returns 1, or 0 when there is none.
int KIVUnicodeString::ReplaceSubString(const KIVUnicodeString& old, const KIVUnicodeString& by) {
  const int at = SearchSubString(old);
  if (at < 0) return 0;
  Splice(at, old.GetLengthInChar(), by.View());
  return 1;
}

int KIVUnicodeString::ReplaceAll(const KIVUnicodeString& old, const KIVUnicodeString& by) {
  std::u16string result;
  int count = 0;
  int from = 0;
  // Searches the unchanged text and goes on behind each match, so what is put in is not searched
  // again, and replacing "a" by "aa" comes to an end.
  for (int at; (at = SearchSubString(old, from)) >= 0; from = at + old.GetLengthInChar()) {
    result.append(View().substr(from, at - from)).append(by.View());
    ++count;
  }
  // `from` is now the end of the last match. For "a-b-c" with "+" for "-", `result` is "a+b+" and
  // `from` is 4; the "c" behind it is kept.
  if (count != 0) Splice(0, from, result);
  return count;
}

void KIVUnicodeString::ToLower() { *this = Mapped(View(), Lower); }

void KIVUnicodeString::ToUpper() { *this = Mapped(View(), Upper); }

// Cuts the text to `width` units, or fills it up at the end. A width of 0 or less leaves it empty.
void KIVUnicodeString::ReSize(int width, KIVWChar fill) {
  const int length = GetLengthInChar();
  if (width <= length) {
    *this = SubString(0, width);
  } else {
    Splice(length, 0, std::u16string(width - length, fill));
  }
}

// Numbers

int KIVUnicodeString::BuildFromNum(int value, const char* format) {
  return Print(*this, value, format, "diuoxX");
}

int KIVUnicodeString::BuildFromNum(double value, const char* format) {
  return Print(*this, value, format, "fFeEgG");
}

int KIVUnicodeString::ConvertToNum(int* value, const char* format) const {
  const std::string_view kind(format ? format : "");
  // The last letter of the format chooses the base: with "%x", "1F" is read as 31. Without a
  // format the base is 10.
  const int base = kind.ends_with('x') || kind.ends_with('X') ? 16 : kind.ends_with('o') ? 8 : 10;
  const char* const text = ConvertToChar();
  char* end = nullptr;
  const long long number = std::strtoll(text, &end, base);
  // strtoll returns its own limits on overflow, which lie outside int, so the range test catches
  // that, too. `value` is then left alone. What follows the number is ignored: "12mm" gives 12.
  if (!value || end == text || number < INT_MIN || number > INT_MAX) return 0;
  *value = static_cast<int>(number);
  return 1;
}

KIVUnicodeString operator+(KIVUnicodeString left, const KIVUnicodeString& right) {
  left.Append(right);
  return left;
}

std::ostream& operator<<(std::ostream& stream, const KIVUnicodeString& text) {
  return stream << text.ToUtf8();
}

KIVUnicodeString KIVToken::GetNextToken(const KIVUnicodeString& separators) {
  // This check must come first: the last token leaves the position one beyond the end, where
  // substr would throw.
  if (IsAtEnd()) return {};
  const std::u16string_view rest = m_text.View().substr(m_position);
  // Any one of the separators ends a token, so two in a row enclose an empty one: "a,,b" gives
  // "a", "" and "b", and the position goes from 0 to 2, 3 and 5.
  const std::u16string_view token = rest.substr(0, rest.find_first_of(separators.View()));
  m_position += static_cast<int>(token.size()) + 1;
  return KIVUnicodeString(token);
}
