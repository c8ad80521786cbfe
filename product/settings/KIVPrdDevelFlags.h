#pragma once

#include <algorithm>
#include <cstddef>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"

/// The name of an environment variable, as a template argument.
template <std::size_t size>
struct PrdVariableName {
  constexpr PrdVariableName(const char (&name)[size]) { std::copy_n(name, size, text); }
  char text[size];
};

/// Development switches: older behaviour kept for compatibility, newer behaviour that is not yet
/// the default, diagnostics. Most follow an environment variable, which is read at the first call
/// and never again.
class KIVPrdDevelFlags {
 public:
  using Flag = unsigned char;

  // Off, unless the variable is defined

  static Flag ActivateNewCBForModeChange() { return IsSet<"ActivateNewCBForModeChange">(); }
  static Flag Background() { return IsSet<"PRD_BACKGROUND">(); }
  static Flag CPMDebug() { return IsSet<"CPMDebug">(); }
  static Flag DeactivatePSLightUpdate() { return IsSet<"DEACTIVATE_PS_LIGHTUPDATE">(); }
  static Flag DisableNewPNConflictPanel() { return IsSet<"oldPNConflictPanel">(); }
  static Flag DisablePlixorMultiActivation() { return IsSet<"YBT_MULTISHAPE_DEACTIVATION">(); }
  static Flag EnableMireltComposer() { return IsSet<"EnableMireltComposer">(); }
  static Flag EnableKIVUpdateDebug_PS() { return IsSet<"KIVUpdateDebug_PS">(); }
  static Flag EnableForceSynchroBtn() { return IsSet<"PS_MassOperation_EnableForceSynchro">(); }
  static Flag EnableMassOperation_PS() { return IsSet<"PS_MassOperation_CCPlinks">(); }
  static Flag EvaluateByConnector() { return IsSet<"EvaluateByKIVIConnector">(); }
  static Flag ForceConciliation() { return IsSet<"PRD_REPLACE_FORCE_CONCILIATION">(); }
  static Flag ForceSynchroOnOpen() { return IsSet<"FORCE_SYNCHRO_ON_OPEN">(); }
  static Flag ForceVirtualConnector() { return IsSet<"ForceVirtualConnector">(); }
  static Flag FullKIVPrdActiveDefault() { return IsSet<"FullKIVPrdActiveDefault">(); }
  static Flag IsLOQAcceptAddInProductFileEnabled() {
    return IsSet<"KQ9_LOQ_ACCEPTADDINPRODUCTFILE">();
  }
  static Flag MultiShapeTechnoLinks() { return IsSet<"KIVPrd_MultiShapeTechnoLinks">(); }
  static Flag NOBOMDLNameSupport() { return IsSet<"NOBOMDLNameSupport">(); }
  static Flag NewNodeSettings() { return IsSet<"NewNodeSettings">(); }
  static Flag NoMorePartR1() { return IsSet<"NoMorePartR1">(); }
  static Flag NoMoreVirtualController() { return IsSet<"NoMoreVirtualController">(); }
  static Flag NoNewUpdOfDisconnectedPrdLink() {
    return IsSet<"KIVPrd_NoNewUpdOfDisconnectedPrdLink">();
  }
  static Flag NoReproxAfterReplace() { return IsSet<"KIVPrd_NoReproxAfterReplace">(); }
  static Flag NoResetTechno() { return IsSet<"KIVPrd_NoResetTechno">(); }
  static Flag NoSynchroOnOpen() { return IsSet<"NO_SYNCHRO_ON_OPEN">(); }
  static Flag OldPartialLoadErgo() { return IsSet<"OldPartialLoadErgo">(); }
  static Flag PS_DOC7_OPEN() { return IsSet<"PS_DOC7_INITDOC">(); }
  static Flag PS_DescriptionInstForFirstLevel() { return IsSet<"Old_DescriptionInst_Behavior">(); }
  static Flag PS_DisableMultiContext() { return IsSet<"PS_DisableMultiContext">(); }
  static Flag PS_DisableTechnoCache() { return IsSet<"PS_Disable_CtorTechnoCache">(); }
  static Flag PS_EnableBrokenDataWarning() { return IsSet<"PS_Enable_Broken_Data_Warning">(); }
  static Flag PS_EnableConnectorCaching() { return IsSet<"PS_Enable_Connector_Caching">(); }
  static Flag PS_EnableNewTrnscForMacroInApplyWM() {
    return IsSet<"PS_Enable_NewTrnsc_ForMacro_InApplyWM">();
  }
  static Flag PS_Enable_CCPInVisuMode() { return IsSet<"PS_Enable_CCPInVisuMode">(); }
  static Flag PS_Enable_GlobalReroute() { return IsSet<"PS_GLOBAL_REROUTE_CTXINPUT">(); }
  static Flag PS_Enable_MultiInstancesReplace() {
    return IsSet<"PS_Enable_MultiInstancesReplace">();
  }
  static Flag PS_ExtensionMasking() { return IsSet<"PS_ExtensionIcon_Masking">(); }
  static Flag PS_HandleIntermediateNodes() { return IsSet<"PS_HandleIntermediateNodes">(); }
  static Flag PS_IsDesignModeActivated() { return IsSet<"PS_ForceLoad_InDesignMode">(); }
  static Flag PS_Is_NomenclatureProperties_Selectable() {
    return IsSet<"PS_NomenclatureProperties_Selectable">();
  }
  static Flag PS_Is_RevisionProperty_Hidden() { return IsSet<"PS_HideRevisionProperty">(); }
  static Flag PS_NodeActiveDeactiveUpdate() { return IsSet<"PS_ACT_DEACT_NODE_UPDATE">(); }
  static Flag PS_OldDFGGlobalStamp() { return IsSet<"PS_Old_DFG_GlobalStamp">(); }
  static Flag PS_PassPNAsPersistent() { return IsSet<"PS_PN_PERSISTENT">(); }
  static Flag PS_PubtoPubUpdate() { return IsSet<"PS_PUB_PUB_UPDATE">(); }
  static Flag PS_ShowRepNodes() { return IsSet<"PS_ShowRepNodes">(); }
  static Flag PartNumberAsLiteral() { return IsSet<"PART_NUMBER_IS_LITERAL">(); }
  static Flag PrdWUMBModel() { return IsSet<"PRD_WUMB_MODEL">(); }
  static Flag PrdExternalize() { return IsSet<"PRD_EXTERNALIZE">(); }
  static Flag PrdReplaceByComponent() { return IsSet<"PRD_REPLACE_BY_COMPONENT">(); }
  static Flag ProtoRefRef() { return IsSet<"KIVNEWREPO">(); }
  static Flag RefPropertiesInVisuPLM() { return IsSet<"REF_PROPERTIES_VISU">(); }
  static Flag ReorderCtorRemoval() { return IsSet<"PS_ReorderCtorRemoval">(); }
  static Flag ShapesInTree() { return IsSet<"VIEW_SHAPES_IN_PRODUCT_TREE">(); }
  static Flag ShowNameConflictPanelForST() { return IsSet<"PS_ST_ShowConflictPanel">(); }
  static Flag SwitchToDesign() { return IsSet<"SwitchToDesignMode">(); }
  static Flag UpdatePositionTS() { return IsSet<"UpdatePositionTS">(); }
  static Flag WBSCreation() { return IsSet<"WBSCreation">(); }
  static Flag YourModifyRepWillCrashInAFewSeconds() { return IsSet<"PRDCRASHKIVMODIFY">(); }

  // On, unless the variable is defined

  static Flag DynamicAsmCst() { return !IsSet<"Disable_DynamicAsmCst">(); }
  static Flag EnablePersistencySetting() { return !IsSet<"DisablePersistencySetting">(); }
  static Flag EnableVuzSafeSave() { return !IsSet<"Disable_Vuz_Safe_Save">(); }
  static Flag IsMemoryControlEnabledForVOQSetWorkmode() {
    return !IsSet<"PS_DisableMemoryControlInVOQChangeWorkMode">();
  }
  static Flag IsPrdKeepExtensionInReplaceEnabled() {
    return !IsSet<"PS_Disable_FixBrokenRefLink">();
  }
  static Flag LightConnection() { return !IsSet<"KIVPrdDisableLiteConnection">(); }
  static Flag NewConnectorScheme() { return !IsSet<"NO_NEW_CONNECTOR_SCHEME">(); }
  static Flag NewGraphicProperties() { return !IsSet<"O_G_P_P_Variable">(); }
  static Flag NoDesactiveOKButton() { return !IsSet<"DesactiveOKButton">(); }
  static Flag OrderingTree() { return !IsSet<"OrderingTree">(); }
  static Flag ProxyForConnector() { return !IsSet<"DISABLE_PROXY_CTOR">(); }
  static Flag ProxyForPubConnector() { return !IsSet<"DISABLE_PROXY_ON_PUB">(); }
  static Flag PublishParameters() { return !IsSet<"NO_PARAM_PUBLISH_PRD">(); }
  static Flag RepModification() { return !IsSet<"NO_REP_MODIFICATION">(); }

  // Always on

  static Flag AddPublicationInPath() { return 1; }
  static Flag PS_Reroute_CTXInput() { return 1; }
  static Flag ProxyForPubCtorCreation() { return 1; }
  static Flag ReplaceReference() { return 1; }
  static Flag SafeSaveStep2() { return 1; }
  static Flag TechnoLinks() { return 1; }
  static Flag UpdateVisuCtxAssy() { return 1; }
  static Flag WBS() { return 1; }

  // With a rule of their own

  static Flag DisableMultiCtx();
  static Flag EnableWX4_PS();
  static Flag MultiActivation();
  static Flag NoInitInvLinksOnConnections();
  static Flag ProductRenameImpactBatchMode();
  static Flag RattrapNullUpdateStamp();
  static Flag SynchronizeCtorInProduct();
  static Flag VirtualRep();

  /// The variables "PRD_PERFOS_1" to "PRD_PERFOS_8". Only switch 7 is on by default, and its
  /// variable turns it off.
  static Flag PerformancesImprovment(int n);

  /// Tells the dialog "Insert Existing" of other modules how the user chooses documents: 0, 1 or 2
  /// (the default).
  static int PS_DocChooserInInsertExisting();

 private:
  /// Whether the variable was defined when the session first asked. Each name has a session state
  /// of its own, so asking again is fast.
  template <PrdVariableName variable>
  static bool IsSet() {
    struct Answer {
      const bool isSet = KIVIsEnvSet(variable.text);
    };
    return KIVSessionState<Answer>().isSet;
  }
};
