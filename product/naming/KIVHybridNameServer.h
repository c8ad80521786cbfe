#pragma once

#include "product/interfaces/KIVPrdForward.h"
#include "product/naming/KIVBasicNameServer.h"

KIV_DECLARE(KIVHybridNameServer)
KIV_DECLARE(KIVIAlias)

/// The name server of a document's part numbers. It also holds those of the documents that it
/// includes (its subsets), and answers to the servers of the documents that include it (its super
/// sets).
class KIVHybridNameServer : public KIVBasicNameServer {
  KIV_CLASS(KIVHybridNameServer)

 public:
  /// Free here and in every super set.
  HRESULT IsFree(const KIVUnicodeString& name) override;

  /// E_UNEXPECTED when the server is one already.
  HRESULT AddSuperSet(KIVINameServer* server);

  /// Asked of the included document's server, with that of the including one.
  HRESULT RemoveSuperSet(KIVINameServer* server);

  HRESULT InitWithList(KIVListPtrKIVIAlias& objects);

  /// With `flag`, looks for conflicts before anything is entered.
  HRESULT AppendList(KIVListPtrKIVIAlias& objects, unsigned char flag);

  HRESULT AddObject(const KIVUnicodeString& name, KIVIAlias* object) override;
  HRESULT AddSubset(KIVICollectionAlias* collection) override;
  HRESULT Remove(const KIVUnicodeString& name, KIVIAlias* object) override;
  using KIVBasicNameServer::IsFree;
};
