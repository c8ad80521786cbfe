#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The user's settings for trees, for this session.
KIV_INTERFACE(KIVICafTreeSettingAtt, "")
class KIVICafTreeSettingAtt : public virtual KIVBaseUnknown {
 public:
  /// Whether nodes expand by themselves. 0 until the user changes it.
  virtual HRESULT GetAutomaticExpand(unsigned char& on) = 0;
  virtual HRESULT SetAutomaticExpand(unsigned char on) = 0;
};

/// Gives the session's settings for trees, which answer KIVICafTreeSettingAtt, as the interface
/// `iid`, with a reference for the caller.
HRESULT GetKIVCafTreeSettingCtrl(const IID& iid, void** controller);
