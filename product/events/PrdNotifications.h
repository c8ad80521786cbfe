#pragma once

// The changes of a product structure, as KIVPrdRootEventDispatcher announces them. A product
// notification is of one of three kinds: creation, modification or deletion. It holds a reference
// on each object that it names.

#include "platform/feature/KIVSpecIterator.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)
class KIVModelNotification;

/// An object appeared below a product.
class KIVPrdCreate : public KIVCreate {
  KIV_CLASS(KIVPrdCreate)

 public:
  KIVPrdCreate(KIVIProduct* father, KIVBaseUnknown* created);

  KIVModelNotification* Clone() const override;

  /// What announces the undo of this change; new, or null.
  virtual KIVNotification* GetUndoNotification();

  /// The same change as another instance sees it; new, or null when it does not concern `target`.
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);

  /// When undo, or redo, replays the notification.
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// The father, with a reference.
  KIVIProduct* GetModifiedProduct();

  /// Borrowed.
  KIVBaseUnknown* GetCreatedObject();
};

/// A product changed. The operations are those of KIVPrdCreate.
class KIVPrdModify : public KIVModify {
  KIV_CLASS(KIVPrdModify)

 public:
  explicit KIVPrdModify(KIVIProduct* product);
  KIVModelNotification* Clone() const override;
  virtual KIVNotification* GetUndoNotification();
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// With a reference.
  KIVIProduct* GetModifiedProduct();
};

/// An object below a product went away. The operations are those of KIVPrdCreate.
class KIVPrdDelete : public KIVDelete {
  KIV_CLASS(KIVPrdDelete)

 public:
  KIVPrdDelete(KIVIProduct* father, KIVBaseUnknown* deleted);
  KIVModelNotification* Clone() const override;
  virtual KIVNotification* GetUndoNotification();
  virtual KIVNotification* UpdateNotification(const KIVIProduct_var& target);
  virtual PrdDispatchMode GetMode(PrdEditionType type);

  /// The father, with a reference.
  KIVIProduct* GetModifiedProduct();

  /// Borrowed.
  KIVBaseUnknown* GetDeletedObject();
};

// Components

class KIVPrdProductAddedNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrdProductAddedNotification)

 public:
  KIVPrdProductAddedNotification(KIVIProduct* father, KIVIProduct* added);

  /// Whether the addition is the second half of a replace.
  unsigned char IsItAReplaceNotif();
  void UseNotifForReplace();

  unsigned char IsReinitVisuNotif();
  void SetReinitVisuNotif();
};

class KIVPrdProductRemovedNotification : public KIVPrdDelete {
  KIV_CLASS(KIVPrdProductRemovedNotification)

 public:
  KIVPrdProductRemovedNotification(KIVIProduct* father, KIVIProduct* removed);

  /// Whether the removal is the first half of a replace.
  unsigned char IsItAReplaceNotif();
  void UseNotifForReplace();

  unsigned char IsReinitVisuNotif();
  void SetReinitVisuNotif();
};

/// Several components were added at once.
class KIVPrdMultiImportNotif : public KIVPrdModify {
  KIV_CLASS(KIVPrdMultiImportNotif)

 public:
  /// Starts empty, with room for `count` components.
  KIVPrdMultiImportNotif(KIVIProduct* father, int count);

  KIVPrdMultiImportNotif(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* children);

  /// The notification's own list.
  KIVListValKIVBaseUnknown_var* GetNewChildren();
  void AddNewChild(KIVIProduct* child);
};

/// Several components were removed at once.
class KIVPrdMultiDeleteNotif : public KIVPrdModify {
  KIV_CLASS(KIVPrdMultiDeleteNotif)

 public:
  /// Starts empty, with room for `count` components.
  KIVPrdMultiDeleteNotif(KIVIProduct* father, int count);

  KIVPrdMultiDeleteNotif(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* children);

  /// The notification's own list.
  KIVListValKIVBaseUnknown_var* GetOldChildren();
  void AddNewChild(KIVIProduct* child);
};

class KIVPrdMovedNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdMovedNotification)

 public:
  explicit KIVPrdMovedNotification(KIVIProduct* product);
  KIVPrdMovedNotification(KIVIProduct* product, const KIVMathTransformation& position);
  const KIVMathTransformation& GetPosition();

  /// Whether a position was given.
  unsigned char IsSet();
};

/// The components of a product changed their order.
class KIVPrdReorderNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdReorderNotification)

 public:
  KIVPrdReorderNotification(KIVIProduct* father, const KIVListValKIVBaseUnknown_var* newList,
                            const KIVListValKIVBaseUnknown_var* oldList);

  /// The notification's own lists.
  KIVListValKIVBaseUnknown_var* GetNewList();
  KIVListValKIVBaseUnknown_var* GetOldList();
};

/// A product went from one work mode ("VisuMode" … "EditMode") to another.
class KIVPrdSetWorkModeNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdSetWorkModeNotification)

 public:
  explicit KIVPrdSetWorkModeNotification(KIVIProduct* product);
  KIVPrdSetWorkModeNotification(KIVIProduct* product, const KIVUnicodeString& oldMode,
                                const KIVUnicodeString& newMode);
  KIVUnicodeString GetOldMode();
  KIVUnicodeString GetNewMode();
};

// Connections and connectors

class KIVPrdConnectionAddedNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrdConnectionAddedNotification)

 public:
  /// `count` is the number of the product's connections; with 0 they are counted.
  KIVPrdConnectionAddedNotification(KIVIProduct* product, KIVIPrdConnection* connection, int count,
                                    unsigned char containerOnly);
  int GetConnectionsCount();
  unsigned char ContainerOnly();
};

class KIVPrdConnectionRemovedNotification : public KIVPrdDelete {
  KIV_CLASS(KIVPrdConnectionRemovedNotification)

 public:
  KIVPrdConnectionRemovedNotification(KIVIProduct* product, KIVIPrdConnection* connection,
                                      int count, unsigned char containerOnly);
  int GetConnectionsCount();
  unsigned char ContainerOnly();
};

class KIVPrdConnectorRemovedNotification : public KIVPrdDelete {
  KIV_CLASS(KIVPrdConnectorRemovedNotification)

 public:
  KIVPrdConnectorRemovedNotification(KIVIProduct* product, KIVBaseUnknown* connector);
};

// Representations and views

/// A representation is shown.
class KIVPrsVisuNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrsVisuNotification)

 public:
  KIVPrsVisuNotification(KIVIProduct* product, KIVBaseUnknown* representation);

  /// With a reference.
  KIVIPrdRepresentation* GetRep();
};

/// A representation is no longer shown.
class KIVPrsUnVisuNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrsUnVisuNotification)

 public:
  KIVPrsUnVisuNotification(KIVIProduct* product, KIVBaseUnknown* representation);

  /// With a reference.
  KIVIPrdRepresentation* GetRep();
};

class KIVPrdRepAddedNotification : public KIVPrsVisuNotification {
  KIV_CLASS(KIVPrdRepAddedNotification)

 public:
  KIVPrdRepAddedNotification(KIVIProduct* product, KIVBaseUnknown* representation);
};

class KIVPrdRepRemovedNotification : public KIVPrsUnVisuNotification {
  KIV_CLASS(KIVPrdRepRemovedNotification)

 public:
  KIVPrdRepRemovedNotification(KIVIProduct* product, KIVBaseUnknown* representation);
};

/// The product is to be connected to the views afresh, with everything below it.
class KIVPrdTotalNotification : public KIVPrdCreate {
  KIV_CLASS(KIVPrdTotalNotification)

 public:
  explicit KIVPrdTotalNotification(KIVIProduct* product);
};

class KIVPrdUpdateNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdUpdateNotification)

 public:
  explicit KIVPrdUpdateNotification(KIVIProduct* product);
};

class KIVPrdRevisualizeNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdRevisualizeNotification)

 public:
  explicit KIVPrdRevisualizeNotification(KIVIProduct* product);
};

class KIVPrdBeginDragNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdBeginDragNotification)

 public:
  explicit KIVPrdBeginDragNotification(KIVIProduct* product);
};

class KIVPrdEndDragNotification : public KIVPrdModify {
  KIV_CLASS(KIVPrdEndDragNotification)

 public:
  explicit KIVPrdEndDragNotification(KIVIProduct* product);
};

class KIVAsmShapeRepUpdatedNotification : public KIVPrdModify {
  KIV_CLASS(KIVAsmShapeRepUpdatedNotification)

 public:
  KIVAsmShapeRepUpdatedNotification(KIVIProduct* product, const KIVISpecObject_var& shapeRep);
  KIVISpecObject_var GetShapeRepUpdated();
};

// Notifications about no product in particular. They have no undo record.

/// Follows the last notification of a transaction.
class KIVPrdEndDispatchNotification : public KIVNotification {
  KIV_CLASS(KIVPrdEndDispatchNotification)

 public:
  KIVPrdEndDispatchNotification();
};

/// All notifications of a transaction together; sent last.
class KIVPrdGlobalNotification : public KIVNotification {
  KIV_CLASS(KIVPrdGlobalNotification)

 public:
  explicit KIVPrdGlobalNotification(const KIVListPtrKIVNotification* notifications);

  /// The notification's own list.
  KIVListPtrKIVNotification* GetListOfNotification();
};

/// The structure is inconsistent from now on, or is consistent again.
class KIVPrsStructureUnderConstruction : public KIVNotification {
  KIV_CLASS(KIVPrsStructureUnderConstruction)

 public:
  KIVPrsStructureUnderConstruction(unsigned char on, void* data);
};

/// Disconnects the product that gets it from the views, with everything below it.
class KIVPrdResetVisuNotification : public KIVNotification {
  KIV_CLASS(KIVPrdResetVisuNotification)

 public:
  KIVPrdResetVisuNotification();
};

/// The data-management system begins to open a structure.
class KIVPrdBeginOpenYUFNotification : public KIVNotification {
  KIV_CLASS(KIVPrdBeginOpenYUFNotification)

 public:
  KIVPrdBeginOpenYUFNotification();
};

/// It has finished.
class KIVPrdEndOpenYUFNotification : public KIVNotification {
  KIV_CLASS(KIVPrdEndOpenYUFNotification)

 public:
  explicit KIVPrdEndOpenYUFNotification(KIVDocument* document);
  KIVDocument* GetOpenedDocument();
};

// The operations of the three kinds, for a notification of any class. Products and notifications
// come with a reference, and are null when it is of none of the three.

KIVIProduct* GetModifiedProduct(KIVNotification* notification);
PrdDispatchMode PrdGetMode(KIVNotification* notification, PrdEditionType type);
KIVNotification* PrdGetUndoNotification(KIVNotification* notification);
KIVNotification* PrdUpdateNotification(const KIVIProduct_var& target,
                                       KIVNotification* notification);

/// The products whose nodes the change touches.
void PrdGetObjectsToRedraw(KIVNotification* notification, KIVListValKIVBaseUnknown_var*& products);

/// Yields those instances of another iterator that can be shown.
class KIVPrdVisualizableInstanceIterator : public KIVSpecIterator {
 public:
  /// Takes `inner` over.
  explicit KIVPrdVisualizableInstanceIterator(KIVSpecIterator* inner);
  HRESULT Next(KIVBaseUnknown_var& object) override;
};
