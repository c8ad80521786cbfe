#pragma once

#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/testing/TestAssembly.h"

/// Shows a root product for as long as this object lives, as a window does.
class ShownRoot {
 public:
  explicit ShownRoot(const KIVIProduct_var& root) : m_root(root) {
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(root));
    KIVPathElement path(root);
    Must(KIVVisManager::GetVisManager()->AttachTo(&path, &m_viewpoint));
  }
  ~ShownRoot() {
    KIVVisManager::GetVisManager()->Detach(&m_viewpoint);
    (void)KIVPrdServicesUI::RemoveRootVisualizedProduct(m_root);
  }

 protected:
  const KIVIProduct_var m_root;

 private:
  KIV3DViewpoint m_viewpoint;
};
