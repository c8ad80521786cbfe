// A product link exists between two documents when one uses the root product of the other. It is
// not stored as a feature. Linked documents are undone together, share providers, and keep their
// part numbers unique.

#include "product/documents/KIVPrdDocServices.h"

#include "platform/command/KIVRecord.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/KIVProdLinksModif.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVEPrdProvidersCalls.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

/// Undo record for the link from a product's document to the document of a shape.
class KIVShapeLinksModif final : public KIVPrdSmallRecord {
  KIV_CLASS(KIVShapeLinksModif)

 public:
  KIVShapeLinksModif(KIVDocument* product, KIVDocument* shape, bool added)
      : m_product(product), m_shape(shape), m_wasAdded(added) {}

  void Redo() override { SetLinked(m_wasAdded); }
  void Refuse() override { SetLinked(!m_wasAdded); }

 private:
  // An undo has nobody to report to, so a failure leaves no error behind.
  void SetLinked(bool linked) const {
    if (!m_product || !m_shape) return;
    KIVPrdPrivateServices::ReleaseError(
        linked ? KIVPrdDocServices::AddProductLink(m_product, m_shape, 0)
               : KIVPrdDocServices::RemoveProductLink(m_product, m_shape, 0));
  }

  const KIVDocument_var m_product, m_shape;
  const bool m_wasAdded;
};

KIV_DEFINE_CLASS(KIVShapeLinksModif, KIVSpecModification, KIVImplementation)

namespace {

/// The container of the document's root product; empty without a root product.
KIVIContainer_var RootContainerOf(KIVDocument* document) {
  const KIVISpecObject_var root = PrdGiveDocRootProduct(document);
  return root ? root->GetFeatContainer() : nullptr;
}

template <class Record>
void RecordLink(KIVDocument* pointing, KIVDocument* pointed, bool added) {
  const KIVISpecObject_var root = PrdGiveDocRootProduct(pointing);
  PrdRecordForUndo<Record>(root, pointing, pointed, added);
}

/// Removes the part numbers of `pointed` from the name server of `pointing`. False when the name
/// servers of the two were not linked.
bool PartPartNumbers(KIVDocument* pointing, KIVDocument* pointed) {
  const KIV_var<KIVHybridNameServer> included = PrdNameServerOf(RootContainerOf(pointed));
  KIVListPtrKIVIAlias names;
  if (!included || FAILED(included->Dump(names)) || names.IsEmpty()) return false;

  const KIVICollectionAlias_var collection = RootContainerOf(pointing);
  const KIVINameServer_var including = PrdNameServerOf(collection);
  if (!including || !included->HasSuperSet(including)) return false;
  (void)included->RemoveSuperSet(including);
  for (KIVIAlias* const name : names) (void)collection->RemoveObject(name);
  return true;
}

/// Links that close a ring of documents. For such a link, the name server of `pointing` cannot take
/// in the part numbers of `pointed`.
struct LinksInRings {
  std::vector<std::pair<KIVDocument_var, KIVDocument_var>> links;
};

/// For each link that no longer closes a ring, lets the name server of `pointing` take in the part
/// numbers of `pointed`.
void JoinLinksInRings() {
  for (const auto& [pointing, pointed] : std::exchange(KIVSessionState<LinksInRings>().links, {})) {
    if (pointing->IsNull() || pointed->IsNull()) continue;
    if (FAILED(KIVPrdDocServices::IsDocUsedAsProduct(pointing, pointed))) continue;
    const KIVHybridNameServer_var including = PrdNameServerOf(RootContainerOf(pointing));
    if (including && including->AnswersTo(PrdNameServerOf(RootContainerOf(pointed)))) {
      KIVSessionState<LinksInRings>().links.emplace_back(pointing, pointed);
    } else {
      KIVPrdPrivateServices::ReleaseError(KIVPrdDocServices::AddProductLink(pointing, pointed, 0));
    }
  }
}

}  // namespace

HRESULT KIVPrdDocServices::AddProductLink(KIVDocument* pointing, KIVDocument* pointed,
                                          unsigned char recordUndo) {
  if (pointing == pointed) return S_OK;
  if (!pointing) return E_FAIL;
  pointing->AddDocForUndo(pointed);
  if (const KIVEPrdProvidersCalls_var providers = pointed) {
    providers->DeclareAllProvidersToPointingDocument(pointing);
  }

  const KIVIContainer_var included = RootContainerOf(pointed);
  const KIVIContainer_var including = RootContainerOf(pointing);
  if (!included || !including) return S_OK;
  const KIVICollectionAlias_var partNumbers(including);
  const HRESULT result =
      partNumbers ? partNumbers->AddSubset(KIVICollectionAlias_var(included)) : E_NOINTERFACE;
  const KIVHybridNameServer_var server = PrdNameServerOf(included);
  if (server && !server->HasSuperSet(PrdNameServerOf(including))) {
    KIVSessionState<LinksInRings>().links.emplace_back(pointing, pointed);
  }
  if (recordUndo) RecordLink<KIVProdLinksModif>(pointing, pointed, true);
  return result;
}

HRESULT KIVPrdDocServices::RemoveProductLink(KIVDocument* pointing, KIVDocument* pointed,
                                             unsigned char recordUndo) {
  if (!pointing) return E_FAIL;
  const bool wasJoined = pointing->IsDocForUndo(pointed);
  pointing->RemoveDocForUndo(pointed);
  if (const KIVEPrdProvidersCalls_var providers = pointed) {
    providers->WithdrawAllProvidersFrom(pointing);
  }
  const bool hadPartNumbers = PartPartNumbers(pointing, pointed);
  JoinLinksInRings();
  if (recordUndo && (wasJoined || hadPartNumbers)) {
    RecordLink<KIVProdLinksModif>(pointing, pointed, false);
  }
  return hadPartNumbers ? S_OK : PrdFailure();
}

HRESULT KIVPrdDocServices::AddSaveShapeLink(KIVDocument* pointing, KIVDocument* pointed,
                                            unsigned char recordUndo) {
  if (pointing == pointed) return S_OK;
  if (!pointing) return E_FAIL;
  pointing->AddDocForUndo(pointed);
  if (recordUndo) RecordLink<KIVShapeLinksModif>(pointing, pointed, true);
  return S_OK;
}

HRESULT KIVPrdDocServices::RemoveSaveShapeLink(KIVDocument* pointing, KIVDocument* pointed,
                                               unsigned char recordUndo) {
  if (!pointing) return E_FAIL;
  pointing->RemoveDocForUndo(pointed);
  if (recordUndo) RecordLink<KIVShapeLinksModif>(pointing, pointed, false);
  return S_OK;
}

HRESULT KIVPrdDocServices::ProductLinkVerify(KIVDocument* pointing, KIVDocument* pointed) {
  if (!PrdGiveDocRootProduct(pointed)) return S_FALSE;
  if (pointing == pointed) return PrdFailure();

  const bool isUsed = SUCCEEDED(IsDocUsedAsProduct(pointing, pointed));
  const HRESULT result =
      isUsed ? AddProductLink(pointing, pointed, 0) : RemoveProductLink(pointing, pointed, 0);
  if (SUCCEEDED(result)) return S_OK;
  KIVPrdPrivateServices::ReleaseError(result);
  return isUsed ? result : S_OK;
}

// Whether `pointing` has a component made from the root of `pointed`. Only direct use counts: the
// components of a sub-assembly belong to the sub-assembly's document, which has a link of its own
// to theirs.
HRESULT KIVPrdDocServices::IsDocUsedAsProduct(KIVDocument* pointing, KIVDocument* pointed) {
  if (!pointing || !pointed) return E_UNEXPECTED;
  if (pointing == pointed) return S_OK;
  const KIVBaseUnknown_var root = PrdFirstRootOf(pointed);
  if (root && KIVSpecStructure::HasInstanceIn(root, pointing)) return S_OK;
  return KIVIProduct_var(root) ? E_UNEXPECTED : S_OK;
}

HRESULT KIVPrdDocServices::CheckAndReportPartNumberConflicts(KIVDocument* document) {
  if (!PrdPartNumberCheck() || KIVScriptIsReplaying()) return S_OK;
  const KIVIProduct_var root = PrdGiveDocRootProduct(document);
  if (!root) return E_NOINTERFACE;
  const KIVHybridNameServer_var own = PrdPartNumberServerOf(root);
  if (!own) return S_OK;
  bool hasConflicts = false;
  for (const KIVHybridNameServer_var& server : own->ListUpward()) {
    KIVListPtrKIVIAlias* conflicts = nullptr;
    if (FAILED(server->GetConflict(conflicts))) continue;
    hasConflicts = true;
    for (KIVIAlias* const each : *conflicts) {
      const KIVDocument* const home = PrdDocumentOf(each);  // none: a program has entered it
      const KIVUnicodeString name = each->GetAlias();
      PrdReportPartNumberConflict(name, home ? home->StorageName() : "",
                                  server->FindRival(name, each).file);
    }
  }
  return hasConflicts ? E_FAIL : S_OK;
}

HRESULT KIVPrdDocServices::HandleUndoLink(KIVDocument* pointing, KIVDocument* pointed) {
  if (!IsDisableMultiEditorUndoActive() || !pointing || !pointed) return S_OK;
  const auto warning = PrdNewError<KIVInputError>("ProductERR_666", {}, {pointed->displayName()});
  warning->SetInformationOnErrorType(3);
  (void)KIVError::KIVSetLastError(warning);
  pointing->RemoveDocForUndo(pointed);
  return S_OK;
}

unsigned char KIVPrdDocServices::IsDisableMultiEditorUndoActive() {
  return KIVIsEnvSetOnce("PS_DisableMultiEditorUndo");
}
