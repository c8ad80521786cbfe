#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

/// Writes to `use` how much of the machine's memory this process uses, in percent. The other
/// arguments have no effect.
void KIVCheckAvailableMemory(int mode, void*, void*, float* use);
/// Whether memory is short: not 0 when its use is above the threshold that the user has set for the
/// warning.
int KIVLowMemoryDetection();
/// Replaces the measurement for this session, for tests. An empty function brings the real one
/// back.
void KIVSetMemoryProbe(std::function<float()> percent);

/// The user's memory warning, kept in the settings "MemoryWarning". Answered on the late type
/// "KIVSysMemoryWarningSettingCtrl".
KIV_INTERFACE(KIVISysMemoryWarningSettingAtt, "")
class KIVISysMemoryWarningSettingAtt : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMemoryWarningActivation(unsigned char& active) = 0;
  virtual HRESULT GetMemoryWarningThreshold(int& percent) = 0;
};
