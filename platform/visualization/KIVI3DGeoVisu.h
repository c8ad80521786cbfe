#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVNotification;
class KIVPathElement;
class KIVPickPath;
class KIVRep;
class KIVRepPath;

/// The 3D view of an object: makes and keeps its graphic representation, a KIVRep. Implementations
/// derive from KIVExtIVisu.
KIV_INTERFACE(KIVI3DGeoVisu, "")
class KIVI3DGeoVisu : public virtual KIVBaseUnknown {
 public:
  /// Makes a new representation; null when the object is not drawn. Only KIVVisManager::BuildRep
  /// leads here; it keeps the result in the view.
  virtual KIVRep* BuildRep() = 0;
  /// The representation that the view keeps, borrowed; null while the object is not shown. Never
  /// makes one.
  virtual KIVRep* GiveRep() = 0;
  /// Does what GiveRep does.
  virtual KIVRep* GetRep() = 0;
  /// Changes the representation as the notification tells; 1 when the notification was handled.
  virtual int ModifyRep(const KIVNotification& notification) = 0;
  /// Takes the representation out of every bag and releases it.
  virtual void UnreferenceRep() = 0;
  /// Appends to `path` the representations that draw the objects of `model`, from this object down.
  virtual HRESULT BuildRepPath(const KIVPathElement& model, KIVRepPath& path) = 0;
  /// Appends to `path` the representations to highlight when `selected` is selected.
  virtual HRESULT BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) = 0;
  /// Appends to `model` the objects that a picked path of representations draws, from this one
  /// down.
  virtual HRESULT DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) = 0;
};
