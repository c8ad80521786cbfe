#pragma once

#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVBasicNameServer)
KIV_DECLARE(KIVIAlias)

/// A name server that stands alone, as that of instance names does.
class KIVBasicNameServer : public KIVINameServer {
  KIV_CLASS(KIVBasicNameServer)

 public:
  /// When another object holds the name, this one is recorded as a conflict.
  virtual HRESULT AddObject(const KIVUnicodeString& name, KIVIAlias* object);

  /// E_FAIL: only a hybrid server takes subsets.
  virtual HRESULT AddSubset(KIVICollectionAlias* collection);

  /// Asks this server's own names alone. `flag` has no effect.
  virtual HRESULT IsFree(const KIVUnicodeString& name, unsigned char flag);

  /// Removes the object under its present name.
  virtual HRESULT RemoveObject(KIVIAlias* object);

  /// An object in conflict for the name becomes its holder.
  virtual HRESULT Remove(const KIVUnicodeString& name, KIVIAlias* object);

  /// Forgets everything, then enters each object under its present name.
  HRESULT InitWithList(KIVListPtrKIVIAlias& objects);

  HRESULT IsFree(const KIVUnicodeString& name) override;
  HRESULT GetItem(const KIVUnicodeString& name, KIVIAlias*& object) override;
  HRESULT CreateName(const KIVUnicodeString& prefix, KIVUnicodeString& name) override;
  HRESULT Dump(KIVListPtrKIVIAlias& objects) override;
  HRESULT GetConflict(KIVListPtrKIVIAlias*& objects) override;
  HRESULT GetObjectName(KIVIAlias* object, KIVUnicodeString& name) override;
  HRESULT SetCurrentObject(const KIVIProduct_var& product) override;

 protected:
  HRESULT AppendList(KIVListPtrKIVIAlias& objects);
  void ReleaseAll();
};
