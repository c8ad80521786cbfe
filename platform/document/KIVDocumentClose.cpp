/*
 * Closes documents on request, either a list through Unload or a single one through Remove. Unload
 * asks each document's KIVIUnload and Remove calls LifeCycleObject::remove, so an application can
 * answer for its own types. Both do the work inside KIVDocumentTable::CloseTogether, and the
 * UNLOAD events frame it where other documents are affected. A refusal comes back as kInUse with a
 * document's name.
 */
#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/LifeCycleObject.h"

using namespace kiv_document;

namespace {

/// Runs `close` between the two KIVSession::UNLOAD events. False when `close` failed.
bool CloseAnnounced(const KIVListPtrKIVDocument& documents, const std::function<bool()>& close) {
  KIVAnnounce(KIVSession::UNLOAD, KIVNew<KIVBeginDocUnloadNotif>(documents));
  bool failed = false;
  KIVDocumentTable::Get().CloseTogether([&] { failed = !close(); });
  // Sent after a failure too, so subscribers that prepared for the begin event get its
  // counterpart.
  KIVAnnounce(KIVSession::UNLOAD, KIVNew<KIVEndDocUnloadNotif>(failed));
  return !failed;
}

}  // namespace

HRESULT KIVDocumentServices::Unload(const KIVListPtrKIVDocument& documents) {
  const KIVMemoryReserve reserve;
  KIVListPtrKIVDocument loaded;
  for (KIVDocument* const document : documents) {
    if (document && !document->IsNull()) loaded.Append(document);
  }
  loaded.RemoveDuplicates();
  if (loaded.IsEmpty()) return S_OK;

  KIVUnicodeString left;
  const bool areClosed = CloseAnnounced(loaded, [&] {
    for (KIVDocument* const document : loaded) {
      const KIVIUnload_var unload(document);
      // A refusal does not stop the loop. If A and C of A, B, C refuse, B is still unloaded and
      // the message names C, the last one.
      if (!unload || FAILED(unload->Unload())) left = document->displayName();
    }
    return left.IsEmpty();
  });
  return areClosed ? S_OK : Fail(kInUse, left);
}

HRESULT KIVDocumentServices::Remove(KIVDocument* document, int force) {
  if (!document) return E_INVALIDARG;
  if (document->IsNull()) return S_FALSE;
  const KIVMemoryReserve reserve;
  const KIVDocument_var held(document);  // A subscriber may open its file again.
  document->State().isWanted = false;
  const auto close = [&] {
    LifeCycleObject_var(document)->remove(force);
    // remove gives no result that is used here, so success is read from the document itself.
    return document->IsNull();
  };
  // Only a forced close can take a document away from others that point at it, so only then are
  // the events sent.
  if (force && !document->IsPointedBy().IsEmpty()) {
    KIVListPtrKIVDocument leaving;
    leaving.Append(document);
    (void)CloseAnnounced(leaving, close);
  } else {
    KIVDocumentTable::Get().CloseTogether(close);
  }
  if (document->IsNull()) return S_OK;
  return Fail(kInUse, document->displayName());
}
