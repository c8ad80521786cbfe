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
};
