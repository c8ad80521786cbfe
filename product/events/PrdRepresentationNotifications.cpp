// The notifications which tell that a representation is shown or hidden, or has become the active
// one or stopped being it.

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRetargeting.h"
#include "product/events/PrdVirtualReps.h"
#include "product/model/PrdBags.h"

namespace {

// An empty handle gives an empty name, so a notification can be made without a representation.
KIVUnicodeString NameOf(const KIVIPrdRepresentation_var& representation) {
  return representation ? representation->GetName() : "";
}

/// Makes the notification with which `target` shows a change that `source` tells of another
/// instance. `name` is the name of the representation that has changed.
template <class Notification>
KIVNotification* Retarget(Notification& source, const KIVUnicodeString& name,
                          const KIVIProduct_var& target) {
  // A null result means that `target` has nothing to show. `Notification` is deduced from the
  // static type of `source`, so each class has to call this from its own override to get its own
  // kind back.
  const KIVIProduct_var product = PrdProductOf(source);
  // GetRep hands over a reference that the caller must release; Adopt takes it without adding
  // another.
  const auto representation =
      PrdPresentRepOf(product, KIVIPrdRepresentation_var::Adopt(source.GetRep()), name);
  if (!representation || !PrdShareReference(product, target)) return nullptr;
  // The changed product itself needs no lookup and keeps the representation that was found.
  if (target == product) return new Notification(target, representation);

  KIVIPrdRepresentation_var counterpart;
  // Another instance has its own representations, so the one of the same name is looked up in its
  // main bag. If the change tells of "R1" and the target's bag has no "R1", the result is null.
  if (const KIVIProductRep_var bag = PrdMainBagOf(target)) {
    bag->GetRep(representation->GetName(), counterpart, 0);
  }
  return counterpart ? new Notification(target, counterpart) : nullptr;
}

}  // namespace

// The constructor reads the name from the representation when none is given. Clones and undo
// notifications receive the stored name, so Retarget can still pass it on if the representation
// can no longer tell it.
KIV_DEFINE_CLASS(KIVPrsVisuNotification, KIVPrdCreate, KIVImplementation)

KIVPrsVisuNotification::KIVPrsVisuNotification(KIVIProduct* product, KIVBaseUnknown* representation,
                                               const KIVUnicodeString& name)
    : KIVPrdCreate(product, representation),
      m_name(name.IsEmpty() ? NameOf(representation) : name) {}

// The representation is the created object of the base class, and the product is its father.
// Detach gives the caller a reference to release.
KIVIPrdRepresentation* KIVPrsVisuNotification::GetRep() {
  return KIVIPrdRepresentation_var(GetObject()).Detach();
}

KIVModelNotification* KIVPrsVisuNotification::Clone() const {
  return new KIVPrsVisuNotification(PrdProductOf(*this), GetObject(), m_name);
}

// Showing is undone by hiding, and the other class answers with this one. The undo of an undo is
// thus the first kind again, with the same product, representation and name.
KIVNotification* KIVPrsVisuNotification::GetUndoNotification() {
  return new KIVPrsUnVisuNotification(PrdProductOf(*this), GetObject(), m_name);
}

KIVNotification* KIVPrsVisuNotification::UpdateNotification(const KIVIProduct_var& target) {
  return Retarget(*this, m_name, target);
}

KIV_DEFINE_CLASS(KIVPrsUnVisuNotification, KIVPrdModify, KIVImplementation)

KIVPrsUnVisuNotification::KIVPrsUnVisuNotification(KIVIProduct* product,
                                                   KIVBaseUnknown* representation,
                                                   const KIVUnicodeString& name)
    : KIVPrdModify(product),
      m_representation(representation),
      m_name(name.IsEmpty() ? NameOf(representation) : name) {}

// The base class holds the product as its object here, so the representation needs a field of its
// own.
KIVIPrdRepresentation* KIVPrsUnVisuNotification::GetRep() {
  return KIVIPrdRepresentation_var(m_representation).Detach();
}

KIVModelNotification* KIVPrsUnVisuNotification::Clone() const {
  return new KIVPrsUnVisuNotification(PrdProductOf(*this), m_representation, m_name);
}

KIVNotification* KIVPrsUnVisuNotification::GetUndoNotification() {
  return new KIVPrsVisuNotification(PrdProductOf(*this), m_representation, m_name);
}

KIVNotification* KIVPrsUnVisuNotification::UpdateNotification(const KIVIProduct_var& target) {
  return Retarget(*this, m_name, target);
}

// The undo of a hiding is dispatched later than the hiding itself: PrdUndo gives PrdDeferred, and
// any other edition type gives PrdAtOnce.
PrdDispatchMode KIVPrsUnVisuNotification::GetMode(PrdEditionType type) {
  return type == PrdUndo ? PrdDeferred : PrdAtOnce;
}

KIV_DEFINE_CLASS(KIVPrdRepAddedNotification, KIVPrsVisuNotification, KIVImplementation)

KIVModelNotification* KIVPrdRepAddedNotification::Clone() const {
  // Without this override a clone would be a plain KIVPrsVisuNotification and lose the fact that
  // the representation was added.
  return new KIVPrdRepAddedNotification(PrdProductOf(*this), GetObject(), m_name);
}

KIVNotification* KIVPrdRepAddedNotification::GetUndoNotification() {
  return new KIVPrdRepRemovedNotification(PrdProductOf(*this), GetObject(), m_name);
}

// Looks the same as the inherited body, but `*this` has another type here, so Retarget makes a
// KIVPrdRepAddedNotification.
KIVNotification* KIVPrdRepAddedNotification::UpdateNotification(const KIVIProduct_var& target) {
  return Retarget(*this, m_name, target);
}

KIV_DEFINE_CLASS(KIVPrdRepRemovedNotification, KIVPrsUnVisuNotification, KIVImplementation)

KIVModelNotification* KIVPrdRepRemovedNotification::Clone() const {
  return new KIVPrdRepRemovedNotification(PrdProductOf(*this), m_representation, m_name);
}

// Pairs with the added notification, so that an undo reports an addition and not merely a showing.
KIVNotification* KIVPrdRepRemovedNotification::GetUndoNotification() {
  return new KIVPrdRepAddedNotification(PrdProductOf(*this), m_representation, m_name);
}

// Repeated for its type, so that the other instances are also told of a removal.
KIVNotification* KIVPrdRepRemovedNotification::UpdateNotification(const KIVIProduct_var& target) {
  return Retarget(*this, m_name, target);
}
