#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVNotification;

/// Answered by applications' features that use an input, to hear of its changes.
KIV_INTERFACE(KIVIContextualLinkOwner, "")
class KIVIContextualLinkOwner : public virtual KIVBaseUnknown {
 public:
  /// The target of an input of this feature was removed. The argument is always null.
  virtual void OnLinkRemoved(KIVBaseUnknown*) = 0;

  /// The target of an input of this feature has changed. The notification may be null.
  virtual void OnLinkChanged(KIVNotification* notification) = 0;
};
