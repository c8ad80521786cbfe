#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Says which item of a collection is meant: by its name, or by the object itself.
class KIVVariant {
 public:
  KIVVariant(const char* name) : m_name(name), m_isName(true) {}
  KIVVariant(const KIVUnicodeString& name) : m_name(name), m_isName(true) {}
  KIVVariant(const KIVBaseUnknown* object) : m_object(object) {}
  template <class I>
  KIVVariant(const KIV_var<I>& object) : m_object(object) {}

  bool IsName() const { return m_isName; }
  /// The name; empty when an object was given.
  const KIVUnicodeString& GetName() const { return m_name; }
  /// The object; empty when a name was given.
  const KIVBaseUnknown_var& GetObject() const { return m_object; }

 private:
  KIVUnicodeString m_name;
  KIVBaseUnknown_var m_object;
  bool m_isName = false;
};
