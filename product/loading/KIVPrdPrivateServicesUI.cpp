/*
 * Thin entry points that hand requests on to the document listener, PrdArrivals, the links of a
 * document and the tree redraw helpers. The one state used here is a count kept for the session:
 * ManageNotLoadedProductCallback raises and lowers it, so its calls with 1 and with 0 must come in
 * pairs. Requests that need no work answer a fixed result.
 */
#include "product/loading/KIVPrdPrivateServicesUI.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/loading/KIVPrdDocListener.h"
#include "product/loading/PrdArrivals.h"
#include "product/model/KIVPrdWorkModeServices.h"

namespace {

struct StartOfOpenRequests {
  int count = 0;
};

KIVPrdDocListener& Listener() { return *KIVPrdGetDocListener(/*create=*/1); }

}  // namespace

// These calls have nothing to do: PrdArrivals listens to every open, and the platform knows which
// documents wait for another.
HRESULT KIVPrdPrivateServicesUI::ActivateCBOnEndOpen() { return S_OK; }
HRESULT KIVPrdPrivateServicesUI::DesactivateCBOnEndOpen() { return S_OK; }
HRESULT KIVPrdPrivateServicesUI::SetListProductWithRefKO(KIVListValKIVBaseUnknown_var) {
  return S_OK;
}

// Just the first request adds the callback and just the last release removes it. After 1, 1, 0 the
// count is 1 and the callback stays; the next 0 finds that 1, removes the callback and leaves 0.
HRESULT KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(int add) {
  int& requests = KIVSessionState<StartOfOpenRequests>().count;
  if (add) {
    if (requests++ == 0) Listener().AddCBOnStartOpen();
  } else if (requests-- == 1) {
    Listener().RemoveCBOnStartOpen();
  }
  return S_OK;
}

HRESULT KIVPrdPrivateServicesUI::KIVPrdConnectListRef(KIVSysSimpleHashTable* references) {
  std::vector<KIVIProduct_var> welcomed;
  // A null table counts as an empty one: NoteWelcomed is still called, with no products.
  for (int i = 0; references && i < references->Size(); ++i) {
    welcomed.emplace_back(static_cast<KIVBaseUnknown*>(references->Get(i)));
  }
  PrdArrivals::NoteWelcomed(welcomed);
  return S_OK;
}

HRESULT KIVPrdPrivateServicesUI::KIVPrdConnectProduct() {
  PrdArrivals::Welcome({});
  return S_OK;
}

HRESULT KIVPrdPrivateServicesUI::GiveListProductWithRefKO(KIVListValKIVBaseUnknown_var&) {
  return E_FAIL;
}

HRESULT KIVPrdPrivateServicesUI::AppendNotFoundDocToSessionList(KIVDocument* document,
                                                                const KIVIProduct_var& product) {
  const KIVIPointedSymbols_var links(document);
  KIVUnicodeString mode;
  if (!links || !KIVPrdNewVisuMode() ||
      FAILED(KIVPrdWorkModeServices::MinimalWorkMode(mode, product)) || mode != kPrdVisuMode) {
    return E_FAIL;
  }
  KIVListValKIVBaseUnknown_var pointed;
  // The list is dropped; whether the links could be listed decides the answer.
  return SUCCEEDED(links->ListPointedDocuments(2, pointed)) ? S_OK : E_FAIL;
}

HRESULT KIVPrdPrivateServicesUI::RedrawPartNodesOfTree(KIVIProduct* product) {
  return PrdRedrawShapeNode(product);
}

HRESULT KIVPrdPrivateServicesUI::RedrawRepNodesOfTree(KIVIPrdRepresentation_var representation) {
  if (!representation) return E_FAIL;
  if (!KIVISpecObject_var(representation)) return E_NOINTERFACE;
  // A representation without this interface has nothing to refresh, which is no error.
  if (const KIVIRedrawEvent_var node{representation}) node->RefreshState();
  return S_OK;
}

HRESULT KIVPrdPrivateServicesUI::RedrawVisualizeInstancesNodesOfTree(KIVIProduct* product) {
  PrdRedrawNodes(product);
  return product ? S_OK : E_FAIL;
}
