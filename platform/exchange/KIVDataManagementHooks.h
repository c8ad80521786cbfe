#pragma once

// What products and their documents answer, for a data-management side to call.

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIDocId)
class KIVTime;

/// The documents and objects that a document points at. Indexes count from 0.
KIV_INTERFACE(KIVIPDMDocumentIntegration1, "")
class KIVIPDMDocumentIntegration1 : public virtual KIVBaseUnknown {
 public:
  /// Collects both lists anew.
  virtual HRESULT Compute() = 0;
  virtual HRESULT GetDocumentCount(int& count) = 0;
  virtual HRESULT GetDocument(int index, KIVUnicodeString& name, KIVIDocId*& id) = 0;
  virtual HRESULT GetDocumentTime(int index, KIVTime& time) = 0;
  virtual HRESULT GetObjectCount(int& count) = 0;
  virtual HRESULT GetObject(int index, KIVUnicodeString& name, KIVBaseUnknown*& object) = 0;
};

/// The identifier and time under which a product is recorded.
KIV_INTERFACE(KIVIPDMPublication, "")
class KIVIPDMPublication : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetIdentifier(_SEQUENCE_octet& identifier, KIVTime& time) = 0;
  virtual HRESULT GetPublishedLinks(int& count, std::vector<_SEQUENCE_octet>& identifiers,
                                    std::vector<KIVTime>& times) = 0;
};

/// A publication that a connection needs and its publisher lacks.
KIV_INTERFACE(KIVIPDMMissingPub, "")
class KIVIPDMMissingPub : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMissingPub(KIVBaseUnknown_var& publisher, KIVUnicodeString& name,
                                KIVUnicodeString* second = nullptr) = 0;
};

/// Asked of a product before it is saved; a failure refuses the save.
KIV_INTERFACE(KIVIPDMSavePSExit, "")
class KIVIPDMSavePSExit : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT CheckFlexibility() = 0;
};

/// The objects along a product link, with their stamps.
KIV_INTERFACE(KIVIPDMLogicalPath, "")
class KIVIPDMLogicalPath : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetLogicalPath(KIVListValKIVBaseUnknown_var& objects, KIVRawCollint& stamps,
                                 int& status) = 0;
};
