#pragma once

#include "platform/feature/KIVISpecObject.h"

/// Answered by a feature that extends another one (KIVIExtendable).
KIV_INTERFACE(KIVIExtension, "")
class KIVIExtension : public virtual KIVBaseUnknown {
 public:
  /// An interface of the base, with a reference.
  virtual HRESULT GetBaseObject(const IID& iid, void** out) = 0;
  /// This feature.
  virtual KIVISpecObject_var GetExtensionFeature() = 0;
  /// The base: the feature that this one extends.
  virtual KIVISpecObject_var GetExtendedFeature() = 0;
};
