/*
 * Manages a window that keeps a list of controllers and one registration of its document's root
 * product. Duplication registers the root, builds a second window on the same model and editor,
 * and fills it with copies of the controllers. Deletion empties the list, closes the base window
 * and gives the registration back, in that order. The destructor empties the list too, which does
 * nothing if deletion has already done it.
 */
#include "product/view/KIVAsmGraphAnd3DWindow.h"

#include "platform/command/KIVRecord.h"
#include "platform/frame/KIVFrmEditor.h"
#include "product/documents/KIVPrdVirtualController.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

KIV_DEFINE_CLASS(KIVPrdVirtualController, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVAsmGraphAnd3DWindow, KIVFrmGraphAnd3DWindow, KIVImplementation)

namespace {

KIVIProduct_var RootOf(KIVFrmEditor* editor) {
  return PrdGiveDocRootProduct(editor ? editor->GetDocument() : nullptr);
}

}  // namespace

KIVAsmGraphAnd3DWindow::KIVAsmGraphAnd3DWindow(const KIVString& name, KIVBaseUnknown_var model,
                                               KIVFrmEditor* editor)
    : KIVFrmGraphAnd3DWindow(name, model, editor) {
  KIVUnicodeString title = name.c_str();
  GetResourceValueFromKey((name + "Title").c_str(), title);
  SetBaseName(title);

  KIVNavigController& tree = *GetGraphViewer()->GetController();
  tree.SetOrderedList(1);
  tree.SetDepth(KIVPrdSettings::AutomaticExpand() ? -1 : 1);

  // While a session is recorded, every view has the same projection. So the replay picks the same
  // objects.
  if (KIVRecord::GetMain()) GetViewpoint()->SetProjectionType(0);
}

KIVAsmGraphAnd3DWindow::~KIVAsmGraphAnd3DWindow() { RemoveAllControllers(); }

KIVFrmWindow* KIVAsmGraphAnd3DWindow::DuplicateWindow() {
  // Balances the release that the copy makes in its own DeleteWindow.
  RegisterRootOf(GetEditor());
  auto copy =
      KIVNew<KIVAsmGraphAnd3DWindow>(GetBaseName().ConvertToChar(), GetModel(), GetEditor());
  InitDuplicatedWindow(copy);
  DuplicateListOfControllers(copy);
  return copy.Detach();
}

void KIVAsmGraphAnd3DWindow::DeleteWindow() {
  // The flag is set before the work starts, so a repeated or nested call returns here and the
  // registration is released once.
  if (std::exchange(m_isDeleted, true)) return;
  // Finds the root first: the last window closes the editor when it is deleted, and that may close
  // the document.
  const KIVIProduct_var root = RootOf(GetEditor());
  RemoveAllControllers();
  KIVFrmGraphAnd3DWindow::DeleteWindow();
  if (root) (void)KIVPrdServicesUI::RemoveRootVisualizedProduct(root);
}

int KIVAsmGraphAnd3DWindow::IsLowlightModeOn() { return KIVPrdSettings::LowLight() ? 1 : 0; }

void KIVAsmGraphAnd3DWindow::RegisterRootOf(KIVFrmEditor* editor) {
  if (const KIVIProduct_var root = RootOf(editor)) {
    (void)KIVPrdServicesUI::AddRootVisualizedProduct(root);
  }
}

void KIVAsmGraphAnd3DWindow::AddController(KIVPrdVirtualController* controller) {
  if (!controller || KIVPrdDevelFlags::NoMoreVirtualController()) return;
  if (!m_controllers.Locate(controller)) m_controllers.Append(controller);
}

void KIVAsmGraphAnd3DWindow::RemoveController(KIVPrdVirtualController* controller) {
  m_controllers.RemoveValue(controller);
}

void KIVAsmGraphAnd3DWindow::RemoveAllControllers() {
  // Positions start at 1, so the size is also the last position: three controllers go in the order
  // 3, 2, 1. The size is read again on each pass because BeforeRelease may change the list.
  while (const int last = m_controllers.Size()) {
    // This reference keeps the controller alive between its removal from the list and the end of
    // BeforeRelease.
    const KIVPrdVirtualController_var controller = m_controllers[last];
    m_controllers.RemovePosition(last);
    controller->BeforeRelease();
  }
}

KIVRawCollPV* KIVAsmGraphAnd3DWindow::ListControllers() {
  if (m_controllers.IsEmpty()) return nullptr;
  auto* const list = new KIVRawCollPV(m_controllers.Size());
  // The loop variable takes its own reference, and Detach passes it to the raw list without
  // releasing it. The caller has to release the entries and delete the list.
  for (KIVPrdVirtualController_var controller : m_controllers) list->Append(controller.Detach());
  return list;
}

void KIVAsmGraphAnd3DWindow::DuplicateListOfControllers(KIVAsmGraphAnd3DWindow* window) {
  if (!window) return;
  // Loops over a copy of the list, so a controller added to this window meanwhile does not disturb
  // the loop.
  for (const KIVPrdVirtualController_var& controller : KIVListVal(m_controllers)) {
    // Adopt takes over the reference that DuplicateFor returns. The window takes its own, and if
    // AddController refuses the copy, the temporary releases it.
    window->AddController(KIVPrdVirtualController_var::Adopt(controller->DuplicateFor(window)));
  }
}
