// The checks before an insertion or a replacement. What cannot be found out is no objection.

#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIValue.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVI3DDBackground.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIPrdCmdsManageAvailability.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIZLCDataObject.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdErrors.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/pointing/PrdConnectionRelay.h"

namespace {

HRESULT Refuse(KIVError* error) { return KIVError::GetReturn(KIVReturnError, error); }

HRESULT RefuseWithWarning(const KIVError_var& error) {
  error->SetInformationOnErrorType(KIVErrorTypeWarning);
  return Refuse(error);
}

/// Whether each of the two checks is waiting for the reactions to its event.
struct Validations {
  bool ofInsertion = false;
  bool ofPanel = false;
};

/// Asks the user's rules. A check that one of their reactions starts does not ask them again.
bool RulesAllow(KIVIProduct* father, KIVIProduct* product, bool& isAsking) {
  static const KIVUnicodeString kEvent = "ValidateInsertion";
  KIVICkeSignature_var event;
  if (isAsking || FAILED(KIVPrdPrivateServices::GetKnowledgeEvent(kEvent, event.Out()))) {
    return true;
  }
  const KIVScopedValue asking(isAsking, true);
  const KIVICkeParm_var verdict = KIVParmDictionary::GetVolatileFactory()->CreateInteger("", 0);
  if (const KIVIInstance_var instance{father}) {
    (void)instance->AdviseSpecificEvent(event, {father, verdict, product});
  }
  return verdict->Value()->AsInteger() != 0;
}

/// Whether `inner` is used in the reference `outer`, at any depth, active or not. Climbs from
/// `inner`, meeting each reference once: what a father is used in is mostly little.
bool IsUsedIn(const KIVIProduct_var& outer, const KIVIProduct_var& inner) {
  std::unordered_set<KIVBaseUnknown*> seen;
  for (std::vector<KIVISpecObject_var> open{KIVISpecObject_var(inner)}; !open.empty();) {
    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(open.back()));
    open.pop_back();
    for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
      KIVISpecObject_var user = KIVISpecObject_var(instance)->GetRootFather();
      if (user == outer) return true;
      if (seen.insert(user.GetComponent()).second) open.push_back(std::move(user));
    }
  }
  return false;
}

/// The same, or whether they are one; also through documents that are not loaded.
bool Contains(const KIVIProduct_var& outer, const KIVIProduct_var& inner) {
  if (!outer || !inner) return false;
  if (outer == inner) return true;
  if (!KIVISpecAttrAccess_var(outer)->HasValue(kPrdKeys.ASMPRODUCT_Component)) {
    return false;
  }
  // No way leads up through a document that is not loaded. The way down loads it, where it may.
  if (KIVAnyLinkWaits() && PrdReferencesBelow(outer).contains(inner)) {
    return true;
  }
  return IsUsedIn(outer, inner);
}

/// A collection holds each reference once. `kindOf` tells whether the father is one.
bool IsInCollection(const KIVIProduct_var& reference, KIVIProduct* father, KIVIProduct* kindOf) {
  const bool isCollection = std::string_view(father->GetImpl()->IsA()) == "KIV3DDCOL" ||
                            (kindOf && kindOf->Answers<KIVI3DDBackground>());
  if (!isCollection || !reference) return false;
  const std::vector<KIVIProduct_var> children = PrdListChildren(father);
  return std::any_of(children.begin(), children.end(),
                     [&](const auto& child) { return child->GetReferenceProduct() == reference; });
}

HRESULT CheckStructure(KIVIProduct* father, KIVIProduct* product, KIVIProduct* kindOf,
                       bool& isAskingRules) {
  if (!RulesAllow(father, product, isAskingRules)) {
    return Refuse(PrdNewError<KIVInputError>("ProductERR_60"));
  }
  const KIVIProduct_var reference = product->GetReferenceProduct();
  if (Contains(reference, father->GetReferenceProduct())) {
    return Refuse(PrdNewError<KIVInputError>("ProductERR_35"));
  }
  if (!IsInCollection(reference, father, kindOf)) return S_OK;
  return RefuseWithWarning(
      PrdNewError<KIVInputError>("ProductERR_932", {reference->GetPartNumber()}));
}

/// Compares the part numbers of the roots that a document brings along with those of the receiving
/// one and of the documents above it. What is in use there already brings nothing new; that its
/// numbers are known does not tell, since an extraction joins them before anything is inserted. The
/// pending error is the last conflict, chained to the earlier ones.
HRESULT CheckPartNumbers(KIVDocument* receiving, KIVDocument* inserted) {
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(receiving, inserted))) return S_OK;
  const KIVIProduct_var root = PrdGiveDocRootProduct(inserted);
  const KIVIProduct_var father = PrdGiveDocRootProduct(receiving);
  const KIVHybridNameServer_var coming = PrdPartNumberServerOf(root);
  const KIVHybridNameServer_var present = PrdPartNumberServerOf(father);
  if (!coming || !present) return S_OK;

  KIVListPtrKIVIAlias aliases;
  (void)coming->Dump(aliases);
  KIVError_var conflicts;
  for (KIVIAlias* const alias : aliases) {
    const KIVIProduct_var product(alias);
    if (!product || !KIVPrdIsItARootProduct(product->GetReferenceProduct())) continue;
    const KIVUnicodeString name = alias->GetAlias();
    if (const KIVIAlias_var holder = present->FindRival(name, alias)) {
      const auto conflict = KIVNew<KIVNameConflictError>("ProductERR_34", kPrdErrorCatalog,
                                                         KIVIAlias_var(root), holder, alias, name);
      conflict->SetPreviousError(conflicts);
      conflicts = conflict;
    }
  }
  return conflicts && !IsUsedIn(father, root) ? Refuse(conflicts) : S_OK;
}

HRESULT CheckDocuments(KIVDocument* receiving, KIVDocument* inserted, bool isLoading,
                       bool reportsConflicts) {
  if (!receiving || !inserted) return PrdFailure();
  if (receiving == inserted) return isLoading ? PrdFailure() : S_OK;
  return reportsConflicts && PrdPartNumberCheck() ? CheckPartNumbers(receiving, inserted) : S_OK;
}

bool HoldsManagedData(KIVDocument* document) {
  const KIVIProduct_var root = PrdGiveDocRootProduct(document);
  KIVIZLCDataObject_var data;
  if (const KIVIOsmExtendable_var other = root) {
    (void)other->GetExtension("`ZLCDataObject`@`PDMData.feat`", IID_KIVIZLCDataObject,
                              data.OutVoid());
  }
  return data || !PrdListExtensions(root, IID_KIVIZLCDataObject).IsEmpty();
}

HRESULT RefuseForSafeSave(const char* key) {
  return RefuseWithWarning(KIVNew<KIVPrdMultiError>(key, kPrdErrorCatalog));
}

}  // namespace

HRESULT KIVPrdDocServices::IsInsertPossible(KIVIProduct* father, KIVIProduct* product,
                                            unsigned char sameDocument) {
  if (!father || !product) return Refuse(PrdNewError<KIVInputError>("ProductERR_60"));
  const KIVIProduct_var design = father->GetReferenceProduct();
  const HRESULT result =
      CheckStructure(father, product, design, KIVSessionState<Validations>().ofInsertion);
  if (FAILED(result)) return result;

  KIVDocument* const receiving = PrdDocumentOf(design);
  KIVDocument* const inserted = PrdDocumentOf(product);
  return receiving && inserted ? IsInsertPossible(receiving, inserted, sameDocument, father) : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertPossible(KIVDocument* receiving, KIVDocument* inserted,
                                            unsigned char sameDocument, KIVIProduct* father) {
  if (const KIVIPrdCmdsManageAvailability_var manager{father}; manager && receiving && inserted) {
    const HRESULT result = manager->IsDocumentInsertPossible(receiving, inserted);
    if (FAILED(result)) return result;  // with the manager's own error
  }
  return CheckDocuments(receiving, inserted, sameDocument, /*reportsConflicts=*/true);
}

HRESULT KIVPrdDocServices::IsInsertPossibleForNewPNConflictPanel(KIVIProduct* father,
                                                                 KIVIProduct* product,
                                                                 unsigned char sameDocument) {
  if (!father || !product) return PrdFailure();
  const HRESULT result =
      CheckStructure(father, product, father, KIVSessionState<Validations>().ofPanel);
  if (FAILED(result)) return result;

  KIVDocument* const receiving = PrdDocumentOf(father);
  KIVDocument* const inserted = PrdDocumentOf(product);
  if (!receiving || !inserted) return S_OK;
  return IsInsertPossibleForNewPNConflictPanel(receiving, inserted, sameDocument);
}

HRESULT KIVPrdDocServices::IsInsertPossibleForNewPNConflictPanel(KIVDocument* receiving,
                                                                 KIVDocument* inserted,
                                                                 unsigned char sameDocument) {
  return CheckDocuments(receiving, inserted, sameDocument, /*reportsConflicts=*/false);
}

HRESULT KIVPrdDocServices::IsInsertPossibleForSafeSave(KIVIProduct* father, KIVIProduct* product,
                                                       unsigned char unused) {
  if (!father || !product) return PrdFailure();
  KIVDocument* const receiving = PrdDocumentOf(father->GetReferenceProduct());
  KIVDocument* const inserted = PrdDocumentOf(product->GetReferenceProduct());
  return receiving && inserted ? IsInsertPossibleForSafeSave(receiving, inserted, unused) : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertPossibleForSafeSave(KIVDocument* receiving,
                                                       KIVDocument* inserted, unsigned char) {
  if (!receiving || !inserted) return PrdFailure();
  const KIVIPrdPLMPersistency_var outer(receiving), inner(inserted);
  int isOuterHosted = 0, isInnerHosted = 0;
  if (!outer || !inner || KIVIsEnvSetOnce("KQ9PRDUNSETSAFESAVE") ||
      FAILED(outer->get_PersistencyMode(isOuterHosted)) ||
      FAILED(inner->get_PersistencyMode(isInnerHosted))) {
    return S_OK;
  }
  if (isInnerHosted && !isOuterHosted) return RefuseForSafeSave("ProductERR_998");
  if (HoldsManagedData(inserted) && (isOuterHosted || !HoldsManagedData(receiving))) {
    return RefuseForSafeSave("ProductERR_1001");
  }
  return S_OK;
}

HRESULT KIVPrdDocServices::IsReplacePossibleForSafeSave(KIVIProduct* product) {
  const KIVIPDMObject_var managed(product);
  KIVIPDMId_var identifier;
  if (managed) (void)managed->GetIdentifier(identifier.Out());
  KIVUnicodeString kind;
  if (identifier) (void)identifier->GetKind(kind);
  return kind == "TorvelRoot" ? RefuseForSafeSave("ProductERR_999") : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertAvailableInContext(KIVIProduct* product) {
  KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
  return KIVPrdPrivateServices::IsInsertAvailable(product, diagnostic);
}
