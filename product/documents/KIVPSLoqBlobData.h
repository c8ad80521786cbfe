#pragma once

#include <string>

#include "product/interfaces/KIVPrdTypes.h"

class KIVDocument;

/// A document as it comes from data management: as its content, or as the path of its file.
class KIVPSLoqBlobData {
 public:
  KIVPSLoqBlobData() = default;

  /// Copies the bytes. `type` is the document type.
  KIVPSLoqBlobData(const void* bytes, int size, const KIVUnicodeString& type);

  virtual ~KIVPSLoqBlobData() = default;

  /// Opens the document; null on failure. In mode 0 the bytes are its content. They are first
  /// written to the file `name`.`type`, and when that fails, the former file stays. In any other
  /// mode the bytes are the path of the file, and `name` receives it. Data management hands parts
  /// over as files whose names end in "-.kivproduct"; such a file is first renamed, to "-.KIVPart".
  /// Null also when the file of an open document would be replaced, and when the type contains a
  /// path separator.
  KIVDocument* BuildDocument(KIVUnicodeString& name, int mode);

 private:
  KIVDocument* Open(const KIVUnicodeString& path) const;

  std::string m_bytes;
  KIVUnicodeString m_type;
};

/// The name of the value; empty for an unknown one.
KIVUnicodeString PrintStatus(KIVPSLoqStatus status);
KIVUnicodeString PrintUUIdKind(KIVUUIdKind kind);
