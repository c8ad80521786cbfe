#include "product/settings/KIVPrdDevelFlags.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

#include "platform/command/KIVRecord.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"

namespace {

/// A text as a template argument.
template <std::size_t size>
struct Name {
  constexpr Name(const char (&name)[size]) { std::copy_n(name, size, text); }
  char text[size];
};

/// The value of an environment variable when the session first asked for it. Each name has a
/// session state of its own, so asking again is fast.
template <Name name>
struct Variable {
  Variable() {
    if (const char* const text = KIVGetEnv(name.text)) value = text;
  }
  std::optional<std::string> value;
};

template <Name name>
bool Set() {
  return KIVSessionState<Variable<name>>().value.has_value();
}

template <Name name>
bool Equals(const char* value) {
  return KIVSessionState<Variable<name>>().value == value;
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
using Flag = unsigned char;

}  // namespace

// Off, unless the variable is defined

Flag Flags::ActivateNewCBForModeChange() { return Set<"ActivateNewCBForModeChange">(); }
Flag Flags::Background() { return Set<"PRD_BACKGROUND">(); }
Flag Flags::CPMDebug() { return Set<"CPMDebug">(); }
Flag Flags::DeactivatePSLightUpdate() { return Set<"DEACTIVATE_PS_LIGHTUPDATE">(); }
Flag Flags::DisableNewPNConflictPanel() { return Set<"oldPNConflictPanel">(); }
Flag Flags::DisablePlixorMultiActivation() { return Set<"YBT_MULTISHAPE_DEACTIVATION">(); }
Flag Flags::EnableMireltComposer() { return Set<"EnableMireltComposer">(); }
Flag Flags::EnableKIVUpdateDebug_PS() { return Set<"KIVUpdateDebug_PS">(); }
Flag Flags::EnableForceSynchroBtn() { return Set<"PS_MassOperation_EnableForceSynchro">(); }
Flag Flags::EnableMassOperation_PS() { return Set<"PS_MassOperation_CCPlinks">(); }
Flag Flags::EvaluateByConnector() { return Set<"EvaluateByKIVIConnector">(); }
Flag Flags::ForceConciliation() { return Set<"PRD_REPLACE_FORCE_CONCILIATION">(); }
Flag Flags::ForceSynchroOnOpen() { return Set<"FORCE_SYNCHRO_ON_OPEN">(); }
Flag Flags::ForceVirtualConnector() { return Set<"ForceVirtualConnector">(); }
Flag Flags::FullKIVPrdActiveDefault() { return Set<"FullKIVPrdActiveDefault">(); }
Flag Flags::IsLOQAcceptAddInProductFileEnabled() { return Set<"KQ9_LOQ_ACCEPTADDINPRODUCTFILE">(); }
Flag Flags::MultiShapeTechnoLinks() { return Set<"KIVPrd_MultiShapeTechnoLinks">(); }
Flag Flags::NOBOMDLNameSupport() { return Set<"NOBOMDLNameSupport">(); }
Flag Flags::NewNodeSettings() { return Set<"NewNodeSettings">(); }
Flag Flags::NoMorePartR1() { return Set<"NoMorePartR1">(); }
Flag Flags::NoMoreVirtualController() { return Set<"NoMoreVirtualController">(); }
Flag Flags::NoNewUpdOfDisconnectedPrdLink() {
  return Set<"KIVPrd_NoNewUpdOfDisconnectedPrdLink">();
}
Flag Flags::NoReproxAfterReplace() { return Set<"KIVPrd_NoReproxAfterReplace">(); }
Flag Flags::NoResetTechno() { return Set<"KIVPrd_NoResetTechno">(); }
Flag Flags::NoSynchroOnOpen() { return Set<"NO_SYNCHRO_ON_OPEN">(); }
Flag Flags::OldPartialLoadErgo() { return Set<"OldPartialLoadErgo">(); }
Flag Flags::PS_DOC7_OPEN() { return Set<"PS_DOC7_INITDOC">(); }
Flag Flags::PS_DescriptionInstForFirstLevel() { return Set<"Old_DescriptionInst_Behavior">(); }
Flag Flags::PS_DisableMultiContext() { return Set<"PS_DisableMultiContext">(); }
Flag Flags::PS_DisableTechnoCache() { return Set<"PS_Disable_CtorTechnoCache">(); }
Flag Flags::PS_EnableBrokenDataWarning() { return Set<"PS_Enable_Broken_Data_Warning">(); }
Flag Flags::PS_EnableConnectorCaching() { return Set<"PS_Enable_Connector_Caching">(); }
Flag Flags::PS_EnableNewTrnscForMacroInApplyWM() {
  return Set<"PS_Enable_NewTrnsc_ForMacro_InApplyWM">();
}
Flag Flags::PS_Enable_CCPInVisuMode() { return Set<"PS_Enable_CCPInVisuMode">(); }
Flag Flags::PS_Enable_GlobalReroute() { return Set<"PS_GLOBAL_REROUTE_CTXINPUT">(); }
Flag Flags::PS_Enable_MultiInstancesReplace() { return Set<"PS_Enable_MultiInstancesReplace">(); }
Flag Flags::PS_ExtensionMasking() { return Set<"PS_ExtensionIcon_Masking">(); }
Flag Flags::PS_HandleIntermediateNodes() { return Set<"PS_HandleIntermediateNodes">(); }
Flag Flags::PS_IsDesignModeActivated() { return Set<"PS_ForceLoad_InDesignMode">(); }
Flag Flags::PS_Is_NomenclatureProperties_Selectable() {
  return Set<"PS_NomenclatureProperties_Selectable">();
}
Flag Flags::PS_Is_RevisionProperty_Hidden() { return Set<"PS_HideRevisionProperty">(); }
Flag Flags::PS_NodeActiveDeactiveUpdate() { return Set<"PS_ACT_DEACT_NODE_UPDATE">(); }
Flag Flags::PS_OldDFGGlobalStamp() { return Set<"PS_Old_DFG_GlobalStamp">(); }
Flag Flags::PS_PassPNAsPersistent() { return Set<"PS_PN_PERSISTENT">(); }
Flag Flags::PS_PubtoPubUpdate() { return Set<"PS_PUB_PUB_UPDATE">(); }
Flag Flags::PS_ShowRepNodes() { return Set<"PS_ShowRepNodes">(); }
Flag Flags::PartNumberAsLiteral() { return Set<"PART_NUMBER_IS_LITERAL">(); }
Flag Flags::PrdWUMBModel() { return Set<"PRD_WUMB_MODEL">(); }
Flag Flags::PrdExternalize() { return Set<"PRD_EXTERNALIZE">(); }
Flag Flags::PrdReplaceByComponent() { return Set<"PRD_REPLACE_BY_COMPONENT">(); }
Flag Flags::ProtoRefRef() { return Set<"KIVNEWREPO">(); }
Flag Flags::RefPropertiesInVisuPLM() { return Set<"REF_PROPERTIES_VISU">(); }
Flag Flags::ReorderCtorRemoval() { return Set<"PS_ReorderCtorRemoval">(); }
Flag Flags::ShapesInTree() { return Set<"VIEW_SHAPES_IN_PRODUCT_TREE">(); }
Flag Flags::ShowNameConflictPanelForST() { return Set<"PS_ST_ShowConflictPanel">(); }
Flag Flags::SwitchToDesign() { return Set<"SwitchToDesignMode">(); }
Flag Flags::UpdatePositionTS() { return Set<"UpdatePositionTS">(); }
Flag Flags::WBSCreation() { return Set<"WBSCreation">(); }
Flag Flags::YourModifyRepWillCrashInAFewSeconds() { return Set<"PRDCRASHKIVMODIFY">(); }

// Switches that are on unless their variable is defined

Flag Flags::DynamicAsmCst() { return !Set<"Disable_DynamicAsmCst">(); }
Flag Flags::EnablePersistencySetting() { return !Set<"DisablePersistencySetting">(); }
Flag Flags::EnableVuzSafeSave() { return !Set<"Disable_Vuz_Safe_Save">(); }
Flag Flags::IsMemoryControlEnabledForVOQSetWorkmode() {
  return !Set<"PS_DisableMemoryControlInVOQChangeWorkMode">();
}
Flag Flags::IsPrdKeepExtensionInReplaceEnabled() { return !Set<"PS_Disable_FixBrokenRefLink">(); }
Flag Flags::LightConnection() { return !Set<"KIVPrdDisableLiteConnection">(); }
Flag Flags::NewConnectorScheme() { return !Set<"NO_NEW_CONNECTOR_SCHEME">(); }
Flag Flags::NewGraphicProperties() { return !Set<"O_G_P_P_Variable">(); }
Flag Flags::NoDesactiveOKButton() { return !Set<"DesactiveOKButton">(); }
Flag Flags::OrderingTree() { return !Set<"OrderingTree">(); }
Flag Flags::ProxyForConnector() { return !Set<"DISABLE_PROXY_CTOR">(); }
Flag Flags::ProxyForPubConnector() { return !Set<"DISABLE_PROXY_ON_PUB">(); }
Flag Flags::PublishParameters() { return !Set<"NO_PARAM_PUBLISH_PRD">(); }
Flag Flags::RepModification() { return !Set<"NO_REP_MODIFICATION">(); }

// Always on

Flag Flags::AddPublicationInPath() { return 1; }
Flag Flags::PS_Reroute_CTXInput() { return 1; }
Flag Flags::ProxyForPubCtorCreation() { return 1; }
Flag Flags::ReplaceReference() { return 1; }
Flag Flags::SafeSaveStep2() { return 1; }
Flag Flags::TechnoLinks() { return 1; }
Flag Flags::UpdateVisuCtxAssy() { return 1; }
Flag Flags::WBS() { return 1; }

// Switches with a rule of their own

Flag Flags::DisableMultiCtx() {
  return !Set<"DisableMultiCtx">() || Equals<"DisableMultiCtx">("YES");
}

Flag Flags::NoInitInvLinksOnConnections() {
  return !Set<"NoInitInvLinksOnConnections">() || Equals<"NoInitInvLinksOnConnections">("YES");
}

Flag Flags::MultiActivation() { return Equals<"PRD_ACTIVATION_MODE">("GKR"); }

Flag Flags::ProductRenameImpactBatchMode() { return KIVIsEnvSet("ProductRenameImpactBatchMode"); }

Flag Flags::RattrapNullUpdateStamp() { return UpdatePositionTS() || Set<"CHECK_EXTERNAL_REF">(); }

Flag Flags::SynchronizeCtorInProduct() {
  return Set<"SynchronizeCtorInProductByATT_14">() || Set<"ATT_14EnhancedForQuardine">();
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
