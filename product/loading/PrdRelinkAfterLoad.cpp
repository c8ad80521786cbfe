#include "product/loading/PrdRelinkAfterLoad.h"

#include <algorithm>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

struct Arrivals {
  std::vector<KIVIProduct_var> references;
  bool areGathered = false;
};

/// A list of documents, each once, in the order in which they were added.
class Documents {
 public:
  void Add(KIVDocument* document) {
    if (document && m_listed.insert(document).second) m_documents.push_back(document);
  }

  void AddUsersOf(KIVDocument* document) {
    if (!document || document->IsNull()) return;
    for (KIVDocument* const user : document->IsPointedBy()) Add(user);
  }

  /// The documents that were added, and all documents above them, the nearest first.
  const std::vector<KIVDocument_var>& WithAllAbove() {
    for (std::size_t next = 0; next < m_documents.size(); ++next) AddUsersOf(m_documents[next]);
    return m_documents;
  }

 private:
  std::vector<KIVDocument_var> m_documents;
  std::unordered_set<KIVDocument*> m_listed;
};

void RenewWatch(const KIVBaseUnknown_var& user) {
  PrdForEachInstance(user, [](const KIVBaseUnknown_var& each) {
    const KIVPrdRelayUserUpdate_var watching = KIVIPrsLateDependencies_var::Existing(each);
    if (watching) watching->RenewWatch();
  });
}

void RenewWatches(KIVDocument* document) {
  KIVIContainer_var container = KIVGetApplicativeContainer(document, "KIVProdCont");
  if (!container) return;
  for (const KIVBaseUnknown_var& member : container->ListMembersHere("KIVIPrsLateDependencies")) {
    RenewWatch(member);
  }
}

/// Whether a part can be designed in the context of this reference. The paths of such a part cannot
/// be followed while the document of its context is closed. The part can lie at any level below the
/// reference, or in a document that only points at it.
bool MayBeAContext(const KIVIProduct_var& reference) {
  if (!PrdListPresentBelow(reference, /*includeInactive=*/true).IsEmpty()) return true;
  std::unordered_set<KIVDocument*> placing;
  PrdForEachStoredInstance(
      reference, [&](const KIVBaseUnknown_var& each) { placing.insert(PrdDocumentOf(each)); });
  const KIVListPtrKIVDocument users = PrdDocumentOf(reference)->IsPointedBy();
  return !std::ranges::all_of(users, [&](KIVDocument* user) { return placing.contains(user); });
}

void RelinkUpwards(Documents& documents) {
  for (const KIVDocument_var& document : documents.WithAllAbove()) {
    if (!document->IsNull()) PrdFollowPathsIn(document);
  }
}

}  // namespace

void PrdRelinkAfterLoad(const std::vector<KIVIProduct_var>& references) {
  Arrivals& arrivals = KIVSessionState<Arrivals>();
  arrivals.references.insert(arrivals.references.end(), references.begin(), references.end());
  if (arrivals.areGathered) return;

  std::vector<KIVIProduct_var> arrived = std::exchange(arrivals.references, {});
  // A load can close documents again that it has opened.
  std::erase_if(arrived, [](const KIVIProduct_var& each) { return each->IsNull(); });
  if (arrived.size() == 1 && !MayBeAContext(arrived[0])) {
    // A single part needs only the paths that lead to it. If all paths of a large assembly were
    // followed for each part, loading many parts would take long.
    const KIVNoLoadScope noLoad;
    for (const KIVBaseUnknown_var& user : PrdResumePaths(PrdListPathsInto(arrived))) {
      RenewWatch(user);
    }
    return;
  }

  Documents users;
  for (const KIVIProduct_var& reference : arrived) users.AddUsersOf(PrdDocumentOf(reference));
  RelinkUpwards(users);
  const KIVNoLoadScope noLoad;
  for (const KIVDocument_var& document : users.WithAllAbove()) {
    if (!document->IsNull()) RenewWatches(document);
  }
}

std::function<void()> PrdRelinkAfterUnload(std::vector<KIVIProduct_var> references) {
  const KIVNoLoadScope noLoad;
  std::erase_if(references, [](const KIVIProduct_var& each) { return each->IsNull(); });
  if (references.size() == 1 && !MayBeAContext(references[0])) {
    return [users = PrdListPathsInto(references)] { (void)PrdResumePaths(users); };
  }
  Documents users;
  for (const KIVIProduct_var& reference : references) {
    users.Add(PrdDocumentOf(reference));
    users.AddUsersOf(PrdDocumentOf(reference));
  }
  return [users]() mutable { RelinkUpwards(users); };
}

void PrdRelinkOnceAfter(const std::function<void()>& work) {
  {
    const KIVScopedValue gather(KIVSessionState<Arrivals>().areGathered, true);
    work();
  }
  PrdRelinkAfterLoad({});
}
