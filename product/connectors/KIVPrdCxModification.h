/*
 * Lets undo and redo act alike on a connection: both drop its resolved publications, and neither
 * restores an earlier set.
 */
#pragma once

#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIPrsConnectionAdv.h"

/// Undo record: makes a connection forget the publications it had resolved.
class KIVPrdCxModification final : public KIVPrdSmallRecord {
  KIV_CLASS(KIVPrdCxModification)

 public:
  explicit KIVPrdCxModification(KIVBaseUnknown_var connection)
      : m_connection(std::move(connection)) {}

  void Redo() override { Refuse(); }
  void Refuse() override {
    // A held object that does not offer KIVIPrsConnectionAdv is passed over.
    if (const KIVIPrsConnectionAdv_var held = m_connection) held->RemoveAllPublishers();
  }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  const KIVBaseUnknown_var m_connection;
};
