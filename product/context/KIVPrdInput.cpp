/*
 * Keeps the target of a plain input as one stored path and turns it into a connector or a
 * published object on demand. Valuate computes the path from the repository's context and hands it
 * to SetValue, which drops the old registration, writes the path and resolves it. Init walks the
 * path through PathEnd: when the walk ends at a publisher, the input registers there under the
 * public name; otherwise the last product on the way supplies the connector. The context belongs
 * to the repository, so a new one comes from a swap there or from SwapProduct, which can move the
 * input to another repository.
 */
#include <memory>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIPrdInput.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The target of an input's path. All members are empty when the path leads nowhere.
struct PathEnd {
  explicit PathEnd(KIVIPrdInput* input) {
    KIVListPtrKIVITechnoLinkable steps;
    if (FAILED(input->GetTechObject(object.Out(), steps))) return;
    // The list hands over one reference for each step, and Adopt takes it, so it is released when
    // its turn in the loop ends. `product` keeps the last step that is a product, while
    // `publisher` is overwritten at each step. After product A, product B and a last step that is
    // neither product nor publisher, `product` is B and `publisher` is empty.
    for (KIVITechnoLinkable* const step : steps) {
      const auto held = KIVITechnoLinkable_var::Adopt(step);
      if (const KIVIProduct_var passed = held) product = passed;
      publisher = held;
    }
  }

  /// The product's connector to the object.
  KIVIConnector_var Connector() const {
    const KIVILinkableObject_var linkable(object);
    const KIVIConnector_var connector =
        product && linkable ? product->GetConnector(linkable) : nullptr;
    // A connector that does not answer KIVIPrdInverseLink counts as none, so callers get an empty
    // pointer both for it and for a missing connector.
    return connector && connector->Answers<KIVIPrdInverseLink>() ? connector : nullptr;
  }

  KIVBaseUnknown_var object;
  KIVIProduct_var product;               ///< The last one on the way.
  KIVIPrdObjectPublisher_var publisher;  ///< The publisher, when the path ends at a publication.
};

}  // namespace

/// A plain input ("INPUT"). Its target is one path in "_TechnoPath", to a publication or to the
/// geometry of a connector. The path starts at the context of the repository that owns the input.
class KIVPrdInput final : public KIVPrdInputAdapter, public KIVIPrdInput {
  KIV_CLASS(KIVPrdInput)

 public:
  // The context

  HRESULT GetContext(KIVIProduct*& context) override {
    const PrdContextRepository repository = Repository();
    context = repository ? repository.Context().Detach() : nullptr;
    return context ? S_OK : E_FAIL;
  }

  HRESULT SetContext(KIVIProduct*) override { return E_FAIL; }
  HRESULT UnsetContext() override { return E_FAIL; }
  HRESULT InputCanSwap(KIVIProduct*) override { return S_OK; }

  /// Call this when the PrdContextRepository that owns the input has its new context; the argument
  /// is not used. Registers the input with the target to which its path leads from there.
  HRESULT SwapContext(KIVIProduct*) override {
    // Must come before Resolve: it unregisters the input from its target in the old context while
    // the cached publisher and name still tell where that is.
    BeginChange();
    (void)Resolve();  // a path may lead to something only later
    SetUpToDate(0);
    (void)LogModif(PdmInput);
    return S_OK;
  }

  HRESULT WhichLinkType(KIVPrdLinkType& type) override {
    type = KIVPrdOrdinaryContext;
    // With the flag off, the answer is an ordinary context even for an input without a repository.
    // With it on, that case fails, and IsReferenceLink then answers false.
    if (!KIVPrdDevelFlags::ProtoRefRef()) return S_OK;
    const PrdContextRepository repository = Repository();
    if (!repository) return E_FAIL;
    type = repository.LinkType();
    return S_OK;
  }

  HRESULT SetNewProd(KIVIDocId* id) override {
    KIVDocument* const document = id ? KIVDocumentServices::GetDocumentInSession(id) : nullptr;
    if (const KIVIProduct_var root = PrdGiveDocRootProduct(document)) SwapProduct(root);
    return E_FAIL;
  }

  // Storing the target

  HRESULT Valuate(KIVIProduct*, KIVILinkableObject*, KIVIConnectable*) override { return E_FAIL; }
  HRESULT Valuate(KIVIProduct*, KIVISpecObject*) override { return E_FAIL; }

  HRESULT Valuate(KIVIProduct* context, KIVIConnector* connector) override {
    if (!context || !connector) return E_FAIL;
    const KIVILinkableObject_var geometry = connector->GiveReferenceObject();
    const KIVIProduct_var start = Context();
    KIVIProduct_var product(connector->GiveAssociatedConnectable());
    // A reference link leads to the reference product and not to one of its instances, so the path
    // is computed to the reference.
    if (product && IsReferenceLink()) product = product->GetReferenceProduct();
    if (!geometry || !start || !product) return E_FAIL;

    KIVUnicodeString representation;
    (void)product->GetDefaultRepName(representation);
    KIVWChar* path = nullptr;
    int depth = 0;
    const HRESULT result = KIVPrdTechnoLinks::Compute3DLinkString(
        GetImpl(), start, product, representation, geometry, &path, depth);
    // Takes over the buffer before the result is tested, so that it is freed on failure too.
    const std::unique_ptr<KIVWChar[]> owned(path);
    return SUCCEEDED(result) && path ? SetValue(path, Mode::Direct) : E_FAIL;
  }

  HRESULT Valuate(KIVIProduct*, KIVIPrdObjectPublisher* publisher,
                  KIVUnicodeString& publicName) override {
    const KIVIProduct_var start = Context();
    if (!publisher || !start) return E_FAIL;
    KIVWChar* path = nullptr;
    int depth = 0;
    const HRESULT result = KIVPrdTechnoLinks::ComputeRelayLinkString(GetImpl(), start, publisher,
                                                                     publicName, &path, depth);
    const std::unique_ptr<KIVWChar[]> owned(path);
    // A failure returns before the proxy is removed, so the input keeps both its proxy and its
    // stored path.
    if (FAILED(result) || !path) return E_FAIL;
    (void)KIVPrdProxyServices::RemoveProxy(KIVISpecAttrAccess_var(this), 0);  // it may have none
    return SetValue(path, Mode::Published);
  }

  // Resolving

  HRESULT Init(KIVBaseUnknown** object, int strict) override {
    *object = nullptr;
    // A strict call needs a context even if the path could be walked without one; Resolve makes
    // strict calls.
    if (strict && !Context()) return E_FAIL;
    const PathEnd end(this);
    if (!end.object) return E_FAIL;
    if (end.publisher) return InitPublished(end, object);

    _Mode = Mode::Direct;
    *object = KIVBaseUnknown_var(end.Connector()).Detach();
    if (!*object) return E_FAIL;
    // In direct mode this only marks the input as resolved. No publisher is told, and SoftReset
    // later clears the flag without unregistering anything.
    _InverseAdded = true;
    return S_OK;
  }

  HRESULT GetTechObject(IUnknown*& object, KIVListPtrKIVITechnoLinkable& steps) override {
    object = nullptr;
    KIVBaseUnknown_var found;
    KIVListPtrKIVITechnoLinkable walked;
    if (FAILED(KIVISpecAttrTechno_var(this)->Resolve(kPrdKeys.INPUT_TechnoPath, &found.Out(),
                                                     walked, nullptr)) ||
        !found) {
      // On failure `steps` is not filled, so the references of the steps walked so far are
      // released here. On success they pass to the caller with the list, and PathEnd adopts them
      // one by one.
      for (KIVITechnoLinkable* const step : walked) step->Release();
      return E_FAIL;
    }
    steps.Append(walked);
    object = found.Detach();
    return S_OK;
  }

  HRESULT GetConnectorWhenNotAPub(KIVIConnector*& connector) override {
    connector = PathEnd(this).Connector().Detach();
    return connector ? S_OK : E_FAIL;
  }

  HRESULT IsPublish(unsigned char& publish) override {
    publish = _Mode == Mode::Published;
    return E_FAIL;
  }

  HRESULT GetPublishName(KIVUnicodeString& name) override {
    const KIVIProduct_var context = Context();
    if (_Mode != Mode::Published || !context) return E_FAIL;
    const PathEnd end(this);
    if (!end.publisher) return E_FAIL;
    const KIVIPrdPublication_var publication(end.object);
    const KIVUnicodeString publicName = publication ? publication->GetName() : "";
    // The publisher is asked for the name again: if it now gives another publication, the name
    // would mislead and the call fails. If it finds none under that name, the name is still
    // returned.
    const KIVISpecObject_var named = PrdFindPublication(end.publisher, publicName);
    if (named && named != publication) return E_FAIL;

    if (IsReferenceLink()) {
      name = KIVISpecObject_var(context)->GetName() + Separator + publicName;
      return S_OK;
    }
    KIVListValKIVBaseUnknown_var* products = nullptr;
    KIVUnicodeString path;
    const HRESULT result = FromElementsToPath(context, end.publisher.Get(), products, path);
    // The list is of no use here, but the caller of FromElementsToPath owns it, so it is deleted
    // whatever the result.
    delete products;
    if (SUCCEEDED(result)) name = path + publicName;
    return result;
  }

  KIVBaseUnknown* GetPublication() override {
    if (!_Publisher) return nullptr;
    return KIVBaseUnknown_var(PrdFindPublication(_Publisher, _PublicName)).Detach();
  }

  void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                    int& index) override {
    // For a published target the relay is the publication, and the modifiers lead to the object
    // behind it; for a direct one the connector serves as both. When no connector is found,
    // `modifiers` and `index` keep the caller's values.
    KIVIConnector_var connector;
    if (_Mode == Mode::Published) {
      relay = KIVBaseUnknown_var::Adopt(GetPublication());
      connector = PublishedObject();
    } else if (_Mode == Mode::Direct) {
      connector = PathEnd(this).Connector();
      relay = connector;
    }
    if (connector) (void)GetModifiersOf(connector, modifiers, index);
  }

  HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                         int& index) override {
    // The context may have been closed and opened again.
    if (_Mode == Mode::Unresolved || (_Publisher && _Publisher->IsNull())) (void)ResolveAgain();
    GetModifiers(modifiers, relay, index);
    // An empty path has nothing to relay and counts as success; a stored path that yields no relay
    // is a failure.
    return relay || Path().IsEmpty() ? S_OK : E_FAIL;
  }

  bool HasLostTarget() override {
    const PrdContextRepository repository = Repository();
    // Without a repository the answer is no. A repository whose context is merely closed also
    // gives no, because that context can be opened again; a context that is absent for another
    // reason means that the target is lost.
    if (!repository || !repository.Context()) return repository && !repository.IsContextClosed();
    const KIVUnicodeString names = PrdInstanceSteps(Path()).names;
    const PrdPathReach reach = PrdPathReach::Of(Context(), names + "target");
    // Both conditions must hold: while the reach is not final, or the product lacks some of its
    // shapes, the target is not given up.
    return reach.IsFinal() && PrdHasAllShapes(reach.product);
  }

  // Renames

  void ChangePath(const KIVBaseUnknown_var&, int) override {}

  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                     const KIVUnicodeString&) override {
    KIVUnicodeString path = Path(), changed;
    if (path.IsEmpty() || newName.IsEmpty()) return;
    KIVUnicodeString name = PrdNameInPaths(product, PrdNamed::Publication, newName);
    // The cached name must change together with the path. InitPublished compares it with the
    // publication's name, and a stale one would make it drop the registration.
    _PublicName = newName;
    ChangePubNameInOldPath(path, name, changed, /*typed=*/1);
    (void)KIVISpecAttrTechno_var(this)->SetPath(kPrdKeys.INPUT_TechnoPath, changed);
    PrdFollowPath(this);
    KIVIPrdContextInput_var input(this);
    PrdRedrawExternalReferences(input);
    (void)LogModif(PdmPath);
  }

 private:
  PrdContextRepository Repository() { return PrdContextRepository(GetFather()); }

  KIVUnicodeString Path() {
    return KIVISpecAttrAccess_var(this)->GetString(kPrdKeys.INPUT_TechnoPath);
  }

  HRESULT SetValue(const KIVUnicodeString& path, Mode mode) {
    // Has to be read before BeginChange clears the resolved state and before the path is
    // overwritten; FinishValuation compares it with the new target.
    const KIVBaseUnknown_var former = PresentTarget();
    BeginChange();
    if (FAILED(KIVISpecAttrTechno_var(this)->SetPath(kPrdKeys.INPUT_TechnoPath, path)))
      return E_FAIL;
    // Init leaves _Mode alone when the path leads nowhere yet, so setting it here records the form
    // of the target even if Resolve fails.
    _Mode = mode;
    (void)FinishValuation(former, Resolve());  // a path may lead to something only later
    return S_OK;
  }

  HRESULT InitPublished(const PathEnd& end, KIVBaseUnknown** object) {
    const KIVIPrdPublication_var publication(end.object);
    KIVUnicodeString name = publication ? publication->GetName() : "";
    // The reset unregisters with the cached publisher and name, so it must precede
    // AppendNewPublisher, which overwrites them. It also sets _Mode to unresolved, which is why
    // the mode is assigned after it.
    if (end.publisher != _Publisher || name != _PublicName) (void)SoftReset();
    _Mode = Mode::Published;
    AppendNewPublisher(end.publisher, name);
    if (!publication) return E_FAIL;

    KIVUnicodeString path = Path();
    // A reference link has no depth in an assembly and registers with -1.
    _Depth = IsReferenceLink() ? -1 : FromPathToDepth(path);
    *object = PublishedObject().Detach();
    // The name exists or may come back, so the input stays registered or waits; the call itself
    // still fails.
    if (!*object) return AwaitObject();
    // ManageInverseLink asserts that the registration really changes, so an input that is
    // registered already must not go there again.
    if (_InverseAdded) return S_OK;
    return ManageInverseLink(_Publisher, _PublicName, _Depth, 1);
  }

  /// Makes `product` the context of this input alone: other inputs in the same repository keep
  /// theirs.
  void SwapProduct(const KIVIProduct_var& product) {
    const PrdContextRepository from = Repository();
    const KIVIProduct_var owner = PrdGiveDocRootProduct(PrdDocumentOf(GetImpl()));
    if (!from || !owner || !from.ContextDocument()) return;

    const PrdContextList contexts(owner);
    int index = contexts.Find(product);
    // If the product is no context yet and this input is alone in its repository, the whole
    // repository can be swapped. With three inputs, a new context is added instead, this input
    // moves there and the other two stay.
    if (index == 0 && from.Inputs().size() == 1) {
      (void)from.Swap(product);
      return;
    }
    if (index == 0) (void)owner->AddContext(product, index);  // on failure, `index` stays 0
    const PrdContextRepository to = contexts[index];
    if (!to || to == from || FAILED(to.Add(GetImpl()))) return;
    // Tested after the move: a repository that has just given away its last input is deleted with
    // its context entry.
    if (!from.HasInputs()) (void)contexts.Delete(from);
    (void)SwapContext(product);
  }
};

KIV_DEFINE_CLASS(KIVPrdInput, KIVPrdInputAdapter, KIVDataExtension, "INPUT")
KIV_TIE(KIVICstChanged, KIVPrdInput)
KIV_TIE(KIVIPrdContextInput, KIVPrdInput)
KIV_TIE(KIVIPrdInput, KIVPrdInput)
KIV_TIE(KIVIPrsLateDependencies, KIVPrdInput)
KIV_TIE(KIVIPublicationImpacts, KIVPrdInput)
KIV_TIE(KIVPathKeeperCalls, KIVPrdInput)
KIV_TIE(KIVISpecObject, KIVPrdInput)
