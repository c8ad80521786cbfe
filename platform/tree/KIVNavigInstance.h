#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The tie between a node and its object.
class KIVNavigInstance {
 public:
  explicit KIVNavigInstance(KIVBaseUnknown* object)
      : object_(object ? object->GetImpl() : nullptr) {}
  /// The component that the node shows, borrowed.
  KIVBaseUnknown* GetReference() const { return object_; }

 private:
  KIVBaseUnknown_var object_;
};
