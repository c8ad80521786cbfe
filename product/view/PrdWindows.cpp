// The kinds of windows on a product.

#include "platform/tree/KIVINavigateObject.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/view/KIVAsmGraphAnd3DWindow.h"
#include "product/view/PrdViews.h"

namespace {

/// While an object of this class exists, a product shows all its representations, and not only the
/// default one.
struct SeveralRepsScope {
  // The flag belongs to the session and not to a product. The destructor sets it to 0 and not to
  // its former value, so these scopes must not be nested. It also does so when an error leaves the
  // scope early.
  SeveralRepsScope() { KIVPSPlixorServices::SetFlagForMultiRep(1); }
  ~SeveralRepsScope() { KIVPSPlixorServices::SetFlagForMultiRep(0); }
};

void Connect(const KIVIProductInSession_var& product) {
  // The optional lives until the function returns, so the flag, if set at all, covers the call of
  // ConnectAndVisualize below.
  std::optional<SeveralRepsScope> scope;
  if (KIVPSCmdAvailabilityService::IsValidProdForMultiRep(product)) scope.emplace();
  product->ConnectAndVisualize(nullptr, 0, 0);
}

void UpdateViewer(KIVAsmGraphAnd3DWindow& window) {
  KIV3DViewer_var(window.GetGraphicViewer())->Update();
}

}  // namespace

KIVAsmGraphAnd3DWindow* CreateWJM(KIVFrmEditor* editor, KIVUnicodeString, KIVBaseUnknown_var model,
                                  KIVISpecObject_var) {
  KIVAsmGraphAnd3DWindow::RegisterRootOf(editor);
  auto window = KIVNew<KIVAsmGraphAnd3DWindow>("WJM", model, editor);
  KIVNavigBox& box = *window->GetGraphViewer();
  KIVNavigController& controller = *box.GetController();
  controller.SetExtensionMode(1);
  // The roots are built up from nothing: first the model, then its components from FeedWJM. For a
  // model with Pump.1, which holds Bolt.1 and Bolt.2, the roots are the model, Pump.1, Bolt.1,
  // Bolt.2.
  box.RemoveAllRoots();
  box.AddRoot(model);
  FeedWJM(model, &box);
  box.SetHorizontalCentered(1);
  controller.SetNoDuplicate();
  controller.SetDepth(-1);
  controller.SetDereferenceMode(1);
  // Updated once, after the roots and the settings of the controller are complete.
  box.Update();
  UpdateViewer(*window);
  // Detach gives the caller the reference that the local pointer holds.
  return window.Detach();
}

void FeedWJM(KIVIProduct_var product, KIVNavigBox* box) {
  if (!product || !box) return;
  for (const KIVIProduct_var& component : PrdListChildren(product)) {
    box->AddRoot(component.GetComponent());
    // Goes down before the next sibling, which makes the order depth first. The recursion ends at
    // a product without children.
    FeedWJM(component, box);
  }
}

KIVAsmGraphAnd3DWindow* CreateLWX(KIVFrmEditor* editor, KIVUnicodeString name,
                                  KIVBaseUnknown_var model, KIVISpecObject_var) {
  // Switches event dispatch off until the function returns, so that it covers both connecting the
  // product and building the window.
  const KIVPrdDispatchOff quiet;
  // The product is connected before the window exists, so the window is built on a product that
  // already has its representations.
  if (const KIVIProductInSession_var product{model}) Connect(product);
  KIVAsmGraphAnd3DWindow::RegisterRootOf(editor);
  auto window = KIVNew<KIVAsmGraphAnd3DWindow>("LWX", model, editor);
  // Takes the file extension out of the title: "Line.KIVProduct" becomes "Line".
  name.ReplaceSubString(".KIVProduct", "");
  window->SetBaseName(name);
  window->GetGraphViewer()->GetController()->SetDataCreateSubscribe(0);
  return window.Detach();
}

KIVAsmGraphAnd3DWindow* CreateWBS(KIVFrmEditor* editor, KIVUnicodeString name,
                                  KIVBaseUnknown_var model, KIVISpecObject_var) {
  // Tested before anything is registered or created, so a refusal leaves the editor unchanged.
  if (!KIVINavigateObject_var(KIVIProduct_var(model))) return nullptr;
  KIVAsmGraphAnd3DWindow::RegisterRootOf(editor);
  auto window = KIVNew<KIVAsmGraphAnd3DWindow>("WBS", model, editor);
  // The title has three parts in this order: the base name that the new window already has, the
  // name of the model, and the name passed in.
  window->SetBaseName(window->GetBaseName() + KIVISpecObject_var(model)->GetName() + name);
  window->GetGraphViewer()->GetController()->SetDataCreateSubscribe(0);
  UpdateViewer(*window);
  return window.Detach();
}

void KIVProdListAllVisualizableInstances(const KIVSpecIterator* instances,
                                         KIVSpecIterator*& visualizable) {
  // The cast is needed because the new iterator takes over `instances` and deletes it, although
  // the signature promises a const object.
  visualizable = new KIVPrdVisualizableInstanceIterator(const_cast<KIVSpecIterator*>(instances));
}
