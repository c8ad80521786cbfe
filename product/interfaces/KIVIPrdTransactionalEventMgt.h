#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Announces the start and the end of a drag of a product. The notification is delivered at once;
/// E_FAIL without a product or an event dispatcher.
KIV_INTERFACE(KIVIPrdTransactionalEventMgt, "")
class KIVIPrdTransactionalEventMgt : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT BeginDrag() = 0;
  virtual HRESULT EndDrag() = 0;
};
