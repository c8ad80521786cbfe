#pragma once

#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"

KIV_DECLARE(KIVPrdGhostModification)

/// Undo record: a component was activated or deactivated. Objects that were switched with it have a
/// record of their own. An undo or redo restores at once what the session remembers of the
/// activation, since other undo records ask for it. The views are updated after all data is back,
/// since they may show any of it.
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
