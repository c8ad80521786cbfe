#pragma once

#include "platform/system/KIVUnicodeString.h"

/// The value of a property: nothing, an integer, a real or a text.
class CORBAAny {
 public:
  enum class Kind { Empty, Integer, Real, Text };

  CORBAAny() = default;
  CORBAAny(int value) : m_kind(Kind::Integer), m_number(value) {}
  CORBAAny(double value) : m_kind(Kind::Real), m_number(value) {}
  CORBAAny(const KIVUnicodeString& value) : m_kind(Kind::Text), m_text(value) {}
  CORBAAny(const char* value) : m_kind(Kind::Text), m_text(value) {}

  Kind GetKind() const { return m_kind; }
  bool IsEmpty() const { return m_kind == Kind::Empty; }

  /// The value; 0 or the empty text when it is of another kind.
  int GetInt() const { return m_kind == Kind::Integer ? static_cast<int>(m_number) : 0; }
  double GetDouble() const { return m_kind == Kind::Real ? m_number : 0; }
  KIVUnicodeString GetText() const { return m_text; }

  bool operator==(const CORBAAny&) const = default;

 private:
  Kind m_kind = Kind::Empty;
  double m_number = 0;  // Holds every int exactly.
  KIVUnicodeString m_text;
};
