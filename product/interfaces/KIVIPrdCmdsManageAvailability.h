#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Lets the data-management side forbid commands on a product. Where nobody answers it, everything
/// is available.
KIV_INTERFACE(KIVIPrdCmdsManageAvailability, "")
class KIVIPrdCmdsManageAvailability : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT IsCommandAvailable(const KIVUnicodeString& command) = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT MustRaiseError(const KIVUnicodeString& command) = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT IsDocumentInsertPossible(KIVDocument* receiving, KIVDocument* inserted) = 0;
};
