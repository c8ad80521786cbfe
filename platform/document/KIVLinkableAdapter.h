#pragma once

#include "platform/document/KIVILinkableObject.h"

/// Implements KIVILinkableObject for an object that is no geometry and of which no data-management
/// system knows. A derived class gives the names and the document.
class KIVLinkableAdapter : public KIVILinkableObject {
 public:
  /// The inverse links are data of the component (KIVInverseLinks), so this class has none.
  void AddInverseLink(KIVBaseUnknown* source) override;
  void RemoveInverseLink(KIVBaseUnknown* source) override;
  KIVListValKIVBaseUnknown_var* GetInverseLinks() override;
  _SEQUENCE_octet GetSymbolicLink() override;
  /// The component's own KIVINamingContext.
  KIVINamingContext* GetNamingContext(const char* name) override;
  /// The bytes of the component's KIVIUuid.
  HRESULT GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) override;
  /// The time stamp of the document.
  _SEQUENCE_octet GetLastModificationId() override;
  _SEQUENCE_octet GetLocatorType() override;
  _SEQUENCE_octet GetAdditionalInfos() override;
  int ListSupportedAreasIdentifier(KIVListValKIVUnicodeString& areas, int& flag) override;
  int IsAFilledArea(const KIVUnicodeString& area) override;
  HRESULT FillArea(const KIVUnicodeString& area, const _SEQUENCE_octet& value, int flag) override;
  KIVUnicodeString GetStoredName(const KIVUnicodeString& area) override;
  HRESULT ExternalBindPointedObjects(const _SEQUENCE_octet& name,
                                     const KIVBindParameters& parameters) override;
};
