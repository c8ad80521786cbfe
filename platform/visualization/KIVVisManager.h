#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIV3DViewpoint;
class KIVPathElement;
class KIVPickPath;
class KIVRep;

/// Names the object to draw; empty when made from null.
class KIVModelIdentificator {
 public:
  explicit KIVModelIdentificator(KIVBaseUnknown* object = nullptr) : object_(object) {}
  KIVBaseUnknown* GetObject() const { return object_; }

 private:
  KIVBaseUnknown* object_;
};

/// Builds graphic representations and shows them in viewpoints.
class KIVVisManager {
 public:
  /// The session's manager, also in batch.
  static KIVVisManager* GetVisManager();

  /// The representation that the object's view holds, else a new one with the object's graphic
  /// properties, which the view then keeps. Borrowed. Null for an object that is not drawn, and for
  /// one that would have to be drawn inside itself.
  KIVRep* BuildRep(const KIVModelIdentificator& identificator);
  /// Shows the leaf of the path in the viewpoint until Detach or the viewpoint's end. E_FAIL when
  /// the leaf is not drawn.
  HRESULT AttachTo(KIVPathElement* root, KIV3DViewpoint* viewpoint);
  /// Empties the viewpoint; what is shown nowhere else lets its representation go.
  void Detach(KIV3DViewpoint* viewpoint);
  /// Appends the model objects of a pick, from its root down.
  HRESULT Decode(const KIVPickPath& pick, KIVPathElement& model);
};
