// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/model/KIVAsmCout.h"
#include "product/model/KIVAsmError.h"
#include "product/model/KIVAsmIOCout.h"
#include "product/model/KIVPrdErrorPopup.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/KIVPrdObjectFunctors.h"
#include "product/model/KIVPrdPartInstanceTSAssociation.h"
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
