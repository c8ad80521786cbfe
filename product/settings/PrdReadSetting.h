#pragma once

#include "platform/system/KIVSettingRepository.h"

/// The repository of the module's own options.
inline constexpr char kPrdSettingRepository[] = "RerudovAridezudu";

/// The user's setting; `preset` when the repository or the key is missing.
inline int PrdReadSetting(const char* repository, const char* key, int preset) {
  if (const auto* settings = KIVSettingRepository::GetRepository(repository)) {
    settings->ReadSetting(key, &preset);
  }
  return preset;
}

inline KIVUnicodeString PrdReadSetting(const char* repository, const char* key,
                                       KIVUnicodeString preset) {
  if (const auto* settings = KIVSettingRepository::GetRepository(repository)) {
    settings->ReadSetting(key, &preset);
  }
  return preset;
}
