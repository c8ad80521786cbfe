#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVILinkableObject)

/// What the module's own subsystems ask of a connector feature.
KIV_INTERFACE(KIVEPrdConnectorCalls, "")
class KIVEPrdConnectorCalls : public virtual KIVBaseUnknown {
 public:
  /// Whether the connector passes events on to its users.
  virtual unsigned char IsDispatchEvent() = 0;

  /// On an instance it switches the reference connector too.
  virtual HRESULT SwitchDispatchEvent(unsigned char on) = 0;

  /// KIVPrdServices::GiveReferenceObject clears it for the time of its call.
  virtual void SetNoRestrictionFlag(unsigned char value) = 0;

  /// As KIVIConnector::GiveReferenceObject, also while the product is switched off.
  virtual KIVILinkableObject_var GiveTarget() = 0;

  /// Whether what it was on has been removed, and is not only switched off or not loaded.
  virtual bool HasLostTarget() = 0;

  /// Has the connector, and its copies, look their target up again.
  virtual void OnMOdifiedGeo() = 0;
};
