#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Designates an item of a collection, by its name or as the object itself.
class KIVVariant {
 public:
  KIVVariant(const char* name) : m_name(name), m_isName(true) {}
  KIVVariant(const KIVUnicodeString& name) : m_name(name), m_isName(true) {}
  KIVVariant(const KIVBaseUnknown* object) : m_object(object) {}
  template <class I>
  KIVVariant(const KIV_var<I>& object) : m_object(object) {}

  bool IsName() const { return m_isName; }
  /// Empty when an object was given.
  const KIVUnicodeString& GetName() const { return m_name; }
  /// Empty when a name was given.
  const KIVBaseUnknown_var& GetObject() const { return m_object; }

 private:
  KIVUnicodeString m_name;
  KIVBaseUnknown_var m_object;
  bool m_isName = false;
};
