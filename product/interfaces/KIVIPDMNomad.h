#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIDocId;

/// Answered by a document environment whose documents have a file on the data-management side.
KIV_INTERFACE(KIVIPDMNomad, "")
class KIVIPDMNomad : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetFilePath(KIVIDocId* id, KIVUnicodeString& path) = 0;
  virtual HRESULT Reserved1() = 0;
};
