#pragma once

#include "platform/representation/KIVITransientModel.h"

/// The way to the scene of a product. A document answers it while a scene is open on one of its
/// products.
KIV_INTERFACE(KIVITransientModelManager, "")
class KIVITransientModelManager : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetTransientModel(KIVITransientModel_var& scene) = 0;
};
