#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

/// Identifies an object on the data-management side.
KIV_INTERFACE(KIVIPDMId, "")
class KIVIPDMId : public virtual KIVBaseUnknown {
 public:
  /// A product of the kind "TorvelRoot" cannot be replaced.
  virtual HRESULT GetKind(KIVUnicodeString& kind) = 0;

  virtual HRESULT GetBytes(_SEQUENCE_octet& bytes) = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
};
