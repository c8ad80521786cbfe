/*
 * Turns each value into characters and gathers them in one line of session state, so the objects
 * themselves hold nothing. The operators all end in Append. flush only marks the line as finished,
 * and the next Append, even of an empty text, clears it.
 */
#include "product/errors/KIVAsmIOCout.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVSessionState.h"

namespace {

constexpr std::size_t kLongestLine = 254;
constexpr std::size_t kLongestNumber = 127;

struct TraceLine {
  std::string text;
  bool flushed = true;
};

void Append(std::string_view value) {
  TraceLine& line = KIVSessionState<TraceLine>();
  const std::string addition(value);  // a copy, since `value` may point into the line itself
  if (std::exchange(line.flushed, false)) line.text.clear();
  // A value goes in whole or not at all: after 200 characters, 55 more would make 255 and are
  // dropped, while 54 after that still fit.
  if (line.text.size() + addition.size() <= kLongestLine) line.text += addition;
}

}  // namespace

KIVAsmIOCout& KIVAsmIOCout::operator<<(int value) { return *this << std::to_string(value).c_str(); }

KIVAsmIOCout& KIVAsmIOCout::operator<<(float value) { return *this << static_cast<double>(value); }

KIVAsmIOCout& KIVAsmIOCout::operator<<(double value) {
  // "%f" writes out all digits: 1e200 takes 201 before the point and 208 characters in total, so
  // it adds nothing.
  const std::string text = KIVFormatted("%f", value);
  return *this << (text.size() <= kLongestNumber ? text.c_str() : "");
}

KIVAsmIOCout& KIVAsmIOCout::operator<<(const KIVUnicodeString& text) {
  return *this << text.ConvertToChar();
}

KIVAsmIOCout& KIVAsmIOCout::operator<<(const char* text) {
  Append(text ? text : "");
  return *this;
}

KIVAsmIOCout& KIVAsmIOCout::operator<<(const void* pointer) {
  return *this << static_cast<int>(reinterpret_cast<std::uintptr_t>(pointer));
}

char* KIVAsmIOCout::flush() {
  TraceLine& line = KIVSessionState<TraceLine>();
  line.flushed = true;
  return line.text.data();
}
