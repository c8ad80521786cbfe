#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVPin.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVPrdModification)

/// Undo record of one product notification: undo shows its opposite in the views, redo the
/// notification again. The data comes back by itself.
///
/// The notification's PrdDispatchMode says whether that happens in its turn or waits in the
/// product's document until all data is back. One record may stand in the transactions of several
/// documents, and is replayed once all the same.
class KIVPrdModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdModification)

 public:
  /// A record that does nothing.
  KIVPrdModification();

  /// `mode` is a PrdRecordMode; `count` tells how often the record stands in the transaction of the
  /// product's document. A derived class with a replay of its own needs no notification.
  KIVPrdModification(KIVIProduct* product, KIVNotification* notification, int mode, int count);

  void mRedo(int, KIVSetSpec&) override { Redo(); }
  void mRefuse(KIVSetSpec&) override { Refuse(); }
  void Redo() override;
  void Refuse() override;
  /// News for a record with a notification: alone, it does not put the step of undo into the
  /// document's history. Work for a record without one: this is of a derived class, whose replay
  /// may need the document.
  KIVSpecStake GetStake() const override {
    return m_notification ? KIVSpecStake::News : KIVSpecStake::Work;
  }

  /// The replay itself. ReplayUndo does nothing when the change is undone already, and ReplayRedo
  /// when it is not.
  virtual void ReplayUndo();
  virtual void ReplayRedo();

  void IncrementCount();

  /// Call it for a record that is made only after the change was undone.
  void SetUndone() { m_isUndone = true; }

  /// Replays the record on the reference of this instance instead. When it has to wait for all
  /// data, it waits in the instance's document, which is the one that is being edited. Null changes
  /// nothing.
  void RetargetTo(KIVIProduct* instance);

  /// Replays the record (PrdUndo: its undo; PrdRedo: its redo) at the end of the current undo or
  /// redo, when all data is back. The undo or redo must change `document`, which can be of any
  /// type.
  static void AddUndoRedoModification(KIVDocument* document, KIVPrdModification* record,
                                      int listType);

  /// Replays the records that wait in the document. This happens by itself, after the subscribers
  /// to KIVDocument::UNDO_REDO that came before it. Call it to have the result earlier.
  static void ApplyUndoRedo(KIVDocument* document);

 protected:
  /// Puts the replay off until all data is back. The record waits in the product's document.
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
  /// The number of calls that are still ignored: the last one replays the record.
  int m_countdown = 0;
  KIVPin<KIVNotification> m_notification;
  /// The reference of the instance given to RetargetTo. The instance itself may be gone when a
  /// deferred replay runs.
  KIVPin<KIVIProduct> m_reference;
};
