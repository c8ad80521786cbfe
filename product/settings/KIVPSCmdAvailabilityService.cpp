#include "product/settings/KIVPSCmdAvailabilityService.h"

#include "platform/exchange/KIVDataManagement.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdCmdsManageAvailability.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

constexpr int kUndecided = 0;
constexpr int kConnected = 1;
constexpr int kNotConnected = -1;

struct Connection {
  int state = kUndecided;
};

bool AllowsMultiActivation(const KIVIPrdCmdsManageAvailability_var& manager, const char* command) {
  return manager && !KIVPrdDevelFlags::DisablePlixorMultiActivation() &&
         manager->IsCommandAvailable(command) == S_OK;
}

}  // namespace

HRESULT KIVPSCmdAvailabilityService::CheckInstanceCmdAvailability(KIVIProduct_var product,
                                                                  KIVUnicodeString command) {
  const KIVIPrdCmdsManageAvailability_var manager(product);
  return manager ? manager->IsCommandAvailable(command) : S_OK;
}

HRESULT KIVPSCmdAvailabilityService::CheckIfRaiseErrorforInstance(KIVIProduct_var product,
                                                                  KIVUnicodeString command) {
  const KIVIPrdCmdsManageAvailability_var manager(product);
  return manager ? manager->MustRaiseError(command) : S_OK;
}

int KIVPSCmdAvailabilityService::IsPlixoredConnected() {
  int& state = KIVSessionState<Connection>().state;
  if (state != kUndecided) return state;
  if (const auto relocator = KIVInstantiate<KIVIDocYBTRelocator>("KIVDocYBTRelocator")) {
    state = relocator->IsConnected() == 1 ? kConnected : kNotConnected;
  }
  return state;
}

unsigned char KIVPSCmdAvailabilityService::IsValidProdForMultiRep(KIVIProduct_var product) {
  return AllowsMultiActivation(product, "MultiRep");
}

unsigned char KIVPSCmdAvailabilityService::IsValidPartForMultiRep(KIVIProduct_var product) {
  return AllowsMultiActivation(product, "MultiRep_Shape");
}
