#pragma once

#include <utility>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecTransaction.h"

/// Adds an undo record to the current transaction of the feature's document. Does nothing without a
/// transaction, and for an empty handle.
inline void PrdRecordForUndo(const KIVISpecObject_var& feature, KIVSpecModification* record) {
  if (KIVSpecTransaction* const transaction = KIVSpecGetCurrentTransaction(feature)) {
    (void)transaction->Register(record);
  }
}

/// Makes an undo record and adds it to the current transaction. Makes none when there is no
/// transaction.
template <class Record, class... Arguments>
void PrdRecordForUndo(const KIVISpecObject_var& feature, Arguments&&... arguments) {
  if (KIVSpecTransaction* const transaction = KIVSpecGetCurrentTransaction(feature)) {
    (void)transaction->Register(KIVNew<Record>(std::forward<Arguments>(arguments)...));
  }
}
