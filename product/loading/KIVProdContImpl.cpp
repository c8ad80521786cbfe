/*
 * Prepares a product container for use. Init opens the catalogs, sets up what the session needs,
 * then either migrates the stored data or checks that a tagged container has a usable root
 * product. Only when that succeeds does it restore literals, register the document's providers,
 * clean up the references and upgrade what remains. A failed migration or a missing root ends Init
 * early, so the later steps can count on data in the current model.
 */
#include "product/loading/KIVProdContImpl.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIStoredProjectFlag.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRemoval.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdStartUps.h"
#include "product/model/PrdUpgrade.h"
#include "product/model/PrdVersionTags.h"
#include "product/naming/PrdEditedNames.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVProdContImpl, KIVBaseUnknown, KIVDataExtension, "KIVProdCont")
KIV_TIE(KIVIPrdInit, KIVProdContImpl)

namespace {

void OpenLiteralCatalog(const KIVICatalogManager_var& catalogs) {
  KIVBaseUnknown_var catalog;
  // A catalog that cannot be opened is passed over, and Init goes on without it.
  if (FAILED(catalogs->OpenCatalog("Literals.feat", "KIVICkeParmFactory", catalog.Out()))) return;
  if (const KIVICkeParmFactory_var factory = catalog) factory->Initialize();
}

void RestoreLiterals(const KIVIContainer_var& container) {
  const KIVListValKIVBaseUnknown_var members = container->ListMembersHere("KIVIParmRestore");
  // The second list holds plain pointers, so the first one has to stay in scope until the call
  // returns.
  KIVListPtrKIVBaseUnknown pointers(members.Size());
  for (const KIVBaseUnknown_var& member : members) pointers.Append(member);
  (void)KIVKweServices::RestoreLiteralForInit(&pointers);
}

void BindClipboardFormats() {
  const auto text = [](const char* key, const char* fallback) -> KIVUnicodeString {
    const KIVUnicodeString message = KIVMsgCatalog::BuildMessage("KIVPrdSettings", key);
    // An empty message counts as missing. For "CCPFormatKIVSpecBreakLink" the format is then
    // called "Break Link".
    return message.IsEmpty() ? fallback : message;
  };
  SpecBindNativeFormat("KIVProdCont",
                       text("CCPFormatKIVProdCont", "As specified in Product Structure"));
  SpecBindNativeFormat("KIVSpecBreakLink", text("CCPFormatKIVSpecBreakLink", "Break Link"));
  SpecBindNativeFormat("AsMaterialLink", "Material Link");
  SpecBindNativeFormat("KIVPCOCont", "PCO format");
  SpecBindNativeFormat("PrdLightCopyFormat", "Light Copy");
}

void LoadKnowledgeTypes() {
  const KIVITypeDictionary_var dictionary = KIVGlobalFunctions::GetTypeDictionary();
  if (!dictionary) return;
  // Locate gives a position, and zero means not found, so the library is loaded only while the
  // dictionary lacks the package.
  if (TakeList(dictionary->ListPackages()).Locate("ProductPackage")) return;
  (void)KIVParmDictionary::LoadLibrary("KIVPrdNlsTypeLibrary");
}

/// The services of a session with products. Assemblies and parts both need them.
struct SessionWithProducts {
  // The work is done by constructing the object; it holds no data of its own.
  SessionWithProducts() {
    BindClipboardFormats();
    LoadKnowledgeTypes();
  }
};

}  // namespace

HRESULT KIVProdContImpl::Init() {
  const KIVIContainer_var container(this);
  const KIVICatalogManager_var catalogs(this);
  // Lacking either interface is no error: the caller gets S_OK and nothing has been touched yet.
  if (!container || !catalogs) return S_OK;
  OpenLiteralCatalog(catalogs);
  PrdOpenModelCatalog(catalogs);
  KIVSessionState<SessionWithProducts>();

  KIVDocument* const document = PrdDocumentOf(this);
  // The flag picks one of two paths. Without it, the container goes through migration. With it,
  // nothing is migrated, and a tagged container whose root product gives no attribute access is
  // left to HandleMissingRoot, whose result becomes that of Init.
  if (!KIVPrdDevelFlags::NoMorePartR1()) {
    if (const HRESULT result = MigrateProductData(container); FAILED(result)) return result;
  } else if (IsTagged() && !KIVISpecAttrAccess_var(PrdGiveDocRootProduct(document))) {
    return HandleMissingRoot(document);
  }

  RestoreLiterals(container);
  RegisterProviders(document);
  PrdRemoveLeftBehind(PrdListContainerReferences(container));
  // Listed anew after the removal, so that the upgrade and the watch work on the references that
  // are left.
  const auto references = PrdListContainerReferences(container);
  for (const KIVIProduct_var& reference : references) (void)KIVPrdUpgradeBag(reference);
  // These lists count from 1, so this is the first reference, and the check for an empty list must
  // come before it.
  if (!references.IsEmpty()) PrdWatchEditedNames(references[1]);
  return S_OK;
}

bool KIVProdContImpl::IsTagged() {
  const KIVIStoredProjectFlag_var stored(this);
  KIVListValKIVUnicodeString tags;
  if (!stored || FAILED(stored->GetStoredFlags(tags))) return false;
  // One of the three tags is enough. A container whose flags cannot be read counts as untagged, so
  // Init carries on with it as usual.
  return tags.Locate(kPrdTag2) || tags.Locate(kPrdTag3) || tags.Locate(kPrdCurrentTag);
}

void KIVProdContImpl::RegisterProviders(KIVDocument* document) {
  const KIVIProviders_var providers(document);
  if (!providers) return;
  // The registry keeps one of each class, however many containers the document has.
  (void)providers->AddProvider(IID_KIVIUpdateProvider, PrdNewUpdateProvider());
  (void)providers->AddProvider(IID_KIVIParmProvider, PrdNewStepAttrProvider());
}
