/*
 * Turns the text of catalogs into start-ups and keys, and keeps them in one library for the whole
 * process. Text comes from a file in the data folder (OpenCatalog) or from a caller
 * (KIVDefineCatalog). Either way a CatalogReader first reads it all into objects of its own, and
 * only then publishes them, which declares the late types and makes a feature for each start-up.
 * What a document names but no catalog declares gets a substitute: a loose key or a missing
 * start-up, made at first request and then shared.
 */
#include "platform/feature/store/Catalog.h"

#include <charconv>
#include <map>

#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/store/Feature.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVNameMap.h"

KIV_LATE_TYPE(kiv_feature::kSoundFeature, kiv_feature::kAnyFeature)
KIV_LATE_TYPE(kiv_feature::kBrokenFeature, kiv_feature::kAnyFeature)

namespace kiv_feature {

KIV_DEFINE_CLASS(KIVSpecAttrKey, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVISpecAttrKey, KIVSpecAttrKey)

namespace {

using Words = std::span<const std::string_view>;

/// All catalogs and loose keys. Never destroyed, since keys and start-ups are promised to last as
/// long as the process.
struct Library {
  KIVNameMap<std::vector<const StartUp*>> catalogs;
  KIVNameMap<std::vector<const Key*>> looseKeys;
  // By name and catalog. A std::map leaves its elements in place when others are added, which
  // matters because features keep the address of their start-up.
  std::map<std::pair<std::string, std::string>, StartUp> missingStartUps;

  static Library& Get() {
    static Library& library = *new Library;
    return library;
  }
};

// A '#' ends the line even inside a word, so "width double default=2 # mm" gives three words. A
// text default can hold neither a blank nor a '#'. The '\r' counts as a blank for files with
// Windows line ends.
std::vector<std::string_view> WordsOf(std::string_view line) {
  line = line.substr(0, line.find('#'));
  std::vector<std::string_view> words;
  constexpr char kBlanks[] = " \t\r";
  for (std::size_t at = 0; (at = line.find_first_not_of(kBlanks, at)) != line.npos;) {
    words.push_back(line.substr(at, line.find_first_of(kBlanks, at) - at));
    at += words.back().size();
  }
  return words;
}

int KindNamed(std::string_view word) {
  static constexpr std::pair<std::string_view, TCKind> kKinds[] = {
      {"double", tk_double},      {"boolean", tk_boolean},   {"text", tk_string},
      {"pointing", tk_component}, {"external", tk_external}, {"owned", tk_specobject},
      {"integer", tk_integer},    {"techno", tk_techno}};
  for (const auto& [name, kind] : kKinds) {
    if (name == word) return kind;
  }
  return 0;
}

// The number must take up the whole text: for an integer, "2.5" stops at the point and is refused.
// A boolean is read as an integer as well, so its default is written "1", not "true".
template <class T>
bool FillWithNumber(Slot& slot, std::string_view text) {
  T value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  slot.Fill<T>({&value, 1});
  return error == std::errc() && end == text.data() + text.size();
}

bool SetDefault(Key& key, std::string_view text) {
  if (key.defaultValue) return false;
  Slot& slot = key.defaultValue.emplace(key);
  slot.state = Slot::kHasValue;
  if (key.HoldsIntegers()) return FillWithNumber<std::int32_t>(slot, text);
  if (key.kind == tk_double) return FillWithNumber<double>(slot, text);
  if (!key.HoldsTexts()) return false;
  const KIVUnicodeString value(text);
  slot.Fill<KIVUnicodeString>({&value, 1});
  return true;
}

// The result tells whether the mark suits the key, and false makes the whole catalog fail. In the
// lines for "self", "shared" and "kept" the value assigned is also the result: "self" on a double
// sets both flags to false and returns false. On a single pointer it sets isFixed too, so the
// pointer is not reaimed.
bool SetMark(Key& key, std::string_view mark) {
  constexpr std::string_view kDefault = "default=";
  if (mark.starts_with(kDefault)) return SetDefault(key, mark.substr(kDefault.size()));
  if (mark == "q1") return key.isWatched = true;
  if (mark == "optional") return key.isOptional = true;
  if (mark == "fixed") return key.isFixed = true;
  if (mark == "self") return key.isSelf = key.isFixed = key.kind == tk_component && !key.isList;
  if (mark == "shared") return key.isShared = key.Owns();
  if (mark == "kept") return key.isKept = key.Owns();
  return false;
}

/// Reads the text of a catalog. Only Publish makes its start-ups known, so a catalog with a mistake
/// leaves no trace.
class CatalogReader {
 public:
  explicit CatalogReader(std::string_view catalog) : m_catalog(catalog) {}

  bool Read(std::string_view text) {
    for (int number = 1; !text.empty(); ++number) {
      const std::string_view line = text.substr(0, text.find('\n'));
      text.remove_prefix(std::min(text.size(), line.size() + 1));
      const std::vector<std::string_view> words = WordsOf(line);
      if (words.empty()) continue;
      if (words[0] == "startup" ? ReadStartUp(words) : ReadAttribute(words)) continue;
      KIVSysLogAbend((m_catalog + ": mistake in line " + std::to_string(number)).c_str());
      return false;
    }
    return true;
  }

  const std::vector<const StartUp*>& Publish() {
    // Must come before this catalog has its start-ups in the library, or it would find its own
    // names there.
    TellOfSharedNames();
    std::vector<const StartUp*>& published = Library::Get().catalogs[m_catalog];
    // Super types come first in this order, since ReadStartUp accepts only a super type that it
    // has already read. So the late type of the super is declared before it is needed here.
    for (std::unique_ptr<StartUp>& type : m_startUps) {
      const char* const super = type->super ? type->super->name.c_str() : kSoundFeature;
      type->lateType = KIVMetaClass::DeclareLateType(type->name.c_str(), super);
      type->feature = new Feature(type.get(), nullptr);
      type->feature->name = type->displayName = type->name;
      published.push_back(type.release());
    }
    // The start-ups hold plain pointers to the keys, so the keys are given up by the reader and
    // live on.
    for (std::unique_ptr<Key>& key : m_keys) (void)key.release();
    return published;
  }

 private:
  /// A start-up is a late type. When another catalog has one of the same name, the classes that are
  /// meant for one answer for the features of both.
  void TellOfSharedNames() const {
    for (const auto& [catalog, startUps] : Library::Get().catalogs) {
      for (const StartUp* other : startUps) {
        if (!Find(other->name)) continue;
        KIVSysLogAbend((m_catalog + " shares the start-up " + other->name + " with " +
                        other->catalog +
                        ", and the classes of one answer for the features of the other. Begin the "
                        "name of yours with a prefix of your own.")
                           .c_str());
      }
    }
  }

  const StartUp* Find(std::string_view name) const {
    for (const auto& type : m_startUps) {
      if (type->name == name) return type.get();
    }
    return nullptr;
  }

  // Takes "startup A" or "startup B : A", with blanks around the colon. The super type must stand
  // earlier in the same catalog.
  bool ReadStartUp(Words words) {
    const bool derives = words.size() == 4 && words[2] == ":";
    const StartUp* const super = derives ? Find(words[3]) : nullptr;
    if ((derives ? !super : words.size() != 2) || Find(words[1])) return false;
    // The copy brings along the keys and names of the super type at their old positions. When A
    // has two keys, they keep the indexes 0 and 1 in B, and the first key of B itself gets 2, so
    // StartUp::Lists works for both types. The copy is complete, because attributes go only to the
    // latest start-up and A gets no more of them.
    auto type = super ? std::make_unique<StartUp>(*super) : std::make_unique<StartUp>();
    type->name = words[1];
    type->catalog = m_catalog;
    type->super = super;
    m_startUps.push_back(std::move(type));
    return true;
  }

  // In "edges list pointing fixed" the kind is word 2 and the marks begin at word 3; without
  // "list" both stand one place earlier.
  bool ReadAttribute(Words words) {
    const bool isList = words.size() > 2 && words[1] == "list";
    const std::size_t kindAt = isList ? 2 : 1;
    const int kind = words.size() > kindAt ? KindNamed(words[kindAt]) : 0;
    if (!kind || m_startUps.empty()) return false;
    Key& key = *m_keys.emplace_back(std::make_unique<Key>(words[0], kind, isList));
    for (const std::string_view mark : words.subspan(kindAt + 1)) {
      if (!SetMark(key, mark)) return false;
    }
    StartUp& type = *m_startUps.back();
    key.index = type.keys.size();
    type.keys.push_back(&key);
    const KIVUnicodeString& name = type.publicKeys.emplace_back(key.name, &key).first;
    // The name is in publicKeys already but not yet in publicNames, through which FindKey
    // searches. So FindKey finds only an earlier attribute of that name, also an inherited one,
    // and the line is refused. Each name must be appended to both, or the positions no longer
    // match.
    if (!key.IsPublic() || type.FindKey(name)) return false;
    type.publicNames.Append(name.Hash());
    return true;
  }

  const std::string m_catalog;
  std::vector<std::unique_ptr<StartUp>> m_startUps;
  std::vector<std::unique_ptr<Key>> m_keys;
};

/// A document names its catalogs, and must not make the program read any other file.
bool IsCatalogFileName(std::string_view name) {
  return name.ends_with(".feat") && CheckFileName(KIVUnicodeString(name)) == 0;
}

}  // namespace

const Key* StartUp::FindKey(const KIVUnicodeString& keyName) const {
  // Different names can have the same hash, so the name itself is compared too.
  const int position =
      publicNames.Find(keyName.Hash(), [&](int each) { return publicKeys[each].first == keyName; });
  return position == KIVHashIndex::kNone ? nullptr : publicKeys[position].second;
}

// A file may hold an attribute under a kind that the catalog does not give it, such as an integer
// where the catalog has a double. It then gets a loose key, so the value keeps the kind it was
// stored with.
const Key& StartUp::KeyFor(std::string_view keyName, int kind, bool isList) const {
  for (const Key* key : keys) {
    if (key->kind == kind && key->isList == isList && key->name == keyName) return *key;
  }
  return LooseKey(keyName, kind, isList);
}

bool IsValueKind(int kind) {
  return kind == tk_double || kind == tk_boolean || kind == tk_string || kind == tk_component ||
         kind == tk_external || kind == tk_specobject || kind == tk_integer || kind == tk_techno;
}

// Keys are compared by their address, so the same name, kind and isList must lead to the same
// object at every call.
const Key& LooseKey(std::string_view name, int kind, bool isList) {
  auto& looseKeys = Library::Get().looseKeys;
  auto named = looseKeys.find(name);
  if (named == looseKeys.end()) named = looseKeys.try_emplace(std::string(name)).first;
  for (const Key* key : named->second) {
    if (key->kind == kind && key->isList == isList) return *key;
  }
  return *named->second.emplace_back(new Key(name, kind, isList));
}

const Key& DisplayNameKey() {
  static const Key& key = LooseKey("#display", tk_string, false);
  return key;
}

const Key& SyncStampKey() {
  static const Key& key = LooseKey("#synchronized", tk_integer, false);
  return key;
}

const Key& ExtensionsKey() {
  static const Key& key = LooseKey("#extensions", tk_specobject, true);
  return key;
}

const Key& InactiveKey() {
  static const Key& key = LooseKey("#inactive", tk_boolean, false);
  return key;
}

const std::vector<const StartUp*>* OpenCatalog(std::string_view catalog) {
  const auto& catalogs = Library::Get().catalogs;
  // Comes before the check of the file name, so a catalog from KIVDefineCatalog may have any name.
  // A failure is not remembered: the next call tries the file again.
  if (const auto known = catalogs.find(catalog); known != catalogs.end()) return &known->second;
  if (!IsCatalogFileName(catalog)) return nullptr;
  const std::optional<std::string> text = KIVReadFile(KIVGetDataFolder() / catalog);
  CatalogReader reader(catalog);
  return text && reader.Read(*text) ? &reader.Publish() : nullptr;
}

const StartUp* FindStartUp(std::string_view name, std::string_view catalog) {
  if (const auto* const startUps = OpenCatalog(catalog)) {
    for (const StartUp* type : *startUps) {
      if (type->name == name) return type;
    }
  }
  return nullptr;
}

const StartUp& MissingStartUp(std::string_view name, std::string_view catalog) {
  StartUp& type = Library::Get().missingStartUps[{std::string(name), std::string(catalog)}];
  // No late type yet means that the entry has just been made. It gets no keys, so KeyFor gives
  // loose ones for whatever attributes a file has.
  if (!type.lateType) {
    type.name = name;
    type.displayName = type.name;
    type.catalog = catalog;
    type.lateType = KIVMetaClass::Find(kBrokenFeature);
    type.isMissing = true;
    type.feature = new Feature(&type, nullptr);
    type.feature->life = type.feature->fate = Life::Dormant;
  }
  return type;
}

}  // namespace kiv_feature

HRESULT KIVDefineCatalog(const KIVUnicodeString& catalog, std::string_view text) {
  // This also looks in the data folder, so a readable file of that name takes precedence, and
  // `text` is then ignored with S_FALSE. After E_FAIL the name is still free, and a corrected text
  // can be given.
  if (kiv_feature::OpenCatalog(catalog.ConvertToChar())) return S_FALSE;
  kiv_feature::CatalogReader reader(catalog.ConvertToChar());
  if (!reader.Read(text)) return E_FAIL;
  reader.Publish();
  return S_OK;
}
