// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/events/KIVPrdAutoSaveRecords.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/KIVPrdRelayUserUpdate.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/KIVPrdUpdateListener.h"
#include "product/events/KIVPrdUpdatePrecedenceGraph.h"
#include "product/events/KIVPrdUpdatePrereqsServices.h"
#include "product/events/KIVPrdUpdateServices.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdSynchronize.h"

KIV_DEFINE_CLASS(KIVPrdRootEventDispatcher, KIVCommand, KIVImplementation)

void KIVPrdRootEventDispatcher::SetCurrentNotification(KIVNotification*, int) {}

KIVNotification* KIVPrdRootEventDispatcher::GetCurrentNotification() { return nullptr; }

KIVListPtrKIVNotification* KIVPrdRootEventDispatcher::GetListOfNotification() { return nullptr; }

unsigned char KIVPrdRootEventDispatcher::GetDispatchState() { return 0; }

unsigned char KIVPrdRootEventDispatcher::IsStructureUnderConstruction() { return 0; }

void KIVPrdRootEventDispatcher::LockLog() {}

void KIVPrdRootEventDispatcher::UnlockLog() {}

void KIVPrdRootEventDispatcher::SetDispatch_Off() {}

void KIVPrdRootEventDispatcher::SetDispatch_On() {}

HRESULT KIVPrdRootEventDispatcher::StartStructureUnderConstruction(void*) { return E_NOTIMPL; }

HRESULT KIVPrdRootEventDispatcher::EndStructureUnderConstruction(void*) { return E_NOTIMPL; }

void KIVPrdRootEventDispatcher::FlushPrdMovedNotif() {}

void KIVPrdRootEventDispatcher::ForcePersistent() {}

void KIVPrdRootEventDispatcher::ResetPersistent() {}

KIVPrdRootEventDispatcher* KIVPrdGetRootEventDispatcher() { return nullptr; }

void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*) {}

unsigned char __InteractiveMode = 1;

KIV_DEFINE_CLASS(KIVPrdCreate, KIVCreate, KIVImplementation)

KIVPrdCreate::KIVPrdCreate(KIVIProduct*, KIVBaseUnknown*) : KIVCreate(nullptr, nullptr) {}

KIVModelNotification* KIVPrdCreate::Clone() const { return nullptr; }

KIVNotification* KIVPrdCreate::GetUndoNotification() { return nullptr; }

KIVNotification* KIVPrdCreate::UpdateNotification(const KIVIProduct_var&) { return nullptr; }

PrdDispatchMode KIVPrdCreate::GetMode(PrdEditionType) { return {}; }

KIVIProduct* KIVPrdCreate::GetModifiedProduct() { return nullptr; }

KIVBaseUnknown* KIVPrdCreate::GetCreatedObject() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrdModify, KIVModify, KIVImplementation)

KIVPrdModify::KIVPrdModify(KIVIProduct*) : KIVModify(nullptr, IID_KIVBaseUnknown) {}

KIVModelNotification* KIVPrdModify::Clone() const { return nullptr; }

KIVNotification* KIVPrdModify::GetUndoNotification() { return nullptr; }

KIVNotification* KIVPrdModify::UpdateNotification(const KIVIProduct_var&) { return nullptr; }

PrdDispatchMode KIVPrdModify::GetMode(PrdEditionType) { return {}; }

KIVIProduct* KIVPrdModify::GetModifiedProduct() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrdDelete, KIVDelete, KIVImplementation)

KIVPrdDelete::KIVPrdDelete(KIVIProduct*, KIVBaseUnknown*) : KIVDelete(nullptr) {}

KIVModelNotification* KIVPrdDelete::Clone() const { return nullptr; }

KIVNotification* KIVPrdDelete::GetUndoNotification() { return nullptr; }

KIVNotification* KIVPrdDelete::UpdateNotification(const KIVIProduct_var&) { return nullptr; }

PrdDispatchMode KIVPrdDelete::GetMode(PrdEditionType) { return {}; }

KIVIProduct* KIVPrdDelete::GetModifiedProduct() { return nullptr; }

KIVBaseUnknown* KIVPrdDelete::GetDeletedObject() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrdProductAddedNotification, KIVPrdCreate, KIVImplementation)

KIVPrdProductAddedNotification::KIVPrdProductAddedNotification(KIVIProduct*, KIVIProduct*)
    : KIVPrdCreate(nullptr, nullptr) {}

unsigned char KIVPrdProductAddedNotification::IsItAReplaceNotif() { return 0; }

void KIVPrdProductAddedNotification::UseNotifForReplace() {}

unsigned char KIVPrdProductAddedNotification::IsReinitVisuNotif() { return 0; }

void KIVPrdProductAddedNotification::SetReinitVisuNotif() {}

KIV_DEFINE_CLASS(KIVPrdProductRemovedNotification, KIVPrdDelete, KIVImplementation)

KIVPrdProductRemovedNotification::KIVPrdProductRemovedNotification(KIVIProduct*, KIVIProduct*)
    : KIVPrdDelete(nullptr, nullptr) {}

unsigned char KIVPrdProductRemovedNotification::IsItAReplaceNotif() { return 0; }

void KIVPrdProductRemovedNotification::UseNotifForReplace() {}

unsigned char KIVPrdProductRemovedNotification::IsReinitVisuNotif() { return 0; }

void KIVPrdProductRemovedNotification::SetReinitVisuNotif() {}

KIV_DEFINE_CLASS(KIVPrdMultiImportNotif, KIVPrdModify, KIVImplementation)

KIVPrdMultiImportNotif::KIVPrdMultiImportNotif(KIVIProduct*, int) : KIVPrdModify(nullptr) {}

KIVPrdMultiImportNotif::KIVPrdMultiImportNotif(KIVIProduct*, const KIVListValKIVBaseUnknown_var*)
    : KIVPrdModify(nullptr) {}

KIVListValKIVBaseUnknown_var* KIVPrdMultiImportNotif::GetNewChildren() { return nullptr; }

void KIVPrdMultiImportNotif::AddNewChild(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVPrdMultiDeleteNotif, KIVPrdModify, KIVImplementation)

KIVPrdMultiDeleteNotif::KIVPrdMultiDeleteNotif(KIVIProduct*, int) : KIVPrdModify(nullptr) {}

KIVPrdMultiDeleteNotif::KIVPrdMultiDeleteNotif(KIVIProduct*, const KIVListValKIVBaseUnknown_var*)
    : KIVPrdModify(nullptr) {}

KIVListValKIVBaseUnknown_var* KIVPrdMultiDeleteNotif::GetOldChildren() { return nullptr; }

void KIVPrdMultiDeleteNotif::AddNewChild(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVPrdMovedNotification, KIVPrdModify, KIVImplementation)

KIVPrdMovedNotification::KIVPrdMovedNotification(KIVIProduct*) : KIVPrdModify(nullptr) {}

KIVPrdMovedNotification::KIVPrdMovedNotification(KIVIProduct*, const KIVMathTransformation&)
    : KIVPrdModify(nullptr) {}

const KIVMathTransformation& KIVPrdMovedNotification::GetPosition() {
  static const KIVMathTransformation identity;
  return identity;
}

unsigned char KIVPrdMovedNotification::IsSet() { return 0; }

KIV_DEFINE_CLASS(KIVPrdReorderNotification, KIVPrdModify, KIVImplementation)

KIVPrdReorderNotification::KIVPrdReorderNotification(KIVIProduct*,
                                                     const KIVListValKIVBaseUnknown_var*,
                                                     const KIVListValKIVBaseUnknown_var*)
    : KIVPrdModify(nullptr) {}

KIVListValKIVBaseUnknown_var* KIVPrdReorderNotification::GetNewList() { return nullptr; }

KIVListValKIVBaseUnknown_var* KIVPrdReorderNotification::GetOldList() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrdSetWorkModeNotification, KIVPrdModify, KIVImplementation)

KIVPrdSetWorkModeNotification::KIVPrdSetWorkModeNotification(KIVIProduct*)
    : KIVPrdModify(nullptr) {}

KIVPrdSetWorkModeNotification::KIVPrdSetWorkModeNotification(KIVIProduct*, const KIVUnicodeString&,
                                                             const KIVUnicodeString&)
    : KIVPrdModify(nullptr) {}

KIVUnicodeString KIVPrdSetWorkModeNotification::GetOldMode() { return {}; }

KIVUnicodeString KIVPrdSetWorkModeNotification::GetNewMode() { return {}; }

KIV_DEFINE_CLASS(KIVPrdConnectionAddedNotification, KIVPrdCreate, KIVImplementation)

KIVPrdConnectionAddedNotification::KIVPrdConnectionAddedNotification(KIVIProduct*,
                                                                     KIVIPrdConnection*, int,
                                                                     unsigned char)
    : KIVPrdCreate(nullptr, nullptr) {}

int KIVPrdConnectionAddedNotification::GetConnectionsCount() { return 0; }

unsigned char KIVPrdConnectionAddedNotification::ContainerOnly() { return 0; }

KIV_DEFINE_CLASS(KIVPrdConnectionRemovedNotification, KIVPrdDelete, KIVImplementation)

KIVPrdConnectionRemovedNotification::KIVPrdConnectionRemovedNotification(KIVIProduct*,
                                                                         KIVIPrdConnection*, int,
                                                                         unsigned char)
    : KIVPrdDelete(nullptr, nullptr) {}

int KIVPrdConnectionRemovedNotification::GetConnectionsCount() { return 0; }

unsigned char KIVPrdConnectionRemovedNotification::ContainerOnly() { return 0; }

KIV_DEFINE_CLASS(KIVPrdConnectorRemovedNotification, KIVPrdDelete, KIVImplementation)

KIVPrdConnectorRemovedNotification::KIVPrdConnectorRemovedNotification(KIVIProduct*,
                                                                       KIVBaseUnknown*)
    : KIVPrdDelete(nullptr, nullptr) {}

KIV_DEFINE_CLASS(KIVPrsVisuNotification, KIVPrdCreate, KIVImplementation)

KIVPrsVisuNotification::KIVPrsVisuNotification(KIVIProduct*, KIVBaseUnknown*)
    : KIVPrdCreate(nullptr, nullptr) {}

KIVIPrdRepresentation* KIVPrsVisuNotification::GetRep() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrsUnVisuNotification, KIVPrdModify, KIVImplementation)

KIVPrsUnVisuNotification::KIVPrsUnVisuNotification(KIVIProduct*, KIVBaseUnknown*)
    : KIVPrdModify(nullptr) {}

KIVIPrdRepresentation* KIVPrsUnVisuNotification::GetRep() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrdRepAddedNotification, KIVPrsVisuNotification, KIVImplementation)

KIVPrdRepAddedNotification::KIVPrdRepAddedNotification(KIVIProduct*, KIVBaseUnknown*)
    : KIVPrsVisuNotification(nullptr, nullptr) {}

KIV_DEFINE_CLASS(KIVPrdRepRemovedNotification, KIVPrsUnVisuNotification, KIVImplementation)

KIVPrdRepRemovedNotification::KIVPrdRepRemovedNotification(KIVIProduct*, KIVBaseUnknown*)
    : KIVPrsUnVisuNotification(nullptr, nullptr) {}

KIV_DEFINE_CLASS(KIVPrdTotalNotification, KIVPrdCreate, KIVImplementation)

KIVPrdTotalNotification::KIVPrdTotalNotification(KIVIProduct*) : KIVPrdCreate(nullptr, nullptr) {}

KIV_DEFINE_CLASS(KIVPrdUpdateNotification, KIVPrdModify, KIVImplementation)

KIVPrdUpdateNotification::KIVPrdUpdateNotification(KIVIProduct*) : KIVPrdModify(nullptr) {}

KIV_DEFINE_CLASS(KIVPrdRevisualizeNotification, KIVPrdModify, KIVImplementation)

KIVPrdRevisualizeNotification::KIVPrdRevisualizeNotification(KIVIProduct*)
    : KIVPrdModify(nullptr) {}

KIV_DEFINE_CLASS(KIVPrdBeginDragNotification, KIVPrdModify, KIVImplementation)

KIVPrdBeginDragNotification::KIVPrdBeginDragNotification(KIVIProduct*) : KIVPrdModify(nullptr) {}

KIV_DEFINE_CLASS(KIVPrdEndDragNotification, KIVPrdModify, KIVImplementation)

KIVPrdEndDragNotification::KIVPrdEndDragNotification(KIVIProduct*) : KIVPrdModify(nullptr) {}

KIV_DEFINE_CLASS(KIVAsmShapeRepUpdatedNotification, KIVPrdModify, KIVImplementation)

KIVAsmShapeRepUpdatedNotification::KIVAsmShapeRepUpdatedNotification(KIVIProduct*,
                                                                     const KIVISpecObject_var&)
    : KIVPrdModify(nullptr) {}

KIVISpecObject_var KIVAsmShapeRepUpdatedNotification::GetShapeRepUpdated() { return {}; }

KIV_DEFINE_CLASS(KIVPrdEndDispatchNotification, KIVNotification, KIVImplementation)

KIVPrdEndDispatchNotification::KIVPrdEndDispatchNotification() {}

KIV_DEFINE_CLASS(KIVPrdGlobalNotification, KIVNotification, KIVImplementation)

KIVPrdGlobalNotification::KIVPrdGlobalNotification(const KIVListPtrKIVNotification*) {}

KIVListPtrKIVNotification* KIVPrdGlobalNotification::GetListOfNotification() { return nullptr; }

KIV_DEFINE_CLASS(KIVPrsStructureUnderConstruction, KIVNotification, KIVImplementation)

KIVPrsStructureUnderConstruction::KIVPrsStructureUnderConstruction(unsigned char, void*) {}

KIV_DEFINE_CLASS(KIVPrdResetVisuNotification, KIVNotification, KIVImplementation)

KIVPrdResetVisuNotification::KIVPrdResetVisuNotification() {}

KIV_DEFINE_CLASS(KIVPrdBeginOpenYUFNotification, KIVNotification, KIVImplementation)

KIVPrdBeginOpenYUFNotification::KIVPrdBeginOpenYUFNotification() {}

KIV_DEFINE_CLASS(KIVPrdEndOpenYUFNotification, KIVNotification, KIVImplementation)

KIVPrdEndOpenYUFNotification::KIVPrdEndOpenYUFNotification(KIVDocument*) {}

KIVDocument* KIVPrdEndOpenYUFNotification::GetOpenedDocument() { return nullptr; }

KIVIProduct* GetModifiedProduct(KIVNotification*) { return nullptr; }

PrdDispatchMode PrdGetMode(KIVNotification*, PrdEditionType) { return {}; }

KIVNotification* PrdGetUndoNotification(KIVNotification*) { return nullptr; }

KIVNotification* PrdUpdateNotification(const KIVIProduct_var&, KIVNotification*) { return nullptr; }

void PrdGetObjectsToRedraw(KIVNotification*, KIVListValKIVBaseUnknown_var*&) {}

KIVPrdVisualizableInstanceIterator::KIVPrdVisualizableInstanceIterator(KIVSpecIterator*) {}

HRESULT KIVPrdVisualizableInstanceIterator::Next(KIVBaseUnknown_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdModification, KIVSpecModification, KIVImplementation)

KIVPrdModification::KIVPrdModification() {}

KIVPrdModification::KIVPrdModification(KIVIProduct*, KIVNotification*, int, int) {}

void KIVPrdModification::ReplayUndo() {}

void KIVPrdModification::ReplayRedo() {}

void KIVPrdModification::IncrementCount() {}

void KIVPrdModification::RetargetTo(KIVIProduct*) {}

KIVAsmDocumentCalls* KIVPrdModification::ExtractDocument() { return nullptr; }

void KIVPrdModification::AddModificationToDocument(int) {}

void KIVPrdModification::LockDocumentUndoRedo() {}

KIV_DEFINE_CLASS(KIVRedrawModification, KIVSpecModification, KIVImplementation)

KIVRedrawModification::KIVRedrawModification(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVRenamePubModification, KIVSpecModification, KIVImplementation)

KIVRenamePubModification::KIVRenamePubModification(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVShapeLinksModif, KIVSpecModification, KIVImplementation)

KIVShapeLinksModif::KIVShapeLinksModif(KIVDocument*, KIVDocument*, unsigned char) {}

KIV_DEFINE_CLASS(KIVSoftRigidModification, KIVSpecModification, KIVImplementation)

KIVSoftRigidModification::KIVSoftRigidModification(KIVIBlockMovable*, unsigned char) {}

KIV_DEFINE_CLASS(KIVPrdLifeCycleModification, KIVSpecModification, KIVImplementation)

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification() {}

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVPrdModReplace, KIVSpecModification, KIVImplementation)

KIVPrdModReplace::KIVPrdModReplace() {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var&, const KIVIProduct_var&, int) {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var&, const KIVUnicodeString&, int) {}

KIV_DEFINE_CLASS(KIVPrdModStartup, KIVSpecModification, KIVImplementation)

KIVPrdModStartup::KIVPrdModStartup() {}

KIVPrdModStartup::KIVPrdModStartup(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVPrdModUnload, KIVSpecModification, KIVImplementation)

KIVPrdModUnload::KIVPrdModUnload() {}

KIVPrdModUnload::KIVPrdModUnload(const KIVIProduct_var&) {}

KIV_DEFINE_CLASS(KIVPrdRelayUserUpdate, KIVPrdSpecUpdateAdapter, KIVImplementation)

unsigned char KIVPrdRelayUserUpdate::IsUpToDate(const KIVBaseUnknown_var&) { return 0; }

HRESULT KIVPrdRelayUserUpdate::GetModifiersHR(KIVListValKIVBaseUnknown_var*&, KIVBaseUnknown_var&,
                                              int&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdRelayUserUpdate::GetStamps(KIVRawCollint&, int) { return E_NOTIMPL; }

HRESULT KIVPrdRelayUserUpdate::SetStamps(const KIVRawCollint&) { return E_NOTIMPL; }

HRESULT KIVPrdRelayUserUpdate::BindToRelay(KIVBaseUnknown*, int, unsigned char, unsigned char&,
                                           unsigned char&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdRelayUserUpdate::GetRelayStamp(KIVBaseUnknown*, int&) { return E_NOTIMPL; }

int KIVPrdRelayUserUpdate::Update(const KIVBaseUnknown_var&) { return 0; }

void KIVPrdRelayUserUpdate::InitForUpdate() {}

void KIVPrdRelayUserUpdate::ResetForUpdate() {}

void KIVPrdRelayUserUpdate::ReinitOnRigid() {}

void KIVPrdRelayUserUpdate::ReinitOnSoft() {}

void KIVPrdRelayUserUpdate::ResetUpdateCache(int) {}

void KIVPrdRelayUserUpdate::SetUpdTest() {}

void KIVPrdRelayUserUpdate::UnsetUpdTest() {}

HRESULT KIVPrdRelayUserUpdate::GetDependencies(KIVListValKIVBaseUnknown_var*&, KIVBaseUnknown_var&,
                                               int) {
  return E_NOTIMPL;
}

HRESULT KIVPrdRelayUserUpdate::GetCurrentDependenciesStamps(KIVListValKIVBaseUnknown_var*,
                                                            const KIVBaseUnknown_var&,
                                                            KIVRawCollint&, int) {
  return E_NOTIMPL;
}

HRESULT KIVPrdRelayUserUpdate::GetKnownDependenciesStamps(KIVRawCollint&) { return E_NOTIMPL; }

HRESULT KIVPrdRelayUserUpdate::GetDependenciesStatus(KIVPrsLateDependenciesStatus&) {
  return E_NOTIMPL;
}

unsigned char KIVPrdRelayUserUpdate::GetUpdInited() { return 0; }

void KIVPrdRelayUserUpdate::SetUpdInited(unsigned char) {}

unsigned char KIVPrdRelayUserUpdate::GetListSynchro() { return 0; }

void KIVPrdRelayUserUpdate::SetListSynchro(unsigned char) {}

KIV_DEFINE_CLASS(KIVPrdSynchronizationAdapter, KIVBaseUnknown, KIVImplementation)

HRESULT KIVPrdSynchronizationAdapter::GetListKeysLight(KIVListValKIVISpecAttrKey_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysLight(KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysComplete(KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysComplete(KIVListValKIVISpecAttrKey_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysCompleteWithReset(KIVListValKIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysCompleteWithReset(KIVListValKIVISpecAttrKey_var&) {
  return E_NOTIMPL;
}

void PrdSynchroDocumentOnOpen(KIVAsmDocumentCalls*) {}

int PrdSynchroProductList(const KIVListValKIVBaseUnknown_var&, unsigned char) { return 0; }

void PrdSynchroProductAndInstances(const KIVIProduct_var&, KIVISpecObject_var&, unsigned char,
                                   unsigned char) {}

void PrdSynchroProduct(const KIVIProduct_var&, KIVListValKIVBaseUnknown_var&,
                       KIVListValKIVBaseUnknown_var&, unsigned char) {}

void PrdSynchroBagsOfReps(const KIVISpecObject_var&) {}

void PrdSynchroOrphanInstance(const KIVIProduct_var&, unsigned char) {}

int PrdSynchroPublications(const KIVIProduct_var&) { return 0; }

void PrdRepairComponents(const KIVIProduct_var&) {}

void PrdRepairBagOfReps(const KIVIProduct_var&) {}

HRESULT PrdRepairConnectors(const KIVIProduct_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdUpdateListener, KIVEventSubscriber, KIVImplementation)

void KIVPrdUpdateListener::PutCBOnProductEvents() {}

void KIVPrdUpdateListener::RemoveCBOnProductEvents() {}

void KIVPrdUpdateListener::SendBeginOpenYUFNotif() {}

void KIVPrdUpdateListener::SendEndOpenYUFNotif(KIVDocument*) {}

void KIVPrdUpdateListener::AddPartInstanceTS(KIVIProduct*, const KIVTime&) {}

bool KIVPrdUpdateListener::CheckUpdate(KIVISpecObject*) { return false; }

void KIVPrdUpdateListener::LockRefForUpdate(KIVIProduct*) {}

void KIVPrdUpdateListener::UnlockRefForUpdate(KIVIProduct*) {}

int KIVPrdUpdateListener::GetUpdateScope(const KIVIProduct_var&) { return 0; }

void KIVPrdUpdateListener::CleanUpdateScope() {}

bool KIVPrdUpdateListener::MustBeUpdated(const KIVISpecObject_var&) { return false; }

KIVPrdUpdateListener* KIVPrdGetUpdateListener() { return nullptr; }

HRESULT KIVPrdUpdatePrereqsServices::KIVPrdUpdatePrereqs(const KIVIProduct_var&,
                                                         const KIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

int KIVPrdUpdatePrereqsServices::GetPrdUpdateAncestry(const KIVISpecObject_var&,
                                                      KIVListValKIVBaseUnknown_var&) {
  return 0;
}

KIVPrdUpdatePrecedenceGraph::KIVPrdUpdatePrecedenceGraph(KIVPrdUpdateAncestry, KIVBaseUnknown*) {}

KIVPrdUpdatePrecedenceGraph::~KIVPrdUpdatePrecedenceGraph() {}

int KIVPrdUpdatePrecedenceGraph::SortByLevel(int&, KIVBaseUnknown**&) { return 0; }

HRESULT KIVPrdUpdateServices::InitUpdateLinks(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdUpdateServices::RemoveUpdateLinks(const KIVIProduct_var&) { return E_NOTIMPL; }

HRESULT KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(KIVListValKIVISpecObject_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(KIVSysSimpleHashTable&) {
  return E_NOTIMPL;
}
