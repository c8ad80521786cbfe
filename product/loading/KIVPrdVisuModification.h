#pragma once

#include "platform/representation/KIVIPrdRepresentation.h"
#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVMarshalArchive;

KIV_DECLARE(KIVPrdVisuModification)

/// Undo record: a product was shown with another representation, or hidden. It restores which one
/// is active, and raises no notification. Either representation may be null: none was active.
class KIVPrdVisuModification : public KIVPrdModification {
  KIV_CLASS(KIVPrdVisuModification)

 public:
  KIVPrdVisuModification();
  /// `shownBefore` is for KIVProductExtCalls::RestoreShapeActivation. The change has been made.
  KIVPrdVisuModification(KIVIProduct* product, KIVIPrdRepresentation* before,
                         KIVIPrdRepresentation* after, int shownBefore);

  void Redo() override;
  void Refuse() override;

  /// The fields in the auto-save log. A record that was read counts as undone.
  void WriteFields(KIVMarshalArchive& archive) const;
  void ReadFields(KIVMarshalArchive& archive);

 private:
  void Switch(KIVIPrdRepresentation* from, KIVIPrdRepresentation* to, const KIVUnicodeString& name,
              int shown) const;

  KIVIPrdRepresentation_var m_before, m_after;
  KIVUnicodeString m_nameBefore, m_nameAfter;
  int m_shownBefore = 0, m_shownAfter = 0;
};
