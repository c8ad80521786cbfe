/*
 * Keeps the picture of a product in step with its data and stores the name of the shape chosen for
 * a component. The drawing functions refuse null input with E_FAIL and then work through model
 * events or a redraw helper. The activation functions share one property key, so the name that is
 * set is the one read, forgotten or tested for later.
 */
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/system/KIVIProperty.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/PrdRoots.h"

namespace {

constexpr const char* kActivatedShape = "InSceneActivated";

}  // namespace

HRESULT KIVPrdRealPrivateServices::DisconnectVisu(KIVBaseUnknown* father, KIV3DBagRep* bag,
                                                  KIVRep* rep, const KIVI3DGeoVisu_var& visu) {
  if (!bag || !rep || rep->GetNbParents() == 0) return E_FAIL;
  // With two parents the shape is also drawn elsewhere, so it just leaves this bag and no event is
  // sent. With one parent the father announces the deletion, which is why `father` and `visu`
  // matter only on that path.
  if (rep->GetNbParents() > 1) {
    bag->RemoveChild(rep);
    return S_OK;
  }
  const KIVIModelEvents_var events(father);
  if (!events || !visu) return E_FAIL;
  events->Dispatch(KIVDelete(visu->GetImpl()));
  return S_OK;
}

HRESULT KIVPrdRealPrivateServices::RefreshVisu(const KIVIProductInSession_var& product) {
  if (!product) return E_FAIL;
  product->ConnectAndVisualize(KIVNew<KIVPrdTotalNotification>(product), 1, 1);
  // The connection is made before the event goes out; a product without model events skips the
  // event and still gets S_OK.
  if (const KIVIModelEvents_var events = product) {
    events->Dispatch(KIVModify(product->GetImpl(), IID_KIVBaseUnknown, 1));
  }
  return S_OK;
}

HRESULT KIVPrdRealPrivateServices::RedrawMyInstances(const KIVISpecObject_var& feature) {
  if (!feature) return E_FAIL;
  PrdRedrawNodes(feature);
  return S_OK;
}

KIVFrmEditor* KIVPrdRealPrivateServices::GetAssociatedEditor(const KIVIProduct_var& product) {
  return KIVAfrGetEditorFromDocument(PrdDocumentOf(product));
}

KIVUnicodeString KIVPrdRealPrivateServices::GetShapeNamePersistActivation(
    const KIVISpecAttrAccess_var& product) {
  const KIVIProperty_var properties(product);
  // Empty text is also the answer when the component offers no properties, so
  // IsActivationStatePersistent is what tells a stored empty name from none.
  return properties ? properties->get_property_value(kActivatedShape).GetText() : "";
}

HRESULT KIVPrdRealPrivateServices::SetShapeNamePersistActivation(
    const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  const KIVIProperty_var properties(product);
  if (!properties) return E_FAIL;
  properties->define_property(kActivatedShape, name);
  return S_OK;
}

void KIVPrdRealPrivateServices::ForgetShapeNamePersistActivation(
    const KIVISpecAttrAccess_var& product) {
  const KIVIProperty_var properties(product);
  if (properties) properties->delete_property(kActivatedShape);
}

unsigned char KIVPrdRealPrivateServices::IsActivationStatePersistent(
    const KIVBaseUnknown* product) {
  return KIVSpecStructure::HasProperty(product, kActivatedShape);
}
