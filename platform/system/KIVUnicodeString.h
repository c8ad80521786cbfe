#pragma once

#include <cstddef>
#include <cstring>
#include <iosfwd>
#include <string_view>
#include <utility>

#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVList.h"

/// Text in UTF-16 units; positions and lengths count units, from 0. An object is one pointer:
/// copies share their buffer until one of them changes. Narrow text is UTF-8. Conversion in either
/// direction replaces ill-formed characters by U+FFFD. Positions and ranges that reach beyond the
/// text are cut to it.
class KIVUnicodeString {
 public:
  /// Directions of SearchSubString.
  enum SearchMode { SearchForward = 0, SearchBackward = 2 };

  constexpr KIVUnicodeString() = default;
  /// A null pointer gives the empty text.
  KIVUnicodeString(const char* utf8);
  KIVUnicodeString(const KIVWChar* text);
  KIVUnicodeString(const KIVString& utf8) : KIVUnicodeString(std::string_view(utf8)) {}
  explicit KIVUnicodeString(std::string_view utf8);
  explicit KIVUnicodeString(std::u16string_view text);

  KIVUnicodeString(const KIVUnicodeString& other) noexcept : m_buffer(other.m_buffer) {
    if (m_buffer) ++m_buffer->references;
  }
  KIVUnicodeString(KIVUnicodeString&& other) noexcept : m_buffer(other.m_buffer) {
    other.m_buffer = nullptr;
  }
  KIVUnicodeString& operator=(KIVUnicodeString other) noexcept {
    std::swap(m_buffer, other.m_buffer);
    return *this;
  }
  ~KIVUnicodeString() {
    if (m_buffer) Release(m_buffer);
  }

  // Comparison: exact, by character code.

  bool operator==(const KIVUnicodeString& other) const {
    if (m_buffer == other.m_buffer) return true;
    const std::u16string_view a = View(), b = other.View();  // Their == goes unit by unit.
    return a.size() == b.size() &&
           std::memcmp(a.data(), b.data(), sizeof(KIVWChar) * a.size()) == 0;
  }
  /// Compares without making a KIVUnicodeString of the argument.
  bool operator==(const char* utf8) const;
  bool operator<(const KIVUnicodeString& other) const { return View() < other.View(); }
  bool operator>(const KIVUnicodeString& other) const { return other < *this; }
  bool operator<=(const KIVUnicodeString& other) const { return !(other < *this); }
  bool operator>=(const KIVUnicodeString& other) const { return !(*this < other); }
  /// 2: identical, 1: equal apart from letter case, 0: different. Texts can't be sorted with it.
  int Compare(const KIVUnicodeString& other) const;
  /// The hash is computed once, and shared by all copies of the text.
  std::size_t Hash() const;

  // Reading. Pointers and views are valid until the text changes or ends.

  int GetLengthInChar() const { return m_buffer ? m_buffer->length : 0; }
  /// In spite of its name, the length in UTF-16 units: callers use it as the width of a column.
  int GetLengthInByte() const { return GetLengthInChar(); }
  int IsEmpty() const { return GetLengthInChar() == 0; }
  /// The unit at a position. A position outside the text is a fatal error.
  KIVWChar operator[](int position) const;
  const char* ConvertToChar() const { return ToUtf8().data(); }
  const KIVWChar* ConvertToWChar() const { return m_buffer ? m_buffer->Units() : u""; }
  /// The text in UTF-8. A zero byte follows the last character.
  std::string_view ToUtf8() const;
  std::u16string_view View() const { return {ConvertToWChar(), std::size_t(GetLengthInChar())}; }

  /// The position of the first occurrence at or after `from`; with SearchBackward, of the last one.
  /// -1 when there is none or `what` is empty.
  int SearchSubString(const KIVUnicodeString& what, int from = 0, int mode = SearchForward) const;
  KIVUnicodeString SubString(int from, int length) const;

  // Changing

  void Append(const KIVUnicodeString& text);
  KIVUnicodeString& operator+=(const KIVUnicodeString& text) {
    Append(text);
    return *this;
  }
  void Insert(int at, const KIVUnicodeString& text);
  void Erase(int from, int length);
  /// Replaces the first occurrence of `old` and returns 1; 0 when there is none.
  int ReplaceSubString(const KIVUnicodeString& old, const KIVUnicodeString& by);
  /// Replaces all occurrences of `old` and returns their number.
  int ReplaceAll(const KIVUnicodeString& old, const KIVUnicodeString& by);
  void ToLower();
  void ToUpper();
  /// Cuts the text to `width` units, or appends `fill` until it has as many.
  void ReSize(int width, KIVWChar fill = u' ');

  // Numbers

  /// Replaces the text by the number, written with a printf format that has one conversion, which
  /// suits the value. Returns 1; for any other format returns 0, and the text stays.
  int BuildFromNum(int value, const char* format = "%d");
  int BuildFromNum(double value, const char* format = "%g");
  /// Reads the integer at the start of the text ("25mm": 25) and returns 1. Returns 0 and leaves
  /// `value` unchanged when there is none or it does not fit. The format chooses the base: "%d",
  /// "%x" or "%o".
  int ConvertToNum(int* value, const char* format = "%d") const;

 private:
  /// The head of the shared memory. The units of the text follow it, then a zero.
  struct Buffer {
    int references;
    int length;
    int capacity;
    unsigned hash;    // 0 until asked for.
    KIVString* utf8;  // Null until asked for.

    KIVWChar* Units() { return reinterpret_cast<KIVWChar*>(this + 1); }
  };

  static Buffer* Allocate(std::size_t capacity);
  static void Release(Buffer* buffer) noexcept;
  void SetLength(std::size_t length);
  void Splice(int from, int length, std::u16string_view by);

  Buffer* m_buffer = nullptr;
};

KIVUnicodeString operator+(KIVUnicodeString left, const KIVUnicodeString& right);
std::ostream& operator<<(std::ostream& stream, const KIVUnicodeString& text);

template <>
struct std::hash<KIVUnicodeString> {
  std::size_t operator()(const KIVUnicodeString& text) const noexcept { return text.Hash(); }
};

using KIVListValKIVUnicodeString = KIVListVal<KIVUnicodeString>;

/// Cuts a text at separators.
class KIVToken {
 public:
  explicit KIVToken(const KIVUnicodeString& text) : m_text(text) {}

  /// The text up to the next of the separators. It is empty between two adjacent separators, and at
  /// the end of the text; call IsAtEnd before to know which.
  KIVUnicodeString GetNextToken(const KIVUnicodeString& separators = " ");
  /// 1 when no character is left to read.
  int IsAtEnd() const { return m_position >= m_text.GetLengthInChar(); }

 private:
  KIVUnicodeString m_text;
  int m_position = 0;
};
