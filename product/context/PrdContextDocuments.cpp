#include "product/context/PrdContextDocuments.h"

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "product/context/PrdContextRepositories.h"

KIVDocument* GetDocumentPointedByNthCtxRepo(int n, KIVBaseUnknown* product) {
  const PrdContextRepository repository = PrdContextList(product)[n];
  const KIVIDocId_var id = repository ? repository.ContextDocument() : nullptr;
  return id ? KIVDocumentServices::GetDocumentInSession(id.Get()) : nullptr;
}
