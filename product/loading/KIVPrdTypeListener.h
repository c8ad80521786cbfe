/*
 * Declares a listener for two kinds of event on an instance, specific events and attribute
 * changes, which can be created with or without a product.
 */
#pragma once

#include "platform/knowledge/KIVIInstance.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIInstance)
KIV_DECLARE(KIVIValue)

KIV_DECLARE(KIVPrdTypeListener)

/// Receives the knowledge events of products.
class KIVPrdTypeListener : public KIVIInstanceListener {
  KIV_CLASS(KIVPrdTypeListener)

 public:
  KIVPrdTypeListener();
  // Being explicit, it keeps a product pointer from turning into a listener unnoticed.
  explicit KIVPrdTypeListener(KIVIProduct* product);

  // KIVIInstanceListener
  HRESULT SpecificEvent(const KIVIInstance_var& instance, const KIVBaseUnknown_var& signature,
                        const KIVListValKIVBaseUnknown_var& arguments) override;
  HRESULT AttributeChanged(const KIVIInstance_var& instance, const KIVUnicodeString& name,
                           const KIVIValue_var& value) override;
};
