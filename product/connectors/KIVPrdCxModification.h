#pragma once

#include "platform/feature/KIVSpecModification.h"

KIV_DECLARE(KIVPrdCxModification)

/// Undo record: makes a connection forget the publications it had resolved.
class KIVPrdCxModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdCxModification)

 public:
  /// `kind`: 0 when a connector was removed, else 1. Both replay alike.
  KIVPrdCxModification(KIVBaseUnknown* connection, int kind);

  void mRedo(int, KIVSetSpec&) override { ForgetPublishers(); }
  void mRefuse(KIVSetSpec&) override { ForgetPublishers(); }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  void ForgetPublishers();

  KIVBaseUnknown_var m_connection;
};
