#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// How the clipboard engine deals with paths, which belong to a library above this one. That
/// library answers it on the late type "KIVSelectionPaths".
KIV_INTERFACE(KIVISelectionPaths, "")
class KIVISelectionPaths : public virtual KIVBaseUnknown {
 public:
  /// The leaf of a path; any other object stands for itself.
  virtual KIVBaseUnknown_var GetLeaf(KIVBaseUnknown* selected) = 0;
  /// A new path that ends in the feature and leads through its fathers.
  virtual KIVBaseUnknown_var MakePath(KIVBaseUnknown* feature) = 0;
};
