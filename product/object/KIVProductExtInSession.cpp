// Keeps the views in step with the structure. A notification is replayed on every shown instance of
// the product's reference. Each connects new components to the views, redraws itself, and
// disconnects removed ones.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/representation/KIVConnectAndVisualizeCounter.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVDownCast.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdReplayScope.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdScenes.h"
#include "product/object/KIVProductExt.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/view/PrdViews.h"
#include "product/view/PrdVisualChildren.h"

namespace {

template <class Kind>
KIVIPrdRepresentation_var RepOf(Kind* notification) {
  return KIVIPrdRepresentation_var::Adopt(notification->GetRep());
}

/// Passes the notification to one component, without a redraw: the father redraws all of them at
/// once.
void PassDown(const KIVIProductInSession_var& child, KIVNotification* notification) {
  if (child) child->ConnectAndVisualize(notification, /*redraw=*/0, /*allInstances=*/0);
}

void i_ConnectChildren(const KIVListValKIVBaseUnknown_var& children,
                       KIVNotification* notification) {
  for (int i = children.Size(); i >= 1; --i) PassDown(children[i], notification);
}

/// Whether the notification has to update the views. When a connection is added or removed, the
/// views are told directly.
bool IsForTheViews(KIVNotification* notification) {
  return !KIVDownCast<KIVPrdConnectionAddedNotification>(notification) &&
         !KIVDownCast<KIVPrdConnectionRemovedNotification>(notification);
}

/// Whether the notification says that components were added or removed.
bool IsOfComponents(KIVNotification* notification) {
  return dynamic_cast<KIVPrdComponentMarks*>(notification) ||
         KIVDownCast<KIVPrdMultiImportNotif>(notification) ||
         KIVDownCast<KIVPrdMultiDeleteNotif>(notification);
}

/// A path that contains the name of a new component has ended at its father until now. Makes such
/// paths lead through the component. This has nothing to do with views. But every insertion, paste
/// and replacement, and every undo of a removal, comes through here at a time when the component
/// has its final name.
void ResumePathsThroughNewComponents(KIVNotification* notification) {
  if (auto* const added = KIVDownCast<KIVPrdProductAddedNotification>(notification)) {
    PrdFollowPathsThatMiss({added->GetCreatedObject()});
  } else if (auto* const imported = KIVDownCast<KIVPrdMultiImportNotif>(notification)) {
    if (const auto* children = imported->GetNewChildren()) PrdFollowPathsThatMiss(*children);
  }
}

/// Whether the representation has shapes now. Loads their documents where the settings allow it.
bool HasShapes(const KIVIPrdRepresentation_var& representation) {
  if (!representation) return false;
  // the usual case, which needs no list
  if (SUCCEEDED(representation->GetLoadState(1))) return true;
  return !PrdShapesOf(representation, IID_KIVILinkableObject).IsEmpty();
}

}  // namespace

void KIVProductExt::ConnectAndVisualize(KIVNotification* notification, unsigned char redraw,
                                        unsigned char allInstances) {
  if (!notification && m_isConnected) {
    if (!HasMissedAChange()) return;
    i_GlobalDisconnect(/*forgetActiveReps=*/true);
  }
  if (allInstances) ResumePathsThroughNewComponents(notification);
  // The rest only concerns instances that are shown.
  if (allInstances && !PrdIsAnythingOnView() && GetReferenceProduct()) return;
  KIVIProduct_var reference;
  const bool mayBeShown = KIVPrdRealPrivateServices::ConnectAndVisualizeAutorized(this, reference);
  if (!mayBeShown) {
    if (redraw) RedrawNodes(notification);  // a window on the product still shows its tree
    // A change that is made through an inactive instance shows in the others all the same.
    if (allInstances && notification) reference = GetReferenceProduct();
    if (!reference) return;
  }
  if (!allInstances || !reference) return ConnectAndVisualizeOnElement(notification, redraw);

  KIVSpecIterator* walk = nullptr;
  (void)KIVPrdServicesUI::GetAllVisualizableInstances(KIVISpecObject_var(reference), walk);
  const std::unique_ptr<KIVSpecIterator> shown(walk);
  bool isShown = false;
  for (KIVBaseUnknown_var instance; shown && SUCCEEDED(shown->Next(instance));) {
    if (instance == this) {
      isShown = mayBeShown;
    } else if (const KIVIProductInSession_var other{instance}) {
      const auto itsOwn = KIVNotification_var::Adopt(PrdUpdateNotification(other, notification));
      other->ConnectAndVisualize(itsOwn ? itsOwn.Get() : notification, redraw, /*allInstances=*/0);
    }
  }
  if (isShown) ConnectAndVisualizeOnElement(notification, redraw);
}

bool KIVProductExt::HasMissedAChange() {
  const auto isOutdated = [this] {
    if (const KIVBaseUnknown_var active = FirstActiveRep()) {
      return active->IsNull() || (KIVVirtualRep::Of(active) && GetReferenceProduct());
    }
    // A connected product has looked for shapes. If it found none, it may have got another part.
    const int activation = GetShapeActivated();
    const bool showsShapes = activation > 0 || (activation == 0 && m_isConnected && m_isActive);
    return showsShapes && !HasHiddenLinks() && GetSize() > 0;
  };
  // When the product is drawn already, another notification tells it about the change.
  return isOutdated() && !KIVI3DGeoVisu_var(this)->GiveRep();
}

void KIVProductExt::ConnectAndVisualizeOnElement(KIVNotification* notification,
                                                 unsigned char redraw) {
  // A component can be an instance of an assembly that contains it. It shows no components, or
  // there would be no end.
  if (IsOfComponents(notification) && KIVSpecCopies::LiesInItsReference(KIVISpecObject_var(this))) {
    return;
  }
  const bool isFirst = !notification && !m_isConnected;
  if (isFirst || KIVDownCast<KIVPrdTotalNotification>(notification)) {
    ConnectWhole(notification, redraw);
  } else if (notification) {
    FollowChange(notification, redraw);
  }

  if (redraw) {
    RedrawNodes(notification);
    const KIVIModelEvents_var events(this);
    if (isFirst) events->Dispatch(KIVPrdTotalNotification(this));
    if (notification && IsForTheViews(notification) && !IsOfHiddenRep(notification)) {
      events->Dispatch(*notification);
    }
  }

  // Disconnects removed components last: the views hear of the removal through the same connection.
  if (notification) DisconnectWhatWent(notification);
}

void KIVProductExt::RedrawNodes(KIVNotification* notification) {
  // A command can remove a component and bring it back. The trees then still have its old nodes.
  if (auto* const added = KIVDownCast<KIVPrdProductAddedNotification>(notification)) {
    if (const KIVIRedrawEvent_var node = added->GetCreatedObject()) node->Refresh();
  }
  KIVIRedrawEvent_var(this)->Redraw();
}

void KIVProductExt::FollowChange(KIVNotification* notification, unsigned char redraw) {
  if (auto* const added = KIVDownCast<KIVPrdProductAddedNotification>(notification)) {
    PassDown(added->GetCreatedObject(), nullptr);
  } else if (auto* const imported = KIVDownCast<KIVPrdMultiImportNotif>(notification)) {
    if (const auto* children = imported->GetNewChildren()) i_ConnectChildren(*children, nullptr);
  } else if (auto* const shown = KIVDownCast<KIVPrsVisuNotification>(notification)) {
    if (IsOfHiddenRep(notification)) return;
    i_ConnectRep(RepOf(shown), this, /*connect=*/1, /*activate=*/1, redraw);
  } else if (auto* const hidden = KIVDownCast<KIVPrsUnVisuNotification>(notification)) {
    i_ConnectRep(RepOf(hidden), this, /*connect=*/0, /*activate=*/1, 1);
  } else if (KIVDownCast<KIVPrdResetVisuNotification>(notification)) {
    ResetVisualization(notification, redraw);
  }
}

bool KIVProductExt::IsOfHiddenRep(KIVNotification* notification) {
  auto* const shown = KIVDownCast<KIVPrsVisuNotification>(notification);
  const bool mayBeHidden =
      KIVPrdReplayScope::IsOpen() || KIVDownCast<KIVPrdRepAddedNotification>(notification);
  return shown && mayBeHidden && !ActiveReps().Locate(RepOf(shown));
}

void KIVProductExt::ConnectWhole(KIVNotification* total, unsigned char redraw) {
  const KIVConnectAndVisualizeCounter nesting;
  m_isConnected = true;
  if (TransientModel()) m_mayHaveMissedShapes = true;  // only the scene may get shapes
  i_ConnectChildren(TakeList(GetChildren("KIVIProduct")), total);
  if (!total) {
    InitShapeActivation();
    for (const KIVIPrdRepresentation_var active : MainActiveReps()) {
      i_ConnectRep(active, this, /*connect=*/1, /*activate=*/HasShapes(active), 0);
    }
    PrdDrawAnewWhenBlank(this);
    return;
  }
  TurnFromPictureToPart();  // else both would be drawn
  ReinitShapeActivation();
  const KIVIRedrawEvent_var node(this);
  node->Refresh();
  node->RefreshState();
  // The redraw of the father also draws the shapes of its new components. When this product is
  // drawn already, an undo may have deleted the drawn object of a shape, and that is added here.
  const bool isDrawn = !!KIVI3DGeoVisu_var(this)->GiveRep();
  for (const KIVIPrdRepresentation_var active : MainActiveReps()) {
    const auto shape = KIVI3DGeoVisu_var::Existing(active);
    const bool isMissing = isDrawn && !(shape && shape->GiveRep());
    _AddVisuRep(active, redraw || isMissing);
  }
}

void KIVProductExt::DisconnectWhatWent(KIVNotification* notification) {
  const auto disconnect = [this](KIVBaseUnknown* object) {
    if (object) KIVIModelEvents_var(this)->DeconnectFrom(object);
  };
  if (auto* const several = KIVDownCast<KIVPrdMultiDeleteNotif>(notification)) {
    if (!several->GetOldChildren()) return;
    for (const KIVBaseUnknown_var& child : *several->GetOldChildren()) {
      if (const auto product = Of(child)) product->i_GlobalDisconnect(/*forgetActiveReps=*/false);
      disconnect(child);
    }
  } else if (auto* const removed = KIVDownCast<KIVPrdProductRemovedNotification>(notification)) {
    if (const auto product = Of(removed->GetDeletedObject())) {
      product->i_GlobalDisconnect(removed->IsReinitVisuNotif());
    }
    disconnect(removed->GetDeletedObject());
  } else if (auto* const deleted = KIVDownCast<KIVPrdDelete>(notification)) {
    disconnect(deleted->GetDeletedObject());
  }
}

void KIVProductExt::ForgetActiveReps() {
  // A product that shows shapes now shows them again after its document is reopened, even if the
  // user had hidden them earlier.
  if (!ActiveReps().IsEmpty()) RecordShapeStatus(PrdShapeUnset);
  if (const KIVIProductRep_var bag = PrdMainBagOf(this)) (void)bag->SetActiveRep("");
}

void KIVProductExt::i_GlobalDisconnect(bool forgetActiveReps) {
  const KIVIModelEvents_var events(this);
  // Disconnects the inactive components too: a product that was just deactivated has no active ones
  // any more.
  const auto children = PrdAllComponentsOf(this, "KIVIProduct");
  for (int i = children.Size(); i >= 1; --i) {
    Of(children[i])->i_GlobalDisconnect(forgetActiveReps);
    events->DeconnectFrom(children[i]);
  }
  for (const KIVIPrdRepresentation_var active : MainActiveReps()) {
    i_ConnectRep(active, events, /*connect=*/0, /*activate=*/1, 1);
  }
  (void)ForgetVirtualRep();
  if (forgetActiveReps) {
    if (HasChoiceOfScene()) ForgetActiveReps();
    // The shapes are gone for the product itself too, which is shown again after the scene.
    const KIVScopedValue<bool> itself(m_isBehindScene, true);
    ForgetActiveReps();
  }
  m_isConnected = false;
}

void KIVProductExt::ResetVisualization(KIVNotification* reset, unsigned char redraw) {
  const KIVIModelEvents_var events(this);
  const auto children = TakeList(GetChildren("KIVIProduct"));
  for (int i = children.Size(); i >= 1; --i) {
    PassDown(children[i], reset);
    events->DeconnectFrom(children[i]);
  }
  for (const KIVIPrdRepresentation_var active : MainActiveReps()) {
    i_ConnectRep(active, events, /*connect=*/0, /*activate=*/0, redraw);
    events->Dispatch(KIVPrsUnVisuNotification(this, active));
  }
  m_isConnected = m_hasHiddenLinks = m_hasHiddenLinksInScene = false;
  m_shapeStatus = PrdShapeUnset;
  if (const KIVITransientModel_var scene = TransientModel()) {
    (void)scene->ForgetActiveReps(GetImpl());  // an empty list would be its choice to show nothing
  } else {
    (void)RemoveAllActiveReps();
  }
  (void)ForgetVirtualRep();
}

KIVListValKIVBaseUnknown_var KIVProductExt::MainActiveReps() {
  KIVListValKIVBaseUnknown_var active = ActiveReps();
  if (!active.IsEmpty()) return active;
  if (KIVBaseUnknown_var older = PrdActiveRepOf(this)) active.Append(std::move(older));
  return active;
}

void KIVProductExt::_AddVisuRep(const KIVIPrdRepresentation_var& representation,
                                unsigned char redraw) {
  if (!representation || !__InteractiveMode) return;
  if (KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(this, representation)) {
    (void)RemoveAllActiveReps();
    return;
  }
  ConnectAndVisualize(KIVNew<KIVPrsVisuNotification>(this, representation), redraw, 0);
  RestartConnectorWatches();
}

void KIVProductExt::_RemoveVisuRep(const KIVIPrdRepresentation_var& representation,
                                   unsigned char redraw) {
  if (!representation || !__InteractiveMode) return;
  ConnectAndVisualize(KIVNew<KIVPrsUnVisuNotification>(this, representation), redraw, 0);
  StopConnectorWatches();
}

void KIVProductExt::RestartConnectorWatches() {
  KIVUnicodeString lowest;
  (void)KIVPrdWorkModeServices::MinimalWorkMode(lowest, this);
  if (lowest != "EditMode") return;  // the geometry is not loaded
  for (const KIVIConnector_var connector : TakeList(GetConnectorsFromProduct(this))) {
    (void)_RemoveCBModifGeoOncst(connector, 0, nullptr);
    (void)_AddCBModifGeoOncst(connector, 0, nullptr);
  }
  (void)KIVPrdVCtorsServices::ManageVCtorsCBModifGeo(this, 2);
}

void KIVProductExt::StopConnectorWatches() {
  for (const KIVIConnector_var connector : TakeList(GetConnectorsFromProduct(this))) {
    (void)_RemoveCBModifGeoOncst(connector, 0, nullptr);
  }
}
