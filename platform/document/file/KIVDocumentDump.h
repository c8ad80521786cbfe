#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// How much a dump tells.
enum class KIVDumpDetail {
  /// The same from run to run and in any folder: no stamps, random identifiers or folders.
  Content,
  /// With those too: equal only for the very same document, such as before and after a save and an
  /// open.
  Everything
};

/// What a save of the document would store, as text: for tests and bug reports. Loads nothing,
/// makes no copy and changes nothing.
KIVString KIVDumpDocument(KIVDocument* document, KIVDumpDetail detail = KIVDumpDetail::Content);
