#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// A way to copy and paste. One object for each name, alive as long as the session. "KIVLink" and
/// "KIVIA_SPEC" are registered from the start.
class KIVFormat {
 public:
  KIVFormat(const char* name, const KIVUnicodeString& displayName)
      : m_name(name), m_displayName(displayName) {}

  /// Null when the name is not registered.
  static KIVFormat* GetRegisteredFormat(const char* name);

  int IsNamed(const char* name) const { return name && m_name == name; }
  const char* GetName() const { return m_name.c_str(); }
  /// Its name in the paste dialog.
  const KIVUnicodeString& GetDisplayName() const { return m_displayName; }

 private:
  friend void SpecBindNativeFormat(const char*, const KIVUnicodeString&);
  KIVString m_name;
  KIVUnicodeString m_displayName;
};
using KIVListPtrKIVFormat = KIVListPtr<KIVFormat>;

/// Registers a format. A repeat only renews the display name.
void SpecBindNativeFormat(const char* format, const KIVUnicodeString& displayName);
