/*
 * Registers the camera class and extends documents with a store that finds cameras by name.
 */
#include "platform/visualization/KIVFrm3DCamera.h"

#include <map>

#include "platform/visualization/KIVIPersistentCamera.h"

KIV_DEFINE_CLASS(KIVFrm3DCamera, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICamera, KIVFrm3DCamera)

class KIVEDocumentCameras final : public KIVIPersistentCamera {
  KIV_CLASS(KIVEDocumentCameras)

 public:
  void AddCamera(KIVICamera* camera, int) override {
    // A camera replaces an earlier one of the same name; null is ignored.
    if (camera) m_cameras[camera->GetName()] = camera;
  }

  KIVICamera_var GetCamera(const KIVString& name) override {
    // Unlike operator[], find adds no empty entry for an unknown name.
    const auto found = m_cameras.find(name);
    return found == m_cameras.end() ? nullptr : found->second;
  }

 private:
  std::map<KIVString, KIVICamera_var> m_cameras;
};

KIV_DEFINE_CLASS(KIVEDocumentCameras, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVIPersistentCamera, KIVEDocumentCameras)
