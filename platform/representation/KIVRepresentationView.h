#pragma once

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/visualization/KIVExtIVisu.h"

class KIVShapeLinks;

/// The 3D view of a representation: a bag of what is drawn for its shapes. Private to this library.
class KIVRepresentationView final : public KIVExtIVisu {
  KIV_CLASS(KIVRepresentationView)

 public:
  KIVRep* BuildRep() override;
  int ModifyRep(const KIVNotification& notification) override;

  void SetMode(repMode mode);

 private:
  KIVBaseUnknown_var FindDrawn(const KIVShapeLinks& links, int shape);

  repMode m_mode = RM_DEFAULT;
};
