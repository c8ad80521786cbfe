#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The name servers that hold a product's own names. The caller releases what it gets.
KIV_INTERFACE(KIVINameServerAccess, "")
class KIVINameServerAccess : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPartNumberCollection(KIVICollectionAlias*& collection) = 0;
  virtual HRESULT GetPartNumberServer(KIVINameServer*& server) = 0;

  /// GetInstanceNameCollection and GetInstanceNameServer always fail: they refuse an instance, and
  /// a reference has no father. The names of a reference's components are in its own
  /// KIVICollectionAlias.
  virtual HRESULT GetInstanceNameCollection(KIVICollectionAlias*& collection) = 0;
  virtual HRESULT GetInstanceNameServer(KIVINameServer*& server) = 0;
};
