#include "product/model/KIVPrdModelServices.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdHandOver.h"

namespace {

/// The feature from which this one was made. It is one step nearer to the reference product.
KIVISpecObject_var FeatureReference(const KIVISpecObject_var& feature) {
  return feature ? feature->GetReference() : nullptr;
}

KIVISpecAttribute_var PositionAttribute(const KIVProductExtCalls_var& product) {
  if (!product || product->GetPrdVersion() != KIVPrdVersion3) return nullptr;
  static const KIVUnicodeString kPosition = "_Position";
  return KIVSpecStructure::AttributeOf(PrdMainBagFeatureOf(product), kPosition);
}

bool HasPositionInBag(const KIVProductExtCalls_var& product) {
  const KIVPrdVersionInfo version = product ? product->GetPrdVersion() : KIVPrdVersion1;
  return version == KIVPrdVersion3 || version == KIVPrdVersionUnknown;
}

/// The type of the bag tells the version of the product. So the bag of each component needs no
/// extension for this question.
void GivePositionIn(const KIVBaseUnknown* bag, KIVISpecAttrAccess_var& access,
                    KIVISpecAttrKey_var& key) {
  access = bag;
  const bool isCurrent = access && access->HasAttribute(kPrdKeys.PRDBAGREP_Position);
  key = isCurrent ? kPrdKeys.PRDBAGREP_Position : kPrdKeys.PRDBAGOFREPS_Position;
}

/// The product whose position a move of `product` changes. Goes from the father to the father's
/// reference, to the reference of that, and so on, and finds in each the component that `product`
/// shows. Answers the first of these that has a position of its own, or else the last.
KIVIProduct_var MovableProduct(KIVIProduct* product) {
  KIVIProduct_var movable;
  for (KIVISpecObject_var context = FeatureReference(product->GetFatherProduct()); context;
       context = context->GetReference()) {
    const KIVIProduct_var counterpart = product->FindInstance(context);
    if (!counterpart) break;
    movable = counterpart;
    if (KIVIBlockMovable_var(movable)->IsLocal()) break;
  }
  return movable;
}

}  // namespace

// Positions

HRESULT KIVPrdModelServices::GetPositionAccess(const KIVIProduct_var& product,
                                               KIVISpecAttrAccess_var& access,
                                               KIVISpecAttrKey_var& key) {
  if (HasPositionInBag(product)) GivePositionIn(PrdMainBagFeatureOf(product), access, key);
  return S_OK;
}

HRESULT KIVPrdModelServices::GetPositionToRead(const KIVIProduct_var& product,
                                               KIVISpecAttrAccess_var& access,
                                               KIVISpecAttrKey_var& key) {
  if (HasPositionInBag(product)) GivePositionIn(PrdMainBagToRead(product), access, key);
  return S_OK;
}

HRESULT KIVPrdModelServices::GetPositionAttr(KIVIProduct* product, KIVISpecAttribute*& attribute) {
  attribute = nullptr;
  return product ? PrdHandOver(PositionAttribute(product), attribute) : E_POINTER;
}

HRESULT KIVPrdModelServices::GetObservablePositionAttr(KIVIProduct* product,
                                                       KIVISpecAttribute*& attribute) {
  attribute = nullptr;
  if (!product) return E_POINTER;
  const KIVIProduct_var father = product->GetFatherProduct();
  const KIVIProduct_var reference = father ? father->GetReferenceProduct() : nullptr;
  // A component of a reference inherits no position, so only its own can change.
  const bool isOwn = (father && father == reference) || KIVIBlockMovable_var(product)->IsLocal();
  if (isOwn) return PrdHandOver(PositionAttribute(product), attribute);
  KIVIProduct_var movable = MovableProduct(product);
  if (!movable && reference) movable = product->FindInstance(reference);
  return PrdHandOver(PositionAttribute(movable), attribute);
}

HRESULT KIVPrdModelServices::RemoveOldObservablePositionAttr(KIVIProduct* product,
                                                             KIVISpecObject* observer) {
  if (!product) return E_POINTER;
  const KIVISpecObject_var feature(product);
  if (!feature) return E_NOINTERFACE;
  for (const KIVISpecObject_var& observed : {feature, feature->GetReference()}) {
    if (const KIVISpecAttribute_var position = PositionAttribute(observed)) {
      (void)KIVSpecRemoveINAttribute(observer, position->GetHolder(), position->GetKey());
    }
  }
  return S_OK;
}

// Whose position counts

HRESULT KIVPrdModelServices::GetMovableProduct(KIVIProduct* product, KIVIProduct*& movable) {
  movable = nullptr;
  return product ? PrdHandOver(MovableProduct(product), movable) : E_POINTER;
}

HRESULT KIVPrdModelServices::GetRightMovableProduct(KIVIProduct* product, KIVIProduct*& movable) {
  movable = nullptr;
  if (!product) return E_FAIL;
  KIVIBlockMovable_var father = product->GetFatherProduct();
  if (father && father->IsSoft()) return PrdHandOver<KIVIProduct>(product, movable);

  // Below a rigid father the position belongs to the father's reference. Goes from the father and
  // the product to their references, in step.
  KIVISpecObject_var counterpart(product);
  while (father && !father->IsSoft()) {
    if (SUCCEEDED(KIVIProduct_var(father)->IsReference())) {
      return PrdHandOver<KIVIProduct>(counterpart, movable);
    }
    father = FeatureReference(father);
    if (const KIVISpecObject_var element = FeatureReference(counterpart)) counterpart = element;
  }
  return E_FAIL;
}

HRESULT KIVPrdModelServices::GetOverloadedMovableProduct(KIVIProduct* product,
                                                         KIVIProduct*& movable) {
  movable = nullptr;
  if (!product) return E_FAIL;
  if (SUCCEEDED(product->IsReference())) return PrdHandOver<KIVIProduct>(product, movable);
  for (KIVIBlockMovable_var candidate(product); candidate;
       candidate = FeatureReference(candidate)) {
    if (candidate->IsSoft()) return PrdHandOver<KIVIProduct>(candidate, movable);
  }
  return E_FAIL;
}

// Local instantiation

HRESULT KIVPrdModelServices::ForceInstanciateBagRep(const KIVISpecObject_var& feature) {
  const KIVISpecAttrAccess_var values(feature);
  if (!values) return E_FAIL;
  const KIVISpecObject_var father = feature->GetFather();
  const KIVIProduct_var fatherProduct(father);
  if (!fatherProduct || FAILED(fatherProduct->IsReference())) {
    (void)values->InstanciateLocally(kPrdKeys.ASMPRODUCT_BagRepsList);
  }
  return father ? S_OK : E_FAIL;
}
