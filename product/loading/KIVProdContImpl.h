#pragma once

#include "product/interfaces/KIVIPrdInit.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/interfaces/KIVProdContImplCalls.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVProdContImpl)

/// Starts a product container, and keeps those of its components that wait for their reference.
/// For this folder alone: everybody else asks for the two interfaces.
class KIVProdContImpl final : public KIVIPrdInit, public KIVProdContImplCalls {
  KIV_CLASS(KIVProdContImpl)

 public:
  HRESULT Init() override;

  void AppendToProductKOList(const KIVBaseUnknown_var& product) override;
  void GetProductKOList(KIVListValKIVBaseUnknown_var& products) override;
  void SetProductKOList(const KIVListValKIVBaseUnknown_var& products) override;

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// Makes no listener for the purpose.
  void UnregisterFromDocListener();

 private:
  /// Whether the container was saved with one of the version tags of products.
  bool IsTagged();
  void RegisterProviders(KIVDocument* document);
  void RegisterInDocListener(const KIVIProduct_var& root);
  void CollectUnconnectedProducts(const KIVIProduct_var& root);

  // Older and damaged data. Both may raise "ProductERR_811" or "ProductERR_812".

  /// Brings the products that earlier releases wrote up to the current model.
  HRESULT MigrateProductData(const KIVIContainer_var& container);
  /// Repairs or reports a document whose root product has no start-up.
  HRESULT HandleMissingRoot(KIVDocument* document);

  KIVListValKIVBaseUnknown_var m_unconnected;
};
