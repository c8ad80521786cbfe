#pragma once

#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVPrdForward.h"

/// Activates or deactivates a component when its activation parameter is edited.
class KIVPrdGhostCBManager {
 public:
  /// Start and stop watching the activation of a component. Only components that lie directly under
  /// a reference are watched. Takes no memory.
  static void AddGhostCB(KIVIProduct* product);
  static void RemoveGhostCB(KIVIProduct* product);
};

/// Undo record: a component was removed, and its activation is no longer watched. An undo watches
/// it again.
class KIVPrdLifeCycleModification : public KIVPrdSmallRecord {
  KIV_CLASS(KIVPrdLifeCycleModification)

 public:
  KIVPrdLifeCycleModification();
  explicit KIVPrdLifeCycleModification(KIVIProduct* product);

  void Redo() override;
  void Refuse() override;

 private:
  KIVIProduct_var m_product;
};
