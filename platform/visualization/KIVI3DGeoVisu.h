#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVNotification;
class KIVPathElement;
class KIVPickPath;
class KIVRep;
class KIVRepPath;

/// The 3D view of an object. Implementations derive from KIVExtIVisu.
KIV_INTERFACE(KIVI3DGeoVisu, "")
class KIVI3DGeoVisu : public virtual KIVBaseUnknown {
 public:
  /// A new representation, or null when the object is not drawn. Only KIVVisManager calls it, and
  /// keeps the result in the view.
  virtual KIVRep* BuildRep() = 0;
  /// The representation held, borrowed; null while the object is not shown. Never builds.
  virtual KIVRep* GiveRep() = 0;
  /// The same as GiveRep.
  virtual KIVRep* GetRep() = 0;
  /// Brings the representation in step with a change; 1 when the notification was handled.
  virtual int ModifyRep(const KIVNotification& notification) = 0;
  /// Lets the representation go; it leaves every bag.
  virtual void UnreferenceRep() = 0;
  /// Appends the representations that draw the model path from this object down.
  virtual HRESULT BuildRepPath(const KIVPathElement& model, KIVRepPath& path) = 0;
  /// The representations to light up for a selected path.
  virtual HRESULT BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) = 0;
  /// Appends the objects of a pick from this object down.
  virtual HRESULT DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) = 0;
};
