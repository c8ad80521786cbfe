#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVError;

/// Receives the reason why the document of an object cannot be unloaded.
class KIVFmuReporter {
 public:
  virtual ~KIVFmuReporter() = default;
  virtual void Report(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                      KIVError* error) = 0;
};

/// Decides which document the unload command unloads when this object is selected.
KIV_INTERFACE(KIVIFmuUnloadFilter, "")
class KIVIFmuUnloadFilter : public virtual KIVBaseUnknown {
 public:
  /// Gives the document to unload. When the unload is refused: E_FAIL, null, and the reason for
  /// `reporter`, which may be null.
  virtual HRESULT GetDocumentToUnload(KIVFmuReporter* reporter, KIVDocument*& document) = 0;
};
