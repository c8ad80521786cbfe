#pragma once

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"

/// Notes name, flags and environment of a document that is about to be duplicated, and restores
/// them at the end of the scope. Takes null too.
class KIVPrdDocumentStateSaver {
 public:
  explicit KIVPrdDocumentStateSaver(KIVDocument* document);
  virtual ~KIVPrdDocumentStateSaver();
  KIVPrdDocumentStateSaver(const KIVPrdDocumentStateSaver&) = delete;
  KIVPrdDocumentStateSaver& operator=(const KIVPrdDocumentStateSaver&) = delete;

 private:
  KIVDocument* const m_document;
  bool m_isDirty = false;
  bool m_isSaved = false;
  KIVUnicodeString m_storageName;
  KIVIDocEnvironment_var m_environment;
};
