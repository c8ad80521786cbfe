#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

/// Writes a connector as bytes for the data-management side.
KIV_INTERFACE(KIVIPDMStream, "")
class KIVIPDMStream : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetStreamType(KIVUnicodeString& type) = 0;
  virtual HRESULT Stream(_SEQUENCE_octet& bytes) = 0;
};
