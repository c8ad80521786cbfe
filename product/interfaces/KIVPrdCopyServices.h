#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)

/// Copies a product document, or single properties of a product.
class KIVPrdCopyServices {
 public:
  /// Copies the document of a root product; E_INVALIDARG for any other product.
  static HRESULT DuplicateRootProductDocument(const KIVIProduct_var& root, KIVIProduct_var& copy,
                                              const KIVIContainer_var& container);

  /// Copies colour and other graphic properties. E_FAIL when a product is null or cannot have any.
  /// S_FALSE when the source has none of its own and the older form is in use
  /// (KIVPrdDevelFlags::NewGraphicProperties).
  static HRESULT PrdCopyGraphicProperties(KIVIProduct* source, KIVIProduct* target, int sendEvents,
                                          unsigned char unused);

  /// Names `pasted` after `source`, with a number that is free under `father`.
  static HRESULT PrdCopyInstanceNameCCP(KIVIProduct_var& father, KIVIProduct_var& pasted,
                                        KIVIProduct_var& source);

  /// Places `pasted` under `target` where `source` stands.
  static HRESULT PrdCopyPositionForCCP(KIVIProduct_var& target, KIVIProduct_var& source,
                                       KIVIProduct_var& pasted);
};
