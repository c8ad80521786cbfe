#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Which object a selection or a show command on a path acts on. The answers are borrowed.
KIV_INTERFACE(KIVISelectShow, "")
class KIVISelectShow : public virtual KIVBaseUnknown {
 public:
  /// The object to select for the path; null when nothing is to be selected.
  virtual KIVBaseUnknown* GetObject(const KIVPathElement* path) = 0;
  /// Gives the object that a show command on the path shows or hides. `flag` is not changed.
  virtual HRESULT GetObjectToShow(const KIVPathElement* path, KIVBaseUnknown*& object,
                                  int& flag) = 0;
};
