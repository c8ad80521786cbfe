#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVPin.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVPrdModification)

/// Undo record of one product notification. An undo shows the opposite change in the views, and a
/// redo shows the change again. The features themselves are restored by their store.
///
/// The notification's PrdDispatchMode says when: in the record's turn, or after the undo or redo
/// has restored all data. Until then the record waits in the product's document. One record may
/// stand in the transactions of several documents, and is replayed once all the same.
class KIVPrdModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdModification)

 public:
  /// A record that does nothing.
  KIVPrdModification();

  /// `mode` is a PrdRecordMode. `count`: how many times the record is registered in the transaction
  /// of the product's document. `notification` may be null in a derived class that does something
  /// else in an undo and a redo.
  KIVPrdModification(KIVIProduct* product, KIVNotification* notification, int mode, int count);

  void mRedo(int, KIVSetSpec&) override { Redo(); }
  void mRefuse(KIVSetSpec&) override { Refuse(); }
  void Redo() override;
  void Refuse() override;
  /// A record that only sends a notification answers News: it alone does not put the step of undo
  /// into the document's history. A record without a notification is of a derived class, which may
  /// need the document in an undo, and answers Work.
  KIVSpecStake GetStake() const override {
    return m_notification ? KIVSpecStake::News : KIVSpecStake::Work;
  }

  /// What the record does in an undo and in a redo: it shows the change in the views. ReplayUndo
  /// does nothing when the change is undone already, and ReplayRedo when it is not.
  virtual void ReplayUndo();
  virtual void ReplayRedo();

  void IncrementCount();

  /// Call it for a record that is made only after the change was undone.
  void SetUndone() { m_isUndone = true; }

  /// Makes the record show its change on the reference of this instance, instead of on the product.
  /// When the record has to wait until an undo has restored all data, it waits in the instance's
  /// document, which is the one that is being edited. Null changes nothing.
  void RetargetTo(KIVIProduct* instance);

  /// Replays the record (PrdUndo: its undo; PrdRedo: its redo) at the end of the current undo or
  /// redo, which has then restored all data. The undo or redo must change `document`, which can be
  /// of any type.
  static void AddUndoRedoModification(KIVDocument* document, KIVPrdModification* record,
                                      int listType);

  /// Replays the records that wait in the document. This happens by itself, after the subscribers
  /// to KIVDocument::UNDO_REDO that came before it. Call it to have the result earlier.
  static void ApplyUndoRedo(KIVDocument* document);

 protected:
  /// Puts ReplayUndo or ReplayRedo off until the current undo or redo has restored all data. The
  /// record waits in the product's document.
  void AddModificationToDocument(int listType);

  KIVPin<KIVIProduct> m_product;
  bool m_isUndone : 1 = false;

 private:
  void RunOrDefer(PrdEditionType edition);
  bool TakeTurn(PrdEditionType edition);
  KIVIProduct_var Target() const;
  void Show(const KIVIProduct_var& target, KIVNotification* notification) const;

  bool m_isForAllInstances : 1 = true;
  int m_count : 30 = 0;
  /// For PrdDeferredOnce: a record that is registered several times is called as often in one undo,
  /// but shows its change only at the last call. This is the number of calls still to come.
  int m_countdown = 0;
  KIVPin<KIVNotification> m_notification;
  /// The reference of the instance given to RetargetTo. The instance itself may be gone at the end
  /// of an undo, when the record is replayed.
  KIVPin<KIVIProduct> m_reference;
};
