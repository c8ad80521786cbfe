// Prepares the product structure for the unload of documents, and updates it afterwards.

#include <deque>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVSessionState.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/loading/PrdPictures.h"
#include "product/loading/PrdRelinkAfterLoad.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdHash.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"

namespace {

/// One document that is being unloaded.
struct KIVPrdUnloadData {
  KIVDocument_var document;
  bool isPart = false;
  /// Products in views that show something of the document.
  KIVListValKIVBaseUnknown_var instances;
  /// Products that are drawn from the visualization file of the document. That file stays. Not all
  /// of them: see PrdListShownPlaces.
  KIVListValKIVBaseUnknown_var pictures;
  bool keepsPictures = false;               ///< There are such products.
  KIVListValKIVBaseUnknown_var components;  ///< Those that are made from the document's product.
  KIVListPtrKIVDocument users;              ///< Documents whose product link to it was removed.
  KIVListValKIVBaseUnknown_var unwatched;   ///< The products whose connectors stopped watching.
  KIVListValKIVBaseUnknown_var shapeless;   ///< References whose shape is the document.
};

/// Data that PrepareUnload stores for ProcessAfterUnload.
struct UnloadUnderWay {
  std::vector<KIVPrdUnloadData> documents;
  /// The roots of the documents, and those of their instances that PrdForEachPlaceToTell gives.
  KIVListValKIVBaseUnknown_var instances;
  std::vector<std::function<void()>> relinks;  ///< For the objects that point into the documents.
  bool wasAutoSaveRecording = false;
};

/// The manager of the auto-save log; null while auto-save is off.
KIVOmbAutoSaveManager* RunningAutoSave() {
  return KIVOmbAutoSaveManager::KIVAutoSaveRunning() ? KIVOmbAutoSaveManager::GetAutoSaveManager()
                                                     : nullptr;
}

/// Enters the unload in the auto-save log. What happens because of the unload is not logged.
void LogUnload(const KIVIProduct_var& root, bool wasRecording) {
  KIVOmbAutoSaveManager* const autoSave = RunningAutoSave();
  if (!autoSave) return;
  autoSave->ActiveRegister(wasRecording);
  (void)autoSave->SaveToLogFile(KIVNew<KIVPrdModUnload>(root));  // only a crash would need it
  autoSave->ActiveRegister(0);
}

void AppendShownInstances(const KIVIProduct_var& reference, KIVListValKIVBaseUnknown_var& shown) {
  for (const KIVIProduct_var& instance : PrdListVisualizableInstances(reference)) {
    shown.Append(instance);
  }
}

void Hide(const KIVIProduct_var& instance) {
  const KIVIProductInSession_var father = instance->GetFatherProduct();
  if (!father) return;
  const auto removed = KIVNew<KIVPrdProductRemovedNotification>(father, instance);
  removed->SetReinitVisuNotif();
  PrdAnnounceLoadChange(father, removed);
}

void HideProducts(const KIVIProduct_var& root, KIVPrdUnloadData& data) {
  data.keepsPictures = KIVVisualizationFile::GetInSession(data.document->GetDocId());
  data.components = TakeAll(KIVSpecListInstances(KIVISpecObject_var(root)));
  for (const KIVIProduct_var& instance :
       data.keepsPictures ? PrdListShownPlaces(root) : PrdListVisualizableInstances(root)) {
    const bool staysAsItIs = data.keepsPictures && PrdHasKeptPicture(instance);
    (staysAsItIs ? data.pictures : data.instances).Append(instance);
  }
  if (data.keepsPictures) PrdTellOfKeptPictures(data.components, /*hasCome=*/false);
  for (int position = data.instances.Size(); position >= 1; --position) {
    Hide(data.instances[position]);
  }
}

/// Makes the connectors on the products and their instances stop watching their geometry. Answers
/// all products that were treated. The users of the connectors are told after the unload.
KIVListValKIVBaseUnknown_var StopConnectorWatches(const KIVListValKIVBaseUnknown_var& structure) {
  KIVListValKIVBaseUnknown_var products;
  std::deque<KIVPrdRefProductForModeChange> records;
  KIVHashTabKIVPrdRefProductForModeChange modes(KIVPrdHashRefProdForModeChange,
                                                KIVPrdCompareRefProdForModeChange);
  for (const KIVIProduct_var product : structure) {
    KIVPrdRefProductForModeChange record{product->GetReferenceProduct(), "", ""};
    if (record.product && !modes.Locate(&record)) {
      (void)KIVPrdWorkModeServices::CurrentWorkMode(record.before, record.product);
      modes.Insert(&records.emplace_back(record));
      products.Append(record.product);
    }
    PrdForEachPlaceToTell(product, [&](const KIVBaseUnknown_var& each) {
      if (each != product) products.Append(each);
    });
  }
  products.RemoveDuplicates();
  KIVPrdProductListIterator iterator(&products);
  (void)_ManageCBModifGeoByProducts(&iterator, /*direction=*/-1, /*dispatchNow=*/0, &modes);
  return products;
}

/// Removes the shape from the views. The products keep their choice of this shape, and show it when
/// it is loaded again.
void HideShape(KIVPrdUnloadData& data) {
  if (!data.shapeless.IsEmpty() && KIVPrdNewVisuMode()) PrdKeepVisualizationFile(data.document);
  for (const KIVIProduct_var reference : data.shapeless) {
    AppendShownInstances(reference, data.instances);
  }
  KIVPrdUnvisualizeVisitor unvisualize;
  for (const KIVBaseUnknown_var& instance : data.instances) (void)unvisualize.Visit(instance);
}

/// Prepares the unload of one document. `shapeless` are the references whose shape is this
/// document.
void Prepare(KIVDocument* document, const KIVListValKIVBaseUnknown_var& shapeless,
             UnloadUnderWay& unload) {
  KIVPrdUnloadData data;
  data.document = document;
  data.shapeless = shapeless;
  data.isPart = document->IsAKindOf("KIVPart");
  if (const KIVIProduct_var root = PrdGiveDocRootProduct(document)) {
    const bool isPlaced = KIVISpecObject_var(root)->GetNumberOfInstances() > 0;
    if (data.isPart && isPlaced && KIVPrdNewVisuMode()) PrdKeepVisualizationFile(document);
    LogUnload(root, unload.wasAutoSaveRecording);
    PrdFindPlacesThatDiffer(root);
    HideProducts(root, data);
    PrdForEachPlaceToTell(root,
                          [&](const KIVIProduct_var& each) { unload.instances.Append(each); });
    KIVListValKIVBaseUnknown_var structure = TakeList(root->GetAllChildren("KIVIProduct"));
    structure.Append(root);
    data.unwatched = StopConnectorWatches(structure);
  } else {
    HideShape(data);
    data.unwatched = StopConnectorWatches(data.shapeless);
  }
  data.users = PrdUnlinkUsers(document);
  unload.documents.push_back(std::move(data));
}

/// During the unload, a program can have asked what further products show. These have turned from
/// the picture to the part.
void AddThoseThatTurned(KIVPrdUnloadData& data) {
  std::vector<KIVISpecObject_var> turned;
  for (const KIVISpecObject_var component : data.components) {
    if (component->IsNull()) continue;
    PrdForEachSingledOut(component, [&](const KIVISpecObject_var& place) {
      if (!PrdGetVirtualRep(place) && PrdIsRootOnView(place->GetRootFather())) {
        turned.push_back(place);
      }
    });
  }
  if (turned.empty()) return;
  std::unordered_set<KIVBaseUnknown_var> known(data.pictures.begin(), data.pictures.end());
  known.insert(data.instances.begin(), data.instances.end());
  for (const KIVISpecObject_var& place : turned) {
    if (known.insert(place).second) data.pictures.Append(place);
  }
}

void Finish(KIVPrdUnloadData& data) {
  const bool hasStayed = !data.document->IsNull();
  if (hasStayed) {
    PrdRelinkUsers(data.users, data.document);
    KIVPrdProductListIterator products(&data.unwatched);
    (void)_ManageCBModifGeoByProducts(&products, /*direction=*/1, /*dispatchNow=*/0, nullptr);
  }
  const bool isDrawnByCache = data.isPart && KIVPrdNewVisuMode();
  if (!data.shapeless.IsEmpty()) {
    PrdShowShapesAnew(data.instances);
  } else if (hasStayed || isDrawnByCache) {
    PrdShowComponentsAnew(data.instances);
  }
  KIVPrdLoadServices::RefreshNavigation(&data.instances);
  if (isDrawnByCache) AddThoseThatTurned(data);
  for (const KIVIProduct_var picture : data.pictures) {
    if (picture->IsNull()) continue;
    if (PrdGetVirtualRep(picture)) {
      PrdRedraw(picture);
    } else {
      // During the unload a program has asked what the component shows. That has replaced the
      // picture by the shapes of the part, which are gone now.
      Hide(picture);
      PrdShowComponentsAnew({picture});
      PrdRedraw(picture);
    }
  }
  if (data.keepsPictures) PrdTellOfKeptPictures(data.components, /*hasCome=*/true);
}

/// For products whose reference was unloaded: notes that they have to be synchronized when it is
/// loaded again.
void MarkProductsWithoutReference(const KIVListValKIVBaseUnknown_var& products) {
  for (const KIVIProduct_var product : products) {
    if (!product || product->IsNull() || product->GetReferenceProduct()) continue;
    KIVListValKIVBaseUnknown_var orphans = PrdListPresentBelow(product);
    orphans.Append(product);
    for (const KIVBaseUnknown_var& orphan : orphans) {
      if (const auto state = KIVProductExtCalls_var::Existing(orphan)) state->SetStatus(0);
      if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(orphan)) {
        inputs->SetFollowingItsRef(false);
      }
    }
  }
}

}  // namespace

HRESULT KIVPrdLoadServices::Unload(KIVIProduct_var& product, KIVDocument* document) {
  if (!product && !document) return E_INVALIDARG;
  if (product) document = PrdDocumentToUnload(product);
  const KIVIUnload_var unload = document && !document->IsNull() ? document : nullptr;
  if (!unload) return PrdFailure();

  KIVHashTabKIVDocument documents;
  documents.Insert(document);
  HRESULT result = E_FAIL;
  PrdRunThen(
      [&] {
        PrepareUnload(&documents);
        result = unload->Unload();
      },
      [&] { ProcessAfterUnload(SUCCEEDED(result)); });
  if (SUCCEEDED(result)) return result;
  return PrdRefuse("ProductERR_934", {document->StorageName()}, result);
}

void KIVPrdLoadServices::PrepareUnload(KIVHashTabKIVDocument* documents) {
  const KIVSpecUpkeepScope noUndoStep;
  if (!documents || documents->Size() == 0) return;
  UnloadUnderWay& unload = KIVSessionState<UnloadUnderWay>();
  if (KIVOmbAutoSaveManager* const autoSave = RunningAutoSave()) {
    unload.wasAutoSaveRecording = autoSave->IsRegisterActive();
    autoSave->ActiveRegister(0);
  }
  const KIVNoLoadScope noLoad;
  KIVListPtrKIVDocument leaving, shapes;
  std::vector<KIVIProduct_var> roots;
  for (KIVDocument* const document : *documents) {
    if (document->IsNull()) continue;
    leaving.Append(document);
    if (const KIVIProduct_var root = PrdGiveDocRootProduct(document)) {
      roots.push_back(root);
    } else {
      shapes.Append(document);
    }
  }
  unload.relinks.push_back(PrdRelinkAfterUnload(roots));
  PrdEmptyUndoOfUsers(leaving);
  PrdReferencesByShape showing = PrdMapReferencesShowing(shapes);
  for (KIVDocument* const document : leaving) {
    if (!document->IsNull()) Prepare(document, showing[document], unload);
  }
}

void KIVPrdLoadServices::ProcessAfterUnload(unsigned char) {
  const KIVSpecUpkeepScope noUndoStep;
  UnloadUnderWay unload = std::exchange(KIVSessionState<UnloadUnderWay>(), {});
  {
    // Some links load their document whenever they are read. Without this scope, they would open it
    // again at once.
    const KIVNoLoadScope noLoad;
    for (auto data = unload.documents.rbegin(); data != unload.documents.rend(); ++data) {
      Finish(*data);
    }
    MarkProductsWithoutReference(unload.instances);
    for (const std::function<void()>& relink : unload.relinks) relink();
    // Tells at once the objects that have lost a connector. At the end of the command, their
    // changes would become undo records.
    KIVGetConnectorEventDispatcher()->DispatchEvent(PrdReconnectOrGo);
  }
  KIVOmbAutoSaveManager* const autoSave = RunningAutoSave();
  if (autoSave && unload.wasAutoSaveRecording) autoSave->ActiveRegister(1);
  RestoreBindParameters();
  _DispatchConnectorEvents();
}

void KIVPrdLoadServices::RefreshNavigation(KIVListValKIVBaseUnknown_var* objects) {
  for (int position = objects ? objects->Size() : 0; position >= 1; --position) {
    PrdRedraw((*objects)[position]);
  }
}
