/*
 * Finds the collections and servers behind part numbers and instance names, and offers them on
 * products through an interface. Part numbers are kept by the container that holds the product's
 * feature, instance names by the father product. The free functions pass empty handles along, so
 * they can be nested without checks in between.
 */
#include "product/naming/PrdNameServers.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVINameServerAccess.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdHandOver.h"
#include "product/model/PrdRoots.h"

KIVINameServer_var PrdNameServerOf(const KIVICollectionAlias_var& owner) {
  KIVINameServer_var server;
  if (owner) (void)owner->GetNameServer(server.Out());
  return server;
}

KIVICollectionAlias_var PrdPartNumbersOf(const KIVIProduct_var& product) {
  const KIVISpecObject_var feature(product);
  return feature ? feature->GetFeatContainer() : nullptr;
}

KIVINameServer_var PrdPartNumberServerOf(const KIVIProduct_var& product) {
  return PrdNameServerOf(PrdPartNumbersOf(product));
}

// Compares the server with that of each open document's root product, so the cost grows with the
// number of documents in the session.
KIVDocument* PrdDocumentWithPartNumbers(const KIVINameServer_var& server) {
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    if (PrdPartNumberServerOf(PrdGiveDocRootProduct(document)) == server) return document;
  }
  return nullptr;
}

KIVIAlias_var PrdHolderOf(const KIVINameServer_var& server, const KIVUnicodeString& name) {
  KIVIAlias_var holder;
  if (server) (void)server->GetItem(name, holder.Out());
  return holder;
}

// Extends the product object itself, so `this` converts to handles on the product's other
// interfaces. Results leave through raw pointers by way of PrdHandOver.
class KIVENameServerAccess final : public KIVINameServerAccess {
  KIV_CLASS(KIVENameServerAccess)

 public:
  HRESULT GetPartNumberCollection(KIVICollectionAlias*& collection) override {
    return PrdHandOver(PrdPartNumbersOf(this), collection);
  }

  HRESULT GetPartNumberServer(KIVINameServer*& server) override {
    return PrdHandOver(PrdPartNumberServerOf(this), server);
  }

  // The father product is itself the collection of its components' names, so it is handed over
  // under another interface.
  HRESULT GetInstanceNameCollection(KIVICollectionAlias*& collection) override {
    collection = nullptr;
    const KIVIProduct_var product(this);
    if (const HRESULT result = product->IsReference(); FAILED(result)) return result;
    return PrdHandOver(KIVICollectionAlias_var(product->GetFatherProduct()), collection);
  }

  HRESULT GetInstanceNameServer(KIVINameServer*& server) override {
    // Cleared here because a failure to get the collection returns before anything else writes it.
    server = nullptr;
    KIVICollectionAlias_var collection;
    const HRESULT result = GetInstanceNameCollection(collection.Out());
    return FAILED(result) ? result : collection->GetNameServer(server);
  }
};

// Ties the interface to the type "ASMPRODUCT"; objects of that type answer it through this class.
KIV_DEFINE_CLASS(KIVENameServerAccess, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVINameServerAccess, KIVENameServerAccess)
