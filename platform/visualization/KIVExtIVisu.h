#pragma once

#include "platform/system/KIVList.h"
#include "platform/system/KIVPin.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

/// Base of 3D views: the data extension that keeps the graphic representation (KIVRep) of its
/// component.
class KIVExtIVisu : public KIVI3DGeoVisu {
  KIV_CLASS(KIVExtIVisu)

 public:
  KIVExtIVisu() = default;
  ~KIVExtIVisu() override;

  /// Makes a bag with the representations of the objects that GetChildrenList gives.
  KIVRep* BuildRep() override;
  KIVRep* GiveRep() override { return m_rep; }
  KIVRep* GetRep() override { return m_rep; }
  /// Handles these notifications, and returns 0 for others and while this object is not shown:
  /// - KIVCreate with this object as father: the new object is drawn, in the bag of this one. When
  ///   this object is also the created one, it is drawn anew.
  /// - KIVModify with IID_KIVBaseUnknown: the modified object is drawn anew, at its place in every
  ///   bag; its children keep their representations.
  /// - KIVDelete of this object: its representation leaves every bag. KIVDelete of another object:
  ///   that one's representation leaves the bag of this object. A representation that is then in no
  ///   bag is released, and so are those below it that are in no other bag.
  /// - KIVModifyShowAttribut, KIVModifyVisProperties: this object gets the new look.
  int ModifyRep(const KIVNotification& notification) override;
  void UnreferenceRep() override;
  /// Appends to `path` the representations that draw the objects of `model`, from this object down.
  /// E_FAIL while this object is not shown.
  HRESULT BuildRepPath(const KIVPathElement& model, KIVRepPath& path) override;
  /// Calls BuildRepPath on the first element of `selected`, from the root down, that is shown.
  HRESULT BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) override;
  HRESULT DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) override;

  /// The components that are drawn below this one: a new list of borrowed pointers, or null. The
  /// base class gives an empty list.
  virtual KIVListPtrKIVBaseUnknown* GetChildrenList();
  // These two set the look of a graphic representation, and do nothing when `rep` is null.
  virtual void SetAsmGraphicAttribute(KIVRep* rep, KIVVisPropertyType type,
                                      const KIVVisPropertiesValues& values);
  virtual void SetShowGraphicAttribute(KIVRep* rep, const KIVVisPropertiesValues& values);

  /// Takes a removed object out of the scene. When an undo brings it back, it is drawn anew.
  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// The view of an object; null when it has none. It lives as long as the object.
  static KIVExtIVisu* Of(const KIVBaseUnknown* object);
  /// Releases the graphic representation when it is in no bag.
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

  KIVPin<KIVRep> m_rep;
  bool m_building = false;
};
