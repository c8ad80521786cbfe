#pragma once

#include "platform/system/KIVUnicodeString.h"

/// Call this when a file that the user has asked for could not be written. Answers E_FAIL and sets
/// the reason as last error: the file belongs to an open document, or the system refuses it.
HRESULT KIVFailToWrite(const KIVUnicodeString& path);
