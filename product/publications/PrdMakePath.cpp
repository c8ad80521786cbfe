/*
 * Builds the list of products that lead from one product to another; the caller owns it, and gets
 * null when either product is empty or both are the same.
 */
#include <vector>

#include "product/interfaces/KIVIProduct.h"
#include "product/publications/PrdPublicationPaths.h"

KIVListValKIVBaseUnknown_var* MakePath(KIVIProduct_var& product, KIVBaseUnknown_var& target) {
  if (!product || !target) return nullptr;
  std::vector<KIVIProduct_var> aboveTarget;
  KIVIProduct_var above(target);
  for (; above && above != product; above = above->GetFatherProduct()) aboveTarget.push_back(above);

  KIVListValKIVBaseUnknown_var path;
  if (!above) {  // The target is not below the product: the way leads over the root.
    for (above = product; above; above = above->GetFatherProduct()) path.Append(above);
    // Drops the root, with which aboveTarget already ends: from A/B to A/C the path is B, A, C.
    path.RemovePosition(path.Size());
  }
  for (auto next = aboveTarget.rbegin(); next != aboveTarget.rend(); ++next) path.Append(*next);
  return path.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(path));
}
