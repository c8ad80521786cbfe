#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

/// Tells a product's ordinary contexts from those that link reference to reference.
KIV_INTERFACE(KIVIProductRefRef, "{DD82D0F0-F7EC-11D6-BEB9-0002B341DD3A}")
class KIVIProductRefRef : public virtual KIVBaseUnknown {
 public:
  /// The type that covers all contexts. E_FAIL when there are no contexts, or when such links are
  /// switched off.
  virtual HRESULT GetGlobalTypeContext(KIVPrdLinkType& type) = 0;

  virtual HRESULT GetTypeContext(int index, KIVPrdLinkType& type) = 0;

  /// The index from 1; 0 when the product is no context.
  virtual HRESULT FindContext(KIVIProduct* context, int& index) = 0;
};
