#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

class KIVDocument;
class KIVIDocId;
class KIVIPrdRepresentation;
class KIVTime;

/// What SeekInCache returns when it could not write the file. SUCCEEDED() is true for it.
inline constexpr HRESULT KIVCacheRefused = static_cast<HRESULT>(0x00280000);

class KIVPrdRepServices {
 public:
  /// The document of a shape; null while it is not in session. Loads nothing.
  static KIVDocument* GetDocumentInSession(const KIVIPrdRepresentation* representation, int shape);

  /// Appends one feature for each shape that is loaded, or may be loaded by the load rule
  /// (KIVIPrdRepresentation): the shape when it is a feature, else the first root of its document.
  static HRESULT ListShapeAndRoots(KIVIPrdRepresentation* representation,
                                   KIVListValKIVBaseUnknown_var& list);

  /// Finds the visualization file of a stored document; `kind` is "cgr". The file lies beside the
  /// document and is named `<document file>.YYYY-MM-DD-hh-mm-ss.cgr` after the document's time
  /// stamp (when its content last changed), so the file of an earlier state is never found. With
  /// `produce` a missing one is made, which opens the document for a moment, and the outdated ones
  /// are deleted.
  ///
  /// S_OK: `path` is a new text (delete[]); in every other case it is null. E_FAIL: there is no
  /// file. E_NOINTERFACE: documents of that type never have one. KIVCacheRefused: it cannot be
  /// written. `stamp` is the document's time stamp; when null, it is read from the document's file.
  /// `idText` has no effect.
  static HRESULT SeekInCache(KIVIDocId* document, const char* kind, char*& path, int produce,
                             const KIVUnicodeString& idText, const KIVTime* stamp);
  /// Does what SeekInCache does, for a caller who knows the document's time stamp. The texts have
  /// no effect.
  static HRESULT SeekInCacheDirectDocInfoAccess(KIVIDocId* document, const char* kind, char*& path,
                                                int produce, const KIVUnicodeString& idText,
                                                const KIVTime& stamp,
                                                const KIVUnicodeString& second,
                                                const KIVUnicodeString& first);
};
