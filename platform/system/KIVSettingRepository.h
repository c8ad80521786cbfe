#pragma once

#include <string>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVUnicodeString.h"

/// The user's settings on one theme. `data/settings/<name>.txt` holds the shipped values. What the
/// user changes is kept in the folder that the variable "KIVSettingPath" names, and comes first.
/// Without that folder, changes last as long as the session. A damaged file counts as empty.
class KIVSettingRepository {
 public:
  /// The settings of that name, borrowed; null for an unknown name. The other arguments have no
  /// effect.
  static KIVSettingRepository* GetRepository(const char* name, int = 0, int access = 1,
                                             void* controller = nullptr);
  /// The preferences of that name, from `data/preferences/`. They are apart from settings, even
  /// under the same name.
  static KIVSettingRepository* GetPreferenceRepository(const char* name);

  /// Reads at most `count` values and returns how many. When there is no such key, `values` stay as
  /// they are, so a caller sets them to the defaults first.
  long ReadSetting(const char* key, int* values, long count = 1) const;
  long ReadSetting(const char* key, KIVUnicodeString* values, long count = 1) const;
  /// Whether there is such a key: 1 or 0. When there is one, `typeName` becomes "int", "KIVString",
  /// "int*" or "KIVString**".
  int HasSetting(const char* key, KIVString& typeName) const;

  /// Stores values and returns how many. They are written to the user's file at once; what other
  /// sessions have stored there stays.
  long StoreSetting(const char* key, const int* values, long count = 1);
  long StoreSetting(const char* key, const KIVUnicodeString* values, long count = 1);
  /// Writes what is not in the user's file yet. S_OK when all is there, or there is no folder for
  /// such files. A damaged file is not written: somebody may still mend it by hand.
  HRESULT SaveRepository();

 private:
  struct Shelf;
  struct Setting {
    std::vector<int> numbers;  ///< empty for a setting of texts
    std::vector<KIVUnicodeString> texts;
    bool isArray = false;
    bool isUnsaved = false;
  };

  void Load(const std::string& path);
  const Setting* Find(const char* key) const;
  long Store(const char* key, Setting setting, long count);

  KIVNameMap<Setting> m_settings;
  std::string m_usersFile;  ///< empty: none is kept
};

/// A number among the settings, for code that asks for it once for each component. The repository
/// is read again only after some setting was stored. Keep this object in a session state.
class KIVFrequentSetting {
 public:
  /// The texts are borrowed. `preset` is the value when the repository or the key is missing.
  KIVFrequentSetting(const char* repository, const char* key, int preset)
      : m_repository(repository), m_key(key), m_preset(preset) {}

  int Read();

 private:
  const char* const m_repository;
  const char* const m_key;
  const int m_preset;
  int m_value = 0;
  std::uint64_t m_readAt = 0;
};
