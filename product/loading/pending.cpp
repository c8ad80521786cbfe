// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/loading/KIVPrdGhostModification.h"
#include "product/loading/KIVPrdGhostServices.h"
#include "product/loading/KIVPrdLoadEventDispatcher.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/KIVPrdNavigMode.h"
#include "product/loading/KIVPrdNewWorkModeServices.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/KIVPrdProgressBarOnBatchMode.h"
#include "product/loading/KIVPrdServicesUI.h"
#include "product/loading/KIVPrdVirtualRepAssociation.h"
#include "product/loading/KIVPrdVisualizationModeAdapter.h"
#include "product/loading/KIVPrdWorkModeServices.h"
#include "product/loading/PrdMemoryControl.h"
#include "product/loading/PrdModeChangeVisitors.h"
#include "product/loading/PrdViews.h"
#include "product/loading/PrdVisuLinks.h"

// Answers E_NOTIMPL, for which FAILED is true, and leaves the product in the mode it has. A
// parameter without a name in this file is one that the body does not read. A real body elsewhere
// and this one cannot stand side by side: two definitions of one function that is not inline do
// not link.
HRESULT KIVPrdWorkModeServices::ChangeWorkMode(KIVUnicodeString, const KIVIProduct_var&) {
  return E_NOTIMPL;
}

// Gives the same answer whatever IsMemoryControlEnabled says, as neither looks at the other.
HRESULT KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl(KIVUnicodeString,
                                                                   const KIVIProduct_var&) {
  return E_NOTIMPL;
}

// The filter is not consulted, so it selects no product and has no side effects here.
HRESULT KIVPrdNewWorkModeServices::SelectivelyChangeWorkModeWithMemoryControl(
    KIVUnicodeString, const KIVIProduct_var&, KIVPrdProductFilter) {
  return E_NOTIMPL;
}

// A constant 0, so a caller that branches on it takes the way without memory control. That agrees
// with the functions below that begin, check and end such control, which all return a failure;
// change them together.
unsigned char KIVPrdNewWorkModeServices::IsMemoryControlEnabled() { return 0; }

// The arguments are the class, its base and its kind. This is a definition, so it belongs in one
// source file and moves along when the class does.
KIV_DEFINE_CLASS(KIVPrdLoadEventDispatcher, KIVCommand, KIVImplementation)

HRESULT KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(KIVPrdLoadEventDispatcher**) {
  // The caller's pointer is not written, so after this result it holds what it held before the
  // call.
  return E_NOTIMPL;
}

// This function, the two checks and the end keep no state, so none of them depends on whether
// another has run.
HRESULT InitWorkModeMemoryControl(KIVPrdProductFilter) { return E_NOTIMPL; }

HRESULT CheckWorkModeMemoryForProduct(int, KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT CheckWorkModeMemory(int) { return E_NOTIMPL; }

HRESULT EndWorkModeMemoryControl() { return E_NOTIMPL; }

HRESULT GetWorkModeMemoryStatus() { return E_NOTIMPL; }

// The parameter is a reference that is not const, so a caller needs a handle in a variable and
// cannot pass a temporary. The handle comes back as it was.
HRESULT KIVPrdLoadServices::Load(KIVIProduct_var&) { return E_NOTIMPL; }

// Without a result, this cannot tell the caller what Load tells by its return value.
void KIVPrdLoadServices::NewLoadPrincipal(KIVListValKIVBaseUnknown_var*, unsigned int) {}

HRESULT KIVPrdLoadServices::NewVisualizeAfterLoad(KIVISpecObject*, KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

void KIVPrdLoadServices::ForceRefLoad(KIVISpecObject*) {}

HRESULT KIVPrdLoadServices::Unload(KIVIProduct_var&, KIVDocument*) { return E_NOTIMPL; }

void KIVPrdLoadServices::PrepareUnload(KIVHashTabKIVDocument*) {}

void KIVPrdLoadServices::ProcessAfterUnload(unsigned char) {}

void KIVPrdLoadServices::RefreshNavigation(KIVListValKIVBaseUnknown_var*) {}

KIV_DEFINE_CLASS(KIVPrdUnloadData, KIVBaseUnknown, KIVImplementation)

HRESULT KIVPrdLoadVisualizedProduct(KIVIProduct_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdAccForRef, KIVVisitorAdapter, KIVImplementation)

KIVPrdAccForRef::KIVPrdAccForRef(const KIVUnicodeString&) {}

// Null stands for no table, so a caller has to test the pointer before it looks anything up.
KIVSysSimpleHashTable* KIVPrdAccForRef::GetReferenceTable() { return nullptr; }

HRESULT KIVPrdAccForRef::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdRecVisitorLoadForRef, KIVVisitorAdapter, KIVImplementation)

KIVPrdRecVisitorLoadForRef::KIVPrdRecVisitorLoadForRef(KIVPrdAccForRef*) {}

// Null, like the answer of the same name in the unload visitor, so code that handles both can
// share one test for it.
KIVHashTabKIVPrdRefProductForModeChange* KIVPrdRecVisitorLoadForRef::GetModeChangeRecords() {
  return nullptr;
}

HRESULT KIVPrdRecVisitorLoadForRef::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdRecVisitorUnloadForRef, KIVVisitorAdapter, KIVImplementation)

KIVPrdRecVisitorUnloadForRef::KIVPrdRecVisitorUnloadForRef(KIVPrdAccForRef*) {}

KIVHashTabKIVPrdRefProductForModeChange* KIVPrdRecVisitorUnloadForRef::GetModeChangeRecords() {
  return nullptr;
}

HRESULT KIVPrdRecVisitorUnloadForRef::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdUnvisualizeVisitor, KIVVisitorAdapter, KIVImplementation)

KIVPrdUnvisualizeVisitor::KIVPrdUnvisualizeVisitor() {}

HRESULT KIVPrdUnvisualizeVisitor::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdReVisualizeVisitor, KIVVisitorAdapter, KIVImplementation)

KIVPrdReVisualizeVisitor::KIVPrdReVisualizeVisitor(unsigned int) {}

HRESULT KIVPrdReVisualizeVisitor::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdAccumulator, KIVVisitorAdapter, KIVImplementation)

KIVPrdAccumulator::KIVPrdAccumulator(const IID*, KIVListValKIVISpecObject_var*) {}

HRESULT KIVPrdAccumulator::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

// The list pointer is not kept, so the iterator does not depend on how long the list lives.
KIVPrdProductListIterator::KIVPrdProductListIterator(const KIVListValKIVBaseUnknown_var*) {}

// Fails from the first call on, so a loop that runs while Next succeeds has no rounds. The handle
// passed in is not assigned.
HRESULT KIVPrdProductListIterator::Next(KIVBaseUnknown_var&) { return E_NOTIMPL; }

// This class and the next two link classes are tied to the same interface, KIVILinkToVisu, and
// differ in what they are built from: one object, two objects with a number, or a text.
KIV_DEFINE_CLASS(KIVELinkToBrepMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToBrepMode)

KIVELinkToBrepMode::KIVELinkToBrepMode(KIVBaseUnknown*) {}

HRESULT KIVELinkToBrepMode::GetVisuObject(KIVI3DGeoVisu_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToBrepMode::GetLinkableObject(KIVILinkableObject_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToBrepMode::Lock() { return E_NOTIMPL; }

HRESULT KIVELinkToBrepMode::Unlock() { return E_NOTIMPL; }

// The result is an HRESULT and not a truth value. E_NOTIMPL is not zero, so a plain "if" would
// take it for a yes; use SUCCEEDED or compare with S_OK.
HRESULT KIVELinkToBrepMode::IsDesignMode() { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVELinkToDesignMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToDesignMode)

KIVELinkToDesignMode::KIVELinkToDesignMode(const KIVBaseUnknown_var&, const KIVBaseUnknown_var&,
                                           int) {}

HRESULT KIVELinkToDesignMode::GetVisuObject(KIVI3DGeoVisu_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToDesignMode::GetLinkableObject(KIVILinkableObject_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToDesignMode::Lock() { return E_NOTIMPL; }

HRESULT KIVELinkToDesignMode::Unlock() { return E_NOTIMPL; }

HRESULT KIVELinkToDesignMode::IsDesignMode() { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVELinkToVisuMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToVisuMode)

KIVELinkToVisuMode::KIVELinkToVisuMode(const KIVUnicodeString&) {}

HRESULT KIVELinkToVisuMode::GetVisuObject(KIVI3DGeoVisu_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToVisuMode::GetLinkableObject(KIVILinkableObject_var&) { return E_NOTIMPL; }

HRESULT KIVELinkToVisuMode::Lock() { return E_NOTIMPL; }

HRESULT KIVELinkToVisuMode::Unlock() { return E_NOTIMPL; }

HRESULT KIVELinkToVisuMode::IsDesignMode() { return E_NOTIMPL; }

// Of the kind KIVDataExtension, while the other classes defined here are of the kind
// KIVImplementation.
KIV_DEFINE_CLASS(KIVPrdVisualizationModeAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdVisualizationModeAdapter::Activate(const KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::ActivateCBOnEndOpen() { return E_NOTIMPL; }

HRESULT KIVPrdPrivateServicesUI::DesactivateCBOnEndOpen() { return E_NOTIMPL; }

HRESULT KIVPrdPrivateServicesUI::ManageNotLoadedProductCallback(int) { return E_NOTIMPL; }

HRESULT KIVPrdPrivateServicesUI::KIVPrdConnectListRef(KIVSysSimpleHashTable*) { return E_NOTIMPL; }

HRESULT KIVPrdPrivateServicesUI::KIVPrdConnectProduct() { return E_NOTIMPL; }

// Takes its list by value, while GiveListProductWithRefKO takes a reference to write to. Nothing
// is stored between the two, so the list given to the second keeps what its caller put in.
HRESULT KIVPrdPrivateServicesUI::SetListProductWithRefKO(KIVListValKIVBaseUnknown_var) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::GiveListProductWithRefKO(KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::AppendNotFoundDocToSessionList(KIVDocument*,
                                                                const KIVIProduct_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::RedrawPartNodesOfTree(KIVIProduct*) { return E_NOTIMPL; }

HRESULT KIVPrdPrivateServicesUI::RedrawRepNodesOfTree(KIVIPrdRepresentation_var) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::RedrawVisualizeInstancesNodesOfTree(KIVIProduct*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::RemovePRDRepShape(KIVIDocId_var, KIVIProduct_var) {
  return E_NOTIMPL;
}

// One overload takes a list variable by reference, the other a single product by pointer. A
// literal nullptr can only reach the second, since a reference that is not const does not bind to
// a temporary.
HRESULT KIVPrdPrivateServicesUI::VisualizeAfterAdd(KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdPrivateServicesUI::VisualizeAfterAdd(KIVIProduct*) { return E_NOTIMPL; }
