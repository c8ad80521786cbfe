#pragma once

// What is asked of a data-management side. There is none by default: a failed query is the normal
// answer, and each interface tells what it means.

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVIProduct)
class KIVTime;

/// Asked of a document. Absent: nothing is logged.
KIV_INTERFACE(KIVIPDMLog1, "")
class KIVIPDMLog1 : public virtual KIVBaseUnknown {
 public:
  virtual void LogCreation(KIVBaseUnknown* implementation, int mode) = 0;
};

/// Asked of a pasted feature. Absent: it is not logged.
KIV_INTERFACE(KIVIPDMLoggable, "")
class KIVIPDMLoggable : public virtual KIVBaseUnknown {
 public:
  virtual int IsLoggable() = 0;
};

/// Asked of a document. Absent: the mode is 0, and documents are unloaded and mixed freely.
KIV_INTERFACE(KIVIPDMPersistency, "")
class KIVIPDMPersistency : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetPersistencyMode(int mode) = 0;
  virtual HRESULT GetPersistencyMode(int& mode) = 0;
};

/// Asked of a document environment. Absent: its documents are not controlled.
KIV_INTERFACE(KIVIPDMDocEnvironment, "")
class KIVIPDMDocEnvironment : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetControlInterface(KIVUnicodeString& name) = 0;
};

/// Asked of the session. Absent: nothing is restricted. Each test writes `restricted`; a failure
/// means that it did not run.
KIV_INTERFACE(KIVIPDMProdSpecChecker, "")
class KIVIPDMProdSpecChecker : public virtual KIVBaseUnknown {
 public:
  virtual int IsActive() = 0;
  virtual HRESULT TestB(KIVIProduct_var& product, unsigned char& restricted) = 0;
  virtual HRESULT TestC(KIVIProduct_var& product, unsigned char& restricted) = 0;
  virtual HRESULT TestE(KIVIProduct_var& product, unsigned char& restricted) = 0;
};

/// Asked of the late type "PDMServices". Absent: the listing fails.
KIV_INTERFACE(KIVIPDMServices, "")
class KIVIPDMServices : public virtual KIVBaseUnknown {
 public:
  /// Identifiers of the documents that one points at; the selector "allpdm" means all managed ones.
  virtual HRESULT ListDocuments(KIVDocument* document, KIVListValKIVBaseUnknown_var& ids,
                                const char* selector) = 0;
  virtual HRESULT AreSame(KIVIDocId* first, KIVIDocId* second) = 0;
};

/// Tells the identifiers that objects have in data management. Before a component gets another
/// version of its reference, KIVPrdConciliator compares those of both. Asked of the late type
/// "QVEDataServices". Absent: the two references count as related.
KIV_INTERFACE(KIVIQVEDataServices, "")
class KIVIQVEDataServices : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetIdentifiers(const KIVListValKIVBaseUnknown_var& objects,
                                 std::vector<_SEQUENCE_octet>& identifiers) = 0;
};

/// Asked of the late type "KIVDocYBTRelocator". Absent: not connected.
KIV_INTERFACE(KIVIDocYBTRelocator, "")
class KIVIDocYBTRelocator : public virtual KIVBaseUnknown {
 public:
  virtual int IsConnected() = 0;
};

/// Asked of the late type "QVEYBTUniqueFileNameManager". Absent: a file goes by its own name.
KIV_INTERFACE(KIVIYBTUniqueFileNameManager, "")
class KIVIYBTUniqueFileNameManager : public virtual KIVBaseUnknown {
 public:
  virtual int IsActive() = 0;
  /// Whether the document goes by a unique name.
  virtual int IsManaged(KIVIDocId* document) = 0;
  virtual HRESULT GetUniqueName(KIVIDocId* document, KIVUnicodeString& name) = 0;
};

/// Asked of a document environment. Absent: cache files are looked up without its help.
KIV_INTERFACE(KIVICacheManager, "")
class KIVICacheManager : public virtual KIVBaseUnknown {
 public:
  /// One entry of each list for each identifier.
  virtual HRESULT GetDirectDocInfo(const KIVListValKIVBaseUnknown_var& ids,
                                   KIVListValKIVUnicodeString& first,
                                   KIVListValKIVUnicodeString& second,
                                   std::vector<KIVTime>& stamps) = 0;
};

class KIVPLMCheckRules {
 public:
  /// Whether a contextual link between the two objects is allowed. No rule forbids one: S_OK.
  static HRESULT CheckContextualLink(KIVBaseUnknown* pointing, KIVBaseUnknown* pointed,
                                     const KIVUnicodeString& kind);
};
