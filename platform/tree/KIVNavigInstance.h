#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Connects a node with the object that it shows.
class KIVNavigInstance {
 public:
  explicit KIVNavigInstance(KIVBaseUnknown* object)
      : m_object(object ? object->GetImpl() : nullptr) {}
  /// The component that the node shows, borrowed.
  KIVBaseUnknown* GetReference() const { return m_object; }

 private:
  KIVBaseUnknown_var m_object;
};
