/*
 * Finds what is drawn below a product and keeps its view connected to the events that redraw it.
 * The children come from three sources: the components, the active shape, and the 3D providers
 * registered for the product's document, of which the cluster provider here is one kind. The
 * connecting functions tie shapes and representations to the model events of the product, so that
 * a notification dispatched there reaches their views. Providers are called through a guard, and
 * the references in the lists they return pass to the collector.
 */
#include "product/view/PrdVisualChildren.h"

#include <memory>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVClusterServices.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVI3DVisuProvider.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdVisuPreInit.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdProviderFunctorBase.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/view/PrdViews.h"

namespace {

// Visited with one registered provider after another by ForEachProvider. It gathers their children
// in the order of the visits, so that the caller can go through them once the providers have
// answered.
class CollectVisuProviderChildren final : public KIVPrdProviderFunctorBase {
 public:
  explicit CollectVisuProviderChildren(KIVBaseUnknown* object)
      : KIVPrdProviderFunctorBase(IID_KIVI3DVisuProvider), m_object(object) {}

  HRESULT operator()(KIVBaseUnknown* registered) override {
    KIVListPtrKIVBaseUnknown* list = nullptr;
    if (const KIVI3DVisuProvider_var provider{registered}) {
      // The call goes through PrdAskProvider because a provider may raise an error. The list then
      // stays null unless the provider had already set it, and the other sources of children are
      // not affected.
      const auto ask = [&] { (void)provider->GetChildren(m_object, list); };
      PrdAskProvider(std::cref(ask));
    }
    for (KIVBaseUnknown* const child : TakeList(list)) {
      // The provider hands over one reference with each pointer in its list. Adopt takes that
      // reference without adding another, which would keep the child alive for good.
      children.Append(KIVBaseUnknown_var::Adopt(child));
    }
    return S_OK;
  }

  KIVListValKIVBaseUnknown_var children;

 private:
  KIVBaseUnknown* const m_object;
};

/// The first application container that has a 3D view.
KIVI3DGeoVisu_var FirstDrawableContainer(KIVDocument* document) {
  const KIVIContainer_var root = document->GetRootContainer("KIVIContainer");
  if (!root) return nullptr;
  // The loop variable converts each member to its 3D view and is empty for a container without
  // one, hence the test.
  for (const KIVI3DGeoVisu_var container : root->ListMembersHere("KIVIContainer")) {
    if (container) return container;
  }
  return nullptr;
}

// Chooses the notification from two facts, whether the container is drawn and whether it should
// be. Drawn and wanted gives KIVModify, drawn and unwanted KIVDelete, not drawn and wanted
// KIVCreate below the root. Not drawn and unwanted gives null, and the caller then sends nothing.
KIVNotification_var ChangeOfContainer(const KIVI3DGeoVisu_var& container, KIVBaseUnknown* root,
                                      bool show) {
  if (!container->GiveRep()) return show ? KIVNew<KIVCreate>(container, root) : nullptr;
  if (show) return KIVNew<KIVModify>(container, IID_KIVBaseUnknown);
  return KIVNew<KIVDelete>(container);
}

}  // namespace

/// Adds clusters to the 3D view of a product. They are groups that another application has added to
/// the product's reference, so all instances show them.
class KIVPrd3DClusterProvider final : public KIVI3DVisuProvider {
  KIV_CLASS(KIVPrd3DClusterProvider)

 public:
  // Looks up the clusters at the reference of the product, so that two instances of one reference
  // get the same clusters. Fails when the object is not a product or has no reference.
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown*& list) override {
    const KIVIProduct_var product(object);
    const KIVBaseUnknown_var reference = product ? product->GetReferenceProduct() : nullptr;
    if (!reference) return E_FAIL;

    KIVIOmiClusterPlug_var plug;
    HRESULT result = KIVOmbClusterPublicService::GetClusterPlug(reference, plug);
    KIVListValKIVBaseUnknown_var clusters;
    if (plug) result = plug->ListClusters(clusters);
    if (FAILED(result)) return result;

    for (const KIVIOmiCluster_var cluster : clusters) {
      if (!cluster) continue;
      KIVBaseUnknown_var shown;
      result = KIVOmuClusterUIService::GetClusterVisuObject(cluster, shown);
      if (!shown) continue;
      result = shown->Answers<KIVI3DGeoVisu>() ? S_OK : E_NOINTERFACE;
      if (FAILED(result)) continue;
      // Detach passes the reference held by `shown` to the list, whose receiver adopts it.
      PrdListAt(list).Append(shown.Detach());
    }
    return result;
  }
};

KIV_DEFINE_CLASS(KIVPrd3DClusterProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVI3DVisuProvider, KIVPrd3DClusterProvider)

KIVBaseUnknown_var PrdNew3DClusterProvider() { return KIVNew<KIVPrd3DClusterProvider>(); }

KIVI3DGeoVisu_var PrdViewOfShape(const KIVILinkableObject_var& shape) {
  if (!shape) return nullptr;
  const KIVI3DGeoVisu_var view(shape);
  // The root of the shape's document is looked up only when the shape itself has no 3D view.
  return view ? view : PrdGiveDocRootObject(shape->GetDocument());
}

void PrdDrawAnewWhenBlank(const KIVBaseUnknown* component) {
  const auto view = KIVI3DGeoVisu_var::Existing(component);
  const auto* const bag = view ? dynamic_cast<KIV3DBagRep*>(view->GiveRep()) : nullptr;
  // An empty bag is the sign of a component that lost its content. A component without a bag, or
  // whose bag still has a child, is left alone.
  if (bag && bag->GetNbChildren() == 0) {
    view->ModifyRep(KIVModify(component->GetImpl(), IID_KIVBaseUnknown));
  }
}

void PrdForEachProvidedChild(KIVBaseUnknown* object,
                             const std::function<void(KIVBaseUnknown*)>& visit) {
  KIVIProviders_var registry;
  if (FAILED(KIVProvidersServices::GetProvidersFromFeature(object, registry.Out()))) return;
  CollectVisuProviderChildren collector(object);
  (void)KIVProvidersServices::ForEachProvider(registry, collector);
  // The visits start after the last provider has answered, so `visit` does not run in the middle
  // of a provider's call.
  for (const KIVBaseUnknown_var& child : collector.children) visit(child);
}

// The order is part of the result: components first, then the active shape, then what providers
// add. For a pump with two bolts, no shape and one annotation the list is bolt, bolt, annotation.
// Objects without a 3D view are left out. The caller owns the list.
KIVListValKIVBaseUnknown_var* PrdGiveVisualChildren(KIVIProduct_var& product) {
  if (!product) return nullptr;
  auto children = std::make_unique<KIVListValKIVBaseUnknown_var>();
  const auto append = [&](KIVBaseUnknown* child) {
    if (child && child->Answers<KIVI3DGeoVisu>()) children->Append(child);
  };
  for (const KIVIProduct_var& component : PrdListChildren(product)) append(component);
  append(PrdViewOfShape(KIVIProductInSession_var(product)->GetActiveShapeRep()));
  PrdForEachProvidedChild(product.GetComponent(), append);
  return children->IsEmpty() ? nullptr : children.release();
}

void PrdForceCompoundVisualization(KIVDocument* document, unsigned char force) {
  const KIVIProduct_var root = PrdGiveDocRootProduct(document);
  if (!root) return;
  // The flag is set before the tests below, so it also holds for a root that no window shows at
  // the moment.
  KIVProductExtCalls_var(root)->ForceCompoundVisualization(force);

  int showings = 0;
  (void)KIVPrdServicesUI::GetRootVisualizedProductRefCount(root, showings);
  // Without a window or a representation there is no view to which a container could be added.
  if (showings == 0 || !KIVI3DGeoVisu_var(root)->GiveRep()) return;
  const KIVI3DGeoVisu_var container = FirstDrawableContainer(document);
  const auto change = container ? ChangeOfContainer(container, root, force) : nullptr;
  if (!change) return;
  KIVIModelEvents_var(root)->Dispatch(*change);
  // Dispatch changes the representations; the redraw comes after it so that the window shows the
  // changed state.
  KIVIRedrawEvent_var(root)->Redraw();
}

void i_ConnectActiveShape(KIVILinkableObject_var& shape, KIVIModelEvents_var& productEvents,
                          unsigned char connect) {
  const KIVI3DGeoVisu_var view = PrdViewOfShape(shape);
  if (!view || !productEvents) return;
  KIVDocument* const pointing = PrdDocumentOf(productEvents);
  // The shape cannot be null here: PrdViewOfShape returns an empty view for a null shape, and the
  // test above has left the function then.
  KIVDocument* const pointed = shape->GetDocument();
  if (!connect) {
    // The link between the two documents follows the connection of the view: it is removed with it
    // here and added with it below. It needs both documents, whereas the view is connected or
    // disconnected even if one is missing.
    if (pointing && pointed) (void)KIVPrdDocServices::RemoveSaveShapeLink(pointing, pointed, 0);
    productEvents->DeconnectFrom(view);
    return;
  }
  if (pointing && pointed) (void)KIVPrdDocServices::AddSaveShapeLink(pointing, pointed, 0);
  productEvents->ConnectTo(view);
  if (!KIVPrdDevelFlags::PerformancesImprovment(7)) return;
  if (const KIVIPrdVisuPreInit_var preparation{view}) preparation->PreInit(0);
}

void i_ConnectRep(const KIVIPrdRepresentation_var& representation,
                  const KIVIModelEvents_var& productEvents, unsigned char connect,
                  unsigned char activate, unsigned char flag) {
  if (!representation || !productEvents) return;
  // With performance improvement 2 the representation is not tied to the product's events at all.
  // Connecting and disconnecting test the same flag, so it must not change between the two.
  const bool sharesEvents = !KIVPrdDevelFlags::PerformancesImprovment(2);
  if (!connect) {
    (void)representation->Disconnect();
    if (sharesEvents) productEvents->DeconnectFrom(representation);
    return;
  }

  if (sharesEvents) productEvents->ConnectTo(representation);
  if (!activate) {
    // Without activation, a representation that is a KIVIPrsRep connects its shared content, and
    // another kind needs nothing more. With activation, the cyclicity test comes first, and a
    // representation that it reports is not connected.
    if (const KIVIPrsRep_var stored{representation}) stored->ConnectShared();
  } else if (KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(productEvents,
                                                                        representation)) {
    (void)KIVIProductRep_var(productEvents)->SetActiveRep("");
  } else {
    (void)representation->Connect(flag);
  }
}
