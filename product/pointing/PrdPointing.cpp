#include "product/pointing/PrdPointing.h"

#include <utility>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecNotification.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/system/KIVCallbacks.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdMissingNames.h"

namespace {

/// The object follows its path to the end. When it watched the products on the old path, it watches
/// those on the new one.
void Follow(const KIVBaseUnknown_var& object) {
  const KIVNoLoadScope noLoad;
  const KIVPathKeeperCalls_var keeper(object->IsNull() ? nullptr : object);
  if (!keeper) return;
  const PrdPathWalk walk(object);
  keeper->FollowPath();
  const KIVPrdRelayUserUpdate_var watcher = KIVIPrsLateDependencies_var::Existing(object);
  if (watcher) watcher->WatchAgain();
  KIVPrdRelayUserUpdate::LetCopiesWatchAgain(object);
}

/// The object and, for a connection or a virtual link, its copies. Each of these copies registers
/// on its own when its target is asked for.
std::vector<KIVBaseUnknown_var> ListWithCopies(const KIVBaseUnknown_var& object) {
  if (object->IsNull()) return {};
  const KIVISpecObject_var feature = object;
  if (!feature || feature->GetNumberOfInstances() == 0) return {object};
  if (!object->Answers<KIVIConnection>() && !object->Answers<KIVIVirtualLink>()) return {object};
  std::vector<KIVBaseUnknown_var> all;
  PrdForEachInstance(object, [&](const KIVBaseUnknown_var& each) { all.push_back(each); });
  return all;
}

/// Undo record: the path of an object leads to another target than before.
class PathChange final : public KIVPrdSmallRecord {
 public:
  explicit PathChange(KIVBaseUnknown_var object) : m_object(std::move(object)) {}

  void Redo() override { PrdFollowPathWhenReplayed(m_object); }
  void Refuse() override { PrdFollowPathWhenReplayed(m_object); }
  /// The record need not outlive the document of the object: when the document is opened again, all
  /// its objects follow their paths.
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  const KIVBaseUnknown_var m_object;
};

}  // namespace

/// Collects objects with paths in a document that an undo or redo has changed. The names on a path
/// can be restored later than the path itself. So all these objects follow their paths at the end
/// of the undo or redo.
KIV_INTERFACE(KIVPrdReplayedPaths, "")
class KIVPrdReplayedPaths : public virtual KIVBaseUnknown {
 public:
  virtual void Add(const KIVBaseUnknown_var& object) = 0;
};

class KIVEPrdReplayedPaths final : public KIVPrdReplayedPaths {
  KIV_CLASS(KIVEPrdReplayedPaths)

 public:
  void Add(const KIVBaseUnknown_var& object) override {
    if (m_touched.IsEmpty()) {
      AddCallback(this, GetImpl(), KIVDocument::UNDO_REDO, &KIVEPrdReplayedPaths::OnEnd);
    }
    KIVSpecTellOfReplay(KIVDocument_var(GetImpl()));  // a load may have added objects before
    m_touched.Append(object);
  }

  /// Forgets the collected objects when the document is closed. Loading a document collects objects
  /// too, and these stay in m_touched until the next undo or redo, which may never come.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) m_touched.RemoveAll();
    return KIVPrdReplayedPaths::ChangeComponentState(from, to, context);
  }

 private:
  void OnEnd(const char*, void*, KIVNotification*, void*, int) {
    RemoveCallbacksOn(this, GetImpl(), KIVDocument::UNDO_REDO);
    KIVListValKIVBaseUnknown_var touched = std::exchange(m_touched, {});
    touched.RemoveDuplicates();
    for (const KIVBaseUnknown_var& object : touched) {
      for (const KIVBaseUnknown_var& each : ListWithCopies(object)) Follow(each);
    }
  }

  KIVListValKIVBaseUnknown_var m_touched;
};

KIV_DEFINE_CLASS(KIVEPrdReplayedPaths, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVPrdReplayedPaths, KIVEPrdReplayedPaths)

std::vector<KIVBaseUnknown_var> PrdListPointing(const KIVBaseUnknown* holder) {
  std::vector<KIVBaseUnknown_var> objects;
  const auto links = KIVIPrdInverseLink_var::Existing(holder);
  for (KIVBaseUnknown_var& object : TakeList(links ? links->GetInverseLinks() : nullptr)) {
    if (object && !object->IsNull()) objects.push_back(std::move(object));
  }
  return objects;
}

std::vector<KIVBaseUnknown_var> PrdListWaiting(const KIVBaseUnknown* product) {
  const auto waiting = KIVIPrdTempoInverseLink_var::Existing(product);
  if (!waiting) return {};
  const KIVListValKIVBaseUnknown_var entries = TakeList(waiting->GetTempoInverseLinks());
  std::vector objects(entries.begin(), entries.end());
  std::erase_if(objects, [](const auto& object) { return object->IsNull(); });
  return objects;
}

bool PrdIsWaitingAt(const KIVBaseUnknown* object, const KIVBaseUnknown* product) {
  const auto waiting = KIVIPrdTempoInverseLink_var::Existing(product);
  return waiting && waiting->IsTempoInverseLink(object);
}

HRESULT _WarnPublicationPointingObjects(const KIVIProduct_var& product) {
  if (!product) return E_FAIL;
  for (const KIVIPublicationImpacts_var user : PrdListWaiting(product)) {
    if (user && !user->IsNull()) user->Reconnect();
  }
  return S_OK;
}

void PrdFollowPath(const KIVBaseUnknown_var& object) {
  if (!object->Answers<KIVIPublicationImpacts>()) return;
  Follow(object);
  PrdFollowPathAfterUndo(object);
}

void PrdFollowPathAfterUndo(const KIVBaseUnknown_var& object) {
  PrdRecordForUndo<PathChange>(object, object);
}

void PrdFollowPathWhenReplayed(const KIVBaseUnknown_var& object) {
  const KIVPrdReplayedPaths_var replayed(PrdDocumentOf(object));
  if (!replayed) return;
  // Unregister the object and its copies now. Some objects find the place where they are registered
  // only through their present path, which the undo changes.
  for (const KIVBaseUnknown_var& each : ListWithCopies(object)) {
    if (const KIVPathKeeperCalls_var keeper = each) keeper->LeavePlaces();
  }
  replayed->Add(object);
}

void PrdFollowPathsAtReplayed(const KIVBaseUnknown* target) {
  if (!KIVSpecGetUndoRedoMode()) return;
  // After the undo, the paths of these objects may not lead to `target` any more. So they
  // unregister now.
  for (const KIVBaseUnknown_var& each : PrdListPointing(target)) {
    PrdFollowPathWhenReplayed(each);
    if (each->Answers<KIVPathKeeperCalls>())
      KIVIPrdInverseLink_var(target)->RemoveInverseLink(each);
  }
  for (const KIVBaseUnknown_var& each : PrdListWaiting(target)) {
    PrdFollowPathWhenReplayed(each);
    (void)KIVIPrdTempoInverseLink_var(target)->RemoveTempoInverseLink(each);
  }
}

void PrdFollowMembers(const KIVIContainer_var& container, const char* kind) {
  if (!container) return;
  for (const KIVBaseUnknown_var& keeper : container->ListMembersHere(kind)) Follow(keeper);
}

void PrdFollowPathsIn(KIVDocument* document) {
  const KIVIContainer_var root = document->GetRootContainer("KIVIContainer");
  if (!root) return;
  PrdFollowMembers(root);
  for (const KIVIContainer_var inner : root->ListMembersHere("KIVIContainer")) {
    PrdFollowMembers(inner);
  }
}

void PrdEndWait(const KIVBaseUnknown_var& object, const KIVBaseUnknown* product) {
  if (!PrdIsWaitingAt(object, product)) return;
  (void)KIVIPrdTempoInverseLink_var(product)->RemoveTempoInverseLink(object);
  PrdFollowPathAfterUndo(object);
}

void PrdWarnLinksOfRemoval(KIVIPrdInverseLink* target) {
  for (const KIVISpecObject_var link : TakeList(target->GetInverseLinks())) {
    if (!link || link->IsNull() || link->IsAKindOf("CONNECTORSFAMILY")) continue;
    if (!link->Answers<KIVIPrdLink>() || !KIVSpecGetCurrentTransaction(link)) continue;
    KIVIPublicationImpacts_var(link)->WarnOrDelete(target);
  }
}
