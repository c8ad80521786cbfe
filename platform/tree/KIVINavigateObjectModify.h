#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// What the node of an object contributes to the path of a selection. The tree goes from the
/// selected node up and puts each answer in front of what it has.
KIV_INTERFACE(KIVINavigateObjectModify, "")
class KIVINavigateObjectModify : public virtual KIVBaseUnknown {
 public:
  /// A new path, or null. `done` is 0 before. Set to 1, the answer stands, null included; left at
  /// 0, the tree adds the object itself when it is a feature or a document.
  virtual KIVPathElement* GetPath(int& done) = 0;
};

/// The same for a product shown as a background; asked of a product before its own rule applies.
KIV_INTERFACE(KIVINavigateObjectModifyBGO, "", KIVINavigateObjectModify)
class KIVINavigateObjectModifyBGO : public KIVINavigateObjectModify {};

class KIVPoolPathElement {
 public:
  /// The part of a selection's path that is built so far, borrowed; null outside a selection.
  static KIVPathElement* GetPathElementPtr();
};
