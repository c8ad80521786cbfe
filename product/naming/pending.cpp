// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/interfaces/KIVEPrdBasePropertiesCalls.h"
#include "product/naming/KIVAliasModification.h"
#include "product/naming/KIVBasicNameServer.h"
#include "product/naming/KIVEPrdBaseProperties.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflict.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/KIVNameServerModification.h"
#include "product/naming/KIVPrdNlsTypeLibrary.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/KIVPrdParmsCachedValues.h"
#include "product/naming/KIVPrdRecursiveVisitor.h"
#include "product/naming/PrdNumberingLabels.h"

// Ignores the name. As the method is void, the caller gets no sign of that.
void KIVEPrdBasePropertiesCalls::AddEditorToList(const KIVString&) {}

KIV_DEFINE_CLASS(KIVPrdParmsCachedValues, KIVCkeBasicAdapter, KIVImplementation)

HRESULT KIVPrdParmsCachedValues::Add(const KIVUnicodeString&, KIVIValue*, int) { return E_NOTIMPL; }

// Leaves the count as the caller set it, so the result has to be checked before the number is
// read. The same goes for the output arguments of GetItem and GetItemByIndex.
HRESULT KIVPrdParmsCachedValues::GetCount(int&) { return E_NOTIMPL; }

HRESULT KIVPrdParmsCachedValues::GetItem(const KIVUnicodeString&, KIVIValue_var&, int*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmsCachedValues::GetItemByIndex(long, KIVUnicodeString&, KIVIValue_var&, int*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmsCachedValues::Remove(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdParmsCachedValues::RemoveAll(long) { return E_NOTIMPL; }

// Like the other literal getters below, this answers E_NOTIMPL and does not touch the handle: a
// handle that was filled before still holds its former parameter after the call.
HRESULT KIVPrdParmServices::GetPartNumberAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetRevisionAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetSourceAsLiteral(KIVIProduct*, KIVICkeParm_var&) { return E_NOTIMPL; }

HRESULT KIVPrdParmServices::GetDefinitionAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetNomenclatureAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetDescriptionRefAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdParmServices::GetInstanceNameAsLiteral(KIVIProduct*, KIVICkeParm_var&) {
  return E_NOTIMPL;
}

// There is no status here: an empty name is all that the caller gets.
KIVUnicodeString PrdParmName(KIVICkeParm*, KIVIParmPublisher*) { return {}; }

KIV_DEFINE_CLASS(KIVPrdNlsTypeLibrary, KIVBaseUnknown, KIVImplementation)

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdTypeName = "Product";

// C++ sets no order for the dynamic initialization of static objects in different source files, so
// a static object elsewhere must not read these names in its constructor.
const KIVUnicodeString KIVPrdNlsTypeLibrary::PartTypeName = "Part";

const KIVUnicodeString KIVPrdNlsTypeLibrary::AssemblyTypeName = "Assembly";

const KIVUnicodeString KIVPrdNlsTypeLibrary::SrcBasicTypeName = "Source";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdPackageName = "ProductPackage";

// The knowledge tests write the same text out when they ask ListPackageMembers for the functions,
// so a new spelling has to be made in both places.
const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdFunctionsPackageName = "ProductFunctionsPackage";

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdBasicPackageName = "BasicProduct";

// Answers an empty text for whatever name comes in, and does not fall back to that name.
KIVUnicodeString KIVPrdNlsTypeLibrary::GiveNlsName(const KIVUnicodeString&) { return {}; }

// Null stands for the whole list here, not an empty list, so a caller has to test the pointer
// before going through it.
KIVListValKIVAttributeInfos* KIVPrdNlsTypeLibrary::GiveProductStaticAttributes(
    const KIVICkeType_var&) {
  return nullptr;
}

KIVIType* KIVPrdNlsTypeLibrary::GiveProductType() { return nullptr; }

void KIVPrdNlsTypeLibrary::Add() {}

KIV_DEFINE_CLASS(KIVPrdRecursiveVisitor, KIVVisitorAdapter, KIVImplementation)

KIVPrdRecursiveVisitor::KIVPrdRecursiveVisitor(KIVIVisitor*, int) {}

// Neither argument of the constructor is kept, so the visitor given there is not called from here.
// In a loop that ends at the first answer other than S_OK, such as PrdVisitEach, E_NOTIMPL ends
// the visit at the first object.
HRESULT KIVPrdRecursiveVisitor::Visit(const KIVBaseUnknown_var&) { return E_NOTIMPL; }

HRESULT KIVEPrdBaseProperties::GetUserProperties(KIVIParmPublisher*&, unsigned char) {
  return E_NOTIMPL;
}

// The list of found properties stays as the caller passed it; nothing is appended, not even null
// entries.
HRESULT KIVEPrdBaseProperties::FilterPropertiesByName(const KIVListValKIVUnicodeString&,
                                                      KIVListValKIVBaseUnknown_var&,
                                                      unsigned char) {
  return E_NOTIMPL;
}
