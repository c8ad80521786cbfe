#include "platform/feature/KIVSpecProxy.h"

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecProxyFactory.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/LifeCycleObject.h"

namespace {

/// The start-up of proxies and its keys.
struct ProxyModel {
  static const ProxyModel& Get() { return KIVSessionState<ProxyModel>(); }

  KIVISpecAttrKey* Key(const char* name) const {
    const KIVISpecAttrAccess_var attributes(startUp.RetrieveSU());
    return attributes ? attributes->GetAttrKey(name) : nullptr;
  }

  const KIVOsmSUHandler startUp{"PROXY", "", "Proxies.feat"};
  KIVISpecAttrKey* const target = Key("Target");
  KIVISpecAttrKey* const proxyClass = Key("Class");
  KIVISpecAttrKey* const stamp = Key("Stamp");
  KIVISpecAttrKey* const users = Key("Users");
  KIVISpecAttrKey* const holds = Key("Holds");
  KIVISpecAttrKey* const deactivated = Key("Deactivated");
};

KIVUnicodeString StampText(KIVSpecProxy& proxyClass, const KIVILinkableObject_var& target) {
  KIVString text;
  for (const unsigned char byte : proxyClass.ComputeTimeStampOnLinkable(target)) {
    text += {"0123456789abcdef"[byte / 16], "0123456789abcdef"[byte % 16]};
  }
  return text;
}

_SEQUENCE_octet TargetLinkOf(KIVBaseUnknown* proxy) {
  const KIVISpecAttrAccess_var values(proxy);
  return values ? values->GetLink(ProxyModel::Get().target) : _SEQUENCE_octet();
}

bool AreSameLinks(const _SEQUENCE_octet& a, const _SEQUENCE_octet& b) {
  int equal = 0;
  return SUCCEEDED(KIVCompareName_B(a, b, equal)) && equal;
}

}  // namespace

class KIVESpecProxyObject final : public KIVIProxyObject {
  KIV_CLASS(KIVESpecProxyObject)

 public:
  HRESULT GetTarget(const IID& iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    const KIVBaseUnknown_var target = Target();
    return target ? target->QueryInterface(iid, out) : E_FAIL;
  }

  HRESULT IsTargetLoaded() override { return Target() ? S_OK : E_FAIL; }

  HRESULT IsSynchronized() override {
    KIVUnicodeString stamp;
    if (!GetPresentStamp(stamp)) return E_FAIL;
    return stamp == Values()->GetString(Model().stamp) ? S_OK : S_FALSE;
  }

  HRESULT Synchronize() override {
    KIVUnicodeString stamp;
    if (!GetPresentStamp(stamp)) return E_FAIL;
    if (stamp == Values()->GetString(Model().stamp)) return S_OK;
    return Values()->SetString(Model().stamp, stamp);
  }

  int AddRefProxy(const KIVUnicodeString& user) override {
    const int position = PositionOf(user);
    if (position > Values()->GetListSize(Model().users) &&
        FAILED(Values()->AppendString(Model().users, user))) {
      return 0;
    }
    ChangeHolds(position, +1);
    return CountHolds();
  }

  int ReleaseProxy(const KIVUnicodeString& user) override {
    if (IsNull()) return -1;
    const int position = PositionOf(user);
    if (Values()->GetInteger(Model().holds, position) <= 0) return CountHolds();
    ChangeHolds(position, -1);
    if (const int left = CountHolds(); left > 0) return left;
    LifeCycleObject_var(this)->remove(0);
    return -1;
  }

  void Deactivate() override {
    if (!IsDeactivated()) (void)Values()->SetBoolean(Model().deactivated, 1);
  }

  unsigned char IsDeactivated() override { return Values()->GetBoolean(Model().deactivated); }

 private:
  KIVISpecAttrAccess_var Values() { return this; }

  KIVBaseUnknown_var Target() { return Values()->GetObject(Model().target, 0, IN_SESSION); }

  /// Computes the stamp that the target has now. False when the target is out of reach or the proxy
  /// is deactivated.
  bool GetPresentStamp(KIVUnicodeString& stamp) {
    const KIVILinkableObject_var target(Target());
    if (!target || IsDeactivated()) return false;
    const KIVUnicodeString className = Values()->GetString(Model().proxyClass);
    KIVSpecProxy_var proxyClass = KIVInstantiate<KIVSpecProxy>(className.ConvertToChar());
    if (!proxyClass) proxyClass = KIVNew<KIVSpecProxy>();
    stamp = StampText(*proxyClass, target);
    return true;
  }

  /// The user's position in the list of users; past its end for one who has never held the proxy.
  int PositionOf(const KIVUnicodeString& user) {
    const KIVISpecAttrAccess_var values = Values();
    const int size = values->GetListSize(Model().users);
    int position = 1;
    while (position <= size && values->GetString(Model().users, position) != user) ++position;
    return position;
  }

  /// Changes how often the user at this position holds the proxy. Does nothing on a removed proxy.
  void ChangeHolds(int position, int change) {
    const KIVISpecAttrAccess_var values = Values();
    const int holds = values->GetInteger(Model().holds, position) + change;
    (void)values->SetInteger(Model().holds, holds, position);
  }

  int CountHolds() {
    const KIVISpecAttrAccess_var values = Values();
    int count = 0;
    for (int position = values->GetListSize(Model().holds); position > 0; --position) {
      count += values->GetInteger(Model().holds, position);
    }
    return count;
  }

  static const ProxyModel& Model() { return ProxyModel::Get(); }
};

KIV_DEFINE_CLASS(KIVESpecProxyObject, KIVBaseUnknown, KIVCodeExtension, "PROXY")
KIV_TIE(KIVIProxyObject, KIVESpecProxyObject)

KIV_DEFINE_CLASS(KIVSpecProxy, KIVBaseUnknown, KIVImplementation)

KIVSpecProxy::KIVSpecProxy(const KIVILinkableObject_var& target, const KIVIContainer_var& container,
                           const char* name)
    : m_target(target), m_container(container), m_name(name) {}

KIVSpecProxy::KIVSpecProxy(int) {}

HRESULT KIVSpecProxy::CreateFeature(KIVIProxyObject*& proxy) {
  proxy = nullptr;
  if (!m_target || m_target->IsNull()) return E_FAIL;
  const ProxyModel& model = ProxyModel::Get();
  const KIVISpecAttrAccess_var values(model.startUp.Instanciate(m_name, m_container));
  if (!values) return E_FAIL;
  if (FAILED(values->SetSpecObject(model.target, m_target)) ||
      FAILED(values->SetString(model.proxyClass, IsA())) ||
      FAILED(values->SetString(model.stamp, StampText(*this, m_target)))) {
    LifeCycleObject_var(values)->remove(0);
    return E_FAIL;
  }
  proxy = KIVIProxyObject_var(values).Detach();
  return S_OK;
}

_SEQUENCE_octet KIVSpecProxy::ComputeTimeStampOnLinkable(const KIVILinkableObject_var& target) {
  return target ? target->GetLastModificationId() : _SEQUENCE_octet();
}

HRESULT KIVSpecProxyFactory::Reserved() { return E_NOTIMPL; }

HRESULT KIVSpecProxyFactory::CreateProxy(const KIVIContainer_var& container,
                                         KIVIProxyObject*& proxy) {
  const KIVILinkableObject_var target(this);
  if (SUCCEEDED(IsProxyAlreadyThere(container, target, proxy))) return S_FALSE;
  return KIVNew<KIVSpecProxy>(target, container, ProxyName())->CreateFeature(proxy);
}

HRESULT KIVSpecProxyManager::CreateProxyAndRegister(const KIVIContainer_var& container,
                                                    const KIVILinkableObject_var& target,
                                                    KIVIProxyObject*& proxy) {
  proxy = nullptr;
  const KIVIProxyFactory_var factory(target);
  return factory ? factory->CreateProxy(container, proxy) : E_FAIL;
}

HRESULT IsProxyAlreadyThere(const KIVIContainer_var& container,
                            const KIVILinkableObject_var& target, KIVIProxyObject*& proxy) {
  proxy = nullptr;
  if (!container || !target) return E_FAIL;
  const _SEQUENCE_octet link = target->GetName_B(0);
  const auto isIt = [&](KIVBaseUnknown* candidate) {
    KIVIProxyObject_var found(candidate);
    if (found && KIVISpecObject_var(found)->GetFeatContainer() == container &&
        !found->IsDeactivated() && AreSameLinks(TargetLinkOf(found), link)) {
      proxy = found.Detach();
    }
    return proxy != nullptr;
  };

  // A feature knows who points at it; for any other target the container is searched.
  if (target->Answers<KIVISpecAttrAccess>()) {
    (void)KIVSpecStructure::FindPointing(target, ProxyModel::Get().target, isIt);
  } else {
    container->VisitMembers("KIVIProxyObject", [&](KIVBaseUnknown* each) { return !isIt(each); });
  }
  return proxy ? S_OK : E_FAIL;
}

HRESULT IsPointingAt(KIVIProxyObject* proxy, const _SEQUENCE_octet& link) {
  if (!proxy) return E_FAIL;
  if (AreSameLinks(TargetLinkOf(proxy), link)) return S_OK;
  KIVISpecObject_var target;
  _SEQUENCE_octet reference;
  return SUCCEEDED(proxy->GetTarget(IID_KIVISpecObject, target.OutVoid())) &&
                 SUCCEEDED(target->GetSequenceReference(reference)) && AreSameLinks(reference, link)
             ? S_OK
             : E_FAIL;
}

KIVIDocId_var GetPointedDocId(KIVIProxyObject* proxy) {
  return KIVCreateDocIdFromNameB(TargetLinkOf(proxy));
}
