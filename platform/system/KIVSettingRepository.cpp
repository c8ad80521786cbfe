/*
 * Keeps named settings in memory, read from a shipped text file and overlaid by the user's own
 * file. A static getter asks a shelf, which lives in the session state, for a repository and loads
 * it at the first request. Reads then come from memory alone, while each accepted store changes
 * memory, raises a counter and tries to write the user's file. The counter lets a frequent setting
 * keep its last value until something is stored.
 */
#include "platform/system/KIVSettingRepository.h"

#include <algorithm>
#include <charconv>
#include <memory>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVKeyFile.h"
#include "platform/system/KIVSessionState.h"

namespace fs = std::filesystem;

namespace {

/// Grows with each setting that is stored, in any repository, so that KIVFrequentSetting knows when
/// to read again.
std::uint64_t generation = 1;

/// The items as numbers; empty unless every one is a number.
std::vector<int> AsNumbers(const std::vector<KIVKeyFile::Item>& items) {
  std::vector<int> numbers;
  for (const KIVKeyFile::Item& item : items) {
    const char* const end = item.text.data() + item.text.size();
    const auto read = std::from_chars(item.text.data(), end, numbers.emplace_back());
    // A number must fill its whole text, so "12a", an empty text or one too large for int makes
    // the entire list empty, as does one quoted item: 1, 2, x gives nothing, not 1, 2.
    if (item.quoted || read.ec != std::errc() || read.ptr != end) return {};
  }
  return numbers;
}

template <class T>
long CopyOut(const std::vector<T>& stored, T* values, long count) {
  // With three values stored, a count of 5 copies 3 and a negative count copies none.
  const long read = values ? std::clamp<long>(count, 0, std::ssize(stored)) : 0;
  std::copy_n(stored.begin(), read, values);
  return read;
}

}  // namespace

/// The repositories of one folder of data/. Each name is looked for on the disk once.
struct KIVSettingRepository::Shelf {
  KIVSettingRepository* Open(const char* name) {
    if (!name) return nullptr;
    auto found = repositories.find(name);
    // A null result is kept as well, so a name without a shipped file stays null until the session
    // is reset.
    if (found == repositories.end()) found = repositories.emplace(name, Load(name)).first;
    return found->second.get();
  }

  std::unique_ptr<KIVSettingRepository> Load(const std::string& name) const {
    const fs::path shipped = KIVGetDataFolder() / folder / (name + ".txt");
    if (std::error_code ignored; !fs::exists(shipped, ignored)) return nullptr;

    auto repository = std::make_unique<KIVSettingRepository>();
    repository->Load(shipped);
    if (const char* users = KIVGetEnv("KIVSettingPath"); users && *users) {
      repository->m_usersFile = fs::path(users) / usersFolder / (name + ".txt");
      // Loaded second, so that the user's entries replace shipped ones with the same key.
      repository->Load(repository->m_usersFile);
    }
    return repository;
  }

  const char* const folder;
  const char* const usersFolder;
  KIVNameMap<std::unique_ptr<KIVSettingRepository>> repositories{};
};

KIVSettingRepository* KIVSettingRepository::GetRepository(const char* name, int, int, void*) {
  struct Settings {
    // The empty folder name puts the user's file directly under KIVSettingPath.
    Shelf shelf{"settings", ""};
  };
  return KIVSessionState<Settings>().shelf.Open(name);
}

KIVSettingRepository* KIVSettingRepository::GetPreferenceRepository(const char* name) {
  struct Preferences {
    Shelf shelf{"preferences", "preferences"};
  };
  return KIVSessionState<Preferences>().shelf.Open(name);
}

long KIVSettingRepository::ReadSetting(const char* key, int* values, long count) const {
  const Setting* const setting = Find(key);
  return setting ? CopyOut(setting->numbers, values, count) : 0;
}

long KIVSettingRepository::ReadSetting(const char* key, KIVUnicodeString* values,
                                       long count) const {
  const Setting* const setting = Find(key);
  return setting ? CopyOut(setting->texts, values, count) : 0;
}

int KIVSettingRepository::HasSetting(const char* key, KIVString& typeName) const {
  const Setting* const setting = Find(key);
  if (!setting) return 0;
  if (setting->numbers.empty()) {
    typeName = setting->isArray ? "KIVString**" : "KIVString";
  } else {
    typeName = setting->isArray ? "int*" : "int";
  }
  return 1;
}

long KIVSettingRepository::StoreSetting(const char* key, const int* values, long count) {
  // A count of 0 is accepted even with null values and stores an empty array; it returns 0, as a
  // rejected call does.
  if (count < 0 || (count > 0 && !values)) return 0;
  return Store(key, {.numbers = {values, values + count}, .texts = {}}, count);
}

long KIVSettingRepository::StoreSetting(const char* key, const KIVUnicodeString* values,
                                        long count) {
  if (count < 0 || (count > 0 && !values)) return 0;
  return Store(key, {.numbers = {}, .texts = {values, values + count}}, count);
}

HRESULT KIVSettingRepository::SaveRepository() {
  const auto isUnsaved = [](const auto& each) { return each.second.isUnsaved; };
  // Without a user's file there is nowhere to write, which counts as success; the changes stay in
  // memory.
  if (m_usersFile.empty() || std::ranges::none_of(m_settings, isUnsaved)) return S_OK;

  // The file is read again, so that entries this repository hasn't changed stay as they are on the
  // disk. If it exists but can't be read, saving stops rather than overwrite it.
  KIVKeyFile file;
  if (std::error_code shownByTheWrite; fs::exists(m_usersFile, shownByTheWrite)) {
    std::optional<KIVKeyFile> present = KIVKeyFile::Read(m_usersFile);
    if (!present) return E_FAIL;
    file = std::move(*present);
  }
  for (const auto& [key, setting] : m_settings) {
    if (!setting.isUnsaved) continue;
    std::erase_if(file.entries,
                  [&key = key](const KIVKeyFile::Entry& each) { return each.key == key; });
    auto& items = file.entries.emplace_back(KIVKeyFile::Entry{key, {}, setting.isArray}).items;
    for (const int number : setting.numbers) items.push_back({std::to_string(number), false});
    // Quoted, so that a text such as "12" is read back as text and not as a number.
    for (const KIVUnicodeString& text : setting.texts)
      items.push_back({text.ConvertToChar(), true});
  }
  std::sort(file.entries.begin(), file.entries.end(),
            [](const auto& a, const auto& b) { return a.key < b.key; });

  std::error_code shownByTheWrite;
  fs::create_directories(fs::path(m_usersFile).parent_path(), shownByTheWrite);
  const HRESULT result = KIVWriteFile(m_usersFile, file.ToText());
  if (SUCCEEDED(result)) {
    // The marks are cleared only after a successful write, so that the next store or save tries
    // the failed entries again.
    for (auto& [key, setting] : m_settings) setting.isUnsaved = false;
  }
  return result;
}

void KIVSettingRepository::Load(const std::string& path) {
  const std::optional<KIVKeyFile> file = KIVKeyFile::Read(path);
  if (!file) return;
  for (const KIVKeyFile::Entry& entry : file->entries) {
    Setting setting{AsNumbers(entry.items), {}, entry.isArray};
    if (setting.numbers.empty()) {
      for (const KIVKeyFile::Item& item : entry.items) setting.texts.push_back(item.text.c_str());
    }
    m_settings[entry.key] = std::move(setting);
  }
}

const KIVSettingRepository::Setting* KIVSettingRepository::Find(const char* key) const {
  if (!key || m_settings.empty()) return nullptr;
  const auto found = m_settings.find(key);
  return found == m_settings.end() ? nullptr : &found->second;
}

long KIVSettingRepository::Store(const char* key, Setting setting, long count) {
  if (!key) return 0;
  setting.isArray = count != 1;
  setting.isUnsaved = true;
  m_settings[key] = std::move(setting);
  ++generation;
  (void)SaveRepository();  // a caller who needs to know asks SaveRepository
  return count;
}

int KIVFrequentSetting::Read() {
  // An equal counter means that nothing was stored since the last read; otherwise the exchange has
  // already noted the new count.
  if (std::exchange(m_readAt, generation) == generation) return m_value;
  // The preset goes first because ReadSetting leaves the value alone when the key is missing or
  // holds text.
  m_value = m_preset;
  if (const auto* const settings = KIVSettingRepository::GetRepository(m_repository)) {
    settings->ReadSetting(m_key, &m_value);
  }
  return m_value;
}
