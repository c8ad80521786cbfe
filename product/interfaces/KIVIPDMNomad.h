#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIDocId;

/// Answered by a document environment whose documents have a file on the data-management side.
KIV_INTERFACE(KIVIPDMNomad, "")
class KIVIPDMNomad : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetFilePath(KIVIDocId* id, KIVUnicodeString& path) = 0;

  /// The file is not needed any more.
  virtual HRESULT ReleaseFilePath(const KIVUnicodeString& path) = 0;
};
