#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An argument of KIVSpecModification::mRedo and mRefuse. It is empty.
class KIVSetSpec {};

KIV_DECLARE(KIVSpecModification)

/// How a step of undo concerns a document in which one of its records was registered: whether the
/// user can undo the step from that document, and whether the other documents keep it when that
/// document closes or its history is emptied. Several of these may hold for one document.
enum class KIVSpecStake {
  News = 1,    ///< The step is not in its history. The document only sends the events.
  Upkeep = 2,  ///< The step is not in its history, but is dropped when the document closes.
  Choice = 4,  ///< In its history. When the document closes, the others keep the step.
  Work = 8,    ///< In its history. When the document closes, the others lose the step.
};

/// Base of undo records. Writes on features record themselves; a record of this kind replays a side
/// effect, such as a notification or a name taken in the session.
///
/// Undo goes from the last entry of a step to the first, redo forward, records and writes in one
/// order. A program that needs the whole result subscribes to the event KIVDocument::UNDO_REDO
/// instead.
class KIVSpecModification : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVSpecModification)

 public:
  explicit KIVSpecModification(int = 0) {}

  /// WSRedo, Redo and Refuse are never called by the undo and redo of a document.
  virtual void WSRedo() {}
  /// Called by a redo.
  virtual void mRedo(int /*mode*/, KIVSetSpec& /*touched*/) {}
  /// Called by an undo, and when the open transaction is taken back.
  virtual void mRefuse(KIVSetSpec& /*touched*/) {}
  /// How a step that contains this record concerns the document in which it was registered: see
  /// KIVSpecStake. Answer News or Choice only if the record can still be replayed when that
  /// document has closed.
  virtual KIVSpecStake GetStake() const { return KIVSpecStake::Work; }
  virtual void Dump() {}
  /// A copy of this record, where a derived class makes one; else empty.
  virtual KIVSpecModification_var CopyForRecord() { return nullptr; }
  virtual void Redo() {}
  virtual void Refuse() {}
};
