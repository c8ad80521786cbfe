#include "product/events/KIVPrdRootEventDispatcher.h"

#include <typeinfo>
#include <unordered_set>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVPin.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

unsigned char __InteractiveMode = 1;

namespace {

struct SessionDispatcher {
  const KIVPrdRootEventDispatcher_var dispatcher = KIVNew<KIVPrdRootEventDispatcher>();

  ~SessionDispatcher() { __InteractiveMode = 1; }
};

/// Replays the undo or redo of a change as a KIVPrdModification does, without storing one.
void Replay(const KIVIProduct_var& product, const KIVNotification_var& change, PrdRecordMode mode,
            bool isUndo) {
  const auto record = KIVNew<KIVPrdModification>(product, change, mode, 1);
  if (isUndo) return record->Refuse();
  record->SetUndone();
  record->Redo();
}

// Undo records for a single component that was added or removed. A transaction can have a million
// of them, so they only store the component. Undo and redo find its father from there.

class AdditionRecord final : public KIVSpecEntry {
 public:
  explicit AdditionRecord(KIVIProduct* added) : m_added(added) {}

  void Replay(bool isUndo) override {
    const KIVIProduct_var father = m_added->GetFatherProduct();
    const auto addition = KIVNew<KIVPrdProductAddedNotification>(father, m_added);
    ::Replay(father, addition, PrdForAllInstances, isUndo);
  }

 private:
  const KIVPin<KIVIProduct> m_added;
};

class MoveRecord final : public KIVSpecEntry {
 public:
  explicit MoveRecord(KIVIProduct* moved) : m_moved(moved) {}

  void Replay(bool isUndo) override {
    const KIVIProduct_var moved = m_moved.Get();
    if (moved->IsNull()) return;  // its document has been closed
    ::Replay(moved, KIVNew<KIVPrdMovedNotification>(moved), PrdForThisProduct, isUndo);
  }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  const KIVPin<KIVIProduct> m_moved;
};

template <class Record>
void RecordShort(const KIVIProduct_var& component) {
  if (auto* const transaction = KIVSpecGetCurrentTransaction(KIVISpecObject_var(component))) {
    (void)transaction->Register(std::make_unique<Record>(component));
  }
}

/// The added component. Empty when the notification tells more than the addition alone.
KIVIProduct_var PlainAddition(const KIVIProduct_var& father, const KIVNotification& notification) {
  if (typeid(notification) != typeid(KIVPrdProductAddedNotification)) return nullptr;
  const auto& addition = static_cast<const KIVPrdProductAddedNotification&>(notification);
  if (addition.IsItAReplaceNotif() || addition.IsReinitVisuNotif()) return nullptr;
  KIVBaseUnknown* const added = addition.GetCreatedObject();
  return KIVSpecStructure::FatherOf(added) == father.GetComponent() ? added : nullptr;
}

/// The reference of the product. While that is not loaded, the stored component of which the
/// product is a copy, or the product itself.
KIVISpecObject_var NearestToReference(const KIVIProduct_var& product) {
  KIVISpecObject_var reference = product->GetReferenceProduct();
  if (!reference) KIVPrdObjectServices::GetReferenceObject(product, reference);
  return reference;
}

// Makes the undo records for a change that all instances of the product show. Undo and redo update
// all instances, so each document needs only one record.
void RecordForAllInstances(KIVIProduct_var product, KIVNotification_var notification) {
  const KIVISpecObject_var reference = NearestToReference(product);
  if (!reference) return;
  if (reference == product && reference->GetNumberOfInstances() == 0) {
    const KIVIProduct_var added = PlainAddition(product, *notification);
    if (added) return RecordShort<AdditionRecord>(added);
  }
  // The component may have been added through an instance that is deleted by the time of an undo.
  // So the record is made for the reference.
  if (reference != product && dynamic_cast<KIVPrdComponentMarks*>(notification.Get())) {
    if (KIVNotification* const ofReference = PrdUpdateNotification(reference, notification)) {
      product = reference;
      notification = KIVNotification_var::Adopt(ofReference);
    }
  }

  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  const KIVDocument* const edited = editor ? editor->GetDocument() : nullptr;
  const KIVDocument* const home = PrdDocumentOf(product);
  const auto record = KIVNew<KIVPrdModification>(product, notification, PrdForAllInstances, 0);

  using Key = const KIVDocument*;
  std::unordered_set<Key, std::hash<Key>, std::equal_to<>, KIVSlabAllocator<Key>> served;
  const KIVDocument* latest = nullptr;  // mostly that of the next instance, too
  const auto serve = [&](const KIVBaseUnknown_var& instance) {
    const KIVDocument* const document = PrdDocumentOf(instance);
    if (document == std::exchange(latest, document) || !document) return;
    if (!served.insert(document).second) return;
    static const KIVMetaClass* const kClipboard = KIVMetaClass::Find("KIVSpecClip");
    if (document->IsAKindOf(kClipboard)) return;
    if (document == home) record->IncrementCount();
    if (document == edited) record->RetargetTo(KIVIProduct_var(instance));
    PrdRecordForUndo(instance, record);
  };
  PrdForEachInstance(reference, std::cref(serve));
}

void Record(KIVNotification* notification, int mode) {
  const bool isMove = typeid(*notification) == typeid(KIVPrdMovedNotification);
  const auto product =
      KIVIProduct_var::Adopt(isMove ? static_cast<KIVPrdModify*>(notification)->GetModifiedProduct()
                                    : GetModifiedProduct(notification));
  if (!product) return;

  if (mode == PrdForAllInstances) {
    RecordForAllInstances(product, notification);
  } else if (isMove) {
    RecordShort<MoveRecord>(product);
  } else {
    PrdRecordForUndo(product, KIVNew<KIVPrdModification>(product, notification, mode, 1));
  }
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdRootEventDispatcher, KIVCommand, KIVImplementation)

KIVPrdRootEventDispatcher* KIVPrdGetRootEventDispatcher() {
  return KIVSessionState<SessionDispatcher>().dispatcher;
}

void PrdAnnounce(const KIVIProductInSession_var& product, KIVNotification* change,
                 PrdRecordMode mode) {
  KIVPrdGetRootEventDispatcher()->SetCurrentNotification(change, mode);
  product->ConnectAndVisualize(change, /*redraw=*/1, mode == PrdForAllInstances);
}

void PrdAnnounceOne(const KIVIProductInSession_var& product, KIVNotification* change) {
  if (__InteractiveMode) return PrdAnnounce(product, change);
  product->ConnectAndVisualize(change, /*redraw=*/1, /*allInstances=*/1);
}

void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*) {
  KIVPrdGetRootEventDispatcher()->DeliverQueue();
}

KIVPrdRootEventDispatcher::KIVPrdRootEventDispatcher()
    : KIVCommand(nullptr, "PrdRootEventDispatcher") {}

void KIVPrdRootEventDispatcher::SetCurrentNotification(KIVNotification* notification, int mode) {
  m_current = m_isDispatchOn ? notification : nullptr;
  m_isCurrentOpen = false;
  // A subscriber has changed the structure. This belongs to the same transaction, and its undo must
  // update the views.
  if (m_isDelivering && notification && !m_isLogLocked && KIVApplication::IsInTransaction()) {
    Record(notification, mode);
  }
  if (!m_isDispatchOn) return;
  if (!notification) return EmptyQueue();
  // A load announces each place of each part. If nobody listens, these are not queued, since the
  // next transaction would have to deliver them.
  if (!Takes(notification->IsA())) {
    m_current = nullptr;
    return;
  }

  if (!m_queue) m_queue.emplace();
  m_queue->Append(notification);
  AddCBOnEndTransaction();
  if (!KIVApplication::IsInTransaction()) {
    m_settledCount = m_queue->Items().Size();
  } else if (!m_isLogLocked) {
    Record(notification, mode);
    m_isCurrentOpen = true;
  }
}

bool KIVPrdRootEventDispatcher::Takes(const char* notification) {
  // While __InteractiveMode is 0, all notifications are queued, since only a delivery sets it back
  // to 1.
  if (!__InteractiveMode || KIVApplication::IsInTransaction()) return true;
  const KIVCallbackManager& audience = *GetDefaultCallbackManager(this);
  return audience.HasSubscribers(notification) ||
         audience.HasSubscribers("KIVPrdEndDispatchNotification") ||
         audience.HasSubscribers("KIVPrdGlobalNotification");
}

KIVNotification* KIVPrdRootEventDispatcher::GetCurrentNotification() { return m_current; }

KIVListPtrKIVNotification* KIVPrdRootEventDispatcher::GetListOfNotification() {
  return m_queue ? &m_queue->Items() : nullptr;
}

unsigned char KIVPrdRootEventDispatcher::GetDispatchState() { return m_isDispatchOn; }

unsigned char KIVPrdRootEventDispatcher::IsStructureUnderConstruction() {
  return m_isUnderConstruction;
}

void KIVPrdRootEventDispatcher::LockLog() { m_isLogLocked = true; }

void KIVPrdRootEventDispatcher::UnlockLog() { m_isLogLocked = false; }

void KIVPrdRootEventDispatcher::SetDispatch_Off() { m_isDispatchOn = false; }

void KIVPrdRootEventDispatcher::SetDispatch_On() { m_isDispatchOn = true; }

HRESULT KIVPrdRootEventDispatcher::StartStructureUnderConstruction(void* data) {
  return SetUnderConstruction(true, data);
}

HRESULT KIVPrdRootEventDispatcher::EndStructureUnderConstruction(void* data) {
  return SetUnderConstruction(false, data);
}

void KIVPrdRootEventDispatcher::FlushPrdMovedNotif() {
  if (!m_isDispatchOn || !m_queue) return;

  KIVPrdNotificationList moves, others;
  int position = 0, settledCount = 0;
  for (KIVNotification* notification : m_queue->Items()) {
    const bool isMove = dynamic_cast<KIVPrdMovedNotification*>(notification);
    (isMove ? moves : others).Append(notification);
    if (++position <= m_settledCount && !isMove) ++settledCount;
  }
  m_queue->Swap(others);
  m_settledCount = settledCount;

  const KIVPrdDispatchOff off;
  const KIVScopedValue delivering(m_isDelivering, true);
  for (KIVNotification* move : moves.Items()) DispatchCallbacks(this, move);
}

void KIVPrdRootEventDispatcher::ForcePersistent() {}

void KIVPrdRootEventDispatcher::ResetPersistent() {}

// Always subscribe: a second subscription does no harm, but a flag that remembers the first would
// still be set for the next application.
void KIVPrdRootEventDispatcher::AddCBOnEndTransaction() {
  KIVApplication* const application = KIVApplication::MainApplication();
  if (!application) return;
  application->Subscribe(KIVTransactionEnd, this, this, KIVPrdDispatchCurrentEvent);
  application->Subscribe(KIVTransactionTakenBack, this, this, [](KIVCommand*, int, void* self) {
    static_cast<KIVPrdRootEventDispatcher*>(self)->TakeBack();
  });
}

void KIVPrdRootEventDispatcher::RemoveCBOnEndTransaction() {
  KIVApplication* const application = KIVApplication::MainApplication();
  if (!application) return;
  application->RemoveSubscribe(KIVTransactionEnd, this);
  application->RemoveSubscribe(KIVTransactionTakenBack, this);
}

void KIVPrdRootEventDispatcher::DeliverQueue() {
  m_isCurrentOpen = false;
  if (!m_isDispatchOn || !m_queue) return;

  if (!m_queue->Items().IsEmpty()) {
    // `all` has a copy of the list, since a subscriber can change the queue.
    const auto all = KIVNew<KIVPrdGlobalNotification>(&m_queue->Items());
    try {
      {
        const KIVPrdDispatchOff off;
        const KIVScopedValue delivering(m_isDelivering, true);
        for (KIVNotification* each : *all->GetListOfNotification()) DispatchCallbacks(this, each);
        KIVPrdEndDispatchNotification end;
        DispatchCallbacks(this, &end);
      }
      DispatchCallbacks(this, all);
    } catch (...) {
      EmptyQueue();  // nothing is delivered twice
      throw;
    }
    EmptyQueue();
  }
  __InteractiveMode = 1;
}

void KIVPrdRootEventDispatcher::EmptyQueue() {
  m_current = nullptr;
  m_settledCount = 0;
  if (m_queue) m_queue->Clear();
  RemoveCBOnEndTransaction();
}

// Called when the transaction is taken back: drops its notifications. Those that were queued before
// it are still true, and stay in the queue.
void KIVPrdRootEventDispatcher::TakeBack() {
  if (m_settledCount == 0) return EmptyQueue();
  m_current = nullptr;
  m_queue->Truncate(m_settledCount);
}

HRESULT KIVPrdRootEventDispatcher::SetUnderConstruction(bool on, void* data) {
  m_isUnderConstruction = on;
  KIVPrsStructureUnderConstruction notification(on, data);
  DispatchCallbacks(this, &notification);
  return S_OK;
}
