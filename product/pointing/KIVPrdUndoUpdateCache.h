#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdUndoUpdateCache)

/// Undo record: a KIVPrdRelayUserUpdate has started to watch its modifiers. An undo ends the watch,
/// and the feature starts again when it is asked next whether it is up to date.
class KIVPrdUndoUpdateCache : public KIVSpecModification {
  KIV_CLASS(KIVPrdUndoUpdateCache)

 public:
  explicit KIVPrdUndoUpdateCache(const KIVISpecObject_var& relay);

  void mRedo(int, KIVSetSpec&) override { SetWatching(true); }
  void mRefuse(KIVSetSpec&) override { SetWatching(false); }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  void SetWatching(bool watching);

  KIVISpecObject_var m_relay;
};
