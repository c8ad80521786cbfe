#pragma once

#include <vector>

#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVProductExtCalls.h"

class KIVMarshalArchive;

KIV_DECLARE(KIVPrdVisuModification)

/// Undo record: a product is shown by other representations than before, or by none. An undo
/// restores which ones are active, and sends no notification.
class KIVPrdVisuModification : public KIVPrdModification {
  KIV_CLASS(KIVPrdVisuModification)

 public:
  KIVPrdVisuModification();
  /// Make the record after the change. `before` is what the product showed earlier.
  KIVPrdVisuModification(KIVIProduct* product, const PrdShownShapes& before);

  void Redo() override;
  void Refuse() override;
  void ReplayUndo() override { DrawAnew(); }
  void ReplayRedo() override { DrawAnew(); }
  /// When the product is removed, this record is dropped with it. The rest of the transaction can
  /// still be undone.
  KIVSpecStake GetStake() const override { return KIVSpecStake::Choice; }

  /// The fields in the auto-save log: the first representation before the change, and the first one
  /// after it. A record that was read counts as undone.
  void WriteFields(KIVMarshalArchive& archive) const;
  void ReadFields(KIVMarshalArchive& archive);

 private:
  struct Side {
    Side() = default;
    explicit Side(PrdShownShapes shapes);

    PrdShownShapes shown;
    /// The names of the representations. Their document can be closed and opened again meanwhile.
    std::vector<KIVUnicodeString> names;
  };
  void Restore(const Side& from, const Side& to);
  void DrawAnew() const;

  Side m_before, m_after;
  int m_scene = 0;  ///< The number of the scene that was open when the choice was made.
};
