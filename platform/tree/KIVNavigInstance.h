#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Connects a node with the object that it shows.
class KIVNavigInstance {
 public:
  explicit KIVNavigInstance(KIVBaseUnknown* object)
      : object_(object ? object->GetImpl() : nullptr) {}
  /// The component that the node shows, borrowed.
  KIVBaseUnknown* GetReference() const { return object_; }

 private:
  KIVBaseUnknown_var object_;
};
