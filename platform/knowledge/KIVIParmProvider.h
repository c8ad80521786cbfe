#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Adds children to the publishers of a document; registered with the document's `KIVIProviders`.
KIV_INTERFACE(KIVIParmProvider, "")
class KIVIParmProvider : public virtual KIVBaseUnknown {
 public:
  /// Appends the children that the provider adds to `object`.
  virtual HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                                    KIVBaseUnknown* object) = 0;
};
