#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A container that the tree shows as a node.
KIV_INTERFACE(KIVIPrdNavigContainer, "")
class KIVIPrdNavigContainer : public virtual KIVBaseUnknown {
 public:
  /// The interface that a member of the container must answer in order to be shown.
  virtual HRESULT GetNavigInterfaceName(KIVString& name) = 0;
};
