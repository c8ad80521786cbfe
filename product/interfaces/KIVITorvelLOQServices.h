#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIDocId;

/// Finds a document by the four texts that name it on the data-management side. Answered by the
/// late type "QveLOQServices".
KIV_INTERFACE(KIVITorvelLOQServices, "")
class KIVITorvelLOQServices : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetDocId(const char* coid, const char* comp, const char* env, const char* tab,
                           void* null1, void* null2, KIVIDocId*& id) = 0;
};
