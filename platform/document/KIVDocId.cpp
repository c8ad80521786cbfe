/*
 * Maps names to identifier objects, one table for each session. ForName finds or makes an entry,
 * Of leads from any identifier to the one that now holds its name, and Rename moves an entry and
 * sets aside the one it replaces. Entries are keyed by full path or by "#" and a number, so a
 * later change of name must go through Rename, or lookups would miss the object.
 */
#include "platform/document/KIVDocId.h"

#include <unordered_map>
#include <vector>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocIdServices.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVDocumentType.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVDocId, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIDocId, KIVDocId)

namespace {

struct Identifiers {
  std::unordered_map<KIVUnicodeString, KIVDocId_var> byName;  // Full paths and numbers.
  // Keeps displaced identifiers alive, because ForName and Of hand out plain references and
  // pointers.
  std::vector<KIVDocId_var> displaced;
  int lastNumber = 0;
};

/// 12 for "#12"; 0 for any other text.
int NumberIn(const KIVUnicodeString& name) {
  const std::string_view text = name.ToUtf8();
  int number = 0;
  if (text.starts_with('#') && text.find_first_not_of("0123456789", 1) == text.npos) {
    KIVUnicodeString(text.substr(1)).ConvertToNum(&number);
  }
  return number;
}

}  // namespace

KIVDocId& KIVDocId::ForName(const KIVUnicodeString& name, const KIVString& type) {
  Identifiers& ids = KIVSessionState<Identifiers>();
  if (const auto known = ids.byName.find(name); known != ids.byName.end()) return *known->second;
  // Lets the bare name of an open document find it. Otherwise "Pump.KIVPart" would be taken as a
  // file in the current folder.
  if (const KIVDocument* const open = KIVDocumentTable::Get().Find(name, false)) {
    return *Of(open->GetDocId());
  }

  const int number = NumberIn(name);
  const KIVUnicodeString key = number ? name : FullPath(name);
  // The key may exist although the name was not found above: "/a/../b/Pump.KIVPart" becomes
  // "/b/Pump.KIVPart". Otherwise this inserts an empty handle, which is filled below.
  KIVDocId_var& id = ids.byName[key];
  if (!id) {
    id = KIVNew<KIVDocId>();
    id->m_number = number;
    if (!number) id->m_name = key;
    id->m_type = KIVDocumentType::Resolve(type.c_str(), key);
  }
  return *id;
}

KIVDocId* KIVDocId::Of(const KIVIDocId* id) {
  if (!id) return nullptr;
  KIVDocId* const own = KIVDownCast<KIVDocId>(id->GetImpl());
  // Other implementations of the interface, and displaced identifiers, are looked up by name
  // instead.
  if (own && !own->m_isDisplaced) return own;
  return &ForName(id->GetIdentifier(), id->GetType().ConvertToChar());
}

KIVDocId& KIVDocId::MakeUnnamed(const KIVString& type) {
  const KIVDocId_var id = KIVNew<KIVDocId>();
  id->m_type = type;
  // Gives the next number, "#1" for the first, and files the object in the table, which keeps it
  // alive after the local handle is gone.
  id->Rename("");
  return *id;
}

void KIVDocId::EndUnnamed(const KIVDocId_var& id) {
  constexpr int kCallerAndTable = 2;
  // A higher count means that someone else still holds the identifier, so its entry must stay.
  if (!IsBareName(id->m_name) || id->GetReferenceCount() > kCallerAndTable) return;
  KIVSessionState<Identifiers>().byName.erase(id->LinkName());
}

void KIVDocId::Rename(const KIVUnicodeString& name) {
  Identifiers& ids = KIVSessionState<Identifiers>();
  // Erasing the entry below could otherwise release the last handle on this object.
  const KIVDocId_var held(this);
  // Only a path is dropped. An entry such as "#3" stays, so links made before the document got its
  // path still find it.
  if (!IsBareName(m_name)) ids.byName.erase(m_name);
  m_name = name;
  if (IsBareName(name) && !m_number) m_number = ++ids.lastNumber;

  KIVDocId_var& entry = ids.byName[LinkName()];
  if (entry && entry != this) {
    entry->m_isDisplaced = true;
    ids.displaced.push_back(entry);
  }
  entry = this;
}

void KIVDocId::SetDocument(KIVDocument* document) {
  m_document = document;
  // The type is kept when the document closes, so that the identifier can still tell it.
  if (document) m_type = document->IsA();
}

KIVUnicodeString KIVDocId::NumberName() const { return "#" + std::to_string(m_number); }

KIVUnicodeString KIVDocId::LinkName() const { return IsBareName(m_name) ? NumberName() : m_name; }

// Differs from LinkName for a bare name: a document 3 named "Pump.KIVPart" gives that name here,
// but "#3" there.
KIVUnicodeString KIVDocId::GetIdentifier() const {
  return m_name.IsEmpty() ? NumberName() : m_name;
}

KIVUnicodeString KIVDocId::GetDisplayName() const {
  // Without a name, type "KIVPart" and number 2 give "KIVPart2".
  return m_name.IsEmpty() ? m_type + std::to_string(m_number) : FileOf(m_name);
}

KIVIDocEnvironment* KIVDocId::GetDocEnvironment() const {
  return m_document ? m_document->GetDocEnvironment() : KIVDocEnvManager::GetEnvironment("File");
}

KIVUnicodeString KIVDocId::FullPath(const KIVUnicodeString& path) {
  std::error_code error;
  const std::filesystem::path absolute = std::filesystem::absolute(KIVToPath(path), error);
  if (error) return path;
  // Only the folder is resolved. If the file itself is a symbolic link, the user knows it by the
  // name of the link.
  const auto folder = std::filesystem::weakly_canonical(absolute.parent_path(), error);
  // If the folder cannot be resolved, the absolute path is used with its links left in.
  return KIVFromPath((error ? absolute : folder / absolute.filename()).lexically_normal());
}

KIVUnicodeString KIVDocId::FileBehind(const KIVUnicodeString& fullPath) {
  // Checked first for speed: KIVDocumentTable::Find calls this each time, and few files are links.
  if (IsBareName(fullPath) || !KIVIsLink(fullPath)) return fullPath;
  return KIVFromPath(KIVResolveLinks(KIVToPath(fullPath)));
}

bool KIVDocId::IsBareName(const KIVUnicodeString& name) {
  return name.View().find_first_of(u"/\\") == std::u16string_view::npos;
}

KIVUnicodeString KIVDocId::FileOf(const KIVUnicodeString& path) {
  KIVUnicodeString folder, file;
  KIVSplitPath(path, folder, file);
  return file;
}

KIVUnicodeString KIVDocId::FolderOf(const KIVUnicodeString& path) {
  return KIVFromPath(KIVToPath(path).parent_path());
}

int KIVDocIdServices::AreEqual(const KIVIDocId* a, const KIVIDocId* b) {
  // Of makes a displaced identifier equal to the one that replaced it. Two nulls are not equal.
  return a && b && (a == b || KIVDocId::Of(a) == KIVDocId::Of(b));
}
