#pragma once

#include "platform/system/KIVBaseUnknown.h"

enum PrdPointingProperty : unsigned {
  PrdPointingHolderMask = 6,
  PrdPointingHeldByFather = 4,  ///< Then the link never counts as out of date.
  PrdPointingLeaveTarget = 64   ///< The update of the link does not update its target.
};

/// The options of a link made by KIVIPrdAppFactory, as bits of PrdPointingProperty. S_FALSE while
/// the link has no value.
KIV_INTERFACE(KIVIPrdPointingProperties, "")
class KIVIPrdPointingProperties : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPointingProperties(unsigned mask, unsigned& value) = 0;

  /// Bits outside the mask stay as they are.
  virtual HRESULT SetPointingProperties(unsigned mask, unsigned value) = 0;
};
