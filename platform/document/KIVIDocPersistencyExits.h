#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Lets a document type act around the reading and writing of its file. A failure code refuses
/// nothing.
KIV_INTERFACE(KIVIDocPersistencyExits, "")
class KIVIDocPersistencyExits : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ExecuteBeforeLoad(KIVDocument* document) = 0;
  /// The file is read; the document is not started up yet.
  virtual HRESULT ExecuteAfterLoad(KIVDocument* document) = 0;
  /// May still change features.
  virtual HRESULT ExecuteBeforeSave(KIVDocument* document) = 0;
  /// Follows every ExecuteBeforeSave, also when the file could not be written, or when a copy was
  /// written under another name. The document is dirty while its own file is not up to date.
  virtual HRESULT ExecuteAfterSave(KIVDocument* document) = 0;
};

/// The exits of the library that brings the document type. They run also when an application
/// answers the ones above for that type, and in a save after those: they see what these have
/// changed. The class is tied to the ones above too, with KIVMayAnswerExits as the condition.
KIV_INTERFACE(KIVIDocOwnExits, "")
class KIVIDocOwnExits : public KIVIDocPersistencyExits {};

/// Those of an application, if any.
KIVIDocPersistencyExits_var KIVFurtherExitsOf(const KIVDocument& document);
/// 0 while these are looked for.
int KIVMayAnswerExits(KIVBaseUnknown* document);
