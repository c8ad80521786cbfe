#include "product/loading/KIVPrdDocListener.h"
#include "product/events/PrdOnView.h"
#include "product/pointing/PrdPointing.h"

#include <algorithm>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVSessionState.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/documents/PrdProductLinks.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVIPrdCachedValues.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProdContImplCalls.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/PrdLoadingSteps.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/loading/PrdRelinkAfterLoad.h"
#include "product/model/KIVPrdDevelFlags.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/publications/PrdPublicationLinks.h"

KIV_DEFINE_CLASS(KIVPrdDocListener, KIVBaseUnknown, KIVImplementation)

namespace {

struct TheListener {
  KIVPrdDocListener_var listener;
};

constexpr const char* kEndOfManagedOpen = "KIVPrdEndOpenYUFNotification";

bool LiesInAPart(const KIVIProduct_var& reference) {
  const KIVDocument* const document = PrdDocumentOf(reference);
  return document && document->IsAKindOf("KIVPart");
}

/// Empty while it is not in session. Loads nothing: what the user has unloaded, or the cache stands
/// in for, must not come back with the open of something else.
KIVIProduct_var ReferenceAfterAnotherTry(const KIVIProduct_var& product) {
  const KIVNoLoadScope noLoad;
  if (KIVIProduct_var reference = product->GetReferenceProduct()) return reference;
  KIVSpecAfterUpdateStartUp nothingAfter;
  (void)KIVSpecUpdateStartUpFromReference(KIVISpecObject_var(product), &nothingAfter);
  return product->GetReferenceProduct();
}

/// Brings the instances of a reference that has arrived in line, and what points at them.
void SynchronizeAndWatch(const KIVIProduct_var& reference) {
  KIVISpecObject_var work;
  PrdSynchroProductAndInstances(reference, work, /*allChildren=*/1, /*force=*/1);
  PrdForEachInstance(reference, [](const KIVIProduct_var& instance) {
    if (FAILED(instance->IsReference())) (void)_WarnPublicationPointingObjects(instance);
  });

  KIVSpecIterator* iterator = nullptr;
  _GetProdListOfAllInstances(reference, iterator);
  const std::unique_ptr<KIVSpecIterator> instances(iterator);
  (void)_ManageCBModifGeoByProducts(iterator, /*direction=*/1, /*dispatchNow=*/1, nullptr);
}

void RevisualizeAllInstances(const KIVIProduct_var& reference) {
  const std::vector<KIVIProduct_var> products = PrdListVisualizableInstances(reference);
  if (products.empty()) return;

  KIVPrdUnvisualizeVisitor unvisualize;
  for (const KIVIProduct_var& product : products) {
    if (const KIVIProductInSession_var father = product->GetFatherProduct()) {
      father->ConnectAndVisualize(KIVNew<KIVPrdProductAddedNotification>(father, product), 1, 0);
    }
    (void)unvisualize.Visit(product);
  }

  KIVPrdReVisualizeVisitor revisualize(static_cast<unsigned>(products.size()));
  for (const KIVIProduct_var& product : products) {
    if (KIVPrdDevelFlags::VirtualRep()) {
      (void)KIVPrdRealPrivateServices::CleanPrdVirtualRepAssociation(product, /*restore=*/1);
    }
    (void)revisualize.Visit(product);
  }
}

/// Connects those of `waiting` whose reference is there now, and leaves the others in the list.
/// Appends their references to `arrived`, and answers whether there was one.
bool InternalConnectProduct(KIVListValKIVBaseUnknown_var& waiting, KIVDocument* document,
                            KIVListValKIVBaseUnknown_var& arrived) {
  KIVListValKIVBaseUnknown_var stillWaiting;
  std::unordered_set<KIVIProduct_var> known;
  for (const KIVIProduct_var product : waiting) {
    if (!product || product->IsNull()) continue;
    const KIVIProduct_var reference = ReferenceAfterAnotherTry(product);
    if (!reference) {
      stillWaiting.Append(product);
      continue;
    }
    if (known.insert(reference).second) {
      arrived.Append(reference);
      PrdLinkUnchecked(document, PrdDocumentOf(reference));
    }
    if (LiesInAPart(reference) && KIVPrdNewVisuMode()) {
      SetBindParameter_rec(KIVISpecObject_var(product));
    }
    if (const KIVIPrdCachedValues_var cache = product) (void)cache->RemoveAll(2);
  }
  waiting = stillWaiting;
  return !known.empty();
}

/// Once for each reference, however many documents have waited for it.
void Welcome(KIVListValKIVBaseUnknown_var arrived) {
  arrived.RemoveDuplicates();
  const std::vector<KIVIProduct_var> references(arrived.begin(), arrived.end());
  if (!KIVPrdWorkModeServices::AreWeChangingMode()) {
    PrdRelinkAfterLoad(references);
    for (const KIVIProduct_var& reference : references) SynchronizeAndWatch(reference);
  }
  for (const KIVIProduct_var& reference : references) RevisualizeAllInstances(reference);
}

/// The document of a representation's first shape; empty when it names none.
KIVIDocId_var FirstDocumentOf(const KIVIPrsRep_var& representation) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> ids(
      representation ? representation->ListDocIds() : nullptr);
  return ids && !ids->IsEmpty() ? (*ids)[1] : nullptr;
}

/// Those on view of the product that owns the representation's bag, and its instances.
std::vector<KIVIProduct_var> ShownOwners(const KIVISpecObject_var& representation) {
  const KIVISpecObject_var bag = representation ? representation->GetFather() : nullptr;
  return PrdListVisualizableInstances(bag ? bag->GetFather() : nullptr);
}

void SwitchPrdReps(const KIVListValKIVBaseUnknown_var& representations, const char* mode) {
  for (const KIVBaseUnknown_var& representation : representations) {
    if (const auto owners = ShownOwners(representation); !owners.empty()) {
      (void)KIVPrdWorkModeServices::ChangeWorkMode(mode, owners.front());
    }
  }
}

void VisualizePrdReps(const KIVListValKIVBaseUnknown_var& representations) {
  for (const KIVBaseUnknown_var& representation : representations) {
    if (const KIVIPrdRepresentation_var shown = representation) (void)shown->Visualize();
    const std::vector<KIVIProduct_var> owners = ShownOwners(representation);
    for (const KIVProductExtCalls_var owner : owners) owner->ShowPutOffShapes(/*atOnce=*/0);
    if (!owners.empty()) PrdRedraw(owners.front());
  }
}

}  // namespace

KIVPrdDocListener* KIVPrdGetDocListener(unsigned char create) {
  KIVPrdDocListener_var& listener = KIVSessionState<TheListener>().listener;
  if (!listener && create) listener = KIVNew<KIVPrdDocListener>();
  return listener;
}

KIVPrdDocListener::KIVPrdDocListener() {
  AddUnloadCB();
  AddCBOnEndOpenYUF();
  AddCallback(this, KIVSession::GetPtrSession(), KIVSession::END_OPEN,
              &KIVPrdDocListener::ConnectProductsCB);
}

void KIVPrdDocListener::AddPrdContainer(KIVBaseUnknown_var container) {
  if (container && !m_containers.Locate(container)) m_containers.Append(container);
}

void KIVPrdDocListener::RemPrdContainer(KIVBaseUnknown_var container) {
  m_containers.RemoveValue(container);
}

void KIVPrdDocListener::AddPrdRep(KIVBaseUnknown_var representation, PrdRepState state) {
  if (!representation) return;
  if (m_repStates.insert_or_assign(representation, state).second) m_reps.Append(representation);
}

void KIVPrdDocListener::RemPrdRep(KIVBaseUnknown_var representation) {
  if (m_repStates.erase(representation)) m_reps.RemoveValue(representation);
}

void KIVPrdDocListener::SetProductKOList(KIVListValKIVBaseUnknown_var& products) {
  for (int position = products.Size(); position >= 1; --position) {
    const KIVISpecObject_var product(products[position]);
    const KIVProdContImplCalls_var container = product ? product->GetFeatContainer() : nullptr;
    if (!container) continue;
    AddPrdContainer(container);
    container->AppendToProductKOList(product);
  }
}

KIVListValKIVBaseUnknown_var KIVPrdDocListener::TakeThoseWhoseShapeIsBack() {
  KIVListPtrKIVDocument shapes;
  std::erase_if(m_awaitedShapes, [&](const KIVIDocId_var& id) {
    KIVDocument* const document = KIVDocumentServices::GetDocumentInSession(id.Get());
    if (document) shapes.Append(document);
    return document != nullptr;
  });
  return PrdListReferencesShowing(shapes);
}

void KIVPrdDocListener::AddCBOnEndOpen() { m_isOff = false; }

void KIVPrdDocListener::RemoveCBOnEndOpen() { m_isOff = true; }

void KIVPrdDocListener::AddCBOnStartOpen() {
  if (m_startOpenCallback || m_holdsOpen) return;
  m_startOpenCallback = AddCallback(this, KIVSession::GetPtrSession(), KIVSession::START_OPEN,
                                    &KIVPrdDocListener::StartOpen);
}

void KIVPrdDocListener::RemoveCBOnStartOpen() {
  RemoveCallback(this, nullptr, std::exchange(m_startOpenCallback, 0));
  if (std::exchange(m_holdsOpen, false)) KIVEndOpen();
}

void KIVPrdDocListener::AddCBOnEndOpenYUF() {
  RemoveCBOnEndOpenYUF();
  AddCallback(this, KIVPrdGetRootEventDispatcher(), kEndOfManagedOpen,
              &KIVPrdDocListener::OnEndOpenYUF);
}

void KIVPrdDocListener::RemoveCBOnEndOpenYUF() {
  RemoveCallbacksOn(this, KIVPrdGetRootEventDispatcher(), kEndOfManagedOpen);
}

void KIVPrdDocListener::AddUnloadCB() {
  RemoveUnloadCB();
  AddCallback(this, KIVSession::GetPtrSession(), KIVSession::UNLOAD, &KIVPrdDocListener::UnloadCB);
}

void KIVPrdDocListener::RemoveUnloadCB() {
  RemoveCallbacksOn(this, KIVSession::GetPtrSession(), KIVSession::UNLOAD);
}

namespace {

/// Whatever keeps a path in the document, in whichever container, registers with its target.
void FollowPathsIn(KIVDocument* document) {
  const KIVNoLoadScope noLoad;
  const auto follow = [](const KIVIContainer_var& container) {
    if (!container) return;
    for (const KIVIPrdLink_var link : container->ListMembersHere("KIVIPrdLink")) {
      if (link && !link->IsAKindOf("CONNECTORSFAMILY")) PrdFollowPath(link);
    }
  };
  follow(document->GetRootContainer("KIVIContainer"));
  const KIVIContainer_var compound = document->GetCompoundContainer();
  if (!compound) return;
  for (const KIVIContainer_var inner : compound->ListMembersHere("KIVIContainer")) follow(inner);
}

}  // namespace

void KIVPrdDocListener::ConnectProducts() {
  const KIVSpecUpkeepScope noUndoStep;
  for (KIVDocument* const document : m_opened) {
    if (!document->IsNull()) FollowPathsIn(document);
  }
  KIVListValKIVBaseUnknown_var arrived = TakeThoseWhoseShapeIsBack();
  const auto connected = std::exchange(m_connected, {});
  const KIVListPtrKIVDocument opened = std::exchange(m_opened, {});
  const std::unordered_set<KIVDocument*> newcomers(opened.begin(), opened.end());
  bool lastConnected = false;
  for (KIVDocument* const document : opened) {
    if (document->IsNull()) continue;
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    if (!root || connected.contains(root)) continue;
    KIVListValKIVBaseUnknown_var waiting;
    for (KIVDocument* const user : document->IsPointedBy()) {
      if (newcomers.contains(user)) continue;  // its start-up has done all that
      for (const KIVBaseUnknown_var& instance :
           TakeAll(KIVSpecListInstances(KIVISpecObject_var(root)))) {
        if (PrdDocumentOf(instance) == user) waiting.Append(instance);
      }
      if (!waiting.IsEmpty()) lastConnected |= InternalConnectProduct(waiting, user, arrived);
    }
  }
  Welcome(std::move(arrived));
  FollowShapesOfReps(/*changesModes=*/!lastConnected);
}

void KIVPrdDocListener::ConnectProductsWithListRef(KIVSysSimpleHashTable* references) {
  for (int i = 0; references && i < references->Size(); ++i) {
    m_connected.insert(static_cast<KIVBaseUnknown*>(references->Get(i)));
  }
  const KIVNoLoadScope noLoad;  // what waits elsewhere is no part of this change
  const KIVListValKIVBaseUnknown_var containers = m_containers;
  for (int position = containers.Size(); position >= 1; --position) {
    const KIVProdContImplCalls_var container(containers[position]);
    if (!container) continue;
    KIVListValKIVBaseUnknown_var waiting, stillWaiting, ofParts;
    container->GetProductKOList(waiting);
    for (const KIVIProduct_var product : waiting) {
      if (!product || product->IsNull()) continue;
      const KIVIProduct_var reference = product->GetReferenceProduct();
      if (LiesInAPart(reference)) ofParts.Append(product);
      if (!reference || (references && !references->Locate(reference->GetImpl()))) {
        stillWaiting.Append(product);
      }
    }
    SetBindParameter_rec(ofParts);
    container->SetProductKOList(stillWaiting);
    if (waiting.IsEmpty()) m_containers.RemoveValue(container);
  }
}

void KIVPrdDocListener::StartOpen(const char*, void*, KIVNotification*, void*, int) {
  KIVStartOpen();
  m_holdsOpen = true;
  RemoveCallback(this, nullptr, std::exchange(m_startOpenCallback, 0));
}

void KIVPrdDocListener::ConnectProductsCB(const char*, void*, KIVNotification* end, void*, int) {
  if (m_isOff || m_isConnecting) return;
  ValidateDocs(end);
  const KIVScopedValue connecting(m_isConnecting, true);
  ConnectProducts();
}

void KIVPrdDocListener::UnloadCB(const char*, void*, KIVNotification* unload, void*, int) {
  if (auto* const begin = dynamic_cast<KIVBeginDocUnloadNotif*>(unload)) {
    KIVHashTabKIVDocument documents = *begin->GetDocToUnloadHTabOnAddr();
    KIVPrdLoadServices::PrepareUnload(&documents);
  } else if (auto* const end = dynamic_cast<KIVEndDocUnloadNotif*>(unload)) {
    KIVPrdLoadServices::ProcessAfterUnload(!end->UnloadFailed());
  }
}

void KIVPrdDocListener::OnEndOpenYUF(const char*, void*, KIVNotification*, void*, int) {
  RestoreBindParameters();
}

void KIVPrdDocListener::ValidateDocs(KIVNotification* notification) {
  const auto* const end = dynamic_cast<KIVEndOpenNotification*>(notification);
  const KIVListPtrKIVDocument opened = end ? end->GetOpenedDocList() : KIVListPtrKIVDocument();
  m_opened = opened;
  m_openedModels = std::any_of(opened.begin(), opened.end(), [](const KIVDocument* document) {
    return document && !document->IsAKindOf("cgr");
  });
}

void KIVPrdDocListener::ForgetClosedReps() {
  std::erase_if(m_repStates, [](const auto& entry) { return entry.first->IsNull(); });
  if (m_repStates.size() == m_reps.size()) return;
  KIVListValKIVBaseUnknown_var present;
  for (const KIVBaseUnknown_var& representation : m_reps) {
    if (!representation->IsNull()) present.Append(representation);
  }
  m_reps = std::move(present);
}

void KIVPrdDocListener::FollowShapesOfReps(bool changesModes) {
  ForgetClosedReps();
  KIVListValKIVBaseUnknown_var toVisu, toDesign, toShow;
  for (const KIVBaseUnknown_var& representation : m_reps) {
    const KIVIDocId_var id = FirstDocumentOf(representation);
    if (!id) continue;
    const bool isLoaded = KIVDocumentServices::GetDocumentInSession(id.Get()) != nullptr;
    const PrdRepState state = m_repStates.at(representation);
    if (state == PrdRepToVisu && !isLoaded) toVisu.Append(representation);
    if (state == PrdRepToDesign && isLoaded) toDesign.Append(representation);
    if (state == PrdRepVisualize && isLoaded) toShow.Append(representation);
  }
  if (changesModes) {
    SwitchPrdReps(toVisu, "VisuMode");
    SwitchPrdReps(toDesign, "EditMode");
  }
  VisualizePrdReps(toShow);
}
