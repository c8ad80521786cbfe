// The three kinds of product notification (creation, modification and deletion), and the
// notifications that need no more than a product or none at all. The others are in
// PrdComponentNotifications.cpp, PrdConnectionNotifications.cpp and
// PrdRepresentationNotifications.cpp.

#include "product/events/PrdNotifications.h"

#include "platform/document/KIVDocument.h"
#include "platform/system/KIVDownCast.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRetargeting.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"

// Creation

KIV_DEFINE_CLASS(KIVPrdCreate, KIVCreate, KIVImplementation)

KIVPrdCreate::KIVPrdCreate(KIVIProduct* father, KIVBaseUnknown* created)
    : KIVCreate(created, father) {}

// Answers a plain KIVPrdCreate. Subscribers choose by the exact class, so a derived notification
// needs its own Clone to keep its class and its extra data in the copy.
KIVModelNotification* KIVPrdCreate::Clone() const {
  return new KIVPrdCreate(PrdProductOf(*this), GetObject());
}

KIVNotification* KIVPrdCreate::GetUndoNotification() { return nullptr; }

KIVNotification* KIVPrdCreate::UpdateNotification(const KIVIProduct_var&) { return nullptr; }

// An undo of a creation is shown at once, while the object still answers. A redo is shown last,
// when the object is complete again.
PrdDispatchMode KIVPrdCreate::GetMode(PrdEditionType type) {
  return type == PrdUndo ? PrdAtOnce : PrdDeferredOnce;
}

KIVIProduct* KIVPrdCreate::GetModifiedProduct() const { return PrdProductOf(*this).Detach(); }

KIVBaseUnknown* KIVPrdCreate::GetCreatedObject() const { return GetObject(); }

// Modification

KIV_DEFINE_CLASS(KIVPrdModify, KIVModify, KIVImplementation)

KIVPrdModify::KIVPrdModify(KIVIProduct* product) : KIVModify(product, IID_KIVIProduct) {}

KIVModelNotification* KIVPrdModify::Clone() const { return new KIVPrdModify(PrdProductOf(*this)); }

KIVNotification* KIVPrdModify::GetUndoNotification() { return nullptr; }

// Accepts any product but null, without asking whether it is related to the one that changed. The
// answer is a plain KIVPrdModify; a derived class has to override this to keep its own class, as
// KIVPrdRevisualizeNotification does.
KIVNotification* KIVPrdModify::UpdateNotification(const KIVIProduct_var& target) {
  return target ? new KIVPrdModify(target) : nullptr;
}

PrdDispatchMode KIVPrdModify::GetMode(PrdEditionType) { return PrdDeferred; }

KIVIProduct* KIVPrdModify::GetModifiedProduct() const { return PrdProductOf(*this).Detach(); }

// Deletion

KIV_DEFINE_CLASS(KIVPrdDelete, KIVDelete, KIVImplementation)

KIVPrdDelete::KIVPrdDelete(KIVIProduct* father, KIVBaseUnknown* deleted)
    : KIVDelete(deleted), m_father(father) {}

KIVModelNotification* KIVPrdDelete::Clone() const {
  return new KIVPrdDelete(m_father, GetObject());
}

KIVNotification* KIVPrdDelete::GetUndoNotification() { return nullptr; }

KIVNotification* KIVPrdDelete::UpdateNotification(const KIVIProduct_var&) { return nullptr; }

// The reverse of KIVPrdCreate::GetMode. The undo of a deletion brings the object back, so it is
// shown last, when the object is complete. A redo removes it again and is shown at once.
PrdDispatchMode KIVPrdDelete::GetMode(PrdEditionType type) {
  return type == PrdUndo ? PrdDeferredOnce : PrdAtOnce;
}

// Detaches a copy of m_father. The copy's reference goes to the caller, and the notification keeps
// its own for later calls and for Clone.
KIVIProduct* KIVPrdDelete::GetModifiedProduct() const { return KIVIProduct_var(m_father).Detach(); }

KIVBaseUnknown* KIVPrdDelete::GetDeletedObject() const { return GetObject(); }

// Any kind

namespace {

/// Calls `ask` with the notification as a KIVPrdCreate, KIVPrdModify or KIVPrdDelete. Answers
/// `otherwise` when it is none of these.
template <class Result, class Ask>
Result AskKind(KIVNotification* notification, Result otherwise, Ask ask) {
  // Each of the three kinds declares these operations itself, so the notification is cast to one
  // after the other. The virtual calls in the generic lambda still reach the overrides of derived
  // notifications.
  if (auto* const creation = KIVDownCast<KIVPrdCreate>(notification)) return ask(*creation);
  if (auto* const change = KIVDownCast<KIVPrdModify>(notification)) return ask(*change);
  if (auto* const deletion = KIVDownCast<KIVPrdDelete>(notification)) return ask(*deletion);
  return otherwise;
}

}  // namespace

KIVIProduct* GetModifiedProduct(KIVNotification* notification) {
  return AskKind<KIVIProduct*>(notification, nullptr,
                               [](auto& kind) { return kind.GetModifiedProduct(); });
}

PrdDispatchMode PrdGetMode(KIVNotification* notification, PrdEditionType type) {
  // A notification of none of the three kinds gets PrdDeferred, the mode that KIVPrdModify answers
  // by default.
  return AskKind(notification, PrdDeferred, [&](auto& kind) { return kind.GetMode(type); });
}

KIVNotification* PrdGetUndoNotification(KIVNotification* notification) {
  return AskKind<KIVNotification*>(notification, nullptr,
                                   [](auto& kind) { return kind.GetUndoNotification(); });
}

KIVNotification* PrdUpdateNotification(const KIVIProduct_var& target,
                                       KIVNotification* notification) {
  // Refuses a null target for all kinds, so an override that is called from here may rely on
  // having a target.
  if (!target) return nullptr;
  return AskKind<KIVNotification*>(notification, nullptr,
                                   [&](auto& kind) { return kind.UpdateNotification(target); });
}

void PrdGetObjectsToRedraw(KIVNotification* notification, KIVListValKIVBaseUnknown_var*& products) {
  const auto product = KIVIProduct_var::Adopt(GetModifiedProduct(notification));
  if (!product) return;
  // Starts from the reference, so that all its places are found: if a view can show three
  // instances, three products are appended. PrdListAt is reached only for a found instance, so a
  // null list stays null without one.
  for (const auto& instance : PrdListVisualizableInstances(product->GetReferenceProduct())) {
    PrdListAt(products).Append(instance);
  }
}

KIVPrdVisualizableInstanceIterator::KIVPrdVisualizableInstanceIterator(KIVSpecIterator* inner)
    : m_inner(inner) {}

HRESULT KIVPrdVisualizableInstanceIterator::Next(KIVBaseUnknown_var& object) {
  // Goes on until a candidate passes. If the inner iterator gives an unused object, then a feature
  // whose root is in no window, then one whose root is shown, a single call answers the third. A
  // null inner iterator acts as an empty one.
  while (m_inner && SUCCEEDED(m_inner->Next(object))) {
    if (!PrdIsInUse(object)) continue;
    const KIVISpecObject_var feature(object);
    const KIVIProduct_var root = feature ? feature->GetRootFather() : nullptr;
    if (root && PrdIsRootOnView(root)) return S_OK;
  }
  // The object may still hold the last candidate that was refused; clearing it keeps the caller
  // from taking it for a result.
  object = nullptr;
  return E_FAIL;
}

// A product as a whole

KIV_DEFINE_CLASS(KIVPrdMovedNotification, KIVPrdModify, KIVImplementation)

KIVPrdMovedNotification::KIVPrdMovedNotification(KIVIProduct* product) : KIVPrdModify(product) {}

KIVPrdMovedNotification::KIVPrdMovedNotification(KIVIProduct* product,
                                                 const KIVMathTransformation& position)
    : KIVPrdModify(product), m_position(position), m_isSet(true) {}

const KIVMathTransformation& KIVPrdMovedNotification::GetPosition() { return m_position; }

unsigned char KIVPrdMovedNotification::IsSet() { return m_isSet; }

KIVModelNotification* KIVPrdMovedNotification::Clone() const {
  return new KIVPrdMovedNotification(PrdProductOf(*this), m_position);
}

KIVNotification* KIVPrdMovedNotification::GetUndoNotification() {
  // The stored position is where the move led, which no longer holds after an undo.
  m_isSet = false;
  // The caller releases the answer as if it were new. Without this AddRef, that would take away a
  // reference that belongs to another holder.
  AddRef();
  return this;
}

KIV_DEFINE_CLASS(KIVPrdSetWorkModeNotification, KIVPrdModify, KIVImplementation)

KIVPrdSetWorkModeNotification::KIVPrdSetWorkModeNotification(KIVIProduct* product,
                                                             const KIVUnicodeString& oldMode,
                                                             const KIVUnicodeString& newMode)
    : KIVPrdPlainModify(product), m_oldMode(oldMode), m_newMode(newMode) {}

KIVUnicodeString KIVPrdSetWorkModeNotification::GetOldMode() { return m_oldMode; }

KIVUnicodeString KIVPrdSetWorkModeNotification::GetNewMode() { return m_newMode; }

// Clone comes from KIVPrdPlainModify and copies only the product. After a change from "VisuMode"
// to "EditMode", the undo notification names the product, but both its modes are empty.
KIVNotification* KIVPrdSetWorkModeNotification::GetUndoNotification() { return Clone(); }

KIVNotification* KIVPrdSetWorkModeNotification::UpdateNotification(const KIVIProduct_var& target) {
  // Stricter than KIVPrdModify, which accepts any product: a target that does not share the
  // changed product's reference gets no notification.
  if (!PrdShareReference(PrdProductOf(*this), target)) return nullptr;
  return new KIVPrdSetWorkModeNotification(target);
}

KIV_DEFINE_CLASS(KIVPrdTotalNotification, KIVPrdCreate, KIVImplementation)

KIVPrdTotalNotification::KIVPrdTotalNotification(KIVIProduct* product)
    : KIVPrdCreate(product, product) {}

KIVModelNotification* KIVPrdTotalNotification::Clone() const {
  return new KIVPrdTotalNotification(PrdProductOf(*this));
}

KIV_DEFINE_CLASS(KIVPrdUpdateNotification, KIVPrdModify, KIVImplementation)

KIV_DEFINE_CLASS(KIVPrdRevisualizeNotification, KIVPrdModify, KIVImplementation)

KIVNotification* KIVPrdRevisualizeNotification::UpdateNotification(const KIVIProduct_var& target) {
  if (!PrdShareReference(PrdProductOf(*this), target)) return nullptr;
  return new KIVPrdRevisualizeNotification(target);
}

KIV_DEFINE_CLASS(KIVPrdBeginDragNotification, KIVPrdModify, KIVImplementation)

KIVNotification* KIVPrdBeginDragNotification::GetUndoNotification() {
  // The notification holds nothing but the product, so the same object can announce the undo. The
  // caller releases the reference added here.
  AddRef();
  return this;
}

// The end of a drag, unlike its begin, has no undo notification: it inherits the null of
// KIVPrdModify.
KIV_DEFINE_CLASS(KIVPrdEndDragNotification, KIVPrdModify, KIVImplementation)

KIV_DEFINE_CLASS(KIVAsmShapeRepUpdatedNotification, KIVPrdModify, KIVImplementation)

KIVAsmShapeRepUpdatedNotification::KIVAsmShapeRepUpdatedNotification(
    KIVIProduct* product, const KIVISpecObject_var& shapeRep)
    : KIVPrdModify(product), m_shapeRep(shapeRep) {}

KIVISpecObject_var KIVAsmShapeRepUpdatedNotification::GetShapeRepUpdated() { return m_shapeRep; }

// No product in particular

KIV_DEFINE_CLASS(KIVPrdEndDispatchNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdResetVisuNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdBeginOpenYUFNotification, KIVNotification, KIVImplementation)

KIV_DEFINE_CLASS(KIVPrdGlobalNotification, KIVNotification, KIVImplementation)

KIVPrdGlobalNotification::KIVPrdGlobalNotification(const KIVListPtrKIVNotification* notifications) {
  // Null and an empty list stay distinct: after null, GetListOfNotification answers null, while an
  // empty list gives a list with no entries.
  if (!notifications) return;
  m_notifications.emplace();
  for (KIVNotification* notification : *notifications) m_notifications->Append(notification);
}

// The pointer leads into this object, so it is valid only as long as the notification lives.
KIVListPtrKIVNotification* KIVPrdGlobalNotification::GetListOfNotification() {
  return m_notifications ? &m_notifications->Items() : nullptr;
}

KIV_DEFINE_CLASS(KIVPrsStructureUnderConstruction, KIVNotification, KIVImplementation)

KIVPrsStructureUnderConstruction::KIVPrsStructureUnderConstruction(unsigned char on, void*)
    : m_isOn(on) {}

KIV_DEFINE_CLASS(KIVPrdEndOpenYUFNotification, KIVNotification, KIVImplementation)

KIVPrdEndOpenYUFNotification::KIVPrdEndOpenYUFNotification(KIVDocument* document)
    : m_document(document) {}

KIVDocument* KIVPrdEndOpenYUFNotification::GetOpenedDocument() { return m_document; }
