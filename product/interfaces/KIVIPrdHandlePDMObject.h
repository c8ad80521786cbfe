#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets the data-management side set a property of an instance. References do not answer it.
KIV_INTERFACE(KIVIPrdHandlePDMObject, "")
class KIVIPrdHandlePDMObject : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetProperty(KIVUnicodeString name, KIVUnicodeString value) = 0;
};
