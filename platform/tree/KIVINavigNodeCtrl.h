#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Whether a node can be expanded. See KIVNodeExtension.
KIV_INTERFACE(KIVINavigNodeCtrl, "")
class KIVINavigNodeCtrl : public virtual KIVBaseUnknown {
 public:
  enum ExpansionMode {
    ByChildren = 0,  ///< when its object has children
    Always = 1       ///< without asking for them before
  };
  virtual HRESULT GetExpansionMode(ExpansionMode& mode) = 0;
};
