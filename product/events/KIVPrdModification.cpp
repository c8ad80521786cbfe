/*
 * Turns an undo or redo step into a view update for one product change. Refuse and Redo go through
 * RunOrDefer, which replays the record at once or parks it in WaitingRecords, a session-wide map
 * keyed by document that the UNDO_REDO callback or ApplyUndoRedo empties. Either way ReplayUndo or
 * ReplayRedo runs, and TakeTurn decides from m_isUndone and m_countdown whether the call counts.
 * Show then passes the notification, or its opposite, to the target's views.
 */
#include "product/events/KIVPrdModification.h"

#include <unordered_map>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPrdReplayScope.h"
#include "product/model/PrdRoots.h"

namespace {

/// A notification about the representation that the product has now. The former one may have been
/// replaced when its document was loaded or unloaded.
KIVNotification_var AsOfNow(const KIVIProduct_var& target, KIVNotification* notification) {
  const bool namesRepresentation = dynamic_cast<KIVPrsVisuNotification*>(notification) ||
                                   dynamic_cast<KIVPrsUnVisuNotification*>(notification);
  KIVNotification* const now =
      namesRepresentation ? PrdUpdateNotification(target, notification) : nullptr;
  return now ? KIVNotification_var::Adopt(now) : KIVNotification_var(notification);
}

/// The records whose replay needs the whole result of the undo or redo under way.
class WaitingRecords : public virtual KIVBaseUnknown {
 public:
  void Add(const KIVDocument_var& document, KIVPrdModification* record, int listType) {
    const auto [entry, isFirst] = m_waiting.try_emplace(document);
    // One subscription per document is enough, since OnEnd replays both lists.
    if (isFirst) {
      AddCallback(this, document, KIVDocument::UNDO_REDO, &WaitingRecords::OnEnd, document.Get());
    }
    (listType == PrdUndo ? entry->second.toUndo : entry->second.toRedo).emplace_back(record);
  }

  void Replay(const KIVDocument_var& document) {
    // Taking the entry out first makes a later Replay for this document find nothing, and lets a
    // record added during the replay start a fresh entry with its own subscription.
    const auto waiting = m_waiting.extract(document);
    if (!waiting) return;
    RemoveCallbacksOn(this, document, KIVDocument::UNDO_REDO);
    const auto& [toUndo, toRedo] = waiting.mapped();
    // Undos run against the order of Add, redos with it: records added as A, B, C are undone as C,
    // B, A.
    for (auto record = toUndo.rbegin(); record != toUndo.rend(); ++record) (*record)->ReplayUndo();
    for (const auto& record : toRedo) record->ReplayRedo();
  }

 private:
  struct Lists {
    std::vector<KIV_var<KIVPrdModification>> toUndo, toRedo;
  };

  void OnEnd(const char*, void*, KIVNotification*, void* document, int) {
    Replay(static_cast<KIVDocument*>(document));
  }

  std::unordered_map<KIVDocument_var, Lists> m_waiting;
};

}  // namespace

KIV_DEFINE_CLASS(KIVPrdModification, KIVSpecModification, KIVImplementation)

KIVPrdModification::KIVPrdModification() = default;

KIVPrdModification::KIVPrdModification(KIVIProduct* product, KIVNotification* notification,
                                       int mode, int count)
    : m_product(product),
      m_isForAllInstances(mode == PrdForAllInstances),
      m_count(count),
      m_countdown(count),
      m_notification(notification) {}

void KIVPrdModification::Redo() { RunOrDefer(PrdRedo); }

void KIVPrdModification::Refuse() { RunOrDefer(PrdUndo); }

void KIVPrdModification::ReplayUndo() {
  if (!TakeTurn(PrdUndo)) return;
  const KIVPrdReplayScope replay;
  const auto opposite = KIVNotification_var::Adopt(PrdGetUndoNotification(m_notification));
  // Without an opposite nothing is shown, yet the change already counts as undone, so the next
  // redo still takes its turn.
  if (opposite) Show(Target(), opposite);
}

void KIVPrdModification::ReplayRedo() {
  if (!TakeTurn(PrdRedo)) return;
  const KIVPrdReplayScope replay;
  Show(Target(), m_notification);
}

void KIVPrdModification::IncrementCount() {
  ++m_count;
  ++m_countdown;
}

void KIVPrdModification::RetargetTo(KIVIProduct* instance) {
  if (!instance) return;
  m_product = instance;
  // If the instance has no reference, Target falls back to m_product, which is now the instance.
  m_reference = instance->GetReferenceProduct().Get();
}

void KIVPrdModification::AddUndoRedoModification(KIVDocument* document, KIVPrdModification* record,
                                                 int listType) {
  if (document && record) KIVSessionState<WaitingRecords>().Add(document, record, listType);
}

void KIVPrdModification::ApplyUndoRedo(KIVDocument* document) {
  KIVSessionState<WaitingRecords>().Replay(document);
}

void KIVPrdModification::AddModificationToDocument(int listType) {
  // Uses the document of m_product, since that of the instance may have been closed meanwhile.
  KIVDocument* const document = PrdDocumentOf(m_product);
  AddUndoRedoModification(document ? document : PrdDocumentOf(Target()), this, listType);
}

void KIVPrdModification::RunOrDefer(PrdEditionType edition) {
  // A record without a notification stops here, so a derived class of that kind has to override
  // Redo and Refuse to do anything in them.
  if (!m_product || !m_notification) return;
  if (PrdGetMode(m_notification, edition) != PrdAtOnce) return AddModificationToDocument(edition);
  edition == PrdUndo ? ReplayUndo() : ReplayRedo();
}

/// Whether this call has to replay the record. If so, the record counts as undone or redone from
/// now on, even if a view throws.
bool KIVPrdModification::TakeTurn(PrdEditionType edition) {
  const bool isUndo = edition == PrdUndo;
  // A new record has m_isUndone false and so ignores a redo until it is undone. The same test
  // stops repeated calls from other documents.
  if (!m_product || !m_notification || m_isUndone == isUndo) return false;
  // With m_count 3, two calls lower m_countdown to 2 and 1 and are turned away; the third reaches
  // 0, passes and resets it to 3. With m_count 0 or 1 the first call passes.
  if (PrdGetMode(m_notification, edition) == PrdDeferredOnce && --m_countdown > 0) return false;
  m_countdown = m_count;
  m_isUndone = isUndo;
  return true;
}

KIVIProduct_var KIVPrdModification::Target() const {
  return m_reference ? m_reference.Get() : m_product.Get();
}

void KIVPrdModification::Show(const KIVIProduct_var& target, KIVNotification* notification) const {
  const KIVIProductInSession_var shown(target);
  if (!shown) return;
  // Changes announced while the views update must not get undo records of their own.
  const KIVPrdLogLock lock;
  shown->ConnectAndVisualize(AsOfNow(target, notification), 1, m_isForAllInstances);
}
