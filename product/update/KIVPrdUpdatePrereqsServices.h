#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Finds and updates the objects on which a product depends, before the product itself is updated.
class KIVPrdUpdatePrereqsServices {
 public:
  /// Updates the objects on which the product depends, in order. Then updates the components below
  /// the product that went out of date with their references. The product itself is not updated.
  /// Products that depend on each other are updated until none of them is out of date, at most ten
  /// times.
  static HRESULT KIVPrdUpdatePrereqs(const KIVIProduct_var& product,
                                     const KIVBaseUnknown_var& domain);

  /// Appends the features on which the feature depends directly: the references of its components
  /// and contexts. Returns 0, or 1 when the feature is no product.
  static int GetPrdUpdateAncestry(const KIVISpecObject_var& feature,
                                  KIVListValKIVBaseUnknown_var& ancestors);
};
