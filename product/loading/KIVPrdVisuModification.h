#pragma once

#include <vector>

#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVProductExtCalls.h"

class KIVMarshalArchive;

KIV_DECLARE(KIVPrdVisuModification)

/// Undo record: another of its representations shows a product, or none. It restores which ones are
/// active, and raises no notification.
class KIVPrdVisuModification : public KIVPrdModification {
  KIV_CLASS(KIVPrdVisuModification)

 public:
  KIVPrdVisuModification();
  /// The change has been made.
  KIVPrdVisuModification(KIVIProduct* product, const PrdShownShapes& before);

  void Redo() override;
  void Refuse() override;
  void ReplayUndo() override { DrawAnew(); }
  void ReplayRedo() override { DrawAnew(); }
  /// What a product shows leaves with it, while what else the step did may stay.
  KIVSpecStake GetStake() const override { return KIVSpecStake::Choice; }

  /// The fields in the auto-save log: of each side the first representation. A record that was read
  /// counts as undone.
  void WriteFields(KIVMarshalArchive& archive) const;
  void ReadFields(KIVMarshalArchive& archive);

 private:
  struct Side {
    Side() = default;
    explicit Side(PrdShownShapes shapes);

    PrdShownShapes shown;
    std::vector<KIVUnicodeString>
        names;  ///< Of the representations, which may leave and come back.
  };
  void Restore(const Side& from, const Side& to);
  void DrawAnew() const;

  Side m_before, m_after;
  int m_scene = 0;  ///< The number of the scene that was open then.
};
