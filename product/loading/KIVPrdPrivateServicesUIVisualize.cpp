// Takes a shape out of a component, and starts showing components that were just added.

#include "platform/document/KIVDocIdServices.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrsRepModify.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIManageProgressBar.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/KIVPrdProgressBarOnBatchMode.h"
#include "product/loading/PrdLoadChange.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

// An empty name stands for "shows no shape", so two products without an active shape compare as
// equal.
KIVUnicodeString ActiveShapeNameOf(const KIVIProductInSession_var& product) {
  KIVUnicodeString name;
  (void)product->GetActiveShapeName(name);  // stays empty when it shows none
  return name;
}

// Tells whether the document is still needed by another visible instance of the same reference.
// Shapes are matched by their active name, and the product itself is left out, as it would always
// match.
bool IsShapeShownElsewhere(const KIVIProduct_var& product, const KIVIProduct_var& reference) {
  const KIVUnicodeString name = ActiveShapeNameOf(product);
  for (const KIVIProduct_var& other : PrdListVisualizableInstances(reference)) {
    if (other != product && ActiveShapeNameOf(other) == name) return true;
  }
  return false;
}

/// Unloads the document, if that is allowed. If not, the product only stops showing its shape.
void RemoveShapeOfDocument(const KIVIDocId_var& docId, const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  const bool mayUnload = reference && !IsShapeShownElsewhere(product, reference);
  // Stays null when the product has no reference or another instance shows the shape. The unload
  // is then skipped, and just the last statement runs, which clears the active shape of this one
  // product.
  KIVDocument* const document =
      mayUnload ? KIVDocumentServices::GetDocumentInSession(docId.Get()) : nullptr;
  if (document && !PrdStaysForItsUser(document)) {
    // Unload prefers a product to a document, so the handle has to be empty for `document` to be
    // the one that goes.
    KIVIProduct_var noProduct;
    // A locked document stays in session.
    KIVPrdPrivateServices::ReleaseError(KIVPrdLoadServices::Unload(noProduct, document));
  }
  (void)KIVIProductInSession_var(product)->SetActiveShapeRep(
      KIVUnicodeString(), /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1, /*persist=*/0);
}

// Tells the instances first and removes the shape from the representation last, so that listeners
// hear of the change while the representation still has the shape. The result is that of the
// removal alone.
HRESULT RemoveShapeFromRepresentation(const KIVIPrsRep_var& representation, int shape) {
  PrdForEachInstance(representation, [&](const KIVIPrsRep_var& instance) {
    const KIVIModelEvents_var events(instance);
    // An instance with fewer shapes has nothing at this position, so it gets no event.
    if (!events || shape > instance->GetCount()) return;
    const KIVListValKIVBaseUnknown_var before = TakeList(instance->ListShapes());
    KIVListValKIVBaseUnknown_var after = before;
    // A null in place of the shape leaves the others at their positions: with shapes A, B, C and
    // `shape` 2, the event carries A, B, C as before and A, null, C as after.
    after[shape] = nullptr;
    events->Dispatch(KIVPrsRepModify(instance, &before, &after));
  });
  return representation->RemoveShape(shape);
}

// Chooses between two ways. Without a reference, or when a representation has a single shape, the
// document as a whole is treated and may be unloaded. A representation with several shapes loses
// just the one whose id matches, and no unload is asked for. E_FAIL means that no representation
// led to either.
HRESULT RemoveShape(const KIVIDocId_var& docId, const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  if (!reference) {
    RemoveShapeOfDocument(docId, product);
    return S_OK;
  }
  for (const KIVIPrsRep_var representation : PrdRepsIn(PrdMainBagOf(reference))) {
    if (!representation) continue;
    if (representation->GetCount() == 1) {
      RemoveShapeOfDocument(docId, product);
      return S_OK;
    }
    const KIVListValKIVBaseUnknown_var ids = TakeList(representation->ListDocIds());
    // Positions count from 1, and the position of the id serves as the number of the shape to
    // remove.
    for (int shape = 1; shape <= ids.Size(); ++shape) {
      if (KIVDocIdServices::AreEqual(KIVIDocId_var(ids[shape]), docId)) {
        return RemoveShapeFromRepresentation(representation, shape);
      }
    }
  }
  return E_FAIL;
}

void UseProgressBar(KIVIManageProgressBar_var bar) { KIVPrdSettings::SetProgressBar(bar); }

}  // namespace

HRESULT KIVPrdPrivateServicesUI::RemovePRDRepShape(KIVIDocId_var docId, KIVIProduct_var product) {
  if (!product) return E_FAIL;
  const HRESULT result = RemoveShape(docId, product);
  // Runs after a failure too; the caller still gets the result of the removal.
  PrdRedraw(product);
  return result;
}

HRESULT KIVPrdPrivateServicesUI::VisualizeAfterAdd(KIVListValKIVBaseUnknown_var& products) {
  if (products.IsEmpty()) return E_INVALIDARG;
  const KIVIManageProgressBar_var bar = KIVNew<KIVPrdProgressBarOnBatchMode>(products);
  const KIVIPrdVisualizationMode_var cache = KIVPrdSettings::GetVisualizationMode();
  // Without a cache there is nothing to activate, so the products are announced directly.
  if (!cache) return bar->Finish();

  // Collects the ids of all products, so that the cache is activated once for the whole list. Null
  // entries are passed over.
  KIVListValKIVBaseUnknown_var docIds;
  for (const KIVIProduct_var product : products) {
    if (product) KIVPrdServices::ExpandPrdToListOfDocId(product, docIds);
  }
  // Activate finishes the progress bar of the session. Here this is `bar`, which then announces all
  // products, also those without a visualization file.
  const KIVIManageProgressBar_var formerBar = KIVPrdSettings::GetProgressBar();
  // The former bar has to be read before this line, since the second step below puts it back. A
  // failure of Activate is dropped, and the answer is S_OK.
  UseProgressBar(bar);
  PrdRunThen([&] { (void)cache->Activate(docIds); }, [&] { UseProgressBar(formerBar); });
  return S_OK;
}

HRESULT KIVPrdPrivateServicesUI::VisualizeAfterAdd(KIVIProduct* product) {
  if (!product) return E_INVALIDARG;
  KIVListValKIVBaseUnknown_var products{product};
  return VisualizeAfterAdd(products);
}
