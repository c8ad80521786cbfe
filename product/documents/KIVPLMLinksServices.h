#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIConnection;
class KIVIConnector;

/// Reads and writes the virtual links of a connection as text, for the data-management side.
class KIVPLMLinksServices {
 public:
  static HRESULT GetVirtualLinkString(KIVIConnection* connection, KIVIConnector* connector,
                                      KIVUnicodeString& text);
  static HRESULT SetVirtualLinkString(KIVIConnection* connection, KIVUnicodeString familyName,
                                      KIVUnicodeString text);
};
