#pragma once

#include "product/interfaces/KIVICustoIconProduct.h"

KIV_DECLARE(KIVCustoIconProductAdapter)

/// Base for applications' icons of products: it asks for no icon and allows every mask.
class KIVCustoIconProductAdapter : public KIVICustoIconProduct {
  KIV_CLASS(KIVCustoIconProductAdapter)

 public:
  KIVCustoIconProductAdapter();

  // KIVICustoIconProduct
  HRESULT GetIconForProduct(KIVUnicodeString& icon) override;
  HRESULT GetIconForComponent(KIVUnicodeString& icon) override;
  int IsPossibleToAddCentralMask() override;
  int IsPossibleToAddContextDesignMask() override;
  int IsPossibleToAddDocMask() override;
  int IsPossibleToAddFlexibleDesignMask() override;
  int IsPossibleToAddGearsMask() override;
  int IsPossibleToAddRepMask() override;
};
