#pragma once

#include "platform/system/KIVCallbacks.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVSpecNotification)

/// Goes with the events that a document sends before and after an undo or redo.
class KIVSpecNotification : public KIVNotification {
  KIV_CLASS(KIVSpecNotification)

 public:
  /// The document's features that the step touches, each once and preceded by its fathers; the same
  /// in both events. Borrowed, valid during the event. Some may be null objects.
  virtual const KIVListValKIVBaseUnknown_var* GivePath() = 0;
};

/// For a document that the undo or redo under way affects, though the step may not have written in
/// it: KIVDocument::UNDO_REDO is sent there too. Does nothing without a replay.
void KIVSpecTellOfReplay(KIVDocument* document);
