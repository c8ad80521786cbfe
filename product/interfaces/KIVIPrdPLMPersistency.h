#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells where a product document is stored.
KIV_INTERFACE(KIVIPrdPLMPersistency, "")
class KIVIPrdPLMPersistency : public virtual KIVBaseUnknown {
 public:
  /// 1 when a product-lifecycle host stores the document, else 0.
  virtual HRESULT get_PersistencyMode(int& mode) = 0;

  /// Which data-management system stores the document: 0 for "LOQ1", 1 for "TORVEL5". S_FALSE when
  /// neither does; `host` is then 2, unless the variable "SafeSaveDocEnv" sets another.
  virtual HRESULT get_PersistencyHost(int& host) = 0;
};
