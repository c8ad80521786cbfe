#pragma once

#include <string>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVUnicodeString.h"

/// The user's settings on one theme. A repository exists when `data/settings/<name>.txt` does;
/// what the user changed lies over it, in the folder that the variable "KIVSettingPath" names.
/// Without that folder changes last as long as the session. A damaged file counts as empty.
class KIVSettingRepository {
 public:
  /// Borrowed; null for an unknown name. The other arguments have no effect here.
  static KIVSettingRepository* GetRepository(const char* name, int = 0, int access = 1,
                                             void* controller = nullptr);
  /// The same for preferences (`data/preferences/`), which have names of their own.
  static KIVSettingRepository* GetPreferenceRepository(const char* name);

  /// Reads at most `count` values and answers how many. An absent key leaves the values alone, so
  /// a caller presets them with the default.
  long ReadSetting(const char* key, int* values, long count = 1) const;
  long ReadSetting(const char* key, KIVUnicodeString* values, long count = 1) const;
  /// 1 when the key exists; its type is "int", "KIVString", "int*" or "KIVString**".
  int HasSetting(const char* key, KIVString& typeName) const;

  /// Answers how many values were stored. They go to the user's file at once, between what other
  /// sessions have stored there.
  long StoreSetting(const char* key, const int* values, long count = 1);
  long StoreSetting(const char* key, const KIVUnicodeString* values, long count = 1);
  /// S_OK when all that was stored is in the user's file, or no such file is wanted. A damaged file
  /// is not written: somebody may still mend the line.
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

  KIVNameMap<Setting> settings_;
  std::string usersFile_;  ///< empty: none is kept
};

/// A number among the settings that is asked for once for each component. It is looked up again
/// only when some setting has been stored since. Keep it in a session state.
class KIVFrequentSetting {
 public:
  /// The texts are borrowed. `preset` holds when the repository or the key is missing.
  KIVFrequentSetting(const char* repository, const char* key, int preset)
      : repository_(repository), key_(key), preset_(preset) {}

  int Read();

 private:
  const char* const repository_;
  const char* const key_;
  const int preset_;
  int value_ = 0;
  std::uint64_t readAt_ = 0;
};
