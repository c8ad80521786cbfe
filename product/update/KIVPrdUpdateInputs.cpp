#include "product/update/KIVPrdUpdateInputs.h"

#include <algorithm>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVDownCast.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/update/KIVPrdLightUpdate.h"

namespace {

/// Whether the shapes of the reference are loaded. With the cache on, they are in edit mode only.
bool AreShapesLoaded(KIVIProduct_var reference) {
  if (KIVPrdSettings::IsCacheOn() == 0) return true;
  KIVUnicodeString mode;
  return SUCCEEDED(KIVPrdWorkModeServices::CurrentWorkMode(mode, reference)) && mode == "EditMode";
}

/// Whether the assembly is flexible. A product without components is rigid unless it was made
/// flexible. Most products are such, and no KIVIBlockMovable extension is made to ask them.
bool IsSoft(const KIVIProduct_var& product) {
  const bool hasComponents =
      KIVISpecAttrAccess_var(product)->HasValue(kPrdKeys.ASMPRODUCT_Component);
  const auto movable =
      hasComponents ? KIVIBlockMovable_var(product) : KIVIBlockMovable_var::Existing(product);
  return movable && movable->IsSoft();
}

/// Whether the component shows the state of a stored one.
bool IsCopyInRigidAssembly(const KIVIProduct_var& component) {
  if (!KIVSpecCopies::IsCopy(KIVISpecObject_var(component))) return false;
  const KIVIProduct_var father = component->GetFatherProduct();
  return father && !IsSoft(father);
}

/// Appends the shapes that can be reached now. Answers how many the representation has, at least 1.
int ListShapes(const KIVIPrdRepresentation_var& representation,
               KIVListValKIVBaseUnknown_var& shapes) {
  if (!representation || FAILED(KIVPrdRepServices::ListShapeAndRoots(representation, shapes))) {
    return 1;
  }
  const KIVIPrsRep_var stored(representation);
  return stored ? std::max(stored->GetCount(), 1) : 1;
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdUpdateInputs, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVAsmPartUpdtCalls, KIVPrdUpdateInputs)

KIVPrdUpdateInputs_var KIVPrdUpdateInputs::Of(const KIVIProduct_var& product) {
  const KIVPrdUpdateInputs_var inputs =
      KIVDownCast<KIVPrdUpdateInputs>(KIVAsmPartUpdtCalls_var(product).Get());
  inputs->ForgetUnloadedInputs();
  if (!inputs->m_isComplete) inputs->InitiateModelForIsUpToDate();
  return inputs;
}

void KIVPrdUpdateInputs::SetFollowingItsRef(bool follow) {
  ForgetUnloadedInputs();
  if (follow) {
    if (m_isFollowing || !FindsReference()) return;
    const bool isReferenceUpToDate = m_reference->IsUpToDate();
    // Here the mark is an edit. That of FollowItsRef is none.
    if (!isReferenceUpToDate) KIVISpecObject_var(this)->SetUpToDate(0);
    FollowItsRef(isReferenceUpToDate);
  } else if (m_reference) {
    const KIVISpecObject_var feature(this);
    const auto isUpToDate = KIVPrdLightUpdate::IsItselfUpToDate;
    if (m_isFollowing && !(isUpToDate(m_reference) && isUpToDate(feature)) &&
        !IsCopyInRigidAssembly(feature)) {
      // Without the link, nothing but a mark tells that the instance waits for an update.
      const KIVSpecUpkeepScope noUndoStep;
      KIVSpecMarkAsFound(feature, false);
    }
    feature->RemoveINObject(m_reference);
    if (std::exchange(m_isFollowing, false)) m_lastSeenStamp = m_reference->GetUpdateStamp();
  }
}

void KIVPrdUpdateInputs::FollowItsRef(bool isReferenceUpToDate) {
  ForgetUnloadedInputs();
  if (m_isFollowing || !FindsReference()) return;
  const KIVISpecObject_var feature(this);
  const int stamp = m_reference->GetUpdateStamp();
  // When an undo or redo has brought the product back, the reference is an input still. The product
  // itself then tells apart an update that it has missed, and one that it had seen and that was
  // undone and redone.
  const bool hasMissedUpdate = m_lastSeenStamp && KIVSpecIsLater(stamp, *m_lastSeenStamp) &&
                               !KIVSpecIsLater(feature->GetUpdateStamp(), stamp) &&
                               !(KIVSpecListInputs(feature).Locate(m_reference) &&
                                 KIVPrdLightUpdate::IsItselfUpToDate(feature));
  StrongAddINObject(m_reference, !hasMissedUpdate);
  if (!isReferenceUpToDate) {
    feature->ActiveUpdate();
    KIVSpecMarkAsFound(feature, false);  // the next load finds the same again
  }
  m_lastSeenStamp.reset();
  m_isFollowing = true;
  KIVSpecCopies::SingleOut(feature);  // an unload has to find it
}

bool KIVPrdUpdateInputs::FindsReference() {
  if (!m_reference) m_reference = KIVIProduct_var(this)->GetReferenceProduct();
  return m_reference != nullptr;
}

bool KIVPrdUpdateInputs::NeedToFollowItsRef(std::optional<bool> isFatherSoft) {
  const KIVIProduct_var product(this);
  if (!KIVPrdGhostServices::IsActive(product) || IsSoft(product)) return false;

  const KIVIProduct_var father = product->GetFatherProduct();
  if (!father || SUCCEEDED(father->IsReference())) return father != nullptr;
  return isFatherSoft ? *isFatherSoft : IsSoft(father);
}

void KIVPrdUpdateInputs::ReinitModelForIsUpToDate() {
  const KIVIProduct_var iProd(this);
  KIV_ASSERT(NULL_var != iProd);
  if (!m_isComplete) return;

  const bool wasFollowing = m_isFollowing;
  InitiateModelForIsUpToDate();
  if (!wasFollowing || m_isFollowing) return;

  // This product no longer goes out of date with its reference. Its father may now have to go out
  // of date with the father's own reference, so the father finds its inputs again.
  if (const auto father = KIVAsmPartUpdtCalls_var::Existing(iProd->GetFatherProduct())) {
    father->ReinitModelForIsUpToDate();
  }
}

// An input that was closed and opened again is a new object. The old one is removed here, and the
// new one registered later.
void KIVPrdUpdateInputs::ForgetUnloadedInputs() {
  if (m_reference && m_reference->IsNull()) {
    KIVISpecObject_var(this)->RemoveINObject(std::exchange(m_reference, nullptr));
    m_isFollowing = m_isComplete = false;
  }
  if (DropShapesIf([](const KIVISpecObject_var& shape) { return shape->IsNull(); })) {
    m_isComplete = false;
  }
}

/// Removes the shapes for which `isStale` is true. False when there was none.
template <class Condition>
bool KIVPrdUpdateInputs::DropShapesIf(Condition isStale) {
  const int before = m_shapes.Size();
  for (int position = before; position >= 1; --position) {
    if (!isStale(m_shapes[position])) continue;
    KIVISpecObject_var(this)->RemoveINObject(m_shapes[position]);
    m_shapes.RemovePosition(position);
  }
  return m_shapes.Size() < before;
}

HRESULT KIVPrdUpdateInputs::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) {
    SetFollowingItsRef(false);
    m_reference = nullptr;
  }
  if (to != KIVComponentLive) {
    // The reference of a removed product stays an input, with the stamp that the product has seen.
    // So the product hears of it again as soon as an undo or redo brings the product back. The next
    // test finds what has changed meanwhile.
    if (std::exchange(m_isFollowing, false)) m_lastSeenStamp = m_reference->GetUpdateStamp();
    (void)DropShapesIf([](auto&) { return true; });
    m_isComplete = false;
  }
  return KIVAsmPartUpdtCalls::ChangeComponentState(from, to, context);
}

void KIVPrdUpdateInputs::InitiateModelForIsUpToDate() {
  m_isComplete = true;  // set first, since testing an input can call this function again
  const KIVIProduct_var product(this);
  m_isComplete = SUCCEEDED(product->IsReference()) ? InitiateReferenceForIsUpToDate(product)
                                                   : InitiateInstanceForIsUpToDate(product);
}

// This function and the next one update the list of inputs. Inputs that are still valid keep their
// stamps. They return false when an input is not loaded; the next test then tries again.
bool KIVPrdUpdateInputs::InitiateInstanceForIsUpToDate(const KIVIProduct_var& instance) {
  const KIVISpecObject_var reference = instance->GetReferenceProduct();
  if (reference != m_reference) {
    SetFollowingItsRef(false);
    m_reference = reference;
    m_lastSeenStamp.reset();
  }
  const KIVISpecObject_var feature(instance);
  if (!reference || !NeedToFollowItsRef()) {
    SetFollowingItsRef(false);
  } else if (!m_isFollowing) {
    // The instance gets no mark, which an undo would leave there: each question compares it with
    // its reference. But those who compute with it have heard of nothing yet.
    const bool isReferenceUpToDate = reference->IsUpToDate();
    FollowItsRef(/*isReferenceUpToDate=*/true);
    if (!isReferenceUpToDate) {
      const KIVSpecUpkeepScope noUndoStep;
      feature->ActiveUpdate();
      KIVSpecMarkObservers(feature);
    }
  }
  // A copy in a rigid assembly is out of date when the stored component that it shows is. So the
  // inputs of the stored component are found too, for it to go out of date with its reference.
  if (!m_isFollowing && KIVSpecCopies::IsCopy(feature)) Of(feature->GetReference());
  return reference != nullptr;
}

bool KIVPrdUpdateInputs::InitiateReferenceForIsUpToDate(const KIVIProduct_var& reference) {
  int expected = 0;
  KIVListValKIVBaseUnknown_var shapes;
  if (reference->IsAssociatedToShape(-1)) {
    if (!AreShapesLoaded(reference)) return false;
    for (const KIVBaseUnknown_var& each : PrdRepsIn(PrdMainBagOf(reference))) {
      expected += ListShapes(each, shapes);
    }
  }
  DropShapesIf([&](const KIVISpecObject_var& shape) { return !shapes.Locate(shape); });
  for (const KIVISpecObject_var shape : shapes) {
    if (!shape || m_shapes.Locate(shape)) continue;
    m_shapes.Append(shape);
    StrongAddINObject(shape, shape->IsUpToDate());
  }
  return expected == m_shapes.Size();
}

void KIVPrdUpdateInputs::StrongAddINObject(const KIVISpecObject_var& input, bool isUpToDate) {
  const KIVISpecObject_var feature(this);
  if (!isUpToDate) {
    feature->ActiveUpdate();
    feature->SetUpToDate(0);
  }
  feature->AddINObject(input);
}
