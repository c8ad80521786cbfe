#pragma once

// Interfaces that a data-management system answers, if there is one. Each comment names the object
// that is asked, and says what holds when it does not answer, which is the normal case.

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVIProduct)
class KIVTime;

/// Logs new components. Asked of a document; without an answer nothing is logged.
KIV_INTERFACE(KIVIPDMLog1, "")
class KIVIPDMLog1 : public virtual KIVBaseUnknown {
 public:
  virtual void LogCreation(KIVBaseUnknown* implementation, int mode) = 0;
};

/// Whether a pasted feature is entered in the log of data management (KIVIPDMLog1). Asked of that
/// feature; without an answer it is not entered.
KIV_INTERFACE(KIVIPDMLoggable, "")
class KIVIPDMLoggable : public virtual KIVBaseUnknown {
 public:
  virtual int IsLoggable() = 0;
};

/// How a document is stored. Asked of the document; without an answer the mode is 0, which allows
/// to unload it and to mix it with any others.
KIV_INTERFACE(KIVIPDMPersistency, "")
class KIVIPDMPersistency : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SetPersistencyMode(int mode) = 0;
  virtual HRESULT GetPersistencyMode(int& mode) = 0;
};

/// Who controls the documents of an environment. Asked of the document environment; without an
/// answer nobody does.
KIV_INTERFACE(KIVIPDMDocEnvironment, "")
class KIVIPDMDocEnvironment : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetControlInterface(KIVUnicodeString& name) = 0;
};

/// Restricts what may be done with a product. Asked of the session; without an answer nothing is
/// restricted. Each test writes `restricted`; a failure code means that the test could not be made.
KIV_INTERFACE(KIVIPDMProdSpecChecker, "")
class KIVIPDMProdSpecChecker : public virtual KIVBaseUnknown {
 public:
  virtual int IsActive() = 0;
  virtual HRESULT TestB(KIVIProduct_var& product, unsigned char& restricted) = 0;
  virtual HRESULT TestC(KIVIProduct_var& product, unsigned char& restricted) = 0;
  virtual HRESULT TestE(KIVIProduct_var& product, unsigned char& restricted) = 0;
};

/// Lists documents. Asked of the late type "PDMServices"; without an answer the listing fails.
KIV_INTERFACE(KIVIPDMServices, "")
class KIVIPDMServices : public virtual KIVBaseUnknown {
 public:
  /// Gives the identifiers of the documents at which `document` points. The selector "allpdm" means
  /// all that the system manages.
  virtual HRESULT ListDocuments(KIVDocument* document, KIVListValKIVBaseUnknown_var& ids,
                                const char* selector) = 0;
  virtual HRESULT AreSame(KIVIDocId* first, KIVIDocId* second) = 0;
};

/// Tells the identifiers that objects have in data management. Before a component gets another
/// version of its reference, KIVPrdConciliator compares those of both. Asked of the late type
/// "QVEDataServices"; without an answer the two references count as related.
KIV_INTERFACE(KIVIQVEDataServices, "")
class KIVIQVEDataServices : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetIdentifiers(const KIVListValKIVBaseUnknown_var& objects,
                                 std::vector<_SEQUENCE_octet>& identifiers) = 0;
};

/// Whether the session is connected to a data-management system. Asked of the late type
/// "KIVDocYBTRelocator"; without an answer it is not.
KIV_INTERFACE(KIVIDocYBTRelocator, "")
class KIVIDocYBTRelocator : public virtual KIVBaseUnknown {
 public:
  virtual int IsConnected() = 0;
};

/// Gives documents unique names. Asked of the late type "QVEYBTUniqueFileNameManager"; without an
/// answer a document has the name of its file.
KIV_INTERFACE(KIVIYBTUniqueFileNameManager, "")
class KIVIYBTUniqueFileNameManager : public virtual KIVBaseUnknown {
 public:
  virtual int IsActive() = 0;
  /// Whether the document has a unique name.
  virtual int IsManaged(KIVIDocId* document) = 0;
  virtual HRESULT GetUniqueName(KIVIDocId* document, KIVUnicodeString& name) = 0;
};

/// Helps to find visualization files. Asked of a document environment; without an answer they are
/// found without help.
KIV_INTERFACE(KIVICacheManager, "")
class KIVICacheManager : public virtual KIVBaseUnknown {
 public:
  /// Each list gets one entry for each identifier.
  virtual HRESULT GetDirectDocInfo(const KIVListValKIVBaseUnknown_var& ids,
                                   KIVListValKIVUnicodeString& first,
                                   KIVListValKIVUnicodeString& second,
                                   std::vector<KIVTime>& stamps) = 0;
};

class KIVPLMCheckRules {
 public:
  /// Whether a contextual link between the two objects is allowed. There is no rule against any:
  /// always S_OK.
  static HRESULT CheckContextualLink(KIVBaseUnknown* pointing, KIVBaseUnknown* pointed,
                                     const KIVUnicodeString& kind);
};
