/*
 * The constructor reads the document's state and the destructor writes it back, the name first and
 * the flags after it. Name and dirty flag are compared first, so an unchanged one is not set
 * again.
 */
#include "product/clipboard/KIVPrdDocumentStateSaver.h"

#include "platform/document/KIVDocument.h"

KIVPrdDocumentStateSaver::KIVPrdDocumentStateSaver(KIVDocument* document) : m_document(document) {
  // The destructor tests for null too, so the unset members are never written.
  if (!document) return;
  m_isDirty = document->GetDirty();
  m_isSaved = document->IsSaved();
  m_storageName = document->StorageName();
  m_environment = document->GetDocEnvironment();
}

KIVPrdDocumentStateSaver::~KIVPrdDocumentStateSaver() {
  if (!m_document || m_document->IsNull()) return;
  // Giving a name marks every document that points here as changed.
  if (m_document->StorageName() != m_storageName) m_document->SetStorageName(m_storageName);
  if (m_document->GetDirty() != m_isDirty) m_document->SetDirty(m_isDirty);
  m_document->SetSaveFlag(m_isSaved);
  if (m_environment) m_document->SetDocEnvironment(m_environment);
}
