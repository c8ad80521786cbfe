#include "platform/system/KIVUuid.h"

#include <pthread.h>

#include <charconv>
#include <cstring>
#include <random>

namespace {

constexpr std::string_view kTextForm = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";

/// An identifier as two numbers, the same on machines of either byte order.
struct Halves {
  std::uint64_t high = 0;
  std::uint64_t low = 0;
};

Halves Split(const GUID& value) {
  Halves halves;
  for (int i = 0; i < 8; ++i) {
    halves.high = halves.high << 8 | value.bytes[i];
    halves.low = halves.low << 8 | value.bytes[8 + i];
  }
  return halves;
}

GUID Join(Halves halves) {
  GUID value;
  for (int i = 7; i >= 0; --i, halves.high >>= 8, halves.low >>= 8) {
    value.bytes[i] = static_cast<unsigned char>(halves.high);
    value.bytes[8 + i] = static_cast<unsigned char>(halves.low);
  }
  return value;
}

/// Mixes the bits, so that every bit of the result depends on every bit given. Different numbers
/// give different results. Stored identifiers were made with this function and the next: they must
/// never change.
std::uint64_t Scramble(std::uint64_t bits) {
  bits += 0x9E3779B97F4A7C15;
  bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9;
  bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EB;
  return bits ^ (bits >> 31);
}

Halves Mix(Halves halves, std::uint64_t number) {
  halves.low ^= Scramble(halves.high ^ Scramble(number));
  halves.high ^= Scramble(halves.low);
  halves.low ^= Scramble(halves.high);
  return halves;
}

std::mt19937_64 NewGenerator() {
  std::random_device device;
  std::seed_seq seed{device(), device(), device(), device(), device(), device()};
  return std::mt19937_64(seed);
}

GUID RandomValue() {
  static std::mt19937_64 generator = NewGenerator();
  // A forked process would repeat the identifiers of its parent.
  [[maybe_unused]] static const int once =
      pthread_atfork(nullptr, nullptr, [] { generator = NewGenerator(); });
  GUID value = Join({generator(), generator()});
  // The bits that mark a random identifier: version 4, variant 1.
  value.bytes[6] = (value.bytes[6] & 0x0F) | 0x40;
  value.bytes[8] = (value.bytes[8] & 0x3F) | 0x80;
  return value;
}

}  // namespace

KIVUuid::KIVUuid() : m_value(RandomValue()) {}

HRESULT KIVUuid::FromString(std::string_view text, KIVUuid& out) {
  if (text.size() != kTextForm.size()) return E_INVALIDARG;
  GUID value;
  std::size_t at = 0;
  for (unsigned char& byte : value.bytes) {
    if (kTextForm[at] == '-' && text[at++] != '-') return E_INVALIDARG;
    const char* const digits = text.data() + at;
    if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return E_INVALIDARG;
    at += 2;
  }
  out = KIVUuid(value);
  return S_OK;
}

KIVUuid KIVUuid::MixedWith(std::uint64_t number) const {
  return KIVUuid(Join(Mix(Split(m_value), number)));
}

KIVUuid KIVUuid::MixedWith(const KIVUuid& other) const {
  const Halves numbers = Split(other.m_value);
  return MixedWith(numbers.high).MixedWith(numbers.low);
}

KIVString KIVUuid::ToString() const {
  constexpr std::string_view kDigits = "0123456789abcdef";
  KIVString text(kTextForm);
  std::size_t at = 0;
  for (const unsigned char byte : m_value.bytes) {
    if (text[at] == '-') ++at;
    text[at++] = kDigits[byte >> 4];
    text[at++] = kDigits[byte & 0x0F];
  }
  return text;
}

void KIVUuid::UUID_to_chaine(char* out, int) const {
  std::memcpy(out, ToString().c_str(), kTextLength + 1);
}

bool KIVUuid::operator<(const KIVUuid& other) const {
  return std::memcmp(m_value.bytes, other.m_value.bytes, kSize) < 0;
}

std::size_t KIVUuid::Hash() const {
  const Halves halves = Split(m_value);
  return halves.high ^ halves.low;
}
