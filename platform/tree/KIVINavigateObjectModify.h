#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Lets an object decide what its node adds to the path when a node is selected. The tree asks the
/// object of the selected node, then those of the nodes above it, and puts each answer in front of
/// the path.
KIV_INTERFACE(KIVINavigateObjectModify, "")
class KIVINavigateObjectModify : public virtual KIVBaseUnknown {
 public:
  /// Returns what to add, as a new path, or null. After null, the tree adds the object itself,
  /// unless `done`, which is 0 before the call, was set to 1, or the object is in no document.
  virtual KIVPathElement* GetPath(int& done) = 0;
};

/// A KIVINavigateObjectModify for products that are shown as a background. The tree asks a product
/// for this interface first.
KIV_INTERFACE(KIVINavigateObjectModifyBGO, "", KIVINavigateObjectModify)
class KIVINavigateObjectModifyBGO : public KIVINavigateObjectModify {};

class KIVPoolPathElement {
 public:
  /// The path that has been built so far for the selected node, borrowed; null while no node is
  /// being selected.
  static KIVPathElement* GetPathElementPtr();
};
