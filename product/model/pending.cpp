// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVAsmCout.h"
#include "product/model/KIVAsmError.h"
#include "product/model/KIVAsmIOCout.h"
#include "product/model/KIVPrdDevelFlags.h"
#include "product/model/KIVPrdErrorPopup.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/KIVPrdObjectFunctors.h"
#include "product/model/KIVPrdPartInstanceTSAssociation.h"
#include "product/model/KIVPrdSettings.h"
#include "product/model/KIVPrdSettingsServices.h"
#include "product/model/KIVPrdTraceServices.h"
#include "product/model/KIVPrdVersioningServices.h"
#include "product/model/KIVProdLinksModif.h"
#include "product/model/KIVProductAbendInfo.h"
#include "product/model/PrdDebug.h"
#include "product/model/PrdHash.h"
#include "product/model/PrdLastLoggedPart.h"
#include "product/model/PrdUpgrade.h"

KIVPrdModelAccess KIVPrdModelAccess::_MA;

KIVPrdModelAccess::KIVPrdModelAccess() {}

KIVPrdModelAccess::KIVPrdModelAccess(const KIVPrdModelAccess&) {}

KIVPrdModelAccess::~KIVPrdModelAccess() {}

void KIVPrdModelAccess::StaticExtract(const KIVIContainer_var&) {}

void KIVPrdModelAccess::AddRef() {}

void KIVPrdModelAccess::Release() {}

unsigned char KIVPrdModelAccess::ValidProduct(const KIVBaseUnknown*) { return 0; }

void KIVPrdModelAccess::Extract(const KIVIContainer_var&) {}

void KIVPrdModelAccess::Unset() {}

HRESULT KIVPrdModelServices::GetPositionAccess(const KIVIProduct_var&, KIVISpecAttrAccess_var&,
                                               KIVISpecAttrKey_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::GetPositionAttr(KIVIProduct*, KIVISpecAttribute*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::GetObservablePositionAttr(KIVIProduct*, KIVISpecAttribute*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::RemoveOldObservablePositionAttr(KIVIProduct*, KIVISpecObject*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::GetMovableProduct(KIVIProduct*, KIVIProduct*&) { return E_NOTIMPL; }

HRESULT KIVPrdModelServices::GetRightMovableProduct(KIVIProduct*, KIVIProduct*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::GetOverloadedMovableProduct(KIVIProduct*, KIVIProduct*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdModelServices::ForceInstanciateBagRep(const KIVISpecObject_var&) { return E_NOTIMPL; }

HRESULT KIVPrdModelServices::ForceInstanciateDiscipline(const KIVIProduct_var&,
                                                        KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdUpdateStructureFromLocalR1(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdBackDownStrings(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdBackPlugPos(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdBackupPos(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdTranslate(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdUpgradeBag(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT PrdUpgradeBagRepLinks(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT PrdUpgradeInstanceFromRef(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT PrdUpgradeGeometryToBag(const KIVIProduct_var&) { return E_NOTIMPL; }

void PrdLogNewPartForAutoSave(KIVBaseUnknown*) {}

KIVBaseUnknown* PrdGetLastLoggedPart() { return nullptr; }

void PrdReleaseLastLoggedPart() {}

unsigned char KIVPrdSettings::ConstraintsNode() { return 0; }

unsigned char KIVPrdSettings::ParametersNode() { return 0; }

unsigned char KIVPrdSettings::RelationsNode() { return 0; }

unsigned char KIVPrdSettings::LowLight() { return 0; }

unsigned char KIVPrdSettings::ModelInBOM() { return 0; }

unsigned char KIVPrdSettings::ProductsNode() { return 0; }

unsigned char KIVPrdSettings::UnsetInstDesc() { return 0; }

unsigned char KIVPrdSettings::PersistencyMode() { return 0; }

unsigned char KIVPrdSettings::DefaultDisplay() { return 0; }

unsigned char KIVPrdSettings::Get_InstRefLoadDisplay() { return 0; }

unsigned char KIVPrdSettings::Get_InstRefUnloadDisplay() { return 0; }

unsigned char KIVPrdSettings::Get_PrdRefDisplay() { return 0; }

unsigned char KIVPrdSettings::NoDefaultShapesOnOpen() { return 0; }

unsigned char KIVPrdSettings::PersistencySettingsWarningDisplay() { return 0; }

unsigned char KIVPrdSettings::StructureExposed() { return 0; }

unsigned char KIVPrdSettings::AutomaticExpand() { return 0; }

unsigned char KIVPrdSettings::GetForceNoDefaultShapesOnOpen() { return 0; }

int KIVPrdSettings::ReframeMode() { return 0; }

unsigned char KIVPrdSettings::ManualInput(int) { return 0; }

int KIVPrdSettings::IsCacheOn() { return 0; }

void KIVPrdSettings::GetCustomizedFormat(KIVUnicodeString&) {}

void KIVPrdSettings::Get_InstRefLoadFormat(KIVUnicodeString&) {}

void KIVPrdSettings::Get_InstRefUnloadFormat(KIVUnicodeString&) {}

void KIVPrdSettings::Get_PrdRefFormat(KIVUnicodeString&) {}

void KIVPrdSettings::GetVisuModeType(KIVUnicodeString&) {}

KIVIPrdVisualizationMode_var KIVPrdSettings::GetVisualizationMode() { return {}; }

KIVIManageProgressBar_var KIVPrdSettings::GetProgressBar() { return {}; }

void KIVPrdSettings::SetProgressBar(KIVIManageProgressBar_var&) {}

void KIVPrdSettings::ForceNoDefaultShapesOnOpen(unsigned char) {}

void KIVPrdSettings::ChangeOrder(unsigned char) {}

unsigned char KIVPrdSettings::OrderHasChanged() { return 0; }

void KIVPrdSettings::GetActivationState(const KIVString&, int&) {}

void KIVPrdSettings::GetCustomizedOrder(KIVListValKIVString&, KIVRawCollint&) {}

repMode KIVIPrdRepresentation_dftRepMode() { return {}; }

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForPrdRef(KIVListValKIVUnicodeString&,
                                                               KIVRawCollint&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForPrdRef() { return E_NOTIMPL; }

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForInstRefLoad(KIVListValKIVUnicodeString&,
                                                                    KIVRawCollint&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefLoad() { return E_NOTIMPL; }

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForInstRefUnload(KIVListValKIVUnicodeString&,
                                                                      KIVRawCollint&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefUnload() { return E_NOTIMPL; }

unsigned char KIVPrdDevelFlags::ActivateNewCBForModeChange() { return 0; }

unsigned char KIVPrdDevelFlags::AddPublicationInPath() { return 0; }

unsigned char KIVPrdDevelFlags::Background() { return 0; }

unsigned char KIVPrdDevelFlags::CPMDebug() { return 0; }

unsigned char KIVPrdDevelFlags::DeactivatePSLightUpdate() { return 0; }

unsigned char KIVPrdDevelFlags::DisableMultiCtx() { return 0; }

unsigned char KIVPrdDevelFlags::DisableNewPNConflictPanel() { return 0; }

unsigned char KIVPrdDevelFlags::DisablePlixorMultiActivation() { return 0; }

unsigned char KIVPrdDevelFlags::DynamicAsmCst() { return 0; }

unsigned char KIVPrdDevelFlags::EnableMireltComposer() { return 0; }

unsigned char KIVPrdDevelFlags::EnableKIVUpdateDebug_PS() { return 0; }

unsigned char KIVPrdDevelFlags::EnableWX4_PS() { return 0; }

unsigned char KIVPrdDevelFlags::EnableForceSynchroBtn() { return 0; }

unsigned char KIVPrdDevelFlags::EnableMassOperation_PS() { return 0; }

unsigned char KIVPrdDevelFlags::EnablePersistencySetting() { return 0; }

unsigned char KIVPrdDevelFlags::EnableVuzSafeSave() { return 0; }

unsigned char KIVPrdDevelFlags::EvaluateByConnector() { return 0; }

unsigned char KIVPrdDevelFlags::ForceConciliation() { return 0; }

unsigned char KIVPrdDevelFlags::ForceSynchroOnOpen() { return 0; }

unsigned char KIVPrdDevelFlags::ForceVirtualConnector() { return 0; }

unsigned char KIVPrdDevelFlags::FullKIVPrdActiveDefault() { return 0; }

unsigned char KIVPrdDevelFlags::IsLOQAcceptAddInProductFileEnabled() { return 0; }

unsigned char KIVPrdDevelFlags::IsMemoryControlEnabledForVOQSetWorkmode() { return 0; }

unsigned char KIVPrdDevelFlags::IsPrdKeepExtensionInReplaceEnabled() { return 0; }

unsigned char KIVPrdDevelFlags::LightConnection() { return 0; }

unsigned char KIVPrdDevelFlags::MultiActivation() { return 0; }

unsigned char KIVPrdDevelFlags::MultiShapeTechnoLinks() { return 0; }

unsigned char KIVPrdDevelFlags::NOBOMDLNameSupport() { return 0; }

unsigned char KIVPrdDevelFlags::NewConnectorScheme() { return 0; }

unsigned char KIVPrdDevelFlags::NewGraphicProperties() { return 0; }

unsigned char KIVPrdDevelFlags::NewNodeSettings() { return 0; }

unsigned char KIVPrdDevelFlags::NoDesactiveOKButton() { return 0; }

unsigned char KIVPrdDevelFlags::NoInitInvLinksOnConnections() { return 0; }

unsigned char KIVPrdDevelFlags::NoMorePartR1() { return 0; }

unsigned char KIVPrdDevelFlags::NoMoreVirtualController() { return 0; }

unsigned char KIVPrdDevelFlags::NoNewUpdOfDisconnectedPrdLink() { return 0; }

unsigned char KIVPrdDevelFlags::NoReproxAfterReplace() { return 0; }

unsigned char KIVPrdDevelFlags::NoResetTechno() { return 0; }

unsigned char KIVPrdDevelFlags::NoSynchroOnOpen() { return 0; }

unsigned char KIVPrdDevelFlags::OldPartialLoadErgo() { return 0; }

unsigned char KIVPrdDevelFlags::OrderingTree() { return 0; }

unsigned char KIVPrdDevelFlags::PS_DOC7_OPEN() { return 0; }

unsigned char KIVPrdDevelFlags::PS_DescriptionInstForFirstLevel() { return 0; }

unsigned char KIVPrdDevelFlags::PS_DisableMultiContext() { return 0; }

unsigned char KIVPrdDevelFlags::PS_DisableTechnoCache() { return 0; }

unsigned char KIVPrdDevelFlags::PS_EnableBrokenDataWarning() { return 0; }

unsigned char KIVPrdDevelFlags::PS_EnableConnectorCaching() { return 0; }

unsigned char KIVPrdDevelFlags::PS_EnableNewTrnscForMacroInApplyWM() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Enable_CCPInVisuMode() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Enable_GlobalReroute() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Enable_MultiInstancesReplace() { return 0; }

unsigned char KIVPrdDevelFlags::PS_ExtensionMasking() { return 0; }

unsigned char KIVPrdDevelFlags::PS_HandleIntermediateNodes() { return 0; }

unsigned char KIVPrdDevelFlags::PS_IsDesignModeActivated() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Is_NomenclatureProperties_Selectable() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Is_RevisionProperty_Hidden() { return 0; }

unsigned char KIVPrdDevelFlags::PS_NodeActiveDeactiveUpdate() { return 0; }

unsigned char KIVPrdDevelFlags::PS_OldDFGGlobalStamp() { return 0; }

unsigned char KIVPrdDevelFlags::PS_PassPNAsPersistent() { return 0; }

unsigned char KIVPrdDevelFlags::PS_PubtoPubUpdate() { return 0; }

unsigned char KIVPrdDevelFlags::PS_Reroute_CTXInput() { return 0; }

unsigned char KIVPrdDevelFlags::PS_ShowRepNodes() { return 0; }

unsigned char KIVPrdDevelFlags::PartNumberAsLiteral() { return 0; }

unsigned char KIVPrdDevelFlags::PrdWUMBModel() { return 0; }

unsigned char KIVPrdDevelFlags::PrdExternalize() { return 0; }

unsigned char KIVPrdDevelFlags::PrdReplaceByComponent() { return 0; }

unsigned char KIVPrdDevelFlags::ProductRenameImpactBatchMode() { return 0; }

unsigned char KIVPrdDevelFlags::ProtoRefRef() { return 0; }

unsigned char KIVPrdDevelFlags::ProxyForConnector() { return 0; }

unsigned char KIVPrdDevelFlags::ProxyForPubConnector() { return 0; }

unsigned char KIVPrdDevelFlags::ProxyForPubCtorCreation() { return 0; }

unsigned char KIVPrdDevelFlags::PublishParameters() { return 0; }

unsigned char KIVPrdDevelFlags::RattrapNullUpdateStamp() { return 0; }

unsigned char KIVPrdDevelFlags::RefPropertiesInVisuPLM() { return 0; }

unsigned char KIVPrdDevelFlags::ReorderCtorRemoval() { return 0; }

unsigned char KIVPrdDevelFlags::RepModification() { return 0; }

unsigned char KIVPrdDevelFlags::ReplaceReference() { return 0; }

unsigned char KIVPrdDevelFlags::SafeSaveStep2() { return 0; }

unsigned char KIVPrdDevelFlags::ShapesInTree() { return 0; }

unsigned char KIVPrdDevelFlags::ShowNameConflictPanelForST() { return 0; }

unsigned char KIVPrdDevelFlags::SwitchToDesign() { return 0; }

unsigned char KIVPrdDevelFlags::SynchronizeCtorInProduct() { return 0; }

unsigned char KIVPrdDevelFlags::TechnoLinks() { return 0; }

unsigned char KIVPrdDevelFlags::UpdatePositionTS() { return 0; }

unsigned char KIVPrdDevelFlags::UpdateVisuCtxAssy() { return 0; }

unsigned char KIVPrdDevelFlags::VirtualRep() { return 0; }

unsigned char KIVPrdDevelFlags::WBS() { return 0; }

unsigned char KIVPrdDevelFlags::WBSCreation() { return 0; }

unsigned char KIVPrdDevelFlags::YourModifyRepWillCrashInAFewSeconds() { return 0; }

unsigned char KIVPrdDevelFlags::PerformancesImprovment(int) { return 0; }

int KIVPrdDevelFlags::PS_DocChooserInInsertExisting() { return 0; }

KIVAsmErrorParam::KIVAsmErrorParam(int) {}

KIVAsmErrorParam::KIVAsmErrorParam(char) {}

KIVAsmErrorParam::KIVAsmErrorParam(const char*) {}

KIVAsmErrorParam::KIVAsmErrorParam(const KIVUnicodeString&) {}

KIVAsmError::KIVAsmError(const KIVAsmError&) {}

KIVAsmError& KIVAsmError::operator=(const KIVAsmError&) { return *this; }

KIVAsmError::~KIVAsmError() {}

KIVAsmError* KIVAsmError::Raise(KIVAsmErrorId, size_t, KIVAsmErrorParam*) { return nullptr; }

KIVAsmError KIVAsmError::RaiseAndQuery(KIVAsmErrorId, KIVAsmErrorMode) { return {}; }

KIVAsmError KIVAsmError::GetError(KIVAsmErrorMode, size_t) { return {}; }

KIVAsmErrorId KIVAsmError::Query(KIVAsmErrorMode, size_t) { return {}; }

size_t KIVAsmError::Count() { return 0; }

void KIVAsmError::Empty() {}

void KIVAsmError::EmptyCatalog() {}

void KIVAsmError::SetHandler(KIVAsmErrorHandler) {}

KIVAsmErrorHandler KIVAsmError::GetHandler() { return {}; }

KIVAsmError* KIVAsmError::SearchIntoCatalog(KIVAsmErrorId) { return nullptr; }

int KIVAsmError::Set() { return 0; }

void KIVAsmError::SetParam(size_t, KIVAsmErrorParam*) {}

KIVAsmErrorId KIVAsmError::GetErrorId() { return {}; }

KIVAsmErrorSeverity KIVAsmError::GetSeverity() { return {}; }

KIVUnicodeString KIVAsmError::GetShortMessage() { return {}; }

KIVUnicodeString KIVAsmError::GetLongMessage() { return {}; }

KIVAsmError::KIVAsmError() {}

void KIVAsmErrorDefaultHandler(KIVAsmError*) {}

KIV_DEFINE_CLASS(KIVPrdErrorPopup, KIVFrmNotify, KIVImplementation)

KIVPrdErrorPopup::KIVPrdErrorPopup(const KIVString&, KIVAsmError*) : KIVFrmNotify(nullptr, "") {}

KIVPrdErrorPopup::KIVPrdErrorPopup(KIVError*) : KIVFrmNotify(nullptr, "") {}

void KIVAsmCout::traceset() {}

void KIVAsmCout::traceadd(const char*, int) {}

int KIVAsmCout::tracetog(const char*, int) { return 0; }

int KIVAsmCout::traceon() { return 0; }

int KIVAsmCout::traceoff() { return 0; }

char* KIVAsmCout::GetIndent(int) { return nullptr; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(int) { return *this; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(float) { return *this; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(double) { return *this; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(const KIVUnicodeString&) { return *this; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(const char*) { return *this; }

KIVAsmIOCout& KIVAsmIOCout::operator<<(const void*) { return *this; }

char* KIVAsmIOCout::flush() { return nullptr; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(const KIVTime&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(KIVFlavorParam) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(repMode) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(workMode) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(PrdShapeStatus) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned char) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(int) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned int) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(long long) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned long long) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertionAsHRESULT(long) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertionAsPtrAdress(const void*) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertionAsRefFlag(int) { return {}; }

KIVUnicodeString KIVPrdTraceServices::ProdAsInstanceName(const KIVIProduct_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::PathAsProdInstanceName(const KIVIProduct_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::SpecAsName(const KIVISpecObject_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::PathAsSpecName(const KIVISpecObject_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::SpecAsAlias(const KIVISpecObject_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::PathAsSpecAlias(const KIVISpecObject_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::PathAsSpecNameWithPrdContext(const KIVISpecObject_var&) {
  return {};
}

KIVUnicodeString KIVPrdTraceServices::SpecAsDocDisplayName(const KIVISpecObject_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::DocIdAsDocDisplayName(const KIVIDocId_var&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::DocAsDocDisplayName(KIVDocument*) { return {}; }

KIVUnicodeString KIVPrdTraceServices::LinkableAsDocDisplayName(const KIVILinkableObject_var&) {
  return {};
}

KIVUnicodeString KIVPrdTraceServices::NameServerAsDump(const KIVINameServer_var&) { return {}; }

KIVListValKIVUnicodeString KIVPrdTraceServices::AllInstancesAsInstanceName(const KIVIProduct_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsDocIdsDisplayName(
    const KIVListValKIVBaseUnknown_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsAlias(
    const KIVListValKIVBaseUnknown_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsAliasPath(
    const KIVListValKIVBaseUnknown_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsDocDisplayName(
    const KIVListValKIVBaseUnknown_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsAliasPath(
    const KIVListValKIVISpecObject_var&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsAliasPath(KIVSysSimpleHashTable&) {
  return {};
}

KIVListValKIVUnicodeString KIVPrdTraceServices::Prefix(const KIVListValKIVUnicodeString&,
                                                       const KIVUnicodeString&, bool) {
  return {};
}

void KIVPrdTraceServices::DumpCtorAttribute(const KIVIProduct_var&, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpCtorObject(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpCtorTechnoLinkAttr(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpPrdLinkTechnoLink(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpSpecConnectors(KIVBaseUnknown*, KIVUnicodeString&) {}

HRESULT KIVPrdDebugServices::ListAllInstances(const KIVIProduct_var&,
                                              KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

int KIVPrdDebugServices::SpecTag(const KIVISpecObject_var&) { return 0; }

void KIVPrdUpdateDebugUtilities::DumpPrdStructUpdateStatus(const KIVIProduct_var&, FILE*, bool) {}

void KIVPrdUpdateDebugUtilities::DumpPrdUpdatePrecedenceGraph(const KIVIProduct_var&, FILE*) {}

int PrdDebugShowCallbacks(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowVirtualConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowContextuality(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

HRESULT PrdDebugShowProviders(KIVBaseUnknown*, int*, ProviderInfo**) { return E_NOTIMPL; }

int PrdDumpInverseLinks(const KIVBaseUnknown_var&, KIVListValKIVUnicodeString&, int) { return 0; }

int PrdDumpLinks(KIVListValKIVBaseUnknown_var*, const char*, KIVListValKIVUnicodeString&, int) {
  return 0;
}

int PrdDumpPosition(KIVBaseUnknown*, KIVListValKIVUnicodeString&, int) { return 0; }

int PrdDumpPublication(const KIVIPrdPublication_var&, KIVListValKIVUnicodeString&, int) {
  return 0;
}

int PrdDumpPublications(const KIVIPrdObjectPublisher_var&, KIVListValKIVUnicodeString&, int) {
  return 0;
}

int PrdDumpIsUptoDate(KIVBaseUnknown*, KIVUnicodeString&) { return 0; }

int PrdDumpUpdateStamp(KIVBaseUnknown*, KIVUnicodeString&) { return 0; }

unsigned KIVPrdHashProduct(KIVIProduct*) { return 0; }

int KIVPrdCompareProduct(KIVIProduct*, KIVIProduct*) { return 0; }

unsigned KIVPrdRepHash(KIVIPrdRepresentation*) { return 0; }

int KIVPrdRepCompare(KIVIPrdRepresentation*, KIVIPrdRepresentation*) { return 0; }

unsigned KIVPrdHashConnector(KIVIConnector*) { return 0; }

int KIVPrdCompareConnector(KIVIConnector*, KIVIConnector*) { return 0; }

unsigned KIVPrdHashCtorForModeChange(KIVPrdCtorForModeChange*) { return 0; }

int KIVPrdCompareCtorForModeChange(KIVPrdCtorForModeChange*, KIVPrdCtorForModeChange*) { return 0; }

unsigned KIVPrdHashRefProdForModeChange(KIVPrdRefProductForModeChange*) { return 0; }

int KIVPrdCompareRefProdForModeChange(KIVPrdRefProductForModeChange*,
                                      KIVPrdRefProductForModeChange*) {
  return 0;
}

unsigned KIVPrdHashPartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation*) { return 0; }

int KIVPrdComparePartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation*,
                                           KIVPrdPartInstanceTSAssociation*) {
  return 0;
}

unsigned KIVPrdHashPrdVirtualRep(KIVPrdVirtualRepAssociation*) { return 0; }

int KIVPrdComparePrdVirtualRep(KIVPrdVirtualRepAssociation*, KIVPrdVirtualRepAssociation*) {
  return 0;
}

KIVPrdObjectFunctorBase::~KIVPrdObjectFunctorBase() {}

KIVPrdShowAttributFunctor::KIVPrdShowAttributFunctor(const KIVModifyShowAttribut*, const GUID*) {}

HRESULT KIVPrdShowAttributFunctor::operator()(KIVBaseUnknown*) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVProdLinksModif, KIVSpecModification, KIVImplementation)

KIVProdLinksModif::KIVProdLinksModif(KIVDocument*, KIVDocument*, unsigned char) {}

KIVProductAbendInfo::KIVProductAbendInfo(const char*) : KIVAbendInfo(0) {}

const char* KIVProductAbendInfo::Dump() { return nullptr; }

bool KIVPrdVersioningServices::IsRecordGE(int) { return false; }

KIV_DEFINE_CLASS(KIVPrdPartInstanceTSAssociation, KIVBaseUnknown, KIVImplementation)

KIVPrdPartInstanceTSAssociation::KIVPrdPartInstanceTSAssociation(KIVIProduct*, const KIVTime&) {}

KIVIProduct* KIVPrdPartInstanceTSAssociation::GetProduct() { return nullptr; }

workMode KIVIProductContext_defaultWorkMode() { return {}; }
