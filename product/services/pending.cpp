// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/services/KIVPrdPrivateServices.h"
#include "product/services/KIVPrdRealPrivateServices.h"
#include "product/services/KIVPrdSelectionServices.h"
#include "product/services/KIVPrdServices.h"
#include "product/services/KIVProductLogError.h"
#include "product/services/KIVPrsPubImpacts.h"
#include "product/services/PrdBags.h"
#include "product/services/PrdComponents.h"
#include "product/services/PrdCopy.h"
#include "product/services/PrdErrors.h"
#include "product/services/PrdGeometry.h"
#include "product/services/PrdIterators.h"
#include "product/services/PrdMiscellaneous.h"
#include "product/services/PrdModificationLog.h"
#include "product/services/PrdPartNumbers.h"
#include "product/services/PrdRoots.h"
#include "product/services/PrdSwitches.h"
#include "product/services/PrdSynchronizationServices.h"
#include "product/services/PrdWalks.h"
#include "product/services/PrsServices.h"

unsigned char KIVPrdServices::LockForPrdGraph = 0;

unsigned char KIVPrdServices::UseFlexible = 0;

HRESULT KIVPrdServices::CreateLocalRefLinkedToDocId(KIVIDocId*, KIVIProduct*, KIVIProduct*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdServices::AddComponentFromDocId(KIVIDocId*, KIVIProduct*, int,
                                              KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdServices::CreatePartInstanceByLink(const KIVIProduct_var&, const _SEQUENCE_octet&,
                                                 const KIVUnicodeString&, KIVIProduct_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdServices::ProcessVisuAfterAdd(const KIVIProduct_var&, KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdServices::ProcessVisuAfterActivation(const KIVIProduct_var&, unsigned char,
                                                   unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdServices::PrdCopyVolatileData(KIVIProduct*, KIVIProduct*, int, int) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsCopyAvailable(KIVListValKIVBaseUnknown_var*,
                                               KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsCutAvailable(KIVListValKIVBaseUnknown_var*,
                                              KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsPasteAvailable(KIVListValKIVBaseUnknown_var*,
                                                KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsInsertAvailable(KIVIProduct*, KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsInsertPossible(KIVIProduct*, KIVIProduct*,
                                                KIVPrdSafeSaveDiagnostic&, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsReplaceAvailable(KIVIProduct*, KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::IsReplacePossible(KIVIProduct*, KIVIProduct*,
                                                 KIVPrdSafeSaveDiagnostic&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::ChangePosition(const KIVIProduct_var&, int) { return E_NOTIMPL; }

void KIVPrdPrivateServices::RemoveObjectInNameServer(const KIVIProduct_var&, const KIVIProduct_var&,
                                                     unsigned char) {}

unsigned char KIVPrdPrivateServices::IsConflictPartNumberCheckActivated() { return 0; }

HRESULT KIVPrdPrivateServices::AddComponentWithConflictPartNumberCheck(KIVIAProducts*,
                                                                       KIVIAProduct*,
                                                                       KIVIAProduct*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServices::SetConflictPartNumberCheckActivation(unsigned char) {
  return E_NOTIMPL;
}

void KIVPrdLogModifAllInstances(const KIVISpecObject_var&, KIVPDMModType, const KIVUnicodeString&) {
}

int PrdReplaceRoot(KIVDocument*, const KIVIProduct_var&) { return 0; }

HRESULT AddComponentFromInstance(const KIVIProduct_var&, const KIVIProduct_var&, int) {
  return E_NOTIMPL;
}

HRESULT ExtractProductFromDocId(KIVIDocId*, KIVUnicodeString&, KIVIContainer*, KIVIProduct*,
                                KIVIProduct_var&) {
  return E_NOTIMPL;
}

KIVIProduct_var PrdAddNewPart(const KIVIProduct_var&, const KIVIProduct_var&,
                              const KIVUnicodeString*) {
  return {};
}

KIVIProduct_var PrdAddNewProduct(const KIVUnicodeString&, const KIVIProduct_var&) { return {}; }

unsigned char PrdTestCycle(const KIVIProduct_var&, const KIVIProduct_var&, unsigned char) {
  return 0;
}

int PrdCycleRefence(KIVIProduct*, int) { return 0; }

int kivPrdSkipFileMenuPanels = 0;

int kivPrdBREPModeFromPDM = 0;

KIVIDocId* kivDocIdForBRepModePDM = nullptr;

HRESULT PrdCopySourceAndPlugToTarget(const KIVIProduct_var&, const KIVIProduct_var&,
                                     KIVIProduct_var&) {
  return E_NOTIMPL;
}

HRESULT PrdCopySourceAndPlugToTarget2(const KIVIProduct_var&, const KIVIProduct_var&,
                                      KIVIProduct_var&, const KIVIProduct_var&) {
  return E_NOTIMPL;
}

KIVPathElement* MakePath(const KIVIProduct_var&) { return nullptr; }

KIVMathTransformation ComputeTransfo(KIVPathElement*) { return {}; }

KIVIProduct_var PrdComputeClosestCommonFather(KIVPathElement*, KIVPathElement*,
                                              KIVMathTransformation*, KIVMathTransformation*) {
  return {};
}

KIVMathTransformation PrdNormalizeMatrix(const KIVMathTransformation&) { return {}; }

HRESULT KIVPrdSelectionServices::GetAllMethods(KIVListValKIVUnicodeString*&) { return E_NOTIMPL; }

HRESULT KIVPrdSelectionServices::GetAllDescriptions(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetPathExtensions(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetAllDescriptionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetPathExtensionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetMethod(const KIVUnicodeString&, const KIVUnicodeString&,
                                           KIVUnicodeString&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetExtractor(const KIVUnicodeString&, KIVIProductFileSelection*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::InitTypesList(const KIVString&, KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrsContextualLinkServices::GetBrokenContextualLinks(const KIVIProduct_var&,
                                                               KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrsInputServices::GetInputModifiers(KIVBaseUnknown*, KIVListValKIVBaseUnknown_var*&,
                                               KIVBaseUnknown_var&, int&) {
  return E_NOTIMPL;
}

HRESULT KIVPrsInputServices::IsInputUpToDate(KIVBaseUnknown*) { return E_NOTIMPL; }

HRESULT KIVPrsWorkModeServices::GetWorkMode(const KIVIProduct_var&, WorkMode&) { return E_NOTIMPL; }

HRESULT KIVPrsWorkModeServices::SetWorkMode(const KIVIProduct_var&, WorkMode) { return E_NOTIMPL; }
