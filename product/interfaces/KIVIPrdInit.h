#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Starts a product container, which must happen before any of its products is used.
KIV_INTERFACE(KIVIPrdInit, "")
class KIVIPrdInit : public virtual KIVBaseUnknown {
 public:
  /// Opens the catalogs, upgrades older data and registers the container with its document. S_OK
  /// also when the object is no container. A platform error met on the way is thrown on.
  virtual HRESULT Init() = 0;
};
