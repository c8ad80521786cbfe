// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/model/KIVPrdTraceServices.h"
#include "product/model/KIVProdContImpl.h"
#include "product/model/PrdDebug.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdLastLoggedPart.h"
#include "product/model/PrdUpgrade.h"

// Answers success and leaves the container untouched, so a caller that tests the result goes on
// with the data as loaded. The functions after it that answer E_NOTIMPL count as failed instead.
HRESULT KIVProdContImpl::MigrateProductData(const KIVIContainer_var&) { return S_OK; }

// E_NOTIMPL is a failure code, so FAILED holds for the caller. The document is not touched.
HRESULT KIVProdContImpl::HandleMissingRoot(KIVDocument*) { return E_NOTIMPL; }

// This and the other product upgrades below do not read their argument: the product stays as it
// was, and a null one gets the same answer.
HRESULT KIVPrdUpdateStructureFromLocalR1(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdBackDownStrings(const KIVIProduct_var&) { return E_NOTIMPL; }

// The result is neither of the two codes that the header names. SUCCEEDED treats it like E_FAIL,
// but a comparison with E_FAIL does not match.
HRESULT KIVPrdBackPlugPos(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdBackupPos(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdTranslate(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdUpgradeBag(const KIVIProduct_var&) { return E_NOTIMPL; }

// This function and the next two form a chain in the header, each calling the one before. Here
// each answers by itself, so a failure from one says nothing about the others.
HRESULT PrdUpgradeBagRepLinks(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT PrdUpgradeInstanceFromRef(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT PrdUpgradeGeometryToBag(const KIVIProduct_var&) { return E_NOTIMPL; }

// Takes no reference to the part, so its lifetime stays with the caller.
void PrdLogNewPartForAutoSave(KIVBaseUnknown*) {}

// Always null, whatever was logged before, so a caller has to test the pointer before using it.
KIVBaseUnknown* PrdGetLastLoggedPart() { return nullptr; }

void PrdReleaseLastLoggedPart() {}

// The overloads of this name are told apart by the argument type alone, and each gives an empty
// text.
KIVUnicodeString KIVPrdTraceServices::StrConvertion(const KIVTime&) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(KIVFlavorParam) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(repMode) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(workMode) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(PrdShapeStatus) { return {}; }

// Without this overload, an unsigned char would be promoted and would silently select the one for
// int.
KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned char) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(int) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned int) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(long long) { return {}; }

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned long long) { return {}; }

// Needs a name of its own: a long matches none of the integer overloads above exactly, and the
// call would be ambiguous between them.
KIVUnicodeString KIVPrdTraceServices::StrConvertionAsHRESULT(long) { return {}; }

// Pointers to objects of any type convert to `const void*`, so callers need no cast.
KIVUnicodeString KIVPrdTraceServices::StrConvertionAsPtrAdress(const void*) { return {}; }

// An int already selects the plain overload, so a flag can only be told apart by the function
// name.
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

// Takes the table by non-const reference, so a temporary or a const table cannot be passed.
KIVListValKIVUnicodeString KIVPrdTraceServices::ListAsSpecsAliasPath(KIVSysSimpleHashTable&) {
  return {};
}

// The result is an empty list, not the input without a prefix, so callers must keep their own list
// if they still need it.
KIVListValKIVUnicodeString KIVPrdTraceServices::Prefix(const KIVListValKIVUnicodeString&,
                                                       const KIVUnicodeString&, bool) {
  return {};
}

// The dump functions from here on write to a text of the caller and leave it unchanged, so what it
// held before the call is still there.
void KIVPrdTraceServices::DumpCtorAttribute(const KIVIProduct_var&, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpCtorObject(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpCtorTechnoLinkAttr(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpPrdLinkTechnoLink(KIVISpecObject*, KIVUnicodeString&) {}

void KIVPrdTraceServices::DumpSpecConnectors(KIVBaseUnknown*, KIVUnicodeString&) {}

// The list pointer is not set. The caller must look at the result before it reads or frees the
// list.
HRESULT KIVPrdDebugServices::ListAllInstances(const KIVIProduct_var&,
                                              KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

int KIVPrdDebugServices::SpecTag(const KIVISpecObject_var&) { return 0; }

// The stream is neither written nor closed, and remains the caller's.
void KIVPrdUpdateDebugUtilities::DumpPrdStructUpdateStatus(const KIVIProduct_var&, FILE*, bool) {}

void KIVPrdUpdateDebugUtilities::DumpPrdUpdatePrecedenceGraph(const KIVIProduct_var&, FILE*) {}

// Answers 0 and adds no line, so the list keeps what the caller had in it.
int PrdDebugShowCallbacks(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowVirtualConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

int PrdDebugShowContextuality(KIVBaseUnknown*, KIVListValKIVUnicodeString&) { return 0; }

// Neither the count nor the array pointer is written, so both are meaningful only after a
// successful result.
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
