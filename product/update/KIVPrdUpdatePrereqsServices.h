#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Finds and updates the objects on which a product depends, before the product itself is updated.
class KIVPrdUpdatePrereqsServices {
 public:
  /// Updates the objects on which the product depends, in order. Then updates the components below
  /// the product that went out of date with their references. The product itself is not updated.
  /// Parts may use each other, but not so that a shape is computed from itself. Such a shape is
  /// left out, with all that uses it; the answer is E_FAIL then, and the reason names its part.
  static HRESULT KIVPrdUpdatePrereqs(const KIVIProduct_var& product,
                                     const KIVBaseUnknown_var& domain);

  /// Appends the features on which the feature depends directly: the references of its components
  /// and contexts. Returns 0, or 1 when the feature is no product.
  static int GetPrdUpdateAncestry(const KIVISpecObject_var& feature,
                                  KIVListValKIVBaseUnknown_var& ancestors);
};
