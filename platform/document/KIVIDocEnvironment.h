#pragma once

#include "platform/document/KIVIDocDescriptor.h"
#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVTime;

/// Where documents are kept. There is one environment, of the late type "File".
KIV_INTERFACE(KIVIDocEnvironment, "")
class KIVIDocEnvironment : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString GetName() const = 0;
  /// The identifier for a path; no file need exist. Without a type the suffix tells it.
  virtual HRESULT GetDocId(const KIVUnicodeString& text, const char* type, KIVIDocId_var& id) = 0;
  /// The text of the identifier.
  virtual HRESULT GetLocation(KIVIDocId* id, KIVUnicodeString& text) = 0;
  /// The time of the stored document: the one written inside it, which a copied file keeps, or the
  /// file's own for a foreign type. E_FAIL without a file.
  virtual HRESULT GetRecord(KIVIDocId* id, KIVTime& time) = 0;
  /// Describes a document that is open or has a file, so that it can be opened; else E_FAIL.
  virtual HRESULT GetDescriptor(KIVIDocId* id, KIVIDocDescriptor_var& descriptor) = 0;
};
