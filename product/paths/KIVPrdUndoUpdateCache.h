#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVISpecObject)

KIV_DECLARE(KIVPrdUndoUpdateCache)

/// Undo record: restores the mark that says whether a relay's update is prepared.
class KIVPrdUndoUpdateCache : public KIVSpecModification {
  KIV_CLASS(KIVPrdUndoUpdateCache)

 public:
  explicit KIVPrdUndoUpdateCache(KIVISpecObject_var relay);
};
