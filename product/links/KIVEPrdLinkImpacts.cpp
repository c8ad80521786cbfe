// How a product link reacts: update, events of connectors, changes along its path, undo.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/links/KIVEPrdLink.h"
#include "product/links/PrdLinkServices.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/settings/KIVPrdDevelFlags.h"

// Update

unsigned char KIVEPrdLink::IsUpToDate(const KIVBaseUnknown_var& domain) {
  if (m_object && m_object->IsNull()) SetUpdInited(0);  // nobody tells when a face is removed
  return KIVPrdRelayUserUpdate::IsUpToDate(domain);
}

int KIVEPrdLink::Update(const KIVBaseUnknown_var& domain) {
  const int result = KIVPrdRelayUserUpdate::Update(domain);
  if (!KIVPrdDevelFlags::NoNewUpdOfDisconnectedPrdLink()) ForgetStampsOfLostTarget();
  return result;
}

void KIVEPrdLink::ForgetStampsOfLostTarget() {
  if (!IsLinkConnected(this) && !IsTargetAway()) InvalidateModifierStamps(this);
}

bool KIVEPrdLink::HasLostTarget() { return !IsTargetAway(); }

/// Whether the target is only switched off or not loaded. Its stamps are then kept, so that changes
/// are found when it is back.
bool KIVEPrdLink::IsTargetAway() {
  const Walk walk(*this);
  const KIVIProduct_var last = PrdReachOfNames(StoredPath(), walk.steps).product;
  return last && (last != walk.deepest || !PrdHasAllShapes(last));
}

void KIVEPrdLink::GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& target,
                               int& index) {
  (void)GetModifiersHR(modifiers, target, index);
}

HRESULT KIVEPrdLink::GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                    KIVBaseUnknown_var& target, int&) {
  if (StoredPath().IsEmpty()) return S_OK;
  const Walk walk(*this);
  if (!walk.pointed) return walk.result;
  walk.ListInstances(modifiers);
  // When two or more steps of the path are no products, it leads to geometry in a shape, and
  // `target` stays empty.
  if (walk.CountOtherSteps() < 2) target = walk.pointed;
  if (const KIVIPrdPublication_var publication = target) {
    target = PrdPublicationToWatch(PrdPublisherOf(publication), PrdPublicNameOf(publication));
  }
  return walk.result;
}

// Events of connectors

void KIVEPrdLink::ForwardConnectorEvent(const PrdConnectorEvent& event) {
  const bool wasWaiting = m_places.IsWaiting();
  FlushCache();
  if (const auto connection = KIVIPrdConnection_var::Adopt(GetConnection())) {
    const KIVICstChanged_var cst(connection);
    KIV_ASSERT(!!cst);
    event.SendTo(cst);
  }

  // FlushCache has unregistered the link, which would miss the next rename. So it registers again,
  // where its path leads now. Only a virtual link that has reached its connector is still
  // registered there.
  if (IsNull() || (GetLinkType() == PRDLinkVirtualConnector && !wasWaiting)) return;
  const KIVNoLoadScope noLoad;
  ResolveByType();
}

void KIVEPrdLink::OnConnectorRemoved(KIVIConnector* connector) {
  RecordLinkChange();
  SetUpToDate(0);
  ResetForUpdate();
  LeaveVirtualConnector();
  ForwardConnectorEvent({PrdWarnConnectorRemoved, connector});

  // The virtual connector of this link has been removed. Until the link is resolved again, it is
  // registered at the last product that its path reaches.
  if (!IsNull() && GetLinkType() == PRDLinkVirtualConnector) {
    const KIVNoLoadScope noLoad;
    const Walk walk(*this);
    LeaveVirtualConnector();
    WaitWhereItEnds(walk);
  }
}

// Changes along the path

void KIVEPrdLink::WarnOrDelete(KIVBaseUnknown*) {
  KIVGetConnectorEventDispatcher()->AddConnection(GetImpl(), PrdReconnectOrGo, nullptr);
}

void KIVEPrdLink::ChangePath(const KIVBaseUnknown_var& product, int level) {
  const KIVUnicodeString path = StoredPath();
  if (path.IsEmpty()) return;
  const KIVUnicodeString changed =
      PrdWithInstanceStep(path, level, PrdNameInPaths(KIVIProduct_var(product)));
  RewritePath(changed.IsEmpty() ? path : changed);
}

void KIVEPrdLink::ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                                const KIVUnicodeString&) {
  KIVUnicodeString path = StoredPath();
  if (path.IsEmpty()) return;
  KIVUnicodeString name = PrdNameInPaths(product, PrdNamed::Publication, newName), newPath = path;
  if (!name.IsEmpty()) ChangePubNameInOldPath(path, name, newPath, 1);
  RewritePath(newPath);
}

/// Writes the new path. An instance that shows the path of its reference has the new path already,
/// and needs no path of its own.
void KIVEPrdLink::RewritePath(const KIVUnicodeString& path) {
  if (path != StoredPath() && FAILED(KIVISpecAttrTechno_var(this)->SetPath(PathKey(), path)))
    return;
  OnConnectorRemoved(nullptr);
  ResolveByType();
  WatchAgain();
}

void KIVEPrdLink::Reconnect() {
  if (!m_places.IsWaiting() && m_product) return;
  FlushCache();
  ResolveByType();
  WatchAgain();
}

void KIVEPrdLink::GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                                 KIVUnicodeString& path) {
  type = KIVMsgCatalog::BuildMessage(
      "KIVWarningCatalog", "KIVWarningCatalog.Information.Connection.Type", nullptr, 0, type);
  if (const KIVIAlias_var alias{KIVIPrdConnection_var::Adopt(GetConnection())}) {
    name = alias->GetAlias();
  }
  path = PrdPathFromRoot(KIVIProduct_var::Adopt(GetRelay()));
}

void KIVEPrdLink::OnVirtualPathResolved(bool reached) {
  if (!reached || m_places.IsWaiting()) ResolveByType();
}

void KIVEPrdLink::FollowPath() {
  FlushCache();  // otherwise the remembered target would be answered
  ResolveByType();
}

/// Finds the target, which registers the link with it.
void KIVEPrdLink::ResolveByType() {
  KIVILinkableObject_var object;
  KIVIProduct_var product;
  const PRDLinkType type = GetLinkType();
  if (type == PRDLinkProduct) {
    (void)ResolveProduct(product.Out());
  } else if (type == PRDLinkGeometry || type == PRDLinkPublication) {
    (void)Resolve(object.Out(), product.Out(), 0);
  } else if (type == PRDLinkVirtualConnector) {
    FlushCache();
    if (const Walk walk(*this); !walk.pointed) WaitWhereItEnds(walk);
  }
}

// Removal and undo

HRESULT KIVEPrdLink::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentLive) {
    PrdFollowPathWhenReplayed(this);
  } else {
    FlushCache();
  }
  return KIVPrdRelayUserUpdate::ChangeComponentState(from, to, context);
}

void KIVEPrdLink::RecordLinkChange() {
  const KIVSpecUpkeepScope noUndoStep;  // only the write of a new path makes one
  PrdFollowPathAfterUndo(this);
}

/// Call it when the path has changed. Forgets the former target, and unregisters the link from it.
void KIVEPrdLink::Forget() {
  FlushCache();
  LeaveVirtualConnector();
  m_type = PRDLinkNone;
  SetUpdInited(0);
}

void KIVEPrdLink::LeaveVirtualConnector() {
  if (const KIVIVirtualLink_var link{this}) (void)link->SetState(KIVVirtualLinkUnresolved);
}

/// Calls `action` for the link and for those of its instances that are in use, since they have the
/// same path.
void KIVEPrdLink::ForEachInstance(void (KIVEPrdLink::*action)()) {
  PrdForEachInstance(this, [&](const KIVEPrdLink_var& link) {
    if (link) (link.Get()->*action)();
  });
}
