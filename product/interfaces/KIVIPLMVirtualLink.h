#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The path of a virtual link (KIVIVirtualLink) as text, for the data-management side. Product
/// links do not answer it.
KIV_INTERFACE(KIVIPLMVirtualLink, "")
class KIVIPLMVirtualLink : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetFullPath(KIVUnicodeString& path) = 0;
  virtual HRESULT SetFullPath(const KIVUnicodeString& path) = 0;

  /// The part from the step "VirtualCtor" on.
  virtual HRESULT GetPrivatePath(KIVUnicodeString& path) = 0;
  virtual HRESULT SetPrivatePath(const KIVUnicodeString& path) = 0;

  /// The part of the path before the virtual connector.
  virtual HRESULT GetPublicPath(KIVUnicodeString& path) = 0;
  virtual HRESULT SetPublicPath(const KIVUnicodeString& path) = 0;
};
