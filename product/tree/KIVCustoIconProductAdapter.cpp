#include "product/tree/KIVCustoIconProductAdapter.h"

KIV_DEFINE_CLASS(KIVCustoIconProductAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVCustoIconProductAdapter::GetIconForProduct(KIVUnicodeString& icon) {
  icon = "";
  return S_FALSE;
}

HRESULT KIVCustoIconProductAdapter::GetIconForComponent(KIVUnicodeString& icon) {
  icon = "";
  return S_FALSE;
}
