#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a node class decide whether its node can be expanded. Implementations derive from
/// KIVNodeExtension.
KIV_INTERFACE(KIVINavigNodeCtrl, "")
class KIVINavigNodeCtrl : public virtual KIVBaseUnknown {
 public:
  enum ExpansionMode {
    ByChildren = 0,  ///< when its object has children
    Always = 1       ///< without listing its children before
  };
  virtual HRESULT GetExpansionMode(ExpansionMode& mode) = 0;
};
