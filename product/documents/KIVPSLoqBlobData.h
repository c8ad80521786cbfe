#pragma once

#include <string>

#include "product/interfaces/KIVPrdTypes.h"

class KIVDocument;

/// A document as the data-management side hands it over: its content, or the path of its file.
class KIVPSLoqBlobData {
 public:
  KIVPSLoqBlobData() = default;

  /// Copies the bytes. `type` is the document type.
  KIVPSLoqBlobData(const void* bytes, int size, const KIVUnicodeString& type);

  virtual ~KIVPSLoqBlobData() = default;

  /// Opens the document; null on failure. In mode 0 the bytes are its content and are first written
  /// to the file `name`.`type`; a failed write leaves the former file. In any other mode they are
  /// its path, which `name` receives; a file "x-.kivproduct" is first renamed "x-.KIVPart". Neither
  /// replaces the file of an open document by another content: null then. A type that holds a path
  /// separator opens nothing.
  KIVDocument* BuildDocument(KIVUnicodeString& name, int mode);

 private:
  KIVDocument* Open(const KIVUnicodeString& path) const;

  std::string m_bytes;
  KIVUnicodeString m_type;
};

/// The name of the value; empty for an unknown one.
KIVUnicodeString PrintStatus(KIVPSLoqStatus status);
KIVUnicodeString PrintUUIdKind(KIVUUIdKind kind);
