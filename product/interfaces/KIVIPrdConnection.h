#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// A connection that holds links and other connections by role.
KIV_INTERFACE(KIVIPrdConnection, "{C6C3E557-E151-11D4-9F02-00508B675461}")
class KIVIPrdConnection : public virtual KIVBaseUnknown {
 public:
  /// The manager of the inner connections (KIVIPrdConnections). `create` makes a missing one, from
  /// the standard start-up unless all three names are given.
  virtual HRESULT GetConnectionsManager(KIVIPrdConnections*& manager, unsigned char create,
                                        const char* startUpId = nullptr,
                                        const char* containerName = nullptr,
                                        const char* catalogName = nullptr) = 0;

  /// The manager of the links that the connection holds (KIVIPrdLinks). `create` and the three
  /// names mean the same as in GetConnectionsManager.
  virtual HRESULT GetLinksManager(KIVIPrdLinks*& manager, unsigned char create,
                                  const char* startUpId = nullptr,
                                  const char* containerName = nullptr,
                                  const char* catalogName = nullptr) = 0;

  /// The inner connections that answer `iid`, as a new list.
  virtual HRESULT ListConnections(KIVListValKIVBaseUnknown_var*& connections, const IID& iid) = 0;

  /// All links held; E_FAIL when there are none.
  virtual HRESULT GetLinksValue(KIVListValKIVBaseUnknown_var*& links) = 0;

  /// The nearest product above the connection, which the caller releases; null when there is none.
  virtual KIVIProduct* GetOwnerProduct() = 0;
};
