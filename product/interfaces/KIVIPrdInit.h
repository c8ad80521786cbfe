#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Starts a product container, which must happen before any of its products is used.
KIV_INTERFACE(KIVIPrdInit, "")
class KIVIPrdInit : public virtual KIVBaseUnknown {
 public:
  /// Opens the catalogs, upgrades older data and registers the container with its document. S_OK
  /// also when the object is no container. Does not catch exceptions of the platform.
  virtual HRESULT Init() = 0;
};
