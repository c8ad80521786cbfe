/*
 * Answers requests for cluster objects without reading the inputs. The output is cleared before
 * the failure code returns, so a pointer left from an earlier call does not survive.
 */
#include "platform/exchange/KIVClusterServices.h"

HRESULT KIVOmbClusterPublicService::GetClusterPlug(KIVBaseUnknown*, KIVIOmiClusterPlug_var& plug) {
  plug = nullptr;
  return E_FAIL;
}

HRESULT KIVOmuClusterUIService::GetClusterVisuObject(KIVIOmiCluster*, KIVBaseUnknown_var& object) {
  object = nullptr;
  return E_FAIL;
}

HRESULT KIVOmuClusterUIService::GetClusterNavigObject(KIVIOmiCluster*, KIVBaseUnknown_var& object) {
  object = nullptr;
  return E_FAIL;
}

HRESULT KIVOmuClusterUIService::GetClusterParmProvider(KIVIParmProvider*& provider) {
  provider = nullptr;
  return E_FAIL;
}
