/*
 * Keeps a virtual link as the text of a path in one attribute of a feature, and turns this text
 * into a connector on request. Storing a path goes through StorePath, which also moves the
 * registration of the link. Pointing at a target computes the path from the relay, the product
 * that the link names under kPrdProductName, stores it, and then replaces the proxies. Resolving
 * can change the registration too, so even queries such as GetState and IsPointingTo have this
 * side effect. The derived class supplies the attribute keys; without a proxy key, the steps for
 * proxies do nothing.
 */
#include "product/paths/KIVPrdVirtualLinkAdapter.h"

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/paths/KIVPrdStep.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/KIVPrdVConnector.h"
#include "product/paths/PrdLinkRegistration.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"

KIV_DEFINE_CLASS(KIVPrdVirtualLinkAdapter, KIVBaseUnknown, KIVDataExtension)

namespace {

/// The first step of a path, and the rest.
struct FirstStep {
  // Splits at the first step only. "TimeStamp:12!VirtualCtor:a!" gives the protocol "TimeStamp",
  // the name "12" and the rest "VirtualCtor:a!".
  explicit FirstStep(const KIVUnicodeString& path) {
    const KIVWChar* text = nullptr;
    protocol = KIVWideText(SplitProt(path.ConvertToWChar(), &text)).get();
    name = KIVWideText(SplitName(text, &text)).get();
    rest = text;
  }

  KIVUnicodeString protocol, name, rest;
};

/// The position of the step "VirtualCtor", where the private part of a path starts. This part names
/// a virtual connector. -1 when the path does not end at one.
int StartOfPrivatePart(const KIVUnicodeString& path) {
  return path.SearchSubString("VirtualCtor:");
}

/// The path with another name in its first step; empty when the result would be no path.
KIVUnicodeString WithFirstName(const KIVUnicodeString& path, const KIVUnicodeString& name) {
  const FirstStep first(path);
  // An empty protocol means that the text has no first step to rename. Otherwise
  // "TimeStamp:12!VirtualCtor:a!" with the name "15" becomes "TimeStamp:15!VirtualCtor:a!".
  if (name.IsEmpty() || first.protocol.IsEmpty()) return {};
  return first.protocol + ":" + name + "!" + first.rest;
}

// Finds the product from which the paths of the link start. Callers test the relay itself and not
// only the result, since the object found may not be a product.
HRESULT GetRelay(const KIVITechnoLinkableCtorToProd_var& link, KIVIProduct_var& relay) {
  if (!link) return E_NOINTERFACE;
  KIVBaseUnknown_var found;
  const HRESULT result = link->GetNamedObject(kPrdProductName, IID_KIVIProduct, &found.Out());
  relay = found;
  return result;
}

HRESULT ComputePath(const KIVISpecObject_var& link, KIVIProduct* relay,
                    const KIVIProduct_var& seenThrough, KIVILinkableObject* target,
                    KIVUnicodeString& path) {
  KIVWChar* written = nullptr;
  KIVUnicodeString repName = "Default";
  int depth = 0;
  // A product as target needs only the steps that lead to it. For other targets, the
  // representation name is passed along as well.
  const HRESULT result = target->Answers<KIVIProduct>()
                             ? KIVPrdTechnoLinks::ComputeVirtualProductString(
                                   link, relay, seenThrough, &written, depth)
                             : KIVPrdTechnoLinks::Compute3DVirtualLinkString(
                                   link, relay, seenThrough, repName, target, &written, depth);
  path = KIVWideText(written).get();
  return result;
}

/// How far the steps lead. They begin with the product that the path starts from.
PrdPathReach ReachOf(const KIVTechnoSteps& steps) {
  PrdPathReach reach;
  for (const KIVIProduct_var product : steps) {
    // The first product has depth 0 and each further one adds 1, so three products give the third
    // one with depth 2. Steps that are not products are skipped and do not count.
    if (product) reach = {product, reach.product ? reach.depth + 1 : 0};
  }
  return reach;
}

bool IsListOfProxies(KIVISpecAttrKey* key) {
  return key->GetType() == tk_list && key->GetListType() == tk_external;
}

}  // namespace

// The text of the path

HRESULT KIVPrdVirtualLinkAdapter::GetPointingAttributeValue(KIVISpecAttrKey* key,
                                                            KIVUnicodeString& path) {
  return KIVISpecAttrTechno_var(this)->GetPath(key, path);
}

HRESULT KIVPrdVirtualLinkAdapter::GetFullPath(KIVUnicodeString& path) {
  // Starts from the stored text. When there is a relay, the steps are translated to what they mean
  // today; without one, the caller gets the text as it is stored. Path() skips this translation.
  const HRESULT result = GetPointingAttributeValue(PointingKey(), path);
  const KIVNoLoadScope noLoad;
  KIVIProduct_var relay;
  if (SUCCEEDED(result)) (void)GetRelay(this, relay);
  if (relay) path = PrdStepsMeantToday(relay, path, /*isStored=*/true);
  return result;
}

HRESULT KIVPrdVirtualLinkAdapter::SetFullPath(const KIVUnicodeString& path) {
  // Stays open until the return, so the resolving inside StorePath runs under it too.
  const KIVNoLoadScope noLoad;
  KIVIProduct_var relay;
  (void)GetRelay(this, relay);
  return StorePath(PointingKey(), relay ? PrdStepsMeantToday(relay, path) : path);
}

/// Stores the path, and registers the link with the new connector at once, also after an undo. If
/// the link registered only when somebody asks for its target, it would miss a rename before that.
HRESULT KIVPrdVirtualLinkAdapter::StorePath(KIVISpecAttrKey* key, const KIVUnicodeString& path) {
  // Stored first: when this fails, the link stays registered at its old connector, which still
  // matches the old path.
  const HRESULT result = KIVISpecAttrTechno_var(this)->SetPath(key, path);
  if (FAILED(result)) return result;
  // Must come before Resolve, which registers the link anew. In the other order, the new
  // registration would be lost.
  LeaveConnector();
  Resolve();  // enters the link at its new connector
  // The result of Resolve is not looked at. A path whose target cannot be reached now is still
  // stored with success.
  PrdFollowPathAfterUndo(this);
  return result;
}

HRESULT KIVPrdVirtualLinkAdapter::GetPublicPath(KIVUnicodeString& path) {
  KIVUnicodeString full;
  (void)GetFullPath(full);
  const int cut = StartOfPrivatePart(full);
  // A path that begins with its private part has no public part, so a cut at 0 fails here, while
  // GetPrivatePath accepts it and returns the whole path.
  if (cut <= 0) return E_FAIL;
  path = full.SubString(0, cut);
  return S_OK;
}

HRESULT KIVPrdVirtualLinkAdapter::GetPrivatePath(KIVUnicodeString& path) {
  // Read from the stored text, without the translation of GetFullPath.
  const KIVUnicodeString full = Path();
  const int cut = StartOfPrivatePart(full);
  if (cut < 0) return E_FAIL;
  path = full.SubString(cut, full.GetLengthInChar() - cut);
  return S_OK;
}

HRESULT KIVPrdVirtualLinkAdapter::SetPublicPath(const KIVUnicodeString& path) {
  KIVUnicodeString privatePart;
  (void)GetPrivatePath(privatePart);
  // A path without a private part leaves that text empty, and the new public part is then stored
  // alone.
  return SetFullPath(path + privatePart);
}

HRESULT KIVPrdVirtualLinkAdapter::SetPrivatePath(const KIVUnicodeString& path) {
  KIVUnicodeString publicPart;
  (void)GetPublicPath(publicPart);
  const KIVNoLoadScope noLoad;
  // The public part has already been translated by GetFullPath. It goes straight to StorePath,
  // since SetFullPath would translate it a second time.
  return StorePath(PointingKey(), publicPart + path);
}

HRESULT KIVPrdVirtualLinkAdapter::GetUpdateStamp(int& stamp) {
  const FirstStep first(Path());
  // "TimeStamp:42!" at the start gives 42. Another first step, or a name that is not a number,
  // gives E_FAIL.
  return first.protocol == "TimeStamp" && first.name.ConvertToNum(&stamp, "%d") ? S_OK : E_FAIL;
}

HRESULT KIVPrdVirtualLinkAdapter::GetDepth(int& depth) {
  const KIVUnicodeString path = Path();
  // A path without instance steps has depth 0 and succeeds. Only an empty path gives -1.
  depth = path.IsEmpty() ? -1 : PrdInstanceSteps(path).count;
  return depth < 0 ? E_FAIL : S_OK;
}

// Changes one part of the stored path in one of three ways. `firstName` goes before `position`,
// and `oldText` counts only when neither is set. The two others replace a whole step name by
// `newText`, whatever stood there.
HRESULT KIVPrdVirtualLinkAdapter::ReplaceConnectorSubPath(const KIVUnicodeString& oldText,
                                                          const KIVUnicodeString& newText,
                                                          unsigned char firstName, int position) {
  // An empty text to search for is refused only in the case that searches.
  if (oldText.IsEmpty() && !firstName && position == 0) return E_INVALIDARG;
  const KIVUnicodeString path = Path();
  if (path.IsEmpty()) return E_FAIL;
  KIVIProduct_var relay;
  if (const HRESULT result = GetRelay(this, relay); !relay) return result;

  KIVUnicodeString changed = path;
  if (firstName) {
    changed = WithFirstName(path, newText);
  } else if (position != 0) {
    // `position` counts from the third step, since "TimeStamp" and "CtorToProd" mostly stand before
    // the instances. In a path without one of them, the instances begin earlier.
    const int level = position + 2 - PrdInstanceSteps(path).before;
    changed = PrdWithInstanceStep(path, level, newText);
  } else {
    changed.ReplaceSubString(oldText, newText);
  }
  // An empty text is the sign that the step could not be renamed. Storing it would lose the path.
  if (changed.IsEmpty()) return E_FAIL;
  // An unchanged path is not stored again, which spares the link a new registration and its
  // instances a synchronization.
  return changed == path ? S_OK : SetPointingAttributeValue(PointingKey(), changed, relay);
}

// Pointing

HRESULT KIVPrdVirtualLinkAdapter::SetVirtualConnector(KIVIConnector* connector,
                                                      unsigned char makeProxy,
                                                      KIVIContainer* container,
                                                      KIVIProduct* product, KIVIProxyObject*) {
  if (!connector) return E_POINTER;
  // Only a virtual connector is accepted here. KIVPrdVCtorsServices::SetVirtualConnector first
  // turns a connector that stands for a proxy into the virtual one behind it.
  if (!connector->Answers<KIVIVirtualConnector>()) return E_NOINTERFACE;
  const KIVILinkableObject_var target = connector->GiveReferenceObject();
  const KIVIConnectable_var seenThrough = connector->GiveAssociatedConnectable();
  const KIVPrdVConnector_var known(connector);
  // Without a target no path can be computed to it, but the name of the connector is enough to
  // write one. No proxy is made in this case, as there is nothing to make it from.
  if (!target && known && seenThrough) return PointAtMissing(seenThrough, known->GetName());
  // The qualified name calls the overload of this class, even when a derived class overrides it. A
  // target or product that is still null ends there with E_INVALIDARG.
  return KIVPrdVirtualLinkAdapter::SetVirtualConnector(target, seenThrough, makeProxy, container,
                                                       product, nullptr);
}

/// Points at a connector whose target is not loaded. The name of the connector contains the path to
/// the target.
HRESULT KIVPrdVirtualLinkAdapter::PointAtMissing(const KIVIProduct_var& seenThrough,
                                                 const KIVUnicodeString& connectorName) {
  KIVIProduct_var relay;
  if (const HRESULT result = GetRelay(this, relay); !relay) return result;
  KIVUnicodeString path;
  // The product itself serves as target, which yields the right steps up to the private part. Only
  // the name after "VirtualCtor:" is then exchanged: "TimeStamp:3!VirtualCtor:a!" with the
  // connector name "b" becomes "TimeStamp:3!VirtualCtor:b!".
  HRESULT result = ComputePath(this, relay, seenThrough, KIVILinkableObject_var(seenThrough), path);
  if (FAILED(result)) return result;
  path = path.SubString(0, StartOfPrivatePart(path)) + "VirtualCtor:" + connectorName + "!";
  result = SetPointingAttributeValue(PointingKey(), path, relay);
  if (SUCCEEDED(result)) ReleaseProxies();
  return result;
}

HRESULT KIVPrdVirtualLinkAdapter::SetVirtualConnector(KIVILinkableObject* target,
                                                      KIVIConnectable* seenThrough,
                                                      unsigned char makeProxy,
                                                      KIVIContainer* container,
                                                      KIVIProduct* product, KIVIProxyObject*) {
  if (!target || !seenThrough) return E_INVALIDARG;
  KIVIProduct_var relay;
  if (const HRESULT result = GetRelay(this, relay); !relay) return result;
  KIVISpecAttrKey* const pAttrKey = PointingKey();
  if (!pAttrKey) return E_FAIL;
  // The path is read and written as a techno attribute, so a key of another type is a mistake in
  // the derived class and not a state that a caller could handle.
  if (pAttrKey->GetType() != tk_techno) {
    KIVFatalError("AssertionFailed:tk_techno == pAttrKey -> GetType()", __FILE__, __LINE__);
  }

  KIVUnicodeString path;
  HRESULT result = ComputePath(this, relay, seenThrough, target, path);
  if (SUCCEEDED(result)) result = SetPointingAttributeValue(pAttrKey, path, relay);
  if (FAILED(result)) return result;
  // Only after the new path is stored, so that a failure before this keeps the old path together
  // with its proxies. It also happens without `makeProxy`, because the old proxies belong to the
  // former target.
  ReleaseProxies();
  // When the proxy fails, its error is returned, but the link already points at the new target.
  return makeProxy ? KeepProxyOf(target, container, product) : result;
}

// Adds to StorePath the synchronization of the link's instances, which SetFullPath and
// SetPrivatePath do not start.
HRESULT KIVPrdVirtualLinkAdapter::SetPointingAttributeValue(KIVISpecAttrKey* key,
                                                            const KIVUnicodeString& path,
                                                            KIVIProduct* relay) {
  if (!key || !relay) return E_INVALIDARG;
  if (const HRESULT result = StorePath(key, path); FAILED(result)) return result;
  const KIVISpecObject_var link(this);
  // Names the one attribute that changed, so that the synchronization is given no others.
  const KIVListValKIVISpecAttribute_var changed{link->GetAttribute(key->GetName())};
  return KIVSpecSmartSynchroAllInstances(link, nullptr, 1, &changed, KIVISpecObject_var(relay),
                                         nullptr, 1, 1);
}

HRESULT KIVPrdVirtualLinkAdapter::GetProxyAttributeKey(KIVISpecAttrKey*& key) const {
  // A null key with S_OK means that the feature keeps no proxies. This is no error.
  key = nullptr;
  return S_OK;
}

/// Releases the proxies of the former target.
void KIVPrdVirtualLinkAdapter::ReleaseProxies() {
  if (KIVISpecAttrKey* const key = ProxyKey()) {
    (void)KIVPrdProxyServices::RemoveProxy(KIVISpecAttrAccess_var(this), IsListOfProxies(key));
  }
}

HRESULT KIVPrdVirtualLinkAdapter::KeepProxyOf(KIVILinkableObject* target, KIVIContainer* container,
                                              KIVIProduct* product) {
  KIVISpecAttrKey* const key = ProxyKey();
  if (!key) return S_OK;
  const bool isList = IsListOfProxies(key);
  // Two kinds of attribute can hold proxies: a list of external objects, or one external object.
  if (!isList && key->GetType() != tk_external) {
    KIVFatalError(
        "AssertionFailed:tk_external == kind || "
        "(tk_list == kind && tk_external == piAttrProxy->GetListType())",
        __FILE__, __LINE__);
  }
  // A target that cannot make proxies is still a valid target, so the link stays without one and
  // the call succeeds.
  if (!target->Answers<KIVIProxyFactory>()) return S_OK;
  KIVILinkableObject_var proxy;
  (void)KIVPrdProxyServices::CreateProxy(target, product, container, &proxy.Out());
  // The proxy itself is tested in place of the result of CreateProxy, as there is nothing to store
  // without it.
  if (!proxy) return E_FAIL;
  return KIVPrdProxyServices::StoreProxy(KIVISpecAttrAccess_var(this), proxy, key, isList);
}

// Resolving

HRESULT KIVPrdVirtualLinkAdapter::GetVirtualConnector(KIVIConnector*& connector,
                                                      unsigned char substituteProxies) {
  // Cleared first, so that each early return leaves a null connector.
  connector = nullptr;
  KIVISpecAttrKey* key = nullptr;
  // A null key can come with S_OK. Callers must therefore test the connector and not only the
  // result.
  if (const HRESULT result = GetPointingAttributeKey(key); FAILED(result) || !key) return result;
  // A registration made for another path is given up before the new walk. Existing is used because
  // a link that was never registered has nothing to leave.
  if (const auto registration = KIVIPrdLinkRegistration_var::Existing(this)) {
    registration->LeaveIfStale(Path());
  }

  const PrdPathWalk walk(this);
  KIVBaseUnknown_var object;
  KIVTechnoSteps steps;
  const HRESULT result = KIVISpecAttrTechno_var(this)->Resolve(key, &object.Out(), steps, nullptr);
  // The path led only part of the way. The link is registered at the last product reached,
  // together with what the names in the path say. This comes before the test of `result`, which
  // would otherwise return too early.
  if (!object && !steps.IsEmpty()) {
    if (const KIVIPrdLinkRegistration_var at{this})
      at->MoveTo(ReachOf(steps), PrdReachOfNames(Path(), steps));
  }
  if (FAILED(result)) return result;
  KIVIConnector_var found(object);
  // The path can end at an object that is no connector.
  if (!found) return E_NOINTERFACE;
  if (substituteProxies) TrySubstituteProxyCtorToVCtor(found);
  connector = found.Detach();
  return S_OK;
}

void KIVPrdVirtualLinkAdapter::TrySubstituteProxyCtorToVCtor(KIVIConnector_var& connector) {
  KIVISpecAttrKey* const key = ProxyKey();
  // Only a list of proxies is used for this. With a single proxy, the caller gets the virtual
  // connector itself.
  if (!key || !IsListOfProxies(key)) return;
  const KIVIProxyObject_var proxy = KIVISpecAttrAccess_var(this)->GetObject(key, 1);
  KIVPrdProxyConnector_var wrapped;
  // When no proxy connector can be made, the connector found by the path stays in place.
  if (SUCCEEDED(KIVPrdProxyConnector::CreateProxyConnector(connector, proxy, wrapped.Out()))) {
    connector = wrapped;
  }
}

unsigned char KIVPrdVirtualLinkAdapter::IsPointingTo(KIVIConnector* connector) {
  const KIVIConnector_var own = connector ? Resolve() : nullptr;
  if (!own) return 0;
  if (own == connector) return 1;  // also while its target is not loaded
  const KIVIConnectable_var product = own->GiveAssociatedConnectable();
  // Two different connectors count as the same end when both their product and their target agree.
  // One geometry seen through two instances is therefore not the same.
  if (!product || product != connector->GiveAssociatedConnectable()) return 0;
  const KIVILinkableObject_var target = own->GiveReferenceObject();
  // A missing target matches nothing, or two connectors with lost targets would look equal.
  return target && target == connector->GiveReferenceObject();
}

HRESULT KIVPrdVirtualLinkAdapter::GetState(KIVPrsVirtualLinkState& state) {
  KIVISpecAttrKey* key = nullptr;
  if (const HRESULT result = GetPointingAttributeKey(key); FAILED(result) || !key) return result;
  // Tested before resolving, to tell a link that was never set from one whose path leads nowhere.
  if (!KIVISpecAttrAccess_var(this)->HasValue(key)) {
    state = KIVVirtualLinkNoPath;
  } else {
    state = Resolve() ? KIVVirtualLinkResolved : KIVVirtualLinkUnresolved;
  }
  return S_OK;
}

HRESULT KIVPrdVirtualLinkAdapter::SetState(KIVPrsVirtualLinkState state) {
  KIVISpecAttrKey* key = nullptr;
  if (const HRESULT result = GetPointingAttributeKey(key); FAILED(result) || !key) return result;
  if (state == KIVVirtualLinkResolved) return Resolve() ? S_OK : S_FALSE;
  // For the unresolved state this is all that happens. The path stays stored, so the next request
  // for the connector resolves it again.
  if (state == KIVVirtualLinkNoPath || state == KIVVirtualLinkUnresolved) LeaveConnector();
  if (state != KIVVirtualLinkNoPath) return S_OK;
  PrdFollowPathAfterUndo(this);
  return KIVISpecAttrAccess_var(this)->Unset(key);
}

HRESULT KIVPrdVirtualLinkAdapter::ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                                           unsigned char add) {
  if (!connector) return E_INVALIDARG;
  if (!connector->Answers<KIVIVirtualConnector>()) return E_NOINTERFACE;
  const KIVIDatedInverseLinks_var pointing(connector);
  if (!pointing) return E_NOINTERFACE;

  const KIVBaseUnknown_var link(this);
  if (add) {
    // The registration is told the connector and the path it was reached by, which lets
    // LeaveIfStale notice a later change of the path.
    if (const KIVIPrdLinkRegistration_var at{link}) at->MoveTo(connector, Path());
    // Tested first, so that repeated calls do not enter the link twice. In the same way, removing
    // a link that is not there succeeds without effect.
    if (!pointing->HasInverseLink(link)) (void)pointing->AddInverseLink(link, int(stamp));
  } else if (pointing->HasInverseLink(link)) {
    (void)pointing->RemoveInverseLink(link);
  }
  return S_OK;
}

HRESULT KIVPrdVirtualLinkAdapter::EnterWithDepth(KIVIConnector* connector, bool add) {
  const KIVIPrdInverseLink_var links(connector);
  if (!links) return E_NOINTERFACE;
  int depth = 0;
  // Only entering needs the depth. Removal must also work when the path is already gone, so it
  // does not read it. Without a path the link is not entered, and the error of GetDepth is
  // returned.
  const HRESULT result = add ? GetDepth(depth) : S_OK;
  if (!add) {
    links->RemoveInverseLink(GetImpl());
  } else if (SUCCEEDED(result)) {
    links->AddInverseLink(GetImpl(), depth);
  }
  return result;
}

KIVISpecAttrKey* KIVPrdVirtualLinkAdapter::PointingKey() {
  KIVISpecAttrKey* key = nullptr;
  // A failure and a missing attribute both become null, so callers have one case to test.
  return SUCCEEDED(GetPointingAttributeKey(key)) ? key : nullptr;
}

KIVISpecAttrKey* KIVPrdVirtualLinkAdapter::ProxyKey() const {
  KIVISpecAttrKey* key = nullptr;
  return SUCCEEDED(GetProxyAttributeKey(key)) ? key : nullptr;
}

KIVUnicodeString KIVPrdVirtualLinkAdapter::Path() {
  KIVUnicodeString path;
  (void)GetPointingAttributeValue(PointingKey(), path);
  return path;
}

KIVIConnector_var KIVPrdVirtualLinkAdapter::Resolve() {
  KIVIConnector_var connector;
  (void)KIVPrdVirtualLinkAdapter::GetVirtualConnector(connector.Out(), /*substituteProxies=*/0);
  return connector;
}

void KIVPrdVirtualLinkAdapter::LeaveConnector() {
  // Does not make a registration just to leave it.
  if (const auto registration = KIVIPrdLinkRegistration_var::Existing(this)) registration->Leave();
}
