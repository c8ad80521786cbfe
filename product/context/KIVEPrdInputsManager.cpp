/*
 * Creates and removes the inputs through which a product designed in context refers to published
 * objects of other products. CreateInput reads the context and the publisher from a path, adds the
 * context if the product lacks it, makes an input there and points it at the publication. If the
 * last step fails, it takes back what it added. Both public methods work only on a reference
 * product.
 */
#include <algorithm>
#include <memory>

#include "platform/document/KIVIContainer.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/LifeCycleObject.h"
#include "product/context/PrdContextRepositories.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

/// The first name under which the object is published; empty when there is none.
KIVUnicodeString PublicNameOf(KIVIPrdObjectPublisher* publisher, KIVBaseUnknown* object) {
  KIVListValKIVUnicodeString* names = nullptr;
  const int pubCount = publisher->ListPublicationNames(names);
  // Takes ownership of the list before the first return, so it is freed on every way out.
  const std::unique_ptr<KIVListValKIVUnicodeString> pubs(names);
  if (pubCount == 0) return {};
  KIV_ASSERT(pubs && pubCount == pubs->Size());
  for (const KIVUnicodeString& name : *pubs) {
    if (PrdPublishedObject(publisher, name) == object) return name;
  }
  return {};
}

/// Whether the product can also have this context. All contexts of a product have to lie in one
/// document.
bool AcceptsNewContext(const PrdContextList& contexts, const KIVIProduct_var& context) {
  const std::vector<PrdContextRepository> present = contexts.All();
  // One match is enough, because the contexts that are set share a document. A repository whose
  // context was unset does not stand in the way.
  return present.empty() || std::any_of(present.begin(), present.end(), [&](const auto& other) {
           return PrdDocumentOf(other.Context()) == PrdDocumentOf(context);
         });
}

}  // namespace

class KIVEPrdInputsManager final : public KIVIContextualLinkManager {
  KIV_CLASS(KIVEPrdInputsManager)

 public:
  // The first product in the path is the context and the last one is the publisher. For the path
  // Car.1, Seat.1, Bolt.1 these are Car.1 and Bolt.1.
  HRESULT CreateInput(KIVListPtrIUnknown* path, KIVBaseUnknown* object,
                      KIVBaseUnknown*& input) override {
    input = nullptr;
    if (!object) return E_POINTER;
    const KIVIProduct_var reference(this);
    if (!path || FAILED(reference->IsReference())) return E_FAIL;

    KIVIProduct_var context, last;
    for (const KIVIProduct_var product : *path) {
      // Fills `context` once and then overwrites `last` each time. Entries that are not products
      // are skipped.
      if (product) (context ? last : context) = product;
    }
    const KIVIPrdObjectPublisher_var publisher(last);
    // the context has to be an instance of the product that is designed in it
    if (!publisher || context->GetReferenceProduct() != reference) return E_FAIL;
    const PrdContextList contexts(reference);
    const int known = contexts.Find(context);
    if (known == 0 && !AcceptsNewContext(contexts, context)) {
      return PrdRefuse("ProductERR_844", {reference->GetPartNumber()});
    }
    // Looked up before anything is created, so an unpublished object is refused with nothing to
    // take back.
    KIVUnicodeString publicName = PublicNameOf(publisher, object);
    if (publicName.IsEmpty()) return PrdRefuseNaming(last, "ProductERR_845");

    const int before = contexts.Size();
    int index = known;
    if (known == 0) (void)reference->AddContext(context, index);  // without it, NewInputIn fails
    const KIVIPrdContextInput_var made = NewInputIn(index);
    if (!made) return E_FAIL;
    const HRESULT result = made->SetObject(publisher, publicName);
    if (FAILED(result)) {
      const KIVLastErrorScope reason;
      (void)contexts[index].Remove(made);
      if (!made->IsNull()) LifeCycleObject_var(made)->remove(0);
      // Only a context added by this call is removed again. With two contexts before, a new one
      // has index 3 and goes, while a known one has at most 2 and stays.
      if (index > before) (void)reference->RemoveContext(index);
    } else {
      // Hands the reference over to the caller.
      input = KIVBaseUnknown_var(made).Detach();
    }
    return result;
  }

  HRESULT RemoveInput(KIVBaseUnknown* input) override {
    if (!input) return E_POINTER;
    const KIVIProduct_var reference(this);
    if (FAILED(reference->IsReference())) return E_FAIL;
    for (int index = 1; index <= PrdContextList(reference).Size(); ++index) {
      // Fails for a context that does not list the input, so the search moves on. A success may
      // delete the emptied context and shift the indexes, but the loop ends there.
      if (SUCCEEDED(reference->RemoveObjectFromContext(index, input))) return S_OK;
    }
    return E_FAIL;
  }

 private:
  /// Makes an input without a target in the context at `index`; empty on failure.
  KIVIPrdContextInput_var NewInputIn(int index) {
    const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(this)->GetFeatContainer());
    KIV_ASSERT(factory != NULL_var);
    KIVISpecObject_var feature;
    if (FAILED(factory->CreateCtxInput(feature.Out()))) return nullptr;
    if (SUCCEEDED(KIVIProduct_var(this)->AddObjectToContext(index, feature))) return feature;
    // No context took the feature, so it would otherwise remain in the container without an owner.
    LifeCycleObject_var(feature)->remove(0);
    return nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEPrdInputsManager, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIContextualLinkManager, KIVEPrdInputsManager)
