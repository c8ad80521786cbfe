#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The start-up of a document or a container. The document library calls it on documents and root
/// containers; the creator of an applicative container calls it there.
KIV_INTERFACE(KIVInit, "")
class KIVInit : public virtual KIVBaseUnknown {
 public:
  /// Starts the object up. `creation` is 1 for a new object, 0 for a loaded one. Repeated calls
  /// must be harmless. An exception ends the open.
  virtual void Init(unsigned char creation) = 0;
  /// The root container when it answers the interface.
  virtual KIVBaseUnknown_var GetRootContainer(const char* interfaceName) = 0;
};
