// Representations by name and mode. A change is made on the product's reference, so all its
// instances show it. A question is answered from the bags that this product shows.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVError.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdStartUpNames.h"
#include "product/object/KIVProductExt.h"

namespace {

// IsAssociatedToShape takes this name and kAny alike as a question for whatever shape there is.
// MasterShapeRepOf knows kDefault but not kAny, so a caller that wants kAny there has to translate
// it first.
constexpr const char* kDefault = "Default";
constexpr const char* kAny = "Any";
/// The default representation of a bag has this name.
constexpr const char* kMaster = "Master3D";

/// A product of version 1 or 2 has one shape, in its geometry discipline. Answers the feature that
/// points at it. Empty when the product has no shape, or when `name` is that of another one.
KIVISpecAttrAccess_var MasterShapeRepOf(KIVProductExt& product, const KIVUnicodeString& name,
                                        KIVRepMode mode, bool variant, bool createDiscipline) {
  const KIVPrdVersionInfo version = product.GetPrdVersion();
  // Callers come here for every version other than 3. A product that is of neither version 1 nor 2
  // gets the empty answer, which they turn into E_FAIL.
  if (version != KIVPrdVersion1 && version != KIVPrdVersion2) return nullptr;
  // The single shape can only be reached in 3D, with a nonzero variant, and under "Default" or
  // "Master3D". "Any" is turned away like an unknown name.
  if (mode != KIVRep3D || !variant || (name != kDefault && name != kMaster)) return nullptr;

  // With createDiscipline false, a mere test does not ask for a discipline to be made.
  // IsAssociatedToShape passes false, GetShapeRep passes true.
  const KIVISpecAttrAccess_var geometry = product.GetDiscipline(ASMGEOMETRY, createDiscipline);
  const KIVISpecAttrAccess_var master =
      geometry ? geometry->GetSpecObject(kPrdKeys.ASMGEOMETRY_MasterShapeRep) : nullptr;
  // A master feature whose shape attribute has no value counts as no shape.
  return master && master->HasValue(kPrdKeys.ASMSHAPEREP_Shape) ? master : nullptr;
}

KIVIPrdRepresentation_var FindRep(const KIVIProduct_var& product, const KIVUnicodeString& name,
                                  KIVRepMode mode, bool variant) {
  // Stays empty when there is no bag or the bag finds nothing. The result of GetRep is not looked
  // at, so callers test the handle.
  KIVIPrdRepresentation_var representation;
  if (const KIVIProductRep_var bag = GetBagOfReps(product, mode, variant, /*create=*/0)) {
    bag->GetRep(name, representation, /*fallback=*/1);
  }
  return representation;
}

}  // namespace

// Changes

int KIVProductExt::AddShapeRepresentation(const KIVUnicodeString& type,
                                          const KIVUnicodeString& path,
                                          const KIVUnicodeString& name, const KIVRepMode& mode,
                                          unsigned char variant) {
  // The shape is null here, and type and path describe it. The overload below does the reverse: it
  // passes a shape with empty type and path.
  return _AddShapeRepresentation(nullptr, type, path, name, mode, variant);
}

int KIVProductExt::AddShapeRepresentation(const KIVILinkableObject_var& shape,
                                          const KIVUnicodeString& name, const KIVRepMode& mode,
                                          unsigned char variant) {
  return _AddShapeRepresentation(shape, "", "", name, mode, variant);
}

int KIVProductExt::_AddShapeRepresentation(KIVILinkableObject_var shape,
                                           const KIVUnicodeString& type,
                                           const KIVUnicodeString& path,
                                           const KIVUnicodeString& name, KIVRepMode mode,
                                           unsigned char variant) {
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  // Asked before GetBagOfReps, which may create a bag, so that a refused command leaves the list
  // of bags as it was.
  if (const KIVError_var error = PrdObjectionToCommand(this, "ManageRep")) {
    (void)KIVPrdPrivateServices::ReportError(nullptr, error);
    return static_cast<int>(KIVError::GetReturn(KIVReturnError, error));
  }

  const KIVIProductRep_var bag = GetBagOfReps(reference, mode, variant, /*create=*/1);
  if (!bag) return 0;
  const bool isAdded = SUCCEEDED(bag->AddShape(shape, type, path, name, /*force=*/1));
  // Only "Master3D" becomes the default on being added. A shape added as, say, "Side" leaves the
  // choice of default to the bag.
  if (isAdded && name == kMaster) (void)bag->SetDefaultRep(name);  // a part keeps no default
  // Declared even when AddShape fails, because create=1 above may already have put a new bag into
  // the list.
  PrdDeclareListChange(KIVISpecAttrAccess_var(reference), kPrdKeys.ASMPRODUCT_BagRepsList);
  return isAdded;
}

HRESULT KIVProductExt::SetDefaultRep(const KIVUnicodeString& name, const KIVRepMode& mode,
                                     unsigned char variant) {
  if (KIVPrdIsAProductFromKIVPart(this)) {
    return PrdRefuseNaming(Self(), "ProductERR_838");
  }
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  const KIVIProductRep_var bag =
      GetBagRepFeature(reference, mode, variant, /*create=*/0, /*ownOnly=*/0);
  if (!bag) return PrdRefuseOn(Self(), "ProductERR_837", name);
  // The default is read before and after the change, and the handles are compared. Setting "A"
  // when "A" is already the default gives equal handles, so FollowRepChange is not called.
  KIVIPrdRepresentation_var before, after;
  (void)bag->GetDefaultRep(before);
  // Has to come before SetDefaultRep, while the former state is still there to be recorded.
  RecordRepChange();
  const HRESULT result = bag->SetDefaultRep(name);
  (void)bag->GetDefaultRep(after);
  if (after != before) FollowRepChange();
  return FAILED(result) ? PrdRefuseOn(Self(), "ProductERR_837", name) : result;
}

// The number is ignored: whatever is passed, the default 3D shape is removed and the result is
// dropped.
void KIVProductExt::RemoveShapeRep(int) { (void)RemoveShapeRep(kDefault, KIVRep3D, 1); }

/// Removes the shape from the main bag and ignores the mode, as callers expect.
HRESULT KIVProductExt::RemoveShapeRep(const KIVUnicodeString& name, const KIVRepMode&,
                                      unsigned char) {
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  const KIVIProductRep_var bag = PrdMainBagOf(reference);
  if (!bag) return S_OK;
  KIVIPrdRepresentation_var left;  // a name that does not exist counts as removed
  if (const HRESULT result = bag->RemoveShape(name);
      FAILED(result) && bag->GetRep(name, left, /*fallback=*/1)) {
    return result;
  }

  // The instances are redrawn from here only when this product has no 3D shape left. While another
  // one remains, this call is skipped.
  if (FAILED(IsAssociatedToShape(kAny, KIVRep3D, 1))) PrdRedrawInstances(reference);
  return S_OK;
}

// Questions

HRESULT KIVProductExt::GetDefaultRepName(KIVUnicodeString& name, const KIVRepMode& mode,
                                         unsigned char variant) {
  const KIVIProductRep_var bag =
      GetBagOfReps(PrdLoadedReferenceOf(this), mode, variant, /*create=*/0);
  KIVIPrdRepresentation_var representation;
  const HRESULT result = bag ? bag->GetDefaultRep(representation) : E_FAIL;
  // Written on success only, so after a failure the caller's string keeps its former value.
  if (SUCCEEDED(result)) name = representation->GetName();
  return result;
}

int KIVProductExt::IsAssociatedToShape(int index) {
  // 0 asks for "Default", -1 and 1 ask for "Any", and a number such as 2 answers 0. The overload
  // below treats both names alike, so the three valid numbers give the same answer.
  if (index < -1 || index > 1) return 0;
  return SUCCEEDED(IsAssociatedToShape(index == 0 ? kDefault : kAny, KIVRep3D, 1));
}

HRESULT KIVProductExt::IsAssociatedToShape(const KIVUnicodeString& name, const KIVRepMode& mode,
                                           unsigned char variant) {
  const bool takesAny = name == kAny || name == kDefault;
  if (GetPrdVersion() != KIVPrdVersion3) {
    // MasterShapeRepOf would reject "Any", so it is replaced by "Default". A specific name is
    // passed on and matches only if it is "Master3D".
    const KIVUnicodeString wanted = takesAny ? KIVUnicodeString(kDefault) : name;
    return MasterShapeRepOf(*this, wanted, mode, variant, false) ? S_OK : E_FAIL;
  }
  const KIVIProductRep_var bag = GetBagOfReps(this, mode, variant, /*create=*/0);
  // A bag can exist and hold nothing. Without the test of its size, "Any" would be answered with
  // S_OK for an empty bag.
  if (!bag || bag->GetSize() == 0) return E_FAIL;
  return takesAny ? S_OK : bag->IsAssociated(name);
}

KIVILinkableObject_var KIVProductExt::GetShapeRep(int) {
  KIVILinkableObject_var shape;
  (void)GetShapeRep(shape, kDefault, KIVRep3D, 1, /*load=*/0);
  return shape;
}

HRESULT KIVProductExt::GetShapeRep(KIVILinkableObject_var& shape, const KIVUnicodeString& name,
                                   const KIVRepMode& mode, unsigned char variant,
                                   unsigned char load) {
  // Cleared first, so that no failure leaves the caller with the shape of an earlier call.
  shape = nullptr;
  // in any other mode, the shape would not be found
  if (load) (void)KIVPrdWorkModeServices::ChangeWorkMode("EditMode", this);
  if (GetPrdVersion() != KIVPrdVersion3) {
    // The name goes in untranslated, so "Any" fails here although IsAssociatedToShape accepts it
    // for the same product.
    const KIVISpecAttrAccess_var master = MasterShapeRepOf(*this, name, mode, variant, true);
    if (!master) return E_FAIL;
    shape = master->GetObject(kPrdKeys.ASMSHAPEREP_Shape);
    return S_OK;
  }
  if (const KIVIPrsRep_var representation = FindRep(this, name, mode, variant)) {
    // A representation can list several shapes, and the first one is the answer. Lists count from
    // 1, so the test for an empty list has to precede the access.
    const auto shapes = TakeList(representation->ListShapes());
    if (!shapes.IsEmpty()) shape = shapes[1];
  }
  return shape ? S_OK : PrdFailure();
}

HRESULT KIVProductExt::ListShapeRep(KIVListValKIVUnicodeString*& names, const KIVRepMode& mode,
                                    unsigned char variant) {
  names = nullptr;
  if (GetPrdVersion() != KIVPrdVersion3) return E_FAIL;
  const KIVIProductRep_var bag = GetBagRepFeature(this, mode, variant, /*create=*/0, /*ownOnly=*/0);
  if (bag) names = bag->ListShapeRep();
  // A list without names still counts as success; E_FAIL means that there was no list at all.
  return names ? S_OK : E_FAIL;
}

// Null for a product that is not of version 3 or has no bag, so callers must test the pointer
// before using it.
KIVListValKIVUnicodeString* KIVProductExt::ListAlternateShapeRep() {
  KIVListValKIVUnicodeString* names = nullptr;
  (void)ListShapeRep(names, KIVRep3D, 1);
  return names;
}

HRESULT KIVProductExt::GetRepresentation(KIVUnicodeString& name,
                                         KIVIPrdRepresentation_var& representation,
                                         const KIVRepMode& mode, unsigned char variant) {
  // Overwritten in any case: after a failure the caller's handle is empty. The name is only read,
  // although it is passed by a reference that is not const.
  representation = FindRep(this, name, mode, variant);
  return representation ? S_OK : PrdFailure();
}
