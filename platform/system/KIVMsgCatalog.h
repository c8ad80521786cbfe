#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// Texts for the user, from `data/messages/<catalog>.txt`. A damaged catalog counts as missing.
class KIVMsgCatalog {
 public:
  /// E_FAIL when there is none. `BuildMessage` does not need this call.
  static HRESULT LoadMsgCatalog(const char* catalog);
  /// The text of the key with "/P1", "/P2" … replaced by the parameters; one that is not given
  /// reads as nothing. `fallback`, as it is, when catalog or key is missing.
  static KIVUnicodeString BuildMessage(const char* catalog, const char* key,
                                       const KIVUnicodeString* parameters = nullptr, int count = 0,
                                       const KIVUnicodeString& fallback = "");
};

/// Values that a site may adapt, from `data/resources/<catalog>.txt`.
class KIVRscCatalog {
 public:
  /// E_FAIL when there is none. The other operations do not need this call.
  static HRESULT LoadRscCatalog(const char* catalog);
  /// 1 when the key exists; else `value` is unchanged.
  static int GetResource(const char* catalog, const char* key, KIVUnicodeString& value);
  static int GetKeyCount(const char* catalog);
};
