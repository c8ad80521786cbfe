/*
 * Registers one object as event subscriber and as provider on a set of documents, and leads its
 * callbacks and provider queries into one shared countdown. Calls fail with E_FAIL, except the one
 * that brings the countdown to zero, which throws. Leave undoes the registrations from the list
 * that Join stored.
 */
#include "product/tests/Intruder.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIProviders.h"
#include "product/events/KIVPrdRootEventDispatcher.h"

KIV_DEFINE_CLASS(Intruder, KIVEventSubscriber, KIVImplementation)
KIV_TIE(KIVIIconProvider, Intruder)
KIV_TIE(KIVINavigateProvider, Intruder)
KIV_TIE(KIVIPrdDeleteProvider, Intruder)
KIV_TIE(KIVIPrdPartNumberProvider, Intruder)

namespace {

const IID* const kProvided[] = {&IID_KIVIIconProvider, &IID_KIVINavigateProvider,
                                &IID_KIVIPrdDeleteProvider, &IID_KIVIPrdPartNumberProvider};

}  // namespace

void Intruder::Join(KIVListPtrKIVDocument documents) {
  m_documents = std::move(documents);
  const auto listen = [&](KIVBaseUnknown* publisher, const char* event) {
    // The result is dropped, but an exception from Answer still leaves the callback.
    AddCallback(this, publisher, event, [this](auto...) { (void)Answer(); });
  };
  for (const char* const event : {"KIVPrdProductAddedNotification",
                                  "KIVPrdProductRemovedNotification", "KIVPrdMovedNotification",
                                  "KIVPrdGlobalNotification", "KIVPrsStructureUnderConstruction"}) {
    listen(KIVPrdGetRootEventDispatcher(), event);
  }
  for (KIVDocument* const document : m_documents) {
    listen(document, KIVDocument::UNDO_REDO);
    for (const IID* const iid : kProvided) {
      (void)KIVIProviders_var(document)->AddProvider(*iid, this);
    }
  }
}

void Intruder::Leave() {
  RemoveCallbacksOn(this, KIVPrdGetRootEventDispatcher());
  const KIVListPtrKIVDocument open = KIVSession::GetPtrSession()->GetDocuments();
  for (KIVDocument* const document : m_documents) {
    // A document closed since Join is missing from the session's list, so its stored pointer is
    // compared but not used.
    if (!open.Locate(document)) continue;
    RemoveCallbacksOn(this, document);
    for (const IID* const iid : kProvided) {
      (void)KIVIProviders_var(document)->RemoveProvider(*iid, this);
    }
  }
}

HRESULT Intruder::Answer() {
  // Starting at 3, two calls fail and the third throws; later ones go below zero and fail again,
  // so HasThrown stays true.
  if (--m_calls == 0) throw std::runtime_error("an application is broken");
  return E_FAIL;
}
