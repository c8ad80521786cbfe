#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Lets a document type act around the reading and writing of its file. After a failure code the
/// reading or writing goes on all the same.
KIV_INTERFACE(KIVIDocPersistencyExits, "")
class KIVIDocPersistencyExits : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ExecuteBeforeLoad(KIVDocument* document) = 0;
  /// Called when the file is read, before the document starts up.
  virtual HRESULT ExecuteAfterLoad(KIVDocument* document) = 0;
  /// Called before the file is written; may still change features.
  virtual HRESULT ExecuteBeforeSave(KIVDocument* document) = 0;
  /// Follows every ExecuteBeforeSave, also when the file could not be written, or when a copy was
  /// written under another name. The document is dirty while its own file is not up to date.
  virtual HRESULT ExecuteAfterSave(KIVDocument* document) = 0;
};

/// Answered by the library that brings the document type. Its functions are called also when an
/// application answers KIVIDocPersistencyExits for that type; in a save they are called after those
/// of the application, and so see what these have changed. The class that answers this interface
/// answers KIVIDocPersistencyExits too, through KIV_TIE_IF with the condition KIVMayAnswerExits.
KIV_INTERFACE(KIVIDocOwnExits, "")
class KIVIDocOwnExits : public KIVIDocPersistencyExits {};

/// The KIVIDocPersistencyExits that an application answers for the document; empty when none does.
KIVIDocPersistencyExits_var KIVFurtherExitsOf(const KIVDocument& document);
/// The condition for KIV_TIE_IF under which a class that answers KIVIDocOwnExits answers
/// KIVIDocPersistencyExits too. It is 0 while KIVFurtherExitsOf looks for the answer of an
/// application, which that class would hide.
int KIVMayAnswerExits(KIVBaseUnknown* document);
