// Switches a structure to a work mode. First collects its references, and in the end shows their
// instances again. In between, a change to "VisuMode" hides the instances and unloads the
// documents; one to a design mode loads the documents first, and then hides the instances.

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVDrawing.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/events/PrdSynchronizationServices.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/KIVPrdLoadEventDispatcher.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/PrdArrivals.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdMemoryControl.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/loading/PrdPictures.h"
#include "product/loading/PrdRelinkAfterLoad.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/update/KIVPrdUpdateServices.h"

namespace {

/// Connects the product to the views. This also activates its representation, so it is done without
/// a view too.
void ConnectToViews(const KIVIProductInSession_var& product) {
  if (!product || KIVPrdDevelFlags::EnableMireltComposer()) return;
  product->ConnectAndVisualize(nullptr, 0, 0);
}

/// The publications of the products.
KIVListValKIVBaseUnknown_var ListPublications(const KIVListValKIVBaseUnknown_var& products) {
  KIVListValKIVBaseUnknown_var publications;
  for (const KIVIProduct_var product : products) {
    for (const KIVIConnector_var connector : TakeList(GetConnectorsFromProduct(product))) {
      publications.Append(TakeList(PrdGiveInverseLinkObjects(connector, "KIVIPrdPublication")));
    }
  }
  return publications;
}

/// Their icons tell whether their targets are loaded.
void RedrawPublications(const KIVListValKIVBaseUnknown_var& publications) {
  for (const KIVIRedrawEvent_var node : publications) {
    if (node && !node->IsNull()) node->Refresh();
  }
}

bool HasEditedPart(const KIVIProduct_var& reference) {
  const KIVDocument* const document = PrdDocumentOf(reference);
  return document && document->IsAKindOf("KIVPart") && document->HasEdits();
}

/// The visualization file of a loaded part. Null when there is none of its present state.
const KIVDocument* PictureOf(const KIVIProduct_var& reference) {
  const KIVDocument* const part = PrdDocumentOf(reference);
  if (!part || part->HasEdits()) return nullptr;
  return KIVVisualizationFile::GetInSession(part->GetDocId());
}

/// Whether a view has nothing to show of the product.
bool IsGone(const KIVIProduct_var& product) {
  return !KIVPrdNewVisuMode() && !product->GetReferenceProduct();
}

void Unload(const std::vector<KIVDocument_var>& documents) {
  KIVListPtrKIVDocument list;
  for (const KIVDocument_var& document : documents) list.Append(document);
  (void)KIVDocumentServices::Unload(list);  // S_OK when it is empty
  for (const KIVDocument_var& document : documents) {
    if (!document->IsNull()) PrdReportRefusedUnload(document);
  }
}

/// Whether the document can be unloaded. A part has to stay when the cache would have to draw it
/// and cannot store a file for it.
bool MayLeave(KIVDocument* document) {
  if (PrdStaysForItsUser(document)) return false;
  if (KIVPrdSettings::IsCacheOn() <= 0) return true;
  char* path = nullptr;
  const KIVIDocId_var id = document->GetDocId();
  const HRESULT result =
      KIVPrdRepServices::SeekInCache(id, "cgr", path, /*produce=*/1, "", nullptr);
  delete[] path;
  return result != KIVCacheRefused;
}

/// The loaded documents with shapes of the reference. Its own document is left out, since the
/// shapes of a part lie there.
KIVListPtrKIVDocument ListShapeDocuments(const KIVIProduct_var& reference) {
  KIVListPtrKIVDocument documents;
  KIVDocument* const own = PrdDocumentOf(reference);
  for (const KIVIPrsRep_var shapes : PrdRepsIn(PrdMainBagOf(reference))) {
    if (!shapes) continue;
    for (const KIVIDocId_var id : TakeList(shapes->ListDocIds())) {
      KIVDocument* const document =
          id ? KIVDocumentServices::GetDocumentInSession(id.Get()) : nullptr;
      if (document && document != own && !document->IsAKindOf("cgr")) documents.Append(document);
    }
  }
  documents.RemoveDuplicates();
  return documents;
}

/// One change, from its first event to its last.
class WorkModeChange {
 public:
  WorkModeChange(const KIVUnicodeString& mode, const KIVIProduct_var& product)
      : m_mode(mode), m_product(product), m_collector(KIVNew<KIVPrdAccForRef>(mode)) {}

  HRESULT Run() {
    m_noUndoStep.emplace();
    KIVPrdWorkModeServices::ChangingMode(m_mode);
    PrdRunThen(
        [this] {
          IsToDesign() ? ToDesign() : ToVisualization();
          Revisualize();
        },
        [this] { End(); });
    return m_result;
  }

 private:
  bool IsToDesign() const { return m_mode != kPrdVisuMode; }

  void ToDesign() {
    if (!HasMemoryFor(PrdStepStart)) return;
    RestoreBindParameters();
    m_hasBegun = true;
    Dispatch(KIVPrdLoadEventDispatcher::BEFORE_LOAD_CHGWORKMODE());
    KIVPrdRecVisitorLoadForRef walk(m_collector);
    if (m_product) {
      HoldOpens();
      const auto readAhead = PrdReadAheadBelow(m_product);
      m_result = walk.Visit(m_product);
      if (m_result != E_OUTOFMEMORY) LoadAbsent();
      RedrawBroken(walk.GetUnresolved());
      ConnectToViews(m_product);
    }
    Dispatch(KIVPrdLoadEventDispatcher::AFTER_LOAD_CHGWORKMODE());

    KIVSysSimpleHashTable& references = *m_collector->GetReferenceTable();
    if (m_product) PrdArrivals::NoteWelcomed(m_collector->GetReferences());
    // Products that wait for one of these documents are connected at the end of the open.
    for (const KIVIProduct_var product : m_collector->GetAbsent()) CollectWithAllBelow(product);
    CollectSharersOfShapes();
    CollectPlaces();
    (void)CheckWorkModeMemoryForProduct(PrdStepUnvisualized, nullptr);
    RecordModes();

    SynchroAfterLoad(references);
    for (const KIVIProduct_var product : m_places) {
      if (FAILED(product->IsReference())) (void)_WarnPublicationPointingObjects(product);
    }
    RedrawPublications(ListPublications(m_places));
    PrdRelinkAfterLoad(m_collector->GetReferences());
    SwitchConnectorWatches(walk);
    (void)KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(references);
  }

  void LoadAbsent() {
    if (m_collector->GetAbsent().IsEmpty()) return;
    KIVPrdLoadServices::NewLoadPrincipal(&m_collector->GetAbsent(), kPrdAllLevels);
  }

  /// Redraws products whose files are missing. That is known only after the load.
  static void RedrawBroken(const std::vector<KIVIProduct_var>& unresolved) {
    for (const KIVIProduct_var& product : unresolved) {
      if (product->GetReferenceProduct()) continue;
      const KIVISpecObject_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
      (void)KIVPrdRealPrivateServices::RedrawMyInstances(stored);
    }
  }

  void CollectWithAllBelow(const KIVIProduct_var& product) {
    if (!m_collector->Collect(product)) return;
    for (const KIVIProduct_var& component : PrdListChildren(product->GetReferenceProduct())) {
      CollectWithAllBelow(component);
    }
  }

  void ToVisualization() {
    ConnectToViews(m_product);
    KIVPrdRecVisitorUnloadForRef walk(m_collector);
    if (m_product) {
      HoldOpens();
      (void)walk.Visit(m_product);
    }
    const std::vector<KIVIProduct_var> structure = m_collector->GetReferences();
    CollectSharersOfShapes();
    CollectPlaces();
    SwitchConnectorWatches(walk);

    const KIVListValKIVBaseUnknown_var publications = ListPublications(m_places);
    const std::function<void()> relink = PrdRelinkAfterUnload(m_collector->GetReferences());
    UnloadDocumentsOf(structure);
    relink();
    RestoreBindParameters();
    _DispatchConnectorEvents();
    RedrawPublications(publications);
  }

  static void UnloadDocumentsOf(const std::vector<KIVIProduct_var>& references) {
    // An earlier change of work mode can have left links that load their document as soon as they
    // are read.
    const KIVNoLoadScope noLoad;
    std::vector<KIVDocument_var> leaving;
    std::unordered_set<const KIVDocument*> shapes;
    for (const KIVIProduct_var& reference : references) {
      if (reference->IsNull()) continue;
      KIVDocument* const document = PrdDocumentOf(reference);
      if (document && document->IsAKindOf("KIVPart")) {
        if (MayLeave(document)) leaving.emplace_back(document);
        continue;
      }
      for (KIVDocument* const shape : ListShapeDocuments(reference)) {
        if (shapes.insert(shape).second && MayLeave(shape)) leaving.emplace_back(shape);
      }
    }
    Unload(leaving);
  }

  /// Other references can show the same shape documents, also outside of the structure. They change
  /// their mode too, but their other documents stay as they are.
  void CollectSharersOfShapes() {
    KIVListPtrKIVDocument shapes;
    for (const KIVIProduct_var& reference : m_collector->GetReferences()) {
      shapes.Append(ListShapeDocuments(reference));
    }
    if (shapes.IsEmpty()) return;
    for (const KIVIProduct_var sharer : PrdListReferencesShowing(shapes)) {
      m_collector->Collect(sharer);
    }
  }

  /// Finds the places that this change draws anew, or whose joints and names it touches. Takes them
  /// from the views, unless they go on showing a picture.
  void CollectPlaces() {
    const KIVDrawing drawing;
    const std::vector<KIVIProduct_var>& references = m_collector->GetReferences();
    for (const KIVIProduct_var& reference : references) PrdFindPlacesThatDiffer(reference);
    if (m_mode == kPrdEditMode && m_product) TurnToPartsBelow(m_product);

    KIVPrdUnvisualizeVisitor unvisualize;
    for (auto reference = references.rbegin(); reference != references.rend(); ++reference) {
      if (!IsToDesign() && HasEditedPart(*reference)) continue;  // it stays
      // Components may only keep a picture that shows the present state of the part. Somebody else
      // may have saved the part since they were drawn.
      const KIVDocument* const picture = m_mode != kPrdBRepMode ? PictureOf(*reference) : nullptr;
      const bool isDrawn = IsToDesign() && PrdArrivals::IsDrawn(*reference);  // by the load
      const auto visit = [&](const KIVBaseUnknown_var& place) {
        if (place->IsNull()) return;
        m_places.Append(place);
        const bool keepsPicture =
            IsToDesign() ? picture && PrdShowsPicture(place, picture) : PrdHasKeptPicture(place);
        if (keepsPicture || isDrawn) return PrdRedraw(place);
        m_hidden.Append(place);
        (void)unvisualize.Visit(place);  // fails when it shows nothing
      };
      picture || !IsToDesign() ? PrdForEachPlaceToTell(*reference, visit)
                               : PrdForEachInstanceInUse(*reference, visit);
    }
  }

  /// The user is about to work on the product. In the end, it shows the parts below it, while these
  /// may have a million places elsewhere that go on showing the pictures.
  void TurnToPartsBelow(const KIVIProduct_var& product) {
    KIVListValKIVBaseUnknown_var below = PrdListPresentBelow(product);
    below.Append(product);
    for (const KIVBaseUnknown_var& place : below) {
      if (!PrdHasKeptPicture(place)) continue;
      KIVSpecCopies::SingleOut(KIVISpecObject_var(place));
      m_turning.Append(place);
    }
  }

  /// Stores the new mode on the documents, and tells the subscribers of all places. The mode of a
  /// document that was loaded before is never lowered, since the user may be editing it.
  void RecordModes() {
    struct Change {
      KIVIProduct_var reference;
      KIVUnicodeString before, after;
    };
    std::vector<Change> changes;
    for (const KIVIProduct_var& reference : m_collector->GetReferences()) {
      if (m_result == E_OUTOFMEMORY || !HasMemoryFor(PrdStepRecord)) break;
      m_result = S_OK;
      KIVDocument* const document = PrdDocumentOf(reference);
      if (!document) continue;
      changes.push_back({reference, "", m_mode});
      auto& [_, before, after] = changes.back();
      if (const KIVILoadMode_var stored{document}) {
        (void)stored->GetLoadMode(before);
        const bool rises = KIVPrdWorkModeServices::MinimumWorkMode(before, m_mode) != m_mode;
        if (!rises && !KIVIsArriving(*document)) after = before;
        (void)stored->SetLoadMode(after);
      }
    }
    const bool hasGeometry = m_mode == kPrdEditMode || m_mode == kPrdBRepMode;
    if (!hasGeometry && KIVIsEnvSetOnce("KIVPrdNotifProdMode")) return;
    if (!KIVPrdGetRootEventDispatcher()->Takes("KIVPrdSetWorkModeNotification")) return;

    const KIVPrdLogLock noUndo;
    std::unordered_map<KIVIProduct_var, std::vector<KIVIProduct_var>> placesOf;
    for (const KIVIProduct_var place : m_places) {
      placesOf[place->GetReferenceProduct()].push_back(place);
    }
    for (const auto& [reference, before, after] : changes) {
      for (const KIVIProduct_var& place : placesOf[reference]) {
        PrdRaise<KIVPrdSetWorkModeNotification>(PrdForThisProduct, place, before, after);
      }
    }
  }

  /// Stops or starts the watches of connectors. When they stop, the users of the connectors are
  /// told after the documents are closed.
  void SwitchConnectorWatches(KIVPrdRecVisitorForRef& walk) const {
    KIVPrdProductListIterator products(&m_places);
    (void)_ManageCBModifGeoByProducts(&products, /*direction=*/IsToDesign(),
                                      /*dispatchNow=*/IsToDesign(), walk.GetModeChangeRecords());
  }

  void Revisualize() {
    const KIVDrawing drawing;
    KIVPrdReVisualizeVisitor revisualize(m_hidden.Size());
    for (const KIVIProduct_var place : m_hidden) {
      // An unload puts the picture in the place of the part. Without the cache, nothing is left.
      if (!place->IsNull() && (PrdShowsPicture(place) || IsGone(place))) {
        PrdRedraw(place);
        continue;
      }
      if (IsToDesign() && !HasMemoryFor(PrdStepRevisualize)) return;
      (void)revisualize.Visit(place);  // fails when it shows nothing
    }
    if (m_result != E_OUTOFMEMORY) PrdShowPartsForPictures(m_turning);
  }

  void End() {
    KIVPrdWorkModeServices::ChangingMode(kPrdNoMode);
    if (m_holdsOpens) (void)KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(0);
    if (m_hasBegun) Dispatch(KIVPrdLoadEventDispatcher::END_CHGWORKMODE());
  }

  /// Makes all documents of the change share one end of the open.
  void HoldOpens() {
    m_holdsOpens = SUCCEEDED(KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(1));
  }

  bool HasMemoryFor(PrdMemoryStep step) {
    if (CheckWorkModeMemoryForProduct(step, nullptr) != E_OUTOFMEMORY) return true;
    m_result = E_OUTOFMEMORY;
    return false;
  }

  /// Sends an event. Changes that a subscriber makes do not belong to the load, and can be undone.
  void Dispatch(const char* event) {
    KIVPrdLoadEventDispatcher_var dispatcher;
    (void)KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(&dispatcher.Out());
    m_noUndoStep.reset();
    dispatcher->GetCallbackManager()->DispatchCallbacks(event, nullptr, m_product.Get());
    m_noUndoStep.emplace();
  }

  const KIVUnicodeString m_mode;
  const KIVIProduct_var m_product;
  const KIVPrdAccForRef_var m_collector;
  /// The collected references, and those of their places that CollectPlaces has found.
  KIVListValKIVBaseUnknown_var m_places;
  KIVListValKIVBaseUnknown_var m_hidden;   ///< Those that the views show again in the end.
  KIVListValKIVBaseUnknown_var m_turning;  ///< Those that turn from the picture to the part.
  std::optional<KIVSpecUpkeepScope> m_noUndoStep;
  HRESULT m_result = S_OK;
  bool m_hasBegun = false;  ///< The first load event has been sent.
  bool m_holdsOpens = false;
};

}  // namespace

HRESULT KIVPrdWorkModeServices::ChangeWorkMode(KIVUnicodeString mode,
                                               const KIVIProduct_var& product) {
  // Any other text is refused: documents would store it, and later changes would not recognise it.
  constexpr const char* kModes[] = {kPrdVisuMode, kPrdProdMode, kPrdBRepMode, kPrdEditMode};
  if (std::ranges::find(kModes, mode) == std::end(kModes)) return E_INVALIDARG;
  return WorkModeChange(mode, product && !product->IsNull() ? product : nullptr).Run();
}

HRESULT KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl(KIVUnicodeString mode,
                                                                   const KIVIProduct_var& product) {
  return SelectivelyChangeWorkModeWithMemoryControl(std::move(mode), product, nullptr);
}

HRESULT KIVPrdNewWorkModeServices::SelectivelyChangeWorkModeWithMemoryControl(
    KIVUnicodeString mode, const KIVIProduct_var& product, KIVPrdProductFilter filter) {
  (void)InitWorkModeMemoryControl(filter);  // without a control the change runs unchecked
  HRESULT result = S_OK;
  PrdRunThen([&] { result = KIVPrdWorkModeServices::ChangeWorkMode(mode, product); },
             [] { (void)EndWorkModeMemoryControl(); });
  return result;
}
