#pragma once

#include "platform/system/KIVList.h"
#include "platform/system/KIVPin.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

/// Base of 3D views: the data extension that keeps the representation of its component.
class KIVExtIVisu : public KIVI3DGeoVisu {
  KIV_CLASS(KIVExtIVisu)

 public:
  KIVExtIVisu() = default;
  ~KIVExtIVisu() override;

  /// A bag with the representations of GetChildrenList.
  KIVRep* BuildRep() override;
  KIVRep* GiveRep() override { return rep_; }
  KIVRep* GetRep() override { return rep_; }
  /// Answers 0 without a representation and for other notifications than these:
  /// - KIVCreate with this object as father: the new object's representation joins the bag. When
  ///   this object is also the created one, it is drawn anew.
  /// - KIVModify with IID_KIVBaseUnknown: the modified object is drawn anew, at its place in every
  ///   bag; its children keep their representations.
  /// - KIVDelete: the object's representation leaves this bag, or every bag when it is this
  ///   object's. One that no bag holds any more is let go, with all that hung below it alone.
  /// - KIVModifyShowAttribut, KIVModifyVisProperties: this representation gets the new look.
  int ModifyRep(const KIVNotification& notification) override;
  void UnreferenceRep() override;
  /// E_FAIL without a representation.
  HRESULT BuildRepPath(const KIVPathElement& model, KIVRepPath& path) override;
  /// BuildRepPath from the topmost element of the path that is shown.
  HRESULT BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) override;
  HRESULT DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) override;

  /// A new list of the components drawn below this one, borrowed, or null. Here an empty list.
  virtual KIVListPtrKIVBaseUnknown* GetChildrenList();
  // Both give a representation its look, and ignore a null one.
  virtual void SetAsmGraphicAttribute(KIVRep* rep, KIVVisPropertyType type,
                                      const KIVVisPropertiesValues& values);
  virtual void SetShowGraphicAttribute(KIVRep* rep, const KIVVisPropertiesValues& values);

  /// A removed object leaves the scene, and is drawn afresh when an undo brings it back.
  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// The view of an object; null when it has none. It lives as long as the object.
  static KIVExtIVisu* Of(const KIVBaseUnknown* object);
  /// Lets the representation go when no bag holds it.
  void UnreferenceIfUnused();

 protected:
  /// Draws a shown object anew, at its place in every bag.
  void Rebuild();

 private:
  friend class KIVVisManager;

  KIVRep* Show();
  KIVRep_var BuildWithLook();
  void ApplyLook(KIVRep* rep, const KIVVisPropertiesValues& values, KIVVisPropertyType type,
                 int geometryType);
  void Hold(const KIVRep_var& fresh);
  static void Dissolve(KIVRep& unused);
  bool AddChildRep(KIVBaseUnknown* child);
  void RemoveChildRep(KIVBaseUnknown* child);

  KIVPin<KIVRep> rep_;
  bool building_ = false;
};
