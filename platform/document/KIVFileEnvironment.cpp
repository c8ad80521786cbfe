// The environment "File": documents as files in folders.

#include <sys/stat.h>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocLocatorManager.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVTime.h"

// Keeps only the identifier. Nothing is opened until GetDocument is called, and a file that has
// gone by then shows up in the code it returns.
class KIVFileDescriptor final : public KIVIDocDescriptor {
  KIV_CLASS(KIVFileDescriptor)

 public:
  explicit KIVFileDescriptor(KIVIDocId* id) : m_id(id) {}

  KIVUnicodeString GetTypeName() const override { return m_id->GetType(); }

  HRESULT GetDocument(KIVDocument*& document) override {
    return KIVDocumentServices::Open(m_id, document);
  }

 private:
  KIVIDocId_var m_id;
};

KIV_DEFINE_CLASS(KIVFileDescriptor, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIDocDescriptor, KIVFileDescriptor)

namespace {

/// Describes the document when it is open, else its file at the first of the places that has one.
HRESULT Describe(KIVIDocId& id, const std::vector<KIVUnicodeString>& places,
                 KIVIDocDescriptor_var& descriptor) {
  // An open document is described by its own identifier, without a look at `places`.
  KIVDocId* found = KIVDocId::Of(&id);
  if (!found->Document()) {
    const KIVDocumentName name = KIVDocumentName::Of(id);
    const KIVUnicodeString path = name.FindAmong(places);
    // Leaves `descriptor` as it was, so callers set it to null beforehand.
    if (path.IsEmpty()) return E_FAIL;
    // The descriptor names the path where the file was found, which may differ from the one that
    // `id` gives; the type is kept.
    found = &KIVDocId::ForName(path, name.type);
  }
  descriptor = KIVNew<KIVFileDescriptor>(found);
  return S_OK;
}

}  // namespace

class KIVFileEnvironment final : public KIVIDocEnvironment {
  KIV_CLASS(KIVFileEnvironment)

 public:
  KIVFileEnvironment() { SetLateType("File"); }

  KIVUnicodeString GetName() const override { return "File"; }

  HRESULT GetDocId(const KIVUnicodeString& text, const char* type, KIVIDocId_var& id) override {
    // Empty text gives a null identifier, and with it E_INVALIDARG. Without a type, "/a/b.cgr"
    // becomes an identifier of type "cgr".
    id = text.IsEmpty() ? nullptr : &KIVDocId::ForName(text, KIVDocumentType::Resolve(type, text));
    return id ? S_OK : E_INVALIDARG;
  }

  HRESULT GetLocation(KIVIDocId* id, KIVUnicodeString& text) override {
    if (!id) return E_INVALIDARG;
    text = id->GetIdentifier();
    return S_OK;
  }

  HRESULT GetRecord(KIVIDocId* id, KIVTime& time) override {
    if (!id) return E_INVALIDARG;
    const KIVUnicodeString path = id->GetIdentifier();
    struct stat file = {};
    // A bare name has no folder, and stat would look for it in the working directory of the
    // process, where an unrelated file may have that name.
    if (KIVDocId::IsBareName(path) || stat(path.ConvertToChar(), &file) != 0) return E_FAIL;

    const KIVDocumentType* const type = KIVDocumentType::Find(id->GetType().ConvertToChar());
    // Types that Find does not know, and those with content Foreign or Clipboard, take the file's
    // modification time; no header is read for them.
    if (!type || !type->HasFile()) {
      time = KIVTime(file.st_mtime);
      return S_OK;
    }
    KIVDocumentFileHeader header;
    // When the header cannot be read, its code is passed on and `time` stays unchanged; the file's
    // own time is no substitute.
    if (const HRESULT result = KIVDocumentFile::ReadHeader(path, header); FAILED(result)) {
      return result;
    }
    time = KIVTime(header.modified);
    return S_OK;
  }

  HRESULT GetDescriptor(KIVIDocId* id, KIVIDocDescriptor_var& descriptor) override {
    descriptor = nullptr;
    // Tries the identifier's own path and no other; Retrieve is the one that searches further.
    return id ? Describe(*id, {id->GetIdentifier()}, descriptor) : E_INVALIDARG;
  }
};

KIV_DEFINE_CLASS(KIVFileEnvironment, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIDocEnvironment, KIVFileEnvironment)

KIVIDocEnvironment* KIVDocEnvManager::GetEnvironment(const char* name) {
  struct Files {
    KIVIDocEnvironment_var environment = KIVNew<KIVFileEnvironment>();
  };
  // The name must match exactly: "file" gives null.
  if (!name || std::string_view(name) != "File") return nullptr;
  // The session's state holds the reference, so the caller gets a borrowed pointer.
  return KIVSessionState<Files>().environment;
}

KIVDocLocatorManager* KIVDocLocatorManager::GetDocLocatorManager() {
  return &KIVSessionState<KIVDocLocatorManager>();
}

HRESULT KIVDocLocatorManager::Retrieve(KIVIDocId* id, KIVIDocId* relativeTo,
                                       KIVIDocDescriptor_var& descriptor) {
  descriptor = nullptr;
  if (!id) return E_INVALIDARG;
  const KIVDocumentName name = KIVDocumentName::Of(*id);
  // An identifier has no UUID that would tell two documents of one name apart, so the path that it
  // names is tried first.
  std::vector<KIVUnicodeString> places = name.StoredPlaces("");
  // The folder of `relativeTo` comes after the stored places and before the search order, so a
  // neighbour of that document wins over a file of the same name in a search directory. A bare
  // name has no folder to offer.
  if (relativeTo && !KIVDocId::IsBareName(relativeTo->GetIdentifier())) {
    const KIVUnicodeString folder = KIVDocId::FolderOf(relativeTo->GetIdentifier());
    places.push_back(KIVMakePath(folder, id->GetDisplayName()));
  }
  std::ranges::copy(name.SearchOrderPlaces(), std::back_inserter(places));
  return Describe(*id, places, descriptor);
}

KIVListValKIVUnicodeString KIVGetSearchOrderDirectories() {
  const KIVSettingRepository* const settings =
      KIVSettingRepository::GetRepository("DocumentSearchOrder");
  if (!settings) return {};
  std::vector<KIVUnicodeString> texts;
  long count = 0;
  // A count equal to the array's size may mean that entries were cut off, so the array grows and
  // is read again from the start. Its size goes 0, 8, 24, 56; both values start at 0, which makes
  // the first pass certain.
  while (count == std::ssize(texts)) {  // until there is room to spare
    texts.resize(2 * texts.size() + 8);
    count = settings->ReadSetting("Directories", texts.data(), std::ssize(texts));
  }
  KIVListValKIVUnicodeString directories;
  for (const KIVUnicodeString& text : texts) {
    // The array is larger than the count, so its unused tail is dropped here, along with entries
    // that are empty themselves.
    if (!text.IsEmpty()) directories.Append(text);
  }
  return directories;
}
