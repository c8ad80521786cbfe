#include "product/loading/PrdMissingDocuments.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/view/KIVPrdTreeVisuModesServices.h"

namespace {

// Removes the value that the father holds for this component. A component without a father is left
// as it is.
void ForgetFailedSearch(const KIVISpecObject_var& component) {
  if (const KIVISpecAttrAccess_var father = component->GetFather()) {
    (void)father->UnbindValue(kPrdKeys.ASMPRODUCT_Component, component);
  }
}

/// Lets the next read of a broken component follow its link again, loading if need be.
void TryAgainLater(const KIVISpecObject_var& component) {
  ForgetFailedSearch(component);
  (void)component->SetBindParameter(ANYWHERE);
}

void AddAgain(const KIVIAProducts_var& components, const KIVIProduct_var& product) {
  const KIVIAProduct_var reference = product->GetReferenceProduct();
  if (!reference) return;
  KIVIAProduct_var added;
  // The error is released, so one product that cannot be added does not keep the rest of the list
  // from being tried.
  KIVPrdPrivateServices::ReleaseError(components->AddComponent(reference, added.Out()));
}

/// Adds a component that is named after the file, and has the file as its shape.
void AddStandIn(const KIVIProduct_var& father, const KIVIContainer_var& container,
                const KIVUnicodeString& path) {
  KIVUnicodeString folder, name, extension;
  KIVPrdComputePath(path, folder, name, extension);
  const KIVIProduct_var reference =
      KIVIAsmPiecesFactory_var(container)->CreateReferenceProduct(name, 1, nullptr);
  if (!reference) return;
  reference->AddShapeRepresentation(extension, path, "");
  father->AddProduct(reference, container);
}

}  // namespace

bool PrdIsStillMissing(const KIVIProduct_var& component) {
  if (PrdPresenceOf(component) != PrdPresence::Broken) return false;
  // Without this, the second question could repeat the remembered answer. Components that are not
  // broken have returned before it and keep what is stored for them.
  ForgetFailedSearch(component);
  return PrdPresenceOf(component) == PrdPresence::Broken;
}

// Works in two passes: first the broken components are prepared for a new search, then the
// children are read and drawn. Drawing in the first pass would show components whose links have
// not been tried again.
void ActionOnEditLinks(KIVNotification*, const KIVIProduct_var& product) {
  const KIVIProductInSession_var shown(product);
  if (!shown) return;

  KIVListValKIVBaseUnknown_var broken, withoutReference, referencesMet;
  PrdCollectBrokenChildren(product, broken, withoutReference, referencesMet);
  // Components whose document was not found are tried again too. Components that the user has left
  // unloaded stay unloaded.
  for (const KIVBaseUnknown_var& component : withoutReference) {
    if (KIVPrdIsABrokenProduct(component)) broken.Append(component);
  }
  for (int position = broken.Size(); position >= 1; --position) TryAgainLater(broken[position]);

  for (const KIVIProduct_var& child : PrdListChildren(product)) {
    // A child whose reference is still not found has nothing new to show and is skipped.
    if (!child->GetReferenceProduct()) continue;
    shown->ConnectAndVisualize(KIVNew<KIVPrdProductAddedNotification>(product, child), 1, 1);
    (void)KIVPrdRealPrivateServices::RedrawMyInstances(child);
  }
}

HRESULT PrdRetryOpenSession(KIVListValKIVUnicodeString* paths,
                            KIVListValKIVBaseUnknown_var* products, KIVIProduct* father) {
  if (!paths || !products || paths->Size() != products->Size()) return E_FAIL;
  if (!PrdTakesComponents(father)) return E_FAIL;
  const KIVIProduct_var reference = father->GetReferenceProduct();
  // Components are added to the father's reference, not to the single instance that was passed in.
  const KIVIAProducts_var components(reference);
  if (!components) return E_FAIL;
  const KIVIContainer_var container = KIVISpecObject_var(reference)->GetFeatContainer();
  if (!container) return E_FAIL;

  // Both lists count from 1, and their equal sizes were checked above.
  for (int position = 1; position <= paths->Size(); ++position) {
    if (const KIVIProduct_var product = (*products)[position]) {
      AddAgain(components, product);
    } else {
      AddStandIn(reference, container, (*paths)[position]);
    }
  }
  // S_OK means that the list was worked through; an entry that could not be added is not reported.
  // The E_FAIL returns above come before anything is added.
  return S_OK;
}
