#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Makes and removes the inputs through which a product uses objects of its context.
KIV_INTERFACE(KIVIContextualLinkManager, "")
class KIVIContextualLinkManager : public virtual KIVBaseUnknown {
 public:
  /// Makes an input that points at `object`. Call it on a reference. The first product of `path` is
  /// an instance of that reference, and becomes the context. The last one publishes the object.
  /// E_FAIL when the last one does not publish the object, when all contexts so far lie in other
  /// documents, and on an instance.
  virtual HRESULT CreateInput(KIVListPtrIUnknown* path, KIVBaseUnknown* object,
                              KIVBaseUnknown*& input) = 0;

  virtual HRESULT RemoveInput(KIVBaseUnknown* input) = 0;
};
