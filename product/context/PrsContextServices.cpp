/*
 * Answers, as HRESULTs and plain lists, what other modules ask about design in context. One
 * question goes through the direct components of a product and collects those whose first context
 * is gone. The others take an input, test that it is a contextual one, and pass the question on to
 * its own interfaces.
 */
#include "product/context/PrsContextServices.h"

#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdCtxInputCalls.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

bool HasProxyInStep(const KIVISpecAttrAccess_var& input) {
  KIVIProxyObject_var proxy;
  (void)KIVPrdProxyServices::GetProxyReferenceObject(input, proxy.Out());
  // S_FALSE is a success code too, so the comparison is with S_OK itself.
  return proxy && proxy->IsSynchronized() == S_OK;
}

}  // namespace

HRESULT KIVPrsContextualLinkServices::GetBrokenContextualLinks(
    const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& links) {
  if (!product) return S_OK;
  for (const KIVIProduct_var& child : PrdListChildren(product)) {
    // A component without a context is not broken, so it is passed over before the lookup.
    if (child->GetContextCount() <= 0) continue;
    KIVIProduct_var context;
    (void)child->GetContext(1, context.Out());
    if (!context) links.Append(KIVBaseUnknown_var(child));
  }
  return S_OK;
}

HRESULT KIVPrsInputServices::GetInputModifiers(KIVBaseUnknown* input,
                                               KIVListValKIVBaseUnknown_var*& modifiers,
                                               KIVBaseUnknown_var& relay, int& index) {
  const KIVPrdCtxInputCalls_var contextual(input);
  // A null input gives a null `contextual`, so Answers is not called on it.
  if (!contextual || !input->Answers<KIVIPrdContextInput>()) return E_FAIL;
  contextual->GetModifiers(modifiers, relay, index);
  return modifiers ? S_OK : E_FAIL;
}

HRESULT KIVPrsInputServices::IsInputUpToDate(KIVBaseUnknown* object) {
  KIVIPrdContextInput_var input(object);
  if (!input) return E_FAIL;
  KIVUnicodeString path;
  PrdGiveCtxInputPath(input, path);
  // With neither a path nor a proxy in step the input counts as out of date, and IsUpToDate is not
  // asked.
  if (path.IsEmpty() && !HasProxyInStep(input)) return S_FALSE;
  return KIVISpecObject_var(input)->IsUpToDate() ? S_OK : S_FALSE;
}
