#pragma once

#include "platform/document/KIVBindParameters.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

/// Finds what lies below an object by name. The last part of a stored link may be such names.
KIV_INTERFACE(KIVINamingContext, "")
class KIVINamingContext : public virtual KIVBaseUnknown {
 public:
  /// Finds the object that `name` names, in UTF-8. Empty when there is none, or it does not answer
  /// the interface.
  virtual KIVBaseUnknown_var GetObject_B(const _SEQUENCE_octet& name,
                                         const KIVBindParameters& parameters,
                                         const char* interfaceName) = 0;
};
