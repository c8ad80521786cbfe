#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Lets a container change a selection before it is copied.
KIV_INTERFACE(KIVICCPUpgradeCSO, "")
class KIVICCPUpgradeCSO : public virtual KIVBaseUnknown {
 public:
  /// Appends what is to be copied to `upgraded`. After a failure, or when nothing is appended, the
  /// selection is copied as it is.
  virtual HRESULT UpgradeSelection(KIVListValKIVBaseUnknown_var& selection,
                                   KIVListValKIVBaseUnknown_var& upgraded) = 0;
};
