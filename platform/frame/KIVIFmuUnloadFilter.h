#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVError;

/// Is told why an object's document cannot be unloaded.
class KIVFmuReporter {
 public:
  virtual ~KIVFmuReporter() = default;
  virtual void Report(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                      KIVError* error) = 0;
};

/// Decides which document the unload command takes for a selected object.
KIV_INTERFACE(KIVIFmuUnloadFilter, "")
class KIVIFmuUnloadFilter : public virtual KIVBaseUnknown {
 public:
  /// E_FAIL and null for a refusal, whose reason goes to the reporter when there is one.
  virtual HRESULT GetDocumentToUnload(KIVFmuReporter* reporter, KIVDocument*& document) = 0;
};
