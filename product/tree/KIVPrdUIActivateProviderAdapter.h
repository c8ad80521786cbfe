#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdUIActivateProviderAdapter)

/// Base for applications' providers that are told when an object becomes active for editing, and
/// when it no longer is. All operations do nothing and answer S_OK.
class KIVPrdUIActivateProviderAdapter : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdUIActivateProviderAdapter)

 public:
  HRESULT GetUIActivationState(KIVBaseUnknown*) { return S_OK; }
  HRESULT GetUIDeactivationState(KIVBaseUnknown*) { return S_OK; }
  void OnBeforeUIActivate(KIVBaseUnknown*) {}
  void OnBeforeUIDeactivate(KIVBaseUnknown*) {}
};
