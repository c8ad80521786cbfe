#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Tells whether a product's reference has a document of its own, and gives it one.
KIV_INTERFACE(KIVIPrdReferenceDocStatus, "")
class KIVIPrdReferenceDocStatus : public virtual KIVBaseUnknown {
 public:
  /// 1: the reference is the root of its document; 2: it lies inside another product's. Read the
  /// value, not the code.
  virtual HRESULT GetStatus(int* status) = 0;

  /// Moves the reference into a new document. S_FALSE when that is not allowed, E_INVALIDARG when
  /// it is a root already.
  virtual HRESULT Externalize(KIVIProduct_var& newRoot) = 0;

  /// The same throughout the structure; appends the new roots.
  virtual HRESULT ExternalizeAll(KIVListValKIVBaseUnknown_var& newRoots) = 0;
};
