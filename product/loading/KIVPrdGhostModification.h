#pragma once

#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"

KIV_DECLARE(KIVPrdGhostModification)

/// Undo record: a component was activated or deactivated. What was switched along with it has a
/// record of its own. The session follows at once, for other records rely on it; the views follow
/// when all data is back, for what they show may depend on any of it.
class KIVPrdGhostModification : public KIVPrdModification {
  KIV_CLASS(KIVPrdGhostModification)

 public:
  KIVPrdGhostModification(const KIVIPrdGhostInSession_var& component, unsigned char activated);

  void Redo() override;
  void Refuse() override;
  void ReplayRedo() override { ShowPresentState(); }
  void ReplayUndo() override { ShowPresentState(); }

 private:
  void ShowPresentState() const;

  const bool m_activated;
};
