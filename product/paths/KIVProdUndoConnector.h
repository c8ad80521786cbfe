#pragma once

#include "platform/feature/KIVSpecModification.h"

class KIVIConnector;

KIV_DECLARE(KIVProdUndoConnector)

/// Undo record: restores the synchronisation state of a connector.
class KIVProdUndoConnector : public KIVSpecModification {
  KIV_CLASS(KIVProdUndoConnector)

 public:
  KIVProdUndoConnector(KIVIConnector* connector, int state);
};
