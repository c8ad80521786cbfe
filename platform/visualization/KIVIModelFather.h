#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Tells to which objects the model events of an object go on.
KIV_INTERFACE(KIVIModelFather, "")
class KIVIModelFather : public virtual KIVBaseUnknown {
 public:
  /// A new list of the objects right above this one, to which KIVIModelEvents::ConnectTo has
  /// connected it, in the order of these calls. Its notifications go to them, and on from there.
  virtual KIVListValKIVBaseUnknown_var* ListConnected() = 0;
};
