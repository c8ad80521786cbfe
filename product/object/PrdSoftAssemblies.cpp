// Makes whole structures flexible, for the applications that simulate processes.

#include "platform/feature/KIVIConnector.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

// An empty handle is accepted, so callers can pass products that do not answer KIVIBlockMovable.
void MakeSoft(const KIVIBlockMovable_var& product) {
  if (product) product->MakeSoft(nullptr);
}

/// Goes up from the product to the highest assembly that would become flexible with it. Stops below
/// a father that is flexible already or is a reference.
KIVIProduct_var TopOfSoftRegion(KIVIProduct_var top) {
  // Take R > A > B > C with R a reference and nothing flexible, starting at C: top moves to B,
  // then A, and stops below R. If A were flexible, the result would be B. The starting product
  // itself is not tested.
  while (const KIVIProduct_var father = top->GetFatherProduct()) {
    const KIVIBlockMovable_var block(father);
    if ((block && block->IsSoft()) || SUCCEEDED(father->IsReference())) break;
    top = father;
  }
  return top;
}

void MakeStructureSoft(const KIVIProduct_var& root, bool registersLinks) {
  const KIVListValKIVBaseUnknown_var below = TakeList(root->GetAllChildren("KIVIProduct"));
  // A product without children is softened alone; no inverse links are set up and no constraints
  // are warned.
  if (below.IsEmpty()) return MakeSoft(root);

  const KIVIProduct_var top = TopOfSoftRegion(root);
  const auto soften = [&](const KIVIProduct_var& product) {
    MakeSoft(product);
    if (registersLinks && product->GetChildrenCount() > 0) {
      KIVPrdServices::InitPrdInverseLinks(product, 1);
    }
  };
  soften(root);
  // The list counts from 1 and is walked backwards: with three entries the order is 3, 2, 1, after
  // the root. The constraints are warned once this loop has ended, from the top of the region, so
  // connectors above the root are reached too.
  for (int i = below.Size(); i >= 1; --i) soften(below[i]);

  (void)KIVPrdRealPrivateServices::RecursivelyWarnAllConstraintsThatAssemblyHasBeenMadeSoft(top,
                                                                                            top);
}

void MakeSoftForProcess(const KIVIProduct_var& root, bool registersLinks) {
  if (!root) return;
  MakeStructureSoft(root, registersLinks);
  // The mode changes only after the structure was made flexible, and only if the cache is on and
  // the root is in session.
  if (KIVPrdSettings::IsCacheOn() != 0 && root->Answers<KIVIProductInSession>()) {
    // Documents that must stay loaded are reported by ChangeWorkMode.
    (void)KIVPrdWorkModeServices::ChangeWorkMode(kPrdVisuMode, root);
  }
}

}  // namespace

void KIVPrdPrivateServices::MakeSoftAssemblyForProcess(const KIVIProduct_var& root) {
  MakeSoftForProcess(root, /*registersLinks=*/true);
}

// Differs from MakeSoftAssemblyForProcess only in leaving out InitPrdInverseLinks.
void KIVPrdPrivateServices::MakeSoftAssemblyWithSmartSynchroForProcess(
    const KIVIProduct_var& root) {
  MakeSoftForProcess(root, /*registersLinks=*/false);
}

// `product` stays the same through the recursion and is what each relay is told; `assembly` moves
// down. The connectors of the first assembly itself are not visited, only those of its
// descendants. S_FALSE means that no relay was found.
HRESULT KIVPrdRealPrivateServices::RecursivelyWarnAllConstraintsThatAssemblyHasBeenMadeSoft(
    const KIVIProduct_var& product, const KIVIProduct_var& assembly) {
  if (!product || !assembly) return E_INVALIDARG;
  HRESULT result = S_FALSE;
  for (const KIVIProduct_var& child : PrdListChildren(assembly)) {
    // Compares with S_OK because S_FALSE would also pass SUCCEEDED, and a branch without relays
    // must not count as warned.
    if (RecursivelyWarnAllConstraintsThatAssemblyHasBeenMadeSoft(product, child) == S_OK) {
      result = S_OK;
    }
    for (const KIVIConnector_var connector : PrdListConnectorsOfBothKinds(child)) {
      const KIVICstChanged_var relay(connector);
      if (!relay) continue;
      relay->OnSoftState(connector, product);
      result = S_OK;
    }
  }
  return result;
}
