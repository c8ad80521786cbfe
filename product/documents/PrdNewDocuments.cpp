/*
 * Lets undo and redo switch a new document between used and unused: a small record, made once per
 * call, sets the dirty flag and the state of the part number server together.
 */
#include "product/documents/PrdNewDocuments.h"

#include "platform/document/KIVDocument.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"

namespace {

class NewDocumentRecord final : public KIVPrdSmallRecord {
 public:
  explicit NewDocumentRecord(KIVDocument* document) : m_document(document) {}
  void Redo() override { SetUndone(false); }
  void Refuse() override { SetUndone(true); }

 private:
  void SetUndone(bool isUndone) {
    m_document->SetDirty(!isUndone);
    const KIVHybridNameServer_var server = PrdPartNumberServerOf(PrdGiveDocRootProduct(m_document));
    // The server is looked up at each replay; without one, only the dirty flag changes.
    if (server) server->SetUndone(isUndone);
  }

  const KIVDocument_var m_document;
};

}  // namespace

void PrdRecordNewDocument(KIVDocument* document) {
  PrdRecordForUndo<NewDocumentRecord>(PrdGiveDocRootProduct(document), document);
}
