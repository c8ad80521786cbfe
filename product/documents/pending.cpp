// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "platform/math/KIVMathTransformation.h"
#include "product/documents/KIVAsmGraphAnd3DWindow.h"
#include "product/documents/KIVPSCmdAvailabilityService.h"
#include "product/documents/KIVPSPlixorServices.h"
#include "product/documents/KIVPSPlixorServicesHWD.h"
#include "product/documents/KIVPrdCommonFileSelection.h"
#include "product/documents/KIVPrdCompoAdditionError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/documents/KIVPrdConflictNameCheckServerice.h"
#include "product/documents/KIVPrdDocListener.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/documents/KIVPrdPNCBManager.h"
#include "product/documents/KIVPrdVirtualController.h"
#include "product/documents/PrdDocumentConditions.h"
#include "product/documents/PrdLegacyImport.h"

KIV_DEFINE_CLASS(KIVPrdCommonFileSelection, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdCommonFileSelection::ExtractProducts(KIVIContainer*, KIVIProduct*,
                                                   KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCommonFileSelection::GetSelectionCount(int&) { return E_NOTIMPL; }

HRESULT KIVPrdCommonFileSelection::GetRecognizedPathExtensions(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCommonFileSelection::GetCurrentFiles(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCommonFileSelection::KeepRecognizedFiles(KIVListValKIVUnicodeString*&,
                                                       KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCommonFileSelection::UnkeepAll() { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdCompoAdditionError, KIVBaseUnknown, KIVImplementation)

KIVPrdCompoAdditionError::KIVPrdCompoAdditionError(const KIVBaseUnknown_var&, KIVError*) {}

void KIVPrdCompoAdditionError::GetError(KIVError*&) {}

void KIVPrdCompoAdditionError::GetObject(KIVBaseUnknown_var&) {}

KIV_DEFINE_CLASS(KIVPrdComponentAdditionInfo, KIVBaseUnknown, KIVImplementation)

KIVPrdComponentAdditionInfo::KIVPrdComponentAdditionInfo(unsigned char, unsigned char) {}

unsigned char KIVPrdComponentAdditionInfo::ContinueInsertIfError() { return 0; }

unsigned char KIVPrdComponentAdditionInfo::InsertIfInformationTypeError() { return 0; }

void KIVPrdComponentAdditionInfo::SetResult(KIVPrdComponentAdditionResult) {}

KIVPrdComponentAdditionResult KIVPrdComponentAdditionInfo::GetResult() { return PrdNoneAdded; }

void KIVPrdComponentAdditionInfo::AddAdditionError(const KIVBaseUnknown_var&, KIVError*) {}

void KIVPrdComponentAdditionInfo::GetAdditionErrors(KIVListPtrKIVPrdCompoAdditionError&) {}

HRESULT PrdImportLegacySession(KIVIContainer*, KIVIProduct*, const KIVUnicodeString&,
                               KIVBaseUnknown*&) {
  return E_NOTIMPL;
}

KIVPrdNode::~KIVPrdNode() = default;

void KIVPrdNode::SetData(const _SEQUENCE_octet&) {}

const _SEQUENCE_octet& KIVPrdNode::GetData() {
  static const _SEQUENCE_octet none{};
  return none;
}

void KIVPrdProductNode::SetProduct(KIVIProduct*) {}

KIVIProduct* KIVPrdProductNode::GetProduct() { return nullptr; }

KIVBaseUnknown* KIVPrdReferenceNode::GetDocDesc(int) { return nullptr; }

int KIVPrdReferenceNode::GetDocDescCount() { return 0; }

void KIVPrdReferenceNode::SetDocDesc(KIVBaseUnknown*, int) {}

KIVRawCollPV& KIVPrdReferenceNode::GetChildren() {
  static KIVRawCollPV none;
  return none;
}

void KIVPrdReferenceNode::RemoveChild(KIVPrdInstanceNode*) {}

KIVRawCollPV& KIVPrdReferenceNode::GetInstances() {
  static KIVRawCollPV none;
  return none;
}

void KIVPrdReferenceNode::RemoveInstance(KIVPrdInstanceNode*) {}

unsigned char KIVPrdReferenceNode::BuildToDo() { return 0; }

void KIVPrdReferenceNode::SetBuildToDo(unsigned char) {}

unsigned char KIVPrdReferenceNode::LoadRef() { return 0; }

void KIVPrdReferenceNode::SetLoadRef(unsigned char) {}

void KIVPrdInstanceNode::SetPosition(const KIVMathTransformation&) {}

const KIVMathTransformation& KIVPrdInstanceNode::GetPosition() {
  static const KIVMathTransformation none{};
  return none;
}

void KIVPrdInstanceNode::AddPathIndex(int) {}

const KIVRawCollint& KIVPrdInstanceNode::GetPath() {
  static const KIVRawCollint none{};
  return none;
}

unsigned char KIVPrdInstanceNode::IsIsolated() { return 0; }

void KIVPrdPCONode::AddLink(KIVPrdInstanceNode*) {}

KIVRawCollPV& KIVPrdPCONode::GetLinks() {
  static KIVRawCollPV none;
  return none;
}

KIVPrdPCONode* KIVPrdPCONode::GetFatherNode() { return nullptr; }

void KIVPrdPCONode::SetPCO(KIVIBasicPCO*) {}

KIVIBasicPCO* KIVPrdPCONode::GetPCO() { return nullptr; }

KIVPrdGraph::KIVPrdGraph(const KIVString&) {}

KIVPrdGraph::~KIVPrdGraph() = default;

HRESULT KIVPrdGraph::CreateRootNode(const KIVString&, KIVPrdReferenceNode*&) { return E_NOTIMPL; }

HRESULT KIVPrdGraph::CreateReferenceNode(const KIVString&, unsigned char, KIVPrdReferenceNode*&,
                                         unsigned char, KIVUnicodeString) {
  return E_NOTIMPL;
}

HRESULT KIVPrdGraph::CreateInstanceNode(const KIVString&, KIVPrdReferenceNode*,
                                        KIVPrdReferenceNode*, KIVPrdInstanceNode*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdGraph::CreatePCONode(const KIVString&, KIVPrdPCONode*, KIVPrdPCONode*&) {
  return E_NOTIMPL;
}

KIVPrdNode* KIVPrdGraph::GetNode(const KIVString&) { return nullptr; }

KIVPrdReferenceNode* KIVPrdGraph::GetReferenceNode(const KIVString&) { return nullptr; }

KIVPrdInstanceNode* KIVPrdGraph::GetInstanceNode(const KIVString&) { return nullptr; }

KIVPrdPCONode* KIVPrdGraph::GetPCONode(const KIVString&) { return nullptr; }

KIVPrdReferenceNode* KIVPrdGraph::GetRootNode() { return nullptr; }

int KIVPrdGraph::IdIsUsedInGraph(const KIVString&) { return 0; }

int KIVPrdGraph::IdIsUsedByAReference(const KIVString&) { return 0; }

int KIVPrdGraph::IdIsUsedByAnInstance(const KIVString&) { return 0; }

int KIVPrdGraph::IdIsUsedByAPCO(const KIVString&) { return 0; }

void KIVPrdGraph::SetPathCount(int) {}

int KIVPrdGraph::GetPathCount() { return 0; }

HRESULT KIVPrdGraph::Init(KIVIContainer*, int, KIVIPrdGraphDecode*&) { return E_NOTIMPL; }

HRESULT KIVPrdGraph::Open(KIVIContainer*, int, KIVIPrdGraphDecode*) { return E_NOTIMPL; }

int KIVPrdWRL_Condition(KIVBaseUnknown*) { return 0; }
