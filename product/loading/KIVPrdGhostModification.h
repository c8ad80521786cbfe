#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPrdGhostModification)

/// Undo record: a component was activated or deactivated. What was switched along with it has a
/// record of its own.
class KIVPrdGhostModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdGhostModification)

 public:
  KIVPrdGhostModification(const KIVIPrdGhostInSession_var& component, unsigned char activated);

  void mRedo(int mode, KIVSetSpec& touched) override;
  void mRefuse(KIVSetSpec& touched) override;

 private:
  const KIVIPrdGhostInSession_var m_component;
  const bool m_activated;
};
