/*
 * Finds products by name, decides which part number a reference may take, and keeps the file name
 * of an unsaved document in step with it. Questions about who holds a name go to the name server
 * of a father, a container or a root. SetPartNumberOnOpen joins the steps: it checks the text,
 * renames the document in the session, writes the number and takes the renaming back when the
 * number is refused. Renamings go through a record, so that undo can reverse them. Several
 * functions first ask PrdPartNumberCheck whether uniqueness matters at all.
 */
#include "product/naming/PrdPartNumbers.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>

#include "platform/command/KIVRecord.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVEPrdBasePropertiesCalls.h"
#include "product/interfaces/KIVICustomName.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVBasicNameServer.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/KIVPrdConflictNameCheckServerice.h"
#include "product/naming/KIVPrdQOZFNXUserExit.h"
#include "product/naming/PrdNameServers.h"

namespace {

// The switch is read once, when the object is built, so a later change of the environment does not
// alter isEnforced.
struct Uniqueness {
  Uniqueness() {
    constexpr const char* kSwitch = "KIVIAQ9.CheckPartNumberUnicity";
    KIVUnicodeString value = KIVGetEnv(kSwitch);
    // The environment goes first; the resource catalog is asked only when the variable is not set.
    if (!KIVIsEnvSet(kSwitch)) KIVRscCatalog::GetResource("QVEXM4", kSwitch, value);
    value.ToLower();
    // Only "false", in capitals or not, turns the rule off. Any other text, even an empty one,
    // leaves it on.
    isEnforced = value != "false";
  }
  bool isEnforced;
};

// A missing server counts as 0 names, which fits a father without components, so that nothing is
// filled again for it.
int NameCount(const KIVBasicNameServer_var& server) { return server ? server->Size() : 0; }

/// The component of this name. Fills the father's name server again only when the server does not
/// fit the list of components.
KIVIProduct_var OwnComponentNamed(const KIVIProduct_var& father, const KIVUnicodeString& name) {
  const KIVINameServer_var server = PrdNameServerOf(father);
  const KIVIAlias_var holder = PrdHolderOf(server, name);
  const int components = KIVISpecAttrAccess_var(father)->GetListSize(kPrdKeys.ASMPRODUCT_Component);
  // A holder found is believed only if it still has this alias, because it may have been renamed
  // since the server was filled. A name not found is believed only if the server has as many names
  // as the father has components: with 4 names for 5 components, the missing one may be the one
  // wanted, so the server is dropped and asked for anew.
  if (holder ? holder->GetAlias() == name : NameCount(server) == components) return holder;
  (void)KIVICollectionAlias_var(father)->RemoveNameServer();
  return PrdHolderOf(PrdNameServerOf(father), name);
}

/// Renames an unsaved document in the session and on its editor; no file is touched.
class DocumentRenaming final : public KIVPrdSmallRecord {
 public:
  // Takes the present storage name as the one to return to, so the record has to be built before
  // the document is renamed.
  DocumentRenaming(KIVDocument* document, const KIVUnicodeString& name)
      : m_document(document), m_before(document->StorageName()), m_after(name) {}

  void Redo() override { Rename(m_before, m_after); }
  void Refuse() override { Rename(m_after, m_before); }

 private:
  /// Renames the document. Does nothing when it was saved or renamed meanwhile, or when another
  /// document has the name.
  void Rename(const KIVUnicodeString& from, const KIVUnicodeString& to) const {
    // The test of the present name also covers a Redo that did nothing: the document then does not
    // have the name that Refuse starts from, and Refuse leaves it alone.
    if (m_document->IsNull() || m_document->IsSaved() || m_document->StorageName() != from) return;
    // An empty name is what a document without a name goes back to. It belongs to nobody, so no
    // other document is looked up for it.
    if (!to.IsEmpty() && KIVDocumentServices::GetDocumentInSession(to)) return;
    m_document->ProposeStorageName(to);
    if (KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(m_document)) {
      editor->SetDocumentName(to);
    }
  }

  const KIVDocument_var m_document;
  const KIVUnicodeString m_before, m_after;
};

/// Empty when a document that has no file yet got a bare name, or none.
KIVUnicodeString FolderOf(const KIVDocument* document) {
  KIVUnicodeString folder, file;
  KIVSplitPath(document->StorageName(), folder, file);
  return folder;
}

/// The file name for a part number, as "Pipe 3_4_" for `Pipe 3/4"`; empty when no file can have it.
KIVUnicodeString FileNameAfter(KIVUnicodeString partNumber, KIVDocument* document) {
  // Different part numbers can end in one file name: "3/4" and "3*4" both give "3_4". Uniqueness
  // of part numbers therefore does not make the file names unique, and callers have to look for a
  // clash themselves.
  for (const char* const each : {"/", "\\", "\"", "*", "?", "<", ">", "|"}) {
    partNumber.ReplaceAll(each, "_");
  }
  if (CheckFileName(partNumber) != 0) return "";
  return KIVPrdRealPrivateServices::ComputePossiblePath(document, partNumber);
}

void RenameDocumentOf(const KIVIProduct_var& root, const KIVUnicodeString& name) {
  const auto renaming = KIVNew<DocumentRenaming>(PrdDocumentOf(root), name);
  // The first renaming is done through the record itself, so that doing, undoing and redoing
  // follow the same rules.
  renaming->Redo();
  PrdRecordForUndo(root, renaming);
}

HRESULT StorageNameTaken(KIVDocument* document, KIVDocument* other, const KIVUnicodeString& wanted,
                         const KIVUnicodeString& partNumber) {
  constexpr int kDifferent = 0, kIdentical = 2;
  // Finding the document itself counts as no clash with another one, so it ends in the plain
  // failure, without a message. For another document, 2 means the same name, and any other result
  // but 0 selects the second message.
  const int likeness = other == document ? kDifferent : other->StorageName().Compare(wanted);
  if (likeness == kDifferent) return PrdFailure();
  return KIVError::KIVSetLastError(PrdNewError<KIVInputError>(
      likeness == kIdentical ? "ProductERR_915" : "ProductERR_293515",
      {other->StorageName(), partNumber, wanted}, {document->StorageName()}));
}

void WriteDirectly(const KIVIProduct_var& reference, const KIVUnicodeString& partNumber) {
  const KIVIAlias_var alias(reference);
  // Read before the attribute is written, because ModifyAlias needs the old name as well as the
  // new one.
  const KIVUnicodeString before = alias->GetAlias();
  (void)KIVISpecAttrAccess_var(reference)->SetString(kPrdKeys.ASMPRODUCT_PartNumber, partNumber);
  if (const KIVICollectionAlias_var partNumbers =
          KIVISpecObject_var(reference)->GetFeatContainer()) {
    (void)partNumbers->ModifyAlias(alias, before, partNumber, 0);  // a conflict is recorded
  }
}

/// Writes the part number through its parameter. False when a listener of the parameter has
/// restored the old number.
bool WriteThrough(const KIVICkeParm_var& parameter, const KIVIProduct_var& reference,
                  const KIVUnicodeString& partNumber) {
  // Success of Valuate is not enough. The number is read back, since a listener may have put the
  // old one in its place during the call. Only a number that stayed is announced to the instance
  // and logged below.
  if (FAILED(parameter->Valuate(partNumber)) || reference->GetPartNumber() != partNumber) {
    return false;
  }
  const KIVIInstance_var instance(reference);
  if (const KIVIInstanceAttributes_var attributes = instance) {
    (void)instance->AdviseAttributeChanged("PartNumber", attributes->GetValue("PartNumber"));
  }
  if (const KIVIPDMLog_var log = PrdDocumentOf(reference)) {
    (void)log->LogModification(reference, PdmName, "");
  }
  return true;
}

}  // namespace

// Refuses ".." only as the whole name, so "a..b" passes, while one "!" or ":" anywhere is enough
// to fail. An empty name passes too; callers that need a text test for that themselves.
HRESULT KIVPrdServices::CheckForbiddenSymbols(const KIVUnicodeString& name) {
  const std::u16string_view text(name.ConvertToWChar(), name.GetLengthInChar());
  const bool isAllowed = text != u".." && text.find_first_of(u"!:") == text.npos;
  return isAllowed ? S_OK : PrdRefuse("ProductERR_823", {name});
}

// Both refusals return E_FAIL, and `initialSpace` tells them apart: 1 for a leading space, 0 for a
// forbidden symbol. The symbols are tested first, so " a:b" leaves it at 0.
HRESULT KIVPrdServices::CheckForbiddenSymbolsAndInitialSpaces(const KIVUnicodeString& name,
                                                              unsigned char& initialSpace) {
  initialSpace = 0;
  if (FAILED(CheckForbiddenSymbols(name))) return E_FAIL;
  initialSpace = name.SubString(0, 1) == " ";
  return initialSpace ? E_FAIL : S_OK;
}

// "A:B!" becomes "A_B_", and a name that passes the check comes back unchanged.
KIVUnicodeString PrdWithoutForbiddenSymbols(KIVUnicodeString name) {
  if (FAILED(KIVPrdServices::CheckForbiddenSymbols(name))) {
    name.ReplaceAll("!", "_");
    name.ReplaceAll(":", "_");
    // The replacements above do not touch dots, so this name needs a case of its own.
    if (name == "..") name = "__";
  }
  return name;
}

KIVUnicodeString KIVPrdCreatePieceName(KIVAsmPieceType type, unsigned char) {
  // Every type other than KIVAsmPartPiece gets the name of a product.
  if (type == KIVAsmPartPiece) {
    return KIVMsgCatalog::BuildMessage("ProductModelNLS", "PartDefinition", nullptr, 0, "Part");
  }
  return KIVMsgCatalog::BuildMessage("ProductModelNLS", "ProductDefinition", nullptr, 0, "Product");
}

int KIVPrdFileSplit(const KIVUnicodeString& path, int check, KIVUnicodeString& directory,
                    KIVUnicodeString& name, KIVUnicodeString& extension) {
  // With an error code the test does not throw: a path that cannot be read counts as no file.
  std::error_code noFile;
  if (check && !std::filesystem::is_regular_file(KIVToPath(path), noFile)) return 0;

  KIVSplitPath(path, directory, name);
  KIVUnicodeString stem, type;
  ExploseFileNameToNameAndType(name, stem, type);
  // For a file without a type, `name` keeps the whole file name and `extension` keeps what the
  // caller passed in, so callers should set it beforehand.
  if (!type.IsEmpty()) {
    name = stem;
    extension = type;
  }
  return 1;
}

int KIVPrdComputePath(const KIVUnicodeString& path, KIVUnicodeString& directory,
                      KIVUnicodeString& name, KIVUnicodeString& extension) {
  const KIVICustomName_var custom = KIVNew<KIVPrdQOZFNXUserExit>();
  // The custom split is not given `directory`. When it succeeds, that argument stays as the caller
  // passed it.
  if (custom && SUCCEEDED(custom->SplitPath(path, name, extension))) return 1;
  return KIVPrdFileSplit(path, 0, directory, name, extension);
}

void AddEditorProperties(const KIVString& editorName) {
  KIVEPrdBasePropertiesCalls::AddEditorToList(editorName);
}

// Returns 0 whenever the new conflict check is active, whatever the switch in Uniqueness says.
unsigned char PrdPartNumberCheck() {
  return !KIVPrdConflictNameCheckServerice::IsNewConflictPartNumberCheckActivated() &&
         KIVSessionState<Uniqueness>().isEnforced;
}

// Without a root, the opinion of the product alone decides. A root that has no name server gives
// 0, because nothing can then show that the number is free.
unsigned char PrdTestUniquePartNumber(const KIVIProduct_var& product,
                                      const KIVUnicodeString& candidate,
                                      const KIVIProduct_var& root) {
  if (product && FAILED(KIVIPrdProperties_var(product)->CheckPartNumber(candidate))) return 0;
  if (!root) return 1;
  const KIVINameServer_var server = PrdPartNumberServerOf(root);
  return server && SUCCEEDED(server->IsFree(candidate));
}

void PrdNameNewDocument(KIVDocument* document, const KIVUnicodeString& partNumber) {
  // Does not look whether another document in the session has this name, unlike
  // PutStorageNameFromPartNumber.
  const KIVUnicodeString file = FileNameAfter(partNumber, document);
  document->ProposeStorageName(file.IsEmpty() ? KIVPrdRealPrivateServices::ComputePossiblePath(
                                                    document, document->displayName())
                                              : file);
}

bool PrdHasFileBeside(KIVDocument* user, const KIVUnicodeString& fileName) {
  if (!user) return false;
  KIVListPtrKIVDocument users{user};
  // The user's document has no file yet. It will get one beside the documents that use it.
  if (!user->IsSaved()) KIVPrdPrivateServices::GetAllPointingDocsList(users, user);
  return std::any_of(users.begin(), users.end(), [&](const KIVDocument* document) {
    const KIVUnicodeString folder = FolderOf(document);
    std::error_code isNone;
    // A document without a folder is passed over, since a bare file name would be looked up in the
    // current directory. The error code keeps an unreadable folder from throwing; it counts as
    // having no such file.
    return !folder.IsEmpty() &&
           std::filesystem::exists(KIVToPath(KIVMakePath(folder, fileName)), isNone);
  });
}

HRESULT PrdTestUniquePartNumberInContainer(KIVIContainer* container,
                                           const KIVUnicodeString& candidate) {
  // Asked first, so that a container without a name server fails only while numbers have to be
  // unique.
  if (!PrdPartNumberCheck()) return S_OK;
  const KIVINameServer_var server = PrdNameServerOf(container);
  return server ? server->IsFree(candidate) : E_FAIL;
}

HRESULT PrdDetectPartNumberConflicts(const KIVUnicodeString& name,
                                     const KIVUnicodeString& modelPath, KIVIContainer* container) {
  const KIVIAlias_var holder = PrdHolderOf(PrdNameServerOf(container), name);
  if (!holder) return S_OK;
  const KIVIProduct_var product(holder);
  // Reconnection is ruled out only when the holder is a product whose reference is a root product.
  const bool canReconnect = !product || !KIVPrdIsItARootProduct(product->GetReferenceProduct());
  return KIVError::KIVSetLastError(KIVNew<KIVNameConflictError>(
      "ProductERR_34", kPrdErrorCatalog, modelPath, holder.Get(), name, canReconnect));
}

void PrdReportPartNumberConflict(const KIVUnicodeString& partNumber, const KIVUnicodeString& file,
                                 const KIVUnicodeString& otherFile) {
  if (!PrdPartNumberCheck() || KIVScriptIsReplaying()) return;
  // With this variable the conflict goes to standard output as text, and no error is reported.
  if (KIVIsEnvSet("PS_DISABLE_PN_WARNING")) {
    std::printf("%s part number already exist. It must be unique in an assembly",
                partNumber.ConvertToChar());
    return;
  }
  // sorted, so that the same conflict always gives the same message
  std::set<std::string> files{file.ConvertToChar(), otherFile.ConvertToChar()};
  // The set has already merged two equal paths. Without an unknown, empty path, "b" and "a" give "
  // (a, b)", one path gives " (a)", and none gives no brackets at all.
  files.erase("");
  std::string places;
  for (const std::string& each : files) places += (places.empty() ? " (" : ", ") + each;
  const auto error = KIVNew<KIVNameConflictError>("ProductERR_34", kPrdErrorCatalog, partNumber);
  if (!places.empty()) places += ")";
  const KIVUnicodeString parameters[] = {partNumber, places};
  error->SetNLSDiagnosticParams(2, parameters);
  (void)KIVPrdPrivateServices::ReportError(nullptr, error);
}

// Names are looked up in the reference, which lists the components. A father that is its own
// reference, or has none, is searched directly. For an instance, the component found is translated
// into its copy under that father, so that the caller gets the one in the right place. The caller
// has to release the result.
KIVIProduct* KIVPrdServices::PrdGetProductByName(KIVIProduct* father,
                                                 const KIVUnicodeString& instanceName) {
  if (!father || instanceName.IsEmpty()) return nullptr;
  const KIVIProduct_var reference = father->GetReferenceProduct();
  if (!reference || reference == father) return OwnComponentNamed(father, instanceName).Detach();

  const KIVISpecObject_var component = OwnComponentNamed(reference, instanceName);
  if (!component) return nullptr;
  return KIVIProduct_var(KIVSpecCopies::GetCopy(KIVISpecObject_var(father), component)).Detach();
}

KIVIProduct* KIVPrdServices::PrdGetProductByName(KIVDocument* document,
                                                 const KIVUnicodeString& partNumber) {
  const KIVINameServer_var server = PrdPartNumberServerOf(PrdGiveDocRootProduct(document));
  return KIVIProduct_var(PrdHolderOf(server, partNumber)).Detach();
}

KIVIProduct* PrdGetRefProductByNameInContainer(KIVIContainer* container,
                                               const KIVUnicodeString& partNumber) {
  const KIVISpecObject_var holder = PrdHolderOf(PrdNameServerOf(container), partNumber);
  // The name server may answer with a holder from another container, which does not count here.
  if (!holder || holder->GetFeatContainer() != container) return nullptr;
  return KIVIProduct_var(holder).Detach();
}

// Without a name server nothing is set, not even the wanted number.
void PrdTakePartNumber(const KIVIProduct_var& reference, const KIVUnicodeString& wanted) {
  const KIVHybridNameServer_var server = PrdPartNumberServerOf(reference);
  if (!server) return;
  KIVUnicodeString number = wanted;
  for (int copy = 1; PrdPartNumberCheck() && server->FindRival(number, KIVIAlias_var(reference));
       ++copy) {
    // Built from `wanted` each time, so that prefixes do not pile up: if "M8" and "Copy (1) of M8"
    // are taken, the result is "Copy (2) of M8".
    number = KIVUnicodeString(("Copy (" + std::to_string(copy) + ") of ").c_str()) + wanted;
  }
  reference->SetPartNumber(number);
}

void PrdTakePartNumberAgain(const KIVIProduct_var& reference, const KIVUnicodeString& former) {
  // A number that passes this check is set at once, without FindRival, so a rival further up does
  // not turn it into a copy.
  const bool isFree = SUCCEEDED(KIVIPrdProperties_var(reference)->CheckPartNumber(former));
  isFree ? reference->SetPartNumber(former) : PrdTakePartNumber(reference, former);
}

HRESULT KIVPrdServices::ComputePartNumberForCCP(const KIVIProduct_var& product) {
  // also enters the product in the name server of its new document
  PrdTakePartNumber(product, product->GetPartNumber());
  return S_OK;
}

HRESULT KIVPrdServices::PutStorageNameFromPartNumber(const KIVIProduct_var& product,
                                                     const KIVUnicodeString& partNumber) {
  KIVDocument* const document = PrdDocumentOf(product);
  const KIVUnicodeString name = FileNameAfter(partNumber, document);
  // Whoever has chosen the name looks for the file there.
  if (!document || document->IsSaved() || !document->IsStorageNameProposed() || name.IsEmpty()) {
    return PrdFailure();
  }

  // This also finds the document itself when it already has the name; StorageNameTaken then
  // returns the plain failure.
  if (KIVDocument* const other = KIVDocumentServices::GetDocumentInSession(name)) {
    return StorageNameTaken(document, other, name, partNumber);
  }
  RenameDocumentOf(product, name);
  return S_OK;
}

// Everything that can be refused beforehand is tested before the first change. The document is
// renamed before the number is written, so a refused number means that the renaming has to be
// taken back. A clash of file names does not stop the number: it is written, and the clash is
// returned at the end.
HRESULT KIVPrdServicesOptimized::SetPartNumberOnOpen(const KIVIProduct_var& product,
                                                     const KIVUnicodeString& partNumber,
                                                     unsigned char direct, unsigned char) {
  if (!product || partNumber.IsEmpty()) return E_INVALIDARG;
  if (FAILED(KIVPrdServices::CheckForbiddenSymbols(partNumber))) return E_INVALIDARG;
  if (const HRESULT result = product->IsReference(); FAILED(result)) return result;
  const KIVICkeParm_var parameter =
      direct ? nullptr : KIVCke::GetParm(product, kPrdKeys.ASMPRODUCT_PartNumber, 1);
  if (!direct && !parameter) return E_FAIL;

  KIVDocument* const document = PrdDocumentOf(product);
  // Kept for the way back, as the next step may replace it.
  const KIVUnicodeString formerName = document ? document->StorageName() : "";
  // S_FALSE stands for a product that is no root, where no renaming was tried. It is neither a
  // failure nor the S_OK that is tested before the renaming is taken back.
  const HRESULT renaming = PrdHasProperty(product, "IsRoot")
                               ? KIVPrdServices::PutStorageNameFromPartNumber(product, partNumber)
                               : S_FALSE;
  // Fetched now, because writing the number can record an error of its own. It goes back in place
  // as the last error at the end.
  const KIVError_var nameTaken = FAILED(renaming) ? KIVError::KIVGetLastError(renaming) : nullptr;

  if (direct) {
    WriteDirectly(product, partNumber);
  } else if (!WriteThrough(parameter, product, partNumber)) {
    // Goes through a second record, so undo has both renamings to reverse.
    if (renaming == S_OK) RenameDocumentOf(product, formerName);
    return PrdRefuse("ProductERR_825", {partNumber});
  }
  (void)KIVISpecObject_var(product)->SetName(partNumber);
  // A failed renaming without an error behind it, as for a document whose name somebody has
  // chosen, still ends in S_OK.
  return nameTaken ? KIVError::KIVSetLastError(nameTaken, nullptr, renaming) : S_OK;
}
