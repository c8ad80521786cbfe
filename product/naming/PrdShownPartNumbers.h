#pragma once

// With the cache on, parts can be shown while their documents are closed. Their part numbers count
// as taken, like those of loaded parts. No name server has them: they are read from the
// visualization files when needed.

#include <unordered_set>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVHybridNameServer)

struct PrdShownPart {
  KIVUnicodeString path, partNumber;
};

/// The components of the assembly itself that are parts shown while closed.
std::vector<PrdShownPart> PrdListShownParts(KIVDocument* assembly);

/// The path of a shown part that has the number, in the document of the server or in a document
/// that it includes. Empty when there is none. The part with the path `except` does not count.
KIVUnicodeString PrdFindShownPart(KIVHybridNameServer& server, const KIVUnicodeString& partNumber,
                                  const KIVUnicodeString& except = "");

/// Call it when `assemblies` were opened; `documents` (KIVIDocId) are those that they use. Some of
/// these can be parts that are shown while closed. Tells the user of each such part whose part
/// number another document of the same assembly has.
void PrdReportShownNamesakes(const std::unordered_set<KIVDocument*>& assemblies,
                             const KIVListValKIVBaseUnknown_var& documents);
