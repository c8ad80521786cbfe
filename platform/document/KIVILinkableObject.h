#pragma once

#include "platform/document/KIVBindParameters.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVINamingContext)

/// An object that a stored link can name: a feature, a container, a document or a shape.
KIV_INTERFACE(KIVILinkableObject, "")
class KIVILinkableObject : public virtual KIVBaseUnknown {
 public:
  /// A name for people. `kind` has no effect, here and in GetName_B.
  virtual KIVUnicodeString GetName(int kind) = 0;
  /// The stored link to this object (KIVStoredLinks.h); empty for a null object.
  virtual _SEQUENCE_octet GetName_B(int kind) = 0;

  /// Objects that have declared their interest in this one, for the session. Each is listed once.
  virtual void AddInverseLink(KIVBaseUnknown* source) = 0;
  virtual void RemoveInverseLink(KIVBaseUnknown* source) = 0;
  /// The objects that AddInverseLink was given, in a new list; null when there is none.
  virtual KIVListValKIVBaseUnknown_var* GetInverseLinks() = 0;

  /// The name of a geometry; empty for anything else.
  virtual _SEQUENCE_octet GetSymbolicLink() = 0;
  /// Finds objects below this one by name. With a reference for the caller; null when there is
  /// none.
  virtual KIVINamingContext* GetNamingContext(const char* name) = 0;
  /// Names the object within its document. `foreign` is 1 when a data-management system has given
  /// the identifier.
  virtual HRESULT GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) = 0;
  /// Null for an object outside documents. Constant time.
  virtual KIVDocument* GetDocument() = 0;
  /// Changes whenever the object does.
  virtual _SEQUENCE_octet GetLastModificationId() = 0;

  // What a data-management system keeps about the object. All empty without such a system.
  virtual _SEQUENCE_octet GetLocatorType() = 0;
  virtual _SEQUENCE_octet GetAdditionalInfos() = 0;
  virtual int ListSupportedAreasIdentifier(KIVListValKIVUnicodeString& areas, int& flag) = 0;
  virtual int IsAFilledArea(const KIVUnicodeString& area) = 0;
  virtual HRESULT FillArea(const KIVUnicodeString& area, const _SEQUENCE_octet& value,
                           int flag) = 0;
  virtual KIVUnicodeString GetStoredName(const KIVUnicodeString& area) = 0;
  virtual HRESULT ExternalBindPointedObjects(const _SEQUENCE_octet& name,
                                             const KIVBindParameters& parameters) = 0;
};
