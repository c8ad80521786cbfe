#pragma once

#include "platform/representation/KIVITransientModelManager.h"

class KIVTransientModelServices {
 public:
  /// E_FAIL and an empty handle unless a scene holds the product: one comparison while there is no
  /// scene at all. Of several scenes, the latest one on the nearest father counts.
  static HRESULT GetTransientModelManager(KIVBaseUnknown* product,
                                          KIVITransientModelManager_var& manager) {
    if (AnyScene()) return FindManager(product, manager);
    if (manager) manager = KIVITransientModelManager_var();
    return E_FAIL;
  }
  static bool AnyScene() { return openScenes_ != 0; }

  /// Grows with every change that the scene makes to the product, or to any product when that is
  /// null. 0 before the first.
  static int GetSceneProductUpdateStamp(KIVBaseUnknown* product, KIVITransientModel* scene);
  /// A new scene, which holds the root and all below it until its last release.
  static HRESULT OpenScene(KIVBaseUnknown* root, KIVITransientModel_var& scene);

 private:
  friend class KIVScene;
  static HRESULT FindManager(KIVBaseUnknown* product, KIVITransientModelManager_var& manager);
  static int openScenes_;
};
