/*
 * Turns a selected path into its lowest object, and a feature into the path of its fathers.
 */
#include "platform/document/clipboard/KIVISelectionPaths.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/visualization/KIVPathElement.h"

/// Lets the clipboard read and make KIVPathElement objects.
class KIVESelectionPaths final : public KIVISelectionPaths {
  KIV_CLASS(KIVESelectionPaths)

 public:
  KIVBaseUnknown_var GetLeaf(KIVBaseUnknown* selected) override {
    const KIVPathElement_var path(selected);
    // A selection that is not a path stands for itself; an empty path gives null.
    return path ? path->GetLeafElement() : selected;
  }

  KIVBaseUnknown_var MakePath(KIVBaseUnknown* feature) override {
    const KIVPathElement_var path = KIVNew<KIVPathElement>();
    // Climbs from the feature, so each father goes in front and the topmost ends up first.
    for (KIVISpecObject_var step(feature); step; step = step->GetFather()) {
      path->AddFatherElement(step);
    }
    return path;
  }
};

KIV_DEFINE_CLASS(KIVESelectionPaths, KIVBaseUnknown, KIVCodeExtension, "KIVSelectionPaths")
KIV_TIE(KIVISelectionPaths, KIVESelectionPaths)
