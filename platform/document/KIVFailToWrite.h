#pragma once

#include "platform/system/KIVUnicodeString.h"

/// For a file that the user has asked for and that was not written: E_FAIL, with the reason as last
/// error. Either it belongs to an open document, or the system refuses it.
HRESULT KIVFailToWrite(const KIVUnicodeString& path);
