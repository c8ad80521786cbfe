/*
 * Stores a link's path in an attribute, finds the object at its end, and keeps the link registered
 * where changes of that object are reported. The product, publication and geometry setters share
 * StorePath, which writes the path, forgets the former target and points the link at the new one.
 * The getters answer from the remembered handles while these are alive; otherwise they make a Walk
 * along the stored path and can fill the handles again. A walk that finds no target ends in
 * WaitWhereItEnds. FlushCache drops handles and registrations together, and has to run before the
 * link is pointed elsewhere.
 */
#include "product/links/KIVEPrdLink.h"

#include <memory>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVLog.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/publications/PrdPublisher.h"

namespace {

template <class I>
bool IsAlive(const KIV_var<I>& handle) {
  // A handle can be set while its object has been removed, so both tests are needed.
  return handle && !handle->IsNull();
}

/// Answers the object as a plain pointer, which the caller has to release.
template <class I>
I* HandOut(KIV_var<I> handle) {
  return handle.Detach();
}

/// The published object and its product. For a connector these are its geometry and the product
/// that has the connector. True when both were found.
bool Unwrap(const KIVBaseUnknown_var& published, KIVILinkableObject*& object,
            KIVIProduct*& product) {
  if (const KIVIConnector_var connector{published}) {
    product = HandOut<KIVIProduct>(connector->GiveAssociatedConnectable());
    object = HandOut(connector->GiveReferenceObject());
  } else {
    object = HandOut<KIVILinkableObject>(published);
  }
  // For an object that is no connector, `product` is left as the caller set it. With a null
  // product the answer is then false although `object` was found, a case that GetPointedObject
  // tests for itself.
  return object && product;
}

/// Finds the uppermost publication of the connector to which a path from `relay` can lead. The
/// connector belongs to `product`.
bool FindPublication(KIVIConnector* connector, const KIVIProduct_var& relay,
                     const KIVIProduct_var& product, KIVIPrdObjectPublisher_var& publisher,
                     KIVUnicodeString& name) {
  const KIVIPrdObjectPublisher_var top(PrdFindCxCtorCommonAncestor(relay, product));
  KIVListValKIVBaseUnknown_var* oPublishers = nullptr;
  KIVListValKIVUnicodeString* oPublicNames = nullptr;
  const HRESULT result =
      FromConnectorToUpperPublications(connector, top, oPublishers, oPublicNames);
  // Both lists are taken over before the result is checked, so they are freed on every return.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> publishers(oPublishers);
  const std::unique_ptr<KIVListValKIVUnicodeString> names(oPublicNames);
  if (FAILED(result)) {
    // clang-format off
    KIV_ASSERT(oPublishers==NULL && oPublicNames==NULL);
    // clang-format on
    return false;
  }
  KIV_ASSERT(oPublishers && oPublicNames);
  // These lists count from 1, so this is the first entry of each.
  publisher = (*publishers)[1];
  name = (*names)[1];
  return true;
}

/// The public name at the end of the path; empty when its instance names do not lead to a
/// publisher.
KIVUnicodeString PublicNameIn(const KIVUnicodeString& path, const PrdPathReach& named) {
  constexpr std::u16string_view kStep = u"!Publication:";
  const std::size_t step = path.View().rfind(kStep);
  // The instance steps written in the path must equal the number that the names lead to. If the
  // path has three and only two are reached, the publisher is not known and the name stays empty.
  if (step == path.View().npos || PrdInstanceSteps(path).count != named.depth) return {};
  const std::u16string_view name = path.View().substr(step + kStep.size());
  // The name ends at the next '!' or at the end of the path: "!Publication:Axis!Face" and
  // "!Publication:Axis" both give "Axis" to PrdPresentName.
  return PrdPresentName(named.product, PrdNamed::Publication,
                        KIVUnicodeString(name.substr(0, name.find(u'!'))));
}

}  // namespace

KIV_DEFINE_CLASS(KIVEPrdLink, KIVPrdRelayUserUpdate, KIVDataExtension, "PRDLINK")
KIV_TIE(KIVICstChanged, KIVEPrdLink)
KIV_TIE(KIVIPrdLink, KIVEPrdLink)
KIV_TIE(KIVIPrsLateDependencies, KIVEPrdLink)
KIV_TIE(KIVIPublicationImpacts, KIVEPrdLink)
KIV_TIE(KIVPathKeeperCalls, KIVEPrdLink)
KIV_TIE(KIVISpecObject, KIVEPrdLink)
KIV_TIE(KIVISpecUpdate, KIVEPrdLink)

// Surroundings

KIVIProduct* KIVEPrdLink::GetRelay() {
  // The relay is the product at which the path starts. Without a father it is the root product of
  // the document; with one, it depends on the father's kind. Any other father gives null, on which
  // StorePath fails. The caller owns the pointer, hence the Adopt at the calls.
  const KIVISpecObject_var father = GetFather();
  if (!father) return HandOut(PrdGiveDocRootProduct(PrdDocumentOf(GetImpl())));

  KIVBaseUnknown_var relay;
  if (const KIVITechnoLinkableCtorToProd_var step{father}) {
    if (FAILED(step->GetNamedObject(u"Product", IID_KIVIProduct, &relay.Out()))) return nullptr;
  } else if (father->Answers<KIVIPrdConnection>()) {
    relay = PrdProductAbove(GetImpl());
  }
  return HandOut<KIVIProduct>(relay);
}

KIVIPrdConnection* KIVEPrdLink::GetConnection() { return HandOut<KIVIPrdConnection>(GetFather()); }

// The stored path

KIVISpecAttrKey* KIVEPrdLink::PathKey() {
  const KIVISpecAttrAccess_var hAcc(this);
  const bool techno = Answers<KIVISpecAttrTechno>();
  KIV_ASSERT(!!hAcc && !!techno);
  return hAcc->GetAttrKey(kPrdLinkPath);
}

KIVUnicodeString KIVEPrdLink::StoredPath() {
  KIVISpecAttrKey* const key = PathKey();
  KIVUnicodeString path;
  (void)KIVISpecAttrTechno_var(this)->GetPath(key, path);  // `path` stays empty when none is stored
  return path;
}

PRDLinkType KIVEPrdLink::GetLinkType() {
  // The type is read from the path on first use and then kept. Forget sets it back to PRDLinkNone,
  // so that a new path is read again.
  if (m_type == PRDLinkNone) {
    KIVUnicodeString path = StoredPath();
    IdentifyTechnoPath(path, m_type);
  }
  return m_type;
}

/// Stores the path that `write` makes, and points the link at its end. When this fails, the link
/// keeps its former target.
HRESULT KIVEPrdLink::StorePath(const PathWriter& write, PRDLinkType type,
                               const KIVISpecObject_var& product,
                               const std::function<void(int depth)>& pointAt) {
  KIVISpecAttrKey* const key = PathKey();
  const auto relay = KIVIProduct_var::Adopt(GetRelay());
  if (!key || !relay) return E_FAIL;

  KIVWChar* text = nullptr;
  int depth = 0;
  // The new path is computed before anything is changed, so a failure here leaves the link as it
  // was.
  const HRESULT written = write(relay, &text, depth);
  const KIVWideText path(text);
  if (FAILED(written)) return written;

  if (GetUpdInited()) ResetForUpdate();
  const HRESULT result = KIVISpecAttrTechno_var(this)->SetPath(key, path.get());
  if (FAILED(result)) return result;
  // Instances share this path, so their remembered targets are out of date too. This waits until
  // SetPath has succeeded, which is what keeps the former target on failure.
  ForEachInstance(&KIVEPrdLink::Forget);
  RecordLinkChange();
  // Has to follow Forget, which resets the type.
  m_type = type;

  // The path starts at the relay. When `product` is the relay or lies below it, the link can point
  // at the object that it was given, without following the path.
  if (product == relay ||
      KIVPrdObjectServices::HeIsMyAncestor(product, KIVISpecObject_var(relay))) {
    pointAt(depth);
  } else {
    ResolveByType();
  }
  return result;
}

HRESULT KIVEPrdLink::StoreVirtualPath(const std::function<HRESULT()>& write) {
  if (GetUpdInited()) ResetForUpdate();
  const HRESULT result = write();
  if (FAILED(result)) return result;
  // As in StorePath, the former target is forgotten only after a successful write. No type is set
  // here: Forget has cleared it, and ResolveByType reads it from the new path.
  ForEachInstance(&KIVEPrdLink::Forget);
  RecordLinkChange();
  ResolveByType();
  return result;
}

HRESULT KIVEPrdLink::SetProductValue(KIVIProduct* product) {
  const auto write = [&](KIVIProduct* relay, KIVWChar** path, int& depth) {
    return KIVPrdTechnoLinks::ComputeProductString(this, relay, product, path, depth);
  };
  return StorePath(write, PRDLinkProduct, product,
                   [&](int depth) { PointAtProduct(product, depth); });
}

HRESULT KIVEPrdLink::SetValue(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) {
  if (!publisher) {
    KIVSysLogAbend("KIVEPrdLink::SetValue called with a NULL argument");
    return E_INVALIDARG;
  }
  const auto write = [&](KIVIProduct* relay, KIVWChar** path, int& depth) {
    return KIVPrdTechnoLinks::ComputeRelayLinkString(GetImpl(), relay, publisher, publicName, path,
                                                     depth);
  };
  return StorePath(write, PRDLinkPublication, publisher,
                   [&](int depth) { PointAtPublication(publisher, publicName, depth); });
}

HRESULT KIVEPrdLink::SetGeometryValue(KIVIProduct* product, KIVUnicodeString& repName,
                                      KIVILinkableObject* object) {
  // Geometry with a published connector is linked through the publication, so the type becomes
  // PRDLinkPublication and `repName` is not used. Without a product, connector or publication, the
  // path leads to the geometry itself.
  if (const KIVIConnector_var connector = product ? product->GetConnector(object) : nullptr) {
    KIVIPrdObjectPublisher_var publisher;
    KIVUnicodeString name;
    if (FindPublication(connector, KIVIProduct_var::Adopt(GetRelay()), product, publisher, name)) {
      return SetValue(publisher, name);
    }
  }
  const auto write = [&](KIVIProduct* relay, KIVWChar** path, int& depth) {
    return KIVPrdTechnoLinks::Compute3DLinkString(GetImpl(), relay, product, repName, object, path,
                                                  depth);
  };
  return StorePath(write, PRDLinkGeometry, product,
                   [&](int depth) { PointAtGeometry(product, object, depth); });
}

void KIVEPrdLink::UnsetValue() {
  const KIVISpecAttrAccess_var hAcc(this);
  KIV_ASSERT(!!hAcc);
  if (GetUpdInited()) ResetForUpdate();
  PrdSeenStamps::RemoveFrom(this);
  // A link without a stored path has no change to record. The handles and registrations below are
  // dropped in either case, for the instances as well.
  if (hAcc->HasValue(PathKey()) && SUCCEEDED(hAcc->Unset(PathKey()))) RecordLinkChange();
  ForEachInstance(&KIVEPrdLink::FlushCache);
  ForEachInstance(&KIVEPrdLink::LeaveVirtualConnector);
}

// Resolving. A program can ask for a product when the link points at geometry, and the other way
// round. The link then stays registered where it is.

KIVEPrdLink::Walk::Walk(KIVEPrdLink& link) : walker(&link) {
  KIVISpecAttrKey* const key = link.PathKey();
  const KIVISpecAttrTechno_var techno(&link);
  // Without a path `result` stays E_FAIL and `pointed` empty, so callers treat it like a missing
  // target.
  if (!techno->HasPath(key)) return;
  result = techno->Resolve(key, &pointed.Out(), steps, nullptr);
  for (const KIVITechnoLinkable* step : steps) {
    if (KIVIProduct_var product{step}) {
      // `deepest` ends as the last product, which need not be the last step. Three steps of which
      // the first two are products give `products` 2, the second step as `deepest`, and 1 from
      // CountOtherSteps.
      deepest = std::move(product);
      ++products;
    }
  }
}

void KIVEPrdLink::Walk::ListInstances(KIVListValKIVBaseUnknown_var*& instances) const {
  if (!instances) instances = new KIVListValKIVBaseUnknown_var(steps.Size() + 1);
  for (const KIVIProduct_var product : steps) {
    // Steps that are no products give an empty handle and are passed over, and so are reference
    // products.
    if (product && FAILED(product->IsReference())) instances->Append(product);
  }
}

HRESULT KIVEPrdLink::Resolve(KIVILinkableObject*& object, KIVIProduct*& product, int) {
  object = nullptr;
  product = nullptr;
  // Both handles are needed. A link to a product sets only m_product, so it walks its path on each
  // call.
  if (!IsAlive(m_object) || !IsAlive(m_product)) {
    const Walk walk(*this);
    // Publications and geometry are registered with one less than the number of products passed:
    // three products give 2. ResolveProduct uses the full count.
    const int depth = walk.products - 1;
    if (!walk.pointed) {
      WaitWhereItEnds(walk);
      return walk.result;
    }
    if (const KIVIPrdPublication_var publication{walk.pointed}) {
      FlushCache();
      PointAtPublication(PrdPublisherOf(publication), publication->GetName(), depth);
      // This does not come back here: GetPointedObject calls Resolve only while m_object and
      // m_product are alive, and FlushCache has just emptied both.
      return GetPointedObject(object, product);
    }
    const KIVILinkableObject_var found(walk.pointed);
    if (!found) return E_NOINTERFACE;
    if (found->Answers<KIVIProduct>() || !walk.deepest) {
      (void)ResolveProduct(KIVIProduct_var().Out());  // registers the link with the product
      object = HandOut(found);
      // `product` is null when the path passes no product, and the result is still S_OK.
      product = HandOut(walk.deepest);
      return S_OK;
    }
    FlushCache();
    m_type = PRDLinkGeometry;
    PointAtGeometry(walk.deepest, found, depth);
    RecordLinkChange();
  }
  object = HandOut(m_object);
  product = HandOut(m_product);
  return S_OK;
}

HRESULT KIVEPrdLink::ResolveProduct(KIVIProduct*& product) {
  product = nullptr;
  if (!IsAlive(m_product)) {
    const Walk walk(*this);
    if (!walk.pointed) {
      WaitWhereItEnds(walk);
      return E_FAIL;
    }
    const KIVIProduct_var found(walk.pointed);
    if (!found) return E_NOINTERFACE;
    FlushCache();
    PointAtProduct(found, walk.products);
    // An instance without a reference product is registered and also waits. Otherwise Reconnect
    // would return at once, since m_product is set.
    if (!found->GetReferenceProduct()) m_places.Wait(GetImpl(), found);
    RecordLinkChange();
    m_type = PRDLinkProduct;
  }
  product = HandOut(m_product);
  return S_OK;
}

HRESULT KIVEPrdLink::GetPublisher(KIVIPrdObjectPublisher*& publisher,
                                  KIVUnicodeString& publicName) {
  publisher = nullptr;
  if (IsAlive(m_publication)) {
    publisher = HandOut(PrdPublisherOf(m_publication));
    if (!publisher) return E_FAIL;
    publicName = m_publication->GetName();
    return publicName.IsEmpty() ? E_FAIL : S_OK;
  }

  const Walk walk(*this);
  if (!walk.pointed) {
    WaitWhereItEnds(walk);
    return walk.result;
  }
  const KIVIPrdPublication_var publication(walk.pointed);
  if (!publication) return E_NOINTERFACE;
  publicName = publication->GetName();

  // The last step is taken as the publisher; steps count from 1.
  const KIVIPrdObjectPublisher_var owner(walk.steps.IsEmpty() ? nullptr
                                                              : walk.steps[walk.steps.Size()]);
  if (const KIVIPrdPublication_var named = PrdFindPublication(owner, publicName)) {
    // The name leads to another publication than the path did, so publisher and name together
    // would not identify the target.
    if (named != publication) return E_FAIL;
    FlushCache();
    PointAtPublication(owner, publicName, walk.steps.Size() - 1);
  }
  m_type = PRDLinkPublication;
  publisher = HandOut(owner);
  return S_OK;
}

HRESULT KIVEPrdLink::GetPointedObject(KIVILinkableObject*& object, KIVIProduct*& product) {
  object = nullptr;
  product = nullptr;
  if (IsAlive(m_object) && IsAlive(m_product)) return Resolve(object, product, 0);
  if (IsAlive(m_publication)) {
    const auto published = KIVBaseUnknown_var::Adopt(m_publication->GetObject());
    return Unwrap(published, object, product) ? S_OK : E_FAIL;
  }

  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
  if (const HRESULT result = GetPublisher(publisher.Out(), name); FAILED(result)) return result;
  const auto published = PrdPublishedObject(publisher, name);
  if (Unwrap(published, object, product)) return S_OK;
  // An object that is no connector comes without a product, and is enough here. A connector has to
  // give both.
  return object && !published->Answers<KIVIConnector>() ? S_OK : E_FAIL;
}

// The cache, and the registration with the target

void KIVEPrdLink::PointAtProduct(const KIVIProduct_var& product, int depth) {
  m_product = product;
  m_places.Register(GetImpl(), product, depth);
}

void KIVEPrdLink::PointAtGeometry(const KIVIProduct_var& product,
                                  const KIVILinkableObject_var& object, int depth) {
  m_product = product;
  m_object = object;
  // The connector is preferred as the place to register; geometry without one is registered at its
  // product. `product` must not be null.
  const KIVIPrdInverseLink_var connector(product->GetConnector(object));
  m_places.Register(GetImpl(), connector ? connector : KIVIPrdInverseLink_var(product), depth);
}

void KIVEPrdLink::PointAtPublication(const KIVIPrdObjectPublisher_var& publisher,
                                     const KIVUnicodeString& name, int depth) {
  if (!publisher) return;
  // Registered under the name before the publication is looked up, so this is done even when the
  // publisher has none of that name. The link then waits at the publisher. As m_places does not
  // know this registration, RemoveInverseLinks has to undo it separately.
  publisher->AddPointingObject(GetImpl(), name, depth);
  m_publication = PrdFindPublication(publisher, name);
  if (!m_publication) m_places.Wait(GetImpl(), publisher);
}

/// The path ends early. The link is registered at the products on the part that exists, and follows
/// their renames. It also hears when the next component is added, loaded or activated, and when the
/// public name exists again.
void KIVEPrdLink::WaitWhereItEnds(const Walk& walk) {
  FlushCache();
  // When not even one product was reached there is nowhere to register, and the link is left
  // unregistered.
  if (!walk.deepest) return;
  const KIVUnicodeString path = StoredPath();
  const PrdPathReach named = PrdReachOfNames(path, walk.steps);
  const KIVUnicodeString publicName = PublicNameIn(path, named);
  const KIVIPrdInverseLink_var publication(PrdFindPublication(named.product, publicName));
  m_places.Register(GetImpl(), publication ? publication : KIVIPrdInverseLink_var(named.product),
                    named.depth);
  // A missing component is awaited at the last product reached. A missing public name is awaited
  // at the product that should show it, to which the instance names lead.
  m_places.Wait(GetImpl(), publication || publicName.IsEmpty() ? walk.deepest : named.product);
  RecordLinkChange();
}

void KIVEPrdLink::RemoveInverseLinks() {
  if (IsAlive(m_publication)) {
    if (const KIVIPrdObjectPublisher_var publisher = PrdPublisherOf(m_publication)) {
      // Undoes AddPointingObject, so it needs the publisher and the present name, both read from
      // the publication.
      publisher->RemovePointingObject(GetImpl(), m_publication->GetName());
    }
  } else if (const auto removed = KIVIPrdInverseLink_var::Existing(m_publication)) {
    removed->RemoveInverseLink(GetImpl());  // an undo may restore the publication
  }
  m_places.Leave(GetImpl());
}

void KIVEPrdLink::FlushCache() {
  // Comes first because it reads m_publication to find where the link is registered. The stored
  // path and m_type are kept, so the link can be resolved again.
  RemoveInverseLinks();
  m_publication = nullptr;
  m_product = nullptr;
  m_object = nullptr;
}
