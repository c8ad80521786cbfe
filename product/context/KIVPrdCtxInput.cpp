#include "product/context/KIVPrdCtxInput.h"

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecUpdateTimeStamps.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "product/context/PrdContextRepositories.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/publications/PrdPublisher.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

/// Whether the connector is on another instance of the context's reference, or on the context
/// itself.
bool IsOfSameReference(KIVIConnector* connector, KIVIProduct* context) {
  const KIVIProduct_var product(connector->GiveAssociatedConnectable());
  const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
  return reference && reference == context->GetReferenceProduct();
}

/// A product cannot be designed against itself.
HRESULT RefuseSameReference(KIVIProduct* context) {
  return PrdRefuse("ProductERR_846", {context->GetPartNumber()});
}

/// A neighbour that is switched off counts as absent. Its changes are noticed when it is switched
/// on.
bool IsInStructure(const KIVIPrdGhost_var& neighbour) {
  return neighbour && neighbour->IsActiveInStructure();
}

constexpr std::u16string_view kComponentStep = u"Components:";

/// Follows the names in the path of an input, for an input that has lost its context. Tries
/// `context` and then each level above it. Empty when no part of the path leads to a connector.
KIVUnicodeString FindNamesakeFrom(const KIVIProduct_var& context, const KIVUnicodeString& path) {
  const std::u16string_view text = path.View();
  const std::size_t first = text.find(kComponentStep);
  KIVUnicodeString found;
  // `context` may lie in a smaller assembly than the former context: leave out names at the
  // beginning of the path. Or it lies in a larger one: start at its fathers too.
  for (std::size_t at = first; at != text.npos && found.IsEmpty();
       at = text.find(kComponentStep, at + 1)) {
    for (KIVIProduct_var level = context, father; level; level = father) {
      KIVBaseUnknown_var connector;
      const auto step = KIVTechnoRootExt::GetStep(level, IID_KIVITechnoLinkableComponents);
      if (SUCCEEDED(step->GetObject(text.data() + at, IID_KIVIConnector, &connector.Out()))) {
        found = KIVUnicodeString(text.substr(at));
      }
      father = level->GetFatherProduct();
      if (father && !found.IsEmpty()) {
        found = KIVUnicodeString(kComponentStep) + PrdNameInPaths(level) + "!" + found;
      }
    }
  }
  return found.IsEmpty() ? found : KIVUnicodeString(text.substr(0, first)) + found;
}

KIVUnicodeString PathOf(const KIVIPLMVirtualLink_var& link) {
  KIVUnicodeString path;
  (void)link->GetFullPath(path);
  return path;
}

KIVUnicodeString WithoutFirst(int elements, const KIVUnicodeString& path) {
  std::u16string_view rest = path.View();
  for (; elements > 0; --elements) rest.remove_prefix(rest.find(u'!') + 1);
  return KIVUnicodeString(rest);
}

}  // namespace

/// What the input will store for its target: a connector or a path. Empty when nothing needs to be
/// written.
struct KIVPrdCtxInput::StoredTarget {
  KIVUnicodeString path;
  KIVBaseUnknown_var connector;
};

/// Where the stored path of an input leads from a context. Only inputs in the published form have
/// such a path.
struct KIVPrdCtxInput::PublicationPath {
  HRESULT result = E_FAIL;
  KIVListValKIVBaseUnknown_var products;
  KIVUnicodeString publicName;
  int depth = 0;

  KIVIProduct_var Publisher() const {
    return SUCCEEDED(result) && !products.IsEmpty() ? products[products.Size()] : nullptr;
  }
};

KIV_DEFINE_CLASS(KIVPrdCtxInput, KIVPrdInputAdapter, KIVDataExtension, "PRDCTXINPUT")
KIV_TIE(KIVICstChanged, KIVPrdCtxInput)
KIV_TIE(KIVIPrdContextInput, KIVPrdCtxInput)
KIV_TIE(KIVIPrsLateDependencies, KIVPrdCtxInput)
KIV_TIE(KIVIPublicationImpacts, KIVPrdCtxInput)
KIV_TIE(KIVPathKeeperCalls, KIVPrdCtxInput)
KIV_TIE(KIVISpecObject, KIVPrdCtxInput)
KIV_TIE(KIVISpecUpdate, KIVPrdCtxInput)
KIV_TIE(KIVPrdCtxInputCalls, KIVPrdCtxInput)

/// Marks contextual inputs as features whose update compares time stamps.
class KIVPrdCtxInputTimeStampsCompare final : public KIVISpecUpdateTimeStamps {
  KIV_CLASS(KIVPrdCtxInputTimeStampsCompare)
};

KIV_DEFINE_CLASS(KIVPrdCtxInputTimeStampsCompare, KIVBaseUnknown, KIVCodeExtension, "PRDCTXINPUT")
KIV_TIE(KIVISpecUpdateTimeStamps, KIVPrdCtxInputTimeStampsCompare)

KIVISpecAttrAccess_var KIVPrdCtxInput::Values() { return this; }

KIVPrdCtxInput::Form KIVPrdCtxInput::StoredForm() {
  const auto has = [this](KIVISpecAttrKey* key) { return KIVSpecStructure::SizeOf(this, key) > 0; };
  if (has(kPrdKeys.PRDCTXINPUT_CntrName)) return Form::Published;
  if (has(kPrdKeys.PRDCTXINPUT_TechnoPath)) return Form::Virtual;
  return has(kPrdKeys.PRDCTXINPUT_CntrPtr) ? Form::Direct : Form::None;
}

/// Clears one attribute of the target, also a pointer to something that is deleted and that an undo
/// may bring back. Writes nothing when the attribute is empty.
void KIVPrdCtxInput::Forget(KIVISpecAttrKey* key) {
  const bool hasAny = KIVSpecStructure::SizeOf(this, key) > 0 || KIVSpecLeadsNowhere(this, key);
  if (hasAny) (void)Values()->Unset(key);
}

void KIVPrdCtxInput::KeepOnly(Form form) {
  KIVPrdProxyServices::TotallyRemoveProxyForCtxInput(Values());
  if (form != Form::Published) Forget(kPrdKeys.PRDCTXINPUT_CntrName);
  if (form != Form::Direct) Forget(kPrdKeys.PRDCTXINPUT_CntrPtr);
  if (form != Form::Virtual &&
      KIVSpecStructure::SizeOf(this, kPrdKeys.PRDCTXINPUT_TechnoPath) > 0) {
    (void)KIVIVirtualLink_var(this)->SetState(KIVVirtualLinkNoPath);
  }
}

// The context

HRESULT KIVPrdCtxInput::GetContext(KIVIProduct*& context) {
  KIVIProduct_var product = PrdStoredContext(this, kPrdKeys.PRDCTXINPUT_Ctx);
  if (product && KIVPrdSettings::IsCacheOn() > 0) KIVPrdGhostServices::GetContextAfterLoad(product);
  context = product.Detach();
  return context ? S_OK : E_FAIL;
}

HRESULT KIVPrdCtxInput::SetContext(KIVIProduct* context) {
  if (!context || KIVSpecStructure::SizeOf(this, kPrdKeys.PRDCTXINPUT_Ctx) > 0) return E_FAIL;
  return Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_Ctx, context);
}

HRESULT KIVPrdCtxInput::UnsetContext() {
  BeginChange();
  KeepOnly(Form::None);
  Forget(kPrdKeys.PRDCTXINPUT_Ctx);
  if (KnowsTarget()) (void)Values()->SetInteger(kPrdKeys.PRDCTXINPUT_WasUnset, 1);
  PrdSeenStamps::RemoveFrom(this);
  (void)LogModif(kPdmContextUnset);
  return S_OK;
}

void KIVPrdCtxInput::ReplaceContext(KIVIProduct* context) {
  BeginChange();
  (void)Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_Ctx, context);
  PrdFollowPath(this);
  (void)LogModif(PdmInput);
}

void KIVPrdCtxInput::AwaitContext(const _SEQUENCE_octet& link) {
  // the input stays registered with its target, and follows its renames
  PrdFollowPathAfterUndo(this);
  (void)Values()->SetLink(kPrdKeys.PRDCTXINPUT_Ctx, link);
  (void)LogModif(PdmInput);
}

void KIVPrdCtxInput::CutLoose() {
  BeginChange();
  (void)Values()->Unset(kPrdKeys.PRDCTXINPUT_Ctx);
  (void)Values()->Unset(kPrdKeys.PRDCTXINPUT_CntrPtr);
}

// Storing the target

HRESULT KIVPrdCtxInput::Valuate(KIVIProduct* context, KIVIPrdObjectPublisher* publisher,
                                KIVUnicodeString& publicName) {
  if (!context || !publisher) return E_FAIL;
  const auto published = PrdLoadedPublishedObject(publisher, publicName);
  if (!published) return E_FAIL;
  const KIVIConnector_var connector(published);
  if (connector && IsOfSameReference(connector, context)) return RefuseSameReference(context);
  if (!connector && !KIVPrdDevelFlags::PublishParameters()) return E_NOINTERFACE;

  KIVListValKIVBaseUnknown_var* products = nullptr;
  KIVUnicodeString path;
  const HRESULT result = FromElementsToPath(context, publisher, products, path);
  delete products;
  if (FAILED(result)) return result;
  path += PrdNameInPaths(KIVIProduct_var(publisher), PrdNamed::Publication, publicName);

  const KIVBaseUnknown_var former = PresentTarget();
  BeginChange();
  KeepOnly(Form::Published);
  (void)Values()->SetString(kPrdKeys.PRDCTXINPUT_CntrName, path);
  LeadTo(publisher, publicName, PrdCountInstanceNames(path));
  return FinishValuation(former, Register());
}

HRESULT KIVPrdCtxInput::Valuate(KIVIProduct* context, KIVIConnector* connector) {
  if (!context || !connector) return E_FAIL;
  if (IsOfSameReference(connector, context)) return RefuseSameReference(context);
  KIVListValKIVBaseUnknown_var* products = nullptr;
  const HRESULT isReachable = FromElementsToPath(context, connector, products, nullptr);
  delete products;
  if (FAILED(isReachable)) return isReachable;

  const KIVBaseUnknown_var former = PresentTarget();
  BeginChange();
  const KIVIVirtualLink_var link(this);
  if (link && SUCCEEDED(link->SetVirtualConnector(connector, 0, nullptr, nullptr, nullptr))) {
    KeepOnly(Form::Virtual);
  } else if (SUCCEEDED(Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, connector))) {
    KeepOnly(Form::Direct);
  } else {
    (void)Resolve();  // back to the former target
    return E_FAIL;
  }
  const HRESULT result = FinishValuation(former, Resolve());
  MakeProxy();
  return result;
}

HRESULT KIVPrdCtxInput::Valuate(KIVIProduct* context, KIVILinkableObject* object,
                                KIVIConnectable* connectable) {
  const KIVIVirtualLink_var link(this);
  if (!context || !object || !connectable || !link) return E_FAIL;
  const KIVBaseUnknown_var former = PresentTarget();
  BeginChange();
  HRESULT result = link->SetVirtualConnector(object, connectable, 0, nullptr, nullptr, nullptr);
  if (FAILED(result)) {
    (void)Resolve();  // back to the former target
    return result;
  }
  KeepOnly(Form::Virtual);
  result = FinishValuation(former, Resolve());
  MakeProxy();
  return result;
}

HRESULT KIVPrdCtxInput::Valuate(KIVIProduct* context, KIVISpecObject* feature) {
  if (!context || !feature || feature->IsNull()) return E_FAIL;
  const KIVBaseUnknown_var former = PresentTarget();
  BeginChange();
  const HRESULT result = Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, feature);
  if (FAILED(result)) {
    (void)Resolve();  // back to the former target
    return result;
  }
  KeepOnly(Form::Direct);
  return FinishValuation(former, Resolve());
}

/// Makes a proxy of the target. A connector without a target gets none.
void KIVPrdCtxInput::MakeProxy() {
  (void)KIVPrdProxyServices::AddProxyToFeature(this, nullptr, GetFeatContainer(), Values(), nullptr,
                                               0);
}

bool KIVPrdCtxInput::HasProxy() {
  KIVIProxyObject_var proxy;
  return SUCCEEDED(KIVPrdProxyServices::GetProxyReferenceObject(Values(), proxy.Out())) && proxy;
}

// Resolving

void KIVPrdCtxInput::FollowPath() {
  KIVPrdInputAdapter::FollowPath();
  // Make the missing proxy only while the user edits. An open, a change of mode and an undo must
  // not change the document.
  const bool canWrite = KIVSpecGetCurrentTransaction(this) && !KIVSpecUpkeepScope::IsOpen();
  KIVBaseUnknown_var target;
  const Form form = StoredForm();
  if (!canWrite || form == Form::None || form == Form::Published || HasProxy()) return;
  if (SUCCEEDED(ReadTarget(form, target)) && KIVIConnector_var(target)) MakeProxy();
}

HRESULT KIVPrdCtxInput::Init(KIVBaseUnknown** object, int strict) {
  *object = nullptr;
  const Form form = StoredForm();
  const KIVIProduct_var context = form == Form::None ? nullptr : Context();
  if ((strict && !context) || form == Form::None) return E_FAIL;
  if (form == Form::Published) return InitPublished(context, object);

  _Mode = Mode::Direct;
  KIVBaseUnknown_var target;
  const HRESULT result = ReadTarget(form, target);
  if (!_InverseAdded) _InverseAdded = SUCCEEDED(InitProxy());
  *object = target.Detach();
  return result;
}

HRESULT KIVPrdCtxInput::InitPublished(const KIVIProduct_var& context, KIVBaseUnknown** object) {
  PublicationPath path = FollowPublicationPath(context);
  const KIVIPrdObjectPublisher_var publisher(path.Publisher());
  LeadTo(publisher, path.publicName, path.depth);
  if (!publisher) {
    if (!path.products.IsEmpty()) {
      m_places.Register(GetImpl(), {path.products[path.products.Size()], path.depth});
    }
    return FAILED(path.result) ? path.result : E_NOINTERFACE;
  }

  *object = PublishedObject().Detach();
  return *object ? Register() : AwaitObject();
}

void KIVPrdCtxInput::LeadTo(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName,
                            int depth) {
  if (!publisher || _Publisher != publisher || publicName != _PublicName) (void)SoftReset();
  _Mode = Mode::Published;
  _Depth = depth;
  AppendNewPublisher(publisher, publicName);
}

HRESULT KIVPrdCtxInput::Register() {
  return _InverseAdded ? S_OK : ManageInverseLink(_Publisher, _PublicName, _Depth, 1);
}

KIVPrdCtxInput::PublicationPath KIVPrdCtxInput::FollowPublicationPath(KIVIProduct_var context) {
  KIVUnicodeString text = KIVSpecStructure::TextOf(this, kPrdKeys.PRDCTXINPUT_CntrName);
  KIVListValKIVBaseUnknown_var* products = nullptr;
  PublicationPath path;
  const PrdPathWalk walk(this);
  path.result = FromStringPathToPublicName(context, text, path.publicName, products, path.depth);
  path.products = TakeList(products);
  return path;
}

HRESULT KIVPrdCtxInput::ReadTarget(Form form, KIVBaseUnknown_var& target) {
  if (form == Form::Direct) {
    target = Values()->GetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, 0, IN_SESSION);
    return target ? S_OK : E_FAIL;
  }
  KIVIConnector_var connector;
  const HRESULT result = KIVIVirtualLink_var(this)->GetVirtualConnector(connector.Out(), 0);
  target = connector;
  return result;
}

/// Connects the proxy of the input to its target.
HRESULT KIVPrdCtxInput::InitProxy() {
  KIVIProxyObject_var proxy;
  if (FAILED(KIVPrdProxyServices::GetProxyReferenceObject(Values(), proxy.Out()))) return S_OK;
  KIVBaseUnknown_var target;
  return proxy->GetTarget(IID_KIVBaseUnknown, target.OutVoid());
}

KIVBaseUnknown* KIVPrdCtxInput::GetPublication() {
  if (StoredForm() != Form::Published) return nullptr;
  const PublicationPath path = FollowPublicationPath(Context());
  const KIVIPrdObjectPublisher_var publisher(path.Publisher());
  if (!publisher) return nullptr;
  return KIVBaseUnknown_var(PrdFindPublication(publisher, path.publicName)).Detach();
}

// What puts the input out of date

void KIVPrdCtxInput::GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers,
                                  KIVBaseUnknown_var& relay, int& index) {
  (void)GetModifiersHR(modifiers, relay, index);
  // Callers know a directly stored connector as the target of the input, not as a relay. Only the
  // update treats it as one.
  if (StoredForm() == Form::Direct) relay = nullptr;
}

HRESULT KIVPrdCtxInput::GetModifiersHR(KIVListValKIVBaseUnknown_var*& oList,
                                       KIVBaseUnknown_var& relay, int& index) {
  KIV_ASSERT(oList == NULL);
  const KIVIProduct_var context = Context();
  if (!context) return E_FAIL;
  const Form form = StoredForm();
  // E_FAIL for an input that had a target and has lost the pointer to it.
  if (form == Form::None) return IsUnset() ? S_OK : E_FAIL;
  if (form == Form::Published) return GetPublishedModifiers(context, oList, relay, index);

  KIVBaseUnknown_var target;
  if (const HRESULT result = ReadTarget(form, target); FAILED(result) || !target) return result;
  const KIVIConnector_var connector(target);
  if (!connector) return E_NOINTERFACE;
  if (!IsInStructure(connector->GiveAssociatedConnectable())) return E_FAIL;
  // For a target that is not loaded, a virtual link keeps a time stamp. A direct pointer has none.
  if (form == Form::Direct && !connector->GiveReferenceObject()) return E_FAIL;
  const HRESULT result = GetModifiersOf(connector, oList, index);
  if (oList) relay = connector;
  return result;
}

HRESULT KIVPrdCtxInput::GetPublishedModifiers(const KIVIProduct_var& context,
                                              KIVListValKIVBaseUnknown_var*& modifiers,
                                              KIVBaseUnknown_var& relay, int& index) {
  PublicationPath path = FollowPublicationPath(context);
  const KIVIProduct_var last = path.Publisher();
  if (!last) return FAILED(path.result) ? path.result : E_FAIL;
  if (!IsInStructure(last) || !last->GetReferenceProduct()) return E_FAIL;

  index = path.products.Size() - path.depth;  // of the topmost product; 0 when that is the context
  if (index > 0) path.products.RemovePosition(index);
  modifiers = new KIVListValKIVBaseUnknown_var(std::move(path.products));

  relay = PrdPublicationToWatch(last, path.publicName);
  return relay ? S_OK : E_FAIL;
}

/// Whether the input has no target because it never got one, or because the user has unset it. One
/// that has lost its target still has the stamps. In files of releases up to 0.2.0, so may one that
/// was unset.
bool KIVPrdCtxInput::IsUnset() {
  return StoredForm() == Form::None && !PrdSeenStamps::Of(this).TellWhose() &&
         !KIVSpecLeadsNowhere(this, kPrdKeys.PRDCTXINPUT_CntrPtr);
}

bool KIVPrdCtxInput::KnowsTarget() {
  return KIVPrdInputAdapter::KnowsTarget() ||
         KIVSpecStructure::SizeOf(this, kPrdKeys.PRDCTXINPUT_WasUnset) > 0;
}

/// Whether the target cannot be found because it or the context was deleted. False while one of the
/// two may only be closed or inactive.
bool KIVPrdCtxInput::HasLostTarget() {
  if (IsUnset()) return false;
  const KIVIProduct_var context = Context();
  if (!context) return !PrdIsContextClosed(Values(), kPrdKeys.PRDCTXINPUT_Ctx);
  const Form form = StoredForm();
  if (form == Form::None) return true;
  if (form == Form::Direct) return PrdHasLostTarget(Values(), kPrdKeys.PRDCTXINPUT_CntrPtr);
  const KIVIProduct_var reached = FindNeighbour().product;
  return PrdPathReach{reached ? reached : context}.IsFinal();
}

// Renames

void KIVPrdCtxInput::ChangePath(const KIVBaseUnknown_var& product, int level) {
  const KIVUnicodeString name = PrdNameInPaths(KIVIProduct_var(product));
  const Form form = StoredForm();
  if (form == Form::Published) {
    const KIVUnicodeString changed =
        PrdWithInstanceName(Values()->GetString(kPrdKeys.PRDCTXINPUT_CntrName), level, name);
    if (!changed.IsEmpty()) {
      (void)Values()->SetString(kPrdKeys.PRDCTXINPUT_CntrName, changed);
    }
  } else if (form == Form::Virtual) {
    // The link cannot reach its product now, so it looks for the component by its former name.
    (void)KIVIVirtualLink_var(this)->ReplaceConnectorSubPath("", name, 0, level);
  }
  AnnounceNewPath();
}

void KIVPrdCtxInput::ChangePubName(const KIVUnicodeString& newName,
                                   const KIVBaseUnknown_var& product, const KIVUnicodeString&) {
  if (StoredForm() != Form::Published || newName.IsEmpty()) return;
  KIVUnicodeString path = Values()->GetString(kPrdKeys.PRDCTXINPUT_CntrName), changed;
  KIVUnicodeString name = PrdNameInPaths(product, PrdNamed::Publication, newName);
  _PublicName = newName;
  ChangePubNameInOldPath(path, name, changed, /*typed=*/0);
  (void)Values()->SetString(kPrdKeys.PRDCTXINPUT_CntrName, changed);
  AnnounceNewPath();
}

void KIVPrdCtxInput::AnnounceNewPath() {
  // While its context is not loaded, the input could not find its target again. So it stays
  // registered.
  Context() ? PrdFollowPath(this) : PrdFollowPathAfterUndo(this);
  (void)LogModif(PdmPath);
  KIVIPrdContextInput_var input(this);
  PrdRedrawExternalReferences(input);
}

// Moving to another context

KIVIProduct_var KIVPrdCtxInput::PresentRoot() {
  if (const KIVIProduct_var context = Context()) return PrdTopOf(context);
  KIVBaseUnknown_var object;
  (void)GetObject(object.Out(), /*strict=*/0);
  const KIVIConnector_var connector(object);
  return connector ? PrdTopOf(connector->GiveAssociatedConnectable()) : nullptr;
}

KIVPrdCtxInput::Neighbour KIVPrdCtxInput::FindNeighbour() {
  Neighbour found;
  found.form = StoredForm();
  if (found.form == Form::Published)
    found.path = Values()->GetString(kPrdKeys.PRDCTXINPUT_CntrName);
  if (found.form == Form::Virtual) found.path = PathOf(this);
  const KIVIProduct_var context = Context();
  if (!context) return found;
  if (found.form == Form::Published) {
    const PublicationPath path = FollowPublicationPath(context);
    const KIVListValKIVBaseUnknown_var& way = path.products;
    if (!way.IsEmpty()) found.product = way[way.Size()];
    if (const KIVIProduct_var publisher = path.Publisher()) {
      found.publication = PrdFindPublication(publisher->GetReferenceProduct(), path.publicName);
    }
    found.depth = way.Size() - 1;
  } else if (found.form == Form::Virtual) {
    const KIVUnicodeString names = PrdInstanceSteps(found.path).names;
    const auto reach = PrdPathReach::Of(PrdTopOf(context), names + "target");
    found.product = reach.product;
    found.depth = reach.depth;
  } else if (found.form == Form::Direct) {
    (void)ReadTarget(found.form, found.connector);
    if (const KIVIConnector_var connector{found.connector}) {
      found.product = found.target.emplace(connector).Owner();
    }
  }
  return found;
}

void KIVPrdCtxInput::Neighbour::FindIn(const KIVIProduct_var& assembly) {
  if (!product || product->IsNull()) return;
  // When the neighbour was deleted, `product` is the assembly itself: nothing else is left of the
  // path.
  const bool isTop = product == assembly->GetReferenceProduct();
  there = isTop ? assembly : product->FindInstance(assembly);
}

bool KIVPrdCtxInput::Neighbour::IsReached() const {
  return product && Rest().View().find(Separator.View()) == std::u16string_view::npos;
}

KIVUnicodeString KIVPrdCtxInput::Neighbour::Rest() const {
  return WithoutFirst(depth, form == Form::Virtual ? PrdInstanceSteps(path).names : path);
}

void KIVPrdCtxInput::Neighbour::WaitAt(const KIVIProduct_var& assembly, int levels) {
  // Only an input that points directly at its connector has a `target`. It finds the connector
  // again without a path.
  product = target ? nullptr : assembly;
  depth -= levels;
  publication = nullptr;
}

KIVUnicodeString KIVPrdCtxInput::Neighbour::PublicName() const {
  const bool isThere = publication && !publication->IsNull();
  return isThere ? publication->GetString(kPrdKeys.PUBLISHING_PubName) : KIVUnicodeString();
}

/// The path to `neighbour` that an input with a virtual link stores for another context. It starts
/// at the root above that context. Empty when the neighbour itself is not there, even if another
/// product has its name.
KIVUnicodeString KIVPrdCtxInput::FindVirtualPathFrom(const KIVIProduct_var& context,
                                                     const Neighbour& neighbour) {
  KIVListValKIVBaseUnknown_var way;
  const KIVIProduct_var& there = neighbour.there;
  if (!there || FAILED(PrdInstancesBetween(PrdTopOf(context), there, way))) return {};
  KIVUnicodeString names;
  (void)FromPathToName(&way, names);
  names += neighbour.Rest();
  if (!names.IsEmpty()) names = KIVUnicodeString(kComponentStep) + names;
  const std::u16string_view text = neighbour.path.View();
  const std::size_t end = text.find(u"VirtualCtor:");
  const std::size_t start = std::min(text.find(kComponentStep), end);
  return KIVUnicodeString(text.substr(0, start)) + names + KIVUnicodeString(text.substr(end));
}

/// Whether the path to a publication can stay as it is: from `context` it leads to a product that
/// publishes the name, or to one that is not loaded and may publish it.
bool KIVPrdCtxInput::IsPublishedFrom(const KIVIProduct_var& context) {
  const PublicationPath same = FollowPublicationPath(context);
  const KIVIProduct_var namesake = same.Publisher();
  return namesake &&
         (!namesake->GetReferenceProduct() || PrdFindPublication(namesake, same.publicName));
}

/// The path from `context` to the publication that `neighbour` names. Such a path starts at the
/// context, so another context needs another path, also while the neighbour is not loaded. Empty
/// when the assembly of `context` does not show the neighbour.
KIVUnicodeString KIVPrdCtxInput::FindPublicPathFrom(const KIVIProduct_var& context,
                                                    const Neighbour& neighbour) {
  // A neighbour below the part moves with the part, and the path to it stays the same.
  if (!neighbour.path.View().starts_with(Retour.View())) return neighbour.path;
  const KIVIPrdObjectPublisher_var there = neighbour.there;
  KIVListValKIVBaseUnknown_var* products = nullptr;
  KIVUnicodeString path;
  const HRESULT result = FromElementsToPath(context, there, products, path);
  delete products;
  if (FAILED(result)) return {};
  // The end of a path that names nothing yet is kept, so the input goes on waiting for that name.
  KIVUnicodeString rest = neighbour.Rest();
  if (neighbour.IsReached()) {
    constexpr auto kind = PrdNamed::Publication;
    const KIVUnicodeString present = neighbour.PublicName();
    rest = PrdNameInPaths(
        there, kind, present.IsEmpty() ? PrdPresentName(neighbour.product, kind, rest) : present);
  }
  return path + rest;
}

/// Works out what the input has to store to reach its target from another context. Call it while
/// the input still has its present context.
HRESULT KIVPrdCtxInput::FindTargetFrom(const KIVIProduct_var& context, StoredTarget& found) {
  const Form form = StoredForm();
  if (form == Form::None) return S_OK;
  const KIVIProduct_var assembly = PrdTopOf(context);
  Neighbour neighbour = FindNeighbour();
  neighbour.FindIn(assembly);
  if (form == Form::Published) {
    found.path = FindPublicPathFrom(context, neighbour);
  } else if (PresentRoot() == assembly) {
    return S_OK;  // the paths of the other two forms do not start at the context
  } else if (form == Form::Direct) {
    return KIVPrdRealPrivateServices::FindRightConnectorForContext(this, assembly,
                                                                   found.connector.Out());
  } else if (Context()) {
    found.path = FindVirtualPathFrom(context, neighbour);
  } else {
    found.path = FindNamesakeFrom(context, PathOf(this));
  }
  return found.path.IsEmpty() ? E_FAIL : S_OK;
}

HRESULT KIVPrdCtxInput::InputCanSwap(KIVIProduct* context) {
  if (!context) return E_FAIL;
  StoredTarget there;
  return StoredForm() == Form::Published ? S_OK : FindTargetFrom(context, there);
}

HRESULT KIVPrdCtxInput::SwapContext(KIVIProduct* context) {
  if (!context) return E_FAIL;
  StoredTarget there;
  const bool isPublished = StoredForm() == Form::Published;
  if (isPublished && IsPublishedFrom(context)) return Store(context, there, StoredForm());
  const HRESULT result = FindTargetFrom(context, there);
  return SUCCEEDED(result) || isPublished ? Store(context, there, StoredForm()) : result;
}

void KIVPrdCtxInput::MoveTo(const KIVIProduct_var& context, const Neighbour& neighbour) {
  StoredTarget there;
  Form form = neighbour.form;
  if (form == Form::Direct) {
    // When the connector is not loaded, the input keeps its pointer into the closed document.
    if (neighbour.connector && !neighbour.connector->IsNull())
      there.connector = neighbour.connector;
    const bool isElsewhere =
        neighbour.there && PrdGetProductOfConnector(there.connector) != neighbour.there;
    if (isElsewhere) there.connector = neighbour.target->ConnectTo(neighbour.there);
  } else if (form != Form::None) {
    there.path = form == Form::Published ? FindPublicPathFrom(context, neighbour)
                                         : FindVirtualPathFrom(context, neighbour);
    if (there.path.IsEmpty()) form = Form::None;
  }
  (void)Store(context, there, form);
}

HRESULT KIVPrdCtxInput::Store(const KIVIProduct_var& context, const StoredTarget& target,
                              Form form) {
  BeginChange();
  if (StoredForm() != form) KeepOnly(form);
  const HRESULT result = Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_Ctx, context);
  if (SUCCEEDED(result) && target.connector) {
    (void)Values()->SetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, target.connector);
    // When the connector is published, SetObject stores a path in place of the pointer.
    (void)SetObject(target.connector);
  } else if (SUCCEEDED(result) && !target.path.IsEmpty()) {
    (void)(form == Form::Published ? Values()->SetString(kPrdKeys.PRDCTXINPUT_CntrName, target.path)
                                   : KIVIPLMVirtualLink_var(this)->SetFullPath(target.path));
  }
  PrdFollowPath(this);  // the path may lead to a target only later
  if (FAILED(result)) return result;
  (void)LogModif(PdmInput);
  TellOutOfDate();
  return S_OK;
}
