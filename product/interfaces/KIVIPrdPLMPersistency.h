#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells where a product document is stored.
KIV_INTERFACE(KIVIPrdPLMPersistency, "")
class KIVIPrdPLMPersistency : public virtual KIVBaseUnknown {
 public:
  /// 1 when a product-lifecycle host stores the document, else 0.
  virtual HRESULT get_PersistencyMode(int& mode) = 0;

  /// The host, 0 or 1; 2 and S_FALSE when there is none.
  virtual HRESULT get_PersistencyHost(int& host) = 0;
};
