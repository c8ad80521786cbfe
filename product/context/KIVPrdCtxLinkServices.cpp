/*
 * Redirects the pointers in the design's document from its first context's document to the one
 * that holds `instance`, then resolves the inputs of all the design's contexts again, because an
 * input may still cache its old target.
 */
#include "product/context/KIVPrdCtxLinkServices.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

HRESULT KIVPrdCtxLinkServices::ChangeContext(KIVIProduct_var& instance) {
  const KIVIProduct_var reference = instance ? instance->GetReferenceProduct() : nullptr;
  const PrdContextList contexts(reference);
  const KIVIDocId_var oldId = contexts[1] ? contexts[1].ContextDocument() : nullptr;
  KIVDocument* const newDocument = PrdDocumentOf(instance);
  const KIVIPointedSymbols_var links(PrdDocumentOf(reference));
  if (!oldId || !newDocument || !links) return E_FAIL;

  // A failure ends the method before any input is resolved again, so each keeps its cached state.
  const HRESULT result = links->ReplacePointedDocument(oldId, newDocument->GetDocId());
  if (FAILED(result)) return result;
  for (const PrdContextRepository& repository : contexts.All()) {
    for (const KIVPrdInputAdapter_var& input : repository.Inputs()) {
      (void)input->ResolveAgain();  // it may lead nowhere yet
    }
  }
  return result;
}
