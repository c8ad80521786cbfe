/*
 * Reads, checks and writes the naming attributes of a product, which is either a reference or an
 * instance below a father. The setters for texts of the reference share one path: refuse an
 * instance, write through the knowledge parameter, log, then wake listeners. Part numbers go
 * through a vote of the providers first. Instance names have to agree with the father's name
 * server, so SetInstanceName moves the server entry, writes the value, and corrects the entry when
 * the write fails or a listener changes the name. For a reference the name methods pass on to the
 * part number methods. CheckPartNumber also leaves a flag in the session state for the calls at
 * the end.
 */
#include "product/naming/KIVEPrdBaseProperties.h"

#include <optional>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVSessionState.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdAttributeLog.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdProviderFunctorBase.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdUpgrade.h"
#include "product/naming/PrdEditedNames.h"
#include "product/naming/PrdFormerNames.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

KIV_DEFINE_CLASS(KIVEPrdBaseProperties, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdProperties, KIVEPrdBaseProperties)
KIV_TIE(KIVIAlias, KIVEPrdBaseProperties)
KIV_TIE(KIVICollectionAlias, KIVEPrdBaseProperties)

namespace {

/// The stored texts for the values of KivProductSource.
constexpr const char* kSources[] = {"Unknown", "made", "bought"};

// Kept in the session state and not in a product, so each CheckPartNumber that gets as far as the
// reference overwrites the answer of the one before, whichever product it was about.
struct LastCheck {
  bool wasAboutAComponent = false;
};

// Fails only when the product gives no attribute access; `text` is then left as it was. An empty
// attribute still counts as a successful read.
HRESULT Read(const KIVISpecAttrAccess_var& product, KIVISpecAttrKey* key, KIVUnicodeString& text) {
  if (!product) return E_FAIL;
  text = product->GetString(key);
  return S_OK;
}

/// Reads a text from the reference of the product. While the reference is not loaded, an empty text
/// does not mean that there is none, so this fails.
HRESULT ReadDesigned(const KIVIProduct_var& product, KIVISpecAttrKey* key, KIVUnicodeString& text) {
  // The empty text alone is ambiguous, so the reference decides: empty with a loaded reference
  // gives S_OK, empty without one gives E_FAIL, and a text that is not empty is returned in both
  // cases.
  const HRESULT result = Read(product, key, text);
  return text.IsEmpty() && !product->GetReferenceProduct() ? E_FAIL : result;
}

// Goes through the knowledge parameter instead of setting the attribute directly, so that the
// knowledge engine sees the change. Without a parameter nothing is written and E_FAIL comes back.
HRESULT Write(const KIVISpecAttrAccess_var& product, const KIVISpecAttrKey_var& key,
              const KIVUnicodeString& text) {
  const KIVICkeParm_var parameter = KIVCke::GetParm(product, key, 1);
  return parameter ? parameter->Valuate(text) : E_FAIL;
}

// Logging is best effort: a document without a KIVIPDMLog is skipped and the result of the log is
// dropped, because the value has already been written by then.
void Log(const KIVIProduct_var& product, KIVPDMModType type) {
  if (const KIVIPDMLog_var log = PrdDocumentOf(product))
    (void)log->LogModification(product, type, "");
}

/// Tells the listeners of a knowledge attribute, by setting it to the value that it has.
void WakeListeners(const KIVIInstance_var& product, const char* attribute) {
  // Without attributes or without a value there is nothing to set again, and the listeners are not
  // told.
  const KIVIInstanceAttributes_var attributes(product);
  const KIVIValue_var value = attributes ? attributes->GetValue(attribute) : nullptr;
  if (value) (void)product->SetValue(attribute, value);
}

/// Writes a text into an attribute of a reference product, and logs the change. Tells the listeners
/// of the knowledge attribute `attribute`, if one is given. Fails for an instance.
HRESULT WriteToReference(const KIVIProduct_var& product, const KIVISpecAttrKey_var& key,
                         const KIVUnicodeString& text, KIVPDMModType type,
                         const char* attribute = nullptr) {
  if (const HRESULT result = product->IsReference(); FAILED(result)) {
    return PrdRefuseNaming(product, "ProductERR_826", result);
  }
  // Log and listeners come after the write, so a failed write is neither logged nor announced, and
  // listeners that read the attribute find the new text.
  if (const HRESULT result = Write(product, key, text); FAILED(result)) return result;
  Log(product, type);
  if (attribute) WakeListeners(product, attribute);
  return S_OK;
}

// A name that the asking object holds itself counts as available, so checking a product's present
// name does not report a clash with itself. Without a server the answer is no.
bool IsFreeOrOwn(const KIVINameServer_var& server, const KIVUnicodeString& name,
                 const KIVBaseUnknown* asking) {
  return server && (SUCCEEDED(server->IsFree(name)) || PrdHolderOf(server, name) == asking);
}

// Collects the votes of the part number providers. One refusal is enough to turn `isAllowed` to
// false, and no later consent turns it back.
class PartNumberVote final : public KIVPrdProviderFunctorBase {
 public:
  explicit PartNumberVote(KIVBaseUnknown* product)
      : KIVPrdProviderFunctorBase(IID_KIVIPrdPartNumberProvider), m_product(product) {}

  HRESULT operator()(KIVBaseUnknown* provider) override {
    if (const KIVIPrdPartNumberProvider_var voter = provider) {
      // Starts as consent, and the result of the call is not looked at: a provider that fails
      // without touching `allowed` has agreed.
      unsigned char allowed = 1;
      voter->CanChangePartNumber(m_product, allowed);
      if (allowed) {
        KIVError::KIVCleanLastError();  // what it has left is no reason
      } else if (isAllowed) {
        // Only the first refusal gets here, since `isAllowed` is false afterwards. The scope lives
        // as long as the vote object, that is, until AskPartNumberProviders returns.
        m_reason.emplace();
        isAllowed = false;
      }
    }
    // The outcome travels in `isAllowed`, so a refusal is not reported as a failure of the visit
    // itself.
    return S_OK;
  }

  bool isAllowed = true;

 private:
  const KIVBaseUnknown_var m_product;
  std::optional<KIVLastErrorScope> m_reason;  ///< Of the first refusal; the others keep theirs.
};

/// Whether the providers allow a new part number. One that does not may leave the reason.
HRESULT AskPartNumberProviders(KIVBaseUnknown* product) {
  KIVIProviders_var registry;
  // Without a registry there is nobody to object, so the change is allowed.
  if (FAILED(KIVProvidersServices::GetProvidersFromFeature(product, registry.Out()))) return S_OK;
  PartNumberVote vote(product);
  (void)KIVProvidersServices::ForEachProvider(registry, vote);
  return vote.isAllowed ? S_OK : E_FAIL;
}

// Falls back to the name of the feature when the attribute is empty. A result that is not empty
// therefore does not prove that an instance name was ever stored; callers that need to know ask
// HasValue.
KIVUnicodeString NameOfInstance(const KIVBaseUnknown* instance) {
  const KIVUnicodeString name =
      KIVSpecStructure::TextOf(instance, kPrdKeys.ASMPRODUCT_InstanceName);
  return name.IsEmpty() ? KIVISpecObject_var(instance)->GetName() : name;
}

// Gives null for a reference, because the flag belongs to instances. Both BOM methods treat null
// as "no such flag".
KIVISpecAttrKey* BomFlagOf(const KIVIProduct_var& product) {
  static const KIVUnicodeString kName = "_ActivateBOM";
  if (SUCCEEDED(product->IsReference())) return nullptr;
  return KIVISpecAttrAccess_var(product)->GetAttrKey(kName);
}

}  // namespace

// Unlike the other text getters, this one reports an empty text as a failure. SetPartNumber and
// GetInstanceName both inherit that.
HRESULT KIVEPrdBaseProperties::GetPartNumber(KIVUnicodeString& text) {
  text = KIVSpecStructure::TextOf(this, kPrdKeys.ASMPRODUCT_PartNumber);
  return text.IsEmpty() ? E_FAIL : S_OK;
}

// The providers vote before the comparison with the present number, so they can refuse even a call
// that would change nothing.
HRESULT KIVEPrdBaseProperties::SetPartNumber(const KIVUnicodeString& text) {
  const HRESULT vote =
      KIVWithOwnReason([&] { return AskPartNumberProviders(GetImpl()); },
                       [&](HRESULT) { return PrdRefuseNaming(this, "ProductERR_836"); });
  if (FAILED(vote)) return vote;
  // An empty stored number never matches here, since GetPartNumber fails for it. Setting an empty
  // text thus always goes on to SetPartNumberOnOpen.
  if (KIVUnicodeString now; SUCCEEDED(GetPartNumber(now)) && now == text) return S_OK;
  const HRESULT result = KIVPrdServicesOptimized::SetPartNumberOnOpen(this, text, 0, 1);
  if (result == E_INVALIDARG) return PrdRefuse("ProductERR_823", {text});
  // A failure on a reference keeps its own code. Only for an instance is it replaced by the
  // refusal that names the product.
  if (SUCCEEDED(result) || SUCCEEDED(KIVIProduct_var(this)->IsReference())) return result;
  return PrdRefuseNaming(this, "ProductERR_826", result);
}

// Changes no name. When the check is switched off, every text passes and the session flag keeps
// its old value.
HRESULT KIVEPrdBaseProperties::CheckPartNumber(const KIVUnicodeString& text) {
  if (!PrdPartNumberCheck()) return S_OK;
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  if (!reference) return PrdRefuseNaming(this, "ProductERR_806");
  const bool isComponent = !KIVPrdIsItARootProduct(reference);
  // Stored before the name is looked up, so the flag is up to date even when the text is refused
  // below.
  KIVSessionState<LastCheck>().wasAboutAComponent = isComponent;

  const KIVINameServer_var server = PrdPartNumberServerOf(reference);
  // Has to come before the server is asked about the name. A root product is not announced.
  if (server && isComponent) (void)server->SetCurrentObject(reference);
  return IsFreeOrOwn(server, text, this) ? S_OK : PrdRefuse("ProductERR_825", {text});
}

HRESULT KIVEPrdBaseProperties::GetRevision(KIVUnicodeString& text) {
  return ReadDesigned(this, kPrdKeys.ASMPRODUCT_Revision, text);
}

HRESULT KIVEPrdBaseProperties::SetRevision(const KIVUnicodeString& text) {
  return WriteToReference(this, kPrdKeys.ASMPRODUCT_Revision, text, PdmRevision, "Revision");
}

// `source` is assigned before each comparison, with Unknown last. A text that matches nothing,
// such as an empty one, therefore returns a failure but leaves `source` at
// KivProductSourceUnknown.
HRESULT KIVEPrdBaseProperties::GetSource(KivProductSource& source) {
  const KIVUnicodeString text = KIVISpecAttrAccess_var(this)->GetString(kPrdKeys.ASMPRODUCT_Source);
  for (const auto known : {KivProductSourceMade, KivProductSourceBought, KivProductSourceUnknown}) {
    source = known;
    if (text == kSources[known]) return S_OK;
  }
  return PrdFailure();
}

HRESULT KIVEPrdBaseProperties::SetSource(KivProductSource source) {
  // Any other value is stored as Unknown, which also keeps the index inside kSources.
  const bool isKnown = source == KivProductSourceMade || source == KivProductSourceBought;
  const char* const text = kSources[isKnown ? source : KivProductSourceUnknown];
  return WriteToReference(this, kPrdKeys.ASMPRODUCT_Source, text, PdmSource);
}

HRESULT KIVEPrdBaseProperties::GetDefinition(KIVUnicodeString& text) {
  return ReadDesigned(this, kPrdKeys.ASMPRODUCT_Definition, text);
}

HRESULT KIVEPrdBaseProperties::SetDefinition(const KIVUnicodeString& text) {
  return WriteToReference(this, kPrdKeys.ASMPRODUCT_Definition, text, PdmDefinition, "Definition");
}

HRESULT KIVEPrdBaseProperties::GetNomenclature(KIVUnicodeString& text) {
  return ReadDesigned(this, kPrdKeys.ASMPRODUCT_Nomenclature, text);
}

HRESULT KIVEPrdBaseProperties::SetNomenclature(const KIVUnicodeString& text) {
  return WriteToReference(this, kPrdKeys.ASMPRODUCT_Nomenclature, text, PdmNomenclature,
                          "Nomenclature");
}

// Reads from the reference itself, also when called on an instance. While no reference is loaded,
// Read gets null and fails.
HRESULT KIVEPrdBaseProperties::GetDescriptionRef(KIVUnicodeString& text) {
  return Read(KIVIProduct_var(this)->GetReferenceProduct(), kPrdKeys.ASMPRODUCT_DescriptionRef,
              text);
}

HRESULT KIVEPrdBaseProperties::SetDescriptionRef(const KIVUnicodeString& text) {
  const HRESULT result =
      WriteToReference(this, kPrdKeys.ASMPRODUCT_DescriptionRef, text, PdmDescription);
  // For an instance the text is refused, but its listeners are told all the same.
  if (FAILED(result) && SUCCEEDED(KIVIProduct_var(this)->IsReference())) return result;
  // Set up before the listeners run, since their work could otherwise replace the error that
  // belongs to `result`.
  const KIVLastErrorScope reason;
  WakeListeners(this, "DescriptionRef");
  return result;
}

// For a reference this can fail, when its part number is empty. For an instance it always
// succeeds.
HRESULT KIVEPrdBaseProperties::GetInstanceName(KIVUnicodeString& text) {
  if (SUCCEEDED(KIVIProduct_var(this)->IsReference())) return GetPartNumber(text);
  text = NameOfInstance(this);
  return S_OK;
}

HRESULT KIVEPrdBaseProperties::SetInstanceName(const KIVUnicodeString& text) {
  static const KIVUnicodeString kCommand = "Rename";
  const KIVIProduct_var product(this);
  const bool isReference = SUCCEEDED(product->IsReference());
  const KIVIProduct_var father = isReference ? nullptr : product->GetFatherProduct();
  const KIVICollectionAlias_var names(father);
  const KIVISpecAttrAccess_var values(this);
  // Read before anything is written: the old name is needed to find the server entry, to put it
  // back after a failure and to report the rename.
  const KIVUnicodeString before = NameOfInstance(this);
  // A new component has no name yet, and a pasted one still has the name of its original. Neither
  // counts as a rename.
  const bool isRenamed =
      isReference || (!before.IsEmpty() && PrdHolderOf(PrdNameServerOf(names), before) == product);
  if (const HRESULT check = isRenamed ? PrdCheckCommand(product, kCommand) : S_OK; FAILED(check)) {
    return check;
  }
  // No path could name a component without a name.
  if (text.IsEmpty() || FAILED(KIVPrdServices::CheckForbiddenSymbols(text))) {
    return PrdRefuse("ProductERR_823", {text});
  }
  // A reference has no entry below a father, so its name is its part number and the rest does not
  // apply.
  if (isReference) return SetPartNumber(text);

  if (!father || FAILED(father->IsReference())) return PrdRefuseNaming(this, "ProductERR_831");
  if (!values->HasAttribute(kPrdKeys.ASMPRODUCT_InstanceName)) {
    // The component lacks the attribute: adds it. When this fails, the write of the name fails too.
    (void)KIVPrdUpdateStructureFromLocalR1(product);
  }
  // Must be asked before the write, after which the attribute has a value in any case.
  const bool isNew = !values->HasValue(kPrdKeys.ASMPRODUCT_InstanceName);
  const bool isUndoable = !KIVSpecGoesWithStep(this);
  (void)names->ModifyAlias(this, before, text, isUndoable);  // a taken name becomes a conflict
  const KIVICkeParm_var parameter = KIVCke::GetParm(values, kPrdKeys.ASMPRODUCT_InstanceName, 1);
  // The server entry has moved already, so a failed write must move it back. Renaming "A" to "B"
  // enters B for A first; if the write fails, the second call exchanges B for A again.
  if (FAILED(PrdWriteInstanceName(parameter, text))) {
    (void)names->ModifyAlias(this, text, before, isUndoable);
    return PrdRefuse("ProductERR_836", {before});
  }
  // A listener of the new name may have changed it again already.
  const KIVUnicodeString given = NameOfInstance(this);
  // The server knows this component by `text`, so the entry has to follow. If "B" was asked for
  // and a listener made it "B.1", the entry moves from B to B.1.
  if (given != text) (void)names->ModifyAlias(this, text, given, 1);
  // Compares with the final name, so nothing is reported if a listener restored the old one. The
  // old name is passed on only for a true rename; a new or pasted component reports an empty one.
  if (before != given) {
    PrdNoteNewName(father, PrdNamed::Component, this, !isNew && isRenamed ? before : "", given);
  }
  Log(product, PdmName);
  // The tree node of a new component is made and removed with the component. It needs no undo
  // record.
  isNew ? (void)KIVPrdRealPrivateServices::RedrawMyInstances(this) : PrdRedrawInstances(this);
  return S_OK;
}

// An instance name has to be unique only among the components of one father, so the father's
// server is asked, and its part number goes into the message.
HRESULT KIVEPrdBaseProperties::CheckInstanceName(const KIVUnicodeString& text) {
  const KIVIProduct_var product(this);
  if (SUCCEEDED(product->IsReference())) return CheckPartNumber(text);
  const KIVIProduct_var father = product->GetFatherProduct();
  if (!father) return PrdRefuse("ProductERR_832");
  if (IsFreeOrOwn(PrdNameServerOf(father), text, this)) return S_OK;
  return PrdRefuse("ProductERR_824", {text, father->GetPartNumber()});
}

// Reads the attribute of this very product, whereas GetDescriptionRef goes to the reference.
HRESULT KIVEPrdBaseProperties::GetDescriptionInst(KIVUnicodeString& text) {
  return Read(this, kPrdKeys.ASMPRODUCT_DescriptionInst, text);
}

HRESULT KIVEPrdBaseProperties::SetDescriptionInst(const KIVUnicodeString& text) {
  if (const HRESULT check = PrdCheckCommand(this, "DescriptionInst"); FAILED(check)) return check;
  return Write(this, kPrdKeys.ASMPRODUCT_DescriptionInst, text);
}

HRESULT KIVEPrdBaseProperties::GetActivateBOM(unsigned char& flag) {
  const KIVIProduct_var product(this);
  KIVISpecAttrKey* const key = BomFlagOf(product);
  // Any value other than 0 reads as 1. Without a key `flag` is left untouched.
  if (key) flag = KIVISpecAttrAccess_var(this)->GetInteger(key) != 0;
  // Tested before the missing key is refused: a product that is not loaded or is broken gives
  // S_FALSE, whether or not the flag could be read.
  if (IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(this)) ||
      KIVPrdIsABrokenProduct(product)) {
    return S_FALSE;
  }
  return key ? S_OK : PrdRefuseNaming(this, "ProductERR_839");
}

// Only a `flag` of exactly 1 is stored as 1; anything else is stored as 0. The result of the log
// call does not hold up the write.
HRESULT KIVEPrdBaseProperties::SetActivateBOM(unsigned char flag) {
  KIVISpecAttrKey* const key = BomFlagOf(this);
  if (!key) return PrdRefuseNaming(this, "ProductERR_839");
  (void)CheckAndLogAttModifForTorvelQ9(this, "ActivateInBom", PdmGraphic);
  return KIVISpecAttrAccess_var(this)->SetInteger(key, flag == 1);
}

// The alias interface returns nothing, so a caller that must know whether the name was accepted
// has to use SetInstanceName.
void KIVEPrdBaseProperties::SetAlias(const KIVUnicodeString& alias) {
  KIVPrdPrivateServices::ReleaseError(SetInstanceName(alias));
}

// A failure shows only as an empty name, for example for a reference without a part number.
KIVUnicodeString KIVEPrdBaseProperties::GetAlias() {
  KIVUnicodeString name;
  (void)GetInstanceName(name);
  return name;
}

// Does nothing and succeeds when IsTorvelQ9 says no.
HRESULT KIVEPrdBasePropertiesCalls::CheckAndLogAttModifForTorvelQ9(
    const KIVIProduct_var& product, const KIVUnicodeString& attribute, KIVPDMModType type) {
  return IsTorvelQ9(product) ? LogAttModifForTorvelQ9(product, attribute, type) : S_OK;
}

// Answers for the last CheckPartNumber that reached a reference, so it has to be read before
// another check runs.
unsigned char KIVEPrdBasePropertiesCalls::IsActiveObjectComponent() {
  return KIVSessionState<LastCheck>().wasAboutAComponent;
}

void KIVEPrdBasePropertiesCalls::Unset_IsComponent() {
  KIVSessionState<LastCheck>().wasAboutAComponent = false;
}
