#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// Icon, masks and mark of a node. The node itself answers it, and KIVINavigModify::UpdateElem of
/// the node class sets them. There are no images: only their names are kept and printed.
KIV_INTERFACE(KIVIGraphNode, "")
class KIVIGraphNode : public virtual KIVBaseUnknown {
 public:
  /// Removes icon and masks. What SetUIActiveMark and SetDisplayCode have set stays.
  virtual void Reset() = 0;
  virtual void SetIcon(const KIVUnicodeString& name) = 0;
  /// Adds a small image over the icon, at a place given by two codes. With `value` 0 nothing is
  /// added.
  virtual void AddMask(const KIVUnicodeString& name, int place1, int place2, int value) = 0;
  /// Marks the node whose object is being edited.
  virtual void SetUIActiveMark(int marked) = 0;
  virtual int GetUIActiveMark() = 0;
  /// Sets how the mark of SetUIActiveMark is shown.
  virtual void SetDisplayCode(int code) = 0;
};

class KIVGraphNode {
 public:
  /// Checks the name of a mask: returns 1 and the name to use, or 0 for a name that is empty or
  /// contains a blank, a slash, a backslash or a colon.
  static int isPixmapNameValid(const KIVUnicodeString& name, KIVUnicodeString& nameToUse);
};
