#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVNavigInstance;

/// Lets a node class decide how its node looks. Implementations derive from KIVNodeExtension.
KIV_INTERFACE(KIVINavigModify, "")
class KIVINavigModify : public virtual KIVBaseUnknown {
 public:
  /// Sets icon, masks and mark through KIVIGraphNode, each time the node is drawn.
  virtual void UpdateElem(KIVNavigInstance* instance) = 0;
  /// Changes the text that is shown as help for the node. The tree calls it with `text` set to the
  /// text on the node, which is the help when nothing changes it.
  virtual HRESULT ModifyShortHelp(KIVUnicodeString& text) = 0;
  virtual void Select(int selected) = 0;
  virtual int IsSelected() = 0;
};
