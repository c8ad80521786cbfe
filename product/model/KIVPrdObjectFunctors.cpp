#include "product/model/KIVPrdObjectFunctors.h"

#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelNotification.h"

HRESULT KIVPrdShowAttributFunctor::operator()(KIVBaseUnknown* object) {
  if (!object) return E_POINTER;
  KIVI3DGeoVisu_var view;
  const HRESULT result = object->QueryInterface(*m_interfaceId, view.OutVoid());
  if (FAILED(result)) return result;
  view->ModifyRep(KIVModifyShowAttribut(object, m_change->GetShowAttribut(), 1, 0));
  return result;
}
