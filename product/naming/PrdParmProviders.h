#pragma once

#include "platform/knowledge/KIVIParmProvider.h"

/// Gives a product the shapes of its representations as children, and so their parameters.
class KIVPrdMultiRepParmProvider final : public KIVIParmProvider {
  KIV_CLASS(KIVPrdMultiRepParmProvider)

 public:
  /// E_POINTER for a null list or object.
  HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                            KIVBaseUnknown* object) override;
};

/// Gives a reference its text properties and the user's own as parameters.
class KIVPrdStepAttrProvider final : public KIVIParmProvider {
  KIV_CLASS(KIVPrdStepAttrProvider)

 public:
  /// E_POINTER for a null list.
  HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                            KIVBaseUnknown* object) override;
};
