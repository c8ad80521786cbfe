#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)
class KIVFeatureStore;

/// One document's share of the step that KIVApplication::Transaction is recording. Borrowed.
class KIVSpecTransaction {
 public:
  /// Appends the record with a reference of its own. A record may be registered several times and
  /// in several documents, and is then replayed as often. E_FAIL once the transaction has ended.
  HRESULT Register(KIVSpecModification* record);

 private:
  friend class KIVFeatureStore;
  explicit KIVSpecTransaction(KIVFeatureStore& store) : m_store(store) {}

  KIVFeatureStore& m_store;
};

/// That of the feature's document, also for a feature that has just been removed. Null outside the
/// application's transactions, while the document starts up and during a replay: nothing is
/// recorded then, which is normal.
KIVSpecTransaction* KIVSpecGetCurrentTransaction(KIVISpecObject* feature);
/// The same for a document.
KIVSpecTransaction* KIVSpecGetDocumentTransaction(KIVDocument* document);

/// 0: no replay; 1: an undo is under way, or a transaction is taken back; 2: a redo.
int KIVSpecGetUndoRedoMode();
