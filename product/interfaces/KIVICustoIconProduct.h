#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets an application choose the icon of a product in the tree. Answered by an extension feature
/// of the product or, when none answers, by one of its reference. Derive from
/// KIVCustoIconProductAdapter.
KIV_INTERFACE(KIVICustoIconProduct, "")
class KIVICustoIconProduct : public virtual KIVBaseUnknown {
 public:
  /// The icon of a root reference; S_FALSE keeps the standard one.
  virtual HRESULT GetIconForProduct(KIVUnicodeString& icon) = 0;

  /// The icon of a product that is no root reference; S_FALSE keeps the standard one.
  virtual HRESULT GetIconForComponent(KIVUnicodeString& icon) = 0;

  /// The operations IsPossibleToAdd… allow a mask on the icon with 0, and forbid it with any other
  /// answer.
  virtual int IsPossibleToAddCentralMask() = 0;
  virtual int IsPossibleToAddContextDesignMask() = 0;
  virtual int IsPossibleToAddDocMask() = 0;
  virtual int IsPossibleToAddFlexibleDesignMask() = 0;
  virtual int IsPossibleToAddGearsMask() = 0;
  virtual int IsPossibleToAddRepMask() = 0;
};
