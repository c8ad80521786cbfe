#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVNavigContainer;
class KIVNavigInstance;

/// What the tree tells a node class about its node: the place in the tree, a double click, an
/// expansion. Implementations derive from KIVNodeExtension.
KIV_INTERFACE(KIVINavigElement, "")
class KIVINavigElement : public virtual KIVBaseUnknown {
 public:
  /// Called after the user has double-clicked the node.
  virtual void ProcessAfterAction() = 0;
  /// Called after the user has expanded the node, and before its children are listed.
  virtual void ProcessAfterExpand() = 0;
  /// The tree or the expanded node that holds this node. Borrowed, as is the result of
  /// GetAssociatedInstance; null once the node has left its tree.
  virtual KIVNavigContainer* GetFatherContainer() = 0;
  virtual KIVNavigInstance* GetAssociatedInstance() = 0;
};
