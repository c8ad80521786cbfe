#pragma once

#include <utility>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecTransaction.h"

/// Adds a record to the step that the feature's document is recording. Nothing happens when there
/// is no such step or no feature.
inline void PrdRecordForUndo(const KIVISpecObject_var& feature, KIVSpecModification* record) {
  if (KIVSpecTransaction* const transaction = KIVSpecGetCurrentTransaction(feature)) {
    (void)transaction->Register(record);
  }
}

/// The same, but the record is made only when it is needed.
template <class Record, class... Arguments>
void PrdRecordForUndo(const KIVISpecObject_var& feature, Arguments&&... arguments) {
  if (KIVSpecTransaction* const transaction = KIVSpecGetCurrentTransaction(feature)) {
    (void)transaction->Register(KIVNew<Record>(std::forward<Arguments>(arguments)...));
  }
}
