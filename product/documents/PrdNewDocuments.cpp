#include "product/documents/PrdNewDocuments.h"

#include <utility>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "product/documents/PrdProductLinks.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"

namespace {

class NewDocumentRecord final : public KIVPrdSmallRecord {
 public:
  explicit NewDocumentRecord(KIVDocument* document) : m_document(document) {}
  void Redo() override {
    for (const KIVDocument_var& used : std::exchange(m_included, {})) {
      if (!used->IsNull()) PrdLinkInReplay(m_document, used);
    }
    m_document->SetDirty(1);
  }
  void Refuse() override {
    for (KIVDocument* const used : m_document->IsPointingAt()) {
      if (PrdWithdrawPartNumbers(m_document, used)) m_included.emplace_back(used);
    }
    m_document->SetDirty(0);
  }

 private:
  const KIVDocument_var m_document;
  /// After an undo: the documents whose part numbers were withdrawn. The redo links them again.
  std::vector<KIVDocument_var> m_included;
};

}  // namespace

void PrdRecordNewDocument(KIVDocument* document) {
  PrdRecordForUndo<NewDocumentRecord>(PrdGiveDocRootProduct(document), document);
}
