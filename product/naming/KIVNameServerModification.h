/*
 * Declares the undo record that pairs one object with one collection. Both are fixed at
 * construction, so a replay in either direction acts on the same pair.
 */
#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIAlias)

/// Undo record of an object's entry into a collection of names.
class KIVNameServerModification : public KIVSpecModification {
  KIV_CLASS(KIVNameServerModification)

 public:
  KIVNameServerModification(KIVICollectionAlias* collection, KIVIAlias* object);
  HRESULT GetModifiedObject(KIVIAlias*& object);

  void Redo() override;
  void Refuse() override;
  // Both arguments are ignored, so this does just what Redo does.
  void mRedo(int, KIVSetSpec&) override { Redo(); }
  void mRefuse(KIVSetSpec&) override { Refuse(); }

 private:
  const KIVIAlias_var m_object;
  const KIVICollectionAlias_var m_collection;
};
