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

  /// The holder, with a reference; E_FAIL and null for a free name. Releases what `object` held
  /// before.
  virtual HRESULT GetItem(const KIVUnicodeString& name, KIVIAlias*& object) = 0;

  /// The prefix followed by the smallest number from 1 that gives a free name. Does not reserve it.
  virtual HRESULT CreateName(const KIVUnicodeString& prefix, KIVUnicodeString& name) = 0;

  /// Replaces the list by the holders, then the objects in conflict; all borrowed.
  virtual HRESULT Dump(KIVListPtrKIVIAlias& objects) = 0;

  /// The objects that asked for a name already held. The list is the server's own: do not delete
  /// it. E_FAIL when there are none.
  virtual HRESULT GetConflict(KIVListPtrKIVIAlias*& objects) = 0;

  /// The name that the object holds or, while another one has it, waits for; E_FAIL when there is
  /// none.
  virtual HRESULT GetObjectName(KIVIAlias* object, KIVUnicodeString& name) = 0;

  /// Tells a part-number server on whose behalf the next IsFree asks: a local reference need not be
  /// unique in the documents that include its own.
  virtual HRESULT SetCurrentObject(const KIVIProduct_var& product) = 0;
};
