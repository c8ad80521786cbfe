#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Keeps a virtual link in step with its target; asked by the update of every link-like feature.
KIV_INTERFACE(KIVIVirtualLinkUpdate, "")
class KIVIVirtualLinkUpdate : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetVirtualLinkToUpdate() = 0;
  virtual unsigned char IsVirtualLinkUpToDate() = 0;
  virtual HRESULT UpdateVirtualLink() = 0;
};
