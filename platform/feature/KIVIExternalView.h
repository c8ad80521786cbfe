#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVISpecObject)

/// The features that a feature shows to the outside. A product shows none.
KIV_INTERFACE(KIVIExternalView, "")
class KIVIExternalView : public virtual KIVBaseUnknown {
 public:
  virtual void Reserved() = 0;
  virtual KIVListValKIVISpecObject_var ListViewedFeatures() = 0;
  virtual int HasExternalView() = 0;
};
