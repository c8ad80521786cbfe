#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVNavigInstance;

/// The look of a node, as its node class decides it. See KIVNodeExtension.
KIV_INTERFACE(KIVINavigModify, "")
class KIVINavigModify : public virtual KIVBaseUnknown {
 public:
  /// Sets icon, masks and mark through KIVIGraphNode, each time the node is drawn.
  virtual void UpdateElem(KIVNavigInstance* instance) = 0;
  /// `text` comes preset with the node's text.
  virtual HRESULT ModifyShortHelp(KIVUnicodeString& text) = 0;
  virtual void Select(int selected) = 0;
  virtual int IsSelected() = 0;
};
