/*
 * Turns interface calls that answer through arguments, raw pointers or result codes into plain
 * return values. Most result codes are dropped on purpose: the output starts out empty, and
 * callers test that instead. The functions keep no state, so they can be called in any order.
 */
#include "product/model/PrdQueries.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

bool PrdIsReference(const KIVIProduct_var& product) {
  // False for an empty handle and for a feature that is no product. Code that negates the answer
  // must therefore rule out an empty handle itself before it uses the feature.
  return product && SUCCEEDED(product->IsReference());
}

KIVUnicodeString PrdInstanceNameOf(const KIVIProduct_var& product) {
  KIVUnicodeString name;
  if (product) (void)product->GetPrdInstanceName(name);
  return name;
}

bool PrdIsStored(const KIVBaseUnknown* feature) { return KIVSpecStructure::IsStored(feature); }

KIVListValKIVBaseUnknown_var PrdAllComponentsOf(const KIVIPrdGhost_var& father,
                                                const char* interfaceName) {
  KIVListValKIVBaseUnknown_var* components = nullptr;
  // Without a father the pointer stays null, so TakeList has to accept null.
  if (father) (void)father->ListChildren(/*includeInactive=*/1, interfaceName, components);
  return TakeList(components);
}

KIVDocument* PrdReferenceDocumentOf(const KIVIProduct_var& product) {
  return product ? PrdDocumentOf(product->GetReferenceProduct()) : nullptr;
}

KIVISpecObject_var PrdReferenceObjectOf(KIVBaseUnknown* feature) {
  KIVISpecObject_var reference;
  KIVPrdObjectServices::GetReferenceObject(feature, reference);
  return reference;
}

bool PrdHoldsExactly(int count, const KIVISpecAttrAccess_var& owner, KIVISpecAttrKey* list) {
  // Entries count from 1. Each filled one lowers `count`, and the loop stops once it drops below
  // zero. With `count` 2, the entries A, empty, B end at 0 and give true; five filled entries stop
  // after the third, at -1. `owner` must not be empty.
  for (int i = owner->GetListSize(list); i >= 1 && count >= 0; --i) {
    count -= !owner->GetLink(list, i).empty();
  }
  return count == 0;
}

KIVISpecObject_var PrdFindPublication(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name) {
  KIVISpecObject_var publication;
  int noHint = 0;
  if (publisher) publisher->GetPublication(name, publication.Out(), noHint);
  return publication;
}

KIVBaseUnknown_var PrdPublishedObject(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name) {
  return publisher ? KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject(name)) : nullptr;
}

KIVIPrdObjectPublisher_var PrdPublisherOf(const KIVIPrdPublication_var& publication) {
  KIVIPrdObjectPublisher_var publisher;
  if (publication) publication->GetPublisher(publisher);
  return publisher;
}

bool PrdIsKeptIn(const KIVDocument* document, const char* environment) {
  const KIVIDocEnvironment* const actual = document ? document->GetDocEnvironment() : nullptr;
  // Without a document or an environment the answer is false, so false does not prove that the
  // document comes from elsewhere.
  return actual && actual->IsAKindOf(environment);
}
