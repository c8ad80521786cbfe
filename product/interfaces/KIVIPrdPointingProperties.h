#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The option bits of a link made by KIVIPrdAppFactory; S_FALSE while the link has no value.
///
/// The value 4 under the mask 6: the link is held by its father. Bit 64: the relay is left alone.
KIV_INTERFACE(KIVIPrdPointingProperties, "")
class KIVIPrdPointingProperties : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPointingProperties(unsigned mask, unsigned& value) = 0;

  /// Bits outside the mask stay as they are.
  virtual HRESULT SetPointingProperties(unsigned mask, unsigned value) = 0;
};
