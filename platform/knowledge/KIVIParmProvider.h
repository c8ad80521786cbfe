#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Adds children to the publishers of a document; registered in its `KIVIProviders`.
KIV_INTERFACE(KIVIParmProvider, "")
class KIVIParmProvider : public virtual KIVBaseUnknown {
 public:
  /// Appends what the provider has for `object`.
  virtual HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                                    KIVBaseUnknown* object) = 0;
};
