#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/PrdContextsAt.h"
#include "product/documents/PrdProductLinks.h"
#include "product/errors/KIVProductLogError.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRemoval.h"
#include "product/model/PrdRoots.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

/// The document of the sub-assembly or part that this component places, when it is another than the
/// component's own. Null for a copy, since only its original in the father's reference places
/// something.
KIVDocument* DocumentPlacedBy(const KIVIProduct_var& product) {
  if (SUCCEEDED(product->IsReference()) || KIVSpecCopies::IsCopy(KIVISpecObject_var(product))) {
    return nullptr;
  }
  const KIVIProduct_var reference = product->GetReferenceProduct();
  KIVDocument* const document = PrdDocumentOf(reference);
  const bool isOther = document && document != PrdDocumentOf(product);
  return isOther && KIVPrdIsItARootProduct(reference) ? document : nullptr;
}

/// Undo record for the removal of a component whose document is closed. The document may be open
/// when the user undoes, and the link to it must then be added, and removed again by a redo. One
/// record stands before the removal and one behind it.
class AbsentRemovalRecord final : public KIVPrdSmallRecord {
 public:
  explicit AbsentRemovalRecord(const KIVIProduct_var& component) : m_component(component) {}

  void Refuse() override {
    if (m_component->IsNull()) return;
    if (KIVDocument* const placed = DocumentPlacedBy(m_component)) {
      PrdLinkInReplay(PrdDocumentOf(m_component), placed);
    }
  }

  void Redo() override {
    if (!m_component->IsNull()) {
      m_document = PrdDocumentOf(m_component);
      m_placed = DocumentPlacedBy(m_component);
    } else if (const KIVDocument_var placed = std::exchange(m_placed, nullptr)) {
      PrdUnlinkWhenUnused(m_document, placed);
    }
  }

 private:
  const KIVIProduct_var m_component;
  KIVDocument* m_document = nullptr;
  KIVDocument_var m_placed;
};

using AbsentRemovals = std::vector<KIV_var<AbsentRemovalRecord>>;

/// The undo records for the removal of the product and, when it is a reference, of its components.
/// A redo removes the components together with the reference, so their records have to stand around
/// the removal of the reference.
AbsentRemovals AbsentRemovalsOf(const KIVIProduct_var& product) {
  AbsentRemovals records;
  const auto addIfAbsent = [&](const KIVIProduct_var& component) {
    if (KIVSpecCopies::IsCopy(KIVISpecObject_var(component))) return;
    if (!component->GetReferenceProduct())
      records.push_back(KIVNew<AbsentRemovalRecord>(component));
  };
  addIfAbsent(product);
  if (SUCCEEDED(product->IsReference())) {
    const KIVISpecAttrAccess_var attributes(product);
    for (const KIVIProduct_var component :
         TakeList(attributes->ListValues(kPrdKeys.ASMPRODUCT_Component, "KIVIProduct"))) {
      addIfAbsent(component);
    }
  }
  return records;
}

/// Queues all objects that point at the product, which is about to go. When the queue is delivered,
/// at the latest at the end of the transaction, each finds another target or is deleted.
void WarnPointingObjects(const KIVIProduct_var& product) {
  for (auto users = PrdListPointing(product); !users.empty(); users.pop_back()) {
    KIVGetConnectorEventDispatcher()->AddConnection(users.back(), PrdReconnectOrGo, nullptr);
  }
}

}  // namespace

/// Ends a product, whether the user deletes it or its document closes: removes the product's names
/// and links, then its feature. This runs for each occurrence in memory, so it asks only for
/// extensions that exist already.
class KIVAsmPartLifeCycleExt final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVAsmPartLifeCycleExt)

 public:
  void remove(int mode) override {
    const KIVIProduct_var product(this);
    if (mode != 0) {
      Close(product, mode);
    } else if (!IsNull()) {
      PrdBreakPathsAt(product, [&] { Delete(product); });
    }
  }

 private:
  void Delete(const KIVIProduct_var& product) {
    if (!KIVPrdRootReplacement::IsOpen() && KIVPrdIsItARootProduct(product)) {
      return KIVProductLogError().ProductLogAbend();
    }
    KIVDocument* const document = PrdDocumentOf(product);
    KIVDocument* const placed = DocumentPlacedBy(product);

    if (const KIVIPDMLog_var log{document}) (void)log->LogRemoval(GetImpl());
    WarnPointingObjects(product);
    (void)KIVPrdVCtorsServices::BreakVirtualLinks(product, 0, 1, 1);
    // This query makes the KIVIAlias extension of the product. At the removal that extension gives
    // up the product's name, and at an undo it takes the name back.
    const KIVIAlias_var name(product);
    KIVSpecTransaction* const step = KIVSpecGetDocumentTransaction(document);
    const auto absent = step ? AbsentRemovalsOf(product) : AbsentRemovals();
    const auto designedHere = PrdListInputsSeenFrom(product);
    for (const auto& record : absent) (void)step->Register(record);
    RemoveFeature(0);
    for (const auto& record : absent) (void)step->Register(record);
    for (const KIVPrdInputAdapter_var& input : designedHere) {
      input->WatchAgain();
      PrdFollowPathAfterUndo(input);
    }
    if (document && placed) PrdUnlinkWhenUnused(document, placed);
  }

  void Close(const KIVIProduct_var& product, int mode) {
    (void)KIVPrdVCtorsServices::RemoveVCtors(product);
    if (const auto links = KIVIPrdInverseLink_var::Existing(this)) {
      (void)links->RemoveAllInverseLinks();
    }
    RemoveFeature(mode);
  }

  void RemoveFeature(int mode) {
    KIVSpecLifeCycleObjectExt::remove(mode);
    if (const auto names = KIVICollectionAlias_var::Existing(this)) {
      (void)names->RemoveNameServer();
    }
  }
};

KIV_DEFINE_CLASS(KIVAsmPartLifeCycleExt, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(LifeCycleObject, KIVAsmPartLifeCycleExt)
