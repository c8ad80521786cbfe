#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// Texts for the user, from `data/messages/<catalog>.txt`. A damaged catalog counts as missing.
class KIVMsgCatalog {
 public:
  /// Reads a catalog; E_FAIL when there is none. `BuildMessage` does it by itself.
  static HRESULT LoadMsgCatalog(const char* catalog);
  /// The text of the key, with "/P1", "/P2" … replaced by the parameters; a missing parameter is
  /// left out. When the catalog or the key is missing, `fallback` without replacements.
  static KIVUnicodeString BuildMessage(const char* catalog, const char* key,
                                       const KIVUnicodeString* parameters = nullptr, int count = 0,
                                       const KIVUnicodeString& fallback = "");
};

/// Values that a site may adapt, from `data/resources/<catalog>.txt`.
class KIVRscCatalog {
 public:
  /// Reads a catalog; E_FAIL when there is none. The other operations do it by themselves.
  static HRESULT LoadRscCatalog(const char* catalog);
  /// Reads the value of a key and returns 1; returns 0 and leaves `value` unchanged when there is
  /// no such key.
  static int GetResource(const char* catalog, const char* key, KIVUnicodeString& value);
  static int GetKeyCount(const char* catalog);
};
