#pragma once

#include "platform/representation/KIVTransientModelServices.h"

/// The scene that holds the product; normally empty.
inline KIVITransientModel_var SceneOf(KIVBaseUnknown* product) {
  KIVITransientModelManager_var manager;
  KIVITransientModel_var scene;
  if (SUCCEEDED(KIVTransientModelServices::GetTransientModelManager(product, manager))) {
    (void)manager->GetTransientModel(scene);
  }
  return scene;
}
