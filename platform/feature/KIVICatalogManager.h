#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by every feature container.
KIV_INTERFACE(KIVICatalogManager, "")
class KIVICatalogManager : public virtual KIVBaseUnknown {
 public:
  /// These two answer E_NOTIMPL.
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  /// The catalog, with a reference: a KIVIContainer whose members are the start-ups, of the late
  /// type "KIVCatalogCont". Null and E_FAIL for an unknown one.
  virtual HRESULT OpenCatalog(const KIVUnicodeString& catalog, const KIVUnicodeString& client,
                              KIVBaseUnknown*& out) = 0;
};
