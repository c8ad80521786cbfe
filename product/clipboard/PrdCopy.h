#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Copies a component into the reference of `target` and links the documents. E_FAIL when that
/// would put a product into itself.
HRESULT PrdCopySourceAndPlugToTarget(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                     KIVIProduct_var& copy);

/// The same; when `instantiateAs` is given, the new instance of `source` takes that product's own
/// values.
HRESULT PrdCopySourceAndPlugToTarget2(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                      KIVIProduct_var& copy, const KIVIProduct_var& instantiateAs);
