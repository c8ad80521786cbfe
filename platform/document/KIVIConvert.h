#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// A converter, registered on the late type that is the name of its format. None is supplied.
KIV_INTERFACE(KIVIConvert, "")
class KIVIConvert : public virtual KIVBaseUnknown {
 public:
  /// `stream` is a std::ostream.
  virtual HRESULT Convert(KIVDocument* document, void* stream) = 0;
};
