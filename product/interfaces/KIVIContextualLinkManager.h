#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Makes and removes the inputs through which a product uses objects of its context.
KIV_INTERFACE(KIVIContextualLinkManager, "")
class KIVIContextualLinkManager : public virtual KIVBaseUnknown {
 public:
  /// An input on `object`, which is reached along `path`.
  virtual HRESULT CreateInput(KIVListPtrIUnknown* path, KIVBaseUnknown* object,
                              KIVBaseUnknown*& input) = 0;

  virtual HRESULT RemoveInput(KIVBaseUnknown* input) = 0;
};
