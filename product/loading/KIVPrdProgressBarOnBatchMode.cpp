/*
 * Announces added products to the references of their fathers and draws the visualization files
 * wherever their designs are shown. The constructor stores the list, and Finish does all the work
 * in one pass over it.
 */
#include "product/loading/KIVPrdProgressBarOnBatchMode.h"

#include <unordered_set>

#include "product/documents/PrdVisualizationFiles.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProductInSession.h"

KIV_DEFINE_CLASS(KIVPrdProgressBarOnBatchMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIManageProgressBar, KIVPrdProgressBarOnBatchMode)

KIVPrdProgressBarOnBatchMode::KIVPrdProgressBarOnBatchMode(
    const KIVListValKIVBaseUnknown_var& products)
    : m_products(products) {}

HRESULT KIVPrdProgressBarOnBatchMode::Finish() {
  std::unordered_set<KIVIProduct_var> designs;
  for (const KIVIProduct_var product : m_products) {
    const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
    const KIVIProductInSession_var reference = father ? father->GetReferenceProduct() : nullptr;
    // A product without a father, or whose father has no reference, is neither announced nor
    // drawn.
    if (!reference) continue;
    PrdAnnounce(reference, KIVNew<KIVPrdProductAddedNotification>(reference, product));
    // Instances that a view showed earlier were drawn without a visualization file. They are drawn
    // from it now.
    KIVIProduct_var design = product->GetReferenceProduct();
    // Without a reference, the product counts as its own design.
    if (!design) design = product;
    // Two added instances of one design are both announced, but the second insert fails, so the
    // design's instances are drawn once.
    if (!designs.insert(design).second) continue;
    for (const KIVIProduct_var& shown : PrdListVisualizableInstances(design)) {
      PrdDrawVisualizationFiles(shown);
    }
  }
  return S_OK;
}
