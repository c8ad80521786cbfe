#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The target of a link made by KIVIPrdAppFactory.
KIV_INTERFACE(KIVIPrdPointing, "")
class KIVIPrdPointing : public virtual KIVBaseUnknown {
 public:
  /// Takes a product, a publication or a connector; a connector only while the link has no target
  /// of another kind.
  virtual HRESULT SetPointed(KIVBaseUnknown* target) = 0;

  /// The target of the link; S_FALSE and an empty handle when it has none.
  virtual HRESULT GetPointed(KIVBaseUnknown_var& target) = 0;
};
