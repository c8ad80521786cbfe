/*
 * Keeps the virtual connectors of a product, each under the name that stands for its target in a
 * path. An object is turned into a name by GetName, and a name into a connector by a lookup that
 * makes a new one if needed. The list m_connectors and the index m_byName hold the same
 * connectors, so they are changed together, through Insert and TakeOut or by emptying both.
 * Connectors may exist before their target is found and are resolved again on a later search.
 */
#include "product/paths/KIVEPrdVCtorsMngr.h"

#include "platform/feature/KIVIConnectable.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/PrdPointing.h"

KIV_DEFINE_CLASS(KIVEPrdVCtorsMngr, KIVPrdStep, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdVCtorsMngr, KIVEPrdVCtorsMngr)
KIV_TIE(KIVITechnoLinkableVirtualCtor, KIVEPrdVCtorsMngr)

namespace {

// Takes off a single mark: "A!B!" becomes "A!B". GetName and GetNamedObject both use it, so the
// name made from an object and the one read from a path match in the index.
std::u16string_view WithoutLastMark(std::u16string_view name) {
  if (name.ends_with(u'!')) name.remove_suffix(1);
  return name;
}

// The publisher is asked of the reference product, not of the instance, and the way to the name
// depends on whether that reference comes from a part.
HRESULT NameParameter(const KIVIProduct_var& product, IUnknown* parameter, KIVWChar** name) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  const KIVIPrdObjectPublisher_var publisher(reference);
  if (!publisher) return E_FAIL;
  return KIVPrdIsAProductFromKIVPart(reference)
             ? KIVPrdTechnoLinks::ComputePublicationString(parameter, publisher, name)
             : KIVPrdTechnoLinks::ComputePrdParameterPublication(parameter, publisher, name);
}

}  // namespace

// Mode 1 looks for a virtual connector, 2 for a real one, 3 for both, 4 goes by name and makes one
// if needed, and 5 does all of this in turn. Real ones come first. Another mode finds nothing and
// ends in E_FAIL with a null connector.
HRESULT KIVEPrdVCtorsMngr::RetrieveConnector(KIVIConnector*& connector, KIVILinkableObject* object,
                                             int mode) {
  connector = nullptr;
  if (!object) return E_POINTER;
  const bool takesReal = mode == 2 || mode == 3 || mode == 5;
  const bool takesVirtual = mode == 1 || mode == 3 || mode == 5;
  const bool makesNew = mode == 4 || mode == 5;

  KIVIConnector_var found;
  if (takesReal) found = KIVIProduct_var(this)->GetConnector(object);
  if (!found && takesVirtual) found = FindOn(object);
  if (!found && makesNew) {
    KIVWChar* written = nullptr;
    if (const HRESULT result = GetName(object->GetImpl(), &written); FAILED(result)) return result;
    const KIVUnicodeString name = KIVWideText(written).get();
    // Even in mode 4 a connector that already has this name is used again, which keeps names
    // unique.
    KIVPrdVConnector_var named = Find(name);
    if (!named) named = Make(name);
    // when the target is not loaded, the connector searches again later
    (void)named->ResolveTarget();
    found = named;
  }
  // The reference passes to the caller, who has to release it.
  connector = found.Detach();
  return connector ? S_OK : E_FAIL;
}

// Appends to what the list already holds. S_FALSE means that this call added nothing, even if the
// list was not empty before.
HRESULT KIVEPrdVCtorsMngr::ListConnectors(KIVListValKIVBaseUnknown_var& list, int kind) {
  if (kind < PrdVirtualConnectors || kind > PrdAllConnectors) return E_INVALIDARG;
  const int before = list.Size();
  if (kind & PrdRealConnectors) {
    const KIVIConnectable_var product(this);
    if (!product) return E_UNEXPECTED;
    for (const KIVIConnector_var real : TakeList(product->ListConnectors(nullptr))) {
      if (real) list.Append(real);
    }
  }
  if (kind & PrdVirtualConnectors) {
    for (const KIVPrdVConnector_var& connector : m_connectors) list.Append(connector);
  }
  return list.Size() > before ? S_OK : S_FALSE;
}

HRESULT KIVEPrdVCtorsMngr::RemoveVirtualConnectors() {
  // Both collections are emptied before anybody is told, so a call back into this object meets no
  // half-removed connectors. The local list keeps them alive until the loop is done.
  const KIVListValKIVPrdVConnector_var connectors = std::exchange(m_connectors, {});
  m_byName.clear();
  for (int position = connectors.Size(); position >= 1; --position) {
    const KIVPrdVConnector_var& connector = connectors[position];
    PrdFollowPathsAtReplayed(connector);
    for (const KIVIVirtualLink_var link : PrdListDatedLinks(connector)) {
      // The links are reached through the connector, so their state is set before its inverse
      // links are removed below.
      if (link) (void)link->SetState(KIVVirtualLinkUnresolved);
    }
    if (const KIVIDatedInverseLinks_var links{connector}) (void)links->RemoveAllInverseLinks();
    connector->Unsubscribe();
  }
  return !connectors.IsEmpty() && IsNull() ? E_UNEXPECTED : S_OK;
}

// Mode 1 stops the callbacks, 2 starts them, and 3 stops and then starts them, which renews them.
// An empty manager is refused like a wrong mode.
HRESULT KIVEPrdVCtorsMngr::ManageCBModifGeo(int mode) {
  constexpr int kStop = 1, kStart = 2;
  if (m_connectors.IsEmpty() || mode < 1 || mode > (kStop | kStart)) return E_INVALIDARG;
  // a user that is warned may change m_connectors
  const KIVListValKIVPrdVConnector_var connectors = m_connectors;
  HRESULT result = S_OK;
  for (int position = connectors.Size(); position >= 1; --position) {
    if (mode & kStop) connectors[position]->RemoveCBModifGeo();
    if (mode & kStart) result = connectors[position]->AddCBModifGeo();
  }
  return result;
}

// The kinds are tested in order: a parameter gets its publication name, a product the one constant
// name, and other objects the path from the instance to the geometry.
HRESULT KIVEPrdVCtorsMngr::GetName(IUnknown* object, KIVWChar** name) {
  if (!object) return E_FAIL;
  RequireOut(name);
  if (object->Answers<KIVICkeParm>()) return NameParameter(this, object, name);
  if (object->Answers<KIVIProduct>()) return HandOutName(kPrdProductConnectorName, name);

  KIVListPtrKIVITechnoLinkable steps;
  KIVWChar* written = nullptr;
  const HRESULT result = KIVPrdTechnoLinks::FromInstanceToGeometry(
      KIVIProduct_var(this), KIVILinkableObject_var(object), &steps, &written);
  const KIVWideText path(written);
  return FAILED(result) ? result : HandOutName(WithoutLastMark(path.get()), name);
}

HRESULT KIVEPrdVCtorsMngr::GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) {
  // A null name counts as empty. An empty name can be looked up but never makes a connector.
  const KIVUnicodeString wanted(WithoutLastMark(name ? name : u""));
  KIVPrdVConnector_var connector = Find(wanted);
  if (!connector && !wanted.IsEmpty() && !IsNull()) {
    connector = Make(wanted);
    // The new connector is kept even if its target is not found; just the callback on geometry
    // changes waits for a target.
    if (SUCCEEDED(connector->ResolveTarget())) (void)connector->AddCBModifGeo();
  }
  return HandOut(connector, iid, object);
}

HRESULT KIVEPrdVCtorsMngr::RenameVirtualConnector(KIVPrdVConnector* connector,
                                                  const KIVUnicodeString& name) {
  if (!connector || name.IsEmpty()) return E_FAIL;
  const KIVUnicodeString oldName = connector->GetName();
  if (name == oldName) return S_OK;

  const KIVPrdVConnector_var renamed(connector);
  // Has to come before SetName, because TakeOut erases the index entry by the current name.
  // Meanwhile renamed keeps the connector alive.
  TakeOut(renamed);
  HRESULT result = renamed->SetName(name);
  if (FAILED(result)) {
    // The connector stays out of both collections after a failure, so its callback is taken off
    // too.
    renamed->RemoveCBModifGeo();
    return result;
  }
  Insert(renamed);

  // Replaces the type of the step together with the old name, since an instance may have the same
  // name. A path that ends at the product itself has no "!" behind kPrdProductConnectorName, so it
  // gets one here.
  const KIVUnicodeString protocol = "VirtualCtor:";
  // With the old name "A", "VirtualCtor:A!B" becomes "VirtualCtor:New!B" and the mark is already
  // there. With the product's own name the path ends after it, so "VirtualCtor:New!" is written.
  const KIVUnicodeString closing = oldName == kPrdProductConnectorName ? "!" : "";
  for (const KIVIVirtualLink_var link : PrdListDatedLinks(renamed)) {
    if (!link) continue;
    result = link->ReplaceConnectorSubPath(protocol + oldName, protocol + name + closing, 0, 0);
  }
  return result;
}

HRESULT KIVEPrdVCtorsMngr::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentRemoved) {
    // a user that unregisters may change m_connectors
    const KIVListValKIVPrdVConnector_var connectors = m_connectors;
    for (const KIVPrdVConnector_var& connector : connectors) PrdFollowPathsAtReplayed(connector);
  }
  // The connectors keep the product in memory, so they are released here.
  if (to == KIVComponentGone) (void)RemoveVirtualConnectors();
  // The base class hears of the change last, after the paths and connectors have been dealt with.
  return KIVPrdStep::ChangeComponentState(from, to, context);
}

// Returns null for an unknown name, which callers use to decide whether to call Make.
KIVPrdVConnector_var KIVEPrdVCtorsMngr::Find(const KIVUnicodeString& name) const {
  const auto found = m_byName.find(name);
  return found == m_byName.end() ? nullptr : found->second;
}

// Goes through the connectors from the newest to the oldest. Those whose target is not in the
// reference product are set aside and resolved again just when none of the others points at the
// object, and that stops at the first match.
KIVPrdVConnector_var KIVEPrdVCtorsMngr::FindOn(KIVILinkableObject* object) const {
  const KIVIProduct_var reference = KIVIProduct_var(this)->GetReferenceProduct();
  KIVListValKIVPrdVConnector_var lost;
  for (int position = m_connectors.Size(); position >= 1; --position) {
    const KIVPrdVConnector_var& connector = m_connectors[position];
    if (!connector->HasTargetIn(reference)) {
      lost.Append(connector);
    } else if (connector->GetTarget() == object) {
      return connector;
    }
  }
  for (const KIVPrdVConnector_var& connector : lost) {
    if (SUCCEEDED(connector->ResolveTarget()) && connector->GetTarget() == object) return connector;
  }
  return nullptr;
}

// The caller must have checked with Find that the name is free; otherwise Insert would ignore the
// new connector and it would belong to no collection. The number passed is the place it takes in
// the list: 3 if there are two already.
KIVPrdVConnector_var KIVEPrdVCtorsMngr::Make(const KIVUnicodeString& name) {
  const auto connector =
      KIVNew<KIVPrdVConnector>(KIVIProduct_var(this), name, m_connectors.Size() + 1);
  Insert(connector);
  return connector;
}

// The first connector with a name wins. A second one is added to neither collection, so list and
// index stay in step.
void KIVEPrdVCtorsMngr::Insert(const KIVPrdVConnector_var& connector) {
  if (m_byName.emplace(connector->GetName(), connector).second) m_connectors.Append(connector);
}

// The index entry goes just if this very connector was in the list, so another connector of the
// same name keeps its entry.
void KIVEPrdVCtorsMngr::TakeOut(const KIVPrdVConnector_var& connector) {
  if (m_connectors.RemoveValue(connector)) m_byName.erase(connector->GetName());
}
