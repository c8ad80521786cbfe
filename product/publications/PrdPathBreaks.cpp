/*
 * Finds how far a path of names can be walked, registers an object at the product where it stops,
 * and remembers that product so that Clear can unregister the object there.
 */
#include "product/publications/PrdPathBreaks.h"

#include <algorithm>
#include <utility>

#include "platform/document/KIVNoLoadScope.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/model/PrdLists.h"
#include "product/publications/PrdPublicationPaths.h"

PrdPathReach PrdPathReach::Of(KIVIProduct_var from, KIVUnicodeString path) {
  PrdPathReach reach;
  KIVUnicodeString publicName;
  KIVListValKIVBaseUnknown_var* walked = nullptr;
  (void)FromStringPathToPublicName(from, path, publicName, walked, reach.depth);
  const KIVListValKIVBaseUnknown_var products = TakeList(walked);
  reach.product = products.IsEmpty() ? from : KIVIProduct_var(products[products.Size()]);
  return reach;
}

bool PrdPathReach::IsFinal() const {
  // Without this scope the question itself could load what it asks about.
  const KIVNoLoadScope noLoad;
  const KIVIPrdGhost_var ghost(product);
  return ghost && ghost->IsActiveInStructure() && product->GetReferenceProduct();
}

void PrdPathBreaks::Add(KIVBaseUnknown* object, const PrdPathReach& reach) {
  const auto isThere = [&](const auto& each) { return each == reach.product; };
  // A product that is already listed keeps the depth of its first entry.
  if (!reach.product || std::ranges::any_of(m_products, isThere)) return;
  m_products.emplace_back(reach.product)->AddInverseLink(object, reach.depth);
}

void PrdPathBreaks::Clear(KIVBaseUnknown* object) {
  // Empties the member first, so that nothing a call does to it disturbs the loop.
  for (const auto& product : std::exchange(m_products, {})) product->RemoveInverseLink(object);
}
