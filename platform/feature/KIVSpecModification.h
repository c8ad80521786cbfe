#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Passed through a replay; a record has no need to look into it.
class KIVSetSpec {};

KIV_DECLARE(KIVSpecModification)

/// How a step of undo concerns a document in which one of its records was registered: whether the
/// user can undo the step from that document, and whether the other documents keep it when that
/// document closes or its history is emptied. Several of these may hold for one document.
enum class KIVSpecStake {
  News = 1,    ///< It only hears of the step, which is in the histories of others.
  Upkeep = 2,  ///< Work during upkeep: not in its history, but the step ends when it closes.
  Choice = 4,  ///< In its history. The others keep the step.
  Work = 8,    ///< In its history. The others lose the step with it.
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
  /// Empty, unless a derived class makes such a copy.
  virtual KIVSpecModification_var CopyForRecord() { return nullptr; }
  virtual void Redo() {}
  virtual void Refuse() {}
};
