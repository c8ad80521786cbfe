// The extractor of product and part files. It opens each file, checks that its root may be placed
// below the father, and links the two documents.

#include <filesystem>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmNotify.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/documents/KIVPrdCommonFileSelection.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdMultiError.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdImportSwitches.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"

namespace {

/// Whether the file exists. Also true for an open document of the environment "HB2", which has no
/// file.
bool Exists(const KIVUnicodeString& path, const KIVDocument* inSession) {
  if (inSession && inSession->GetDocEnvironment()->IsAKindOf("HB2")) return true;
  std::error_code unreachable;
  return std::filesystem::exists(KIVToPath(path), unreachable);
}

/// Opens the document; null on failure.
KIVDocument* Open(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  HRESULT result = E_FAIL;
  if (!kivPrdSkipFileMenuPanels) {
    const bool readOnly = kivPrdReadOnlyImportedDoc != -1 && kivPrdReadOnlyImportedDoc != 0;
    const KIVIFileMenuMethods_var menu = KIVSession::GetPtrSession();
    result = menu->Open(path, document, readOnly, nullptr);
  } else if (kivPrdBREPModeFromPDM) {
    result = KIVDocumentServices::Open(kivDocIdForBRepModePDM, document);
  } else {
    result = KIVDocumentServices::Open(path, document);
  }
  KIVPrdPrivateServices::ReleaseError(result);
  return document;
}

void LoadForDesignIfWanted(const KIVIProduct_var& root) {
  if (!root || !KIVPrdDevelFlags::PS_IsDesignModeActivated() || !KIVPrdSettings::IsCacheOn() ||
      !PrdReadSetting(kPrdSettingRepository, "DesignMode", 0)) {
    return;
  }
  PrdTryWorkMode(kPrdEditMode, root);
}

/// Whether the user is editing something outside the document.
bool IsEditingElsewhere(const KIVDocument* document) {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  if (!editor || !editor->GetUIActiveObject().GetSize()) return false;
  const KIVIProduct_var edited = editor->GetUIActiveObject().FindElement(IID_KIVIProduct);
  return !edited || PrdDocumentOf(edited->GetReferenceProduct()) != document;
}

/// Warns the user that a part was designed in the context of another assembly. In the receiving
/// assembly, the part is not updated when that other one changes.
void WarnOfForeignContext(const KIVIProduct_var& root, const KIVDocument* receiving) {
  if (KIVPrdServices::LockForPrdGraph || root->GetContextCount() <= 0) return;
  const KIVNoLoadScope withoutLoading;
  KIVIProduct_var context;
  (void)root->GetContext(1, context.Out());
  const KIVDocument* const document = PrdDocumentOf(context);
  if (!document) return;

  const KIVUnicodeString name = document->StorageName();
  if (IsEditingElsewhere(document)) {
    constexpr unsigned kStyle = KIVDlgNotify::Information | 0x4000;
    KIVNew<KIVFrmNotify>(KIVApplicationFrame::GetMainWindow(), "Notif", kStyle)
        ->DisplayBlocked(
            KIVMsgCatalog::BuildMessage("KIVWarningCatalog", "ContextualPartWarning", &name, 1),
            "Information");
  }
  if (document != receiving) PrdReportError(root, KIVErrorTypeWarning, "ProductERR_905", {name});
}

/// One call of ExtractProducts, with the files that were refused so far.
class Extraction {
 public:
  explicit Extraction(KIVIProduct* father)
      : m_father(father), m_receiving(PrdReferenceDocumentOf(father)) {}

  /// The root product of a file. Empty when the file is skipped. After a refused file, the result
  /// is empty for all others too: the caller handles the refusal and calls again.
  KIVIProduct_var RootOf(const KIVUnicodeString& path) {
    KIVDocument* document = KIVDocumentServices::GetDocumentInSession(path);
    if (!Exists(path, document)) {
      PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_906", {path});
      return nullptr;
    }
    if (document) {
      PrdApplyReadOnlyPolicy(document, path);
    } else if (document = Open(path); !document) {
      return nullptr;
    }

    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    LoadForDesignIfWanted(root);
    if (!FitsInStructure(root) || !CanBeSaved(root)) return nullptr;
    if (FAILED(KIVPrdDocServices::IsDocUsedAsProduct(m_receiving, document))) {
      KIVPrdPrivateServices::ReleaseError(
          KIVPrdDocServices::AddProductLink(m_receiving, document, 1));
    }
    WarnOfForeignContext(root, m_receiving);
    return m_refusal ? nullptr : root;
  }

  HRESULT Result() const {
    return m_refusal ? KIVError::GetReturn(KIVReturnError, m_refusal) : S_OK;
  }

 private:
  bool FitsInStructure(const KIVIProduct_var& root) {
    KIVError::KIVCleanLastError();
    const HRESULT result =
        KIVPrdDocServices::IsInsertPossibleForNewPNConflictPanel(m_father, root, 1);
    if (SUCCEEDED(result)) return true;
    if (const KIVError_var error = KIVError::KIVGetLastError(result)) {
      m_refusal = error;
      m_refusal->SetInformationOnErrorType(KIVErrorTypeWarning);
    }
    return false;
  }

  bool CanBeSaved(const KIVIProduct_var& root) {
    KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
    const HRESULT result = KIVPrdPrivateServices::IsInsertPossible(m_father, root, diagnostic, 1);
    if (result == S_OK) return true;
    const KIVError_var error = KIVError::KIVGetLastError(result == S_FALSE ? E_FAIL : result);
    if (!error && result != S_FALSE) return true;  // a failure without a reason is no objection
    m_refusal = error ? error
                      : KIVError_var(KIVNew<KIVPrdMultiError>("ProductERR_35", kPrdErrorCatalog,
                                                              m_refusal.Get()));
    return false;
  }

  KIVIProduct* const m_father;
  KIVDocument* const m_receiving;
  KIVError_var m_refusal;
};

}  // namespace

class KIVEPrdProductFileSelection final : public KIVPrdCommonFileSelection {
  KIV_CLASS(KIVEPrdProductFileSelection)

 public:
  KIVEPrdProductFileSelection() : KIVPrdCommonFileSelection("KIVPrdProductFileExtractor") {}

  HRESULT ExtractProducts(KIVIContainer*, KIVIProduct* father,
                          KIVListValKIVBaseUnknown_var*& products) override {
    if (CurrentFiles().IsEmpty() || !father) return PrdFailure();
    if (!products) products = new KIVListValKIVBaseUnknown_var(CurrentFiles().Size());
    Extraction extraction(father);
    for (const KIVUnicodeString& path : CurrentFiles()) {
      if (const KIVBaseUnknown_var root = extraction.RootOf(path)) products->Append(root);
    }
    return extraction.Result();
  }
};

KIV_DEFINE_CLASS(KIVEPrdProductFileSelection, KIVPrdCommonFileSelection, KIVDataExtension,
                 "KIVPrdProductFileExtractor")
KIV_TIE(KIVIProductFileSelection, KIVEPrdProductFileSelection)
