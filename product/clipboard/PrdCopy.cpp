/*
 * Makes a new instance of a source's reference and plugs it into the reference of a target. All
 * checks come before the instance is made, so a refused request leaves nothing behind. After a
 * successful plug, the receiving document is joined to the one that holds the copy's reference,
 * for providers and for undo.
 */
#include "product/clipboard/PrdCopy.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/documents/KIVProdLinksModif.h"
#include "product/documents/PrdCycles.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/interfaces/KIVEPrdProvidersCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/object/PrdComponents.h"

namespace {

/// Lets the document `pointing`, which receives a copy, share providers and undo with the document
/// `pointed`, which has the reference of the copy.
void JoinDocuments(KIVDocument* pointing, KIVDocument* pointed) {
  if (!pointing || !pointed || pointing == pointed) return;
  if (const KIVEPrdProvidersCalls_var providers{pointed}) {
    providers->DeclareAllProvidersToPointingDocument(pointing);
  }
  // Documents that are linked already get no second link and no second undo record, however many
  // copies are made between them.
  if (pointing->IsDocForUndo(pointed)) return;
  pointing->AddDocForUndo(pointed);
  // The record lets the transaction know of the added link. Without a transaction the link is
  // still made, only unrecorded.
  if (KIVSpecTransaction* const transaction = KIVSpecGetDocumentTransaction(pointing)) {
    (void)transaction->Register(KIVNew<KIVProdLinksModif>(pointing, pointed, /*added=*/1));
  }
}

}  // namespace

HRESULT PrdCopySourceAndPlugToTarget(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                     KIVIProduct_var& copy) {
  return PrdCopySourceAndPlugToTarget2(source, target, copy, nullptr);
}

HRESULT PrdCopySourceAndPlugToTarget2(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                      KIVIProduct_var& copy, const KIVIProduct_var& instantiateAs) {
  const KIVISpecObject_var place(target);
  const KIVISpecObject_var original = source ? source->GetReferenceProduct() : nullptr;
  if (!original || !place || !PrdTakesComponents(target)) return E_FAIL;
  const KIVIContainer_var container = place->GetFeatContainer();
  const KIVISpecObject_var father = target->GetReferenceProduct();
  // The component is added to the target's reference, while the instance is made in the target's
  // container. Both must be the same, so a target whose reference lies in another container is
  // refused.
  if (father->GetFeatContainer() != container) return E_FAIL;
  // Refuses a copy that would make a product contain itself, for example an assembly pasted into
  // one of its own subassemblies.
  if (PrdTestCycle(target, source, /*partNumbers=*/0)) return E_FAIL;

  // The reference comes from source in either case; instantiateAs only replaces the instance whose
  // own data the copy receives.
  const KIVISpecObject_var model(instantiateAs ? instantiateAs : source);
  const KIVIProduct_var made = LoggedInstance(original, model, container);
  if (!made) return E_FAIL;
  // Set before plugging, so copy is filled even when the plug fails. Callers must test the result,
  // not copy.
  copy = made;
  const HRESULT plugged = AddComponentFromInstance(father, made, /*makeLink=*/0);
  if (SUCCEEDED(plugged)) {
    JoinDocuments(PrdDocumentOf(father), PrdDocumentOf(made->GetReferenceProduct()));
  }
  return plugged;
}
