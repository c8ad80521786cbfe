#pragma once

#include <memory>
#include <vector>

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)
class KIVFeatureStore;

namespace kiv_feature {
class Feature;
}

/// What a step of undo consists of. A record that must stay small, because one step may hold a
/// million, derives from this. It stands in one document, and goes with the step.
class KIVSpecEntry : public KIVSlabAllocated {
 public:
  virtual ~KIVSpecEntry() = default;
  virtual void Replay(bool isUndo) = 0;
  /// As that of KIVSpecModification.
  virtual KIVSpecStake GetStake() const { return KIVSpecStake::Work; }

  // For the feature library

  /// Appends the features that it changes.
  virtual void ListTouched(KIVSlabVector<kiv_feature::Feature*>&) const {}
  /// Changes nothing but whether a feature counts as up to date.
  virtual bool IsOnlyMark() const { return false; }
  /// Is about to give a new stamp to what is there already.
  virtual bool IsInVain() const { return false; }
};

/// One document's share of the step that KIVApplication::Transaction is recording. Borrowed.
class KIVSpecTransaction {
 public:
  /// Appends the record with a reference of its own. A record may be registered several times and
  /// in several documents, and is then replayed as often. E_FAIL once the transaction has ended.
  HRESULT Register(KIVSpecModification* record);
  HRESULT Register(std::unique_ptr<KIVSpecEntry> record);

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

/// Whether the undo of the open step removes the feature, and its redo brings it back as it is
/// then.
bool KIVSpecIsNewInStep(const KIVBaseUnknown* feature);

/// Whether the feature is new and gets its first text now. That is not recorded: an undo removes
/// both at once. So a program that notes the text elsewhere, as a name, must not record that
/// either.
bool KIVSpecGoesWithStep(const KIVBaseUnknown* feature);

/// 0: no replay; 1: an undo is under way, or a transaction is taken back; 2: a redo.
int KIVSpecGetUndoRedoMode();
