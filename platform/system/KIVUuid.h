#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An identifier of 16 bytes that is unique across sessions and machines.
class KIVUuid {
 public:
  static constexpr int kSize = 16;
  static constexpr int kTextLength = 36;

  /// A new, random identifier.
  KIVUuid();
  /// The identifier that is all zero, and means none.
  static KIVUuid Nil() { return KIVUuid(GUID{}); }
  /// Reads a text that ToString has made, in upper or lower case. E_INVALIDARG: `out` is unchanged.
  static HRESULT FromString(std::string_view text, KIVUuid& out);

  /// Makes another identifier from this one and the argument. The result is the same on every
  /// machine and in every version: for objects whose identity follows from that of others.
  KIVUuid MixedWith(std::uint64_t number) const;
  KIVUuid MixedWith(const KIVUuid& other) const;

  const unsigned char* GetBytes() const { return m_value.bytes; }
  bool IsNil() const { return m_value == GUID{}; }
  /// kTextLength characters in lower case, grouped 8-4-4-4-12. Stored paths hold this form.
  KIVString ToString() const;
  /// Writes the text of ToString and a zero byte. The option has no effect.
  void UUID_to_chaine(char* out, int option = 0) const;

  bool operator==(const KIVUuid&) const = default;
  bool operator<(const KIVUuid& other) const;
  std::size_t Hash() const;

 private:
  explicit KIVUuid(const GUID& value) : m_value(value) {}

  GUID m_value;
};

template <>
struct std::hash<KIVUuid> {
  std::size_t operator()(const KIVUuid& uuid) const noexcept { return uuid.Hash(); }
};

/// The identifier of a container or feature, which survives save, load and a copy of the file.
KIV_INTERFACE(KIVIUuid, "")
class KIVIUuid : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetUuid(KIVUuid& out) = 0;
};
