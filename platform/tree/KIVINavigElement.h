#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVNavigContainer;
class KIVNavigInstance;

/// A node's place in its tree, and what happens to it. See KIVNodeExtension.
KIV_INTERFACE(KIVINavigElement, "")
class KIVINavigElement : public virtual KIVBaseUnknown {
 public:
  /// After the user's double click.
  virtual void ProcessAfterAction() = 0;
  /// After the user expanded the node and before its children are listed.
  virtual void ProcessAfterExpand() = 0;
  /// The box or the expanded node that holds this one. Borrowed, as is the next; null once the
  /// node has left its tree.
  virtual KIVNavigContainer* GetFatherContainer() = 0;
  virtual KIVNavigInstance* GetAssociatedInstance() = 0;
};
