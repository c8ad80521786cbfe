// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/interfaces/KIVEPrdBasePropertiesCalls.h"
#include "product/naming/KIVAliasModification.h"
#include "product/naming/KIVBasicNameServer.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflict.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/KIVNameServerModification.h"
#include "product/naming/KIVPrdNlsTypeLibrary.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/KIVPrdParmsCachedValues.h"
#include "product/naming/KIVPrdRecursiveVisitor.h"
#include "product/naming/PrdNumberingLabels.h"

void KIVEPrdBasePropertiesCalls::AddEditorToList(const KIVString&) {}

HRESULT KIVEPrdBasePropertiesCalls::CheckAndLogAttModifForTorvelQ9(const KIVIProduct_var&,
                                                                   const KIVUnicodeString&,
                                                                   KIVPDMModType) {
  return E_NOTIMPL;
}

unsigned char KIVEPrdBasePropertiesCalls::IsActiveObjectComponent() { return 0; }

void KIVEPrdBasePropertiesCalls::Unset_IsComponent() {}

KIV_DEFINE_CLASS(KIVBasicNameServer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINameServer, KIVBasicNameServer)

HRESULT KIVBasicNameServer::AddObject(const KIVUnicodeString&, KIVIAlias*) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::AddSubset(KIVICollectionAlias*) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString&, unsigned char) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::RemoveObject(KIVIAlias*) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::Remove(const KIVUnicodeString&, KIVIAlias*) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::InitWithList(KIVListPtrKIVIAlias&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::IsFree(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::GetItem(const KIVUnicodeString&, KIVIAlias*&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::CreateName(const KIVUnicodeString&, KIVUnicodeString&) {
  return E_NOTIMPL;
}

HRESULT KIVBasicNameServer::Dump(KIVListPtrKIVIAlias&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::GetConflict(KIVListPtrKIVIAlias*&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::GetObjectName(KIVIAlias*, KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::SetCurrentObject(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVBasicNameServer::AppendList(KIVListPtrKIVIAlias&) { return E_NOTIMPL; }

void KIVBasicNameServer::ReleaseAll() {}

KIV_DEFINE_CLASS(KIVHybridNameServer, KIVBasicNameServer, KIVImplementation)
KIV_TIE(KIVINameServer, KIVHybridNameServer)

HRESULT KIVHybridNameServer::IsFree(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::AddSuperSet(KIVINameServer*) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::RemoveSuperSet(KIVINameServer*) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::InitWithList(KIVListPtrKIVIAlias&) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::AppendList(KIVListPtrKIVIAlias&, unsigned char) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::AddObject(const KIVUnicodeString&, KIVIAlias*) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::AddSubset(KIVICollectionAlias*) { return E_NOTIMPL; }

HRESULT KIVHybridNameServer::Remove(const KIVUnicodeString&, KIVIAlias*) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVNameConflictError, KIVPrdMultiError, KIVImplementation)

KIVNameConflictError::KIVNameConflictError(int) : KIVPrdMultiError(0u) {}

KIVNameConflictError::KIVNameConflictError(int, const char*, const char*) : KIVPrdMultiError(0u) {}

KIVNameConflictError::KIVNameConflictError(const char*, const char*) : KIVPrdMultiError(0u) {}

KIVNameConflictError::KIVNameConflictError(const char*, const char*, const KIVUnicodeString&)
    : KIVPrdMultiError(0u) {}

KIVNameConflictError::KIVNameConflictError(const char*, const char*, const KIVUnicodeString&,
                                           KIVIAlias*, const KIVUnicodeString&, int)
    : KIVPrdMultiError(0u) {}

KIVNameConflictError::KIVNameConflictError(const char*, const char*, KIVIAlias*, KIVIAlias*,
                                           KIVIAlias*, const KIVUnicodeString&)
    : KIVPrdMultiError(0u) {}

KIVUnicodeString KIVNameConflictError::GetConflictualName() { return {}; }

KIVIAlias* KIVNameConflictError::GetImportedProduct() { return nullptr; }

KIVIAlias* KIVNameConflictError::GetExistingProduct() { return nullptr; }

KIVIAlias* KIVNameConflictError::GetProdInConflict() { return nullptr; }

KIVUnicodeString KIVNameConflictError::GetModelPath() { return {}; }

int KIVNameConflictError::IsReconnectionPossible() { return 0; }

KIV_DEFINE_CLASS(KIVNameConflict, KIVBaseUnknown, KIVImplementation)

KIVNameConflict::KIVNameConflict() {}

HRESULT KIVNameConflict::AddConflict(KIVIAlias*, const KIVUnicodeString&) { return E_NOTIMPL; }

KIVListValKIVUnicodeString KIVNameConflict::GetConflictualListName() { return {}; }

KIVIAlias* KIVNameConflict::GetTargetInConflict() { return nullptr; }

KIV_DEFINE_CLASS(KIVAliasModification, KIVSpecModification, KIVImplementation)

KIVAliasModification::KIVAliasModification(KIVBasicNameServer*, const KIVUnicodeString&,
                                           const KIVUnicodeString&, KIVIAlias*) {}

HRESULT KIVAliasModification::GetModifiedObject(KIVIAlias*&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVNameServerModification, KIVSpecModification, KIVImplementation)

KIVNameServerModification::KIVNameServerModification(KIVICollectionAlias*, KIVIAlias*) {}

HRESULT KIVNameServerModification::GetModifiedObject(KIVIAlias*&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdParmsCachedValues, KIVCkeBasicAdapter, KIVImplementation)

HRESULT KIVPrdParmsCachedValues::Add(const KIVUnicodeString&, KIVIValue*, int) { return E_NOTIMPL; }

HRESULT KIVPrdParmsCachedValues::GetCount(int&) { return E_NOTIMPL; }

HRESULT KIVPrdParmsCachedValues::GetItem(const KIVUnicodeString&, KIVIValue_var&, int*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmsCachedValues::GetItemByIndex(long, KIVUnicodeString&, KIVIValue_var&, int*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmsCachedValues::Remove(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdParmsCachedValues::RemoveAll(long) { return E_NOTIMPL; }

HRESULT KIVPrdParmServices::GetPartNumberAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetRevisionAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetSourceAsLiteral(KIVIProduct*, KIVICkeParm_var&) { return E_NOTIMPL; }

HRESULT KIVPrdParmServices::GetDefinitionAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetNomenclatureAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetDescriptionRefAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetInstanceNameAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

KIVUnicodeString PrdParmName(KIVICkeParm*, KIVIParmPublisher*) { return {}; }

KIV_DEFINE_CLASS(KIVPrdNlsTypeLibrary, KIVBaseUnknown, KIVImplementation)

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdTypeName = "Product";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PartTypeName = "Part";

const KIVUnicodeString KIVPrdNlsTypeLibrary::AssemblyTypeName = "Assembly";

const KIVUnicodeString KIVPrdNlsTypeLibrary::SrcBasicTypeName = "Source";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdPackageName = "ProductPackage";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdFunctionsPackageName = "ProductFunctionsPackage";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdBasicPackageName = "BasicProduct";

KIVUnicodeString KIVPrdNlsTypeLibrary::GiveNlsName(const KIVUnicodeString&) { return {}; }

KIVListValKIVAttributeInfos* KIVPrdNlsTypeLibrary::GiveProductStaticAttributes(
    const KIVICkeType_var&) {
  return nullptr;
}

KIVIType* KIVPrdNlsTypeLibrary::GiveProductType() { return nullptr; }

void KIVPrdNlsTypeLibrary::Add() {}

KIV_DEFINE_CLASS(KIVPrdRecursiveVisitor, KIVVisitorAdapter, KIVImplementation)

KIVPrdRecursiveVisitor::KIVPrdRecursiveVisitor(KIVIVisitor*, int) {}

HRESULT KIVPrdRecursiveVisitor::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

HRESULT CheckThatLabelIsAuthorized(const KIVUnicodeString&) { return E_NOTIMPL; }

int ComputeIndexFromLabel(const KIVUnicodeString&) { return 0; }

void ComputeLabelFromIndex(int, KIVUnicodeString&) {}

int IsInIntegerMode(const KIVICkeParm_var&) { return 0; }
