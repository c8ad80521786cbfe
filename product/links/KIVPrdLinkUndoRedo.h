#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVISpecObject)

KIV_DECLARE(KIVPrdLinkUndoRedo)

/// Undo record: makes a link forget what it had resolved.
class KIVPrdLinkUndoRedo : public KIVSpecModification {
  KIV_CLASS(KIVPrdLinkUndoRedo)

 public:
  explicit KIVPrdLinkUndoRedo(KIVISpecObject_var link);
};
