/*
 * Answers for a product document wherever the platform asks about its root, its export formats,
 * its editor, or its loading, saving and removal. Most answers start from Root(), which keeps the
 * last root found in m_root and searches the root container when that one no longer carries the
 * mark. Saving is framed by two events to the scenes, with the document's own notes written before
 * the first. Removal detaches what hangs on the document before the document itself goes, and
 * m_root is let go when the component ends.
 */
#include "product/loading/KIVAsmDocument.h"

#include <cmath>

#include "platform/document/KIVIConvert.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/representation/KIVITransientModelManager.h"
#include "platform/representation/KIVPrsSceneRootEventDispatcher.h"
#include "platform/system/KIVObject.h"
#include "platform/visualization/KIVFrm3DCamera.h"
#include "platform/visualization/KIVIPersistentCamera.h"
#include "product/interfaces/KIVEPrdProvidersCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVInitialPositionManagerCalls.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/PrdFormulas.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/update/KIVPrdUpdateListener.h"

KIV_DEFINE_CLASS(KIVAsmDocument, KIVBaseUnknown, KIVDataExtension, "KIVProduct")
KIV_TIE(KIVInit, KIVAsmDocument)
KIV_TIE(KIVIDocRoots, KIVAsmDocument)
KIV_TIE(KIVIPrdDocRoot, KIVAsmDocument)
KIV_TIE(KIVIDataObject, KIVAsmDocument)
KIV_TIE(KIVIEditor, KIVAsmDocument)
KIV_TIE_IF(KIVIDocPersistencyExits, KIVAsmDocument, KIVMayAnswerExits)
KIV_TIE(KIVIDocOwnExits, KIVAsmDocument)
KIV_TIE(LifeCycleObject, KIVAsmDocument)
KIV_TIE(KIVAsmDocumentCalls, KIVAsmDocument)

namespace {

// Here v * v is the scalar product: (3, 0, 4) gives 25, a factor of 0.2 and the result (0.6, 0,
// 0.8). The vector must not be zero.
KIVMathVector Unit(const KIVMathVector& v) { return v * (1 / std::sqrt(v * v)); }

/// An isometric view of the origin.
void AddDefaultCamera(const KIVIPersistentCamera_var& cameras) {
  if (!cameras || !KIVFrmLayout::GetCurrentLayout()) return;
  constexpr double kDistance = 500;
  const KIVMathVector target(0, 0, 0);
  const KIVMathVector sight = Unit({-0.823004, -0.367891, -0.432807});
  const KIVMathVector up = Unit({-0.394435, -0.178172, 0.901486});
  const auto camera = KIVNew<KIVFrm3DCamera>("DefaultPrtCamera", target, sight, up);
  // The camera stands 500 back from the target against the line of sight, at about (411.5, 183.9,
  // 216.4), and so looks at the origin.
  camera->SetOrigin(target - sight * kDistance);
  camera->SetType(1);
  cameras->AddCamera(camera, 0);
}

/// Sends the event to those who listen to scenes. E_FAIL when the document has no scene; a save
/// goes on all the same.
HRESULT TellScenes(const KIVITransientModelManager_var& scenes, const char* event) {
  KIVITransientModel_var scene;
  // The scene only decides whether the event is sent. The dispatcher fetched below does not depend
  // on it.
  if (!scenes || FAILED(scenes->GetTransientModel(scene)) || !scene) return E_FAIL;
  KIV_var<KIVPrsSceneRootEventDispatcher> dispatcher;
  if (FAILED(KIVPrsSceneRootEventDispatcher::GetSceneRootEventDispatcher(dispatcher.Out()))) {
    return E_FAIL;
  }
  DispatchCallbacks(dispatcher, event);
  return S_OK;
}

}  // namespace

KIVBaseUnknown_var KIVAsmDocument::GetRootContainer(const char* interfaceName) {
  return Document()->GetRootContainer(interfaceName);
}

// The root product. Tests the property "IsRoot" each time, because an undo can move it to another
// product.
KIVIProduct_var KIVAsmDocument::Root() {
  if (PrdHasProperty(m_root, "IsRoot")) return m_root;
  if (const KIVIContainer_var container = GetRootContainer("KIVIContainer")) {
    container->VisitMembers("KIVIProductInSession", [this](KIVBaseUnknown* member) {
      // True goes on to the next member; false ends the visit at the first product with the mark.
      if (!PrdHasProperty(member, "IsRoot")) return true;
      m_root = member;
      return false;
    });
  }
  // If no member has the mark, the product known before is still returned as long as it is alive,
  // for example one given to SetRootProduct.
  return m_root && !m_root->IsNull() ? m_root : nullptr;
}

// The caller owns the returned list. Without a root it gets a null pointer, not an empty list.
KIVListValKIVBaseUnknown_var* KIVAsmDocument::GiveDocRoots() {
  const KIVIProduct_var root = Root();
  if (!root) return nullptr;
  auto roots = std::make_unique<KIVListValKIVBaseUnknown_var>();
  roots->Append(root);
  return roots.release();
}

void KIVAsmDocument::ExportData(const KIVUnicodeString& format, void* stream) {
  // The format's own text names the converter to create. Without one, nothing is exported.
  const KIVIConvert_var converter = KIVNew<KIVObject>(format.ConvertToChar());
  if (converter) (void)converter->Convert(Document(), stream);  // its error stays pending
}

KIVListValKIVUnicodeString KIVAsmDocument::ListFormats() {
  KIVListValKIVUnicodeString formats;
  for (const char* format : {"stp", "session", "igs"}) formats.Append(format);
  return formats;
}

unsigned char KIVAsmDocument::QueryGetData(const KIVUnicodeString& format) {
  // Locate gives a position counted from 1, so "stp" gives 1 and an unlisted format 0.
  return ListFormats().Locate(format) != 0;
}

// The document's editor. The session keeps it until it is closed.
KIVFrmEditor* KIVAsmDocument::GetEditor() {
  KIVDocument* const document = Document();
  if (document->IsNull()) return nullptr;
  // An existing editor is returned first, so drag and drop and the default camera are set up only
  // once.
  if (KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(document)) return editor;
  // A root that answers this interface makes its own editor, without the setup below.
  if (const KIVIPrdSchematicInit_var schematic = Root()) return schematic->MakeEditor(document);

  const auto editor = KIVNew<KIVFrmObjectEditor>(document);
  editor->SetDropSource(KIVNew<KIVCCPDropSource>(editor));
  editor->SetDropTarget(KIVNew<KIVCCPDropTarget>(editor));
  AddDefaultCamera(document);
  return editor;
}

HRESULT KIVAsmDocument::ExecuteBeforeLoad(KIVDocument*) {
  // Only the load that finds the model access unfilled extracts it and adds the reference; later
  // loads skip both.
  if (!KIVPrdModelAccess::IsFilled()) {
    KIVPrdModelAccess::StaticExtract(nullptr);
    KIVPrdModelAccess::AddRef();
  }
  return S_OK;
}

HRESULT KIVAsmDocument::ExecuteBeforeSave(KIVDocument* document) {
  // Both notes must be in the document before it is written, so they cannot move to
  // ExecuteAfterSave.
  PrdStoreFormerNames(document);
  PrdNoteOperandPlaces(document);
  return TellScenes(document, KIVPrsSceneRootEventDispatcher::BEFORE_SAVE_IN_SCENE);
}

HRESULT KIVAsmDocument::ExecuteAfterSave(KIVDocument* document) {
  return TellScenes(document, KIVPrsSceneRootEventDispatcher::AFTER_SAVE_IN_SCENE);
}

void KIVAsmDocument::remove(int force) {
  KIVDocument* const document = Document();
  // Force skips the question whether the document may be removed, but not the test that it still
  // exists.
  if (document->IsNull() || (!force && document->IsRemovable() != S_OK)) return;

  // Releases the lock that EndStartUp may have set on the root of a loaded document. It uses
  // m_root directly, so no search starts during removal.
  if (m_root && !KIVPrdDevelFlags::DeactivatePSLightUpdate()) {
    KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener())->UnlockRefForUpdate(m_root);
  }
  // Providers and positions are reached through the document, so they are cleared before
  // RemoveBase.
  if (const KIVEPrdProvidersCalls_var providers = document) providers->RemoveAllProviders();
  if (const KIVInitialPositionManagerCalls_var positions = document) positions->Clear();
  document->RemoveBase(force);
}

HRESULT KIVAsmDocument::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) {
    // The extension must not hold on to products once its component is gone. The base class is
    // told of each change of state, this one included.
    m_root = nullptr;
    m_wasHidden.clear();
  }
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}
