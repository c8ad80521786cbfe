// Whether a product is a reference or an instance, which component shows it in another product, and
// its names.

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/exchange/KIVNamingReference.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/object/KIVProductExt.h"

namespace {

bool LiesInCatalog(KIVISpecObject* feature) {
  if (KIVSpecIsInCatalog(feature) == S_OK) return true;
  const KIVDocument* const document = PrdDocumentOf(feature);
  return document && (document->IsAKindOf("feat") || document->IsAKindOf("KIVfct"));
}

/// The first occurrence of a feature below `ancestor`, at any depth. Goes from the reference that
/// holds the feature up through its instances, so that only copies on the way to the answer are
/// made. `tried` holds the references that were visited already.
KIVISpecObject_var FindOccurrence(KIVISpecObject* feature, KIVISpecObject* ancestor,
                                  std::unordered_set<KIVBaseUnknown*>& tried) {
  if (auto found = KIVSpecCopies::GetCounterpart(ancestor, feature)) {
    return found != ancestor ? found : nullptr;
  }
  const KIVISpecObject_var top = feature->GetRootFather();
  if (!top || !tried.insert(top.GetComponent()).second) return nullptr;

  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(top));
  for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
    if (const auto placed = FindOccurrence(KIVISpecObject_var(instance), ancestor, tried)) {
      return top == feature ? placed : KIVSpecCopies::GetCounterpart(placed, feature);
    }
  }
  return nullptr;
}

}  // namespace

KIVBaseUnknown_var KIVProductExt::GetStoredReference() {
  // Every occurrence asks this once. When the reference is in session, as it mostly is, TargetOf
  // answers without a query for an interface.
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_RefProduct;
  if (KIVBaseUnknown* const present = KIVSpecStructure::TargetOf(this, key, 1)) return present;
  return KIVISpecAttrAccess_var(this)->GetSpecObject(key);
}

KIVIProduct_var KIVProductExt::InitReferenceFlag() {
  // Most components store no reference, and the start-up from which they were made is the
  // reference.
  KIVBaseUnknown* const startUp =
      KIVSpecStructure::StartUpBehind(this, kPrdKeys.ASMPRODUCT_RefProduct);
  KIVIProduct_var reference(startUp != GetImpl() ? startUp : nullptr);
  if (reference && SUCCEEDED(reference->IsReference())) {
    m_referenceFlag = PrdFlagInstance;
  } else {
    reference = InitFromStoredReference();
  }
  return reference;
}

KIVIProduct_var KIVProductExt::InitFromStoredReference() {
  KIVBaseUnknown_var candidate = GetStoredReference();
  if (!candidate) candidate = KIVSpecStructure::StartUpOf(this);
  if (!candidate) {
    // With the cache on, references are often not loaded, and this product is an instance. With the
    // cache off, the answer is not kept, and the next call asks again.
    if (KIVPrdNewVisuMode() && !IsNull()) m_referenceFlag = PrdFlagInstance;
    return nullptr;
  }
  if (candidate == this) {
    m_referenceFlag = LiesInCatalog(this) ? PrdFlagCatalogReference : PrdFlagReference;
    return Self();
  }

  // Set the flag before asking the candidate: in a damaged file, two products may name each other
  // as their reference.
  m_referenceFlag = PrdFlagInstanceWithoutReference;
  const KIVIProduct_var product(candidate);
  const bool isStartUp = KIVSpecStructure::StartUpOf(candidate) == candidate;
  if (!product || !isStartUp || FAILED(product->IsReference())) return nullptr;
  m_referenceFlag = PrdFlagInstance;
  return product;
}

KIVISpecObject_var KIVProductExt::i_GetReferenceProduct() {
  switch (m_referenceFlag) {
    case PrdFlagNotComputed:
      return InitReferenceFlag();
    case PrdFlagInstance:
      return GetStartUp();
    case PrdFlagInstanceWithoutReference:
      return GetStoredReference();
    case PrdFlagReference:
    case PrdFlagCatalogReference:
      break;
  }
  return this;
}

KIVIProduct_var KIVProductExt::GetReferenceProduct() {
  if (m_referenceFlag == PrdFlagReference) return Self();
  if (m_referenceFlag == PrdFlagInstance) return KIVSpecStructure::StartUpOf(this);  // one query
  if (m_referenceFlag == PrdFlagNotComputed) return InitReferenceFlag();
  return i_GetReferenceProduct();
}

HRESULT KIVProductExt::IsReference() {
  if (m_referenceFlag == PrdFlagNotComputed) InitReferenceFlag();
  if (m_referenceFlag == PrdFlagReference) return S_OK;
  return m_referenceFlag == PrdFlagCatalogReference ? E_INVALIDARG : E_FAIL;
}

int KIVProductExt::GetReferenceFlag() { return m_referenceFlag; }

void KIVProductExt::ResetReferenceFlag() { m_referenceFlag = PrdFlagNotComputed; }

KIVDocument* KIVProductExt::GetDocument() { return PrdDocumentOf(i_GetReferenceProduct()); }

KIVIProduct_var KIVProductExt::FindInstance(const KIVIProduct_var& ancestor) {
  const KIVIProduct_var design = ancestor ? ancestor->GetReferenceProduct() : nullptr;
  if (!design) return nullptr;
  if (design == ancestor && design == KIVSpecStructure::FatherOf(this)) return Self();
  const KIVISpecObject_var self(this), top(ancestor);

  // First the usual case: this product, or the component of which it is a copy, lies below the
  // ancestor's reference.
  const KIVDocument* const document = PrdDocumentOf(design);
  for (KIVISpecObject_var feature = self; feature; feature = feature->GetReference()) {
    if (PrdDocumentOf(feature) != document) continue;
    if (KIVPrdObjectServices::HeIsMyAncestor(feature, KIVISpecObject_var(design))) {
      return KIVSpecCopies::GetCounterpart(top, feature);
    }
  }
  std::unordered_set<KIVBaseUnknown*> tried;
  return FindOccurrence(self, top, tried);
}

KIVUnicodeString KIVProductExt::GetPartNumber() {
  KIVUnicodeString partNumber;
  (void)KIVIPrdProperties_var(this)->GetPartNumber(partNumber);  // stays empty when there is none
  return partNumber;
}

void KIVProductExt::SetPartNumber(const KIVUnicodeString& partNumber) {
  if (partNumber.IsEmpty()) return;
  const KIVISpecObject_var reference = PrdLoadedReferenceOf(this);
  const KIVIAlias_var alias(reference);
  if (!alias) return;
  const KIVICollectionAlias_var partNumbers(reference->GetFeatContainer());
  if (!partNumbers) return;

  // SetPartNumber below makes OnPartNumberEdited (PrdEditedNames.cpp) ask the name server for the
  // product's number. So the server gets the new number first. But when another product has that
  // number, the server gets it only after the attribute has accepted it.
  const KIVIPrdProperties_var properties(reference);
  const KIVUnicodeString before = GetPartNumber();
  const bool changes = before != partNumber;
  const bool movesFirst = !changes || SUCCEEDED(properties->CheckPartNumber(partNumber));
  if (movesFirst) (void)partNumbers->ModifyAlias(alias, before, partNumber, changes);
  const HRESULT result = properties->SetPartNumber(partNumber);
  KIVPrdPrivateServices::ReleaseError(result);

  const bool isRefused = FAILED(result) && changes && GetPartNumber() == before;
  if (movesFirst && isRefused) {
    (void)partNumbers->ModifyAlias(alias, partNumber, before, changes);
  } else if (!movesFirst && !isRefused) {
    (void)partNumbers->ModifyAlias(alias, before, partNumber, changes);
  }
}

HRESULT KIVProductExt::GetPrdInstanceName(KIVUnicodeString& name) {
  const KIVIPrdProperties_var properties(this);
  return properties ? properties->GetInstanceName(name) : E_FAIL;
}

HRESULT KIVProductExt::SetPrdInstanceName(const KIVUnicodeString& name) {
  const KIVIPrdProperties_var properties(this);
  if (!properties) return E_FAIL;
  if (const HRESULT check = properties->CheckInstanceName(name); FAILED(check)) return check;
  return properties->SetInstanceName(name);
}

KIVNamingReference* KIVProductExt::GetNamingReference() const {
  KIVUnicodeString path;
  for (KIVIProduct_var product(this); product; product = product->GetFatherProduct()) {
    const KIVUnicodeString name = PrdInstanceNameOf(product);
    path = name + "/" + path;
  }
  return KIVNamingPrintable(path).BuildReference();
}
