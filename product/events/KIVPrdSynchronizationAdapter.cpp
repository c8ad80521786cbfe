/*
 * Tells which attribute keys take part in a light synchronization, a complete one and one with
 * reset. Each question has two overloads that differ only in the list type, and they give
 * different answers. They append to the caller's list and return S_OK only when at least one key
 * was added.
 */
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/events/PrdSynchronize.h"
#include "product/model/KIVPrdModelAccess.h"

namespace {

/// Appends the keys that the catalog has. E_FAIL when it has none of them.
template <class List>
HRESULT AppendKeys(List& list, std::initializer_list<KIVISpecAttrKey*> keys) {
  // The caller's list may already hold entries, so only growth counts: a list of 3 that stays at 3
  // gives E_FAIL.
  const int before = list.Size();
  for (KIVISpecAttrKey* key : keys) {
    if (key) list.Append(key);
  }
  return list.Size() > before ? S_OK : E_FAIL;
}

template <class List>
HRESULT AppendCompleteKeys(List& list, bool withConnectors) {
  // A null in place of the connectors key is skipped by AppendKeys, and the other keys keep their
  // order.
  return AppendKeys(
      list, {withConnectors ? kPrdKeys.ASMPRODUCT_Connectors.Get() : nullptr,
             kPrdKeys.ASMPRODUCT_RepresentedBy, kPrdKeys.ASMPRODUCT_PubConnectors,
             kPrdKeys.ASMPRODUCT_AttrForLiterals, kPrdKeys.ASMPRODUCT_ComponentActivationState});
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdSynchronizationAdapter, KIVBaseUnknown, KIVCodeExtension)

HRESULT KIVPrdSynchronizationAdapter::GetListKeysLight(KIVListValKIVISpecAttrKey_var& keys) {
  return AppendKeys(keys, {kPrdKeys.ASMPRODUCT_Component});
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysLight(KIVListValKIVBaseUnknown_var&) {
  return E_FAIL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysComplete(KIVListValKIVBaseUnknown_var& keys) {
  return AppendCompleteKeys(keys, true);
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysComplete(KIVListValKIVISpecAttrKey_var& keys) {
  const KIVISpecObject_var feature(this);
  // The connectors are looked for on the reference, not on this feature. Without a reference, or
  // without a value there, that key is left out, while the other overload asks for it
  // unconditionally.
  const KIVISpecAttrAccess_var reference = feature ? feature->GetReference() : nullptr;
  return AppendCompleteKeys(keys, reference && reference->HasValue(kPrdKeys.ASMPRODUCT_Connectors));
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysCompleteWithReset(KIVListValKIVBaseUnknown_var&) {
  return E_FAIL;
}

HRESULT KIVPrdSynchronizationAdapter::GetListKeysCompleteWithReset(
    KIVListValKIVISpecAttrKey_var& keys) {
  return PrdRepairsOnOpen() ? AppendKeys(keys, {kPrdKeys.ASMPRODUCT_PubConnectors}) : E_FAIL;
}
