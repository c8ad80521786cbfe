#pragma once

// The changes of a product structure, as KIVPrdRootEventDispatcher announces them. A product
// notification is of one of three kinds: creation, modification or deletion. It holds a reference
// on each object that it names, any of which may be null. Subscribers choose by the exact class.

#include <memory>
#include <optional>

#include "platform/feature/KIVSpecIterator.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/events/KIVPrdNotificationList.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

/// An object appeared below a product.
class KIVPrdCreate : public KIVCreate {
  KIV_CLASS(KIVPrdCreate)

 public:
  KIVPrdCreate(KIVIProduct* father, KIVBaseUnknown* created);

  KIVModelNotification* Clone() const override;

  /// A new notification that announces the undo of this change; may be null.
  virtual KIVNotification* GetUndoNotification();

  /// A new notification about the same change, as `target` shows it. Null when it does not concern
  /// `target`.
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);

  /// Tells when an undo (PrdUndo) or redo (PrdRedo) of the change announces it: at once, or after
  /// the undo or redo has restored all data.
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// The father of the new object. The caller has to release it.
  KIVIProduct* GetModifiedProduct() const;

  /// The new object; borrowed.
  KIVBaseUnknown* GetCreatedObject() const;
};

/// A product changed. KIVPrdCreate explains GetUndoNotification, UpdateNotification and GetMode.
class KIVPrdModify : public KIVModify {
  KIV_CLASS(KIVPrdModify)

 public:
  explicit KIVPrdModify(KIVIProduct* product);
  KIVModelNotification* Clone() const override;
  virtual KIVNotification* GetUndoNotification();
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// The product that changed. The caller has to release it.
  KIVIProduct* GetModifiedProduct() const;
};

/// Base of the notifications that tell only which product changed.
template <class Notification>
class KIVPrdPlainModify : public KIVPrdModify {
 public:
  using KIVPrdModify::KIVPrdModify;
  KIVModelNotification* Clone() const override {
    return new Notification(KIVIProduct_var::Adopt(GetModifiedProduct()));
  }
};

/// An object below a product was removed. KIVPrdCreate explains GetUndoNotification,
/// UpdateNotification and GetMode.
class KIVPrdDelete : public KIVDelete {
  KIV_CLASS(KIVPrdDelete)

 public:
  KIVPrdDelete(KIVIProduct* father, KIVBaseUnknown* deleted);
  KIVModelNotification* Clone() const override;
  virtual KIVNotification* GetUndoNotification();
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// The father of the removed object. The caller has to release it.
  KIVIProduct* GetModifiedProduct() const;

  /// The removed object; borrowed.
  KIVBaseUnknown* GetDeletedObject() const;

 private:
  KIVIProduct_var m_father;
};

// Components

/// Two marks of a notification that a component was added or removed: IsItAReplaceNotif and
/// IsReinitVisuNotif. UpdateNotification copies them; Clone and GetUndoNotification do not.
class KIVPrdComponentMarks {
 public:
  /// The change is one half of a replace.
  unsigned char IsItAReplaceNotif() const { return m_isReplace; }
  void UseNotifForReplace() { m_isReplace = true; }

  /// The views choose the component's representation afresh.
  unsigned char IsReinitVisuNotif() const { return m_isReinitVisu; }
  void SetReinitVisuNotif() { m_isReinitVisu = true; }

 private:
  bool m_isReplace = false;
  bool m_isReinitVisu = false;
};

/// A component was added, or its part was loaded. A plant may have a million places of a part.
/// Those that look the same after a load or unload share one notification, which names the
/// component as its assembly stores it. So it is with KIVPrdProductRemovedNotification, too.
class KIVPrdProductAddedNotification : public KIVPrdCreate, public KIVPrdComponentMarks {
  KIV_CLASS(KIVPrdProductAddedNotification)

 public:
  KIVPrdProductAddedNotification(KIVIProduct* father, KIVIProduct* added);

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
};

class KIVPrdProductRemovedNotification : public KIVPrdDelete, public KIVPrdComponentMarks {
  KIV_CLASS(KIVPrdProductRemovedNotification)

 public:
  KIVPrdProductRemovedNotification(KIVIProduct* father, KIVIProduct* removed);

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
};

/// Several components were added at once.
class KIVPrdMultiImportNotif : public KIVPrdModify {
  KIV_CLASS(KIVPrdMultiImportNotif)

 public:
  /// Starts empty, with room for `count` components.
  KIVPrdMultiImportNotif(KIVIProduct* father, int count);

  /// Tells of the components in `children`, which it copies. With null it has no list, and no undo
  /// notification.
  KIVPrdMultiImportNotif(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* children);

  /// The components that were added: the notification's own list, or null.
  KIVListValKIVBaseUnknown_var* GetNewChildren();
  void AddNewChild(KIVIProduct* child);

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
  PrdDispatchMode GetMode(PrdEditionType type) override;

 private:
  std::optional<KIVListValKIVBaseUnknown_var> m_children;
};

/// Several components were removed at once.
class KIVPrdMultiDeleteNotif : public KIVPrdModify {
  KIV_CLASS(KIVPrdMultiDeleteNotif)

 public:
  /// Starts empty, with room for `count` components. With 0 it has no list, and AddNewChild does
  /// nothing.
  KIVPrdMultiDeleteNotif(KIVIProduct* father, int count);

  /// Tells of the components in `children`, which it copies. With null it has no list, and no undo
  /// notification.
  KIVPrdMultiDeleteNotif(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* children);

  /// The components that were removed: the notification's own list, or null.
  KIVListValKIVBaseUnknown_var* GetOldChildren();
  void AddNewChild(KIVIProduct* child);

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
  PrdDispatchMode GetMode(PrdEditionType type) override;

 private:
  std::optional<KIVListValKIVBaseUnknown_var> m_children;
};

/// A product got another position.
class KIVPrdMovedNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdMovedNotification)

 public:
  explicit KIVPrdMovedNotification(KIVIProduct* product);
  KIVPrdMovedNotification(KIVIProduct* product, const KIVMathTransformation& position);
  const KIVMathTransformation& GetPosition();

  /// Whether GetPosition tells where the product is now; otherwise ask the product.
  unsigned char IsSet();

  KIVModelNotification* Clone() const override;

  /// Answers this notification itself. From then on IsSet is false, and subscribers ask the product
  /// for its position.
  KIVNotification* GetUndoNotification() override;

 private:
  KIVMathTransformation m_position;
  bool m_isSet = false;
};

/// The components of a product changed their order.
class KIVPrdReorderNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdReorderNotification)

 public:
  KIVPrdReorderNotification(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* newList,
                            const KIVListValKIVBaseUnknown_var* oldList);

  /// The components in their new order, and in the old one. Both lists belong to the notification;
  /// each is null when the constructor got null for it.
  KIVListValKIVBaseUnknown_var* GetNewList();
  KIVListValKIVBaseUnknown_var* GetOldList();

  /// Replaces what GetNewList answers, when the transaction reorders the components once more.
  void SetNewList(KIVListValKIVBaseUnknown_var newList) { m_newList = std::move(newList); }

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;

 private:
  std::optional<KIVListValKIVBaseUnknown_var> m_newList;
  std::optional<KIVListValKIVBaseUnknown_var> m_oldList;
};

/// A product went from one work mode ("VisuMode" … "EditMode") to another. The notifications that
/// Clone, GetUndoNotification and UpdateNotification make have empty modes.
class KIVPrdSetWorkModeNotification : public KIVPrdPlainModify<KIVPrdSetWorkModeNotification> {
  KIV_CLASS(KIVPrdSetWorkModeNotification)

 public:
  using KIVPrdPlainModify::KIVPrdPlainModify;
  KIVPrdSetWorkModeNotification(KIVIProduct* product, const KIVUnicodeString& oldMode,
                                const KIVUnicodeString& newMode);
  KIVUnicodeString GetOldMode();
  KIVUnicodeString GetNewMode();

  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;

 private:
  KIVUnicodeString m_oldMode;
  KIVUnicodeString m_newMode;
};

// Connections and connectors

class KIVPrdConnectionAddedNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrdConnectionAddedNotification)

 public:
  /// `containerOnly` is what ContainerOnly answers. `count` has no effect.
  KIVPrdConnectionAddedNotification(KIVIProduct* product, KIVIPrdConnection* connection, int count,
                                    unsigned char containerOnly);

  /// How many connections the product has now.
  int GetConnectionsCount();

  /// Whether only the node that holds the connections needs to be drawn again.
  unsigned char ContainerOnly();

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;

 private:
  bool m_containerOnly;
};

/// A connection of a product was removed. KIVPrdConnectionAddedNotification explains the arguments,
/// GetConnectionsCount and ContainerOnly.
class KIVPrdConnectionRemovedNotification : public KIVPrdDelete {
  KIV_CLASS(KIVPrdConnectionRemovedNotification)

 public:
  KIVPrdConnectionRemovedNotification(KIVIProduct* product, KIVIPrdConnection* connection,
                                      int count, unsigned char containerOnly);
  int GetConnectionsCount();
  unsigned char ContainerOnly();

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;

 private:
  bool m_containerOnly;
};

class KIVPrdConnectorRemovedNotification : public KIVPrdDelete {
  KIV_CLASS(KIVPrdConnectorRemovedNotification)

 public:
  using KIVPrdDelete::KIVPrdDelete;
};

// Representations and views

/// A representation is shown.
class KIVPrsVisuNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrsVisuNotification)

 public:
  /// `name` identifies the representation when it was unloaded. Leave it empty for one that is
  /// loaded.
  KIVPrsVisuNotification(KIVIProduct* product, KIVBaseUnknown* representation,
                         const KIVUnicodeString& name = "");

  /// The representation. The caller has to release it.
  KIVIPrdRepresentation* GetRep();

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;

 protected:
  const KIVUnicodeString m_name;
};

/// A representation is no longer shown.
class KIVPrsUnVisuNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrsUnVisuNotification)

 public:
  KIVPrsUnVisuNotification(KIVIProduct* product, KIVBaseUnknown* representation,
                           const KIVUnicodeString& name = "");

  /// The representation. The caller has to release it.
  KIVIPrdRepresentation* GetRep();

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
  PrdDispatchMode GetMode(PrdEditionType type) override;

 protected:
  KIVBaseUnknown_var m_representation;
  const KIVUnicodeString m_name;
};

/// A representation became the active one.
class KIVPrdRepAddedNotification : public KIVPrsVisuNotification {
  KIV_CLASS(KIVPrdRepAddedNotification)

 public:
  using KIVPrsVisuNotification::KIVPrsVisuNotification;

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
};

/// A representation is the active one no longer.
class KIVPrdRepRemovedNotification : public KIVPrsUnVisuNotification {
  KIV_CLASS(KIVPrdRepRemovedNotification)

 public:
  using KIVPrsUnVisuNotification::KIVPrsUnVisuNotification;

  KIVModelNotification* Clone() const override;
  KIVNotification* GetUndoNotification() override;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
};

/// The product is to be connected to the views afresh, with everything below it.
class KIVPrdTotalNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrdTotalNotification)

 public:
  explicit KIVPrdTotalNotification(KIVIProduct* product);

  KIVModelNotification* Clone() const override;
};

/// Other objects than before may need an update, as after a component was switched on or off.
class KIVPrdUpdateNotification : public KIVPrdPlainModify<KIVPrdUpdateNotification> {
  KIV_CLASS(KIVPrdUpdateNotification)

 public:
  using KIVPrdPlainModify::KIVPrdPlainModify;
};

/// The product is to be drawn anew.
class KIVPrdRevisualizeNotification : public KIVPrdPlainModify<KIVPrdRevisualizeNotification> {
  KIV_CLASS(KIVPrdRevisualizeNotification)

 public:
  using KIVPrdPlainModify::KIVPrdPlainModify;
  KIVNotification* UpdateNotification(const KIVIProduct_var& target) override;
};

/// The user starts to drag the product. Delivered at once, as is the end of the drag.
class KIVPrdBeginDragNotification : public KIVPrdPlainModify<KIVPrdBeginDragNotification> {
  KIV_CLASS(KIVPrdBeginDragNotification)

 public:
  using KIVPrdPlainModify::KIVPrdPlainModify;
  KIVNotification* GetUndoNotification() override;
};

class KIVPrdEndDragNotification : public KIVPrdPlainModify<KIVPrdEndDragNotification> {
  KIV_CLASS(KIVPrdEndDragNotification)

 public:
  using KIVPrdPlainModify::KIVPrdPlainModify;
};

/// The update of a product has updated a shape. Delivered at once. GetModifiedProduct is null.
class KIVAsmShapeRepUpdatedNotification : public KIVPrdModify {
  KIV_CLASS(KIVAsmShapeRepUpdatedNotification)

 public:
  KIVAsmShapeRepUpdatedNotification(KIVIProduct* product, const KIVISpecObject_var& shapeRep);
  KIVISpecObject_var GetShapeRepUpdated();

 private:
  KIVISpecObject_var m_shapeRep;
};

// Notifications about no product in particular. They have no undo record.

/// Sent after the last notification of a transaction.
class KIVPrdEndDispatchNotification : public KIVNotification {
  KIV_CLASS(KIVPrdEndDispatchNotification)
};

/// All notifications of a transaction together; sent last.
class KIVPrdGlobalNotification : public KIVNotification {
  KIV_CLASS(KIVPrdGlobalNotification)

 public:
  explicit KIVPrdGlobalNotification(const KIVListPtrKIVNotification* notifications);

  /// The notifications of the transaction, in a list that belongs to this object. Null when the
  /// constructor got null.
  KIVListPtrKIVNotification* GetListOfNotification();

 private:
  std::optional<KIVPrdNotificationList> m_notifications;
};

/// The structure is inconsistent from now on, or is consistent again: see IsUnderConstruction.
class KIVPrsStructureUnderConstruction : public KIVNotification {
  KIV_CLASS(KIVPrsStructureUnderConstruction)

 public:
  /// `on` tells whether the structure is inconsistent from now on. `data` has no effect.
  KIVPrsStructureUnderConstruction(unsigned char on, void* data);
  unsigned char IsUnderConstruction() const { return m_isOn; }

 private:
  bool m_isOn;
};

/// Tells the product to disconnect from the views, with everything below it.
class KIVPrdResetVisuNotification : public KIVNotification {
  KIV_CLASS(KIVPrdResetVisuNotification)
};

/// The data-management system begins to open a structure.
class KIVPrdBeginOpenYUFNotification : public KIVNotification {
  KIV_CLASS(KIVPrdBeginOpenYUFNotification)
};

/// The data-management system has opened the structure.
class KIVPrdEndOpenYUFNotification : public KIVNotification {
  KIV_CLASS(KIVPrdEndOpenYUFNotification)

 public:
  explicit KIVPrdEndOpenYUFNotification(KIVDocument* document);
  KIVDocument* GetOpenedDocument();

 private:
  KIVDocument_var m_document;
};

// Each of these calls the operation of KIVPrdCreate, KIVPrdModify or KIVPrdDelete, whichever the
// notification is. They answer null for any other class. The caller has to release the products and
// notifications.

KIVIProduct* GetModifiedProduct(KIVNotification* notification);
PrdDispatchMode PrdGetMode(KIVNotification* notification, PrdEditionType type);
KIVNotification* PrdGetUndoNotification(KIVNotification* notification);
KIVNotification* PrdUpdateNotification(const KIVIProduct_var& target,
                                       KIVNotification* notification);

/// Appends the products whose tree nodes show the change: all instances of the modified product's
/// reference that a view can show. If `products` is null, a list is made for the first of them.
void PrdGetObjectsToRedraw(KIVNotification* notification, KIVListValKIVBaseUnknown_var*& products);

/// Filters another iterator: gives only features whose root product is shown in a window.
class KIVPrdVisualizableInstanceIterator : public KIVSpecIterator {
 public:
  /// Deletes `inner` at its own end.
  explicit KIVPrdVisualizableInstanceIterator(KIVSpecIterator* inner);
  HRESULT Next(KIVBaseUnknown_var& object) override;

 private:
  std::unique_ptr<KIVSpecIterator> m_inner;
};
