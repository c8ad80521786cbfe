#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

/// What this process uses, in percent of the machine's memory. Only `use` has a meaning here.
void KIVCheckAvailableMemory(int mode, void*, void*, float* use);
/// Not 0 when memory is short: the use has passed the threshold of the warning.
int KIVLowMemoryDetection();
/// Replaces the measurement for this session, for tests. Empty: the real one.
void KIVSetMemoryProbe(std::function<float()> percent);

/// The user's memory warning, kept in the settings "MemoryWarning". Answered on the late type
/// "KIVSysMemoryWarningSettingCtrl".
KIV_INTERFACE(KIVISysMemoryWarningSettingAtt, "")
class KIVISysMemoryWarningSettingAtt : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMemoryWarningActivation(unsigned char& active) = 0;
  virtual HRESULT GetMemoryWarningThreshold(int& percent) = 0;
};
