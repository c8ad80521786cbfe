// The notifications which tell that components were added, removed or put in another order.

#include "platform/feature/KIVSpecCopies.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRetargeting.h"

namespace {

using OptionalList = std::optional<KIVListValKIVBaseUnknown_var>;

// Keeps "no list" apart from "empty list": null gives an empty optional, while a list of size 0
// gives an optional that holds a list. The notification owns its copy, so the caller may change or
// drop the original.
OptionalList CopyOf(const KIVListValKIVBaseUnknown_var* list) {
  return list ? OptionalList(*list) : std::nullopt;
}

// The reverse of CopyOf. The pointer leads into the optional itself, so it is valid only as long
// as the notification that owns the list. A const notification yields a pointer to a const list.
template <class Optional>
auto* PointerTo(Optional& list) {
  return list ? &*list : nullptr;
}

/// `component` lies below another product with the same reference as `target`. Finds the same
/// component below `target`. Searches from the stored component, since in a ring of documents
/// another component of the same reference can lie deeper.
KIVIProduct_var ComponentOf(const KIVIProduct_var& target, KIVISpecObject_var component) {
  while (KIVSpecCopies::IsCopy(component)) component = component->GetReference();
  // The loop has gone from copy to reference until it met a feature that is no copy; the
  // counterpart is looked up from that one.
  return KIVSpecCopies::GetCounterpart(KIVISpecObject_var(target), component);
}

/// Makes the notification with which `target` shows an addition or removal that `source` tells of
/// another instance.
template <class Notification>
KIVNotification* RetargetOne(const Notification& source, const KIVIProduct_var& target) {
  const KIVIProduct_var father = PrdProductOf(source);
  // Only a product with the same reference as the father has the same components, so any other
  // target gets no notification.
  if (!PrdShareReference(father, target)) return nullptr;

  KIVIProduct_var component(source.GetObject());
  // For the father itself the component is already the right one. For another instance it must be
  // translated, and when no counterpart is found there is nothing to show.
  if (target != father) {
    component = ComponentOf(target, component);
    if (!component) return nullptr;
  }
  auto* const copy = new Notification(target, component);
  // The constructor takes only the product and the component. Assigning through the base class
  // copies just the marks and leaves the new target and component as they are.
  static_cast<KIVPrdComponentMarks&>(*copy) = source;
  return copy;
}

/// Makes the notification with which `target` shows that several components were added or removed.
/// Components that `target` does not show are left out.
template <class Notification>
KIVNotification* RetargetMany(const OptionalList& components, const KIVIProduct_var& target) {
  // The size does more than prepare the list: a KIVPrdMultiDeleteNotif made with 0 has no list at
  // all, and its AddNewChild would then ignore what it is given.
  auto copy = KIVNew<Notification>(target, components ? components->Size() : 0);
  if (!components) return copy.Detach();
  for (const KIVBaseUnknown_var& component : *components) {
    // AddNewChild drops a null, so a component without counterpart disappears here. Of 4
    // components with one not found, 3 remain. Even when none is found, the target still gets a
    // notification, unlike in RetargetOne.
    if (component) copy->AddNewChild(ComponentOf(target, component));
  }
  return copy.Detach();
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdProductAddedNotification, KIVPrdCreate, KIVImplementation)

KIVPrdProductAddedNotification::KIVPrdProductAddedNotification(KIVIProduct* father,
                                                               KIVIProduct* added)
    : KIVPrdCreate(father, added) {}

KIVModelNotification* KIVPrdProductAddedNotification::Clone() const {
  return new KIVPrdProductAddedNotification(PrdProductOf(*this), KIVIProduct_var(GetObject()));
}

// Adding and removing are each other's undo: the same father and component go into the opposite
// class, so undoing twice leads back to this class.
KIVNotification* KIVPrdProductAddedNotification::GetUndoNotification() {
  return new KIVPrdProductRemovedNotification(PrdProductOf(*this), KIVIProduct_var(GetObject()));
}

KIVNotification* KIVPrdProductAddedNotification::UpdateNotification(const KIVIProduct_var& target) {
  return RetargetOne(*this, target);
}

KIV_DEFINE_CLASS(KIVPrdProductRemovedNotification, KIVPrdDelete, KIVImplementation)

KIVPrdProductRemovedNotification::KIVPrdProductRemovedNotification(KIVIProduct* father,
                                                                   KIVIProduct* removed)
    : KIVPrdDelete(father, removed) {}

KIVModelNotification* KIVPrdProductRemovedNotification::Clone() const {
  return new KIVPrdProductRemovedNotification(PrdProductOf(*this), KIVIProduct_var(GetObject()));
}

KIVNotification* KIVPrdProductRemovedNotification::GetUndoNotification() {
  return new KIVPrdProductAddedNotification(PrdProductOf(*this), KIVIProduct_var(GetObject()));
}

KIVNotification* KIVPrdProductRemovedNotification::UpdateNotification(
    const KIVIProduct_var& target) {
  return RetargetOne(*this, target);
}

// Tells that several components were added at once. The constructor with a count creates the list
// even for 0, so that AddNewChild can fill it. The constructor with a list creates one only when
// the pointer is not null.
KIV_DEFINE_CLASS(KIVPrdMultiImportNotif, KIVPrdModify, KIVImplementation)

KIVPrdMultiImportNotif::KIVPrdMultiImportNotif(KIVIProduct* father, int count)
    : KIVPrdModify(father), m_children(std::in_place, count) {}

KIVPrdMultiImportNotif::KIVPrdMultiImportNotif(KIVIProduct* father,
                                               const KIVListValKIVBaseUnknown_var* children)
    : KIVPrdModify(father), m_children(CopyOf(children)) {}

// Null when there is no list. Otherwise the caller gets the notification's own list, not a copy,
// and whatever it changes there changes the notification.
KIVListValKIVBaseUnknown_var* KIVPrdMultiImportNotif::GetNewChildren() {
  return PointerTo(m_children);
}

// Does not create a missing list: without one, the child is dropped silently.
void KIVPrdMultiImportNotif::AddNewChild(KIVIProduct* child) {
  if (m_children && child) m_children->Append(child);
}

// PointerTo and the copying constructor preserve the state of the list: a missing one stays
// missing and an empty one stays empty. The clone has a list of its own.
KIVModelNotification* KIVPrdMultiImportNotif::Clone() const {
  return new KIVPrdMultiImportNotif(PrdProductOf(*this), PointerTo(m_children));
}

// Without a list nobody could tell what to remove, so there is no undo notification. A list that
// is present but empty still gives one.
KIVNotification* KIVPrdMultiImportNotif::GetUndoNotification() {
  return m_children ? new KIVPrdMultiDeleteNotif(PrdProductOf(*this), &*m_children) : nullptr;
}

KIVNotification* KIVPrdMultiImportNotif::UpdateNotification(const KIVIProduct_var& target) {
  return RetargetMany<KIVPrdMultiImportNotif>(m_children, target);
}

// The edition type plays no part here, whereas KIVPrdMultiDeleteNotif treats an undo differently.
PrdDispatchMode KIVPrdMultiImportNotif::GetMode(PrdEditionType) { return PrdAtOnce; }

KIV_DEFINE_CLASS(KIVPrdMultiDeleteNotif, KIVPrdModify, KIVImplementation)

KIVPrdMultiDeleteNotif::KIVPrdMultiDeleteNotif(KIVIProduct* father, int count)
    : KIVPrdModify(father) {
  // Unlike the import, a count of 0 leaves the list missing. GetOldChildren then returns null,
  // AddNewChild does nothing and there is no undo notification.
  if (count != 0) m_children.emplace(count);
}

KIVPrdMultiDeleteNotif::KIVPrdMultiDeleteNotif(KIVIProduct* father,
                                               const KIVListValKIVBaseUnknown_var* children)
    : KIVPrdModify(father), m_children(CopyOf(children)) {}

KIVListValKIVBaseUnknown_var* KIVPrdMultiDeleteNotif::GetOldChildren() {
  return PointerTo(m_children);
}

void KIVPrdMultiDeleteNotif::AddNewChild(KIVIProduct* child) {
  if (m_children && child) m_children->Append(child);
}

KIVModelNotification* KIVPrdMultiDeleteNotif::Clone() const {
  return new KIVPrdMultiDeleteNotif(PrdProductOf(*this), PointerTo(m_children));
}

KIVNotification* KIVPrdMultiDeleteNotif::GetUndoNotification() {
  return m_children ? new KIVPrdMultiImportNotif(PrdProductOf(*this), &*m_children) : nullptr;
}

KIVNotification* KIVPrdMultiDeleteNotif::UpdateNotification(const KIVIProduct_var& target) {
  return RetargetMany<KIVPrdMultiDeleteNotif>(m_children, target);
}

// Only PrdUndo is deferred; for every other edition type the removal goes out at once.
PrdDispatchMode KIVPrdMultiDeleteNotif::GetMode(PrdEditionType type) {
  return type == PrdUndo ? PrdDeferredOnce : PrdAtOnce;
}

// Carries the order of the components after and before the change. Both lists are copied, and
// either can be missing.
KIV_DEFINE_CLASS(KIVPrdReorderNotification, KIVPrdModify, KIVImplementation)

KIVPrdReorderNotification::KIVPrdReorderNotification(KIVIProduct* father,
                                                     const KIVListValKIVBaseUnknown_var* newList,
                                                     const KIVListValKIVBaseUnknown_var* oldList)
    : KIVPrdModify(father), m_newList(CopyOf(newList)), m_oldList(CopyOf(oldList)) {}

KIVListValKIVBaseUnknown_var* KIVPrdReorderNotification::GetNewList() {
  return PointerTo(m_newList);
}

KIVListValKIVBaseUnknown_var* KIVPrdReorderNotification::GetOldList() {
  return PointerTo(m_oldList);
}

KIVModelNotification* KIVPrdReorderNotification::Clone() const {
  return new KIVPrdReorderNotification(PrdProductOf(*this), PointerTo(m_newList),
                                       PointerTo(m_oldList));
}

// Swaps the two lists. A change from A, B, C to C, A, B is undone by a notification whose new list
// is A, B, C and whose old list is C, A, B.
KIVNotification* KIVPrdReorderNotification::GetUndoNotification() {
  return new KIVPrdReorderNotification(PrdProductOf(*this), GetOldList(), GetNewList());
}

KIVNotification* KIVPrdReorderNotification::UpdateNotification(const KIVIProduct_var& target) {
  // As in RetargetOne, only a product with the same reference is concerned. The lists are passed
  // on unchanged, however: they name the components of the original father, not their counterparts
  // below `target`.
  if (!PrdShareReference(PrdProductOf(*this), target)) return nullptr;
  return new KIVPrdReorderNotification(target, GetNewList(), GetOldList());
}
