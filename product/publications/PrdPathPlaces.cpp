/*
 * Finds how far a path of names can be walked, and records the targets that list an object and the
 * one product at which it waits, so that Leave, given the same object, can undo both.
 */
#include "product/publications/PrdPathPlaces.h"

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
  // The list counts from 1, so this is the last product; an empty walk stays at the start.
  reach.product = products.IsEmpty() ? from : KIVIProduct_var(products[products.Size()]);
  return reach;
}

bool PrdPathReach::IsFinal() const {
  const KIVNoLoadScope noLoad;
  const KIVIPrdGhost_var ghost(product);
  return ghost && ghost->IsActiveInStructure() && product->GetReferenceProduct();
}

void PrdPathPlaces::Register(KIVBaseUnknown* object, const KIVIPrdInverseLink_var& target,
                             int depth) {
  // A repeated target keeps the depth of its first registration.
  if (!target || std::ranges::find(m_targets, target) != m_targets.end()) return;
  target->RemoveInverseLink(object);  // otherwise the target could list it twice
  target->AddInverseLink(object, depth);
  m_targets.push_back(target);
}

void PrdPathPlaces::Wait(KIVBaseUnknown* object, const KIVIPrdTempoInverseLink_var& product) {
  m_waitsAt = product;
  if (product) (void)product->AddTempoInverseLink(object);
}

void PrdPathPlaces::Leave(KIVBaseUnknown* object) {
  // Each member is emptied before its calls, so the loop runs over its own list even if a call
  // registers the object anew.
  for (const auto& target : std::exchange(m_targets, {})) target->RemoveInverseLink(object);
  if (const auto product = std::exchange(m_waitsAt, nullptr)) {
    (void)product->RemoveTempoInverseLink(object);
  }
}
