#include "product/loading/KIVPrdProgressBarOnBatchMode.h"

#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProductInSession.h"

KIV_DEFINE_CLASS(KIVPrdProgressBarOnBatchMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIManageProgressBar, KIVPrdProgressBarOnBatchMode)

KIVPrdProgressBarOnBatchMode::KIVPrdProgressBarOnBatchMode(
    const KIVListValKIVBaseUnknown_var& products)
    : m_products(products) {}

HRESULT KIVPrdProgressBarOnBatchMode::Finish() {
  for (const KIVIProduct_var product : m_products) {
    const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
    const KIVIProductInSession_var reference = father ? father->GetReferenceProduct() : nullptr;
    if (!reference) continue;
    PrdAnnounce(reference, KIVNew<KIVPrdProductAddedNotification>(reference, product));
  }
  return S_OK;
}
