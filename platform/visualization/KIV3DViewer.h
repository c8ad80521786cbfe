#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/visualization/KIVRep.h"

/// What a 3D viewer shows: the roots that KIVVisManager::AttachTo has attached.
class KIV3DViewpoint {
 public:
  KIV3DViewpoint();
  ~KIV3DViewpoint();
  KIV3DViewpoint(const KIV3DViewpoint&) = delete;
  KIV3DViewpoint& operator=(const KIV3DViewpoint&) = delete;

  void SetProjectionType(int type) { projectionType_ = type; }
  int GetProjectionType() const { return projectionType_; }
  /// The graphic representations of the attached roots.
  const KIV3DBagRep& GetScene() const { return *scene_; }

 private:
  friend class KIVVisManager;
  friend class KIV3DViewer;
  void ShowRoots();
  void Clear();

  std::vector<KIVBaseUnknown_var> roots_;
  KIV3DBagRep_var scene_;
  int projectionType_ = 0;
};

KIV_DECLARE(KIV3DViewer)

/// The 3D viewer of a window. It paints nothing; its scene can be printed.
class KIV3DViewer : public virtual KIVBaseUnknown {
  KIV_CLASS(KIV3DViewer)

 public:
  KIV3DViewpoint* GetMainViewpoint() { return &viewpoint_; }
  /// Draws those attached roots that have no graphic representation at present.
  void Update() { viewpoint_.ShowRoots(); }
  /// What KIVRep::Print gives for each root.
  KIVUnicodeString Print() const;

 private:
  KIV3DViewpoint viewpoint_;
};
