#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Passed through a replay; a record has no need to look into it.
class KIVSetSpec {};

KIV_DECLARE(KIVSpecModification)

/// What a step of undo means to a document in which one of its records was registered: whether it
/// is in the document's history, and whether others keep it when the document closes or its history
/// is emptied. A step may mean several of these to one document.
enum class KIVSpecStake {
  News = 1,    ///< The document is told of the step. That is in the histories of others.
  Upkeep = 2,  ///< That of Work in a KIVSpecUpkeepScope: not in its history, but closes with it.
  Choice = 4,  ///< In its history. Others keep the step.
  Work = 8,    ///< In its history, and goes with it.
};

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
  /// News and Choice are for records that can be replayed when the document has closed.
  virtual KIVSpecStake GetStake() const { return KIVSpecStake::Work; }
  virtual void Dump() {}
  /// Empty unless a class has such a copy.
  virtual KIVSpecModification_var CopyForRecord() { return nullptr; }
  virtual void Redo() {}
  virtual void Refuse() {}
};
