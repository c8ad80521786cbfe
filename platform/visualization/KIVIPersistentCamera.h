#pragma once

#include "platform/visualization/KIVICamera.h"

/// The cameras of a document, kept while it is open. Every document answers it.
KIV_INTERFACE(KIVIPersistentCamera, "")
class KIVIPersistentCamera : public virtual KIVBaseUnknown {
 public:
  /// Takes a reference and replaces a camera of the same name. The number has no effect.
  virtual void AddCamera(KIVICamera* camera, int = 0) = 0;
  /// Empty when there is none of that name.
  virtual KIVICamera_var GetCamera(const KIVString& name) = 0;
};
