/*
 * Registers the vocabulary of products in the type dictionary of the knowledge engine. Add runs
 * the whole sequence: packages first, then the source type, then the product types, which use it
 * for an attribute, and last the functions and events, whose arguments use the product type. Small
 * helpers create each entry and file it in its package. A listener attached to "Product" later
 * answers the insertion event that is declared here, so the event's name and argument order must
 * agree in both places.
 */
#include "product/naming/KIVPrdNlsTypeLibrary.h"

#include <initializer_list>
#include <memory>

#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdCreator.h"
#include "product/naming/PrdKnowledgeFunctions.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/naming/PrdProperties.h"

/// Answers the knowledge event "ValidateInsertion" for all products: each takes components, except
/// that of a part document.
class KIVPrdTypeListener final : public KIVIInstanceListener {
  KIV_CLASS(KIVPrdTypeListener)

 public:
  HRESULT SpecificEvent(const KIVIInstance_var& instance, const KIVBaseUnknown_var& signature,
                        const KIVListValKIVBaseUnknown_var& arguments) override {
    const KIVICkeSignature_var event(signature);
    if (!event) return E_FAIL;
    // Other events and short lists count as success and leave the verdict as it was.
    if (event->Name() != OnlyEvent() || arguments.Size() < 2) return S_OK;

    const KIVIProduct_var father(instance);
    // The list counts from 1, so this is "Validation", the second argument of the event as Add
    // declares it. Moving the arguments there means changing this index.
    const KIVICkeParm_var verdict(arguments[2]);
    // Writes 1 to accept and 0 to refuse, as an int because "Validation" is declared as an
    // integer. An instance that is not a product gives 0, and the test for a part document is then
    // not reached.
    if (verdict) (void)verdict->Valuate(int(father && !KIVPrdIsAProductFromKIVPart(father)));
    return S_OK;
  }

  HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString&,
                           const KIVIValue_var&) override {
    return S_OK;
  }

  KIVUnicodeString OnlyEvent() const override {
    // Must be spelled as in Add, where the event is declared. SpecificEvent compares against it,
    // too.
    static const KIVUnicodeString kValidation = "ValidateInsertion";
    return kValidation;
  }
};

KIV_DEFINE_CLASS(KIVPrdTypeListener, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIInstanceListener, KIVPrdTypeListener)

const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdTypeName = "Product";
const KIVUnicodeString KIVPrdNlsTypeLibrary::PartTypeName = "Part";
const KIVUnicodeString KIVPrdNlsTypeLibrary::AssemblyTypeName = "Assembly";
const KIVUnicodeString KIVPrdNlsTypeLibrary::SrcBasicTypeName = "Source";
const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdPackageName = "ProductPackage";
const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdFunctionsPackageName = "ProductFunctionsPackage";
const KIVUnicodeString KIVPrdNlsTypeLibrary::PrdBasicPackageName = "BasicProduct";

namespace {

using Library = KIVPrdNlsTypeLibrary;
using Arguments = std::initializer_list<KIVCkeArg>;

constexpr const char* kEditorCatalog = "KIVEditorProduct";

// The key is looked up in the catalog without parameters; the fallback is the English text to show
// in its place.
KIVUnicodeString Message(const char* catalog, const char* key, const char* fallback) {
  return KIVMsgCatalog::BuildMessage(catalog, key, nullptr, 0, fallback);
}

/// Declares a knowledge type; empty when its name is taken.
KIVICkeType_var DeclareType(const KIVUnicodeString& package, const KIVUnicodeString& name,
                            const KIVUnicodeString& shownName, const KIVIType_var& superType,
                            const KIVListValKIVAttributeInfos* attributes = nullptr) {
  const KIVITypeDictionary_var dictionary = KIVGlobalFunctions::GetTypeDictionary();
  const KIVICkeType_var type = dictionary->CreateType(name, shownName, superType, attributes);
  // GiveProductType looks for its type by name and package, so creating the type is not enough: it
  // has to be filed as well.
  if (type) (void)dictionary->AddTypeToPackage(type, package);
  return type;
}

void DeclareSignature(const KIVUnicodeString& package, const KIVICkeSignature_var& signature,
                      Arguments arguments) {
  // The order of the list becomes the order of the arguments, by which the listener finds its
  // verdict.
  for (const KIVCkeArg& argument : arguments) signature->AddArgument(argument);
  (void)KIVGlobalFunctions::GetTypeDictionary()->AddSignatureToPackage(signature, package);
}

void DeclareFunction(const char* name, KIVCkeEvaluator evaluator, Arguments arguments) {
  // The result type is boolean, so a function with more to tell, such as GetLocation, hands it
  // back through output arguments.
  const KIVICkeSignature_var function =
      KIVParmDictionary::CreateFunction(name, KIVParmDictionary::BooleanType, evaluator);
  function->SetSetting1(2, 0);
  function->SetSetting2(8);
  DeclareSignature(Library::PrdFunctionsPackageName, function, arguments);
}

void DeclareEvent(const char* name, Arguments arguments) {
  // Events go into this package, not into one of the three that Add declares.
  DeclareSignature("KIVPackageEvents", KIVParmDictionary::CreateEvent(name), arguments);
}

KIVICkeType_var DeclareSourceType() {
  const KIVICkeType_var type =
      DeclareType(Library::PrdBasicPackageName, Library::SrcBasicTypeName,
                  PrdPropertyName("_Source", "Source"), KIVParmDictionary::GetType("Enumere"));
  // A null type, whose name was taken, fails this test too and keeps the values it has.
  if (const KIVIEnumereType_var enumeration{type}) {
    // The values come from PrdSourceText, so the texts offered here match those it gives for the
    // same three sources.
    enumeration->SetValues({PrdSourceText(KivProductSourceUnknown),
                            PrdSourceText(KivProductSourceMade),
                            PrdSourceText(KivProductSourceBought)});
    enumeration->SetCatalogName(kEditorCatalog);
  }
  return type;
}

/// Declares the types "Product", "Part" and "Assembly". Answers "Product", the super type of the
/// other two.
KIVICkeType_var DeclareProductTypes(const KIVICkeType_var& sourceType) {
  const KIVUnicodeString& package = Library::PrdPackageName;
  // The list arrives as a raw pointer that the caller owns. Holding it here frees it on the early
  // return below as well.
  const std::unique_ptr<KIVListValKIVAttributeInfos> attributes(
      Library::GiveProductStaticAttributes(sourceType));
  const KIVICkeType_var product =
      DeclareType(package, Library::PrdTypeName, KIVPrdCreatePieceName(KIVAsmProductPiece, 0),
                  nullptr, attributes.get());
  // When "Product" exists already, the derived types and the listener are skipped too, so a
  // repeated call does not attach a second listener.
  if (!product) return nullptr;

  // No attribute list is passed: the product attributes belong to the super type. The result is
  // not needed, as nothing later refers to the type.
  DeclareType(package, Library::PartTypeName,
              Message("KIVAsmBom", "KIVAsmBom.BOM.TypePart", "Part"), product);
  DeclareType(package, Library::AssemblyTypeName,
              Message("KIVAsmBom", "KIVAsmBom.BOM.TypeAssy", "Assembly"), product);
  // The listener is also called for instances of derived types.
  (void)KIVIListenedType_var(product)->AddInstanceListener(KIVNew<KIVPrdTypeListener>());
  return product;
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdNlsTypeLibrary, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAddTypeLibrary, KIVPrdNlsTypeLibrary)

KIVUnicodeString KIVPrdNlsTypeLibrary::GiveNlsName(const KIVUnicodeString& name) {
  // The catalog key has a leading underscore: "LocationX" is looked up as "_LocationX". The joined
  // string is a temporary that lives until the call returns, so the character pointer stays valid
  // that long.
  return PrdPropertyName(("_" + name).ConvertToChar());
}

KIVListValKIVAttributeInfos* KIVPrdNlsTypeLibrary::GiveProductStaticAttributes(
    const KIVICkeType_var& sourceType) {
  // Owned here until the release at the end, so that an exception on the way does not leak the
  // list.
  auto attributes = std::make_unique<KIVListValKIVAttributeInfos>();
  const auto add = [&](const KIVIType_var& type, const char* name,
                       const KIVUnicodeString& shownName, const char* access) {
    // The last argument names the class that gives access to the attribute's value.
    attributes->Append(KIVAttributeInfos(type, name, shownName, 0, 0, 1, access));
  };
  const KIVICkeType_var text = KIVParmDictionary::GetType(KIVParmDictionary::StringType);
  const KIVICkeType_var real = KIVParmDictionary::GetType(KIVParmDictionary::RealType);

  for (const PrdTextProperty& property : PrdTextProperties()) {
    // Two names are in play: Name() identifies the attribute, while the text the user sees is
    // looked up by property.attribute.
    add(text, property.Name(), PrdPropertyName(property.attribute), "KIVPrdStepAttrAccess");
  }
  add(sourceType, "Source", GiveNlsName("Source"), "KIVPrdAttrSrcAccess");

  // Other applications supply the classes that read these four attributes.
  add(text, "DefaultRepSource",
      Message("KIVPrdNavigNls", "Attribute.DefaultRepSource", "Default Representation Source"),
      "KIVPrsProdRepAttrAccess");
  // The same word serves as the attribute's name and, through GiveNlsName, as the key of its shown
  // name.
  for (const char* name : {"LocationX", "LocationY", "LocationZ"}) {
    add(real, name, GiveNlsName(name), "KIVPrsProductInstanceLocationExposure");
  }
  // From here the caller must delete the list.
  return attributes.release();
}

KIVIType* KIVPrdNlsTypeLibrary::GiveProductType() {
  // Starts as null because the result code of the search is dropped; null is the only sign of
  // failure the caller gets.
  KIVIType* type = nullptr;
  (void)KIVGlobalFunctions::GetTypeDictionary()->FindType(PrdTypeName, PrdPackageName, type);
  return type;
}

void KIVPrdNlsTypeLibrary::Add() {
  // The packages come first because the declarations below file their types and functions in them.
  for (const KIVUnicodeString& package :
       {PrdBasicPackageName, PrdPackageName, PrdFunctionsPackageName}) {
    KIVGlobalFunctions::GetTypeDictionary()->DeclarePackage(package, {});
  }
  // The source type is made first, as the inner call, because the attribute list of "Product"
  // refers to it.
  const KIVICkeType_var product = DeclareProductTypes(DeclareSourceType());
  const KIVICkeType_var text = KIVParmDictionary::GetType(KIVParmDictionary::StringType);
  const KIVICkeType_var integer = KIVParmDictionary::GetType(KIVParmDictionary::IntegerType);
  // One description serves for x, y and z, which differ only by their place in the argument list.
  const KIVCkeArg coordinate = KIVParmDictionary::CreateArg(
      "", KIVParmDictionary::GetType(KIVParmDictionary::RealType), KIVCkeArg::Out);

  DeclareFunction("HasARepresentation", EvaluateHasARepresentation, {{"", product}, {"", text}});
  // Takes the product first, then three output arguments that receive the location.
  DeclareFunction("GetLocation", EvaluateGetLocation,
                  {{"", product}, coordinate, coordinate, coordinate});

  // The listener writes its answer into the second argument and does not read the third.
  DeclareEvent("ValidateInsertion",
               {{"Target", product}, {"Validation", integer}, {"Inserted", product}});
  // "Insert" and "Inserted" are two separate events with the same argument. The listener ignores
  // both, since it compares the full name.
  DeclareEvent("Insert", {{"inserted", product}});
  DeclareEvent("Inserted", {{"inserted", product}});
  DeclareEvent("Remove", {{"removed", product}});
}

class KIVPrdNlsTypeLibCreator final : public PrdCreator<KIVPrdNlsTypeLibrary> {
  KIV_CLASS(KIVPrdNlsTypeLibCreator)
};

// Ties the creator to the library class by its name, so the string has to follow if that class is
// renamed.
KIV_DEFINE_CLASS(KIVPrdNlsTypeLibCreator, KIVBaseUnknown, KIVCodeExtension, "KIVPrdNlsTypeLibrary")
KIV_TIE(KIVICreateInstance, KIVPrdNlsTypeLibCreator)
