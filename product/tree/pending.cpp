// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/tree/KIVCustoIconProductAdapter.h"
#include "product/tree/KIVPrd3DGeoVisuProviderAdapter.h"
#include "product/tree/KIVPrdUIActivateProviderAdapter.h"
#include "product/tree/KIVProvidersServices.h"
#include "product/tree/PrdNavigateProviders.h"
#include "product/tree/PrdProviders.h"

// The queries of this class that give an icon answer with a failure code, and those about masks
// answer 0. A caller has to test the result before it uses the name.
KIV_DEFINE_CLASS(KIVCustoIconProductAdapter, KIVBaseUnknown, KIVDataExtension)

KIVCustoIconProductAdapter::KIVCustoIconProductAdapter() {}

// E_NOTIMPL is a failure code, so FAILED() is true for it, and the string keeps the value that the
// caller gave it.
HRESULT KIVCustoIconProductAdapter::GetIconForProduct(KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVCustoIconProductAdapter::GetIconForComponent(KIVUnicodeString&) { return E_NOTIMPL; }

// This and the following mask queries return a plain int and not an HRESULT. Here 0 means no,
// whereas S_OK, which is also 0, would mean success.
int KIVCustoIconProductAdapter::IsPossibleToAddCentralMask() { return 0; }

int KIVCustoIconProductAdapter::IsPossibleToAddContextDesignMask() { return 0; }

int KIVCustoIconProductAdapter::IsPossibleToAddDocMask() { return 0; }

int KIVCustoIconProductAdapter::IsPossibleToAddFlexibleDesignMask() { return 0; }

int KIVCustoIconProductAdapter::IsPossibleToAddGearsMask() { return 0; }

int KIVCustoIconProductAdapter::IsPossibleToAddRepMask() { return 0; }

// The providers below share one pattern: the class is registered and tied to KIVINavigateProvider,
// so it can be made and queried like a finished one.
KIV_DEFINE_CLASS(KIVProductsNodeProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVProductsNodeProvider)

KIVProductsNodeProvider::KIVProductsNodeProvider() {}

// The list is not touched, so entries that other providers appended before stay in it.
HRESULT KIVProductsNodeProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVProductChildrenProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVProductChildrenProvider)

KIVProductChildrenProvider::KIVProductChildrenProvider() {}

// A failure code here says nothing about the list, which is the same before and after the call.
HRESULT KIVProductChildrenProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdMaterialProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdMaterialProvider)

KIVPrdMaterialProvider::KIVPrdMaterialProvider() {}

HRESULT KIVPrdMaterialProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdParametersProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdParametersProvider)

KIVPrdParametersProvider::KIVPrdParametersProvider() {}

HRESULT KIVPrdParametersProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdRelationsProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdRelationsProvider)

KIVPrdRelationsProvider::KIVPrdRelationsProvider() {}

HRESULT KIVPrdRelationsProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdTemplatesProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdTemplatesProvider)

KIVPrdTemplatesProvider::KIVPrdTemplatesProvider() {}

HRESULT KIVPrdTemplatesProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

// Needs its own tie like the others; without it a query for KIVINavigateProvider would not find
// the class.
KIV_DEFINE_CLASS(KIVPrdNavClusterProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdNavClusterProvider)

KIVPrdNavClusterProvider::KIVPrdNavClusterProvider() {}

HRESULT KIVPrdNavClusterProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdPublicProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdPublicProvider)

KIVPrdPublicProvider::KIVPrdPublicProvider() {}

HRESULT KIVPrdPublicProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdRepsNavigProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdRepsNavigProvider)

HRESULT KIVPrdRepsNavigProvider::SharedProvider(KIVPrdRepsNavigProvider*&) { return E_NOTIMPL; }

// SharedProvider above leaves its pointer unset, so a caller must initialise the pointer and test
// the result before it calls this method through it.
HRESULT KIVPrdRepsNavigProvider::GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) {
  return E_NOTIMPL;
}

// The argument is neither read nor kept, so its ownership stays with the caller.
HRESULT KIVNavigServices::AddPublicationProvider(KIVIProviders*) { return E_NOTIMPL; }

// Returns nothing, so a caller cannot learn from the call itself whether providers were changed.
void KIVNavigServices::ManageNavigateProviders(KIVDocument*, int) {}
