#pragma once

#include "platform/knowledge/KIVIParmProvider.h"

/// Makes the shapes of a product's representations its children, so that their parameters are
/// listed too.
class KIVPrdMultiRepParmProvider final : public KIVIParmProvider {
  KIV_CLASS(KIVPrdMultiRepParmProvider)

 public:
  /// Appends the shapes of the product `object` to the list. E_POINTER for a null list or object.
  HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                            KIVBaseUnknown* object) override;
};

/// Publishes the text properties of a reference, and those of the user, as parameters.
class KIVPrdStepAttrProvider final : public KIVIParmProvider {
  KIV_CLASS(KIVPrdStepAttrProvider)

 public:
  /// Appends the properties of the reference `object` to the list, as parameters; for an instance,
  /// nothing. E_POINTER for a null list.
  HRESULT GetDirectChildren(const char* interfaceName, KIVListValKIVBaseUnknown_var* list,
                            KIVBaseUnknown* object) override;
};
