#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;
class KIVIContainer;
class KIVIDocId;

/// What applications may ask about proxies.
class KIVPrsProxyServices {
 public:
  /// The container of a product's proxies, made on demand with `create`.
  static HRESULT GetCtorProxyCont(KIVIProduct* product, unsigned char create,
                                  KIVIContainer*& container);

  /// How many proxies of `document` point into another one.
  static HRESULT GetProxyLinkCount(const KIVDocument* document, const KIVIDocId* pointed,
                                   int& count);
};
