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

  void SetProjectionType(int type) { m_projectionType = type; }
  int GetProjectionType() const { return m_projectionType; }
  /// The graphic representations of the attached roots.
  const KIV3DBagRep& GetScene() const { return *m_scene; }

 private:
  friend class KIVVisManager;
  friend class KIV3DViewer;
  void ShowRoots();
  void Clear();

  std::vector<KIVBaseUnknown_var> m_roots;
  KIV3DBagRep_var m_scene;
  int m_projectionType = 0;
};

KIV_DECLARE(KIV3DViewer)

/// The 3D viewer of a window. It paints nothing; its scene can be printed.
class KIV3DViewer : public virtual KIVBaseUnknown {
  KIV_CLASS(KIV3DViewer)

 public:
  KIV3DViewpoint* GetMainViewpoint() { return &m_viewpoint; }
  /// Draws those attached roots that have no graphic representation at present.
  void Update() { m_viewpoint.ShowRoots(); }
  /// What KIVRep::Print gives for each root.
  KIVUnicodeString Print() const;

 private:
  KIV3DViewpoint m_viewpoint;
};
