#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Meant to make a connector from the bytes that KIVIPDMStream writes. Connectors answer E_NOTIMPL.
KIV_INTERFACE(KIVIPDMUnstream, "")
class KIVIPDMUnstream : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
};
