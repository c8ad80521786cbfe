#pragma once

#include "platform/feature/KIVIProxyObject.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVSpecProxy)

/// Base of the proxy classes. A proxy is a feature that stands for an object of another document
/// (KIVIProxyObject); undo, copy and save treat it like any other. An object of a proxy class makes
/// that feature, and computes the stamp by which a change of the target is noticed. A
/// KIVIProxyFactory writes:
///
///     if (SUCCEEDED(IsProxyAlreadyThere(container, target, proxy))) return S_FALSE;
///     return KIVNew<MyProxy>(target, container)->CreateFeature(proxy);
///
/// The feature stores the name of the class. A derived class therefore answers KIVICreateInstance
/// on that name with an empty object, which computes the later stamps, in any session.
class KIVSpecProxy : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVSpecProxy)

 public:
  /// `name` becomes the name of the feature.
  KIVSpecProxy(const KIVILinkableObject_var& target, const KIVIContainer_var& container,
               const char* name);
  /// An object without target, which only computes stamps. The flag has no effect.
  explicit KIVSpecProxy(int flag = 0);

  /// Makes the proxy feature, in step with its target and held by no user, and gives it with a
  /// reference. Undoable. E_FAIL and null without target or container.
  HRESULT CreateFeature(KIVIProxyObject*& proxy);

  /// Computes the stamp: bytes that change whenever the target does. This class gives the target's
  /// GetLastModificationId; a derived class may choose others.
  virtual _SEQUENCE_octet ComputeTimeStampOnLinkable(const KIVILinkableObject_var& target);

 private:
  KIVILinkableObject_var m_target;
  KIVIContainer_var m_container;
  KIVUnicodeString m_name;
};
