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

/// Call this during an undo or redo, for a document that it affects even if the step has not
/// written there: that document sends KIVDocument::UNDO_REDO, too. Does nothing at other times.
void KIVSpecTellOfReplay(KIVDocument* document);
