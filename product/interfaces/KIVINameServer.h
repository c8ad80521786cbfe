#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIAlias)

/// Keeps the names of a set of objects unique: the instance names below one reference, or the part
/// numbers of a document.
KIV_INTERFACE(KIVINameServer, "")
class KIVINameServer : public virtual KIVBaseUnknown {
 public:
  /// S_OK when no object holds the name, else a failure.
  virtual HRESULT IsFree(const KIVUnicodeString& name) = 0;

  /// The object that has the name; the caller releases it. E_FAIL and null for a free name.
  /// Releases what `object` held before.
  virtual HRESULT GetItem(const KIVUnicodeString& name, KIVIAlias*& object) = 0;

  /// A free name, made of the prefix and the smallest possible number from 1. The name is not
  /// reserved.
  virtual HRESULT CreateName(const KIVUnicodeString& prefix, KIVUnicodeString& name) = 0;

  /// Fills the list with the objects that have a name, then with those that wait for a name that
  /// another object has. The pointers are borrowed.
  virtual HRESULT Dump(KIVListPtrKIVIAlias& objects) = 0;

  /// The objects that wait for a name that another object has. The server owns the list: do not
  /// delete it. E_FAIL when there are none.
  virtual HRESULT GetConflict(KIVListPtrKIVIAlias*& objects) = 0;

  /// The name that the object has, or for which it waits. E_FAIL when there is none.
  virtual HRESULT GetObjectName(KIVIAlias* object, KIVUnicodeString& name) = 0;

  /// Call it before IsFree on a server of part numbers, with the product that is to get the name.
  /// If this product is not the root of its document, IsFree does not look into the documents that
  /// use that document.
  virtual HRESULT SetCurrentObject(const KIVIProduct_var& product) = 0;
};
