#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdUIActivateProviderAdapter)

/// Base for providers of applications that follow the activation of objects. All operations do
/// nothing and answer S_OK.
class KIVPrdUIActivateProviderAdapter : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdUIActivateProviderAdapter)

 public:
  HRESULT GetUIActivationState(KIVBaseUnknown* object);
  HRESULT GetUIDeactivationState(KIVBaseUnknown* object);
  void OnBeforeUIActivate(KIVBaseUnknown* object);
  void OnBeforeUIDeactivate(KIVBaseUnknown* object);
};
