#pragma once

// The undo history. A step is one transaction, with its entries in one order whatever documents
// they belong to. There is one stack of steps that are done and one of those undone; the history of
// a document is the steps among them that wrote in it, in one that uses it, or in one that these
// use. So two assemblies with the same part, which need not be loaded, do not undo each other.

#include <memory>
#include <vector>

#include "platform/feature/store/Store.h"

namespace kiv_feature {

using Entry = KIVSpecEntry;

/// Writes in this document are recorded now.
bool IsRecording(const Store& store);
/// Whether the open step has made the feature, so that the undo of the step removes it.
bool IsNewInOpenStep(const Feature& feature);
/// Whether the open step has made the feature, which has no value yet, and no program has
/// registered a record since. Then the first text that the feature gets needs no entry, for no
/// replay could see the feature without that text. The naming of components relies on this: see
/// KIVSpecGoesWithStep.
bool GoesWithFirstText(const Feature& feature);
/// Appends the entry to the open step. Only while IsRecording.
void Record(Store& store, std::unique_ptr<Entry> entry);
/// The latest entry of the open step; null when there is none, or when a program has registered a
/// record after it.
Entry* LatestEntry();
/// Drops the entry that LatestEntry gives, after a replay has taken its change back. A step without
/// any other entry does not get into the history.
void DropLatestEntry();

/// Open this around a change and all that follows from it at once. While a step is recorded, the
/// outermost throws std::bad_alloc when there is too little memory to take one more change back. So
/// a step that outgrows the memory ends between two changes, never within one.
class WholeChange {
 public:
  /// A destructor cannot be refused its changes.
  explicit WholeChange(bool canBeRefused = true) {
    if (s_open == 0 && canBeRefused) RequireMemory();
    ++s_open;
  }
  ~WholeChange() { --s_open; }
  WholeChange(const WholeChange&) = delete;

 private:
  static void RequireMemory();

  static inline int s_open = 0;
};

/// Whether Undo or Redo would find a step.
bool HasSteps(Store& store);
HRESULT Undo(Store& store);
HRESULT Redo(Store& store);
/// Drops the steps in the history of the store, and those that could only be replayed after them.
/// Other documents keep the steps that only made a choice in this one: see KIVSpecStake.
void DropSteps(Store& store);
/// For a store that closes: drops the steps that wrote in it, and those that could only be replayed
/// after them. All other steps stay and let go of the store; so does a step that is being recorded
/// or replayed.
void LeaveHistory(Store& store);

}  // namespace kiv_feature
