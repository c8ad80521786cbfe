#include "product/loading/KIVPrdGhostCBManager.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGhostInSession.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdDocumentProviders.h"

/// An extension for the few components whose activation is not watched. All others are watched, by
/// one subscription for all of them, and need no extension.
KIV_DECLARE(KIVIPrdUnwatched)
KIV_INTERFACE(KIVIPrdUnwatched, "")
class KIVIPrdUnwatched : public virtual KIVBaseUnknown {
 public:
  bool isSet = false;
};

class KIVEPrdUnwatched final : public KIVIPrdUnwatched {
  KIV_CLASS(KIVEPrdUnwatched)
};

KIV_DEFINE_CLASS(KIVEPrdUnwatched, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdUnwatched, KIVEPrdUnwatched)

namespace {

struct Watch {
  KIVEventSubscriber_var subscriber;
};

bool IsWatched(const KIVIProduct_var& product) {
  const auto unwatched = KIVIPrdUnwatched_var::Existing(product);
  if (unwatched && unwatched->isSet) return false;
  const KIVIProduct_var father = product->GetFatherProduct();
  return father && SUCCEEDED(father->IsReference());
}

void OnValueChanged(const char*, void*, KIVNotification* notification, void*, int) {
  const auto& edit = dynamic_cast<const KIVParmNotification&>(*notification);
  const KIVISpecAttrAccess_var attributes = KIVCke::GetFather(edit.GetInterfaceObject());
  const KIVIPrdGhost_var component(attributes);
  if (!component || !IsWatched(component)) return;
  const bool isActive = attributes->GetBoolean(attributes->GetAttrKey(kPrdActivationAttribute));

  // The attribute is written already. The session must start from the former state, or it would see
  // no change and record nothing for undo.
  const bool wasActive = !edit.HadValue() || (edit.EffectiveChange() ? !isActive : isActive);
  KIVIPrdGhostInSession_var(component)->SetStateCache(wasActive);
  (void)KIVPrdGhostServices::ChangeComponentActivation(component, !isActive, 1);
}

void StartWatching(const KIVIProduct_var& sample) {
  KIVEventSubscriber_var& subscriber = KIVSessionState<Watch>().subscriber;
  KIVICkeParm_var parameter;
  if (subscriber || FAILED(KIVPrdGhostServices::GetComponentActivationParm(sample, parameter))) {
    return;
  }
  subscriber = KIVNew<KIVEventSubscriber>();
  AddCallback(subscriber, KIVISpecAttrAccess_var(sample)->GetAttrKey(kPrdActivationAttribute),
              KIVIParmEvents_var(parameter)->GetValueChangedEvent(), OnValueChanged);
}

}  // namespace

void KIVPrdGhostCBManager::AddGhostCB(KIVIProduct* product) {
  if (!product) return;
  StartWatching(product);
  if (const auto unwatched = KIVIPrdUnwatched_var::Existing(product)) unwatched->isSet = false;
}

void KIVPrdGhostCBManager::RemoveGhostCB(KIVIProduct* product) {
  // Copies are not watched, and a million of them may go at once.
  if (!product || KIVSpecCopies::IsCopy(KIVISpecObject_var(product))) return;
  if (IsWatched(product)) KIVIPrdUnwatched_var(product)->isSet = true;
}

/// Shows the activation among a component's parameters, once it has been set.
class KIVPrdGhostParmProvider final : public KIVIParmProvider {
  KIV_CLASS(KIVPrdGhostParmProvider)

 public:
  HRESULT GetDirectChildren(const char*, KIVListValKIVBaseUnknown_var* parameters,
                            KIVBaseUnknown* object) override {
    const KIVISpecAttrAccess_var stored = KIVPrdPrivateServices::PrdGiveFirstInstance(object);
    if (!stored || !parameters) return E_FAIL;
    KIVISpecAttrKey* const key = stored->GetAttrKey(kPrdActivationAttribute);
    const KIVICkeParm_var parameter = stored->HasValue(key) ? KIVCke_GetParm(stored, key) : nullptr;
    if (!parameter) return E_FAIL;
    parameters->Append(parameter);
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPrdGhostParmProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIParmProvider, KIVPrdGhostParmProvider)

KIVBaseUnknown_var PrdNewGhostParmProvider() { return KIVNew<KIVPrdGhostParmProvider>(); }

void KIVPrdServices::DeclareComponentActivationCBs(const KIVIContainer_var& container) {
  if (!container) return;
  container->VisitMembers("KIVIProduct", [](KIVBaseUnknown* member) {
    KIVPrdGhostCBManager::AddGhostCB(KIVIProduct_var(member));
    return true;
  });
}

KIV_DEFINE_CLASS(KIVPrdLifeCycleModification, KIVSpecModification, KIVImplementation)

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification() = default;

KIVPrdLifeCycleModification::KIVPrdLifeCycleModification(KIVIProduct* product)
    : m_product(product) {}

void KIVPrdLifeCycleModification::Redo() {
  if (m_product) KIVPrdGhostCBManager::RemoveGhostCB(m_product);
}

void KIVPrdLifeCycleModification::Refuse() {
  if (m_product) KIVPrdGhostCBManager::AddGhostCB(m_product);
}
