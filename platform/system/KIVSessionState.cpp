#include "platform/system/KIVSessionState.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVAssert.h"

using kiv_detail::SessionSlot;

namespace {

/// States whose destructors ask for each other would be made and ended for ever. So in one reset
/// each state is ended at most this many times; after that a new one is left standing.
constexpr int kMaxEndsPerReset = 4;

/// The states that exist, in the order in which their constructors finished.
std::vector<SessionSlot*>& LivingStates() {
  static auto& states = *new std::vector<SessionSlot*>;
  return states;
}

}  // namespace

void* kiv_detail::MakeSessionState(SessionSlot& slot) {
  KIV_ASSERT(!slot.isBeingMade);  // A constructor has asked for its own state.
  const KIVScopedValue making(slot.isBeingMade, true);
  slot.state = slot.make();
  LivingStates().push_back(&slot);
  return slot.state;
}

void KIVResetSession() {
  std::vector<SessionSlot*>& living = LivingStates();
  for (std::size_t i = living.size(); i-- > 0;) living[i]->prepareEnd(living[i]->state);

  std::unordered_map<const SessionSlot*, int> ends;
  const auto mayEnd = [&](const SessionSlot* slot) { return ends[slot] < kMaxEndsPerReset; };
  for (;;) {
    const auto last = std::find_if(living.rbegin(), living.rend(), mayEnd);
    if (last == living.rend()) return;
    SessionSlot& slot = **last;
    living.erase(std::next(last).base());
    ++ends[&slot];
    slot.end(slot.state);
    slot.state = nullptr;
  }
}
