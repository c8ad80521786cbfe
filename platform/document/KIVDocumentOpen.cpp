/*
 * Brings documents into the session, from a file, from a template or as new ones, and finds those
 * that are there already. The services settle path and type; Load keeps a memory reserve and calls
 * TryToLoad, which makes the document in the table and lets Bring run the reading and the
 * start-up. Whatever fails in Bring closes the document again. Opens can be nested, as when a
 * start-up follows links: a counter in the session state sees to it that START_OPEN and END_OPEN
 * are announced once for the outermost, with all arrivals together.
 */
#include <unistd.h>

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVDrawableRoot.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVInit.h"
#include "platform/document/KIVOpenScope.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVTime.h"

using namespace kiv_document;

namespace {

using Content = KIVDocumentType::Content;
using Stage = KIVDocumentState::Stage;

// One per session. `arrived` holds references, so a document that is closed before the outermost
// open ends can still be examined there.
struct OpenUnderWay {
  int depth = 0;
  std::vector<KIVDocument_var> arrived;
};

// Members end in reverse order: `arrival` is over before `readAhead` is.
struct OpenScope {
  const KIVReadAheadScope readAhead;
  const KIVOpenScope arrival;
};

/// The type of the document at this path; empty, with the last error set, when there is none.
KIVString TypeToOpen(const KIVUnicodeString& path, const char* given) {
  const KIVString type = KIVDocumentType::Resolve(given, path);
  const KIVDocumentType* const known = KIVDocumentType::Find(type.c_str());
  // A known type that was given, or that the suffix names, is taken without a look into the file.
  // The clipboard type is not accepted here.
  if (known && known->content != Content::Clipboard) return type;

  KIVDocumentFileHeader header;
  // The header is asked only when the caller gave no type. A given type that is unknown thus
  // fails, even if the file holds a readable document.
  if (!(given && *given) && SUCCEEDED(KIVDocumentFile::ReadHeader(path, header))) {
    const KIVDocumentType* const stored = KIVDocumentType::Find(header.type.c_str());
    if (stored && stored->HasFile()) return header.type;
  }
  (void)Fail(access(path.ConvertToChar(), R_OK) == 0 ? kNoDocument : kUnreadable, path);
  return {};
}

// For types without a file format of their own. The content is not read here: the file must be
// readable, its time is noted, and a drawable root is set up.
HRESULT ReadForeign(KIVDocument& document, const KIVUnicodeString& path) {
  KIVTime time;
  std::error_code error;
  if (!std::filesystem::is_regular_file(KIVToPath(path), error) ||
      access(path.ConvertToChar(), R_OK) != 0 ||
      FAILED(document.GetDocEnvironment()->GetRecord(&KIVDocId::ForName(path, document.IsA()),
                                                     time))) {
    return Fail(kUnreadable, path);
  }
  document.SetModificationTimer(time);
  document.State().drawableRoot = KIVNew<KIVDrawableRoot>(document);
  return S_OK;
}

HRESULT Read(KIVDocument& document, const KIVUnicodeString& path,
             KIVDocumentFile::ReadAhead* ahead) {
  KIVDocumentState& state = document.State();
  const KIVIDocOwnExits_var own(&document);
  const KIVIDocPersistencyExits_var exits = KIVFurtherExitsOf(document);
  // Both exits can be null. The calls before loading are made in any case, those after it only
  // when the reading succeeded, so an exit cannot count on getting the second call.
  if (own) (void)own->ExecuteBeforeLoad(&document);
  if (exits) (void)exits->ExecuteBeforeLoad(&document);
  state.readFrom = path;
  const HRESULT result =
      state.type.HasFile() ? state.file.Read(path, document, ahead) : ReadForeign(document, path);
  if (own && SUCCEEDED(result)) (void)own->ExecuteAfterLoad(&document);
  if (exits && SUCCEEDED(result)) (void)exits->ExecuteAfterLoad(&document);
  return result;
}

void StartUp(KIVDocument& document, bool isNew) {
  KIVDocumentState& state = document.State();
  // Entered before the Init calls, so that they can already find the document in the table. The
  // root container is initialised before the document.
  KIVDocumentTable::Get().Enter(document);
  if (const KIVInit_var root = state.RootContainer()) root->Init(isNew);
  KIVInit_var(&document)->Init(isNew);
  // An Init may have closed the document. Its stage then does not become Open, which Bring takes
  // as a failure.
  if (state.IsLeaving()) return;
  state.stage = Stage::Open;
  state.store.SetRecording(true);
}

/// Runs the steps that bring a document into the session. After a failure, the document is closed.
HRESULT Bring(KIVDocument& document, const std::function<HRESULT()>& steps) {
  // Its start-up may close it, and open or make another one at its path.
  const KIVDocument_var held(&document);
  HRESULT result = S_OK;
  // An exception from the steps becomes a result, so the closing below takes place after it too.
  if (const HRESULT thrown = Guarded([&] { result = steps(); }); FAILED(thrown)) result = thrown;
  if (SUCCEEDED(result) && document.State().stage != Stage::Open) {
    result = KIVError::GetReturn(KIVReturnFailure);
  }
  if (FAILED(result)) KIVDocumentTable::Get().CloseByForce(document);
  return result;
}

enum class Purpose { Link, Edit, View, Template };

// Gives S_FALSE when the document is open already, S_OK when it was loaded. `loaded` is set in
// these two cases only.
HRESULT TryToLoad(const KIVUnicodeString& path, const char* givenType, Purpose purpose,
                  KIVDocument*& loaded, KIVDocumentFile::ReadAhead* ahead) {
  const OpenScope scope;
  KIVDocumentTable& table = KIVDocumentTable::Get();
  // A subscriber of START_OPEN may have opened the document.
  if (purpose != Purpose::Template && (loaded = table.Find(path, false))) return S_FALSE;
  const KIVString type = TypeToOpen(path, givenType);
  if (type.empty()) return E_FAIL;

  // A document made from a template gets an unnamed identifier and so does not occupy the path of
  // the template, which may itself be open.
  KIVDocument& document =
      table.Make(type.c_str(), purpose == Purpose::Template ? KIVDocId::MakeUnnamed(type)
                                                            : KIVDocId::ForName(path, type));
  KIVDocumentState& state = document.State();
  state.isWanted = purpose != Purpose::Link;
  state.isOpening = true;
  const HRESULT result = Bring(document, [&] {
    if (const HRESULT read = Read(document, path, ahead); FAILED(read)) return read;
    if (purpose == Purpose::Template) {
      // The new document lets go of the template's file and counts as changed, since it has never
      // been saved itself.
      state.file.Forget();
      state.dirty = 1;
    } else {
      state.isSaved = true;
      state.isReadOnly = purpose == Purpose::View || document.ComputeReadOnly();
    }
    // Noted before the start-up, so documents that the start-up loads through links come after
    // this one in the list. If it fails later, KIVEndOpen leaves it out.
    KIVSessionState<OpenUnderWay>().arrived.push_back(&document);
    StartUp(document, false);
    KIVMemoryReserve::Require();  // A document that fills the memory could not be worked on.
    return S_OK;
  });
  // A start-up that throws has met content that it cannot use: the file counts as damaged.
  if (result == E_UNEXPECTED) return Fail(kDamaged, path);
  if (FAILED(result)) return result;

  loaded = &document;
  return S_OK;
}

/// Opens a document that is not in session.
HRESULT Load(const KIVUnicodeString& path, const char* givenType, Purpose purpose,
             KIVDocument*& loaded, KIVDocumentFile::ReadAhead* ahead = nullptr) {
  // Made before the try block, so it outlives the attempt and still exists while the lack of
  // memory is reported.
  const KIVMemoryReserve reserve;
  try {
    KIVMemoryReserve::Require();
    const HRESULT result = TryToLoad(path, givenType, purpose, loaded, ahead);
    if (result != E_OUTOFMEMORY) return result;
  } catch (const std::bad_alloc&) {
  }
  return Fail(kNoMemory, path);
}

/// Whether another file than the document's lies at the path. Some disks make no difference between
/// upper and lower case.
bool IsOtherFile(const KIVUnicodeString& path, const KIVDocument& document) {
  const std::filesystem::path file = KIVToPath(path);
  std::error_code error;
  // No file at the path means no other file. If the comparison itself fails, the file counts as
  // another one.
  return std::filesystem::exists(file, error) &&
         !std::filesystem::equivalent(file, KIVToPath(document.StorageName()), error);
}

}  // namespace

void KIVStartOpen() {
  // Only the step from 0 to 1 is announced; nested opens just raise the depth.
  if (KIVSessionState<OpenUnderWay>().depth++ == 0) KIVAnnounce(KIVSession::START_OPEN, nullptr);
}

void KIVEndOpen() {
  OpenUnderWay& open = KIVSessionState<OpenUnderWay>();
  // An end without a start is ignored. With two nested opens the depth goes from 2 to 1 here, and
  // the arrivals wait for the outer end.
  if (open.depth == 0 || --open.depth > 0) return;

  KIVListPtrKIVDocument opened;
  // The list is emptied before END_OPEN goes out, so a subscriber that opens a document then
  // starts a fresh round with its own arrivals.
  for (const KIVDocument_var& document : std::exchange(open.arrived, {})) {
    document->State().isOpening = false;
    // Documents that were closed in the meantime are not announced. The list may thus be empty,
    // and END_OPEN is sent all the same.
    if (!document->IsNull()) opened.Append(document);
  }
  KIVAnnounce(KIVSession::END_OPEN, KIVNew<KIVEndOpenNotification>(opened));
}

// An exception in a subscriber is caught and listed, and the last error of the caller is kept, so
// subscribers cannot change the outcome of an open.
void KIVAnnounce(const char* event, KIVNotification* notification) {
  const KIVLastErrorScope notTheirs;
  (void)Listed(
      Guarded([&] { DispatchCallbacks(KIVSession::GetPtrSession(), event, notification); }));
}

// Inside a running open, the documents join its arrivals. Otherwise this scope is the outermost,
// and END_OPEN goes out as it ends.
void KIVAnnounceArrival(const std::vector<KIVDocument_var>& documents) {
  const OpenScope scope;
  std::vector<KIVDocument_var>& arrived = KIVSessionState<OpenUnderWay>().arrived;
  arrived.insert(arrived.end(), documents.begin(), documents.end());
}

HRESULT KIVIsOpenStarted() { return KIVSessionState<OpenUnderWay>().depth > 0 ? S_OK : E_FAIL; }

HRESULT KIVDocumentServices::New(const char* type, KIVDocument*& document,
                                 const KIVUnicodeString& name) {
  document = nullptr;
  const KIVMemoryReserve reserve;
  const KIVString lateType = KIVDocumentType::Resolve(type, "");
  const KIVDocumentType* const known = KIVDocumentType::Find(lateType.c_str());
  const bool isBare = KIVDocId::IsBareName(name);
  KIVDocumentTable& table = KIVDocumentTable::Get();
  if (!known || !known->HasFile()) return Fail(kNoSuchType, type);
  // Only a name with a folder can collide with an open document. A bare one goes to an unnamed
  // identifier, so it may be used more than once.
  if (!isBare && table.Find(KIVDocId::FullPath(name), false)) return Fail(kOpenAlready, name);

  KIVDocument& made = table.Make(lateType.c_str(), isBare ? KIVDocId::MakeUnnamed(lateType)
                                                          : KIVDocId::ForName(name, lateType));
  KIVDocumentState& state = made.State();
  if (isBare) state.id->Rename(name);
  state.isWanted = true;
  state.dirty = 1;
  made.SetModificationTimer(KIVTime());
  const HRESULT result = Bring(made, [&] {
    KIVMemoryReserve::Require();
    StartUp(made, true);
    return S_OK;
  });
  // Set last, so the caller has null after any failure.
  if (SUCCEEDED(result)) document = &made;
  return result;
}

HRESULT KIVDocumentServices::NewFrom(const KIVUnicodeString& path, KIVDocument*& document) {
  document = nullptr;
  const KIVUnicodeString fullPath = KIVDocId::FullPath(path);
  const KIVDocumentType* const type =
      KIVDocumentType::Find(KIVDocumentType::Resolve("", path).c_str());
  // A suffix of a known type without document files is refused at once. With an unknown suffix,
  // the header of the file decides in TypeToOpen.
  if (type && !type->HasFile()) return Listed(Fail(kNoDocument, fullPath));
  return Listed(Load(fullPath, "", Purpose::Template, document));
}

HRESULT KIVDocumentServices::Open(const KIVUnicodeString& path, KIVDocument*& document,
                                  const char* type, int readOnly) {
  document = nullptr;
  const KIVMemoryReserve reserve;
  if (path.IsEmpty()) return Listed(Fail(kUnreadable, path));
  const KIVDocId& id = KIVDocId::ForName(path, KIVDocumentType::Resolve(type, path));
  // A document that is open stays as it is: `readOnly` has no effect on it.
  if ((document = id.Document())) return S_FALSE;
  // The name is still bare although no open document has it, so there is no path to read from.
  if (KIVDocId::IsBareName(id.Name())) return Listed(Fail(kUnreadable, path));
  const KIVUnicodeString fullPath = id.Name();
  return Listed(Load(fullPath, type, readOnly ? Purpose::View : Purpose::Edit, document));
}

HRESULT KIVDocumentServices::Open(KIVIDocId* id, KIVDocument*& document) {
  if ((document = GetDocumentInSession(id))) return S_FALSE;
  if (!id) return KIVError::GetReturn(KIVReturnFailure);
  // When the identifier has no known type, the suffix or the file tells it.
  const KIVString type = id->GetType().ConvertToChar();
  return Open(id->GetIdentifier(), document,
              KIVDocumentType::Find(type.c_str()) ? type.c_str() : "");
}

// Null after a failure, which is reported here. S_FALSE is a success, so a document that is open
// already is returned like a loaded one.
KIVDocument* KIVOpenForLink(const KIVUnicodeString& path, const KIVString& type,
                            KIVDocumentFile::ReadAhead* ahead) {
  KIVDocument* document = nullptr;
  const HRESULT result = Load(path, type.c_str(), Purpose::Link, document, ahead);
  if (FAILED(result)) ReportNotOpened(result);
  return document;
}

// Exact matches come first, by the name as given and then by the full path. The looser search
// follows, and its hit counts only if no different file lies at the path. With "Shelf.KIVPart"
// open, "shelf.KIVPart" finds it unless that is a separate file.
KIVDocument* KIVDocumentServices::GetDocumentInSession(const KIVUnicodeString& storageName) {
  if (storageName.IsEmpty()) return nullptr;
  const KIVDocumentTable& table = KIVDocumentTable::Get();
  if (KIVDocument* const exact = table.Find(storageName, false)) return exact;
  const KIVUnicodeString fullPath = KIVDocId::FullPath(storageName);
  KIVDocument* similar = nullptr;
  if (fullPath != storageName) {
    if (KIVDocument* const exact = table.Find(fullPath, false)) return exact;
    similar = table.Find(storageName, true);
  }
  if (!similar) similar = table.Find(fullPath, true);
  return similar && !IsOtherFile(fullPath, *similar) ? similar : nullptr;
}

KIVDocument* KIVDocumentServices::GetDocumentInSession(const KIVIDocId* id) {
  return id ? KIVDocId::Of(id)->Document() : nullptr;
}
