/*
 * Duplicates a product document by writing the open original into a private temporary folder and
 * opening a new document from that file. The names arise in two steps: BuildTemporaryDocumentName
 * derives them from the original, then ComputeCopyPartNumber puts the first free "Copy (n) of "
 * before them, using the caller's PrdFileNamesInUse to see what is taken. Scope objects give the
 * original its persistency mode and environment back and delete the folder, after a failure as
 * well as after success.
 */
#include "product/clipboard/PrdCCPDuplication.h"

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVPassingFolder.h"
#include "platform/document/KIVSession.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVScopeEnd.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/PrdNewDocuments.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

struct Counters {
  int automaticNames = 0;
};

KIVUnicodeString Decimal(int number) { return std::to_string(number); }

/// A folder that only this user can read. It is deleted with all its files at the end of the scope.
class PrivateFolder {
 public:
  PrivateFolder() {
    std::error_code error;
    std::string name = (std::filesystem::temp_directory_path(error) / "kiv-copy-XXXXXX").string();
    // mkdtemp replaces the X's in place and creates the folder with access for its owner only. If
    // it fails, m_path stays empty, which is how Exists reports it.
    if (!error && mkdtemp(name.data())) m_path = name;
  }
  ~PrivateFolder() {
    std::error_code ignored;
    if (Exists()) std::filesystem::remove_all(m_path, ignored);
  }
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  bool Exists() const { return !m_path.empty(); }
  KIVUnicodeString Path() const { return KIVFromPath(m_path); }

 private:
  std::filesystem::path m_path;
};

/// Until the returned scope ends, a document under data management is written as a plain file.
KIVScopeEnd WriteAsPlainFile(const KIVIPDMPersistency_var& document) {
  int before = 0;
  // Without a known old mode nothing could be restored, so the mode is left alone.
  if (!document || FAILED(document->GetPersistencyMode(before))) return KIVScopeEnd([] {});
  (void)document->SetPersistencyMode(1);  // as far as data management allows it
  return KIVScopeEnd([=] { (void)document->SetPersistencyMode(before); });
}

/// Until the returned scope ends, the document counts as a plain file.
KIVScopeEnd TreatAsPlainFile(KIVDocument* document) {
  const KIVIDocEnvironment_var before(document->GetDocEnvironment());
  document->SetDocEnvironment(KIVDocEnvManager::GetEnvironment("File"));
  // The old environment is captured as a handle, but the document as a plain pointer, so the
  // document must stay open until the scope ends.
  return KIVScopeEnd([=] { document->SetDocEnvironment(before); });
}

/// What the names are made of that the documents of one duplication get.
struct KIVPrdTemporaryDocumentName {
  KIVUnicodeString partNumber;
  /// The part number, or a substitute when no file can have that name.
  KIVUnicodeString stem;
  /// The file type, with its ".".
  KIVUnicodeString suffix;
  /// The part of the duplicate's name after "Copy (n) of ".
  KIVUnicodeString fileName;
};

KIVUnicodeString FileNameOf(const KIVUnicodeString& path) {
  KIVUnicodeString folder, file;
  KIVSplitPath(path, folder, file);
  return file;
}

KIVPrdTemporaryDocumentName BuildTemporaryDocumentName(const KIVDocument* document,
                                                       const KIVIProduct_var& reference) {
  KIVPrdTemporaryDocumentName name;
  name.stem = name.partNumber = reference->GetPartNumber();
  name.suffix = KIVUnicodeString(".") + document->IsA();
  // Part number "Wheel" in a document of type "KIVProduct" gives the stem "Wheel" and the file
  // name "Wheel.KIVProduct". If CheckFileName rejects the part number, the stem becomes
  // "AutomaticName_0", then "AutomaticName_1", and the duplicate is named after the original's
  // file, if it has one.
  if (CheckFileName(name.partNumber) != 0) {
    name.stem = "AutomaticName_" + Decimal(KIVSessionState<Counters>().automaticNames++);
    name.fileName = FileNameOf(document->StorageName());
  }
  if (name.fileName.IsEmpty()) name.fileName = name.stem + name.suffix;
  return name;
}

KIVUnicodeString InUpperCase(KIVUnicodeString text) {
  text.ToUpper();
  return text;
}

void ComputeCopyPartNumber(const KIVPrdTemporaryDocumentName& name,
                           const KIVIContainer_var& container, PrdFileNamesInUse& fileNames,
                           KIVUnicodeString& fileName, KIVUnicodeString& partNumber) {
  KIVDocument* const user = PrdDocumentOf(container);
  const KIVIProduct_var root = PrdGiveDocRootProduct(user);
  const std::unordered_set<KIVUnicodeString>& inUse = fileNames.Collect();
  // This refers into the map, so every number tried is remembered for the next copy. If 2 was the
  // latest for "Wheel.KIVProduct", the search starts with "Copy (3) of Wheel.KIVProduct". When
  // either the file name or the part number is taken, both move on to 4 together.
  int& number = fileNames.LatestNumberOf(name.fileName);
  for (;;) {
    const KIVUnicodeString prefix = "Copy (" + Decimal(++number) + ") of ";
    fileName = prefix + name.fileName;
    partNumber = prefix + name.partNumber;
    if (inUse.contains(InUpperCase(fileName)) || PrdHasFileBeside(user, fileName)) continue;
    // In files of older versions, a part number can contain characters that are forbidden now. The
    // substitute `name.stem` then takes its place.
    if (FAILED(KIVPrdServices::CheckForbiddenSymbols(partNumber))) partNumber = prefix + name.stem;
    if (PrdTestUniquePartNumber(nullptr, partNumber, root)) return;
  }
}

HRESULT WriteAsFile(KIVDocument* document, const KIVUnicodeString& path) {
  // SaveCopy finishes before either scope ends. The environment is then restored first and the
  // persistency mode second, in reverse order of declaration.
  const KIVScopeEnd persistency = WriteAsPlainFile(KIVIPDMPersistency_var(document));
  const KIVScopeEnd environment = TreatAsPlainFile(document);
  return KIVDocumentServices::SaveCopy(document, path);
}

}  // namespace

const std::unordered_set<KIVUnicodeString>& PrdFileNamesInUse::Collect() {
  const KIVListPtrKIVDocument documents = KIVSession::GetPtrSession()->GetDocuments();
  KIVListValKIVBaseUnknown_var named;
  // m_asked doubles as the position last read, counted from 1: after three documents, the next
  // call starts with the fourth.
  while (m_asked < documents.Size()) {
    KIVDocument* const document = documents[++m_asked];
    m_names.insert(InUpperCase(FileNameOf(document->StorageName())));
    (void)KIVIPointedSymbols_var(document)->ListPointedDocuments(0, named);
  }
  for (const KIVIDocId_var id : named) m_names.insert(InUpperCase(FileNameOf(id->GetIdentifier())));
  return m_names;
}

HRESULT DuplicateProductDocumentThroughFile(const KIVIProduct_var& reference,
                                            KIVIProduct_var& newRoot,
                                            const KIVIContainer_var& container,
                                            PrdFileNamesInUse& fileNames) {
  KIVDocument* const original = PrdDocumentOf(reference);
  const PrivateFolder folder;
  if (!original || !folder.Exists()) return PrdFailure();

  const KIVPrdTemporaryDocumentName name = BuildTemporaryDocumentName(original, reference);
  const KIVUnicodeString path = KIVMakePath(folder.Path(), name.stem + name.suffix);
  // Declared after `folder`, so that it ends first, while the folder still exists.
  const KIVPassingFolder noFlush(KIVToPath(folder.Path()));
  if (const HRESULT written = WriteAsFile(original, path); FAILED(written)) return written;

  KIVUnicodeString fileName, partNumber;
  // Runs before NewFrom, while the duplicate is not yet among the session's documents that Collect
  // reads.
  ComputeCopyPartNumber(name, container, fileNames, fileName, partNumber);
  KIVDocument* duplicate = nullptr;
  if (const HRESULT read = KIVDocumentServices::NewFrom(path, duplicate); FAILED(read)) return read;
  newRoot = PrdGiveDocRootProduct(duplicate);
  // A document without a root product cannot serve as a duplicate, and is removed so that it does
  // not stay behind in the session.
  if (!newRoot) {
    (void)KIVDocumentServices::Remove(duplicate);
    return PrdFailure();
  }
  PrdRecordNewDocument(duplicate);
  // The root read from the file still bears the part number of the original until this call.
  newRoot->SetPartNumber(partNumber);
  duplicate->ProposeStorageName(fileName);
  duplicate->SetDirty(1);
  return S_OK;
}
