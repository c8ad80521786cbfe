#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Tells to which objects the model events of an object go on.
KIV_INTERFACE(KIVIModelFather, "")
class KIVIModelFather : public virtual KIVBaseUnknown {
 public:
  /// A new list of the objects that get the notifications of this one, in the order in which
  /// KIVIModelEvents::ConnectTo has connected it to them.
  virtual KIVListValKIVBaseUnknown_var* ListConnected() = 0;
};
