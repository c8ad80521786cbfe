// The notifications which tell that connections or a connector were added or removed.

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRetargeting.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/model/KIVPrdModelAccess.h"

namespace {

// Counts at the moment of the call instead of keeping a number, so the answer follows later
// changes of the product. A missing product or a missing discipline counts as 0.
int CountConnections(const KIVIProduct_var& product) {
  if (!product) return 0;
  const KIVISpecAttrAccess_var geometry = product->GetDiscipline("ASMGEOMETRY", 0);
  return geometry ? geometry->GetListSize(kPrdKeys.ASMDISCIPLINE_hasConnections) : 0;
}

/// The feature from which `feature` was made, through any number of instances, and which was itself
/// made from the start-up.
KIVISpecObject_var OriginalOf(KIVISpecObject_var feature) {
  const KIVISpecObject_var startUp = feature->GetStartUp();
  // Stops one step before the start-up, or where there is no further reference. If C was made from
  // B, B from A and A from the start-up, then C leads to A. A feature made directly from the
  // start-up is returned itself.
  for (KIVISpecObject_var next; (next = feature->GetReference()) && next != startUp;)
    feature = next;
  return feature;
}

// Climbs from father to father. A feature counts as lying below itself, and a null feature lies
// below nothing.
bool LiesBelow(KIVISpecObject_var feature, const KIVISpecObject_var& ancestor) {
  while (feature && feature != ancestor) feature = feature->GetFather();
  return feature != nullptr;
}

KIVIPrdConnection_var FindConnection(const KIVISpecObject_var& connection,
                                     const KIVISpecObject_var& target) {
  if (!connection || !target) return nullptr;
  const KIVISpecObject_var original = OriginalOf(connection);
  // The original is common to all instances of a connection, so it can be looked up in a target
  // other than the one the connection came from. This direct way is tried first, since the search
  // below may go through every instance.
  if (const auto counterpart = KIVSpecCopies::GetCounterpart(target, original)) return counterpart;

  // `target` does not have the connection itself. But an instance of the product that has it may
  // lie somewhere below `target`.
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllInstances(original));
  // The first instance found below `target` wins, even if several lie there. The unique_ptr frees
  // the iterator on the early return as well.
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    if (LiesBelow(instance, target)) return instance;
  }
  return nullptr;
}

/// Whether it is certain that nobody shows the product's root.
bool IsOutOfSight(const KIVISpecObject_var& product) {
  const KIVIProduct_var root = product ? product->GetRootFather() : nullptr;
  // An unknown root gives false: in doubt, the product is taken to be visible.
  return root && !PrdIsRootOnView(root);
}

template <class Notification>
KIVNotification* Retarget(Notification& source, const KIVIProduct_var& target) {
  const KIVIPrdConnection_var connection = FindConnection(source.GetObject(), target);
  if (!connection) return nullptr;
  // Once set, the flag stays set. Otherwise it stays clear only when the root of the source's
  // product is known and not on view; if that root is shown or unknown, the new notification gets
  // the flag. The target's own root is not asked.
  const bool containerOnly = source.ContainerOnly() || !IsOutOfSight(PrdProductOf(source));
  // The 0 goes to a constructor parameter that is ignored, since GetConnectionsCount counts for
  // itself.
  return new Notification(target, connection, 0, containerOnly);
}

/// A new notification of the class `Notification`, about the product and the connection that
/// `source` names. Null when one of them is missing.
template <class Notification, class Source>
Notification* Restate(const Source& source, bool containerOnly) {
  const KIVIProduct_var product = PrdProductOf(source);
  const KIVIPrdConnection_var connection(source.GetObject());
  // Because of this test, Clone and GetUndoNotification can return null, and their callers must
  // expect it.
  return product && connection ? new Notification(product, connection, 0, containerOnly) : nullptr;
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdConnectionAddedNotification, KIVPrdCreate, KIVImplementation)

KIVPrdConnectionAddedNotification::KIVPrdConnectionAddedNotification(KIVIProduct* product,
                                                                     KIVIPrdConnection* connection,
                                                                     int,
                                                                     unsigned char containerOnly)
    : KIVPrdCreate(product, connection), m_containerOnly(containerOnly) {}

int KIVPrdConnectionAddedNotification::GetConnectionsCount() {
  return CountConnections(PrdProductOf(*this));
}

unsigned char KIVPrdConnectionAddedNotification::ContainerOnly() { return m_containerOnly; }

KIVModelNotification* KIVPrdConnectionAddedNotification::Clone() const {
  // The clone starts with the flag clear, whatever this notification has, while
  // GetUndoNotification hands the flag on.
  return Restate<KIVPrdConnectionAddedNotification>(*this, false);
}

// The undo is the opposite class with the same product, connection and flag. The removed
// notification does the same in the other direction.
KIVNotification* KIVPrdConnectionAddedNotification::GetUndoNotification() {
  return Restate<KIVPrdConnectionRemovedNotification>(*this, m_containerOnly);
}

KIVNotification* KIVPrdConnectionAddedNotification::UpdateNotification(
    const KIVIProduct_var& target) {
  return Retarget(*this, target);
}

KIV_DEFINE_CLASS(KIVPrdConnectionRemovedNotification, KIVPrdDelete, KIVImplementation)

KIVPrdConnectionRemovedNotification::KIVPrdConnectionRemovedNotification(
    KIVIProduct* product, KIVIPrdConnection* connection, int, unsigned char containerOnly)
    : KIVPrdDelete(product, connection), m_containerOnly(containerOnly) {}

int KIVPrdConnectionRemovedNotification::GetConnectionsCount() {
  return CountConnections(PrdProductOf(*this));
}

unsigned char KIVPrdConnectionRemovedNotification::ContainerOnly() { return m_containerOnly; }

KIVModelNotification* KIVPrdConnectionRemovedNotification::Clone() const {
  return Restate<KIVPrdConnectionRemovedNotification>(*this, false);
}

KIVNotification* KIVPrdConnectionRemovedNotification::GetUndoNotification() {
  return Restate<KIVPrdConnectionAddedNotification>(*this, m_containerOnly);
}

KIVNotification* KIVPrdConnectionRemovedNotification::UpdateNotification(
    const KIVIProduct_var& target) {
  // The search starts from the original of the connection, and when nothing is found for `target`
  // the result is null.
  return Retarget(*this, target);
}

KIV_DEFINE_CLASS(KIVPrdConnectorRemovedNotification, KIVPrdDelete, KIVImplementation)
