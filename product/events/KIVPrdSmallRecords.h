#pragma once

// Undo records that repeat one side effect each. They run in the order of the transaction, keep a
// reference on their arguments, and do nothing when an argument is null.

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

/// Base of simple undo records. A derived class overrides Redo and Refuse, which have no arguments.
class KIVPrdSmallRecord : public KIVSpecModification {
 public:
  void mRedo(int, KIVSetSpec&) final { Redo(); }
  void mRefuse(KIVSetSpec&) final { Refuse(); }
};

/// Redraws the tree nodes of the product and its instances. They are redrawn once, even if several
/// records ask for it.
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

/// Redraws the tree node of a renamed publication, or of a feature that shows the publication's
/// name.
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

/// Undo record: a product was made flexible or rigid. After an undo or redo, the update finds out
/// from the positions which of the two it is.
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
