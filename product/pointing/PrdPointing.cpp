#include "product/pointing/PrdPointing.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecObject.h"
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

namespace {

void Follow(const KIVBaseUnknown_var& object) {
  if (object->IsNull()) return;
  const KIVNoLoadScope noLoad;
  if (const KIVPathKeeperCalls_var keeper = object) keeper->FollowPath();
}

/// Undo record: a path has come to lead somewhere else. Where, is known only when the whole step
/// has been replayed.
class PathChange final : public KIVPrdSmallRecord {
 public:
  explicit PathChange(KIVBaseUnknown_var object) : m_object(std::move(object)) {}

  void Redo() override { Replay(); }
  void Refuse() override { Replay(); }

 private:
  void Replay() {
    KIVDocument* const document = PrdDocumentOf(m_object);
    if (!document) return;
    // Only the paths of these tell where they are registered.
    for (const KIVBaseUnknown_var& each : ListConcerned()) {
      if (const KIVPathKeeperCalls_var keeper = each) keeper->LeavePlaces();
    }
    AddCallback(this, document, KIVDocument::UNDO_REDO, [this, document](auto...) {
      RemoveCallbacksOn(this, document, KIVDocument::UNDO_REDO);
      for (const KIVBaseUnknown_var& each : ListConcerned()) Follow(each);
    });
  }

  /// A copy of a connection or of a virtual link registers by itself, whenever it is looked at.
  std::vector<KIVBaseUnknown_var> ListConcerned() const {
    if (m_object->IsNull()) return {};
    if (!m_object->Answers<KIVIConnection>() && !m_object->Answers<KIVIVirtualLink>()) {
      return {m_object};
    }
    std::vector<KIVBaseUnknown_var> all;
    PrdForEachInstance(m_object, [&](const KIVBaseUnknown_var& each) { all.push_back(each); });
    return all;
  }

  const KIVBaseUnknown_var m_object;
};

}  // namespace

std::vector<KIVBaseUnknown_var> PrdListPointing(const KIVBaseUnknown* holder) {
  std::vector<KIVBaseUnknown_var> objects;
  const auto links = KIVIPrdInverseLink_var::Existing(holder);
  if (const std::unique_ptr<KIVListValKIVBaseUnknown_var> all{links ? links->GetInverseLinks()
                                                                    : nullptr}) {
    for (KIVBaseUnknown_var& object : *all) {
      if (object && !object->IsNull()) objects.push_back(std::move(object));
    }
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
  if (const auto waiting = KIVIPrdTempoInverseLink_var::Existing(product)) {
    for (const KIVIPublicationImpacts_var user : TakeList(waiting->GetTempoInverseLinks())) {
      if (user && !user->IsNull()) user->Reconnect();
    }
  }
  return S_OK;
}

void PrdFollowPath(const KIVBaseUnknown_var& object) {
  if (!object->Answers<KIVIPublicationImpacts>()) return;
  Follow(object);
  PrdRecordForUndo<PathChange>(object, object);
}

void PrdFollowMembers(const KIVIContainer_var& container, const char* kind) {
  if (!container) return;
  for (const KIVBaseUnknown_var& keeper : container->ListMembersHere(kind)) Follow(keeper);
}

void PrdFollowPathsIn(KIVDocument* document) {
  PrdFollowMembers(document->GetRootContainer("KIVIContainer"));
  const KIVIContainer_var compound = document->GetCompoundContainer();
  if (!compound) return;
  for (const KIVIContainer_var inner : compound->ListMembersHere("KIVIContainer")) {
    PrdFollowMembers(inner);
  }
}

void PrdEndWait(const KIVBaseUnknown_var& object, const KIVBaseUnknown* product) {
  if (!PrdIsWaitingAt(object, product)) return;
  (void)KIVIPrdTempoInverseLink_var(product)->RemoveTempoInverseLink(object);
  PrdRecordForUndo<PathChange>(object, object);
}

void PrdWarnLinksOfRemoval(KIVIPrdInverseLink* target) {
  for (const KIVISpecObject_var link : TakeList(target->GetInverseLinks())) {
    if (!link || link->IsNull() || link->IsAKindOf("CONNECTORSFAMILY")) continue;
    if (!link->Answers<KIVIPrdLink>() || !KIVSpecGetCurrentTransaction(link)) continue;
    KIVIPublicationImpacts_var(link)->WarnOrDelete(target);
  }
}
