#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// The types of file that can be inserted as components. Each extractor (KIVIProductFileSelection),
/// which makes products from files, lists its types in a resource catalog. The lists of methods,
/// descriptions and extensions have one entry for each type, in the same order. A null list is made
/// and belongs to the caller; any other is appended to.
class KIVPrdSelectionServices {
 public:
  static HRESULT GetAllMethods(KIVListValKIVUnicodeString*& methods);
  static HRESULT GetAllDescriptions(KIVListValKIVUnicodeString*& descriptions);
  static HRESULT GetPathExtensions(KIVListValKIVUnicodeString*& extensions);

  /// The descriptions of the file types that their catalogs mark as exposed.
  static HRESULT GetAllDescriptionsForVolatileExposedMode(
      KIVListValKIVUnicodeString*& descriptions);
  static HRESULT GetPathExtensionsForVolatileExposedMode(KIVListValKIVUnicodeString*& extensions);

  /// The method of the file type that has both this description and this extension. E_FAIL when
  /// there is none.
  static HRESULT GetMethod(const KIVUnicodeString& description, const KIVUnicodeString& extension,
                           KIVUnicodeString& method);

  /// The extractor for a method or a file extension. The caller has to release it.
  static HRESULT GetExtractor(const KIVUnicodeString& methodOrExtension,
                              KIVIProductFileSelection*& extractor);

  /// The file extensions in the catalog of one extractor, in a new list.
  static HRESULT InitTypesList(const KIVString& catalog, KIVListValKIVUnicodeString*& extensions);
};
