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

/// One of the entries of which a step of undo consists. A program derives a record from this class,
/// rather than from KIVSpecModification, when one step may hold a million of them. An entry belongs
/// to one document, and is deleted with its step.
class KIVSpecEntry : public KIVSlabAllocated {
 public:
  virtual ~KIVSpecEntry() = default;
  virtual void Replay(bool isUndo) = 0;
  /// See KIVSpecModification::GetStake.
  virtual KIVSpecStake GetStake() const { return KIVSpecStake::Work; }

  // For the feature library

  /// Appends the features that it changes.
  virtual void ListTouched(KIVSlabVector<kiv_feature::Feature*>&) const {}
  /// Whether the entry changes nothing but whether a feature counts as up to date.
  virtual bool IsOnlyMark() const { return false; }
  /// Whether the entry is about to write the value that is there already, so that only the stamp
  /// changes.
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

/// The share that the feature's document has in the open step, also for a feature that has just
/// been removed. Null outside the application's transactions, while the document starts up and
/// during a replay: nothing is recorded then, which is normal.
KIVSpecTransaction* KIVSpecGetCurrentTransaction(KIVISpecObject* feature);
/// The share that the document has in the open step; null as for KIVSpecGetCurrentTransaction.
KIVSpecTransaction* KIVSpecGetDocumentTransaction(KIVDocument* document);

/// Whether the open step has made the feature. Then its undo removes the feature, and its redo
/// brings it back as it is at the end of the step.
bool KIVSpecIsNewInStep(const KIVBaseUnknown* feature);

/// How many steps have begun. What a program has noted since the number last grew is never seen by
/// an undo or redo, if the open step has changed it again.
std::uint64_t KIVSpecCountSteps();

/// Whether the feature is new and gets its first text now. That is not recorded: an undo removes
/// both at once. So a program that notes the text elsewhere, as a name, must not record that
/// either.
bool KIVSpecGoesWithStep(const KIVBaseUnknown* feature);

/// What is under way. 0: nothing of these; 1: an undo, or the taking back of a transaction; 2: a
/// redo.
int KIVSpecGetUndoRedoMode();
