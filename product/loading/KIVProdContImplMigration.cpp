// Upgrades older data and repairs damaged data when a product container starts. Many steps concern
// one version only, and fail for products of others.

#include <algorithm>
#include <vector>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecDUAServices.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/system/KIVAssert.h"
#include "platform/system/KIVEnvironment.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVProdContImpl.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdUpgrade.h"

namespace {

constexpr char kVersion[] = "_PrdVersion";
constexpr char kBags[] = "_BagRepsList";

// Attributes are asked for by name here: older products need not have those of the catalog.
bool HasValue(const KIVISpecAttrAccess_var& product, const char* attribute) {
  return product->HasValue(product->GetAttrKey(attribute));
}

bool IsOwnReference(const KIVIProduct_var& product) {
  return product->GetReferenceProduct() == product;
}

std::vector<KIVIProduct_var> ListReferences(const KIVIContainer_var& container) {
  std::vector<KIVIProduct_var> references;
  for (const KIVIProduct_var member : container->ListMembersHere("KIVIProduct")) {
    if (IsOwnReference(member)) references.push_back(member);
  }
  return references;
}

/// Makes the instance a product of version 2. Its reference is not loaded, and the position lies in
/// the discipline of that reference. A product of version 2 reads its position from there as soon
/// as it finds a current reference.
void PutOffBackup(const KIVISpecAttrAccess_var& instance) {
  if (!instance->GetAttrKey(kVersion)) (void)KIVPrdUpdateStructureFromLocalR1(instance);
  if (HasValue(instance, kVersion)) return;
  (void)instance->SetInteger(instance->GetAttrKey(kVersion), KIVPrdVersion2);
}

/// Upgrades the references before their instances, which store positions in copies of the
/// references' bags.
void TranslateAll(const KIVIContainer_var& container) {
  PrdCountAsChanged(PrdDocumentOf(container));
  std::vector<KIVIProduct_var> placed, nested;
  for (const KIVIProduct_var member : container->ListMembersHere("KIVIProduct")) {
    if (IsOwnReference(member)) {
      (void)KIVPrdTranslate(member);
      // Stores the current version even when nothing was translated: a later translation would undo
      // moves that the user has made meanwhile.
      (void)KIVPrdBackDownStrings(member);
      continue;
    }
    const KIVIProduct_var father = member->GetFatherProduct();
    (!father || IsOwnReference(father) ? placed : nested).push_back(member);
  }
  for (const KIVIProduct_var& instance : placed) {
    // Loads the reference even if the cache could draw the part: the discipline of the reference
    // has the position.
    (void)KIVISpecObject_var(instance)->SetBindParameter(LINK_PRIORITY);
    if (instance->GetReferenceProduct()) {
      (void)KIVPrdBackupPos(instance);
    } else {
      PutOffBackup(instance);
    }
  }
  for (const KIVIProduct_var& instance : nested) (void)KIVPrdBackPlugPos(instance);
}

// Documents with a version tag

void AddCurrentVersion(const KIVISpecObject_var& reference) {
  KIVListValKIVISpecAttribute_var added{reference->AddAttribute(kVersion, tk_integer, KIVAttrIn)};
  if (!added[1]) return;
  (void)KIVISpecAttrAccess_var(reference)->SetInteger(added[1]->GetKey(), KIVPrdVersion3);
  (void)reference->SynchronizeAllInstances(&added);
}

void CompleteRoot(const KIVIProduct_var& root) {
  (void)KIVPrdUpdateStructureFromLocalR1(root);
  const KIVISpecAttrAccess_var values(root);
  if (HasValue(values, "_RefProduct")) return;
  KIVProductExtCalls_var(root)->ResetReferenceFlag();
  (void)values->SetSpecObject(values->GetAttrKey("_RefProduct"), root);
}

void MigrateTagged(const KIVIContainer_var& container, const KIVISpecAttrAccess_var& root) {
  if (!root->GetAttrKey(kVersion) && root->GetAttrKey("_PrdRefDesc")) {
    const bool hasBags = HasValue(root, kBags);
    for (const KIVIProduct_var& reference : ListReferences(container)) {
      (void)KIVPrdBackDownStrings(reference);
      if (hasBags) {
        AddCurrentVersion(reference);
      } else {
        (void)KIVPrdTranslate(reference);
      }
    }
  }
  if (!HasValue(root, kVersion)) {
    // An old document that was opened read-only and saved as a copy has the version tag of a
    // translated one, although its products still store their data in the old form.
    const std::vector<KIVIProduct_var> references = ListReferences(container);
    const auto hasBags = [](const KIVIProduct_var& product) { return HasValue(product, kBags); };
    if (std::none_of(references.begin(), references.end(), hasBags)) TranslateAll(container);
    for (const KIVIProduct_var& reference : references) (void)KIVPrdBackDownStrings(reference);
  }
  if (KIVIsEnvSetOnce("PrdZYN4SP1Migration")) CompleteRoot(root);
}

// Documents without a version tag: they are older than the tags, or were never saved

enum class DataModel {
  Disciplines,  ///< Shapes and positions lie in the geometry disciplines.
  Unmarked,     ///< They lie in bags, and only the version is missing.
  Current
};

/// How the products of the container store their data. Only the first product is tested.
DataModel DataModelOf(const KIVIContainer_var& container) {
  DataModel model = DataModel::Current;
  container->VisitMembers("KIVIProduct", [&](KIVBaseUnknown* member) {
    const KIVISpecAttrAccess_var first(member);
    if (!first || !first->GetAttrKey(kVersion)) {
      model = DataModel::Disciplines;
    } else if (!HasValue(first, kVersion)) {
      model = HasValue(first, kBags) ? DataModel::Unmarked : DataModel::Disciplines;
    }
    return false;
  });
  return model;
}

void MigrateUntagged(const KIVIContainer_var& container) {
  const DataModel model = DataModelOf(container);
  if (model == DataModel::Unmarked) {
    for (const KIVIProduct_var member : container->ListMembersHere("KIVIProduct")) {
      (void)KIVPrdBackDownStrings(member);
    }
  } else if (model == DataModel::Disciplines) {
    TranslateAll(container);
  }
}

// Features whose start-up was not found

bool IsBroken(const KIVISpecObject_var& curSpec) {
  KIV_ASSERT(curSpec);
  return curSpec->GetImpl()->IsAKindOf("KIVSpecObject_Broken");
}

void RaiseCannotStart(const KIVDocument* document) {
  PrdNewError("ProductERR_811", {}, {document ? document->StorageName() : "Unknown Name"})->raise();
}

/// Searches the catalog of products for a start-up of the same name, and uses that.
bool RebindBrokenStartUp(const KIVISpecObject_var& feature) {
  if (!IsBroken(feature)) return true;
  const KIVISpecObject_var startUp =
      KIVOsmSUHandler(feature->GetType(), "", "ProductModel.feat").RetrieveSU();
  return startUp && SUCCEEDED(KIVSpecDUAServices::SetStartUpAfterLoad(feature, startUp));
}

void RepairBrokenStartUps(const KIVIContainer_var& container, const KIVDocument* document) {
  bool isWhole = true;
  for (const KIVISpecObject_var member : container->ListMembersHere("KIVISpecObject")) {
    isWhole &= RebindBrokenStartUp(member);
  }
  if (!isWhole) RaiseCannotStart(document);
}

KIVUnicodeString CatalogFileOf(const KIVISpecObject_var& feature) {
  _SEQUENCE_octet link;
  (void)KIVSpecObjServices::GetSequenceStartUp(feature, link);
  const KIVIDocId_var catalog = KIVCreateDocIdFromNameB(link);
  return catalog ? catalog->GetDisplayName() : "";
}

void ReportBrokenStartUps(const KIVIContainer_var& container, const KIVDocument* document) {
  KIVError_var last;
  for (const KIVISpecObject_var member : container->ListMembersHere("KIVISpecObject")) {
    if (!IsBroken(member) || !PrdHasProperty(member, "IsRoot")) continue;
    last = PrdNewError("ProductERR_812", {CatalogFileOf(member)});
    (void)KIVPrdPrivateServices::ReportError(nullptr, last);
  }
  if (last) last->raise();
  RaiseCannotStart(document);
}

}  // namespace

HRESULT KIVProdContImpl::MigrateProductData(const KIVIContainer_var& container) {
  if (!container) return S_OK;
  KIVDocument* const document = PrdDocumentOf(container);
  if (!IsTagged()) {
    MigrateUntagged(container);
    return S_OK;
  }
  const KIVISpecAttrAccess_var root = PrdGiveDocRootProduct(document);
  if (!root) return HandleMissingRoot(document);
  MigrateTagged(container, root);
  return S_OK;
}

HRESULT KIVProdContImpl::HandleMissingRoot(KIVDocument* document) {
  if (KIVPrdRealPrivateServices::MustConvertBroken()) {
    RepairBrokenStartUps(this, document);
  } else {
    ReportBrokenStartUps(this, document);
  }
  return S_OK;
}
