#include "product/context/PrdContextDocuments.h"

#include <algorithm>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVSessionState.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

using Documents = std::unordered_set<KIVDocument*>;

/// Those that were just opened, or whose context was.
void ResolveInputsOf(KIVDocument* document, const Documents& opened) {
  const KIVIContainer_var container = KIVGetApplicativeContainer(document, "KIVProdCont");
  if (!container) return;
  for (const KIVIPrdContextInput_var input : container->ListMembersHere("KIVIPrdContextInput")) {
    KIVIProduct_var context;
    if (FAILED(input->GetContext(context.Out()))) continue;
    const KIVPrdInputAdapter_var adapter(input);
    if (adapter && (opened.contains(document) || opened.contains(PrdDocumentOf(context)))) {
      std::ignore = adapter->ResolveAgain();
    }
  }
}

class OpenWatcher : public virtual KIVBaseUnknown {
 public:
  OpenWatcher() {
    AddCallback(this, KIVSession::GetPtrSession(), KIVSession::END_OPEN, &OpenWatcher::OnEndOpen);
  }

 private:
  void OnEndOpen(const char*, void*, KIVNotification* notification, void*, int) {
    const auto* const end = dynamic_cast<KIVEndOpenNotification*>(notification);
    if (!end) return;
    const KIVListPtrKIVDocument arrived = end->GetOpenedDocList();
    const Documents opened(arrived.begin(), arrived.end());

    // Loading parts one by one must not cost a walk over the session each.
    const bool mayHoldContexts = std::any_of(arrived.begin(), arrived.end(), [](KIVDocument* each) {
      return !each->IsAKindOf("KIVPart");
    });
    const KIVNoLoadScope noLoad;
    for (KIVDocument* const document :
         mayHoldContexts ? KIVSession::GetPtrSession()->GetDocuments() : arrived) {
      ResolveInputsOf(document, opened);
    }
  }
};

}  // namespace

void PrdResolveInputsAfterOpens() { KIVSessionState<OpenWatcher>(); }

KIVDocument* GetDocumentPointedByNthCtxRepo(int n, KIVBaseUnknown* product) {
  const PrdContextRepository repository = PrdContextList(product)[n];
  const KIVIDocId_var id = repository ? repository.ContextDocument() : nullptr;
  return id ? KIVDocumentServices::GetDocumentInSession(id.Get()) : nullptr;
}
