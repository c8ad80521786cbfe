// Finds the properties that the user has added, and all properties by the names that the user sees.

#include <optional>
#include <unordered_map>

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVILiteralsRoot.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdUpgrade.h"
#include "product/naming/KIVEPrdBaseProperties.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/PrdProperties.h"

namespace {

/// The properties that every product has, under the names that the user sees.
struct StandardProperties {
  // Properties without a parameter are left out, so their names are looked up among the user's
  // properties instead. The map holds addresses of the entries, so the table behind
  // PrdTextProperties has to outlive it.
  StandardProperties() {
    for (const PrdTextProperty& property : PrdTextProperties()) {
      if (property.parameter) texts.emplace(PrdPropertyName(property.attribute), &property);
    }
  }

  std::unordered_map<KIVUnicodeString, const PrdTextProperty*> texts;
  // Kept apart from the map since the source is no PrdTextProperty: its text comes from
  // PrdSourceText.
  const KIVUnicodeString sourceName = PrdPropertyName("_Source");
};

/// The parameter that holds the property's text in the reference. When that is out of reach, a
/// temporary parameter with a copy of the text.
KIVICkeParm_var GetParamOrString(KIVIPrdProperties& product, const KIVUnicodeString& name,
                                 const PrdTextProperty& property) {
  const KIVISpecAttrAccess_var reference = KIVIProduct_var(&product)->GetReferenceProduct();
  if (const KIVICkeParm_var bound = KIVCke::GetParm(reference, property.KeyOf(reference)))
    return bound;
  // The text is read from the product itself, not from the reference, so this also works when
  // there is no reference to ask.
  KIVUnicodeString text;
  (void)property.Read(&product, text);  // stays empty when there is none
  return KIVParmDictionary::GetVolatileFactory()->CreateString(name, text);
}

// Null means that the name is not a standard one, and FilterPropertiesByName then turns to the
// user's properties. A standard property thus hides a user's property of the same name, unless the
// caller wants only the user's.
KIVICkeParm_var FindStandardProperty(KIVIPrdProperties& product, const KIVUnicodeString& name) {
  const StandardProperties& standard = KIVSessionState<StandardProperties>();
  const auto text = standard.texts.find(name);
  if (text != standard.texts.end()) return GetParamOrString(product, name, *text->second);
  if (name != standard.sourceName) return nullptr;
  return KIVParmDictionary::GetVolatileFactory()->CreateString(
      name, PrdSourceText(PrdSourceOf(&product)));
}

using PropertiesByName = std::unordered_map<KIVUnicodeString, KIVICkeParm_var>;

/// The user's properties by name. When several have the same name, the first one.
PropertiesByName UserPropertiesOf(const KIVIProduct_var& product) {
  const KIVIPrdProperties_var reference = product->GetReferenceProduct();
  KIVIParmPublisher_var publisher;
  // With 0, no set is made just because somebody searches. A failure gives an empty map, so to the
  // caller each name simply looks unknown.
  if (!reference || FAILED(reference->GetUserProperties(publisher.Out(), 0))) return {};

  KIVListValKIVISpecObject_var parameters;
  publisher->GetAllChildren("KIVICkeParm", parameters);
  PropertiesByName properties;
  for (const KIVICkeParm_var parameter : parameters) {
    properties.try_emplace(PrdParmName(parameter, publisher), parameter);
  }
  return properties;
}

struct PropertyEditors {
  // The member below is filled before this body runs, so the attribute editor comes sixth, after
  // the five fixed ones. The environment is read only here; setting the variable later does not
  // change a list that exists.
  PropertyEditors() {
    static const KIVString kAttributeEditor = "KIVEditorDocAttrb";
    if (KIVIsEnvSet("ENABLE_ATTRIBUTE_SHOW")) names.Append(kAttributeEditor);
  }

  KIVListValKIVString names{"KIVEditorProduct", "KIVFeatPropEditor", "KIVGraphicPropertiesEditor",
                            "KIVAsmMassEdit", "KIVAsmDftEdit"};
};

}  // namespace

// On success, the caller owns one reference to the publisher and has to release it.
HRESULT KIVEPrdBaseProperties::GetUserProperties(KIVIParmPublisher*& publisher,
                                                 unsigned char create) {
  const KIVIProduct_var product(this);
  // Has to come before the lookups below: a set that shows up only after loading would otherwise
  // be missed, and a second one made.
  if (create) (void)PrdLoadedReferenceOf(product);  // it may have a set already
  const KIVISpecAttrAccess_var values(this);
  const bool isReference = SUCCEEDED(product->IsReference());
  // This also runs when `create` is 0, so a mere query can update the structure of a reference
  // that lacks the attribute.
  if (isReference && !values->HasAttribute(kPrdKeys.ASMPRODUCT_BOMRefLiterals)) {
    if (const HRESULT result = KIVPrdUpdateStructureFromLocalR1(product); FAILED(result)) {
      return result;
    }
  }

  KIVISpecObject_var set = values->GetSpecObject(kPrdKeys.ASMPRODUCT_BOMRefLiterals);
  // Only a reference gets a new set. For any other product, a missing set leads to the refusal
  // below, even with `create`.
  if (!set && create && isReference) {
    set = KIVOsmSUHandler("BOMManager", "", "ProductModel.feat")
              .Instanciate(product->GetPartNumber() + KIVUnicodeString(KIVPropertySetEnding),
                           KIVISpecObject_var(this)->GetFeatContainer());
    // A set that the attribute does not point to would not be found by the next call, so this
    // counts as a failure.
    if (set && FAILED(values->SetSpecObject(kPrdKeys.ASMPRODUCT_BOMRefLiterals, set)))
      return E_FAIL;
  }
  // A caller that asked for a set gets a refusal with its own message; one that only looked gets
  // the plain failure, which UserPropertiesOf takes as "no properties".
  if (!set) return create ? PrdRefuseNaming(this, "ProductERR_826") : PrdFailure();
  publisher = KIVIParmPublisher_var(set).Detach();
  return publisher ? S_OK : E_NOINTERFACE;
}

// Appends one entry for each name, null for an unknown one, so the entries stay in step with the
// names. With three names of which the second is unknown, it appends a property, a null and a
// property, and returns E_INVALIDARG. Entries that the list had before stay in front.
HRESULT KIVEPrdBaseProperties::FilterPropertiesByName(const KIVListValKIVUnicodeString& names,
                                                      KIVListValKIVBaseUnknown_var& properties,
                                                      unsigned char userOnly) {
  HRESULT result = S_OK;
  // Empty until a name is not a standard one. The user's properties are then read once for the
  // whole call, even when there turn out to be none.
  std::optional<PropertiesByName> ofUser;
  for (const KIVUnicodeString& name : names) {
    KIVICkeParm_var property = userOnly ? nullptr : FindStandardProperty(*this, name);
    if (!property) {
      if (!ofUser) ofUser = UserPropertiesOf(this);
      property = (*ofUser)[name];
    }
    if (!property) result = E_INVALIDARG;
    properties.Append(property);
  }
  return result;
}

// The list lasts as long as the session state, so an editor added here is offered for each product
// from then on. Adding it twice has no effect.
void KIVEPrdBasePropertiesCalls::AddEditorToList(const KIVString& editorName) {
  KIVListValKIVString& names = KIVSessionState<PropertyEditors>().names;
  if (!names.Locate(editorName)) names.Append(editorName);
}

/// Tells the editors of parameters and properties what they edit. These operations are not in
/// KIVEPrdBaseProperties, since every component keeps an object of that class in memory.
class KIVEPrdPropertyEditors final : public KIVILiteralsRoot, public KIVIRootProperties {
  KIV_CLASS(KIVEPrdPropertyEditors)

 public:
  KIVIParmPublisher_var GetRoot() override { return KIVIProduct_var(this)->GetReferenceProduct(); }
  KIVString InterfaceToSelect() override { return "KIVIProduct"; }

  // Returns a copy; only AddEditorToList changes the shared list.
  KIVListValKIVString GetListOfEditors() override {
    return KIVSessionState<PropertyEditors>().names;
  }
  void GetAssociatedObject() override {}
};

KIV_DEFINE_CLASS(KIVEPrdPropertyEditors, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVILiteralsRoot, KIVEPrdPropertyEditors)
KIV_TIE(KIVIRootProperties, KIVEPrdPropertyEditors)
