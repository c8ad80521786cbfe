#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The user's settings for trees, for this session.
KIV_INTERFACE(KIVICafTreeSettingAtt, "")
class KIVICafTreeSettingAtt : public virtual KIVBaseUnknown {
 public:
  /// Whether nodes expand by themselves; 0 at first.
  virtual HRESULT GetAutomaticExpand(unsigned char& on) = 0;
  virtual HRESULT SetAutomaticExpand(unsigned char on) = 0;
};

/// The session's settings under that interface, with a reference for the caller.
HRESULT GetKIVCafTreeSettingCtrl(const IID& iid, void** controller);
