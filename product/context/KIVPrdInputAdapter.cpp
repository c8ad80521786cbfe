/*
 * Resolves the target of an input, keeps the input registered with the publisher, and passes
 * events of the target on to the input's users. SetObject and SetConnector choose the form of a
 * new target and end in a Valuate of the derived class; KIVPrdInput stores it there between
 * BeginChange and FinishValuation. GetObject answers from the cached publisher and name while the
 * input is registered, and otherwise calls the derived Init. _Mode, _Publisher, _PublicName,
 * _Depth and _InverseAdded form one state: SoftReset needs the old values to unregister, so it
 * must run before they are replaced.
 */
#include "product/context/KIVPrdInputAdapter.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/connectors/PrdConnectors.h"
#include "product/context/PrdContextRepositories.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIContextualLinkOwner.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdInput.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/publications/PrdPublisher.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVPrdInputAdapter, KIVPrdRelayUserUpdate, KIVDataExtension)

// Resolving

HRESULT KIVPrdInputAdapter::GetObject(KIVBaseUnknown*& object) { return GetObject(object, 1); }

HRESULT KIVPrdInputAdapter::GetObject(KIVBaseUnknown*& object, int strict) {
  object = nullptr;
  // The quick way, for a published target with a live registration. If the publisher no longer
  // gives an object, the registration is dropped and the target is resolved from the stored form
  // by Init.
  if (_InverseAdded && _Mode == Mode::Published) {
    if (strict && !Context()) return E_FAIL;
    object = PublishedObject().Detach();
    if (object) return S_OK;
    (void)SoftReset();
  }
  return Init(&object, strict);
}

KIVIProduct_var KIVPrdInputAdapter::Context() {
  KIVIProduct_var context;
  return SUCCEEDED(GetContext(context.Out())) ? context : nullptr;
}

HRESULT KIVPrdInputAdapter::Resolve() {
  KIVBaseUnknown_var object;
  return Init(&object.Out(), 1);
}

HRESULT KIVPrdInputAdapter::ResolveAgain() {
  (void)SoftReset();
  SetUpdInited(0);
  return Resolve();
}

KIVBaseUnknown_var KIVPrdInputAdapter::PublishedObject() const {
  // The pointer can be set while the publisher behind it is gone, so both tests are needed before
  // it is asked for the object.
  if (!_Publisher || _Publisher->IsNull()) return nullptr;
  return PrdPublishedObject(_Publisher, _PublicName);
}

HRESULT KIVPrdInputAdapter::GetPublisher(KIVIPrdObjectPublisher** publisher,
                                         KIVUnicodeString& publicName, int* depth) {
  // The caller receives its own reference. Without a cached publisher `*publisher` is left as it
  // was and the result is still S_OK, so callers must initialise it.
  if (publisher && _Publisher) *publisher = KIVIPrdObjectPublisher_var(_Publisher).Detach();
  publicName = _PublicName;
  if (depth) *depth = _Depth;
  return S_OK;
}

// Setting the target

HRESULT KIVPrdInputAdapter::SetObject(KIVBaseUnknown* object) {
  const KIVIProduct_var context = Context();
  if (!context) return E_FAIL;
  // A proxy is unwrapped first, so that the input stores the real connector. A publication is a
  // KIVISpecObject too, so it has to be tested before the plain feature below, or it would be
  // stored as one.
  if (const KIVIConnector_var connector = PrdUnwrapped(KIVIConnector_var(object))) {
    return SetConnector(context, connector);
  }
  if (const KIVIPrdPublication_var publication = object) {
    const KIVIPrdObjectPublisher_var publisher = PrdPublisherOf(publication);
    KIVUnicodeString name = publication->GetName();
    return publisher && !name.IsEmpty() ? Valuate(context, publisher.Get(), name) : E_FAIL;
  }
  const KIVISpecObject_var feature(object);
  return feature ? Valuate(context, feature.Get()) : E_FAIL;
}

/// Makes the connector the target of the input. If it is published, the input stores its uppermost
/// publication, which is still there after the connector is replaced.
HRESULT KIVPrdInputAdapter::SetConnector(const KIVIProduct_var& context,
                                         const KIVIConnector_var& connector) {
  const KIVIConnectable_var connectable = connector->GiveAssociatedConnectable();
  const KIVIProduct_var product(connectable);
  if (!product) return E_FAIL;
  const bool isReferenceLink = IsReferenceLink();
  // The search for publications goes up to this product: the context itself for a reference link,
  // otherwise the root above the common ancestor of the product and the context. Without a common
  // ancestor there is no path between them, and the call fails.
  const KIVIPrdObjectPublisher_var top(
      isReferenceLink ? context : PrdTopOf(PrdFindCxCtorCommonAncestor(product, context)));
  if (!top) return E_FAIL;

  KIVListValKIVBaseUnknown_var* foundOwners = nullptr;
  KIVListValKIVUnicodeString* foundNames = nullptr;
  const HRESULT result = FromConnectorToUpperPublications(connector, top, foundOwners, foundNames);
  // Both lists are taken over before the result is tested, so they are freed on each way out.
  const auto owners = TakeList(foundOwners);
  auto names = TakeList(foundNames);
  if (SUCCEEDED(result) && !owners.IsEmpty() && !names.IsEmpty()) {
    // Lists count from 1, and entry 1 of both belongs to the uppermost publication. If a part
    // publishes the connector as "Flange" and the assembly above it as "Port", the input stores
    // the assembly and "Port".
    KIVIProduct_var owner(owners[1]);
    if (owner && isReferenceLink) owner = owner->GetReferenceProduct();
    const KIVIPrdObjectPublisher_var publisher(owner);
    return publisher ? Valuate(context, publisher.Get(), names[1]) : E_FAIL;
  }
  // Only an unpublished connector gets this far. With the flag on, it is stored by its geometry
  // and its connectable instead of by the connector itself.
  if (KIVPrdDevelFlags::ForceVirtualConnector()) {
    return SetObject(connector->GiveReferenceObject().Get(), connectable.Get());
  }
  return Valuate(context, connector.Get());
}

HRESULT KIVPrdInputAdapter::SetObject(KIVILinkableObject* object, KIVIConnectable* connectable) {
  const KIVIProduct_var context = Context();
  const KIVIProduct_var product(connectable);
  if (!context || !object || !product || !PrdFindCxCtorCommonAncestor(product, context)) {
    return E_FAIL;
  }
  return Valuate(context, object, connectable);
}

HRESULT KIVPrdInputAdapter::SetObject(KIVIPrdObjectPublisher* publisher,
                                      KIVUnicodeString& publicName) {
  const KIVIProduct_var context = Context();
  return context && publisher ? Valuate(context, publisher, publicName) : E_FAIL;
}

bool KIVPrdInputAdapter::IsReferenceLink() {
  // An input that does not implement KIVIPrdInput, or cannot tell its link type, is treated as an
  // ordinary link.
  const KIVIPrdInput_var input(this);
  KIVPrdLinkType type = KIVPrdOrdinaryContext;
  return input && SUCCEEDED(input->WhichLinkType(type)) && type == KIVPrdReferenceContext;
}

// Registration with the target

HRESULT KIVPrdInputAdapter::SoftReset() {
  // Done even for an unregistered input, because an input can wait for a name without being
  // registered. In that case the early return below leaves the mode, publisher and name as they
  // are.
  m_places.Leave(GetImpl());
  if (!_InverseAdded) return S_OK;
  HRESULT result = S_OK;
  if (_Mode == Mode::Published) {
    // Unregistering reads the publisher and the name, so RemoveOldPublisher may clear them only
    // afterwards. A direct target has no publisher to tell and just loses its flags.
    result = ManageInverseLink(_Publisher, _PublicName, _Depth, 0);
    RemoveOldPublisher();
  }
  _InverseAdded = false;
  _Mode = Mode::Unresolved;
  return result;
}

HRESULT KIVPrdInputAdapter::ManageInverseLink(KIVIPrdObjectPublisher* publisher,
                                              KIVUnicodeString& publicName, int depth,
                                              unsigned char initMode) {
  // Callers must ask for a real change: registering twice or unregistering twice breaks the rule
  // that _InverseAdded mirrors the publisher's list.
  KIV_ASSERT(initMode != _InverseAdded);
  _InverseAdded = initMode;
  if (!publisher) return E_FAIL;
  if (initMode) {
    // A registered input no longer needs to wait, so registering ends the waiting. Code that wants
    // both has to call Wait after this method, as AwaitObject does.
    m_places.Leave(GetImpl());
    publisher->AddPointingObject(GetImpl(), publicName, depth);
  } else if (!publisher->IsNull()) {
    // A publisher that is gone cannot be called; then only the flag changes.
    publisher->RemovePointingObject(GetImpl(), publicName);
  }
  return S_OK;
}

HRESULT KIVPrdInputAdapter::AwaitObject() {
  // A copy, because SoftReset and the assignment below clear the member while Wait still needs the
  // publisher. If the publication is gone, the input unregisters and only waits. If it exists but
  // has no object, the input registers as well.
  const KIVIPrdObjectPublisher_var publisher = _Publisher;
  if (!PrdFindPublication(publisher, _PublicName)) {
    (void)SoftReset();
    _Publisher = nullptr;
  } else if (!_InverseAdded) {
    (void)ManageInverseLink(publisher, _PublicName, _Depth, 1);
  }
  m_places.Wait(GetImpl(), publisher);
  return E_FAIL;
}

void KIVPrdInputAdapter::AppendNewPublisher(KIVIPrdObjectPublisher* publisher,
                                            KIVUnicodeString& publicName) {
  _Publisher = publisher;
  _PublicName = publicName;
}

void KIVPrdInputAdapter::RemoveOldPublisher() {
  _Publisher = nullptr;
  _PublicName = "";
}

// Undo, removal and unload

void KIVPrdInputAdapter::BeginChange() {
  // Expects the old target to be still in place, so callers store the new one only after this.
  ResetForUpdate();
  (void)SoftReset();
  PrdFollowPathAfterUndo(this);
}

KIVBaseUnknown_var KIVPrdInputAdapter::PresentTarget() {
  // Comparing targets must not load documents, so a target in an unloaded document may come out
  // empty here.
  const KIVNoLoadScope noLoad;
  KIVBaseUnknown_var target;
  (void)GetObject(target.Out());
  return target;
}

HRESULT KIVPrdInputAdapter::FinishValuation(const KIVBaseUnknown_var& former, HRESULT resolved) {
  const bool isKnown = KnowsTarget();
  // With a former target, any difference counts, also when nothing is found now. Without one, a
  // known target counts as new. So A to B, A to nothing and nothing to B report out of date; A to
  // A watches again if the target is known, and nothing to unknown watches for the first time.
  const bool isAnother = former ? former != PresentTarget() : isKnown;
  if (isAnother) {
    TellOutOfDate();
  } else {
    isKnown ? WatchAgain() : WatchFirst();
  }
  (void)LogModif(PdmInput);
  return resolved;
}

void KIVPrdInputAdapter::LeavePlaces() {
  (void)SoftReset();
  // An undo may restore an input that does not store its target as a virtual link. If that link
  // stayed resolved, the input would follow renames that do not concern it.
  if (const KIVIVirtualLink_var link = this) (void)link->SetState(KIVVirtualLinkUnresolved);
  // The next update has to set itself up again, as the input has left the places it was set up
  // for.
  SetUpdInited(0);
}

HRESULT KIVPrdInputAdapter::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentLive) {
    PrdFollowPathWhenReplayed(this);
  } else {
    (void)SoftReset();
    // SoftReset clears the publisher only for an input registered in published mode. This also
    // drops one that was merely remembered, so no pointer into another document outlives the live
    // state.
    RemoveOldPublisher();
  }
  return KIVPrdRelayUserUpdate::ChangeComponentState(from, to, context);
}

// Events of the connector

KIVListValKIVBaseUnknown_var KIVPrdInputAdapter::ListUsers(const char* interfaceName) {
  return TakeList(KIVISpecAttrAccess_var(this)->ListPointingObjects(interfaceName));
}

void KIVPrdInputAdapter::OnInputWarning(const PrdConnectorEvent& event) {
  SetUpdInited(0);
  for (const KIVBaseUnknown_var& user : ListUsers("KIVICstChanged")) {
    if (event.kind == PrdWarnSoft) {
      ReinitOnSoft();
    } else if (event.kind == PrdWarnRigid) {
      ReinitOnRigid();
    } else {
      event.SendTo(user);
    }
  }
}

void KIVPrdInputAdapter::OnGeometryChanged(KIVIConnector* connector,
                                           KIVNotification* notification) {
  OnInputWarning({PrdWarnGeometryChanged, connector, nullptr, notification});
  if (!KIVPrdDevelFlags::PublishParameters()) return;
  for (const KIVIContextualLinkOwner_var owner : ListUsers("KIVIContextualLinkOwner")) {
    const KIVISpecObject_var product = PrdProductAbove(owner);
    // The product above the owner is marked first, so that it is already out of date when the
    // owner reacts.
    if (product) product->SetUpToDate(0);
    owner->OnLinkChanged(notification);
  }
}

void KIVPrdInputAdapter::OnConnectorRemoved(KIVIConnector* connector) {
  PrdFollowPathAfterUndo(this);
  if (const KIVIVirtualLink_var link = this) (void)link->SetState(KIVVirtualLinkUnresolved);
  OnInputWarning({PrdWarnConnectorRemoved, connector});
  if (KIVPrdDevelFlags::PublishParameters()) {
    for (const KIVIContextualLinkOwner_var owner : ListUsers("KIVIContextualLinkOwner")) {
      owner->OnLinkRemoved(nullptr);
    }
  }
  // Comes last, after the link is set to unresolved and the users have been told of the removal.
  KIVPrdProxyServices::TotallyRemoveProxyForCtxInput(this);
}

// Changes on the path

void KIVPrdInputAdapter::WarnOrDelete(KIVBaseUnknown* target) {
  // Only a target that is a KIVISpecObject makes the input drop its registration and go out of
  // date. For null or another kind of object the input just queues the event, which decides later
  // whether to reconnect.
  if (target && target->Answers<KIVISpecObject>()) {
    (void)SoftReset();
    PrdFollowPathAfterUndo(this);
    SetUpToDate(0);
  }
  KIVGetConnectorEventDispatcher()->AddConnection(GetImpl(), PrdReconnectOrGo, nullptr);
}

void KIVPrdInputAdapter::Reconnect() {
  // Has to be read before ResolveAgain, whose SoftReset takes the input out of the places where it
  // waits.
  const bool wasWaiting = m_places.IsWaiting();
  if (FAILED(ResolveAgain()) || !_Publisher) return;
  if (wasWaiting) PrdFollowPathAfterUndo(this);  // an undo may take the name away again
  const KIVISpecObject_var publication = PrdFindPublication(_Publisher, _PublicName);
  if (!publication) return;
  if (const KIVIPublicationImpacts_var impacts = publication) {
    // The publication passes the reconnection on to what depends on it before the input's own
    // users hear of a changed geometry.
    impacts->Reconnect();
    OnInputWarning({PrdWarnGeometryChanged});
  }
  SetUpdInited(0);
}

void KIVPrdInputAdapter::GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                                        KIVUnicodeString& path) {
  type = KIVMsgCatalog::BuildMessage("KIVWarningCatalog",
                                     IsReferenceLink()
                                         ? "KIVWarningCatalog.Information.RefRef.Type"
                                         : "KIVWarningCatalog.Information.Contextual.Type",
                                     nullptr, 0, type);

  if (const KIVIProduct_var context = Context()) path = PrdPathFromRoot(context);

  // The name comes from the father of the first user, or, if there are no such users, from the
  // first parameter. With neither, `name` keeps the caller's value.
  if (const auto users = ListUsers("KIVICstChanged"); !users.IsEmpty()) {
    const KIVIAlias_var father(KIVISpecObject_var(users[1])->GetFather());
    if (father) name = father->GetAlias();
  } else if (const auto parameters = ListUsers("KIVICkeParm"); !parameters.IsEmpty()) {
    name = KIVICkeParm_var(parameters[1])->Name();
  }
}

// Update

int KIVPrdInputAdapter::Update(const KIVBaseUnknown_var& domain) {
  // An input whose target is unknown is updated even if it is marked up to date, because the
  // update is its chance to find the target.
  if (KnowsTarget() && IsUpToDate(domain)) return 0;
  const int stamp = GetUpdateStamp();
  const int result = KIVPrdRelayUserUpdate::Update(domain);
  // Only an update that moved the stamp is logged, so one without effect does not mark the
  // document as modified in the log.
  if (GetUpdateStamp() != stamp) (void)LogModif(PdmUpdate);
  return result;
}

void KIVPrdInputAdapter::RestoreUpdate() {
  InitForUpdate();
  KIVBaseUnknown_var object;
  if (FAILED(GetObject(object.Out()))) return;
  // Users are told of a geometry change only when the target is a connector; for another object
  // restoring ends with the update state.
  if (const KIVIConnector_var connector = object) {
    const KIVIProduct_var product(connector->GiveAssociatedConnectable());
    OnGeometryChanged(connector, KIVNew<KIVPrdSetWorkModeNotification>(product));
  }
}

HRESULT KIVPrdInputAdapter::GetModifiersOf(KIVIConnector* connector,
                                           KIVListValKIVBaseUnknown_var*& modifiers, int& index) {
  index = 0;
  const HRESULT result = FromElementsToPath(Context(), connector, modifiers, &index);
  // Takes the entry at `index` out of the list but leaves `index` as it is. With five entries and
  // index 3, four remain, and 3 now stands for the former fourth entry.
  if (modifiers) modifiers->RemovePosition(index);
  return result;
}

HRESULT KIVPrdInputAdapter::LogModif(KIVPDMModType kind) {
  const KIVIPDMLog_var log(PrdDocumentOf(GetImpl()));
  // A document without a log is an ordinary case, and callers in this class ignore the failure.
  if (!log) return E_FAIL;
  return kind == kPdmContextUnset ? log->LogRemoval(GetImpl())
                                  : log->LogModification(GetImpl(), kind, "");
}
