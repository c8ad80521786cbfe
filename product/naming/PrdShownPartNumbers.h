#pragma once

// With the cache on, the part numbers of parts that are only shown are taken like those of loaded
// ones. Nobody enters them in a name server: their visualization files tell them when it is asked.

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVHybridNameServer)

struct PrdShownPart {
  KIVUnicodeString path, partNumber;
};

/// Those that the assembly itself places.
std::vector<PrdShownPart> PrdListShownParts(KIVDocument* assembly);

/// Whether one has the number in the document of the server, or in one that this includes. The part
/// of the path `except` does not count.
bool PrdHasShownPart(KIVHybridNameServer& server, const KIVUnicodeString& partNumber,
                     const KIVUnicodeString& except = "");
