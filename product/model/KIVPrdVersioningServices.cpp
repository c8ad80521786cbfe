#include "product/model/KIVPrdVersioningServices.h"

#include <optional>

#include "platform/command/KIVRecord.h"
#include "platform/system/KIVSessionState.h"

namespace {

constexpr char kLevelKey[] = "PSRecordLevel";

/// The record level of this version. It goes up with each change that would make an earlier record
/// replay differently.
constexpr int kPresentLevel = 1;

/// The level (kPresentLevel) of the version that records or has recorded the session. Empty when no
/// session is recorded or replayed.
std::optional<int> GetRecordLevel() {
  KIVRecord* const record = KIVRecord::GetMain();
  if (!record) return std::nullopt;
  if (record->IsCapture()) {
    (void)record->SetSoftwareRecordLevel(kLevelKey, kPresentLevel);
    return kPresentLevel;
  }
  int level = 0;  // A record without the key is older than all levels.
  (void)record->GetSoftwareRecordLevel(kLevelKey, level);
  return level;
}

struct Decided {
  const std::optional<int> level = GetRecordLevel();
};

}  // namespace

bool KIVPrdVersioningServices::IsRecordGE(int level) {
  const std::optional<int>& recorded = KIVSessionState<Decided>().level;
  return recorded && *recorded >= level;
}
