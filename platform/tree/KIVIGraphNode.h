#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// The look of a node; answered by the component behind a node extension. There are no images:
/// names are kept and printed.
KIV_INTERFACE(KIVIGraphNode, "")
class KIVIGraphNode : public virtual KIVBaseUnknown {
 public:
  /// Takes icon and masks away; the mark and the display code stay.
  virtual void Reset() = 0;
  virtual void SetIcon(const KIVUnicodeString& name) = 0;
  /// A small image over the icon, at a place given by two codes. `value` 0 leaves it out.
  virtual void AddMask(const KIVUnicodeString& name, int place1, int place2, int value) = 0;
  /// Whether the node's object is the one being edited.
  virtual void SetUIActiveMark(int marked) = 0;
  virtual int GetUIActiveMark() = 0;
  /// How the mark is shown.
  virtual void SetDisplayCode(int code) = 0;
};

class KIVGraphNode {
 public:
  /// 1 and the name to use for a mask; 0 for a name that is empty or holds a blank or a path sign.
  static int isPixmapNameValid(const KIVUnicodeString& name, KIVUnicodeString& nameToUse);
};
