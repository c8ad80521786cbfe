#pragma once

/// Development switches: older behaviour kept for compatibility, newer behaviour that is not yet
/// the default, diagnostics. Most follow an environment variable, which is read at the first call
/// and never again; the table in KIVPrdDevelFlags.cpp names them.
class KIVPrdDevelFlags {
 public:
  static unsigned char ActivateNewCBForModeChange();
  static unsigned char AddPublicationInPath();
  static unsigned char Background();
  static unsigned char CPMDebug();
  static unsigned char DeactivatePSLightUpdate();
  static unsigned char DisableMultiCtx();
  static unsigned char DisableNewPNConflictPanel();
  static unsigned char DisablePlixorMultiActivation();
  static unsigned char DynamicAsmCst();
  static unsigned char EnableMireltComposer();
  static unsigned char EnableKIVUpdateDebug_PS();
  static unsigned char EnableWX4_PS();
  static unsigned char EnableForceSynchroBtn();
  static unsigned char EnableMassOperation_PS();
  static unsigned char EnablePersistencySetting();
  static unsigned char EnableVuzSafeSave();
  static unsigned char EvaluateByConnector();
  static unsigned char ForceConciliation();
  static unsigned char ForceSynchroOnOpen();
  static unsigned char ForceVirtualConnector();
  static unsigned char FullKIVPrdActiveDefault();
  static unsigned char IsLOQAcceptAddInProductFileEnabled();
  static unsigned char IsMemoryControlEnabledForVOQSetWorkmode();
  static unsigned char IsPrdKeepExtensionInReplaceEnabled();
  static unsigned char LightConnection();
  static unsigned char MultiActivation();
  static unsigned char MultiShapeTechnoLinks();
  static unsigned char NOBOMDLNameSupport();
  static unsigned char NewConnectorScheme();
  static unsigned char NewGraphicProperties();
  static unsigned char NewNodeSettings();
  static unsigned char NoDesactiveOKButton();
  static unsigned char NoInitInvLinksOnConnections();
  static unsigned char NoMorePartR1();
  static unsigned char NoMoreVirtualController();
  static unsigned char NoNewUpdOfDisconnectedPrdLink();
  static unsigned char NoReproxAfterReplace();
  static unsigned char NoResetTechno();
  static unsigned char NoSynchroOnOpen();
  static unsigned char OldPartialLoadErgo();
  static unsigned char OrderingTree();
  static unsigned char PS_DOC7_OPEN();
  static unsigned char PS_DescriptionInstForFirstLevel();
  static unsigned char PS_DisableMultiContext();
  static unsigned char PS_DisableTechnoCache();
  static unsigned char PS_EnableBrokenDataWarning();
  static unsigned char PS_EnableConnectorCaching();
  static unsigned char PS_EnableNewTrnscForMacroInApplyWM();
  static unsigned char PS_Enable_CCPInVisuMode();
  static unsigned char PS_Enable_GlobalReroute();
  static unsigned char PS_Enable_MultiInstancesReplace();
  static unsigned char PS_ExtensionMasking();
  static unsigned char PS_HandleIntermediateNodes();
  static unsigned char PS_IsDesignModeActivated();
  static unsigned char PS_Is_NomenclatureProperties_Selectable();
  static unsigned char PS_Is_RevisionProperty_Hidden();
  static unsigned char PS_NodeActiveDeactiveUpdate();
  static unsigned char PS_OldDFGGlobalStamp();
  static unsigned char PS_PassPNAsPersistent();
  static unsigned char PS_PubtoPubUpdate();
  static unsigned char PS_Reroute_CTXInput();
  static unsigned char PS_ShowRepNodes();
  static unsigned char PartNumberAsLiteral();
  static unsigned char PrdWUMBModel();
  static unsigned char PrdExternalize();
  static unsigned char PrdReplaceByComponent();
  static unsigned char ProductRenameImpactBatchMode();
  static unsigned char ProtoRefRef();
  static unsigned char ProxyForConnector();
  static unsigned char ProxyForPubConnector();
  static unsigned char ProxyForPubCtorCreation();
  static unsigned char PublishParameters();
  static unsigned char RattrapNullUpdateStamp();
  static unsigned char RefPropertiesInVisuPLM();
  static unsigned char ReorderCtorRemoval();
  static unsigned char RepModification();
  static unsigned char ReplaceReference();
  static unsigned char SafeSaveStep2();
  static unsigned char ShapesInTree();
  static unsigned char ShowNameConflictPanelForST();
  static unsigned char SwitchToDesign();
  static unsigned char SynchronizeCtorInProduct();
  static unsigned char TechnoLinks();
  static unsigned char UpdatePositionTS();
  static unsigned char UpdateVisuCtxAssy();
  static unsigned char VirtualRep();
  static unsigned char WBS();
  static unsigned char WBSCreation();
  static unsigned char YourModifyRepWillCrashInAFewSeconds();

  /// The variables "PRD_PERFOS_1" to "PRD_PERFOS_8". Only switch 7 is on by default, and its
  /// variable turns it off.
  static unsigned char PerformancesImprovment(int n);

  /// How documents are chosen for "Insert Existing": 0, 1 or 2 (the default).
  static int PS_DocChooserInInsertExisting();
};
