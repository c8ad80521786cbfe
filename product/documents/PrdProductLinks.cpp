#include "product/documents/PrdProductLinks.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRemoval.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"

namespace {

/// Call it before `pointing` is linked to `pointed`. With the new link, the documents may form a
/// ring, whose part numbers cannot be joined. Only a reference in `pointed` that was kept for the
/// clipboard can still lead back to `pointing`, since a component that does so is refused earlier.
/// Such a reference could not be placed any more, so it is deleted.
void OpenRing(KIVDocument* pointing, KIVDocument* pointed) {
  const KIVIProduct_var user = PrdGiveDocRootProduct(pointing);
  const KIVHybridNameServer_var including = PrdPartNumberServerOf(user);
  const KIVHybridNameServer_var included = PrdPartNumberServerOf(PrdGiveDocRootProduct(pointed));
  if (!including || !included || !including->AnswersTo(included)) return;

  KIVListPtrKIVIAlias roots;
  (void)included->Dump(roots);
  std::unordered_set<KIVIContainer_var> containers;
  for (const KIVISpecObject_var root : roots) containers.insert(root->GetFeatContainer());
  for (const KIVIContainer_var& container : containers) PrdRemoveUnplacedUsers(container, user);
}

/// Reports clashing part numbers of the document, once the undo or redo is over.
class ClashReport final : public KIVPrdModification {
 public:
  explicit ClashReport(KIVDocument* document) : m_document(document) {}
  void ReplayUndo() override {
    (void)KIVPrdDocServices::CheckAndReportPartNumberConflicts(m_document);
  }

 private:
  KIVDocument* const m_document;
};

/// Links the documents without an undo record. False when part numbers clash.
bool Link(KIVDocument* pointing, KIVDocument* pointed) {
  const HRESULT result = KIVPrdDocServices::AddProductLink(pointing, pointed, /*recordUndo=*/0);
  KIVPrdPrivateServices::ReleaseError(result);
  return SUCCEEDED(result);
}

class AbsentLinkRecord final : public KIVPrdSmallRecord {
 public:
  AbsentLinkRecord(KIVDocument* pointing, const KIVUnicodeString& path)
      : m_pointing(pointing), m_path(path) {}

  void Redo() override {
    if (KIVDocument* const pointed = Pointed()) PrdLinkInReplay(m_pointing, pointed);
  }
  void Refuse() override {
    if (KIVDocument* const pointed = Pointed()) PrdUnlinkWhenUnused(m_pointing, pointed);
  }

 private:
  KIVDocument* Pointed() const { return KIVDocumentServices::GetDocumentInSession(m_path); }

  KIVDocument* const m_pointing;
  const KIVUnicodeString m_path;
};

}  // namespace

void PrdLinkBeforeUse(KIVDocument* pointing, KIVDocument* pointed) {
  if (!pointing || !pointed) return;
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) return;
  OpenRing(pointing, pointed);
  KIVPrdPrivateServices::ReleaseError(
      KIVPrdDocServices::AddProductLink(pointing, pointed, /*recordUndo=*/1));
}

void PrdLinkBeforeUse(KIVDocument* pointing, const KIVUnicodeString& path) {
  PrdRecordForUndo<AbsentLinkRecord>(PrdGiveDocRootProduct(pointing), pointing, path);
}

void PrdUnlinkWhenUnused(KIVDocument* pointing, KIVDocument* pointed) {
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) return;
  KIVPrdPrivateServices::ReleaseError(
      KIVPrdDocServices::RemoveProductLink(pointing, pointed, /*recordUndo=*/1));
}

void PrdLinkUnchecked(KIVDocument* pointing, KIVDocument* pointed) {
  if (Link(pointing, pointed)) return;
  (void)KIVPrdDocServices::CheckAndReportPartNumberConflicts(pointing);
}

void PrdLinkInReplay(KIVDocument* pointing, KIVDocument* pointed) {
  if (Link(pointing, pointed)) return;
  KIVPrdModification::AddUndoRedoModification(pointing, KIVNew<ClashReport>(pointing), PrdUndo);
}
