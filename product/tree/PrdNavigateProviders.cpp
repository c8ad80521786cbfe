/*
 * Supplies the children that the tree shows below a product, and registers some of the providers
 * that do so. A GetChildren call turns the object into the interface it needs, finds candidates on
 * the product or its reference, and passes them to PrdProvideChild, which puts them in the
 * caller's list. The two providers of components share the Breakdown decision, so that a
 * configuration object replaces components in both by the same rule. The providers have no data
 * members; they read modes and settings anew at each call.
 */
#include "product/tree/PrdNavigateProviders.h"

#include "platform/document/KIVDocument.h"
#include "platform/exchange/KIVClusterServices.h"
#include "platform/exchange/KIVWBSServices.h"
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdScenes.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"
#include "product/tree/PrdChildrenCollector.h"
#include "product/tree/PrdGroups.h"
#include "product/view/KIVPrdTreeVisuModesServices.h"

namespace {

using Children = KIVListPtrKIVBaseUnknown;

/// The reference of the product. Empty when it is not loaded, or when the object is no product.
KIVIProduct_var ReferenceOf(const KIVIProduct_var& product) {
  return product ? product->GetReferenceProduct() : nullptr;
}

bool HasEntries(const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* list) {
  return feature && feature->GetListSize(list) > 0;
}

void ProvideNavigable(const KIVBaseUnknown_var& object, Children** list) {
  if (object && object->Answers<KIVINavigateObject>()) PrdProvideChild(object, list);
}

/// The components of the product, also inactive and broken ones.
KIVListValKIVBaseUnknown_var ComponentsOf(const KIVIPrdGhost_var& product) {
  return PrdAllComponentsOf(product, "KIVIAsmNavigateStruct");
}

/// A configuration object can take the place of some components of a root product in the tree.
struct Breakdown {
  // With WBS_OFF, or for a product that is no root, both members keep their defaults and the
  // components are shown. WBS_ACTIVE_VIEW puts the first root in their place, but keeps them when
  // the manager lists none. WBS_NO_PRODUCTS hides them and leaves the root empty.
  explicit Breakdown(const KIVIProduct_var& product) {
    const KIVWBSNavigMode mode = KIVWBSServices::GetWBSNavigMode();
    if (mode == WBS_OFF || !KIVPrdIsItARootProduct(product)) return;
    if (const KIVIPCOManager_var manager = product; manager && mode == WBS_ACTIVE_VIEW) {
      const auto roots = manager->ListRoots();
      // The list counts from 1, so this is its first entry.
      if (!roots.IsEmpty()) root = roots[1];
    }
    hidesComponents = root || mode == WBS_NO_PRODUCTS;
  }

  bool hidesComponents = false;
  KIVIPCORoot_var root;  ///< The object that is shown in place of the components, if any.
};

/// Adds the children of the reference that answer the interface, such as its parameter sets. E_FAIL
/// when there are none.
HRESULT ProvideSets(const KIVIProduct_var& product, const char* interfaceName, Children** list) {
  const KIVIDescendants_var reference = ReferenceOf(product);
  KIVListValKIVISpecObject_var sets;
  // Without a reference the list stays empty, which leads to the same E_FAIL as a reference
  // without sets.
  if (reference) reference->GetDirectChildren(interfaceName, sets);
  for (const KIVISpecObject_var& set : sets) ProvideNavigable(set, list);
  // The result tells whether sets exist, not whether one was added: a single set that does not
  // answer KIVINavigateObject gives S_OK and leaves the caller's list as it was.
  return sets.IsEmpty() ? E_FAIL : S_OK;
}

}  // namespace

KIV_DEFINE_CLASS(KIVProductsNodeProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVProductsNodeProvider)

HRESULT KIVProductsNodeProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  const KIVIProduct_var product(object);
  // A missing reference is no error here: the call succeeds and adds nothing.
  if (!ReferenceOf(product)) return S_OK;

  // The grouping node is used whenever the OrderingTree flag is off, whatever ProductsNode says;
  // with the flag on, ProductsNode decides. This test comes before Breakdown, so the configuration
  // mode has no say in whether the grouping node appears.
  if (!KIVPrdDevelFlags::OrderingTree() || KIVPrdSettings::ProductsNode()) {
    if (HasEntries(product, kPrdKeys.ASMPRODUCT_Component)) {
      PrdProvideChild(KIVNew<PrdProductsContainer>(product), list);
    }
  } else if (const Breakdown breakdown(product); breakdown.hidesComponents) {
    // The root is empty under WBS_NO_PRODUCTS. PrdProvideChild ignores it then, and the product
    // gets no child from here.
    PrdProvideChild(breakdown.root, list);
  } else {
    const KIVITransientModel_var scene = SceneOf(object);
    for (KIVBaseUnknown_var& component : ComponentsOf(product)) {
      // Without a scene only the tree filter below decides. With one, a component has to pass both
      // tests.
      if (scene && FAILED(scene->IsProductVisible(component))) continue;
      if (!KIVPrdTreeVisuModesServices::GetVisuStatus(component)) continue;
      PrdProvideChild(std::move(component), list);
    }
  }
  return S_OK;
}

KIV_DEFINE_CLASS(KIVProductChildrenProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVProductChildrenProvider)

HRESULT KIVProductChildrenProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  const KIVIProduct_var product(object);
  if (!ReferenceOf(product)) return S_OK;

  const Breakdown breakdown(product);
  // Components are hidden and nothing replaces them.
  if (breakdown.hidesComponents && !breakdown.root) return S_OK;
  // Adds the children of the root, whereas KIVProductsNodeProvider adds the root itself. Neither
  // the scene nor the tree filter is asked here.
  for (KIVBaseUnknown_var& child :
       breakdown.root ? breakdown.root->ListBasicPCO() : ComponentsOf(product)) {
    PrdProvideChild(std::move(child), list);
  }
  return S_OK;
}

KIV_DEFINE_CLASS(KIVPrdMaterialProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdMaterialProvider)

HRESULT KIVPrdMaterialProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  static const KIVUnicodeString kLink = "PositionedMaterialLink";
  const KIVISpecAttrAccess_var attributes(object);
  KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey(kLink) : nullptr;
  if (!key || !attributes->HasValue(key)) return E_FAIL;
  const KIVISpecObject_var material = attributes->GetSpecObject(key);
  const KIVINavigateObject_var node(material);
  // Testing the node first also covers an empty material, since an empty handle converts to an
  // empty handle; GetType is therefore not called on null.
  if (!node || material->GetType() != "PositionedMaterial") return E_FAIL;

  const auto children = TakeList(node->GetChildren());
  // The children stand directly below the product, and the material itself gets no node. S_OK
  // follows even when none of them can be shown in the tree.
  for (const KIVBaseUnknown_var& child : children) ProvideNavigable(child, list);
  if (!children.IsEmpty()) return S_OK;

  // A material without children has a broken link. The tree shows it only when the user's settings
  // say so.
  if (PrdReadSetting("MaterialOptionsSettings", "DisplayBrokenLinkInSpectree", 0) != 1) {
    return E_FAIL;
  }
  // Needs no check by ProvideNavigable, because the node above has shown that the material answers
  // KIVINavigateObject.
  PrdProvideChild(material, list);
  return S_OK;
}

KIV_DEFINE_CLASS(KIVPrdParametersProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdParametersProvider)

HRESULT KIVPrdParametersProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  // A setting that is off and a reference without sets both give E_FAIL, so the caller cannot tell
  // them apart.
  if (!KIVPrdSettings::ParametersNode()) return E_FAIL;
  return ProvideSets(object, "KIVICkeParameterSet", list);
}

KIV_DEFINE_CLASS(KIVPrdRelationsProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdRelationsProvider)

HRESULT KIVPrdRelationsProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  if (!KIVPrdSettings::RelationsNode()) return E_FAIL;
  return ProvideSets(object, "KIVICkeRelationSet", list);
}

KIV_DEFINE_CLASS(KIVPrdTemplatesProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdTemplatesProvider)

HRESULT KIVPrdTemplatesProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  // Depends on no setting, unlike the parameters and relations.
  return ProvideSets(object, "KIVIUdfFeatureSet", list);
}

KIV_DEFINE_CLASS(KIVPrdNavClusterProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdNavClusterProvider)

HRESULT KIVPrdNavClusterProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  const KIVIProduct_var reference = ReferenceOf(object);
  if (!reference) return E_FAIL;
  KIVIOmiClusterPlug_var plug;
  HRESULT result = KIVOmbClusterPublicService::GetClusterPlug(reference, plug);
  // The service's own result goes back, so a success code without a plug means success without
  // children.
  if (!plug) return result;
  KIVListValKIVBaseUnknown_var clusters;
  if (result = plug->ListClusters(clusters); FAILED(result)) return result;

  for (const KIVIOmiCluster_var cluster : clusters) {
    KIVBaseUnknown_var node;
    result = KIVOmuClusterUIService::GetClusterNavigObject(cluster, node);
    // An object that the tree cannot show is treated like a failed lookup: it is left out, and the
    // loop goes on with the next cluster.
    if (SUCCEEDED(result) && !KIVINavigateObject_var(node)) result = E_NOINTERFACE;
    if (SUCCEEDED(result)) PrdProvideChild(node, list);
  }
  return result;
}

KIV_DEFINE_CLASS(KIVPrdPublicProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdPublicProvider)

HRESULT KIVPrdPublicProvider::GetChildren(KIVBaseUnknown* object, Children** list) {
  // The entries are counted on the reference, while the container is made for the object itself.
  // An empty reference has no entries, so no container is made for it.
  if (HasEntries(ReferenceOf(object), kPrdKeys.ASMPRODUCT_PubConnectors)) {
    PrdProvideChild(KIVNew<PrdPublicContainer>(object), list);
  }
  return S_OK;
}

HRESULT KIVNavigServices::AddPublicationProvider(KIVIProviders* registry) {
  if (!registry) return E_FAIL;
  return registry->AddProvider(IID_KIVINavigateProvider, KIVNew<KIVPrdPublicProvider>());
}

void KIVNavigServices::ManageNavigateProviders(KIVDocument* document, int mode) {
  const KIVIProviders_var registry(document);
  // A null document gives an empty registry handle, so the first test has to precede the calls on
  // the document. Both adding and removing are skipped for these two kinds of document.
  if (!registry || document->IsAKindOf("KIVPart") || document->IsAKindOf("Catalog")) return;
  // Mode 0 also adds. Nothing here looks for a provider that is already registered, so a repeated
  // call passes the registry another new one.
  if (mode >= 0) {
    (void)registry->AddProvider(IID_KIVINavigateProvider, KIVNew<KIVProductsNodeProvider>());
    return;
  }
  for (KIVBaseUnknown* const provider : PrdProvidersOf(registry, IID_KIVINavigateProvider)) {
    // The loop does not stop at the first match, so repeated registrations are removed together.
    // Other navigate providers stay.
    if (provider->GetImpl()->IsAKindOf("KIVProductsNodeProvider")) {
      (void)registry->RemoveProvider(IID_KIVINavigateProvider, provider);
    }
  }
}
