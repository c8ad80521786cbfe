#pragma once

#include "platform/feature/KIVSpecProxy.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVILinkableObject)

KIV_DECLARE(KIVPrdInputProxy)

/// The proxy of a contextual input.
class KIVPrdInputProxy : public KIVSpecProxy {
  KIV_CLASS(KIVPrdInputProxy)

 public:
  /// An empty one, which only computes stamps.
  KIVPrdInputProxy();
  KIVPrdInputProxy(KIVILinkableObject_var target, KIVIContainer_var container);

  /// A target that is shown by an instance has the time stamp of the object in the reference.
  _SEQUENCE_octet ComputeTimeStampOnLinkable(const KIVILinkableObject_var& target) override;
};
