#include "product/documents/PrdNewDocuments.h"

#include "platform/document/KIVDocument.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"

namespace {

class NewDocumentRecord final : public KIVPrdSmallRecord {
 public:
  explicit NewDocumentRecord(KIVDocument* document) : m_document(document) {}
  void Redo() override { m_document->SetDirty(1); }
  void Refuse() override { m_document->SetDirty(0); }

 private:
  const KIVDocument_var m_document;
};

}  // namespace

void PrdRecordNewDocument(KIVDocument* document) {
  PrdRecordForUndo<NewDocumentRecord>(PrdGiveDocRootProduct(document), document);
}
