#pragma once

// Interfaces that products and their documents answer. A data-management system can call them.

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIDocId)
class KIVTime;

/// Lists the documents and objects at which a document points. Indexes count from 0.
KIV_INTERFACE(KIVIPDMDocumentIntegration1, "")
class KIVIPDMDocumentIntegration1 : public virtual KIVBaseUnknown {
 public:
  /// Makes both lists anew; the other operations read them.
  virtual HRESULT Compute() = 0;
  virtual HRESULT GetDocumentCount(int& count) = 0;
  virtual HRESULT GetDocument(int index, KIVUnicodeString& name, KIVIDocId*& id) = 0;
  virtual HRESULT GetDocumentTime(int index, KIVTime& time) = 0;
  virtual HRESULT GetObjectCount(int& count) = 0;
  virtual HRESULT GetObject(int index, KIVUnicodeString& name, KIVBaseUnknown*& object) = 0;
};

/// Gives the identifier and the time with which a data-management system records a product.
KIV_INTERFACE(KIVIPDMPublication, "")
class KIVIPDMPublication : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetIdentifier(_SEQUENCE_octet& identifier, KIVTime& time) = 0;
  virtual HRESULT GetPublishedLinks(int& count, std::vector<_SEQUENCE_octet>& identifiers,
                                    std::vector<KIVTime>& times) = 0;
};

/// Names the publication that a connection needs, and that its publisher does not have.
KIV_INTERFACE(KIVIPDMMissingPub, "")
class KIVIPDMMissingPub : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMissingPub(KIVBaseUnknown_var& publisher, KIVUnicodeString& name,
                                KIVUnicodeString* second = nullptr) = 0;
};

/// Checks a product before it is saved. A failure prevents the save.
KIV_INTERFACE(KIVIPDMSavePSExit, "")
class KIVIPDMSavePSExit : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT CheckFlexibility() = 0;
};

/// Gives the objects along a product link, with their update stamps.
KIV_INTERFACE(KIVIPDMLogicalPath, "")
class KIVIPDMLogicalPath : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetLogicalPath(KIVListValKIVBaseUnknown_var& objects, KIVRawCollint& stamps,
                                 int& status) = 0;
};
