/*
 * Sorts offered files by extension and turns the accepted ones into products, as the base of the
 * extractors. The constructor loads the accepted extensions from a catalog, KeepRecognizedFiles
 * moves matching files from the caller's lists into the object's own, and ExtractProducts makes a
 * reference product from each. Derived classes narrow the choice through Recognizes or replace the
 * extraction. Stored files remain until UnkeepAll, so a second extraction without it takes them
 * again.
 */
#include "product/documents/KIVPrdCommonFileSelection.h"

#include <utility>

#include "platform/command/KIVRecord.h"
#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVObject.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdSelectionServices.h"
#include "product/model/PrdLists.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

KIV_DEFINE_CLASS(KIVPrdCommonFileSelection, KIVBaseUnknown, KIVDataExtension)

namespace {

/// The name that data management uses for the file. Files that it does not know keep the name
/// `own`.
KIVUnicodeString ManagedNameOf(const KIVUnicodeString& path, const KIVUnicodeString& own) {
  const auto manager = KIVInstantiate<KIVIYBTUniqueFileNameManager>("QVEYBTUniqueFileNameManager");
  // Without an active manager the file name itself serves as part number.
  if (!manager || !manager->IsActive()) return own;
  KIVIDocId_var id;
  (void)KIVDocEnvManager::GetEnvironment("File")->GetDocId(path, "", id);
  KIVUnicodeString name;
  // The managed name counts only if the file has an id, a name was given for it and the manager
  // confirms that it manages the file.
  return id && SUCCEEDED(manager->GetUniqueName(id, name)) && manager->IsManaged(id) ? name : own;
}

/// A new reference with this part number. When the number is taken, the user gets a conflict to
/// solve. A script cannot answer, and the reference gets a free number. Empty when the name server
/// refuses both.
KIVIProduct_var NewReference(KIVIAsmPiecesFactory* factory, KIVINameServer* partNumbers,
                             const KIVUnicodeString& name) {
  bool derivesName = false;
  if (FAILED(partNumbers->IsFree(name))) {
    // Clears what IsFree left behind, so that an error seen after GetItem comes from GetItem.
    KIVError::KIVCleanLastError();
    KIVIAlias_var holder;
    const HRESULT found = partNumbers->GetItem(name, holder.Out());
    // A failure with an error means that the server refuses. A failure without one goes on to the
    // factory, with derivesName still false.
    if (FAILED(found) && KIVError::KIVGetLastError(found)) return nullptr;
    derivesName = SUCCEEDED(found) && KIVScriptIsReplaying();
  }
  return factory->CreateReferenceProduct(name, derivesName, nullptr);
}

}  // namespace

KIVPrdCommonFileSelection::KIVPrdCommonFileSelection(const char* catalog) {
  KIVListValKIVUnicodeString* extensions = nullptr;
  (void)KIVPrdSelectionServices::InitTypesList(catalog, extensions);
  m_recognizedExtensions = TakeList(extensions);
}

HRESULT KIVPrdCommonFileSelection::ExtractProducts(KIVIContainer* container, KIVIProduct*,
                                                   KIVListValKIVBaseUnknown_var*& products) {
  // Having no files is a success, even without a container, and leaves `products` as it was.
  if (m_currentFiles.IsEmpty()) return S_OK;
  if (!container) return E_FAIL;
  // Made before the loop, so the caller may get an empty list with S_OK when every file is
  // skipped.
  if (!products) products = new KIVListValKIVBaseUnknown_var(m_currentFiles.Size());
  const KIVIAsmPiecesFactory_var factory(container);
  if (!factory) return E_NOINTERFACE;
  const KIVINameServer_var partNumbers = PrdNameServerOf(container);

  for (const KIVUnicodeString& path : m_currentFiles) {
    KIVUnicodeString directory, name, extension;
    // A file that cannot be handled is skipped without an error; the result stays S_OK. Without a
    // name server this holds for all files.
    if (!partNumbers || !KIVPrdComputePath(path, directory, name, extension)) continue;
    const KIVIProduct_var product = NewReference(factory, partNumbers, ManagedNameOf(path, name));
    if (!product) continue;
    // The type is passed in the spelling of the declared extensions, whatever the case in the file
    // name.
    product->AddShapeRepresentation(DeclaredSpelling(extension), path, "");
    products->Append(KIVBaseUnknown_var(product));
  }
  return S_OK;
}

HRESULT KIVPrdCommonFileSelection::GetSelectionCount(int& count) {
  count = m_currentFiles.Size();
  return S_OK;
}

HRESULT KIVPrdCommonFileSelection::GetRecognizedPathExtensions(
    KIVListValKIVUnicodeString*& extensions) {
  PrdListAt(extensions).Append(m_recognizedExtensions);
  return S_OK;
}

HRESULT KIVPrdCommonFileSelection::GetCurrentFiles(KIVListValKIVUnicodeString*& paths) {
  // `paths` stays untouched here. KIVPrdAllProductsExtractor::FilesOf ignores the code and goes by
  // the list alone.
  if (m_currentFiles.IsEmpty()) return E_UNEXPECTED;
  PrdListAt(paths).Append(m_currentFiles);
  return S_OK;
}

HRESULT KIVPrdCommonFileSelection::KeepRecognizedFiles(KIVListValKIVUnicodeString*& paths,
                                                       KIVListValKIVUnicodeString*& extensions) {
  // The lists run in parallel, the type at i belonging to the path at i, so lists of different
  // length are refused before anything is moved.
  if (!paths || !extensions || paths->Size() != extensions->Size()) return E_FAIL;
  if (paths->IsEmpty()) return S_OK;
  // Empties the caller's lists but keeps the list objects, to which the refused files return in
  // their old order. If only "model" is accepted, a.model, b.wrl and c.model leave b.wrl behind.
  const KIVListValKIVUnicodeString offered = std::exchange(*paths, {});
  const KIVListValKIVUnicodeString types = std::exchange(*extensions, {});
  for (int i = 1; i <= offered.Size(); ++i) {
    if (Recognizes(offered[i], types[i])) {
      m_currentFiles.Append(offered[i]);
    } else {
      paths->Append(offered[i]);
      extensions->Append(types[i]);
    }
  }
  // Null pointers tell the caller that every file was taken, and KIVPrdAllProductsExtractor::Offer
  // stops on them. The lists must therefore come from new, and the caller must not use old copies
  // of the pointers.
  if (paths->IsEmpty()) {
    delete std::exchange(paths, nullptr);
    delete std::exchange(extensions, nullptr);
  }
  return S_OK;
}

HRESULT KIVPrdCommonFileSelection::UnkeepAll() {
  m_currentFiles.RemoveAll();
  return S_OK;
}

// Goes by the extension alone. The path is there for overrides that look into the file, as
// KIVEPrdShapeFileSelection does.
bool KIVPrdCommonFileSelection::Recognizes(const KIVUnicodeString&,
                                           const KIVUnicodeString& extension) const {
  return m_recognizedExtensions.Locate(extension) != 0;
}

KIVUnicodeString KIVPrdCommonFileSelection::DeclaredSpelling(const KIVUnicodeString& extension) {
  constexpr int kEqualButForCase = 1;
  KIVListValKIVUnicodeString* declared = nullptr;
  (void)KIVPrdSelectionServices::GetPathExtensions(declared);
  for (const KIVUnicodeString& spelling : TakeList(declared)) {
    // If "model" is declared, "MODEL" comes back as "model". An extension that matches nothing
    // comes back unchanged.
    if (spelling.Compare(extension) == kEqualButForCase) return spelling;
  }
  return extension;
}
