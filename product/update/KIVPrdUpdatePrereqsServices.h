#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// What has to be up to date before a product is updated.
class KIVPrdUpdatePrereqsServices {
 public:
  /// Updates all that the product depends on, in order, and then the components below it that have
  /// gone out of date with their references, but not the product itself. Products that depend on
  /// each other are left out.
  static HRESULT KIVPrdUpdatePrereqs(const KIVIProduct_var& product,
                                     const KIVBaseUnknown_var& domain);

  /// Appends what it depends on directly: the references of its components and contexts. 0, or 1
  /// when the feature is no product.
  static int GetPrdUpdateAncestry(const KIVISpecObject_var& feature,
                                  KIVListValKIVBaseUnknown_var& ancestors);
};
