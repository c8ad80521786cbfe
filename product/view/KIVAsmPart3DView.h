#pragma once

#include "platform/visualization/KIVExtIVisu.h"

class KIVModifyShowAttribut;
class KIVModifyVisProperties;
class KIVPrdObjectFunctorBase;

/// The 3D view of a product: a bag at the product's position that holds its active components, its
/// active representations and what the providers of its document add. Each occurrence has a bag of
/// its own; the triangles of a shape are shared by all.
///
/// KIVAsmPart3DView.cpp builds and picks, KIVAsmPart3DViewChanges.cpp follows notifications.
class KIVAsmPart3DView : public KIVExtIVisu {
  KIV_CLASS(KIVAsmPart3DView)

 public:
  /// Makes the bag of the product. Null for a product that is inactive, whose reference is missing,
  /// or that its scene leaves out.
  KIVRep* BuildRep() override;
  HRESULT BuildRepPath(const KIVPathElement& model, KIVRepPath& path) override;
  /// Finds what is highlighted in this view for a selected object. E_FAIL for an inactive product,
  /// and for a path that ends at a reference.
  HRESULT BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) override;
  HRESULT DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) override;
  /// The children that PrdGiveVisualChildren lists, each once.
  KIVListPtrKIVBaseUnknown* GetChildrenList() override;

  /// Changes the bag in place. New colours also reach the instances that inherit them from this
  /// product. KIVModify with IID_KIVITransientModel tells that a scene has ended in which the
  /// product was moved.
  int ModifyRep(const KIVNotification& notification) override;
  void SetAsmGraphicAttribute(KIVRep* rep, KIVVisPropertyType type,
                              const KIVVisPropertiesValues& values) override;
  void SetShowGraphicAttribute(KIVRep* rep, const KIVVisPropertiesValues& values) override;

 protected:
  /// Makes the node of the 3D view for any product (a KIV3DBagRep); null when that may not be
  /// shown.
  KIVRep* BuildProductRep(KIVBaseUnknown* object, int = 0);

 private:
  static void Draw(KIV3DBagRep& bag, KIVBaseUnknown* object);
  static void Place(KIV3DBagRep& bag, const KIVBaseUnknown* product);
  static void DrawComponents(KIV3DBagRep& bag, KIVBaseUnknown* object);
  static void DrawShapes(KIV3DBagRep& bag, KIVBaseUnknown* object);

  bool FollowStructure(const KIVNotification& notification);
  int FollowShow(const KIVModifyShowAttribut& change);
  int FollowLook(const KIVModifyVisProperties& change);
  void PushDownShow(KIVPrdObjectFunctorBase& toProvided);
};
