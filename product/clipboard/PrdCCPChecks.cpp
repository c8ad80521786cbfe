/*
 * Decides whether products may be copied, cut or pasted, and loads references where a decision
 * needs them. The two load checks raise an error that names the failing products, while the file
 * and insertion checks return a failed HRESULT for the caller to pass on. The insertion and
 * availability checks send their objects through ObjectsToProducts first, so selected paths serve
 * as well as products. For a cut, FindDatabaseProductWithShape relies on
 * IsLastInstanceOfLocalReference, which hands a list of one product to SelectionHoldsAllInstances.
 */
#include "product/clipboard/PrdCCPChecks.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/system/KIVError.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The instance names of the products for which `passes` is false, written as a message shows them.
template <class Test>
std::optional<KIVUnicodeString> NamesOfFailing(const PrdObjects& products, Test passes) {
  // Stays empty while no product fails, so a caller can tell this from a failing product whose
  // name is empty.
  std::optional<KIVUnicodeString> names;
  for (const KIVIProduct_var product : products) {
    if (!product || passes(product)) continue;
    const KIVUnicodeString name = PrdInstanceNameOf(product);
    names = names ? std::move(*names) + ", " + name : name;
  }
  return names;
}

HRESULT RefuseInput(const char* key, std::initializer_list<KIVUnicodeString> parameters = {}) {
  return KIVError::GetReturn(KIVReturnError, PrdNewError<KIVInputError>(key, parameters));
}

}  // namespace

bool LoadProductForCopy(const KIVIProduct_var& product) {
  // A reference that is already bound is accepted before the flag is read, so the flag matters
  // only for products that still need a load. A null product must not block the copy.
  if (!product || product->GetReferenceProduct()) return true;
  if (KIVPrdDevelFlags::PS_Enable_CCPInVisuMode()) return false;
  return PrdLoadedReferenceOf(product) != nullptr;
}

void CheckProductsLoadedForCopy(const PrdObjects& products) {
  const auto names = NamesOfFailing(products, LoadProductForCopy);
  if (!names) return;
  // The list of names looks the same whether loading was forbidden or was tried and failed, so the
  // flag is read again to pick the message that fits.
  const bool isLoadForbidden = KIVPrdDevelFlags::PS_Enable_CCPInVisuMode();
  PrdNewError(isLoadForbidden ? "ProductERR_016557" : "ProductERR_806", {*names})->raise();
}

void CheckTargetReferencesPresent(const PrdObjects& targets, const KIVFormat* format) {
  if (!format || format->IsNamed(kPrdMaterialFormat)) return;
  const auto names = NamesOfFailing(
      targets, [](const KIVIProduct_var& one) { return PrdLoadedReferenceOf(one) != nullptr; });
  if (names) PrdNewError("ProductERR_806", {*names})->raise();
}

HRESULT CheckFilePasteTarget(const KIVIProduct_var& target) {
  if (!target) return PrdFailure();
  const KIVIProduct_var reference = PrdLoadedReferenceOf(target);
  if (!reference) return RefuseInput("ProductERR_810");
  if (SUCCEEDED(target->IsAssociatedToShape("Any"))) {
    return RefuseInput("ProductERR_809", {reference->GetPartNumber()});
  }
  if (target->GetChildrenCount() > 0) {
    return RefuseInput("ProductERR_808", {reference->GetPartNumber()});
  }
  return S_OK;
}

HRESULT CheckPasteInsertions(const PrdObjects& pasted, const PrdObjects* targets,
                             KIVIProduct_var& offending, const KIVFormat* format) {
  // S_FALSE still passes SUCCEEDED. A caller that must tell "no targets" from "allowed" has to
  // compare the value itself.
  if (!targets) return S_FALSE;
  if (!format) return S_OK;

  // Whether a target takes a product depends only on the reference of the product, and on whether
  // the document of this reference will be duplicated.
  KIVListValKIVIProduct_var shared, duplicated;
  for (const KIVIProduct_var product : ObjectsToProducts(&pasted)) {
    const KIVISpecObject_var feature(product);
    if (KIVSpecCopies::IsCopy(feature)) continue;
    // Loads the parts of a copied assembly. The paste then also links their documents.
    const KIVIProduct_var reference = ResolveReferenceProduct(product);
    if (!reference) continue;
    // Only a product without a father, whose reference is the root of its document, stands for a
    // whole document. Every other reference goes to the shared list, even when the format
    // duplicates documents.
    const bool isDuplicated = PrdDuplicatesDocuments(format) && !feature->GetFather() &&
                              KIVPrdIsItARootProduct(reference);
    (isDuplicated ? duplicated : shared).Append(reference);
  }
  // With five pasted instances of one reference and two targets, the loop below makes two checks
  // instead of ten.
  shared.RemoveDuplicates();
  duplicated.RemoveDuplicates();

  for (const KIVIProduct_var target : ObjectsToProducts(targets)) {
    const KIVIProduct_var father = target->GetReferenceProduct();
    if (!father) continue;
    for (const auto* const references : {&shared, &duplicated}) {
      for (const KIVIProduct_var& reference : *references) {
        const HRESULT result = references == &duplicated
                                   ? PrdIsInsertPossibleAsDuplicate(father, reference)
                                   : KIVPrdDocServices::IsInsertPossible(father, reference, 0);
        if (SUCCEEDED(result)) continue;
        // The first refusal ends the search. On every other way out `offending` keeps the value it
        // came with.
        offending = reference;
        return result;
      }
    }
  }
  return S_OK;
}

bool SelectionHoldsAllInstances(const PrdObjects& products) {
  std::unordered_set<KIVBaseUnknown_var> selected;
  KIVListValKIVISpecObject_var references;
  for (const KIVIProduct_var product : products) {
    const KIVIProduct_var reference = product ? product->GetReferenceProduct() : nullptr;
    if (!reference || KIVPrdIsItARootProduct(reference)) continue;
    references.Append(KIVISpecObject_var(reference));
    // An instance inside a reused assembly is a copy of a direct one. The set must hold the direct
    // instance, because that is what the iterator below delivers.
    const KIVIProduct_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    selected.emplace(first ? first : product);
  }
  references.RemoveDuplicates();

  // With instances A.1 and A.2 of one reference, selecting only A.1 gives false, unless A.2 lies
  // in the clipboard. Selecting both gives true. One such reference is enough, and an empty
  // selection gives false.
  return std::ranges::any_of(references, [&](const KIVISpecObject_var& reference) {
    // Only direct instances are compared: all others are copies of these, and are cut with them.
    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(reference));
    for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
      if (!selected.contains(instance) && !LiesInClipboard(instance)) return false;
    }
    return true;
  });
}

bool IsLastInstanceOfLocalReference(const KIVIProduct_var& product) {
  return product && SelectionHoldsAllInstances({product});
}

KIVIProduct_var FindDatabaseProductWithShape(const PrdObjects& boundary) {
  // Positions count from 1. Walking down from Size() makes the last match win.
  for (int i = boundary.Size(); i >= 1; --i) {
    const KIVIProduct_var product = boundary[i];
    if (!product || !product->GetImpl()->IsAKindOf("DATABASEPRODUCT")) continue;
    const KIVDocument* const document = PrdDocumentOf(product);
    if (!document || !IsLastInstanceOfLocalReference(product)) continue;
    const KIVIDocEnvironment* const environment = document->GetDocEnvironment();
    if (environment && !environment->GetImpl()->IsAKindOf("LOQ1")) continue;
    if (SUCCEEDED(product->IsAssociatedToShape("Any"))) return product;
  }
  return nullptr;
}

bool IsPasteAllowedOn(const PrdObjects* targets) {
  // The service takes a pointer to a list that is not const, hence the local one. Null targets
  // become an empty list, and S_FALSE is the one result that forbids the paste.
  PrdObjects products = ObjectsToProducts(targets);
  KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
  return KIVPrdPrivateServices::IsPasteAvailable(&products, diagnostic) != S_FALSE;
}
