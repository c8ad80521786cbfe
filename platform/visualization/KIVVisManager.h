#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIV3DViewpoint;
class KIVPathElement;
class KIVPickPath;
class KIVRep;

/// Names the object to draw; empty when made from null.
class KIVModelIdentificator {
 public:
  explicit KIVModelIdentificator(KIVBaseUnknown* object = nullptr) : m_object(object) {}
  KIVBaseUnknown* GetObject() const { return m_object; }

 private:
  KIVBaseUnknown* m_object;
};

/// Builds graphic representations and shows them in viewpoints.
class KIVVisManager {
 public:
  /// The session's manager. There is one in batch, too.
  static KIVVisManager* GetVisManager();

  /// Returns the graphic representation that the object's view keeps. When there is none, makes one
  /// with the object's graphic properties, and the view keeps it. Borrowed. Null for an object that
  /// is not drawn, and for one that would have to be drawn inside itself.
  KIVRep* BuildRep(const KIVModelIdentificator& identificator);
  /// Shows the leaf of the path in the viewpoint until Detach or the viewpoint's end. E_FAIL when
  /// the leaf is not drawn.
  HRESULT AttachTo(KIVPathElement* root, KIV3DViewpoint* viewpoint);
  /// Empties the viewpoint, and releases the representations of roots that are shown nowhere else.
  void Detach(KIV3DViewpoint* viewpoint);
  /// Appends to `model` the objects that a picked path of representations draws, from the top down.
  HRESULT Decode(const KIVPickPath& pick, KIVPathElement& model);
};
