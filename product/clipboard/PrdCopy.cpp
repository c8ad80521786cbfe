#include "product/clipboard/PrdCopy.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/clipboard/KIVPrdCopyServices.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/documents/KIVProdLinksModif.h"
#include "product/documents/PrdCycles.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/interfaces/KIVEPrdProvidersCalls.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPSCmdAvailabilityService.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/object/PrdComponents.h"

namespace {

/// Lets the receiving document share providers and undo with that of the copy's reference.
void JoinDocuments(KIVDocument* pointing, KIVDocument* pointed) {
  if (!pointing || !pointed || pointing == pointed) return;
  if (const KIVEPrdProvidersCalls_var providers{pointed}) {
    providers->DeclareAllProvidersToPointingDocument(pointing);
  }
  if (pointing->IsDocForUndo(pointed)) return;
  pointing->AddDocForUndo(pointed);
  if (KIVSpecTransaction* const transaction = KIVSpecGetDocumentTransaction(pointing)) {
    (void)transaction->Register(KIVNew<KIVProdLinksModif>(pointing, pointed, /*added=*/1));
  }
}

void CopyActivation(const KIVIPrdActivation_var& source, const KIVIPrdActivation_var& target) {
  if (!source || !target) return;
  (void)(source->IsActive() ? target->SetActive() : target->SetInactive());
  const int shape = source->GetShapeActivated();
  if (shape == 1) target->SetShapeActivated();
  if (shape == -1) target->SetShapeInactivated();
}

void CopyActiveRepresentation(KIVIProduct* source, KIVIProduct* target) {
  const KIVIProductRep_var from(source), to(target);
  if (!from || !to) return;
  if (KIVPSCmdAvailabilityService::IsValidProdForMultiRep(target)) {
    (void)KIVPSPlixorServices::ActivateMultiRepsOnCCP(source, target);
    return;
  }
  const KIVUnicodeString name = from->GetActiveName();
  if (name.IsEmpty()) {
    KIVIPrdRepresentation_var active;
    if (SUCCEEDED(from->GetActiveRep(active))) (void)to->SetActiveRep("Default");
  } else if (name != to->GetActiveName()) {
    KIVListValKIVUnicodeString* names = nullptr;
    (void)target->ListShapeRep(names);
    if (TakeList(names).Locate(name)) (void)to->SetActiveRep(name);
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
  if (father->GetFeatContainer() != container) return E_FAIL;
  if (PrdTestCycle(target, source, /*partNumbers=*/0)) return E_FAIL;

  const KIVISpecObject_var model(instantiateAs ? instantiateAs : source);
  const KIVIProduct_var made = LoggedInstance(original, model, container);
  if (!made) return E_FAIL;
  copy = made;
  const HRESULT plugged = AddComponentFromInstance(father, made, /*makeLink=*/0);
  if (SUCCEEDED(plugged)) {
    JoinDocuments(PrdDocumentOf(father), PrdDocumentOf(made->GetReferenceProduct()));
  }
  return plugged;
}

HRESULT KIVPrdServices::PrdCopyVolatileData(KIVIProduct* source, KIVIProduct* target,
                                            int graphicOption, int withGraphics) {
  if (!source || !target) return E_FAIL;
  CopyActivation(source, target);
  CopyActiveRepresentation(source, target);
  if (withGraphics) {
    (void)KIVPrdCopyServices::PrdCopyGraphicProperties(source, target, graphicOption, 1);
  }
  return S_OK;
}
