#pragma once

#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/testing/TestAssembly.h"

/// A root on view for a scope, as in a window.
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
