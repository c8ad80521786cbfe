/*
 * Finds the parts that are shown from their visualization files while their documents are closed,
 * so that their part numbers count as taken. Two sources are joined for this: the visualization
 * files tie a path to a part number, and the waiting links tell which open documents use that
 * path. One function lists such parts of an assembly, one looks for the holder of a number, and
 * one reports conflicts after assemblies were opened. Nothing is kept between calls, so an answer
 * holds only for the links and files of that moment.
 */
#include "product/naming/PrdShownPartNumbers.h"

#include <set>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

// The three functions below ask this first, so a session in which no link waits pays for no search
// in files.
bool AnyIsOnlyShown() { return KIVPrdNewVisuMode() && KIVAnyLinkWaits(); }

}  // namespace

std::vector<PrdShownPart> PrdListShownParts(KIVDocument* assembly) {
  std::vector<PrdShownPart> parts;
  if (!AnyIsOnlyShown()) return parts;
  // The result of the call is ignored: the loop takes what the list holds afterwards, and an empty
  // list gives no parts.
  KIVListValKIVBaseUnknown_var ids;
  (void)KIVIPointedSymbols_var(assembly)->ListPointedDocuments(0, ids);
  for (const KIVIDocId_var id : ids) {
    const KIVUnicodeString path = id->GetIdentifier();
    const auto* const picture = KIVVisualizationFile::GetHead(id);
    // A visualization file alone proves little, as a loaded part can have one too. The assembly
    // itself must be among the documents that wait for the path.
    const bool isShown =
        picture && !picture->partNumber.IsEmpty() && KIVListWaitingFor(path).Locate(assembly);
    if (isShown) parts.push_back({path, picture->partNumber});
  }
  return parts;
}

KIVUnicodeString PrdFindShownPart(KIVHybridNameServer& server, const KIVUnicodeString& partNumber,
                                  const KIVUnicodeString& except) {
  if (!AnyIsOnlyShown()) return {};
  // A waiting document counts when its server is the given one or answers to it. Without a server
  // it never counts.
  const auto isIncluded = [&](KIVDocument* user) {
    const KIVHybridNameServer_var own = PrdPartNumberServerOf(PrdGiveDocRootProduct(user));
    return own && (own == &server || own->AnswersTo(&server));
  };
  // The first match in the order of FindParts is answered. A file that no document waits for is
  // passed over, since any_of is false for an empty list.
  for (const KIVUnicodeString& path : KIVVisualizationFile::FindParts(partNumber)) {
    if (path != except && std::ranges::any_of(KIVListWaitingFor(path), isIncluded)) return path;
  }
  return {};
}

void PrdReportShownNamesakes(const std::unordered_set<KIVDocument*>& assemblies,
                             const KIVListValKIVBaseUnknown_var& documents) {
  if (!AnyIsOnlyShown()) return;
  // Each server is asked once for a part. The topmost alone would not do: it lacks the products
  // that have no document of their own and belong to an assembly further down.
  std::unordered_map<KIVDocument*, std::vector<KIVHybridNameServer_var>> upward;
  // Pairs of files. Many servers find the same rival, and two closed parts find each other.
  std::set<std::set<KIVUnicodeString>> reported;
  for (const KIVIDocId_var id : documents) {
    const auto* const picture = KIVVisualizationFile::GetHead(id);
    if (!picture || picture->partNumber.IsEmpty()) continue;
    const KIVUnicodeString path = id->GetIdentifier(), partNumber = picture->partNumber;
    std::unordered_set<KIVHybridNameServer_var> servers;
    for (KIVDocument* const user : KIVListWaitingFor(path)) {
      // Documents that wait for the part but were not opened just now are left out.
      if (!assemblies.contains(user)) continue;
      // The entry stays, with an empty list, also when the document has no server, so that is not
      // looked up again either.
      const auto [known, isNew] = upward.try_emplace(user);
      if (isNew) {
        const KIVHybridNameServer_var server = PrdPartNumberServerOf(PrdGiveDocRootProduct(user));
        if (server) known->second = server->ListUpward();
      }
      servers.insert(known->second.begin(), known->second.end());
    }
    for (const KIVHybridNameServer_var& server : servers) {
      const auto rival = server->FindRivalHere(partNumber, nullptr, path);
      // The inner set sorts its two paths: {P, Q} and {Q, P} are one entry, and the second insert
      // answers false.
      if (rival && reported.insert({path, rival.file}).second) {
        PrdReportPartNumberConflict(partNumber, path, rival.file);
      }
    }
  }
}
