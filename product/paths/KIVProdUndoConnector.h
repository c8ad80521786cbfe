#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVProdUndoConnector)

/// Undo record: after an undo or a redo, the connector compares its geometry again.
class KIVProdUndoConnector : public KIVSpecModification {
  KIV_CLASS(KIVProdUndoConnector)

 public:
  KIVProdUndoConnector(KIVIConnector* connector, int state);

  void mRedo(int, KIVSetSpec&) override { UnsetStatus(); }
  void mRefuse(KIVSetSpec&) override { UnsetStatus(); }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  void UnsetStatus();

  KIVIConnector_var m_connector;
};
