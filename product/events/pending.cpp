// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/events/KIVPrdAutoSaveRecords.h"
#include "product/events/KIVPrdRelayUserUpdate.h"
#include "product/events/KIVPrdUpdateListener.h"
#include "product/events/KIVPrdUpdatePrecedenceGraph.h"
#include "product/events/KIVPrdUpdatePrereqsServices.h"
#include "product/events/KIVPrdUpdateServices.h"
#include "product/events/PrdSynchronize.h"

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
