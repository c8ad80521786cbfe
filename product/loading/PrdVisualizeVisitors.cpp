// The visitors that remove products from the views before a change of work mode, and show them
// again afterwards.

#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/view/PrdViews.h"

KIV_DEFINE_CLASS(KIVPrdUnvisualizeVisitor, KIVVisitorAdapter, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdReVisualizeVisitor, KIVVisitorAdapter, KIVImplementation)

namespace {

/// The active representation. When it was unloaded with its document, the chosen or default one is
/// activated in its place.
KIVIPrdRepresentation_var RepresentationToShow(const KIVIProduct_var& product,
                                               KIVIPrdRepresentation_var representation) {
  const bool isVirtual = KIVPrdDevelFlags::VirtualRep() && !product->GetReferenceProduct();
  if (!isVirtual && !representation->IsNull()) return representation;

  representation = KIVProductExtCalls_var(product)->ActivateChosenRep();
  if (isVirtual) KIVIModelEvents_var(product)->Dispatch(KIVModify(product, IID_KIVBaseUnknown));
  return representation;
}

/// Whether a view has nothing to draw of the part: its visualization file was missing, or the user
/// had let the part go. Products in no view are updated when they are shown.
bool IsBlankPart(const KIVIProduct_var& product) {
  return product->GetReferenceProduct() && KIVPrdIsAProductFromKIVPart(product) &&
         PrdIsRootOnView(KIVISpecObject_var(product)->GetRootFather()) &&
         !KIVI3DGeoVisu_var(product)->GiveRep();
}

}  // namespace

HRESULT KIVPrdUnvisualizeVisitor::Visit(const KIVBaseUnknown_var& object) {
  const KIVIProduct_var product(object);
  if (!product || product->IsNull()) return E_FAIL;
  KIVListValKIVBaseUnknown_var active;
  const HRESULT result = PrdListActiveRepresentations(product, active);
  for (const KIVIPrdRepresentation_var representation : active) {
    if (!representation) continue;
    i_ConnectRep(representation, product, /*connect=*/0, /*activate=*/1, 1);
    // The product may still have a virtual representation, although the cache was switched off
    // meanwhile.
    (void)KIVPrdRealPrivateServices::CleanPrdVirtualRepAssociation(product, /*restore=*/1);
  }
  return result;
}

HRESULT KIVPrdReVisualizeVisitor::Visit(const KIVBaseUnknown_var& object) {
  const KIVIProduct_var product(object);
  if (!product || product->IsNull()) return E_FAIL;
  KIVListValKIVBaseUnknown_var active;
  const HRESULT result = PrdListActiveRepresentations(product, active);
  if (active.IsEmpty() && KIVPrdSettings::GetForceNoDefaultShapesOnOpen()) {
    KIVProductExtCalls_var(product)->ShowPutOffShapes(/*atOnce=*/0);
  }
  for (const KIVIPrdRepresentation_var listed : active) {
    const KIVIPrdRepresentation_var shown =
        listed ? RepresentationToShow(product, listed) : nullptr;
    if (shown) i_ConnectRep(shown, product, /*connect=*/1, NeedsActivation(product, shown), 1);
  }
  if (active.IsEmpty() &&
      (!product->GetReferenceProduct() || KIVPrdIsAProductFromKIVPart(product))) {
    // Makes the view read the colours again. They can come from the reference, which may have been
    // loaded or unloaded.
    KIVIModelEvents_var(product)->Dispatch(KIVModify(product, IID_KIVBaseUnknown));
  }
  if (IsBlankPart(product)) PrdShowComponentsAnew({product});
  PrdRedraw(product);
  return result;
}

// A shared representation is activated when it is first met, and once more for a structure on view.
bool KIVPrdReVisualizeVisitor::NeedsActivation(const KIVIProduct_var& product,
                                               const KIVBaseUnknown_var& representation) {
  const KIVISpecObject_var top = KIVISpecObject_var(product)->GetRootFather();
  if (!top) return false;
  if (m_seen.Insert(representation.Get())) return true;
  int views = 0;
  return SUCCEEDED(
             KIVPrdServicesUI::GetRootVisualizedProductRefCount(KIVIProduct_var(top), views)) &&
         views > 0 && m_connectedAgain.Insert(representation.Get());
}
