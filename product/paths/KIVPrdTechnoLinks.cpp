#include "product/paths/KIVPrdTechnoLinks.h"

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVUuid.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/paths/KIVPrdStep.h"
#include "product/paths/PrdPathSteps.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// A path in the making, from a pointing feature down to a product.
struct Descent {
  /// Collects the steps of a path from `context` down to `target`; the last one is of the kind
  /// `lastStep`. `depth` receives the number of instances on the way.
  HRESULT Walk(const KIVBaseUnknown* source, const GUID& rootStep, KIVIProduct* context,
               const KIVBaseUnknown* target, const GUID& lastStep, int& depth) {
    root = KIVTechnoRootExt::GetStep(source, rootStep);
    if (!root) return E_NOINTERFACE;
    KIVListValKIVBaseUnknown_var instances;
    const HRESULT result = PrdInstancesBetween(context, target, instances);
    if (FAILED(result)) return result;
    depth = instances.Size();
    return KIVPrdTechnoLinks::FromFirstInstanceToLast(root, IID_KIVITechnoLinkableComponents,
                                                      lastStep, depth, &instances, &steps);
  }

  /// Continues the path from the product that Walk has reached down to its geometry, and writes the
  /// whole path.
  HRESULT WriteToGeometry(KIVILinkableObject* geometry, KIVUnicodeString& repName,
                          KIVWChar** path) {
    const HRESULT result = KIVPrdTechnoLinks::FromPrdToLast(steps[steps.Size()], geometry, repName,
                                                            IID_KIVITechnoLinkableGeometry,
                                                            IID_KIVITechnoLinkable, &steps);
    return FAILED(result) ? result : Write(geometry, path);
  }

  HRESULT Write(const IUnknown* pointed, KIVWChar** path) const {
    return root->GetPathName(steps, pointed, path);
  }

  KIVITechnoLinkable_var root;
  KIVTechnoSteps steps;
};

/// Writes the path from a product to an object in its default representation.
HRESULT WriteFromProduct(const KIVITechnoLinkableProdToRep_var& product, const IUnknown* pointed,
                         const GUID& lastStep, const GUID& fallback,
                         KIVListPtrKIVITechnoLinkable& steps, KIVWChar** path) {
  if (!product) return E_NOINTERFACE;
  KIVUnicodeString anyName;
  const HRESULT result = KIVPrdTechnoLinks::FromPrdToLast(product, KIVILinkableObject_var(pointed),
                                                          anyName, lastStep, fallback, &steps);
  return FAILED(result) ? result : product->GetPathName(steps, pointed, path);
}

HRESULT AppendThroughRepresentation(KIVITechnoLinkable* product, const KIVUnicodeString& repName,
                                    KIVILinkableObject* pointed, const GUID& lastStep,
                                    const GUID& fallback, KIVListPtrKIVITechnoLinkable& steps) {
  const HRESULT result =
      PrdAppendNamedStep(product, repName, IID_KIVITechnoLinkableRepToShape, steps);
  if (FAILED(result)) return result;
  return KIVPrdTechnoLinks::FromRepToLast(steps[steps.Size()], pointed, lastStep, fallback, &steps);
}

void RequireArguments(KIVWChar** path, const void* second, const char* secondMissing) {
  if (!path) KIVFatalError("AssertionFailed:ioStringPtr != NULL", __FILE__, __LINE__);
  if (!second) KIVFatalError(secondMissing, __FILE__, __LINE__);
}

constexpr char kNoPublisher[] = "AssertionFailed:iPublisher != NULL";

}  // namespace

HRESULT KIVPrdTechnoLinks::Compute3DLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                               KIVIProduct* target, KIVUnicodeString& repName,
                                               KIVILinkableObject* pointed, KIVWChar** path,
                                               int& depth) {
  if (!source || !target || !pointed) return E_FAIL;
  Descent descent;
  const HRESULT result = descent.Walk(source, IID_KIVITechnoLinkableCtorToProd, context, target,
                                      IID_KIVITechnoLinkableProdToRep, depth);
  return FAILED(result) ? result : descent.WriteToGeometry(pointed, repName, path);
}

HRESULT KIVPrdTechnoLinks::Compute3DVirtualLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                                      KIVIProduct* target, KIVUnicodeString&,
                                                      KIVILinkableObject* pointed, KIVWChar** path,
                                                      int& depth) {
  if (!source || !target || !pointed) return E_FAIL;
  Descent descent;
  const HRESULT result = descent.Walk(source, IID_KIVITechnoLinkableTimeStamp, context, target,
                                      IID_KIVITechnoLinkableVirtualCtor, depth);
  return FAILED(result) ? result : descent.Write(pointed, path);
}

HRESULT KIVPrdTechnoLinks::ComputeProductString(KIVISpecObject* source, KIVIProduct* context,
                                                KIVIProduct* target, KIVWChar** path, int& depth) {
  if (!source || !target) return E_FAIL;
  Descent descent;
  const HRESULT result = descent.Walk(source, IID_KIVITechnoLinkableCtorToProd, context, target,
                                      IID_KIVITechnoLinkableComponents, depth);
  if (FAILED(result)) return result;
  return depth == 0 ? descent.root->GetPathName({}, target, path) : descent.Write(target, path);
}

HRESULT KIVPrdTechnoLinks::ComputeRelayLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                                  KIVIPrdObjectPublisher* publisher,
                                                  KIVUnicodeString& publicName, KIVWChar** path,
                                                  int& depth) {
  if (!source || !publisher) return E_FAIL;
  (void)PrdLoadedReferenceOf(publisher);
  const KIVISpecObject_var publication = PrdFindPublication(publisher, publicName);
  Descent descent;
  const HRESULT result = descent.Walk(source, IID_KIVITechnoLinkableCtorToProd, context, publisher,
                                      IID_KIVITechnoLinkablePublication, depth);
  if (!publication) return E_FAIL;
  return FAILED(result) ? result : descent.Write(publication, path);
}

HRESULT KIVPrdTechnoLinks::ComputeVirtualProductString(KIVISpecObject* source, KIVIProduct* context,
                                                       KIVIProduct* target, KIVWChar** path,
                                                       int& depth) {
  if (!source || !target) return E_FAIL;
  if (!path) return E_POINTER;
  Descent descent;
  HRESULT result = descent.Walk(source, IID_KIVITechnoLinkableTimeStamp, context, target,
                                IID_KIVITechnoLinkableComponents, depth);
  // With depth 0 the target is the start of the path itself, so there are no components to name.
  const KIVListPtrKIVITechnoLinkable none;
  KIVWChar* written = nullptr;
  if (SUCCEEDED(result)) {
    result = descent.root->GetPathName(depth == 0 ? none : descent.steps, target, &written);
  }
  if (const KIVWideText toProduct{written}) {
    const KIVUnicodeString text = KIVUnicodeString(written) + "VirtualCtor:";
    *path = KIVNewWideText((text + kPrdProductConnectorName).View());
  }
  return result;
}

HRESULT KIVPrdTechnoLinks::ComputeConnectorString(KIVIConnector* connector,
                                                  KIVILinkableObject* pointed, KIVWChar** path) {
  if (!connector) return E_INVALIDARG;
  RequireArguments(path, pointed, "AssertionFailed:iPointed != NULL");
  Descent descent{KIVITechnoLinkableCtorToProd_var(connector), {}};
  if (!descent.root) return E_NOINTERFACE;
  const HRESULT result = PrdAppendNamedStep(descent.root, kPrdProductName,
                                            IID_KIVITechnoLinkableProdToRep, descent.steps);
  KIVUnicodeString anyName;
  return FAILED(result) ? result : descent.WriteToGeometry(pointed, anyName, path);
}

HRESULT KIVPrdTechnoLinks::ComputePublicationString(KIVBaseUnknown* published,
                                                    KIVIPrdObjectPublisher* publisher,
                                                    KIVWChar** path) {
  if (!published) return E_FAIL;
  RequireArguments(path, publisher, kNoPublisher);
  KIVTechnoSteps steps;
  return WriteFromProduct(publisher, published, IID_KIVITechnoLinkableParameters,
                          IID_KIVITechnoLinkableParameters, steps, path);
}

HRESULT KIVPrdTechnoLinks::ComputePrdParameterPublication(KIVBaseUnknown* parameter,
                                                          KIVIPrdObjectPublisher* publisher,
                                                          KIVWChar** path) {
  if (!parameter) return E_FAIL;
  RequireArguments(path, publisher, kNoPublisher);
  const KIVITechnoLinkableParameters_var step(publisher);
  return step ? step->GetPathName({}, parameter, path) : E_NOINTERFACE;
}

HRESULT KIVPrdTechnoLinks::ComputePrdParameterString(KIVBaseUnknown* parameter,
                                                     KIVIPrdObjectPublisher* publisher,
                                                     KIVWChar** path) {
  if (!parameter) return E_FAIL;
  RequireArguments(path, publisher, kNoPublisher);
  const KIVITechnoLinkableKWSets_var step(publisher);
  return step ? step->GetName(parameter->GetImpl(), path) : E_NOINTERFACE;
}

HRESULT KIVPrdTechnoLinks::FromFirstInstanceToLast(KIVITechnoLinkable* root, GUID instanceStep,
                                                   GUID lastStep, int count,
                                                   KIVListValKIVBaseUnknown_var* instances,
                                                   KIVListPtrKIVITechnoLinkable* steps) {
  if (!root || !steps || count > (instances ? instances->Size() : 0)) return E_INVALIDARG;
  const HRESULT result =
      PrdAppendNamedStep(root, kPrdProductName, count > 0 ? instanceStep : lastStep, *steps);
  if (FAILED(result) || count <= 0) return result;
  return PrdAppendInstanceSteps(*instances, count, instanceStep, lastStep, *steps);
}

HRESULT KIVPrdTechnoLinks::FromPrdToLast(KIVITechnoLinkable* product, KIVILinkableObject* pointed,
                                         KIVUnicodeString& repName, GUID lastStep, GUID fallback,
                                         KIVListPtrKIVITechnoLinkable* steps) {
  if (!product || !steps) return E_INVALIDARG;
  const KIVIProduct_var owner(product);
  if (!owner) return E_NOINTERFACE;
  if (!KIVPrdDevelFlags::MultiShapeTechnoLinks()) {
    if (repName.IsEmpty()) repName = "Default";
    return AppendThroughRepresentation(product, repName, pointed, lastStep, fallback, *steps);
  }

  const KIVIProductRep_var bag = PrdMainBagOf(owner);
  const KIVListValKIVUnicodeString names = TakeList(bag ? bag->ListShapeRep() : nullptr);
  if (names.IsEmpty()) return S_OK;
  if (!repName.IsEmpty()) {
    return AppendThroughRepresentation(product, repName, pointed, lastStep, fallback, *steps);
  }
  HRESULT result = E_FAIL;
  for (const KIVUnicodeString& name : names) {
    KIVTechnoSteps tried;
    result = AppendThroughRepresentation(product, name, pointed, lastStep, fallback, tried);
    if (FAILED(result)) continue;
    steps->Append(tried);
    tried.RemoveAll();
    break;
  }
  return result;
}

HRESULT KIVPrdTechnoLinks::FromRepToLast(KIVITechnoLinkable* representation,
                                         KIVILinkableObject* pointed, GUID lastStep, GUID fallback,
                                         KIVListPtrKIVITechnoLinkable* steps) {
  if (!representation || !steps) return E_INVALIDARG;
  const KIVITechnoLinkableRepToShape_var toShape(representation->GetImpl());
  if (!toShape) return E_NOINTERFACE;

  KIVUnicodeString shapeName = kPrdShapeName;
  if (KIVPrdDevelFlags::MultiShapeTechnoLinks() && FAILED(GetShapeUUID(pointed, shapeName))) {
    return E_FAIL;
  }
  KIVBaseUnknown_var shape;
  HRESULT result =
      toShape->GetNamedObject(shapeName.ConvertToWChar(), IID_KIVILinkableObject, &shape.Out());
  if (FAILED(result)) return result;
  if (SUCCEEDED(PrdAppendStep(shape, lastStep, *steps))) return S_OK;

  // Some shapes have no names for their geometry. The root of the shape's document names it then.
  result = PrdAppendStep(shape, IID_KIVITechnoLinkable, *steps);
  if (FAILED(result)) return result;
  return PrdAppendNamedStep((*steps)[steps->Size()], "DocRoot", fallback, *steps);
}

HRESULT KIVPrdTechnoLinks::FromInstanceToGeometry(KIVIProduct* instance,
                                                  KIVILinkableObject* geometry,
                                                  KIVListPtrKIVITechnoLinkable* steps,
                                                  KIVWChar** path) {
  if (!instance || !geometry || !steps) return E_INVALIDARG;
  KIVTechnoSteps owned;
  owned.Append(*steps);
  steps->RemoveAll();
  return WriteFromProduct(instance, geometry, IID_KIVITechnoLinkableGeometry,
                          IID_KIVITechnoLinkable, owned, path);
}

HRESULT KIVPrdTechnoLinks::GetShapeUUID(KIVILinkableObject* object, KIVUnicodeString& text) {
  if (!object) return E_INVALIDARG;
  const KIVDocument* const document = object->GetDocument();
  if (!document) return E_FAIL;
  text = document->IsA();
  if (text.IsEmpty()) text = kPrdShapeName;

  const KIVIUuid_var root = document->GetRootContainer("KIVIContainer");
  KIVUuid identifier = KIVUuid::Nil();
  if (root && SUCCEEDED(root->GetUuid(identifier))) text = text + "/" + identifier.ToString();
  return S_OK;
}
