#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Makes and removes the inputs through which a product uses objects of its context.
KIV_INTERFACE(KIVIContextualLinkManager, "")
class KIVIContextualLinkManager : public virtual KIVBaseUnknown {
 public:
  /// An input on `object`. `path` begins with the instance of this product that is designed, its
  /// context, and ends with the product that publishes the object. E_FAIL when none of its
  /// publications leads to the object, when all contexts so far lie in other documents, and for an
  /// instance: ask its reference.
  virtual HRESULT CreateInput(KIVListPtrIUnknown* path, KIVBaseUnknown* object,
                              KIVBaseUnknown*& input) = 0;

  virtual HRESULT RemoveInput(KIVBaseUnknown* input) = 0;
};
