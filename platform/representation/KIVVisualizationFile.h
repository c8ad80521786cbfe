#pragma once

#include <optional>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;
class KIVIDocId;

/// The triangles of a document in a file of their own: the eight bytes "KIVcgr1\n", the number of
/// triangles, then nine single-precision numbers for each; four bytes a number, little-endian.
/// KIVPrdRepServices::SeekInCache finds and makes these files.
class KIVVisualizationFile {
 public:
  /// The triangles of a part's default representation, or of all shapes of any other document. A
  /// failure leaves the path as it was.
  static HRESULT Write(KIVDocument& document, const KIVUnicodeString& path);
  /// Nothing for a file that is missing or damaged.
  static std::optional<std::vector<float>> Read(const KIVUnicodeString& path);

  /// The open visualization file of a document; null when none that is up to date is open.
  static KIVDocument* GetInSession(KIVIDocId* document);
  /// The same, but opens an existing one.
  static KIVDocument* Open(KIVIDocId* document);
};
