/*
 * Finds the root of a document, the document and path behind a product, and the products above it.
 * Questions about a reference go through ReferenceOrFirstInstance, which follows the chain as far
 * as it is loaded. If it ends at a reference, the open document gives the answer; if it ends at an
 * instance, the link stored there names the document. The functions at the end climb through the
 * fathers instead, and the search for a common ancestor depends on the order in which
 * PrdGetAncestors lists them.
 */
#include "product/model/PrdRoots.h"

#include <unistd.h>

#include <algorithm>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVObject.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "product/interfaces/KIVIPrdDocRoot.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdImportSwitches.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"

namespace {

KIVBaseUnknown_var FirstRootOf(const KIVIDocRoots_var& document) {
  return document ? document->GiveFirstDocRoot() : nullptr;
}

/// Goes from a feature to its reference, to the reference of that, and so on. Answers the last one
/// that is loaded.
KIVISpecObject_var ReferenceOrFirstInstance(KIVISpecObject_var feature) {
  while (!PrdIsReference(feature)) {
    KIVISpecObject_var reference = feature->GetReference();
    if (!reference) break;
    feature = std::move(reference);
  }
  return feature;
}

/// The document in which the reference of this instance lies, also when it is not loaded.
KIVIDocId_var DocumentNamedBy(const KIVISpecObject_var& instance) {
  // Stays empty when the link names no document; callers test for that.
  KIVIDocId_var id;
  (void)KIVSpecLinkServices::GetReferenceDocId(instance, id.Out());
  return id;
}

}  // namespace

KIVBaseUnknown_var PrdFirstRootOf(KIVDocument* document) {
  const KIVIPrdDocRoot_var own = document;
  // A document that offers KIVIPrdDocRoot is asked only through it. If that list has no root, the
  // general KIVIDocRoots is not tried.
  return own ? PrdFirstOf(TakeList(own->GiveDocRoots())) : FirstRootOf(document);
}

// The return converts the root to a product, so a root of another kind gives an empty handle.
KIVIProduct_var PrdGiveDocRootProduct(KIVDocument* document) { return PrdFirstRootOf(document); }

KIVIProduct_var PrdGiveDocRootProduct(KIVIDocRoots_var& roots) { return FirstRootOf(roots); }

KIVI3DGeoVisu_var PrdGiveDocRootObject(KIVDocument* document) { return PrdFirstRootOf(document); }

KIVI3DGeoVisu_var PrdGiveDocRootObject(KIVIDocRoots_var& roots) { return FirstRootOf(roots); }

KIVDocument* PrdDocumentOf(const KIVBaseUnknown* object) {
  // The feature store is asked first; only an object it cannot place is asked for its document
  // through KIVILinkableObject.
  if (KIVDocument* const document = KIVFeatureStore::DocumentOf(object)) return document;
  const KIVILinkableObject_var linkable(object);
  return linkable ? linkable->GetDocument() : nullptr;
}

KIVDocument* KIVPrdServices::GetDocumentFromContainer(KIVIContainer* container) {
  return PrdDocumentOf(container);
}

KIVDocument* PrdFindDocument(const KIVUnicodeString& path, int open, unsigned char) {
  KIVDocument* document = KIVDocumentServices::GetDocumentInSession(path);
  if (document || !open) return document;

  // Stays a failure when the session offers no file menu, so the function then answers null.
  HRESULT result = E_FAIL;
  if (kivPrdSkipFileMenuPanels) {
    result = KIVDocumentServices::Open(path, document);
  } else if (const KIVIFileMenuMethods_var menu = KIVSession::GetPtrSession()) {
    result = menu->Open(path, document, 0, nullptr);
  }
  return SUCCEEDED(result) ? document : nullptr;
}

bool PrdHasProperty(const KIVBaseUnknown* object, const char* name) {
  const KIVIProperty_var properties(object);
  return properties && properties->is_property_defined(name);
}

unsigned char KIVPrdIsItARootProduct(const KIVIProduct_var& product) {
  return KIVSpecStructure::HasProperty(product, "IsRoot") && PrdIsReference(product);
}

unsigned char KIVPrdIsABrokenProduct(const KIVIProduct_var& product) {
  if (!product) return 1;
  if (product->GetReferenceProduct()) return 0;
  const KIVISpecObject_var top = ReferenceOrFirstInstance(product);  // may load the reference
  // Asked a second time because the walk above may have loaded the reference. The product is
  // broken only if there is still none and the last loaded link cannot get one.
  return !product->GetReferenceProduct() && !top->CanGetReference();
}

unsigned char KIVPrdIsAProductFromKIVPart(const KIVIProduct_var& product) {
  if (!product || product->IsNull()) return 0;
  // A loaded reference carries the mark itself. Otherwise the document type decides, which
  // PrdTypeOfAbsentDocument gives only while the reference is not loaded.
  if (const KIVIProduct_var reference = product->GetReferenceProduct()) {
    return KIVSpecStructure::HasProperty(reference, "FromKIVPart");
  }
  return PrdTypeOfAbsentDocument(product) == "KIVPart";
}

KIVUnicodeString PrdTypeOfAbsentDocument(const KIVIProduct_var& component) {
  // A loaded part gives an empty string, so comparing the answer with "KIVPart" finds only parts
  // that are not loaded. The component must not be empty.
  if (component->GetReferenceProduct()) return "";
  const KIVIDocId_var id = DocumentNamedBy(ReferenceOrFirstInstance(component));
  return id ? id->GetType() : "";
}

unsigned char KIVPrdIsInWritableDoc(const KIVIProduct_var& product) {
  const PrdPresence presence = PrdPresenceOf(product);
  if (presence == PrdPresence::Broken) return 0;
  if (presence != PrdPresence::Loaded) {
    // No open document can be asked, so the permissions of the file decide. For a loaded reference
    // its document decides below.
    return access(KIVPrdReferencePath(product).ConvertToChar(), W_OK) == 0;
  }
  KIVDocument* const document = PrdDocumentOf(product->GetReferenceProduct());
  return document && !document->ComputeReadOnly();
}

unsigned char KIVPrdServices::KIVPrdIsItAProxyProduct(const KIVIProduct_var& product) {
  return product && !product->GetReferenceProduct();
}

HRESULT KIVPrdGetRefOrFirstInst(KIVISpecObject* feature, KIVISpecObject*& result,
                                unsigned char& isReference) {
  result = nullptr;
  if (!feature) return E_FAIL;
  KIVISpecObject_var found = ReferenceOrFirstInstance(feature);
  if (PrdIsReference(found)) {
    isReference = 1;
  } else if (found != feature) {
    isReference = 0;
  }
  // Detach passes the handle's reference on to the caller, who has to release it.
  result = found.Detach();
  return S_OK;
}

HRESULT KIVPrdGetDocIdFromRefOrFirstInst(KIVISpecObject* feature, unsigned char isReference,
                                         KIVIDocId*& id) {
  id = nullptr;
  if (!feature) return E_FAIL;
  // An instance names the document through its link, since the reference is not loaded. A
  // reference lies in the document itself, so that document's own identifier is the answer.
  if (!isReference) {
    (void)KIVSpecLinkServices::GetReferenceDocId(feature, id);
  } else if (const KIVDocument* document = PrdDocumentOf(feature)) {
    id = document->GetDocId().Detach();
  }
  return id ? S_OK : E_FAIL;
}

HRESULT KIVPrdGetShortRefPathFromDocId(KIVIDocId* id, KIVUnicodeString& path) {
  if (!id) return E_FAIL;
  KIVUnicodeString location;
  if (KIVIDocEnvironment* const environment = id->GetDocEnvironment()) {
    (void)environment->GetLocation(id, location);
  }
  KIVUnicodeString folder;
  KIVSplitPath(location, folder, path);  // the answer when nobody manages file names
  // Must come after the split: CheckForSplitPath leaves `path` untouched when there is no file
  // name manager.
  KIVPrdServices::CheckForSplitPath(location, path, id);
  return S_OK;
}

void KIVPrdServices::CheckForSplitPath(const KIVUnicodeString& path, KIVUnicodeString& result,
                                       KIVIDocId* id) {
  const auto names = KIVInstantiate<KIVIYBTUniqueFileNameManager>("QVEYBTUniqueFileNameManager");
  if (!names) return;
  // For a managed document the whole path is the answer, as in "/data/Wheel"; otherwise only the
  // last part, "Wheel".
  if (names->IsActive() && names->IsManaged(id)) {
    result = path;
  } else {
    KIVUnicodeString folder;
    KIVSplitPath(path, folder, result);
  }
}

KIVUnicodeString KIVPrdReferencePath(const KIVISpecObject_var& feature) {
  if (!feature) return "";
  const KIVISpecObject_var found = ReferenceOrFirstInstance(feature);
  // With the reference loaded, its open document knows the storage name. Otherwise the identifier
  // comes from the link of the last loaded instance.
  if (PrdIsReference(found)) {
    const KIVDocument* const document = PrdDocumentOf(found);
    return document ? document->StorageName() : "";
  }
  const KIVIDocId_var id = DocumentNamedBy(found);
  return id ? id->GetIdentifier() : "";
}

HRESULT GetReferenceDoc(const KIVBaseUnknown_var& product, KIVDocument*& document) {
  const KIVIProduct_var instance(product);
  if (!instance || PrdIsReference(instance)) return E_FAIL;
  KIVDocument* const other = PrdDocumentOf(instance->GetReferenceProduct());
  // A component whose reference lies in the same document fails here. `document` is written only
  // on success, so callers must check the result before using it.
  if (!other || other == PrdDocumentOf(instance)) return E_FAIL;
  document = other;
  return S_OK;
}

HRESULT KIVPrdFindSubObjectInstance(const KIVISpecObject_var& subObject,
                                    const KIVIProduct_var& product, KIVISpecObject_var& found) {
  const KIVIProduct_var owner = subObject ? subObject->GetFather() : nullptr;
  if (!owner || !product) return E_FAIL;
  // Looks for the place in the owner's structure that corresponds to `product`. If there is none,
  // the search goes on below `product` itself.
  KIVISpecObject_var target = owner->FindInstance(product);
  if (!target) target = product;

  // Below `target` stands the object itself, one of its references, or a copy of it.
  KIVISpecObject_var candidate = subObject;
  while (candidate && candidate->GetFather() != target) candidate = candidate->GetReference();
  // Reached when neither the object nor any of its references has `target` as father. Only a copy
  // below `target` can match then.
  if (!candidate) candidate = KIVSpecCopies::GetCopy(target, subObject);
  if (!candidate) return E_FAIL;
  found = candidate;
  return S_OK;
}

KIVIProduct_var PrdTopOf(KIVIProduct_var product) {
  // `product` trails one step behind `above`, so it holds the last father that was not empty when
  // the climb ends.
  for (KIVIProduct_var above = product; above; above = above->GetFatherProduct()) product = above;
  return product;
}

KIVListValKIVBaseUnknown_var PrdGetAncestors(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var ancestors;
  if (!product) return ancestors;
  for (KIVIProduct_var up = product->GetFatherProduct(); up; up = up->GetFatherProduct()) {
    ancestors.Append(up);
  }
  // The climb collects the nearest father first. For C in B in A it gives B, A, and reversing
  // makes it A, B. PrdFindCommonAncestor needs the root in front.
  std::reverse(ancestors.begin(), ancestors.end());
  return ancestors;
}

KIVIProduct_var PrdFindCommonAncestor(const KIVIProduct_var& first, const KIVIProduct_var& second) {
  // The lists leave out the products themselves. For C in B in A, comparing C with B compares A, B
  // with A and answers A. If either product is a root, its list is empty and so is the answer.
  return PrdFindCommonAncestor(PrdGetAncestors(first), PrdGetAncestors(second));
}

KIVIProduct_var PrdFindCommonAncestor(const KIVListValKIVBaseUnknown_var& first,
                                      const KIVListValKIVBaseUnknown_var& second) {
  KIVListValKIVBaseUnknown_var common;
  // The first entry of `common` is the answer, so its order matters: A, B and A, B, D share A, B,
  // which gives A and not the nearer B.
  KIVListValKIVBaseUnknown_var::Intersection(first, second, common);
  return PrdFirstOf(common);
}
