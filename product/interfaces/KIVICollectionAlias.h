#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIAlias)

/// Owner of a name server. A reference product answers it for the instance names of its components,
/// a product container for its part numbers.
KIV_INTERFACE(KIVICollectionAlias, "")
class KIVICollectionAlias : public virtual KIVBaseUnknown {
 public:
  /// The name server, which the caller releases. The first call makes it; `built` tells whether
  /// this call has.
  virtual HRESULT GetNameServer(KIVINameServer*& server, unsigned char& built) = 0;

  virtual HRESULT GetNameServer(KIVINameServer*& server) = 0;

  /// Enters the object under its new name instead of the old one. Does not rename the object
  /// itself.
  virtual HRESULT ModifyAlias(KIVIAlias* alias, const KIVUnicodeString& oldName,
                              const KIVUnicodeString& newName, unsigned char undoable) = 0;

  /// Enter and remove an object under its present name.
  virtual HRESULT AddObject(KIVIAlias* alias) = 0;
  virtual HRESULT RemoveObject(KIVIAlias* alias) = 0;

  /// For a product container whose document uses the root product of another document. Enters the
  /// part numbers of `collection`, the container of that other document, here too. A reference
  /// product answers E_FAIL.
  virtual HRESULT AddSubset(KIVICollectionAlias* collection) = 0;

  /// Drops the server; the next use builds it again.
  virtual HRESULT RemoveNameServer() = 0;
};
