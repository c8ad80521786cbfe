#pragma once

#include "platform/representation/KIVITransientModelManager.h"

class KIVTransientModelServices {
 public:
  /// Finds the scene that holds a product. Of several, it is the latest one on the nearest father.
  /// E_FAIL and an empty handle when there is none; while no scene is open at all, this costs one
  /// comparison.
  static HRESULT GetTransientModelManager(KIVBaseUnknown* product,
                                          KIVITransientModelManager_var& manager) {
    if (AnyScene()) return FindManager(product, manager);
    if (manager) manager = KIVITransientModelManager_var();
    return E_FAIL;
  }
  static bool AnyScene() { return m_openScenes != 0; }

  /// A number that grows with every change that the scene makes to the product or, when `product`
  /// is null, to any product. 0 before the first change.
  static int GetSceneProductUpdateStamp(KIVBaseUnknown* product, KIVITransientModel* scene);
  /// Opens a scene (KIVITransientModel) on `root` and all below it. The scene ends when its last
  /// reference is released.
  ///
  /// What is changed in a scene is no step of undo. An undo meanwhile takes back the last step of
  /// the design, also where the scene hides that.
  static HRESULT OpenScene(KIVBaseUnknown* root, KIVITransientModel_var& scene);

 private:
  friend class KIVScene;
  static HRESULT FindManager(KIVBaseUnknown* product, KIVITransientModelManager_var& manager);
  static int m_openScenes;
};
