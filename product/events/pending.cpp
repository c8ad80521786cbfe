// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/events/KIVPrdAutoSaveRecords.h"
#include "product/events/KIVPrdUpdateListener.h"
#include "product/events/KIVPrdUpdatePrecedenceGraph.h"
#include "product/events/KIVPrdUpdatePrereqsServices.h"
#include "product/events/KIVPrdUpdateServices.h"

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

KIVPrdUpdateListener* KIVPrdGetUpdateListener() { return new KIVPrdUpdateListener; }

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
