// Finds the object for which a public name stands.

#include <unordered_set>

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVLastErrorScope.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPresence.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublisher.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The stored publication of which this one is a copy, or a copy of a copy.
KIVISpecObject_var OriginalOf(KIVISpecObject_var publication) {
  while (publication && !PrdIsOriginal(publication)) publication = publication->GetReference();
  return publication;
}

KIVIProxyObject_var ProxyOf(const KIVISpecObject_var& publication) {
  KIVIProxyObject_var proxy;
  GetPublicationProxy(publication, proxy.Out());
  return proxy;
}

/// The lower publication at which this one points, if any. Files of older versions store the lower
/// product and a bare name, which is replaced by a path here.
PrdPublicName LowerNameOf(const KIVISpecObject_var& publication) {
  if (KIVSpecStructure::SizeOf(publication, kPrdKeys.PUBLISHING_Etiquette) <= 0) return {};
  const KIVISpecAttrAccess_var attributes(publication);
  const KIVBaseUnknown_var pointed = attributes->GetObject(kPrdKeys.PUBLISHING_Pointage);
  if (!pointed) return PrdLowerNameOf(publication);

  const PrdPublicName lower{pointed, attributes->GetString(kPrdKeys.PUBLISHING_Etiquette)};
  if (const KIVIPrdObjectPublisher_var publisher = publication->GetFather(); publisher && lower) {
    const KIVLastErrorScope notTheirs;  // the caller only looks a name up
    publisher->PublishLowerPublication(PrdPublicNameOf(attributes), lower.publisher, lower.name);
  }
  return lower;
}

struct Target {
  KIVBaseUnknown_var object;
  KIVIProxyObject_var proxy;
};

/// The connector or parameter of a publication that points at no lower publication. While the part
/// of a parameter is not loaded, its proxy is answered.
Target OwnTargetOf(const KIVISpecObject_var& publication, bool proxyWanted) {
  const KIVISpecAttrAccess_var attributes(publication);
  if (const KIVIConnector_var connector = attributes->GetObject(kPrdKeys.PUBLISHING_Pointage)) {
    return {connector, proxyWanted ? ProxyOf(publication) : nullptr};
  }
  if (!KIVPrdDevelFlags::PublishParameters()) return {};
  const KIVISpecObject_var original = OriginalOf(publication);
  if (!original || !PrdValuedKey(original, kPrdTechnoTarget)) return {};
  if (const KIVBaseUnknown_var parameter = PrdTechnoTargetOf(original)) return {parameter, nullptr};
  const KIVIProduct_var component = PrdComponentOfTechnoTarget(original);
  if (!component || component->GetReferenceProduct()) return {};
  const KIVIProxyObject_var proxy = ProxyOf(publication);
  return {proxy, proxy};
}

/// The target at the end of a chain of publications. Empty when the chain ends early or leads in a
/// circle.
Target TargetBelow(PrdPublicName lower) {
  std::unordered_set<KIVISpecObject_var> passed;
  while (const KIVISpecObject_var publication = PrdFindPublication(lower.publisher, lower.name)) {
    lower = LowerNameOf(publication);
    if (!lower) return OwnTargetOf(publication, true);
    if (!passed.insert(OriginalOf(publication)).second) break;
  }
  return {};
}

}  // namespace

int ResolvePublication(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                       KIVBaseUnknown*& object, KIVUnicodeString& lowerName, int stopAtFirstLevel,
                       int proxyWanted, KIVIProxyObject*& proxy) {
  object = nullptr;
  const KIVISpecObject_var publication = PrdFindPublication(publisher, name);
  if (!publication) return 0;
  const PrdPublicName lower = LowerNameOf(publication);
  if (lower && stopAtFirstLevel) {
    object = KIVBaseUnknown_var(lower.publisher).Detach();
    lowerName = lower.name;
    return 2;
  }
  Target target = lower ? TargetBelow(lower) : OwnTargetOf(publication, proxyWanted);
  if (target.proxy) proxy = target.proxy.Detach();
  object = target.object.Detach();
  return object ? 1 : 0;
}

HRESULT ResolvePublicationWithProxy(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                                    KIVBaseUnknown*& object, KIVIProxyObject*& proxy) {
  KIVUnicodeString lowerName;
  return ResolvePublication(publisher, name, object, lowerName, 0, 1, proxy) ? S_OK : E_FAIL;
}

KIVBaseUnknown_var PrdLoadedPublishedObject(const KIVIPrdObjectPublisher_var& publisher,
                                            const KIVUnicodeString& name) {
  const KIVBaseUnknown_var object = PrdPublishedObject(publisher, name);
  // A proxy stands in for a parameter that is not loaded.
  if (object && !object->Answers<KIVIProxyObject>()) return object;
  std::unordered_set<KIVISpecObject_var> passed;
  for (PrdPublicName next{publisher, name}; next;) {
    (void)PrdLoadedReferenceOf(next.publisher);
    const KIVISpecObject_var publication = PrdFindPublication(next.publisher, next.name);
    if (!publication || !passed.insert(OriginalOf(publication)).second) break;
    next = LowerNameOf(publication);
  }
  return PrdPublishedObject(publisher, name);
}

int GetPublicationProxy(KIVISpecObject* publication, KIVIProxyObject*& proxy) {
  if (!publication) return static_cast<int>(E_INVALIDARG);
  proxy = nullptr;
  if (KIVPrdDevelFlags::ProxyForPubConnector()) {
    const KIVISpecAttrAccess_var attributes(publication);
    KIVIProxyObject_var stored = attributes->GetObject(PrdValuedKey(attributes, kPrdTargetProxy));
    proxy = stored.Detach();
  }
  return proxy ? 0 : 1;
}
