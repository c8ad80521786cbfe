#pragma once

#include "product/interfaces/KIVIPrdInit.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVProdContImpl)

/// Starts a product container. For this folder alone; other folders ask for the interface.
class KIVProdContImpl final : public KIVIPrdInit {
  KIV_CLASS(KIVProdContImpl)

 public:
  HRESULT Init() override;

 private:
  /// Whether the container was saved with one of the version tags of products.
  bool IsTagged();
  void RegisterProviders(KIVDocument* document);

  // Older and damaged data. Both may raise "ProductERR_811" or "ProductERR_812".

  /// Brings the products that earlier releases wrote up to the current model.
  HRESULT MigrateProductData(const KIVIContainer_var& container);
  /// Repairs or reports a document whose root product has no start-up.
  HRESULT HandleMissingRoot(KIVDocument* document);
};
