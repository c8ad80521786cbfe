#pragma once

// The root of a document, the reference of a product, and the way up through its fathers.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVIDocRoots)
KIV_DECLARE(KIVISpecObject)

/// The first root of a document of any type. Empty for null, and for a document without a root.
KIVBaseUnknown_var PrdFirstRootOf(KIVDocument* document);

/// The root product of the document. Empty for null, and for a document without one.
KIVIProduct_var PrdGiveDocRootProduct(KIVDocument* document);
KIVIProduct_var PrdGiveDocRootProduct(KIVIDocRoots_var& roots);

/// The first root of a document of any type, as the object that viewers show.
KIVI3DGeoVisu_var PrdGiveDocRootObject(KIVDocument* document);
KIVI3DGeoVisu_var PrdGiveDocRootObject(KIVIDocRoots_var& roots);

/// The document of a feature, a container or a shape; null for any other object.
KIVDocument* PrdDocumentOf(const KIVBaseUnknown* object);

/// The open document at this path. With `open`, the document is opened when it is not. Borrowed;
/// may be null.
KIVDocument* PrdFindDocument(const KIVUnicodeString& path, int open, unsigned char unused);

/// Whether the object, which may be null, carries a property such as "IsRoot".
bool PrdHasProperty(const KIVBaseUnknown* object, const char* name);

/// Whether the product is the root reference of its document.
unsigned char KIVPrdIsItARootProduct(const KIVIProduct_var& product);

/// Whether the reference of the product is missing, and not only closed. 1 for an empty handle.
unsigned char KIVPrdIsABrokenProduct(const KIVIProduct_var& product);

/// Whether the product is made from the root of a part document. Answers also when that is not
/// loaded.
unsigned char KIVPrdIsAProductFromKIVPart(const KIVIProduct_var& product);

/// "KIVPart" or "KIVProduct": the type of the document of the component's reference, while that
/// document is closed or missing. Empty when it is loaded.
KIVUnicodeString PrdTypeOfAbsentDocument(const KIVIProduct_var& component);

/// Whether the document of the product's reference may be changed.
unsigned char KIVPrdIsInWritableDoc(const KIVIProduct_var& product);

/// Answers the reference product of the feature or, when that is not loaded, the last instance
/// before it. `isReference` tells which of the two it is. The result carries a reference.
HRESULT KIVPrdGetRefOrFirstInst(KIVISpecObject* feature, KIVISpecObject*& result,
                                unsigned char& isReference);

/// The identifier of the document in which the reference lies. `feature` and `isReference` are what
/// KIVPrdGetRefOrFirstInst has answered.
HRESULT KIVPrdGetDocIdFromRefOrFirstInst(KIVISpecObject* feature, unsigned char isReference,
                                         KIVIDocId*& id);

/// The short form of the document's path that is shown to the user.
HRESULT KIVPrdGetShortRefPathFromDocId(KIVIDocId* id, KIVUnicodeString& path);

/// The storage name of the document of the feature's reference product, loaded or not.
KIVUnicodeString KIVPrdReferencePath(const KIVISpecObject_var& feature);

/// The document in which the reference of an instance lies. E_FAIL when that is the instance's own
/// document.
HRESULT GetReferenceDoc(const KIVBaseUnknown_var& product, KIVDocument*& document);

/// `subObject` is a feature that another product owns, such as a connector. Finds the same feature
/// below `product`: `subObject` itself, one of its references or a copy. E_FAIL when there is none.
HRESULT KIVPrdFindSubObjectInstance(const KIVISpecObject_var& subObject,
                                    const KIVIProduct_var& product, KIVISpecObject_var& found);

/// The highest father of the product, or the product itself when it has none. Empty for an empty
/// handle.
KIVIProduct_var PrdTopOf(KIVIProduct_var product);

/// All fathers of the product, from the root down; without the product itself.
KIVListValKIVBaseUnknown_var PrdGetAncestors(const KIVIProduct_var& product);

/// The topmost common ancestor, not the nearest; empty when there is none.
KIVIProduct_var PrdFindCommonAncestor(const KIVIProduct_var& first, const KIVIProduct_var& second);

/// The first product of the list `first` that also stands in the other list.
KIVIProduct_var PrdFindCommonAncestor(const KIVListValKIVBaseUnknown_var& first,
                                      const KIVListValKIVBaseUnknown_var& second);
