#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

/// Tells of which KIVPrdLinkType the design contexts of a product are. GetGlobalTypeContext and
/// GetTypeContext fail unless the environment variable "KIVNEWREPO" is set.
KIV_INTERFACE(KIVIProductRefRef, "{DD82D0F0-F7EC-11D6-BEB9-0002B341DD3A}")
class KIVIProductRefRef : public virtual KIVBaseUnknown {
 public:
  /// KIVPrdReferenceContext when all contexts are of this type, else KIVPrdOrdinaryContext. E_FAIL
  /// when there are no contexts.
  virtual HRESULT GetGlobalTypeContext(KIVPrdLinkType& type) = 0;

  virtual HRESULT GetTypeContext(int index, KIVPrdLinkType& type) = 0;

  /// The index from 1; 0 when the product is no context.
  virtual HRESULT FindContext(KIVIProduct* context, int& index) = 0;
};
