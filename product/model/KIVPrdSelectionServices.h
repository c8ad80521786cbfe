#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// The types of file that can be inserted as components, gathered from the resource catalogs of all
/// extractors. Methods, descriptions and extensions run in parallel. A null list is made and
/// belongs to the caller; any other is appended to.
class KIVPrdSelectionServices {
 public:
  static HRESULT GetAllMethods(KIVListValKIVUnicodeString*& methods);
  static HRESULT GetAllDescriptions(KIVListValKIVUnicodeString*& descriptions);
  static HRESULT GetPathExtensions(KIVListValKIVUnicodeString*& extensions);

  /// The descriptions of the file types that their catalogs mark as exposed.
  static HRESULT GetAllDescriptionsForVolatileExposedMode(
      KIVListValKIVUnicodeString*& descriptions);
  static HRESULT GetPathExtensionsForVolatileExposedMode(KIVListValKIVUnicodeString*& extensions);

  /// Gives the method of a file type: a name such as "Shapes", by which GetExtractor finds it.
  /// E_FAIL when no type has both this description and this extension.
  static HRESULT GetMethod(const KIVUnicodeString& description, const KIVUnicodeString& extension,
                           KIVUnicodeString& method);

  /// With a reference.
  static HRESULT GetExtractor(const KIVUnicodeString& methodOrExtension,
                              KIVIProductFileSelection*& extractor);

  /// The file extensions in the catalog of one extractor, in a new list.
  static HRESULT InitTypesList(const KIVString& catalog, KIVListValKIVUnicodeString*& extensions);
};
