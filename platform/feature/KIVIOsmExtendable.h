#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Reaches the extension features of a feature by start-up or by interface.
/// Left to the features of other applications: none of ours answers it.
KIV_INTERFACE(KIVIOsmExtendable, "")
class KIVIOsmExtendable : public virtual KIVBaseUnknown {
 public:
  /// The interface, with a reference, of the extension made from that start-up.
  virtual HRESULT GetExtension(const char* startUp, const IID& iid, void** out) = 0;
  /// A new list of the extensions that answer the interface.
  virtual HRESULT ListExtensions(const IID& iid, KIVListValKIVBaseUnknown_var*& extensions) = 0;
};
