#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVSession.h"
#include "platform/system/LifeCycleObject.h"

namespace {

/// Between the two events by which the others learn that documents leave them.
void Announced(const KIVListPtrKIVDocument& documents, const std::function<bool()>& close) {
  KIVSession* const session = KIVSession::GetPtrSession();
  DispatchCallbacks(session, KIVSession::UNLOAD, KIVNew<KIVBeginDocUnloadNotif>(documents));
  bool failed = false;
  KIVDocumentTable::Get().CloseTogether([&] { failed = !close(); });
  DispatchCallbacks(session, KIVSession::UNLOAD, KIVNew<KIVEndDocUnloadNotif>(failed));
}

}  // namespace

HRESULT KIVDocumentServices::Unload(const KIVListPtrKIVDocument& documents) {
  KIVListPtrKIVDocument loaded;
  for (KIVDocument* const document : documents) {
    if (document && !document->IsNull()) loaded.Append(document);
  }
  loaded.RemoveDuplicates();
  if (loaded.IsEmpty()) return S_OK;

  KIVSession* const session = KIVSession::GetPtrSession();
  DispatchCallbacks(session, KIVSession::UNLOAD, KIVNew<KIVBeginDocUnloadNotif>(loaded));
  bool failed = false;
  KIVDocumentTable::Get().CloseTogether([&] {
    for (KIVDocument* const document : loaded) {
      const KIVIUnload_var unload(document);
      if (!unload || FAILED(unload->Unload())) failed = true;
    }
  });
  DispatchCallbacks(session, KIVSession::UNLOAD, KIVNew<KIVEndDocUnloadNotif>(failed));
  return failed ? E_FAIL : S_OK;
}

HRESULT KIVDocumentServices::Remove(KIVDocument* document, int force) {
  if (!document) return E_INVALIDARG;
  if (document->IsNull()) return S_FALSE;
  document->State().isWanted = false;
  const auto close = [&] {
    LifeCycleObject_var(document)->remove(force);
    return document->IsNull();
  };
  if (force && !document->IsPointedBy().IsEmpty()) {
    KIVListPtrKIVDocument leaving;
    leaving.Append(document);
    Announced(leaving, close);
  } else {
    KIVDocumentTable::Get().CloseTogether(close);
  }
  return document->IsNull() ? S_OK : E_FAIL;
}
