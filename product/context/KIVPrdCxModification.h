#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVPrdCxModification)

/// Undo record: makes a connection forget the publications it had resolved.
class KIVPrdCxModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdCxModification)

 public:
  /// `kind`: 1 something was added or the connection removed, 0 a connector was removed.
  KIVPrdCxModification(KIVBaseUnknown* connection, int kind);
};
