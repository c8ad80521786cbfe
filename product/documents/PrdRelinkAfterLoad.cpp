/*
 * Renews publications, links, connections and context inputs in the documents that point, directly
 * or through others, at freshly loaded references. Calls made within PrdRelinkOnceAfter only add
 * to a list in the session state. When the work is over, that list is taken and each document
 * above is relinked once.
 */
#include "product/documents/PrdRelinkAfterLoad.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/system/KIVSessionState.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/services/PrdConnectors.h"
#include "product/services/PrdRoots.h"

namespace {

struct Arrivals {
  std::vector<KIVIProduct_var> references;
  bool areGathered = false;
};

/// Each once, the nearest first.
std::vector<KIVDocument_var> DocumentsAbove(const std::vector<KIVIProduct_var>& references) {
  std::vector<KIVDocument_var> above;
  std::unordered_set<KIVDocument*> listed;
  const auto addUsersOf = [&](KIVDocument* document) {
    if (!document || document->IsNull()) return;
    for (KIVDocument* const user : document->IsPointedBy()) {
      if (listed.insert(user).second) above.push_back(user);
    }
  };
  for (const KIVIProduct_var& reference : references) addUsersOf(PrdDocumentOf(reference));
  // The list grows while it is walked, so users of users follow. `listed` ends the walk where
  // documents point at each other in a ring.
  for (std::size_t next = 0; next < above.size(); ++next) addUsersOf(above[next]);
  return above;
}

void Relink(KIVDocument* document) {
  KIVIContainer_var container = KIVGetApplicativeContainer(document, "KIVProdCont");
  if (!container) return;
  PrdJoinPublicationsAgain(container);
  PrdInitPrdLinksLM(container);
  PrdAttachConnectionsAgain(container);
  for (const KIVPrdInputAdapter_var input : container->ListMembersHere("KIVIPrdContextInput")) {
    if (input) (void)input->ResolveAgain();  // one without a target waits for the next load
  }
}

}  // namespace

void PrdRelinkAfterLoad(const std::vector<KIVIProduct_var>& references) {
  Arrivals& arrivals = KIVSessionState<Arrivals>();
  arrivals.references.insert(arrivals.references.end(), references.begin(), references.end());
  if (arrivals.areGathered) return;

  const KIVNoLoadScope noLoad;
  // The shared list is emptied before the work, so a call during relinking starts with its own
  // references only.
  for (const KIVDocument_var& document : DocumentsAbove(std::exchange(arrivals.references, {}))) {
    if (!document->IsNull()) Relink(document);
  }
}

void PrdRelinkOnceAfter(const std::function<void()>& work) {
  {
    const KIVScopedValue gather(KIVSessionState<Arrivals>().areGathered, true);
    work();
  }
  // The gathering has ended with the block above. Inside an outer call the flag is still set, and
  // the list waits for that one.
  PrdRelinkAfterLoad({});
}
