/*
 * Supplies the tree with a product's representations, or with the shapes behind them. GetChildren
 * turns away proxies, picks a source according to the settings and passes the resulting list to
 * Provide, which hands the children on. The helpers above it gather lists and leave the choice
 * between them to GetChildren. One provider serves the whole session: SharedProvider creates it or
 * adds a reference, and the destructor clears the session's pointer so that a later call creates a
 * new one.
 */
#include <string_view>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVINavigateObject.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/tree/PrdChildrenCollector.h"
#include "product/tree/PrdNavigateProviders.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

struct SharedRepsProvider {
  KIVPrdRepsNavigProvider* instance = nullptr;  ///< Borrowed. Null again when it is deleted.
};

Objects AccessibleShapes(const KIVIPrd3DVisuRepresentations_var& object) {
  Objects shapes;
  if (object) (void)object->ListAccessibleShapes(shapes);
  return shapes;
}

// FAILED is true for error codes only, so a product that answers S_FALSE still goes on to its
// shapes.
Objects ActiveShapes(const KIVIProduct_var& product) {
  if (!product || FAILED(product->IsAssociatedToShape("Any"))) return {};
  KIVProductExtCalls_var(product)->SettleShapes();
  const KIVIPrsRep_var stored = PrdActiveRepOf(product);
  return stored ? TakeList(stored->ListShapes()) : Objects();
}

Objects Representations(const KIVIProduct_var& product) { return PrdRepsIn(PrdMainBagOf(product)); }

/// Whether the tree shows the shapes of the active representation in place of the representation.
bool IsShownByItsShapes(const KIVIProduct_var& product, KIVIProductRep& bag) {
  const KIVUnicodeString name = bag.GetActiveName();
  const KIVDocument* const document = PrdDocumentOf(product->GetReferenceProduct());
  const bool isAssembly = document && std::string_view(document->IsA()) == "KIVProduct";
  // Outside an assembly, an active name equal to the default settles the answer. An assembly
  // always goes on to the type of its shape.
  if (!isAssembly && name == bag.GetDefaultName()) return true;

  // The shape is requested without loading. If none comes back, the type stays empty and the
  // answer is false, so the representation keeps its own place in the tree.
  KIVILinkableObject_var shape;
  (void)product->GetShapeRep(shape, name, KIVRep3D, 1, /*load=*/0);
  const std::string_view type = shape ? shape->GetImpl()->IsA() : "";
  return type == "model" || type == "KIVShape";
}

// With representations A, B and C, where B is active and shown by its shapes, the result is A and
// C. If B is not shown that way, all three are returned.
Objects RepresentationsBesideShapes(const KIVIProduct_var& product) {
  Objects all = Representations(product), others;
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  // The empty test must come first: the bag is dereferenced only after representations were found
  // in it.
  if (all.IsEmpty() || !IsShownByItsShapes(product, *bag)) return all;
  for (const KIVIPrdRepresentation_var representation : all) {
    if (representation && representation->GetName() != bag->GetActiveName()) {
      others.Append(representation);
    }
  }
  return others;
}

/// Adds the objects as children. For a document, its root is added. E_FAIL when there are no
/// objects.
HRESULT Provide(const Objects& objects, KIVListPtrKIVBaseUnknown** list) {
  // Each object is a copy of the list entry, so replacing a document by its root leaves the
  // caller's list unchanged.
  for (KIVBaseUnknown_var object : objects) {
    if (KIVIDocRoots_var document = object) object = PrdGiveDocRootObject(document);
    if (object && object->Answers<KIVINavigateObject>()) PrdProvideChild(object, list);
  }
  // The result describes the list received, not the children added. Two objects that both lack
  // KIVINavigateObject add nothing and still give S_OK.
  return objects.IsEmpty() ? E_FAIL : S_OK;
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdRepsNavigProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, KIVPrdRepsNavigProvider)

KIVPrdRepsNavigProvider::~KIVPrdRepsNavigProvider() {
  // Looks up the state without creating it, so the pointer may be null here. An instance other
  // than the shared one leaves the state alone.
  SharedRepsProvider* const shared = KIVExistingSessionState<SharedRepsProvider>();
  if (shared && shared->instance == this) shared->instance = nullptr;
}

// The caller gets a reference of its own to release: an existing instance is counted up, and a new
// one passes on the reference it was created with.
HRESULT KIVPrdRepsNavigProvider::SharedProvider(KIVPrdRepsNavigProvider*& provider) {
  KIVPrdRepsNavigProvider*& instance = KIVSessionState<SharedRepsProvider>().instance;
  if (instance) {
    instance->AddRef();
  } else {
    instance = new KIVPrdRepsNavigProvider;
  }
  provider = instance;
  return S_OK;
}

HRESULT KIVPrdRepsNavigProvider::GetChildren(KIVBaseUnknown* object,
                                             KIVListPtrKIVBaseUnknown** list) {
  if (!list) return E_POINTER;
  if (!object) {
    KIVSysLogAbend("KIVPrdRepsNavigProvider::GetChildren called with a NULL argument");
    return E_INVALIDARG;
  }
  const KIVIProduct_var product(object);
  if (KIVPrdServices::KIVPrdIsItAProxyProduct(product)) return E_FAIL;

  if (KIVPrdDevelFlags::MultiActivation() ||
      (product && KIVPSCmdAvailabilityService::IsValidProdForMultiRep(product))) {
    return Provide(AccessibleShapes(object), list);
  }
  if (KIVPrdDevelFlags::PS_ShowRepNodes()) {
    (void)Provide(ActiveShapes(product), list);
    // The result speaks for this second list only. The shapes were added first, so they come
    // before the other representations.
    return Provide(RepresentationsBesideShapes(product), list);
  }
  return Provide(
      KIVPrdDevelFlags::ShapesInTree() ? Representations(product) : ActiveShapes(product), list);
}
