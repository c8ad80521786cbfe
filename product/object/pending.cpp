// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/object/KIVPrdConciliator.h"
#include "product/object/KIVProductExt.h"

// Registers the class as an implementation. Its constructor ignores the three objects it is given,
// so no state depends on them.
KIV_DEFINE_CLASS(KIVPrdConciliator, KIVBaseUnknown, KIVImplementation)

KIVPrdConciliator::KIVPrdConciliator(KIVBaseUnknown*, KIVBaseUnknown*, KIVBaseUnknown*) {}

// E_NOTIMPL counts as a failure for FAILED, so a caller can tell this answer from S_FALSE.
HRESULT KIVPrdConciliator::CheckRelation() { return E_NOTIMPL; }

HRESULT KIVPrdConciliator::Conciliate(unsigned char) { return E_NOTIMPL; }

// KIVProductExtReplace.cpp

int KIVProductExt::ReplaceProduct(const KIVIProduct_var&, const KIVIProduct_var&,
                                  KIVIProduct_var&) {
  // The third argument is a reference but is not written: the caller's handle keeps the value it
  // had before the call.
  return 0;
}

// KIVProductExtShape.cpp

int KIVProductExt::AddShapeRepresentation(const KIVUnicodeString&, const KIVUnicodeString&,
                                          const KIVUnicodeString&, const KIVRepMode&,
                                          unsigned char) {
  // The arguments are not read and the product stays as it was; the overload for a linkable object
  // does the same.
  return 0;
}

int KIVProductExt::AddShapeRepresentation(const KIVILinkableObject_var&, const KIVUnicodeString&,
                                          const KIVRepMode&, unsigned char) {
  return 0;
}

HRESULT KIVProductExt::SetDefaultRep(const KIVUnicodeString&, const KIVRepMode&, unsigned char) {
  return E_NOTIMPL;
}

// The name is left untouched along with the error, so it may be read only after a success.
HRESULT KIVProductExt::GetDefaultRepName(KIVUnicodeString&, const KIVRepMode&, unsigned char) {
  return E_NOTIMPL;
}

int KIVProductExt::IsAssociatedToShape(int) { return 0; }

// The two overloads answer differently: the one with an int gives 0, this one an error code.
HRESULT KIVProductExt::IsAssociatedToShape(const KIVUnicodeString&, const KIVRepMode&,
                                           unsigned char) {
  return E_NOTIMPL;
}

// Does nothing for any index, while the overload by name reports E_NOTIMPL.
void KIVProductExt::RemoveShapeRep(int) {}

HRESULT KIVProductExt::RemoveShapeRep(const KIVUnicodeString&, const KIVRepMode&, unsigned char) {
  return E_NOTIMPL;
}

// The null pointer becomes an empty handle, which callers can test like any other.
KIVILinkableObject_var KIVProductExt::GetShapeRep(int) { return nullptr; }

HRESULT KIVProductExt::GetShapeRep(KIVILinkableObject_var&, const KIVUnicodeString&,
                                   const KIVRepMode&, unsigned char, unsigned char) {
  return E_NOTIMPL;
}

// The list pointer is not set here. A caller that deletes it afterwards must have set it to null
// first.
HRESULT KIVProductExt::ListShapeRep(KIVListValKIVUnicodeString*&, const KIVRepMode&,
                                    unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVProductExt::GetRepresentation(KIVUnicodeString&, KIVIPrdRepresentation_var&,
                                         const KIVRepMode&, unsigned char) {
  return E_NOTIMPL;
}

// Null is not the same as an empty list: test the pointer before asking for its size.
KIVListValKIVUnicodeString* KIVProductExt::ListAlternateShapeRep() { return nullptr; }

// KIVProductExtActivation.cpp

unsigned char KIVProductExt::IsActive() { return m_isActive; }

// Leaves m_isActive alone, as SetInactive does, so IsActive gives the same answer before and after
// either call.
HRESULT KIVProductExt::SetActive() { return E_NOTIMPL; }

HRESULT KIVProductExt::SetInactive() { return E_NOTIMPL; }

// A constant, as in GetShapeActivated: SetShapeActivated and SetShapeInactivated have no influence
// on it.
unsigned char KIVProductExt::ShapeActivated() { return 0; }

void KIVProductExt::SetShapeActivated() {}

void KIVProductExt::SetShapeInactivated() {}

int KIVProductExt::GetShapeActivated() { return 0; }

// The list is neither filled nor cleared, so entries that the caller put there remain.
HRESULT KIVProductExt::ListActiveRepLinks(KIVListValKIVBaseUnknown_var&) { return E_NOTIMPL; }

HRESULT KIVProductExt::ListActiveRepLinksNames(KIVListValKIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVProductExt::ListAccessibleShapes(KIVListValKIVBaseUnknown_var&) { return E_NOTIMPL; }

HRESULT KIVProductExt::ActivateRepLink(const KIVUnicodeString&, unsigned char) { return E_NOTIMPL; }

HRESULT KIVProductExt::DeactivateRepLink(const KIVIPrdRepresentation_var&) { return E_NOTIMPL; }

HRESULT KIVProductExt::DeactivateAllLinks() { return E_NOTIMPL; }

// Changes no state, so it does not matter whether this or ReinitShapeActivation is called first,
// or how often.
void KIVProductExt::InitShapeActivation() {}

void KIVProductExt::ReinitShapeActivation() {}
