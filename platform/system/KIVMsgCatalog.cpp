/*
 * Looks up texts and site values in key files, which are read on first use and then kept in the
 * session state. Loading a catalog beforehand is optional, since each lookup goes through
 * Shelf::Open as well. A file that changes or appears after its first lookup is not noticed by the
 * same Shelf. BuildMessage alone replaces parameters; resources are given out as they stand.
 */
#include "platform/system/KIVMsgCatalog.h"

#include <charconv>

#include "platform/system/KIVFiles.h"
#include "platform/system/KIVKeyFile.h"
#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVSessionState.h"

namespace {

using Catalog = KIVNameMap<KIVUnicodeString>;

/// The catalogs of one folder of data/. Each file is looked for once, also when it is missing.
class Shelf {
 public:
  explicit Shelf(const char* folder) : m_folder(folder) {}

  // The pointer stays good while other catalogs are loaded: an unordered_map doesn't move its
  // elements when it grows, and nothing here removes one.
  const Catalog* Open(const char* name) {
    if (!name) return nullptr;
    auto found = m_catalogs.find(name);
    // A failed load is stored as an empty optional, which keeps the next call from trying the file
    // again.
    if (found == m_catalogs.end()) found = m_catalogs.emplace(name, Load(name)).first;
    return found->second ? &*found->second : nullptr;
  }

  const KIVUnicodeString* Find(const char* name, const char* key) {
    const Catalog* const catalog = key ? Open(name) : nullptr;
    if (!catalog) return nullptr;
    const auto found = catalog->find(key);
    return found == catalog->end() ? nullptr : &found->second;
  }

 private:
  std::optional<Catalog> Load(const std::string& name) const {
    const auto file = KIVKeyFile::Read(KIVGetDataFolder() / m_folder / (name + ".txt"));
    if (!file) return std::nullopt;
    Catalog catalog;
    for (const KIVKeyFile::Entry& entry : file->entries) {
      // Arrays are left out, and when a key occurs twice the later entry wins.
      if (!entry.isArray) catalog[entry.key] = entry.items.front().text.c_str();
    }
    return catalog;
  }

  // Only the pointer is kept, so the folder name must outlive the shelf, as a literal does.
  const char* const m_folder;
  KIVNameMap<std::optional<Catalog>> m_catalogs;
};

struct Shelves {
  Shelf messages{"messages"};
  Shelf resources{"resources"};
};

Shelf& Messages() { return KIVSessionState<Shelves>().messages; }
Shelf& Resources() { return KIVSessionState<Shelves>().resources; }

/// Replaces "/P1", "/P2" … in one pass: a parameter such as the path "/P2/Pump" is not changed
/// itself.
KIVUnicodeString Fill(std::string_view text, const KIVUnicodeString* parameters, int count) {
  constexpr std::string_view kMark = "/P";
  std::string out;
  // With the parameters "a" and "b", "/P2 of /P1" becomes "b of a". All digits after the mark
  // belong to the number: "/P12" is parameter 12, and vanishes when there are fewer.
  for (std::size_t at; (at = text.find(kMark)) != text.npos;) {
    out += text.substr(0, at);
    text.remove_prefix(at + kMark.size());
    unsigned number = 0;
    const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
    // No digits follow, as in "/Path", so this is ordinary text and the mark is put back.
    if (end == text.data()) out += kMark;
    if (number >= 1 && std::cmp_less_equal(number, count)) {
      out += parameters[number - 1].ConvertToChar();
    }
    text.remove_prefix(end - text.data());
  }
  return out.append(text).c_str();
}

}  // namespace

HRESULT KIVMsgCatalog::LoadMsgCatalog(const char* catalog) {
  return Messages().Open(catalog) ? S_OK : E_FAIL;
}

KIVUnicodeString KIVMsgCatalog::BuildMessage(const char* catalog, const char* key,
                                             const KIVUnicodeString* parameters, int count,
                                             const KIVUnicodeString& fallback) {
  const KIVUnicodeString* const text = Messages().Find(catalog, key);
  if (!text) return fallback;
  const std::string_view narrow = text->ConvertToChar();
  // Without a slash there can be no mark, and the stored text is returned without being rebuilt.
  if (narrow.find('/') == narrow.npos) return *text;
  return Fill(narrow, parameters, parameters ? count : 0);
}

HRESULT KIVRscCatalog::LoadRscCatalog(const char* catalog) {
  return Resources().Open(catalog) ? S_OK : E_FAIL;
}

int KIVRscCatalog::GetResource(const char* catalog, const char* key, KIVUnicodeString& value) {
  const KIVUnicodeString* const found = Resources().Find(catalog, key);
  if (found) value = *found;
  return found != nullptr;
}

int KIVRscCatalog::GetKeyCount(const char* catalog) {
  const Catalog* const found = Resources().Open(catalog);
  // Array entries don't count, because Load doesn't keep them.
  return found ? static_cast<int>(found->size()) : 0;
}
