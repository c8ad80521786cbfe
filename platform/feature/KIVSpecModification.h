#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Passed through a replay; a record has no need to look into it.
class KIVSetSpec {};

KIV_DECLARE(KIVSpecModification)

/// Base of undo records. Writes on features record themselves; a record of this kind replays a side
/// effect, such as a notification or a name taken in the session.
///
/// Undo goes from the last entry of a step to the first, redo forward, records and writes in one
/// order. What needs the whole result waits for the event KIVDocument::UNDO_REDO.
class KIVSpecModification : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVSpecModification)

 public:
  explicit KIVSpecModification(int = 0) {}

  /// Not called by the undo engine; nor are Redo and Refuse.
  virtual void WSRedo() {}
  /// Redo.
  virtual void mRedo(int /*mode*/, KIVSetSpec& /*touched*/) {}
  /// Undo, or the open transaction is taken back.
  virtual void mRefuse(KIVSetSpec& /*touched*/) {}
  /// Whether it only tells others of the step, and can do so without the documents that it was
  /// registered in. When one of them closes that has no other share in the step, the step stays.
  virtual bool OutlivesDocument() const { return false; }
  virtual void Dump() {}
  /// Empty unless a class has such a copy.
  virtual KIVSpecModification_var CopyForRecord() { return nullptr; }
  virtual void Redo() {}
  virtual void Refuse() {}
};
