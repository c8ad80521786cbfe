/*
 * Measures how much of the physical memory the process holds, and reads the user's warning
 * settings. KIVCheckAvailableMemory and KIVLowMemoryDetection both go through UsedPercent, so a
 * probe put into the session state replaces the measurement for both.
 */
#include "platform/system/KIVMemoryUse.h"

#include <unistd.h>

#include <fstream>

#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"

namespace {

struct Probe {
  std::function<float()> percent;
};

// Resident pages over physical pages: 262144 of 1048576 give 25. When the file can't be read, both
// counts stay 0, and so does the result.
float UsedPercent() {
  if (const Probe& probe = KIVSessionState<Probe>(); probe.percent) return probe.percent();
  float reservedPages = 0, residentPages = 0;
  std::ifstream("/proc/self/statm") >> reservedPages >> residentPages;
  return 100 * residentPages / static_cast<float>(sysconf(_SC_PHYS_PAGES));
}

// `preset` is also the variable that is read into, so without a repository it comes back
// unchanged.
int WarningSetting(const char* key, int preset) {
  if (const auto* repository = KIVSettingRepository::GetRepository("MemoryWarning")) {
    repository->ReadSetting(key, &preset);
  }
  return preset;
}

int Threshold() { return WarningSetting("Threshold", 80); }

}  // namespace

void KIVCheckAvailableMemory(int, void*, void*, float* use) {
  if (use) *use = UsedPercent();
}

// Exactly at the threshold is not yet low: 80 percent with a threshold of 80 gives 0.
int KIVLowMemoryDetection() { return UsedPercent() > static_cast<float>(Threshold()); }

void KIVSetMemoryProbe(std::function<float()> percent) {
  KIVSessionState<Probe>().percent = std::move(percent);
}

class KIVEMemoryWarningSetting final : public KIVISysMemoryWarningSettingAtt {
  KIV_CLASS(KIVEMemoryWarningSetting)

 public:
  HRESULT GetMemoryWarningActivation(unsigned char& active) override {
    active = WarningSetting("Activation", 0) != 0;
    return S_OK;
  }

  HRESULT GetMemoryWarningThreshold(int& percent) override {
    percent = Threshold();
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEMemoryWarningSetting, KIVBaseUnknown, KIVCodeExtension,
                 "KIVSysMemoryWarningSettingCtrl")
KIV_TIE(KIVISysMemoryWarningSettingAtt, KIVEMemoryWarningSetting)
