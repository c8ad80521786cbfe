#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVILinkableObject)

/// Operations of a connector feature that other folders of the module call.
KIV_INTERFACE(KIVEPrdConnectorCalls, "")
class KIVEPrdConnectorCalls : public virtual KIVBaseUnknown {
 public:
  /// Whether the connector passes events on to its users.
  virtual unsigned char IsDispatchEvent() = 0;

  /// Switches events on or off. On an instance, this also switches the reference connector.
  virtual HRESULT SwitchDispatchEvent(unsigned char on) = 0;

  /// With 1, KIVIConnector::GiveReferenceObject hides geometry that lies outside the connector's
  /// own product. KIVPrdServices::GiveReferenceObject sets 0 during its call. Returns the former
  /// value.
  virtual unsigned char SetNoRestrictionFlag(unsigned char value) = 0;

  /// Answers what KIVIConnector::GiveReferenceObject does, also while the product is switched off.
  virtual KIVILinkableObject_var GiveTarget() = 0;

  /// Whether the target was removed. False when it is only switched off or not loaded.
  virtual bool HasLostTarget() = 0;

  /// Has the connector, and its copies, look their target up again.
  virtual void OnMOdifiedGeo() = 0;
};
