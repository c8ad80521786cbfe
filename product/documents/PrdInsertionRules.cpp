// The rules of insertion and replacement. What cannot be found out is no objection.

#include "product/documents/PrdInsertionRules.h"

#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIValue.h"
#include "platform/knowledge/KIVInstanceListeners.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVI3DDBackground.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdCycles.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIPrdCmdsManageAvailability.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIZLCDataObject.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/naming/PrdShownPartNumbers.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/update/PrdPlacement.h"

namespace {

// The error stays pending under the code that is returned, so a caller can pass the code on and
// PrdObjectionToLink can fetch the error again with KIVGetLastError.
HRESULT RefuseWithWarning(const KIVError_var& error) {
  error->SetInformationOnErrorType(KIVErrorTypeWarning);
  return KIVError::KIVSetLastError(error);
}

/// Whether IsInsertPossible (`ofInsertion`) or IsInsertPossibleForNewPNConflictPanel (`ofPanel`) is
/// asking the rules of the user now.
struct Validations {
  // There are two flags so that a rule which runs for one of the questions does not silence the
  // rules for the other.
  bool ofInsertion = false;
  bool ofPanel = false;
};

/// Asks the rules that the user has written. When a rule itself starts an insertion, the rules are
/// not asked again. One listener of the event is always there, KIVPrdTypeListener. It only refuses
/// parts as fathers, which the caller has done already.
bool RulesAllow(KIVIProduct* father, KIVIProduct* product, bool& isAsking) {
  static const KIVUnicodeString kEvent = "ValidateInsertion";
  KIVICkeSignature_var event;
  if (isAsking || KIVInstanceListeners::CountHearing(kEvent) <= 1 ||
      FAILED(KIVPrdPrivateServices::GetKnowledgeEvent(kEvent, event.Out()))) {
    return true;
  }
  // The flag is set for the rest of this function and put back on each way out. An insertion that
  // a rule starts meanwhile finds it set and gets true from the test above.
  const KIVScopedValue asking(isAsking, true);
  // The verdict starts at 0, so the insertion is refused unless a listener writes another value
  // into the parameter.
  const KIVICkeParm_var verdict = KIVParmDictionary::GetVolatileFactory()->CreateInteger("", 0);
  if (const KIVIInstance_var instance{father}) {
    (void)instance->AdviseSpecificEvent(event, {father, verdict, product});
  }
  return verdict->Value()->AsInteger() != 0;
}

/// Whether the father is a collection that has an instance of the reference already: a collection
/// holds each reference once. `kindOf` is the father or its reference, and tells whether it is a
/// collection.
bool IsInCollection(const KIVIProduct_var& reference, KIVIProduct* father, KIVIProduct* kindOf) {
  const bool isCollection = std::string_view(father->GetImpl()->IsA()) == "KIV3DDCOL" ||
                            (kindOf && kindOf->Answers<KIVI3DDBackground>());
  if (!isCollection || !reference) return false;
  // Only direct children count. The same reference further down in the collection is no objection.
  const std::vector<KIVIProduct_var> children = PrdListChildren(father);
  return std::any_of(children.begin(), children.end(),
                     [&](const auto& child) { return child->GetReferenceProduct() == reference; });
}

HRESULT CheckStructure(KIVIProduct* father, KIVIProduct* product, KIVIProduct* kindOf,
                       bool& isAskingRules) {
  // The first rule that is broken decides the error. The test for a part comes before RulesAllow,
  // so the rules of the user are not run for a father that cannot take components anyway.
  if (KIVPrdIsAProductFromKIVPart(father) || !RulesAllow(father, product, isAskingRules)) {
    return PrdRefuse("ProductERR_60");
  }
  const KIVIProduct_var reference = product->GetReferenceProduct();
  // Compares references, because a component added to one instance appears in all instances of
  // that reference. If A contains B and A is to go below B, the reference of A contains that of B
  // and the insertion is refused. Inserting a product into itself is refused as well, since
  // PrdContains also holds for equal references.
  if (PrdContains(reference, father->GetReferenceProduct())) {
    return PrdRefuse("ProductERR_35");
  }
  if (!IsInCollection(reference, father, kindOf)) return S_OK;
  return RefuseWithWarning(
      PrdNewError<KIVInputError>("ProductERR_932", {reference->GetPartNumber()}));
}

/// Compares the part numbers in the inserted document with those in the receiving one and in all
/// documents above it. A document that the receiving one uses already brings no new numbers. The
/// name server cannot tell this: when a file is opened for an insertion, its numbers are entered
/// there before this check. The pending error is the last conflict, and leads to the earlier ones.
HRESULT CheckPartNumbers(KIVDocument* receiving, KIVDocument* inserted) {
  if (SUCCEEDED(KIVPrdDocServices::IsDocUsedAsProduct(receiving, inserted))) return S_OK;
  const KIVIProduct_var root = PrdGiveDocRootProduct(inserted);
  const KIVIProduct_var father = PrdGiveDocRootProduct(receiving);
  const KIVHybridNameServer_var coming = PrdPartNumberServerOf(root);
  const KIVHybridNameServer_var present = PrdPartNumberServerOf(father);
  if (!coming || !present) return S_OK;

  KIVListPtrKIVIAlias aliases;
  (void)coming->Dump(aliases);
  // The servers are listed once, before the loop, and each name is compared with all of them.
  const std::vector<KIVHybridNameServer_var> servers = present->ListUpward();
  KIVError_var conflicts;
  const auto check = [&](const KIVUnicodeString& name, KIVIAlias* alias,
                         const KIVUnicodeString& shownPart) {
    const auto rival = KIVHybridNameServer::FindRivalIn(servers, name, alias, shownPart);
    if (!rival) return;
    const auto conflict = KIVNew<KIVNameConflictError>(
        "ProductERR_34", kPrdErrorCatalog, KIVIAlias_var(root), rival.product, alias, name);
    conflict->TellWhere(rival.file, PrdDocumentWithPartNumbers(rival.server));
    // Each new conflict points to the one before it. When P1 and then P2 are in conflict, the
    // error for P2 ends up pending and leads to that for P1. The loop goes on after a conflict, so
    // that the chain covers all names.
    conflict->SetPreviousError(conflicts);
    conflicts = conflict;
  };
  for (KIVIAlias* const alias : aliases) {
    const KIVIProduct_var product(alias);
    // Aliases that are not products are passed over, and so are products whose reference is not
    // the root of a document.
    if (!product || !KIVPrdIsItARootProduct(product->GetReferenceProduct())) continue;
    check(alias->GetAlias(), alias, "");
    // These parts are known only by number and path. There is no alias to pass, so FindRivalIn
    // gets the path to tell them apart.
    for (const PrdShownPart& part : PrdListShownParts(PrdDocumentOf(product))) {
      check(part.partNumber, nullptr, part.path);
    }
  }
  // When the receiving root already contains the inserted one, the numbers found there can be its
  // own, so the conflicts are dropped. The structure is searched only when there is a conflict.
  return conflicts && !PrdContains(father, root) ? KIVError::KIVSetLastError(conflicts) : S_OK;
}

HRESULT CheckDocuments(KIVDocument* receiving, KIVDocument* inserted, bool isLoading,
                       bool reportsConflicts) {
  // The overloads that take products answer S_OK themselves when a document is missing. This
  // failure is for callers that pass documents.
  if (!receiving || !inserted) return PrdFailure();
  // `isLoading` is what callers pass as `sameDocument`. A document inserted into itself is refused
  // when it is set and accepted when it is 0. In both cases the part numbers are not compared.
  if (receiving == inserted) return isLoading ? PrdFailure() : S_OK;
  return reportsConflicts && PrdPartNumberCheck() ? CheckPartNumbers(receiving, inserted) : S_OK;
}

bool HoldsManagedData(KIVDocument* document) {
  const KIVIProduct_var root = PrdGiveDocRootProduct(document);
  KIVIZLCDataObject_var data;
  // Asks for one extension by its name first, then searches the extensions of the root for the
  // interface. One hit by either way is enough.
  if (const KIVIOsmExtendable_var other = root) {
    (void)other->GetExtension("`ZLCDataObject`@`PDMData.feat`", IID_KIVIZLCDataObject,
                              data.OutVoid());
  }
  return data || !PrdListExtensions(root, IID_KIVIZLCDataObject).IsEmpty();
}

HRESULT RefuseForSafeSave(const char* key) {
  return RefuseWithWarning(KIVNew<KIVPrdMultiError>(key, kPrdErrorCatalog));
}

// What a paste tells the user

KIVError_var CannotInsert(const KIVIProduct_var& reference) {
  return PrdNewError("ProductERR_803", {}, {reference->GetPartNumber()});
}

KIVError_var NameConflict(const KIVUnicodeString& name) {
  const auto error = KIVNew<KIVNameConflictError>("ProductERR_34", kPrdErrorCatalog, name);
  error->SetNLSRequestParams(1, &name);
  error->SetNLSDiagnosticParams(1, &name);
  return error;
}

KIVError_var OwnErrorOf(HRESULT code, const KIVIProduct_var& reference) {
  if (SUCCEEDED(code)) return nullptr;
  // A failure without a pending error still has to yield an error object, because the callers take
  // an empty handle for consent.
  const KIVError_var error = KIVError::KIVGetLastError(code);
  return error ? error : CannotInsert(reference);
}

}  // namespace

bool PrdTakesComponents(const KIVIProduct_var& father) {
  return !KIVPrdIsAProductFromKIVPart(father) && PrdLoadedReferenceOf(father);
}

// Meant for a father that PrdTakesComponents has turned down. The part test is repeated to choose
// the message: ProductERR_820 for a part, ProductERR_806 when the loaded reference is what is
// lacking.
HRESULT PrdRefuseComponents(const KIVIProduct_var& father) {
  const bool isPart = KIVPrdIsAProductFromKIVPart(father);
  return PrdRefuseNaming(father, isPart ? "ProductERR_820" : "ProductERR_806");
}

// Reports by raising the error, not by a return code as the checks below do, so a caller has to be
// ready to catch it. An objection to the placement comes before the test for a cycle.
void PrdCheckNewComponent(const KIVIProduct_var& reference, const KIVIProduct_var& father) {
  const KIVError_var objection = PrdObjectionToPlacement(reference, PrdDocumentOf(father));
  if (objection) objection->raise();
  if (PrdContains(reference, father)) PrdNewError<KIVInputError>("ProductERR_35")->raise();
}

HRESULT KIVPrdDocServices::IsInsertPossible(KIVIProduct* father, KIVIProduct* product,
                                            unsigned char sameDocument) {
  if (!father || !product) return PrdRefuse("ProductERR_60");
  // The component goes into the reference, so the document of the loaded reference is the
  // receiving one, not the document that shows the father. The two differ when the father is an
  // instance in another document.
  const KIVIProduct_var design = PrdLoadedReferenceOf(father);
  const HRESULT result =
      CheckStructure(father, product, design, KIVSessionState<Validations>().ofInsertion);
  if (FAILED(result)) return result;

  KIVDocument* const receiving = PrdDocumentOf(design);
  KIVDocument* const inserted = PrdDocumentOf(product);
  return receiving && inserted ? IsInsertPossible(receiving, inserted, sameDocument, father) : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertPossible(KIVDocument* receiving, KIVDocument* inserted,
                                            unsigned char sameDocument, KIVIProduct* father) {
  // The manager can refuse before the general rules are asked, but its consent does not replace
  // them. A caller that passes no father, as PrdObjectionToLink does for the showing document,
  // skips this step.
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
  // Applies the same structure rules as IsInsertPossible, with its own flag for the rules of the
  // user. It works with the father itself in place of its loaded reference, and so with the
  // father's own document.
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
  // Both sides are judged by the documents of their references, where the structures are kept, and
  // not by the documents that show the instances.
  KIVDocument* const receiving = PrdDocumentOf(father->GetReferenceProduct());
  KIVDocument* const inserted = PrdDocumentOf(product->GetReferenceProduct());
  return receiving && inserted ? IsInsertPossibleForSafeSave(receiving, inserted, unused) : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertPossibleForSafeSave(KIVDocument* receiving,
                                                       KIVDocument* inserted, unsigned char) {
  if (!receiving || !inserted) return PrdFailure();
  const KIVIPrdPLMPersistency_var outer(receiving), inner(inserted);
  int isOuterHosted = 0, isInnerHosted = 0;
  // When a document does not answer the interface or cannot tell its mode, there is no objection.
  if (!outer || !inner || FAILED(outer->get_PersistencyMode(isOuterHosted)) ||
      FAILED(inner->get_PersistencyMode(isInnerHosted))) {
    return S_OK;
  }
  const bool isWithinOne = inserted == receiving && !isOuterHosted;
  if (isWithinOne || KIVIsEnvSetOnce("KQ9PRDUNSETSAFESAVE")) return S_OK;
  // With a mode other than 0 counted as hosted, a hosted document may not go into one that is not
  // hosted. The next test depends on managed data in the inserted document: a hosted receiver
  // refuses it, and a receiver that is not hosted accepts it only when it holds such data itself.
  // So modes 0 and 0 with data on both sides pass, while data on the inserted side alone gives
  // ProductERR_1001.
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
  // Only this one kind is refused. A product from which no identifier can be had may be replaced.
  return kind == "TorvelRoot" ? RefuseForSafeSave("ProductERR_999") : S_OK;
}

HRESULT KIVPrdDocServices::IsInsertAvailableInContext(KIVIProduct* product) {
  KIVPrdSafeSaveDiagnostic diagnostic = PrdSafeSaveOk;
  // The caller gets the result alone. The diagnostic is needed for the call and is dropped here.
  return KIVPrdPrivateServices::IsInsertAvailable(product, diagnostic);
}

HRESULT PrdIsInsertPossibleAsDuplicate(const KIVIProduct_var& father, const KIVIProduct_var& root) {
  HRESULT result = KIVPrdDocServices::IsInsertPossible(father, root, 0);
  if (SUCCEEDED(result)) return result;
  // The first refusal is not the final answer, so its error is released before the second attempt
  // can leave one of its own.
  KIVPrdPrivateServices::ReleaseError(result);

  KIVListValKIVBaseUnknown_var used;
  result = KIVPrdPrivateServices::GetFrontierProducts(root, used);
  // A duplicate of the root still uses these products, so each of their references has to be
  // allowed below the father. If the root R uses X and Y and only Y contains the father, the
  // result is the refusal of Y. The loop ends there, so the code and the pending error belong
  // together. With an empty list, the result of GetFrontierProducts stands.
  for (const KIVIProduct_var product : used) {
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (reference) result = KIVPrdDocServices::IsInsertPossible(father, reference, 0);
    if (FAILED(result)) break;
  }
  return result;
}

KIVError_var PrdObjectionToLink(const KIVIProduct_var& target, const KIVIProduct_var& reference) {
  // An empty handle as the result means that the link is allowed. The checks run on the reference
  // of the target first, and on the document that shows the target last.
  const KIVIProduct_var father = target->GetReferenceProduct();
  if (const HRESULT code = KIVPrdDocServices::IsInsertPossible(father, reference, 0);
      FAILED(code)) {
    const KIVError_var error = KIVError::KIVGetLastError(code);
    if (KIVNameConflictError_var(error)) return NameConflict(reference->GetPartNumber());
    if (!KIV_var<KIVInputError>(error)) return CannotInsert(reference);
    // Of the input errors only the cycle keeps its own message. The ProductERR_932 of a
    // collection, for example, becomes ProductERR_60 here.
    return PrdNewError(error->GetMsgId() == "ProductERR_35" ? "ProductERR_35" : "ProductERR_60");
  }
  if (auto error = OwnErrorOf(KIVPrdDocServices::IsInsertPossibleForSafeSave(father, reference, 0),
                              reference)) {
    return error;
  }

  KIVDocument* const inserted = PrdDocumentOf(reference);
  // Only the root of a document can be used in another document. PrdObjectionToPlacement asks this
  // of product documents alone. A paste also has to obey it in others, such as the plan of a
  // process.
  if (PrdDocumentOf(father) != inserted && !KIVPrdIsItARootProduct(reference)) {
    return PrdNewError("ProductERR_801");
  }
  // The document that shows the target gets the component as well, and has to allow it too.
  KIVDocument* const showing = PrdDocumentOf(target);
  // When the target and its reference are in the same document, the checks above have covered it
  // already.
  if (showing == PrdDocumentOf(father)) return nullptr;
  if (const HRESULT code = KIVPrdDocServices::IsInsertPossible(showing, inserted, 0, nullptr);
      FAILED(code)) {
    // The conflict can concern a component inside the inserted document, so the name is taken from
    // the error and not from the reference as above.
    const KIVNameConflictError_var conflict = KIVError::KIVGetLastError(code);
    return NameConflict(conflict ? conflict->GetConflictualName() : "");
  }
  return OwnErrorOf(KIVPrdDocServices::IsInsertPossibleForSafeSave(showing, inserted, 0),
                    reference);
}

KIVError_var PrdObjectionToNewReference(const KIVIProduct_var& target,
                                        const KIVIProduct_var& reference, bool isMove) {
  const KIVIProduct_var father = target->GetReferenceProduct();
  const HRESULT code = KIVPrdDocServices::IsInsertPossible(father, reference, 0);
  // Only an input error ends the check here. A refusal with an error of another class is passed
  // over, and the two tests below decide.
  if (FAILED(code) && KIV_var<KIVInputError>(KIVError::KIVGetLastError(code))) {
    return PrdNewError("ProductERR_60");
  }
  if (auto error = OwnErrorOf(KIVPrdDocServices::IsInsertPossibleForSafeSave(father, reference, 0),
                              reference)) {
    return error;
  }
  // Unless it is a move, equal part numbers also count as a cycle. If the father and the reference
  // are different products that are both numbered P1, a copy is refused, while a move is refused
  // only when the structure would really contain itself.
  return PrdTestCycle(father, reference, /*partNumbers=*/!isMove) ? CannotInsert(reference)
                                                                  : nullptr;
}
