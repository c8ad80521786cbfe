#include "product/tree/KIVPrd3DGeoVisuProviderAdapter.h"
#include "product/tree/KIVPrdUIActivateProviderAdapter.h"

KIV_DEFINE_CLASS(KIVPrd3DGeoVisuProviderAdapter, KIVBaseUnknown, KIVImplementation)

HRESULT KIVPrd3DGeoVisuProviderAdapter::DecodeGraphic(KIVBaseUnknown*, const KIVPickPath&,
                                                      KIVPathElement&) {
  return S_OK;
}

HRESULT KIVPrd3DGeoVisuProviderAdapter::GetDecodeGraphicState(KIVBaseUnknown*) { return S_OK; }

KIV_DEFINE_CLASS(KIVPrdUIActivateProviderAdapter, KIVBaseUnknown, KIVImplementation)

HRESULT KIVPrdUIActivateProviderAdapter::GetUIActivationState(KIVBaseUnknown*) { return S_OK; }

HRESULT KIVPrdUIActivateProviderAdapter::GetUIDeactivationState(KIVBaseUnknown*) { return S_OK; }

void KIVPrdUIActivateProviderAdapter::OnBeforeUIActivate(KIVBaseUnknown*) {}

void KIVPrdUIActivateProviderAdapter::OnBeforeUIDeactivate(KIVBaseUnknown*) {}
