#include "product/connectors/KIVEPrdConnector.h"

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/system/KIVSessionState.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdCacheServices.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdProxyCounting.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The number of a warning to the user: contextual inputs have lost the connector at which they
/// pointed.
constexpr int kInputsLostConnector = 1;

}  // namespace

void KIVEPrdConnector::remove(int forCloseContext) {
  // An object that is told of the removal can remove the connector too.
  if (m_isBeingRemoved) return;
  const KIVIConnector_var self(this);
  const KIVScopedValue removing(m_isBeingRemoved, true);
  KIVPrdCacheServices::ResetTechnoCacheFromApplication(this, true, "");

  if (forCloseContext) {
    if (const auto links = KIVIPrdInverseLink_var::Existing(self)) {
      (void)links->RemoveAllInverseLinks();
    }
  } else if (!IsNull()) {
    const KIVILinkableObject_var watched = m_watch.target;
    WarnOfRemoval();
    RemoveCallBacks();  // Also those of a frozen connector.
    RecordWatchChange(watched);
    if (const KIVIPDMLog_var log{PrdDocumentOf(self)}) (void)log->LogRemoval(GetImpl());
  }
  KIVSpecObjectExt::remove(forCloseContext);
}

HRESULT KIVEPrdConnector::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) {
    RemoveCallBacks();
    m_cachedCell = nullptr;
  }
  return KIVSpecObjectExt::ChangeComponentState(from, to, context);
}

void KIVEPrdConnector::WarnOfRemoval() {
  const KIVISpecAttrAccess_var attributes(this);
  KIVConnectorEventDispatcher* const dispatcher = KIVGetConnectorEventDispatcher();
  const KIVListValKIVBaseUnknown_var connections = TakeList(ListConnections());

  for (const KIVISpecAttrAccess_var input :
       TakeList(attributes->ListPointingObjects(nullptr, kPrdKeys.PRDCTXINPUT_CntrPtr))) {
    KIVISpecObject_var(input)->SetUpToDate(0);  // now, so that an undo of the removal takes it back
    (void)KIVPrdProxyServices::RemoveProxy(input, false);
    dispatcher->SetWarningMessageNumber(kInputsLostConnector);
  }
  for (const KIVBaseUnknown_var& connection : connections) {
    dispatcher->AddConnection(connection, PrdReconnectOrGo, nullptr);
  }

  // The reference connector goes on watching the target for its other copies.
  const bool isReference = _GetReferenceCtor() == this;
  const auto stopAndTell = [&] {
    isReference ? (void)_RemoveCBModifGeoOncst(this, 0, nullptr) : SendCBWarning();
  };
  const bool tellsFirst = KIVPrdDevelFlags::ReorderCtorRemoval();
  if (tellsFirst) stopAndTell();
  const auto publications = TakeList(attributes->ListPointingObjects("KIVIPrdPublication"));
  for (const KIVBaseUnknown_var& publication : publications) {  // they go out of date
    dispatcher->AddConnection(publication, PrdReconnectOrGo, nullptr);
  }
  isReference ? ReleaseProxyOnPub(publications) : ResetPointerPubCtor(publications);
  if (!tellsFirst) stopAndTell();
}

void KIVEPrdConnector::ReleaseProxyOnPub(const KIVListValKIVBaseUnknown_var& publications) {
  for (const KIVIPrdPublication_var publication : publications) {
    const KIVIPrdObjectPublisher_var publisher = PrdPublisherOf(publication);
    if (!publisher) continue;

    const KIVISpecAttrAccess_var attributes(publication);
    KIVISpecObject_var found;
    int position = 0;
    publisher->GetPublication(attributes->GetString(kPrdKeys.PUBLISHING_PubName), found.Out(),
                              position);
    (void)ReleaseAProxy(attributes, kPrdKeys.PUBLISHING_ToProxy, position);

    const KIVISpecAttrAccess_var original = PrdReferenceObjectOf(publication);
    if (original && original->HasValue(kPrdKeys.PUBLISHING_ToProxy)) {
      (void)original->Unset(kPrdKeys.PUBLISHING_ToProxy);
    }
  }
}

/// Called when a copy of a connector is removed. A publication that points at this copy then points
/// at the target of its own reference again.
void KIVEPrdConnector::ResetPointerPubCtor(const KIVListValKIVBaseUnknown_var& publications) {
  for (const KIVISpecObject_var publication : publications) {
    const KIVISpecAttrAccess_var original = PrdReferenceObjectOf(publication);
    // A publication keeps its pointer if it has no reference, or if that has no target. It works
    // again when an undo brings the connector back.
    if (!original || original == publication || !original->HasValue(kPrdKeys.PUBLISHING_Pointage)) {
      continue;
    }
    (void)KIVSpecReset(publication, kPrdKeys.PUBLISHING_Pointage);
    const KIVListValKIVISpecAttribute_var pointer{publication->GetAttribute("_Pointage")};
    (void)KIVSpecSmartSynchro(publication, &pointer, 0, nullptr, 1, -1);
  }
}
