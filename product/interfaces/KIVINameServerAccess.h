#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The name servers that concern a product: that of its container's part numbers and, on a
/// reference only, that of its components' instance names. Each result carries a reference.
KIV_INTERFACE(KIVINameServerAccess, "")
class KIVINameServerAccess : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetPartNumberCollection(KIVICollectionAlias*& collection) = 0;
  virtual HRESULT GetPartNumberServer(KIVINameServer*& server) = 0;
  virtual HRESULT GetInstanceNameCollection(KIVICollectionAlias*& collection) = 0;
  virtual HRESULT GetInstanceNameServer(KIVINameServer*& server) = 0;
};
