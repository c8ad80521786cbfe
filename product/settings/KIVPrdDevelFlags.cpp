#include "product/settings/KIVPrdDevelFlags.h"

#include <string>
#include <string_view>

#include "platform/command/KIVRecord.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"

namespace {

/// Whether the environment variable had this value when the session first asked for it.
template <PrdVariableName variable>
bool Equals(std::string_view value) {
  struct First {
    const char* const read = KIVGetEnv(variable.text);
    const std::string text = read ? read : "";
  };
  return KIVSessionState<First>().text == value;
}

struct PerformanceSwitches {
  static constexpr int kCount = 8;
  const bool on[kCount] = {KIVIsEnvSet("PRD_PERFOS_1"),  KIVIsEnvSet("PRD_PERFOS_2"),
                           KIVIsEnvSet("PRD_PERFOS_3"),  KIVIsEnvSet("PRD_PERFOS_4"),
                           KIVIsEnvSet("PRD_PERFOS_5"),  KIVIsEnvSet("PRD_PERFOS_6"),
                           !KIVIsEnvSet("PRD_PERFOS_7"), KIVIsEnvSet("PRD_PERFOS_8")};
};

struct VirtualReps {
  const bool allowed = !KIVIsEnvSet("NOVirtualRep");
};

struct IntegrationMode {
  static constexpr int kUndecided = -1;  // The setting itself can also have this value.
  int value = kUndecided;
};

struct DocumentChooser {
  static int Read() {
    if (KIVIsEnvSet("PS_Disable_DocChooser_In_Insert_Existing") || KIVIsEnvSet("NewImportPanel")) {
      return 1;
    }
    if (KIVIsEnvSet("PS_DocChooser_In_Insert_Existing_FromODT")) return 2;
    return KIVRecord::GetMain() ? 0 : 2;
  }
  const int value = Read();
};

using Flags = KIVPrdDevelFlags;
using Flag = Flags::Flag;

}  // namespace

Flag Flags::DisableMultiCtx() {
  return !IsSet<"DisableMultiCtx">() || Equals<"DisableMultiCtx">("YES");
}

Flag Flags::NoInitInvLinksOnConnections() {
  return !IsSet<"NoInitInvLinksOnConnections">() || Equals<"NoInitInvLinksOnConnections">("YES");
}

Flag Flags::MultiActivation() { return Equals<"PRD_ACTIVATION_MODE">("GKR"); }

Flag Flags::ProductRenameImpactBatchMode() { return KIVIsEnvSet("ProductRenameImpactBatchMode"); }

Flag Flags::RattrapNullUpdateStamp() { return UpdatePositionTS() || IsSet<"CHECK_EXTERNAL_REF">(); }

Flag Flags::SynchronizeCtorInProduct() {
  return IsSet<"SynchronizeCtorInProductByATT_14">() || IsSet<"ATT_14EnhancedForQuardine">();
}

// With the cache on, the virtual representation is the only one that a component has while its part
// is not loaded.
Flag Flags::VirtualRep() {
  return KIVSessionState<VirtualReps>().allowed &&
         (KIVOsmLevelManager::IsVirtualInstanceOn() || KIVPrdSettings::IsCacheOn());
}

Flag Flags::EnableWX4_PS() {
  int& mode = KIVSessionState<IntegrationMode>().value;
  if (mode == IntegrationMode::kUndecided) mode = PrdReadSetting("RZ8", "RZ8IntegrationMode", 0);
  return mode == 1;
}

Flag Flags::PerformancesImprovment(int n) {
  const PerformanceSwitches& switches = KIVSessionState<PerformanceSwitches>();
  return n >= 1 && n <= PerformanceSwitches::kCount && switches.on[n - 1];
}

int Flags::PS_DocChooserInInsertExisting() { return KIVSessionState<DocumentChooser>().value; }
