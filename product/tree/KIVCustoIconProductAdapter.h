/*
 * Supplies neutral answers about a product's icon, so an application overrides only what it wants
 * to change.
 */
#pragma once

#include "product/interfaces/KIVICustoIconProduct.h"

KIV_DECLARE(KIVCustoIconProductAdapter)

/// Base for applications' icons of products: it asks for no icon and allows every mask.
class KIVCustoIconProductAdapter : public KIVICustoIconProduct {
  KIV_CLASS(KIVCustoIconProductAdapter)

 public:
  // An override has to return S_OK and a name that is not empty, or GetCustoIcon ignores it.
  HRESULT GetIconForProduct(KIVUnicodeString& icon) override {
    icon = "";
    return S_FALSE;
  }
  HRESULT GetIconForComponent(KIVUnicodeString& icon) override {
    icon = "";
    return S_FALSE;
  }
  int IsPossibleToAddCentralMask() override { return 0; }
  // GetCustoIcon reads 0 as permission.
  int IsPossibleToAddContextDesignMask() override { return 0; }
  int IsPossibleToAddDocMask() override { return 0; }
  int IsPossibleToAddFlexibleDesignMask() override { return 0; }
  int IsPossibleToAddGearsMask() override { return 0; }
  int IsPossibleToAddRepMask() override { return 0; }
};
