/*
 * Accepts a contextual link without looking at the objects or the kind, so null arguments pass
 * too.
 */
#include "platform/exchange/KIVDataManagement.h"

HRESULT KIVPLMCheckRules::CheckContextualLink(KIVBaseUnknown*, KIVBaseUnknown*,
                                              const KIVUnicodeString&) {
  return S_OK;
}
