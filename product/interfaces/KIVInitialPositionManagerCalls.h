#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVMathTransformation;

/// What the module asks of a document's KIVIInitialPositionManager beyond that.
KIV_INTERFACE(KIVInitialPositionManagerCalls, "")
class KIVInitialPositionManagerCalls : public virtual KIVBaseUnknown {
 public:
  /// Drops what it has recorded: the document closes.
  virtual void Clear() = 0;
  /// RecordInitialPosition for who knows where the object stands relative to its father.
  virtual HRESULT RecordObjectAt(KIVBaseUnknown* object, const KIVMathTransformation& position) = 0;
};
