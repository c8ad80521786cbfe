/*
 * Finds out whether products are shown, and draws their tree nodes again. PrdRedrawNodes takes a
 * feature to its instances and redraws them; PrdRedrawInstances builds on it and adds a record for
 * undo. The last two functions handle a single product through KIVIProductInSession and fail when
 * it does not offer that interface.
 */
#include "product/events/PrdOnView.h"

#include <memory>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/tree/KIVRedrawObject.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

bool PrdIsRootOnView(const KIVIProduct_var& product) {
  // The result code is ignored. If the call leaves the count at 0, the tree alone decides.
  int showings = 0;
  (void)KIVPrdServicesUI::GetRootVisualizedProductRefCount(product, showings);
  return showings != 0 || KIVRedrawObject::IsInTree(product.GetComponent());
}

std::vector<KIVIProduct_var> PrdListVisualizableInstances(const KIVISpecObject_var& feature) {
  KIVSpecIterator* iterator = nullptr;
  if (feature) (void)KIVPrdServicesUI::GetAllVisualizableInstances(feature, iterator);
  const std::unique_ptr<KIVSpecIterator> instances(iterator);
  std::vector<KIVIProduct_var> products;
  for (KIVBaseUnknown_var next; instances && SUCCEEDED(instances->Next(next));) {
    if (KIVIProduct_var product = next) products.push_back(std::move(product));
  }
  return products;
}

void PrdRedrawNodes(const KIVBaseUnknown_var& object) {
  if (!object || !KIVRedrawObject::AnyTree()) return;
  const KIVISpecObject_var feature(object);
  feature ? PrdForEachInstance(feature, PrdRedraw) : PrdRedraw(object);
}

void PrdRedrawInstances(const KIVIProduct_var& product) {
  PrdRedrawNodes(product);
  // Recorded even when PrdRedrawNodes returned early because there was no tree.
  PrdRecordForUndo<KIVRedrawModification>(product, product);
}

HRESULT PrdRedrawShapeNode(KIVIProduct* product) {
  const KIVIProductInSession_var shown(product);
  KIVUnicodeString name;
  KIVILinkableObject_var shape;
  // The order matters: the test of the interface comes first, because the later tests call through
  // it. A product without a named active shape has no node to redraw.
  if (!shown || !KIVPrdIsAProductFromKIVPart(product) || FAILED(shown->GetActiveShapeName(name)) ||
      name.IsEmpty() || FAILED(shown->GetActiveShapeRep(shape))) {
    return E_FAIL;
  }
  const KIVIRedrawEvent_var node(shape);
  if (node) node->Redraw();
  return node ? S_OK : E_FAIL;
}

HRESULT KIVPrdActiveDefault(const KIVIProduct_var& product) {
  const KIVIProductInSession_var shown(product);
  if (!shown) return E_FAIL;
  shown->ConnectAndVisualize(nullptr, 0, 0);
  return S_OK;
}
