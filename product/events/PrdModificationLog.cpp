/*
 * Writes modifications to the logs of the documents concerned, and moves a component to another
 * place among its father's components. A move changes the stored list first, then synchronizes and
 * redraws the father's instances, logs the new order and finally notifies. Successive moves below
 * one father share the open notification: the first supplies the old order, and each later one
 * only replaces the new order.
 */
#include "product/events/PrdModificationLog.h"

#include <algorithm>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"

namespace {

/// Up to this many instances, asking each for a log is cheaper than asking every open document.
constexpr int kFewInstances = 16;

bool AnyDocumentHasLog() {
  const KIVListPtrKIVDocument documents = KIVSession::GetPtrSession()->GetDocuments();
  return std::any_of(documents.begin(), documents.end(),
                     [](const KIVDocument* document) { return document->Answers<KIVIPDMLog>(); });
}

}  // namespace

void KIVPrdLogModifAllInstances(const KIVISpecObject_var& feature, KIVPDMModType type,
                                const KIVUnicodeString& text) {
  if (!feature) return;
  const auto write = [&](KIVBaseUnknown* object) {
    if (const KIVIPDMLog_var log{PrdDocumentOf(object)}) {
      (void)log->LogModification(object, type, text);
    }
  };
  // A feature without instances is logged itself; otherwise only its instances are. With 16
  // instances each is simply asked. With 5000, the open documents are asked first, and if none has
  // a log the whole walk is saved.
  const int instances = feature->GetNumberOfInstances();
  if (instances == 0) {
    write(feature.GetComponent());
  } else if (instances <= kFewInstances || AnyDocumentHasLog()) {
    PrdForEachInstance(feature, write);
  }
}

HRESULT KIVPrdPrivateServices::ChangePosition(const KIVIProduct_var& product, int position) {
  // The order is stored in the father's component list, so the father is reached through the first
  // instance. A null product or a missing father leaves `attributes` null and ends in E_FAIL
  // below.
  const KIVIProduct_var first = product ? PrdGiveFirstInstance(product) : nullptr;
  const KIVIProduct_var father = first ? first->GetFatherProduct() : nullptr;
  const KIVISpecAttrAccess_var attributes(father);
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  if (!attributes || !attributes->HasValue(components)) return E_FAIL;

  // A command that sorts a thousand components moves one after the other. All these moves go into
  // one notification.
  const KIV_var<KIVPrdReorderNotification> previous(dynamic_cast<KIVPrdReorderNotification*>(
      KIVPrdGetRootEventDispatcher()->GetOpenNotification()));
  // The open notification can be reused only if it is a reorder of this same father; otherwise the
  // move needs its own.
  const bool isFurther =
      previous && KIVIProduct_var::Adopt(previous->GetModifiedProduct()) == father;
  // Must be read before the insertion, which overwrites the order. A further move needs no old
  // order, because the open notification still holds the one from before the first move.
  const KIVListValKIVBaseUnknown_var oldOrder =
      isFurther ? KIVListValKIVBaseUnknown_var() : PrdAllComponentsOf(father);
  const HRESULT moved =
      attributes->InsertSpecObject(components, KIVISpecObject_var(first), position);
  // Nothing has been redrawn, logged or notified yet, so a failed insertion ends here.
  if (FAILED(moved)) return moved;
  (void)KIVISpecObject_var(father)->SynchronizeAllInstances(nullptr);
  PrdRedrawInstances(father);

  // Any answer but 1 skips the log. What the log returns does not affect the result of the move.
  if (KIVPSCmdAvailabilityService::IsPlixoredConnected() == 1) {
    if (const KIVIPDMLog_var log{PrdDocumentOf(father)}) {
      (void)log->LogModification(father.GetComponent(), PdmOrder, "");
    }
  }
  // Read after the insertion. From A, B, C, moving C to the front gives C, A, B, and then moving B
  // to the front gives B, C, A. The shared notification then tells of one change, from A, B, C to
  // B, C, A.
  KIVListValKIVBaseUnknown_var newOrder = PrdAllComponentsOf(father);
  if (isFurther) {
    previous->SetNewList(std::move(newOrder));
  } else {
    PrdRaise<KIVPrdReorderNotification>(PrdForAllInstances, father, &newOrder, &oldOrder);
  }
  return S_OK;
}
