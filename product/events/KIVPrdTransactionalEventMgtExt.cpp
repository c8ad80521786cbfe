#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdTransactionalEventMgt.h"
#include "product/interfaces/KIVIProduct.h"

/// Sends notifications to the views at once. While the user drags a component, the views cannot
/// wait for the end of the transaction.
class KIVPrdTransactionalEventMgtExt final : public KIVIPrdTransactionalEventMgt {
  KIV_CLASS(KIVPrdTransactionalEventMgtExt)

 public:
  HRESULT BeginDrag() override { return Deliver<KIVPrdBeginDragNotification>(); }
  HRESULT EndDrag() override { return Deliver<KIVPrdEndDragNotification>(); }

 private:
  template <class Notification>
  HRESULT Deliver() {
    const KIVIProduct_var product(this);
    if (!product) return E_FAIL;
    DispatchCallbacks(KIVPrdGetRootEventDispatcher(), KIVNew<Notification>(product));
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPrdTransactionalEventMgtExt, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIPrdTransactionalEventMgt, KIVPrdTransactionalEventMgtExt)
