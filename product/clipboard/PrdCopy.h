#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Copies a component into the reference of `target` and links the documents. E_FAIL when that
/// would put a product into itself.
HRESULT PrdCopySourceAndPlugToTarget(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                     KIVIProduct_var& copy);

/// Copies `source` into `target` as PrdCopySourceAndPlugToTarget does. When `instantiateAs` is
/// given, the copy gets the own values of that product in place of those of `source`.
HRESULT PrdCopySourceAndPlugToTarget2(const KIVIProduct_var& source, const KIVIProduct_var& target,
                                      KIVIProduct_var& copy, const KIVIProduct_var& instantiateAs);
