#pragma once

#include "platform/feature/KIVIProxyObject.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVILinkableObject)

class KIVSpecProxyManager {
 public:
  /// The proxy of `target` in the container, with a reference, as the target's KIVIProxyFactory
  /// gives it. E_FAIL and null for a target that has no factory.
  static HRESULT CreateProxyAndRegister(const KIVIContainer_var& container,
                                        const KIVILinkableObject_var& target,
                                        KIVIProxyObject*& proxy);
};

/// S_OK and the container's proxy of `target`, with a reference; E_FAIL and null when it has none
/// or only deactivated ones.
HRESULT IsProxyAlreadyThere(const KIVIContainer_var& container,
                            const KIVILinkableObject_var& target, KIVIProxyObject*& proxy);

/// S_OK when the stored link names the proxy's target, or the reference that the target was made
/// from; else E_FAIL. Loads nothing.
HRESULT IsPointingAt(KIVIProxyObject* proxy, const _SEQUENCE_octet& link);

/// The document of the proxy's target, in session or not. Loads nothing.
KIVIDocId_var GetPointedDocId(KIVIProxyObject* proxy);
