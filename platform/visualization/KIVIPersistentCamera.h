#pragma once

#include "platform/visualization/KIVICamera.h"

/// The cameras of a document, kept while it is open. Every document answers it.
KIV_INTERFACE(KIVIPersistentCamera, "")
class KIVIPersistentCamera : public virtual KIVBaseUnknown {
 public:
  /// Keeps the camera, with a reference, in the place of one with the same name. The number has no
  /// effect.
  virtual void AddCamera(KIVICamera* camera, int = 0) = 0;
  /// The camera of that name; empty when there is none.
  virtual KIVICamera_var GetCamera(const KIVString& name) = 0;
};
