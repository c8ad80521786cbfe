#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdLinkUndoRedo)

/// Undo record: a link forgets what it had resolved, and finds its target again once the whole step
/// is undone or redone.
class KIVPrdLinkUndoRedo : public KIVSpecModification {
  KIV_CLASS(KIVPrdLinkUndoRedo)

 public:
  explicit KIVPrdLinkUndoRedo(KIVISpecObject_var link);

  void mRedo(int, KIVSetSpec&) override { Replay(); }
  void mRefuse(KIVSetSpec&) override { Replay(); }

 private:
  void Replay();

  KIVBaseUnknown_var m_link;
};
