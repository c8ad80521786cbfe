/*
 * Renews the stamps of products that are out of date although nothing below them has to be
 * computed. CheckUpdate leads from an instance to its reference and from a reference to its
 * components; on the way back, CheckItself renews a feature once what lies below it has passed.
 * Answers for references stay in m_answers for the life of the object, so later edits need a new
 * object. ListPlacesWithWork starts instead from the features that are out of date, and so tells
 * whether a walk is worth its time.
 */
#include "product/update/KIVPrdLightUpdate.h"

#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVError.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/update/PrdUpdateProviders.h"

namespace {

KIVUnicodeString LowestWorkModeOf(const KIVIProduct_var& product) {
  KIVUnicodeString mode;
  return SUCCEEDED(KIVPrdWorkModeServices::MinimalWorkMode(mode, product)) ? mode : "";
}

/// Whether the shapes of the reference are up to date. Shapes that are not loaded do not count.
bool IsMyShapeUpToDate(const KIVIProduct_var& reference) {
  if (!reference->IsAssociatedToShape(-1)) return true;
  const KIVUnicodeString mode = LowestWorkModeOf(reference);
  if (mode != "EditMode" && mode != "BRepMode") return true;

  for (const KIVIPrdRepresentation_var representation : PrdRepsIn(PrdMainBagOf(reference))) {
    KIVListValKIVBaseUnknown_var shapes;
    // A representation that cannot list its shapes is skipped, so a failure here does not hold
    // back the light update.
    if (FAILED(KIVPrdRepServices::ListShapeAndRoots(representation, shapes))) continue;
    for (const KIVISpecObject_var shape : shapes) {
      if (shape && !shape->IsUpToDate()) return false;
    }
  }
  return true;
}

// Asks the discipline itself first, then the constraint behind each connection. A missing
// discipline, a failed listing or a connection without a constraint counts as nothing to compute.
bool AreMyCstUpToDate(const KIVIProduct_var& reference) {
  const KIVIPrdDiscipline_var geometry = reference->GetDiscipline("ASMGEOMETRY", 0);
  if (!geometry) return true;
  if (!KIVISpecObject_var(geometry)->IsUpToDate()) return false;

  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (FAILED(geometry->ListConnections(list, "KIVIConnection"))) return true;
  for (const KIVIConnection_var connection : TakeList(list)) {
    KIVISpecObject_var constraint;
    if (FAILED(FromConnectionToShape(connection, constraint)) || !constraint) continue;
    if (!constraint->IsUpToDate()) return false;
  }
  return true;
}

void UpdatePublications(const KIVISpecObject_var& reference) {
  PrdForEachUpdateProvider(reference,
                           [&](auto& provider) { provider->Update(reference, nullptr); });
}

void RenewStamp(const KIVISpecObject_var& feature) {
  auto* const base = KIVDownCast<KIVSpecObjectExt>(feature.Get());
  try {
    // The qualified call runs the Update of KIVSpecObjectExt itself and passes by overrides in
    // derived classes. IsItselfUpToDate tests in the same way, so the two agree.
    base ? base->KIVSpecObjectExt::Update(nullptr) : feature->Update();
  } catch (const KIVThrownError&) {
    // The feature stays out of date. When the user updates it, the error is shown.
  }
}

}  // namespace

bool KIVPrdLightUpdate::IsItselfUpToDate(const KIVISpecObject_var& feature) {
  auto* const base = KIVDownCast<KIVSpecObjectExt>(feature.Get());
  return base ? base->KIVSpecObjectExt::IsUpToDate(nullptr) : feature->IsUpToDate();
}

bool KIVPrdLightUpdate::CheckUpdate(const KIVISpecObject_var& feature) {
  if (!feature) return false;
  const KIVIProduct_var product(feature);
  if (!product) return CheckItself(feature, nullptr);
  if (FAILED(product->IsReference())) {
    // The reference comes first: while it is out of date, the instance keeps its old stamp.
    return CheckRefUpdate(feature) && CheckItself(feature, product);
  }

  // The answer is false at first. So the check ends when references of a damaged file contain each
  // other.
  const auto [entry, isNew] = m_answers.try_emplace(product, false);
  // The recursion adds entries to m_answers. A rehash invalidates iterators of an unordered_map
  // but not references to its elements, so `answer` stays valid where `entry` may not. With A in B
  // and B in A, the inner question for A reads false, so B and then A are answered false.
  bool& answer = entry->second;
  if (isNew) answer = CheckReference(product) && CheckItself(feature, product);
  return answer;
}

std::vector<KIVIProduct_var> KIVPrdLightUpdate::ListPlacesWithWork() const {
  std::unordered_map<KIVIProduct_var, bool> waits;
  std::vector<KIVIProduct_var> places;
  for (const KIVIProduct_var product : KIVSpecListOutOfDate("KIVIProduct")) {
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (!reference) continue;
    const auto [entry, isNew] = waits.try_emplace(reference);
    if (isNew) {
      entry->second =
          IsLocked(reference) || !IsMyShapeUpToDate(reference) || !AreMyCstUpToDate(reference);
    }
    if (entry->second) continue;
    // An instance is reported through the assembly that holds it. Five such instances in one
    // assembly yield that assembly five times; RootsAbove in the listener drops the repeats.
    const KIVIProduct_var place = product == reference ? product : product->GetFatherProduct();
    if (place && SUCCEEDED(place->IsReference())) places.push_back(place);
  }
  return places;
}

bool KIVPrdLightUpdate::IsLocked(const KIVIProduct_var& reference) const {
  // An entry counts only while the reference is out of date. After a full update it can stay in
  // the set without effect.
  return m_locked.contains(reference) && !KIVISpecObject_var(reference)->IsUpToDate();
}

bool KIVPrdLightUpdate::CheckReference(const KIVIProduct_var& reference) {
  if (IsLocked(reference)) return false;
  // Runs before the shape test, so components get their stamps renewed even when the reference has
  // shapes to compute.
  const bool areChildrenUpToDate = CheckChildrenUpdate(reference);
  return IsMyShapeUpToDate(reference) && areChildrenUpToDate && AreMyCstUpToDate(reference);
}

// Whether all components are up to date. Checks each of them, also after one has failed.
bool KIVPrdLightUpdate::CheckChildrenUpdate(const KIVIProduct_var& reference) {
  bool areUpToDate = true;
  for (const KIVIProduct_var& child : PrdListChildren(reference)) areUpToDate &= CheckUpdate(child);
  return areUpToDate;
}

bool KIVPrdLightUpdate::CheckRefUpdate(const KIVISpecObject_var& instance) {
  if (const KIVISpecObject_var reference = instance->GetReference()) {
    const KIVIProduct_var product(reference);
    if (!product) return false;
    return SUCCEEDED(product->IsReference()) ? CheckUpdate(reference) : IsItselfUpToDate(reference);
  }
  if (!m_isForced || !IsNotLoadedBecauseOfNewVisuMode(instance)) return false;
  if (!IsItselfUpToDate(instance)) instance->SetUpToDate(1);
  return true;
}

bool KIVPrdLightUpdate::CheckItself(const KIVISpecObject_var& feature,
                                    const KIVIProduct_var& product) {
  static const KIVUnicodeString kDiscipline = "ASMDISCIPLINE";
  if (product) {
    const KIVISpecObject_var discipline = product->GetDiscipline(kDiscipline, 0);
    if (discipline && !discipline->IsUpToDate()) return false;
  }
  if (IsItselfUpToDate(feature)) return true;

  const bool isReference = product && SUCCEEDED(product->IsReference());
  if (product) UpdateConnectors(product);
  if (isReference) UpdatePublications(feature);
  RenewStamp(feature);
  if (isReference) m_locked.erase(product);
  // RenewStamp swallows errors, so the state is read again and not assumed.
  return IsItselfUpToDate(feature);
}

void KIVPrdLightUpdate::UpdateConnectors(const KIVIProduct_var& product) {
  const auto connectors = TakeList(GetConnectorsFromProduct(product));
  if (connectors.IsEmpty() || LowestWorkModeOf(product) != "EditMode") return;
  // The answers are dropped: a connector that stays out of date does not hold back the product.
  for (const KIVBaseUnknown_var& connector : connectors) CheckUpdate(connector);
}
