#include "product/loading/PrdArrivals.h"

#include <unordered_set>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVSessionState.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/documents/PrdProductLinks.h"
#include "product/documents/PrdVisualizationFiles.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVIPrdCachedValues.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdDocListener.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/PrdLoadChange.h"
#include "product/loading/PrdPictures.h"
#include "product/loading/PrdRelinkAfterLoad.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdShownPartNumbers.h"
#include "product/pointing/PrdPointing.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

constexpr const char* kEndOfManagedOpen = "KIVPrdEndOpenYUFNotification";

struct AtTheDoor {
  /// References that were connected before the end of their open.
  std::unordered_set<KIVIProduct_var> welcomed;
  /// References whose places were drawn before the end of their open.
  std::unordered_set<KIVIProduct_var> drawn;
  /// Parts that were edited for the first time since the last end of a transaction.
  std::vector<KIVDocument_var> edited;
};

/// The instances of these references that a view shows.
KIVListValKIVBaseUnknown_var ShownInstancesOf(const KIVListValKIVBaseUnknown_var& references) {
  KIVListValKIVBaseUnknown_var shown;
  for (const KIVBaseUnknown_var& reference : references) {
    for (const KIVIProduct_var& instance : PrdListVisualizableInstances(reference)) {
      shown.Append(instance);
    }
  }
  return shown;
}

/// A part is drawn from its visualization file until it is edited, since the file does not show an
/// edit. When the user has edited such a part, it also changes to the design mode.
void DrawEdited(KIVCommand*, int, void*) {
  for (const KIVDocument_var& part : std::exchange(KIVSessionState<AtTheDoor>().edited, {})) {
    // The part changes to "EditMode" even if the command was taken back, since a document announces
    // only its first edit.
    KIVIProduct_var root = part->IsNull() ? nullptr : PrdGiveDocRootProduct(part);
    if (!root) continue;
    KIVUnicodeString mode;
    (void)KIVPrdWorkModeServices::CurrentWorkMode(mode, root);  // loaded, so it has one
    if (mode != kPrdEditMode) (void)KIVPrdWorkModeServices::ChangeWorkMode(kPrdEditMode, root);
    PrdShowPartsForPictures(ShownInstancesOf({root}));
  }
}

const KIVApplication::Hook kDrawsAtEachEnd([](KIVApplication& application) {
  application.Subscribe(KIVTransactionEnd, nullptr, nullptr, DrawEdited);
});

class Door : public virtual KIVBaseUnknown {
 public:
  Door() {
    KIVSession* const session = KIVSession::GetPtrSession();
    AddCallback(this, session, KIVSession::END_OPEN, &Door::OnEndOpen);
    AddCallback(this, session, KIVSession::UNLOAD, &Door::OnUnload);
    AddCallback(this, session, KIVSession::FIRST_EDIT, [](auto, void* document, auto...) {
      KIVSessionState<AtTheDoor>().edited.emplace_back(static_cast<KIVDocument*>(document));
    });
    AddCallback(this, KIVPrdGetRootEventDispatcher(), kEndOfManagedOpen,
                [](auto...) { RestoreBindParameters(); });
  }

 private:
  /// A view that is updated here can open further documents. They are handled in the next round.
  void OnEndOpen(const char*, void*, KIVNotification* notification, void*, int) {
    const auto* const end = dynamic_cast<KIVEndOpenNotification*>(notification);
    if (end) m_arrived.Append(end->GetOpenedDocList());
    if (m_isBusy) return;
    const KIVScopedValue busy(m_isBusy, true);
    do {
      PrdArrivals::Welcome(std::exchange(m_arrived, {}));
    } while (!m_arrived.IsEmpty());
  }

  void OnUnload(const char*, void*, KIVNotification* unload, void*, int) {
    if (auto* const begin = dynamic_cast<KIVBeginDocUnloadNotif*>(unload)) {
      KIVHashTabKIVDocument documents = *begin->GetDocToUnloadHTabOnAddr();
      KIVPrdLoadServices::PrepareUnload(&documents);
    } else if (auto* const end = dynamic_cast<KIVEndDocUnloadNotif*>(unload)) {
      KIVPrdLoadServices::ProcessAfterUnload(!end->UnloadFailed());
    }
  }

  KIVListPtrKIVDocument m_arrived;
  bool m_isBusy = false;
};

/// The products that existed before, and whose shape is in one of the new documents.
KIVListValKIVBaseUnknown_var ThoseWhoseShapeHasCome(const KIVListPtrKIVDocument& arrived,
                                                    const std::unordered_set<KIVDocument*>& all) {
  KIVListPtrKIVDocument shapes;
  for (KIVDocument* const document : arrived) {
    if (!document->IsNull() && !PrdGiveDocRootProduct(document)) shapes.Append(document);
  }
  KIVListValKIVBaseUnknown_var showing;
  for (const KIVBaseUnknown_var& reference : PrdListReferencesShowing(shapes)) {
    if (!all.contains(PrdDocumentOf(reference))) showing.Append(reference);
  }
  return showing;
}

/// Links the new document with the documents that have a component made from it, and answers these
/// components. A document that was opened together with it has made the link itself, unless it was
/// ready before the new one.
std::vector<KIVISpecObject_var> LinkUsers(KIVDocument* newcomer, const KIVIProduct_var& root,
                                          const std::unordered_set<KIVDocument*>& newcomers) {
  std::unordered_set<KIVDocument*> users, linked;
  for (KIVDocument* const user : newcomer->IsPointedBy()) {
    if (!newcomers.contains(user) || !user->IsDocForUndo(newcomer)) users.insert(user);
  }
  if (users.empty()) return {};

  std::vector<KIVISpecObject_var> components;
  for (const KIVBaseUnknown_var& component :
       TakeAll(KIVSpecListInstances(KIVISpecObject_var(root)))) {
    KIVDocument* const user = PrdDocumentOf(component);
    if (!users.contains(user)) continue;
    if (linked.insert(user).second) PrdLinkUnchecked(user, newcomer);
    components.emplace_back(component);
  }
  return components;
}

void ConnectComponents(const std::vector<KIVISpecObject_var>& components, KIVDocument* newcomer) {
  const bool isDrawnByCache = newcomer->IsAKindOf("KIVPart") && KIVPrdNewVisuMode();
  for (const KIVISpecObject_var& component : components) {
    if (isDrawnByCache) SetBindParameter_rec(component);
    if (const KIVIPrdCachedValues_var cache = component) (void)cache->RemoveAll(2);
  }
}

/// A reference was loaded. Synchronizes its instances, and makes the connectors on them watch their
/// geometry.
void SynchronizeAndWatch(const KIVIProduct_var& reference) {
  KIVISpecObject_var work;
  PrdSynchroProductAndInstances(reference, work, /*allChildren=*/1, /*force=*/1);
  PrdForEachInstanceInUse(reference, [](const KIVIProduct_var& instance) {
    if (FAILED(instance->IsReference())) (void)_WarnPublicationPointingObjects(instance);
  });

  KIVSpecIterator* iterator = nullptr;
  _GetProdListOfAllInstances(reference, iterator);
  const std::unique_ptr<KIVSpecIterator> instances(iterator);
  (void)_ManageCBModifGeoByProducts(iterator, /*direction=*/1, /*dispatchNow=*/1, nullptr);
}

/// Makes the visualization files of parts and shapes that the new documents use but that stay
/// closed. A view can then show them. The files also tell which part numbers clash.
void MakeVisualizationFiles(const KIVListPtrKIVDocument& newcomers) {
  if (KIVPrdSettings::IsCacheOn() <= 0) return;
  KIVListValKIVBaseUnknown_var shown, made;
  // Includes the assemblies below that were open before: their parts may clash only now that a new
  // document uses both.
  std::vector<KIVDocument*> users(newcomers.begin(), newcomers.end());
  std::unordered_set<KIVDocument*> known(newcomers.begin(), newcomers.end());
  for (std::size_t next = 0; next < users.size(); ++next) {
    KIVDocument* const document = users[next];
    const KIVIPointedSymbols_var links = document->IsNull() ? nullptr : document;
    KIVListValKIVBaseUnknown_var pointed;
    if (links) (void)links->ListPointedDocuments(0, pointed);
    const bool hasParts = !pointed.IsEmpty() && document->IsAKindOf("KIVProduct");
    for (const KIVIDocId_var id : pointed) {
      if (hasParts || id->GetType() == "KIVShape") shown.Append(id);
      KIVDocument* const open = hasParts ? KIVDocumentServices::GetDocumentInSession(id) : nullptr;
      if (open && known.insert(open).second) users.push_back(open);
    }
  }
  shown.RemoveDuplicates();  // several assemblies can list the same part
  // The errors have been reported already.
  KIVPrdPrivateServices::ReleaseError(PrdMakeVisualizationFiles(shown, made));
  PrdReportShownNamesakes(known, shown);
}

}  // namespace

void PrdArrivals::Watch() { KIVSessionState<Door>(); }

void PrdArrivals::Welcome(const KIVListPtrKIVDocument& arrived) {
  const KIVSpecUpkeepScope noUndoStep;
  const auto welcomed = std::exchange(KIVSessionState<AtTheDoor>().welcomed, {});
  const auto drawn = std::exchange(KIVSessionState<AtTheDoor>().drawn, {});
  const std::unordered_set<KIVDocument*> newcomers(arrived.begin(), arrived.end());
  const KIVListValKIVBaseUnknown_var showing = ThoseWhoseShapeHasCome(arrived, newcomers);
  KIVListValKIVBaseUnknown_var placed, undrawn;
  for (KIVDocument* const document : arrived) {
    if (document->IsNull()) continue;
    PrdFollowPathsIn(document);
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    if (!root) continue;
    const std::vector<KIVISpecObject_var> components = LinkUsers(document, root, newcomers);
    if (components.empty()) {
      // Some documents point at the new one although they have no component made from it. They
      // contain parts that were designed in its context, and the paths of these parts can be
      // resolved now.
      for (KIVDocument* const user : document->IsPointedBy()) {
        if (!newcomers.contains(user)) PrdFollowPathsIn(user);
      }
      continue;
    }
    if (welcomed.contains(root)) continue;
    ConnectComponents(components, document);
    placed.Append(root);
    if (!drawn.contains(root)) undrawn.Append(root);
  }

  if (!KIVPrdWorkModeServices::AreWeChangingMode()) {
    KIVListValKIVBaseUnknown_var connected = showing;
    connected.Append(placed);
    connected.RemoveDuplicates();
    const std::vector<KIVIProduct_var> references(connected.begin(), connected.end());
    PrdRelinkAfterLoad(references);
    for (const KIVIProduct_var& reference : references) SynchronizeAndWatch(reference);
  }
  MakeVisualizationFiles(arrived);
  PrdShowComponentsAnew(ShownInstancesOf(undrawn));
  PrdShowShapesAnew(ShownInstancesOf(showing));
  if (KIVPrdDocListener* const listener = KIVPrdGetDocListener(/*create=*/0)) {
    listener->FollowShapesOfReps(/*changesModes=*/placed.IsEmpty());
  }
}

void PrdArrivals::NoteWelcomed(const std::vector<KIVIProduct_var>& references) {
  for (const KIVIProduct_var& reference : references) {
    const KIVDocument* const document = PrdDocumentOf(reference);
    if (document && document->IsAKindOf("KIVPart")) {
      KIVSessionState<AtTheDoor>().welcomed.insert(reference);
    }
  }
}

void PrdArrivals::NoteDrawn(const KIVIProduct_var& reference) {
  KIVSessionState<AtTheDoor>().drawn.insert(reference);
}

bool PrdArrivals::IsDrawn(const KIVIProduct_var& reference) {
  return KIVSessionState<AtTheDoor>().drawn.contains(reference);
}
