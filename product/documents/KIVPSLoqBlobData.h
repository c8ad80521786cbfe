#pragma once

#include "product/interfaces/KIVPrdTypes.h"

class KIVDocument;

/// A document as the data-management side hands it over: its content, or the path of its file.
class KIVPSLoqBlobData {
 public:
  KIVPSLoqBlobData();

  /// Copies the bytes. `type` is the document type.
  KIVPSLoqBlobData(const void* bytes, int size, const KIVUnicodeString& type);

  virtual ~KIVPSLoqBlobData();

  /// Opens the document; null on failure. In mode 0 the bytes are its content and are first written
  /// to the file `name`.`type`.
  KIVDocument* BuildDocument(KIVUnicodeString& name, int mode);
};

/// The name of the value; empty for an unknown one.
KIVUnicodeString PrintStatus(KIVPSLoqStatus status);
KIVUnicodeString PrintUUIdKind(KIVUUIdKind kind);
