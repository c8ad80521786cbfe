#pragma once

#include "platform/knowledge/KIVIInstance.h"

KIV_DECLARE(KIVPrdTypeListener)

/// Answers the knowledge event "ValidateInsertion" for all products: each takes components, except
/// that of a part document.
class KIVPrdTypeListener : public KIVIInstanceListener {
  KIV_CLASS(KIVPrdTypeListener)

 public:
  HRESULT SpecificEvent(const KIVIInstance_var& instance, const KIVBaseUnknown_var& signature,
                        const KIVListValKIVBaseUnknown_var& arguments) override;
  HRESULT AttributeChanged(const KIVIInstance_var& instance, const KIVUnicodeString& name,
                           const KIVIValue_var& value) override;
  KIVUnicodeString OnlyEvent() const override;
};
