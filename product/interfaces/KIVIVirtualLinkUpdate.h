#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells whether a virtual link is up to date with its target, and updates it. Called by the update
/// of every feature that is a link.
KIV_INTERFACE(KIVIVirtualLinkUpdate, "")
class KIVIVirtualLinkUpdate : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetVirtualLinkToUpdate() = 0;
  virtual unsigned char IsVirtualLinkUpToDate() = 0;
  virtual HRESULT UpdateVirtualLink() = 0;
};
