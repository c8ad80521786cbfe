/*
 * Turns a selection in a product container into what a copy can work with. Products are replaced
 * by the paths of their visible instances, features stored elsewhere pass unchanged, and so do
 * objects that are no features. The results are added to the caller's second list; the selection
 * itself is left alone.
 */
#include <string_view>
#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVICCPUpgradeCSO.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProduct.h"

/// Changes a selection: a product becomes the path under which the user sees it, and other features
/// of a product container are dropped. Paths stay as they are.
class KIVEProdContUpgradeCSO final : public KIVICCPUpgradeCSO {
  KIV_CLASS(KIVEProdContUpgradeCSO)

 public:
  HRESULT UpgradeSelection(KIVListValKIVBaseUnknown_var& selection,
                           KIVListValKIVBaseUnknown_var& upgraded) override {
    // Two selected products can lead to the same visible instance. Remembering the instances
    // avoids extracting a path for it twice.
    std::unordered_set<KIVBaseUnknown_var> seen;
    for (const KIVBaseUnknown_var& object : selection) {
      const KIVISpecObject_var feature(object);
      if (!feature) {
        upgraded.Append(object);
      } else if (feature->Answers<KIVIProduct>()) {
        for (const KIVIProduct_var& instance : PrdListVisualizableInstances(feature)) {
          if (seen.emplace(instance).second) AppendPathOf(instance, upgraded);
        }
      } else if (const KIVIContainer_var container = feature->GetFeatContainer()) {
        // Compares the text of the class name, not the pointers. A feature without a container
        // reaches neither branch and is dropped.
        if (std::string_view(container->GetImpl()->IsA()) != "KIVProdCont") upgraded.Append(object);
      }
    }
    upgraded.RemoveDuplicates();
    return S_OK;
  }

 private:
  static void AppendPathOf(const KIVIPathAccess_var& instance,
                           KIVListValKIVBaseUnknown_var& paths) {
    if (!instance) return;
    // Adopt takes over the reference that the extraction returns, so the path is released with the
    // variable unless the list keeps it.
    const auto path = KIV_var<KIVPathElement>::Adopt(instance->ExtractPathElement());
    if (path && path->GetSize() > 0) paths.Append(path);
  }
};

KIV_DEFINE_CLASS(KIVEProdContUpgradeCSO, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVICCPUpgradeCSO, KIVEProdContUpgradeCSO)
