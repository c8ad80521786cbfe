#pragma once

// Undo records that replay one side effect each. They run in their turn, hold a reference on their
// arguments, and do nothing when one of them is null.

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

/// Base of the records that need none of the undo engine's arguments: they override Redo and
/// Refuse.
class KIVPrdSmallRecord : public KIVSpecModification {
 public:
  void mRedo(int, KIVSetSpec&) final { Redo(); }
  void mRefuse(KIVSetSpec&) final { Refuse(); }
};

/// Redraws the tree nodes of the product and its instances, once however often it is registered.
class KIVRedrawModification : public KIVPrdSmallRecord {
  KIV_CLASS(KIVRedrawModification)

 public:
  explicit KIVRedrawModification(KIVIProduct* product);

  void Redo() override;
  void Refuse() override;
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  void Redraw(bool undone);

  KIVIProduct_var m_product;
  bool m_isUndone = false;
};

/// Redraws the node of a renamed publication, or of a feature that shows its name.
class KIVRenamePubModification : public KIVPrdSmallRecord {
  KIV_CLASS(KIVRenamePubModification)

 public:
  explicit KIVRenamePubModification(KIVBaseUnknown* feature);

  void Redo() override;
  void Refuse() override;
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  KIVBaseUnknown_var m_feature;
};

/// A product was made flexible or rigid. Its positions tell which, also after an undo.
class KIVSoftRigidModification : public KIVPrdSmallRecord {
  KIV_CLASS(KIVSoftRigidModification)

 public:
  explicit KIVSoftRigidModification(KIVIBlockMovable* assembly);

  void Redo() override;
  void Refuse() override;
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  KIVIBlockMovable_var m_assembly;
};
