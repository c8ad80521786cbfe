/*
 * Keeps the load mode in the session state, together with a ban on loading that can be set in mode
 * 1 alone and ends when another mode is set.
 */
#include <optional>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/system/KIVSessionState.h"
#include "product/model/KIVPSPlixorServices.h"

namespace {

constexpr int kWithoutLoading = 1;

struct LoadMode {
  int mode = 0;
  std::optional<KIVNoLoadScope> prohibition;
};

}  // namespace

void KIVPSPlixorServices::SetYBTLoadMode(int mode) {
  LoadMode& state = KIVSessionState<LoadMode>();
  state.mode = mode;
  if (mode != kWithoutLoading) state.prohibition.reset();
}

int KIVPSPlixorServices::GetYBTLoadMode() { return KIVSessionState<LoadMode>().mode; }

void KIVPSPlixorServices::ProhibitLoadInYBTMode() {
  LoadMode& state = KIVSessionState<LoadMode>();
  // A repeated call keeps the existing scope.
  if (state.mode == kWithoutLoading && !state.prohibition) state.prohibition.emplace();
}
