#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"

namespace {

enum PathStatus { kUpToDate = 0, kOutOfDate = 1, kNotSynchronized = 2 };

/// The product whose position moves this one: the product itself, or a rigid assembly around it.
KIVIProduct_var MovableOf(const KIVIProduct_var& product) {
  const KIVIBlockMovable_var block(product);
  if (block && block->IsLocal()) return product;
  KIVIProduct_var movable;
  (void)KIVPrdModelServices::GetMovableProduct(product, movable.Out());
  if (!movable) movable = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  return movable ? movable : product;
}

/// The object for which a publication or a connector stands; empty for any other object.
KIVBaseUnknown_var ObjectBehind(const KIVBaseUnknown_var& pointed) {
  if (const KIVIPrdPublication_var publication = pointed) {
    const KIVIProduct_var owner = PrdPublisherOf(publication);
    const KIVIProduct_var reference = owner ? owner->GetReferenceProduct() : nullptr;
    return reference ? PrdPublishedObject(reference, publication->GetName()) : nullptr;
  }
  const KIVIConnector_var connector(pointed);
  return connector ? connector->GiveReferenceObject() : nullptr;
}

}  // namespace

/// The products that lead from a link to its target, then the target. S_FALSE when the link knows
/// the products but not the target. The path is empty when the link does not tell what it depends
/// on.
class KIVEPDMLogicalPathPrdLink final : public KIVIPDMLogicalPath {
  KIV_CLASS(KIVEPDMLogicalPathPrdLink)

 public:
  HRESULT GetLogicalPath(KIVListValKIVBaseUnknown_var& objects, KIVRawCollint& stamps,
                         int& status) override {
    objects.RemoveAll();
    stamps.RemoveAll();
    status = kNotSynchronized;
    const KIVISpecUpdate_var update(this);
    if (update) update->IsUpToDate(nullptr);  // Asking makes the link register its dependencies.
    const KIVIPrsLateDependencies_var link(this);
    if (!link) return S_OK;

    auto* listed = new KIVListValKIVBaseUnknown_var;
    KIVBaseUnknown_var pointed;
    const HRESULT found = link->GetDependencies(listed, pointed, 1);
    const KIVListValKIVBaseUnknown_var products = TakeList(listed);
    if (FAILED(found)) return S_OK;

    for (const KIVIProduct_var product : products) {
      if (product) objects.Append(MovableOf(product));
    }
    const KIVIProduct_var pointedProduct(pointed);
    const KIVBaseUnknown_var last =
        pointedProduct ? KIVBaseUnknown_var(MovableOf(pointedProduct)) : ObjectBehind(pointed);
    if (last) objects.Append(last);

    HRESULT result = link->GetKnownDependenciesStamps(stamps);
    if (SUCCEEDED(result) && pointed && !last) result = S_FALSE;
    if (pointedProduct && pointedProduct->IsReference() != S_OK && !stamps.IsEmpty()) {
      stamps.RemovePosition(stamps.Size());
    }

    KIVPrsLateDependenciesStatus dependencies = PrsDepNotInitialised;
    if (FAILED(link->GetDependenciesStatus(dependencies))) return E_FAIL;
    if (dependencies == PrsDepSynchronised) {
      status = !update || update->IsUpToDate(nullptr) ? kUpToDate : kOutOfDate;
    }
    return result;
  }
};

KIV_DEFINE_CLASS(KIVEPDMLogicalPathPrdLink, KIVBaseUnknown, KIVCodeExtension, "PLMPRDLINK")
KIV_TIE(KIVIPDMLogicalPath, KIVEPDMLogicalPathPrdLink)
