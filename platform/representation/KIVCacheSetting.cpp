/*
 * Reads the settings of the visualization cache from one repository and writes the activation mode
 * back to it. The activation mode is read through a KIVFrequentSetting held for the session, the
 * time format by a new look-up at each call.
 */
#include "platform/representation/KIVCacheSetting.h"

#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"

namespace {

KIVSettingRepository* Repository() {
  return KIVSettingRepository::GetRepository("KIVCacheSetting");
}

int Read(const char* key) {
  // Stays 0 when there is no repository.
  int value = 0;
  if (const KIVSettingRepository* settings = Repository()) settings->ReadSetting(key, &value);
  return value;
}

}  // namespace

KIVCacheSetting* KIVCacheSetting::CreateCacheSetting() {
  return &KIVSessionState<KIVCacheSetting>();
}

int KIVCacheSetting::GetActivationMode() {
  struct Activation {
    KIVFrequentSetting mode{"KIVCacheSetting", "ActivationMode", 0};
  };
  return KIVSessionState<Activation>().mode.Read();
}

void KIVCacheSetting::SetActivationMode(int mode) {
  if (KIVSettingRepository* settings = Repository())
    settings->StoreSetting("ActivationMode", &mode);
}

int KIVCacheSetting::GetTimeFormatW() { return Read("TimeFormat"); }
