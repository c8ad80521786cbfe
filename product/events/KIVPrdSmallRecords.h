#pragma once

// Undo records that replay one side effect each. They hold a reference on their arguments.

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Redraws the tree nodes of the product's visible instances.
class KIVRedrawModification : public KIVSpecModification {
  KIV_CLASS(KIVRedrawModification)

 public:
  explicit KIVRedrawModification(KIVIProduct* product);
};

/// Redraws the product's node, one of whose publications was renamed.
class KIVRenamePubModification : public KIVSpecModification {
  KIV_CLASS(KIVRenamePubModification)

 public:
  explicit KIVRenamePubModification(KIVIProduct* product);
};

/// Adds and removes the link from a product's document to that of a shape.
class KIVShapeLinksModif : public KIVSpecModification {
  KIV_CLASS(KIVShapeLinksModif)

 public:
  KIVShapeLinksModif(KIVDocument* product, KIVDocument* shape, unsigned char added);
};

/// Restores whether a product counts as flexible.
class KIVSoftRigidModification : public KIVSpecModification {
  KIV_CLASS(KIVSoftRigidModification)

 public:
  KIVSoftRigidModification(KIVIBlockMovable* movable, unsigned char madeRigid);
};

/// Gives a removed component its activation callback back, and takes it away again.
class KIVPrdLifeCycleModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdLifeCycleModification)

 public:
  KIVPrdLifeCycleModification();
  explicit KIVPrdLifeCycleModification(KIVIProduct* product);
};
