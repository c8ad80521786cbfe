#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Which object a selection or a show command on a path acts on. The answers are borrowed.
KIV_INTERFACE(KIVISelectShow, "")
class KIVISelectShow : public virtual KIVBaseUnknown {
 public:
  /// Null when nothing is selected for the path.
  virtual KIVBaseUnknown* GetObject(const KIVPathElement* path) = 0;
  /// `flag` is left as it is.
  virtual HRESULT GetObjectToShow(const KIVPathElement* path, KIVBaseUnknown*& object,
                                  int& flag) = 0;
};
