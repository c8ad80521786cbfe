/*
 * Checks what the knowledge interfaces tell of products: types, attributes, values, literals,
 * parameters, functions and relations. Small helpers turn the answers into texts, so that
 * expectations can be written as lists of names. The fixture puts a bolt into a pump and the pump
 * into a line, and many tests write at the pump or bolt itself and read through "Pump.1" of the
 * line, or the other way round. Tests that reopen documents look their objects up again
 * afterwards.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVILiteralsRoot.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVError.h"
#include "product/interfaces/KIVIPrdCachedValues.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;

/// Gives every product the knowledge type "Object" too.
class TestTypeProvider final : public KIVIPrdTypeProvider {
  KIV_CLASS(TestTypeProvider)

 public:
  // Appends without looking at the object, so the type comes after those that the list already
  // holds.
  HRESULT ListTypes(KIVBaseUnknown*, KIVListValKIVIType_var& types) override {
    types.Append(KIVParmDictionary::GetType("Object"));
    return S_OK;
  }
};

KIV_DEFINE_CLASS(TestTypeProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdTypeProvider, TestTypeProvider)

namespace {

using Texts = std::vector<std::string>;

// For values that are only passed or compared. NewParameter below makes those that live in the
// container of a document.
KIVICkeParmFactory_var Volatile() { return KIVParmDictionary::GetVolatileFactory(); }

// "none" tells a missing value from an empty text; the tests need both.
std::string TextOf(const KIVIValue_var& value) {
  return value ? value->AsString().ConvertToChar() : "none";
}

std::string ValueOf(const KIVIInstance_var& product, const char* name) {
  return TextOf(product->GetValue(name));
}

// Products go through NameOf and other features through GetName, so one list can hold "Bolt.1"
// beside "Cost".
Texts NamesOf(const KIVListValKIVISpecObject_var& features) {
  Texts names;
  for (const KIVISpecObject_var& feature : features) {
    names.push_back(feature->Answers<KIVIProduct>() ? NameOf(feature)
                                                    : feature->GetName().ConvertToChar());
  }
  return names;
}

Texts TypesOf(const KIVIInstance_var& product) {
  KIVListValKIVIType_var types;
  Must(product->ListSupportedTypes(types));
  Texts names;
  for (const KIVIType_var& type : types) names.push_back(type->Name().ConvertToChar());
  return names;
}

bool Evaluate(const char* name, const KIVListValKIVBaseUnknown_var& arguments) {
  // The list is handed over to the caller, so the unique_ptr deletes it, also when the function
  // returns or throws from within the loop.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> functions(
      KIVGlobalFunctions::GetTypeDictionary()->ListPackageMembers("ProductFunctionsPackage"));
  for (const KIVICkeSignature_var function : *functions) {
    if (function->Name() != name) continue;
    // The result is made with the return type that the function declares. It is then read as an
    // integer, and a number other than 0 becomes true.
    const KIVICkeParm_var result = Volatile()->Create(function->ReturnType(), "result");
    Must(function->Evaluate(arguments, result));
    return result->AsInteger();
  }
  // A missing function must not look like one that answers false.
  throw std::runtime_error("no such function");
}

/// Line: Pump.1. Pump: Bolt.1.
struct Knowledge : testing::Test {
  // The pump gets its bolt before it goes into the line; tests then reach the bolt as
  // "Pump.1/Bolt.1".
  Knowledge() {
    TestAssembly::Add(pump.Root(), bolt);
    TestAssembly::Add(line.Root(), pump);
  }

  static KIVICkeParm_var NewParameter(const TestDocument& document, const char* name) {
    // The 7 is the start value that later tests read back as "7".
    return KIVICkeParmFactory_var(document.Container())->CreateInteger(name, 7);
  }

  KIVICkeParm_var AddPropertyToPump(const char* name) {
    KIVIParmPublisher_var set;
    // Asked at the pump itself: the same call at the instance "Pump.1" answers E_FAIL, as a test
    // below shows.
    Must(KIVIPrdProperties_var(pump.Root())->GetUserProperties(set.Out(), 1));
    const KIVICkeParm_var property = NewParameter(pump, name);
    set->Append(property);
    return property;
  }

  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
};

TEST(ProductTypes, AreKnownWhenOnlyAPartIsOpen) {
  // This test does without the fixture, whose constructor fills two assemblies. The attribute has
  // to be known with nothing but a part there.
  const TestPart bolt("Bolt");
  Must(KIVIPrdProperties_var(bolt.Root())->SetRevision("B"));
  EXPECT_EQ(ValueOf(bolt.Root(), "Revision"), "B");
}

TEST_F(Knowledge, AProductIsAnAssemblyWhenItHasComponentsActiveOrNot) {
  // The only component of the pump is switched off, and the pump must still count as an assembly.
  Must(KIVIPrdGhost_var(pump.Find("Bolt.1"))->Deactivate());
  EXPECT_THAT(TypesOf(line.Find("Pump.1")), ElementsAre("Assembly", "Product"));
  EXPECT_THAT(TypesOf(bolt.Root()), ElementsAre("Part", "Product"));

  Must(KIVIProviders_var(line.Document())
           ->AddProvider(IID_KIVIPrdTypeProvider, KIVNew<TestTypeProvider>()));
  // The type of the provider follows the two that the product has by itself.
  EXPECT_THAT(TypesOf(line.Root()), ElementsAre("Assembly", "Product", "Object"));
}

TEST_F(Knowledge, TheAttributesAreThoseOfTheTypeAndThenTheUsersOwn) {
  AddPropertyToPump("Unit cost");
  const KIVIAttributesDescription_var description = line.Find("Pump.1");
  KIVListValKIVAttributeInfos attributes;
  Must(description->List(&attributes));
  Texts names;
  for (const KIVAttributeInfos& each : attributes) names.push_back(each.Name().ConvertToChar());
  // The order matters to ElementsAre: first the attributes of the type, then the property that was
  // added to the pump, though the question goes to the instance in the line.
  EXPECT_THAT(names, ElementsAre("PartNumber", "Revision", "Definition", "Nomenclature",
                                 "DescriptionRef", "DescriptionInst", "Source", "DefaultRepSource",
                                 "LocationX", "LocationY", "LocationZ", "Unit cost"));

  KIVAttributeInfos* found = nullptr;
  Must(description->FindByNLSName("Part Number", found));
  // The caller owns what was found. The temporary unique_ptr deletes it at the end of this
  // statement, so `found` must not be read afterwards.
  EXPECT_EQ(std::unique_ptr<KIVAttributeInfos>(found)->Name(), "PartNumber");
  // The internal name is not accepted here, only the one that the user sees.
  EXPECT_EQ(description->FindByNLSName("PartNumber", found), E_FAIL);
}

TEST_F(Knowledge, ReadsTheStandardPropertiesAndHearsOfThemButCannotWriteThem) {
  struct Listener : KIVIInstanceListener {
    HRESULT SpecificEvent(const KIVIInstance_var&, const KIVBaseUnknown_var&,
                          const KIVListValKIVBaseUnknown_var&) override {
      return S_OK;
    }
    HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString& name,
                             const KIVIValue_var& value) override {
      // The parentheses make a std::string first; two character pointers cannot be added.
      heard.push_back(name.ConvertToChar() + ("=" + TextOf(value)));
      return S_OK;
    }
    Texts heard;
  };
  const auto listener = KIVNew<Listener>();
  const KIVIInstance_var reference = pump.Root();
  Must(reference->AddInstanceListener(listener));
  Must(KIVIPrdProperties_var(reference)->SetRevision("B"));
  Must(KIVIPrdProperties_var(reference)->SetSource(KivProductSourceBought));
  // Two properties were set, but only the revision is announced, and once.
  EXPECT_THAT(listener->heard, ElementsAre("Revision=B"));

  // The answer is S_OK, yet the value stays: the table below still expects "B". The source refuses
  // with E_NOTIMPL instead.
  EXPECT_EQ(reference->SetValue("Revision", Volatile()->CreateString("", "C")), S_OK);
  EXPECT_EQ(reference->SetValue("Source", Volatile()->CreateString("", "Made")), E_NOTIMPL);
  // The definition exists but is empty, and "Colour" is no attribute at all, hence "" and "none".
  // All are read through the instance, while the changes were made at the pump.
  const std::pair<const char*, const char*> cases[] = {{"PartNumber", "Pump"},
                                                       {"Revision", "B"},
                                                       {"Source", "Bought"},
                                                       {"Definition", ""},
                                                       {"Colour", "none"}};
  for (const auto& [name, text] : cases)
    EXPECT_EQ(ValueOf(line.Find("Pump.1"), name), text) << name;
}

TEST_F(Knowledge, AUserPropertyIsWrittenThroughAnyInstanceUndoneAndSaved) {
  KIVIParmPublisher_var set;
  EXPECT_EQ(KIVIPrdProperties_var(line.Find("Pump.1"))->GetUserProperties(set.Out(), 1), E_FAIL);
  const KIVICkeParm_var cost = AddPropertyToPump("Unit cost");
  // The instance is looked up for each write, and the value lands in the parameter `cost` of the
  // pump.
  const auto write = [&](const KIVIValue_var& value) {
    return KIVIInstance_var(line.Find("Pump.1"))->SetValue("Unit cost", value);
  };

  // One command from 7 to 9: the undo shows 7 again and the redo restores 9.
  application.Do([&] { Must(write(Volatile()->CreateInteger("", 9))); });
  EXPECT_EQ(cost->AsInteger(), 9);
  pump.Undo();
  EXPECT_EQ(ValueOf(pump.Root(), "Unit cost"), "7");
  pump.Redo();

  // A text does not fit a parameter that was made as an integer.
  EXPECT_EQ(write(Volatile()->CreateString("", "dear")), E_FAIL);
  // Once a relation drives the parameter, even a value of the right type is refused.
  Must(cost->SetDriver(KIVICkeParmFactory_var(pump.Container())->CreateRelation("Formula", {})));
  EXPECT_EQ(write(Volatile()->CreateInteger("", 1)), E_FAIL);
  line.Reopen(folder);
  // 9 is the redone value, so neither refused write has left a trace in the file.
  EXPECT_EQ(ValueOf(line.Find("Pump.1"), "Unit cost"), "9");
}

TEST_F(Knowledge, PropertiesAreFoundByTheNamesThatTheUserSees) {
  AddPropertyToPump("Unit cost");
  const KIVIPrdProperties_var instance = line.Find("Pump.1");
  for (const bool userOnly : {false, true}) {
    KIVListValKIVBaseUnknown_var found;
    // "Colour" is unknown in both rounds, which makes the answer E_INVALIDARG. The list is filled
    // all the same, with one entry for each name in the order asked and null where nothing was
    // found.
    EXPECT_EQ(instance->FilterPropertiesByName({"Part Number", "Colour", "Source", "Unit cost"},
                                               found, userOnly),
              E_INVALIDARG);
    Texts texts;
    for (const KIVBaseUnknown_var& each : found) texts.push_back(TextOf(each));
    // With `userOnly` the standard properties count as not found and only the user's own is left.
    EXPECT_EQ(texts, (userOnly ? Texts{"none", "none", "none", "7"}
                               : Texts{"Pump", "none", "Unknown", "7"}));
  }
}

TEST_F(Knowledge, ALiteralIsTheStoredPropertyItself) {
  const KIVIProduct_var occurrence = line.Find("Pump.1/Bolt.1");
  KIVICkeParm_var revision, name, stored;
  Must(KIVPrdParmServices::GetRevisionAsLiteral(occurrence, revision));
  // The literal was asked for at the occurrence in the line, and the new value arrives at the part
  // itself.
  Must(revision->Valuate(KIVUnicodeString("D")));
  EXPECT_EQ(ValueOf(bolt.Root(), "Revision"), "D");

  Must(KIVIPrdProperties_var(pump.Find("Bolt.1"))->SetInstanceName("Left"));
  Must(KIVPrdParmServices::GetInstanceNameAsLiteral(occurrence, name));
  Must(KIVPrdParmServices::GetInstanceNameAsLiteral(pump.Find("Left"), stored));
  EXPECT_EQ(TextOf(name), "Left");
  // The same object, not just the same text, whether asked from the line or from the pump.
  EXPECT_TRUE(name == stored);
  // The top of an assembly is no instance, so it has no instance name.
  EXPECT_EQ(KIVPrdParmServices::GetInstanceNameAsLiteral(line.Root(), name), E_FAIL);
}

TEST_F(Knowledge, AReferencePublishesItsParametersAndEverythingBelowOnce) {
  const KIVIParmPublisher_var publisher = pump.Root();
  for (const char* name : {"A", "B", "C"}) publisher->Append(NewParameter(pump, name));
  // Appending through an instance has no effect: "Refused" is in neither list below.
  KIVIParmPublisher_var(line.Find("Pump.1"))->Append(NewParameter(line, "Refused"));
  AddPropertyToPump("Cost");
  // The pump is now in the line twice, and its parameters must still be listed once.
  TestAssembly::Add(line.Root(), pump);
  line.Reopen(folder);

  KIVListValKIVISpecObject_var children;
  KIVIParmPublisher_var(pump.Root())->GetDirectChildren("KIVISpecObject", children);
  EXPECT_THAT(NamesOf(children),
              ElementsAre("Bolt.1", "A", "C", "B", "Pump-BOM-Properties", "_PartNumber",
                          "_Nomenclature", "_Revision", "_DescriptionRef", "_Definition", "Cost"));

  // These lists count from 1, so children[3] is "C", the third name above. That is why "A", "B"
  // and "Cost" remain.
  KIVIParmPublisher_var(pump.Root())->RemoveChild(children[3]);
  KIVILiteralsRoot_var(line.Container())->GetRoot()->GetAllChildren("KIVICkeParm", children);
  Texts names = NamesOf(children);
  // Once each for line, pump and bolt. The second use of the pump adds none.
  EXPECT_THAT(names, testing::Contains("_PartNumber").Times(3));
  // Drops the standard properties, whose names start with an underscore, so that the user's own
  // parameters can be compared.
  std::erase_if(names, [](const std::string& name) { return name[0] == '_'; });
  EXPECT_THAT(names, ElementsAre("A", "B", "Cost"));
}

TEST_F(Knowledge, AFailureOfTheVisitorEndsTheWholeVisit) {
  struct Visitor : KIVVisitorAdapter {
    // Fails at the third object. A visit that went on, perhaps in another branch, would raise the
    // count above 3.
    HRESULT Visit(const KIVBaseUnknown_var&) override { return ++visits == 3 ? E_FAIL : S_OK; }
    int visits = 0;
  } visitor;
  KIVIParmPublisher_var(line.Root())->VisitChildren(&visitor, 1);
  EXPECT_EQ(visitor.visits, 3);
}

TEST_F(Knowledge, CachedValuesAnswerOnlyWhileTheReferenceIsOutOfReach) {
  // Finds the bolt anew on each call, since the documents are closed and opened between the calls.
  const auto cache = [&](const char* text, int flag) {
    return KIVIPrdCachedValues_var(pump.Find("Bolt.1"))
        ->Add("Revision", Volatile()->CreateString("", text), flag);
  };
  Must(cache("cached", 2));
  // The part is loaded, so its own empty revision is answered and not the cached text.
  EXPECT_EQ(ValueOf(pump.Find("Bolt.1"), "Revision"), "");
  Must(KIVIPrdProperties_var(line.Find("Pump.1/Bolt.1"))->SetDescriptionInst("spare"));

  line.Save(folder);
  CloseAllDocuments();
  // Without its file the part cannot be loaded again, and only now may the cached values answer.
  std::filesystem::remove(bolt.Path().ConvertToChar());
  TestAssembly::Open(line.Path());
  EXPECT_EQ(cache("cached", 2), S_OK);
  // S_FALSE says that a value was there already. The first one stays, with its flag 2, and so
  // RemoveAll(1) does not touch it.
  EXPECT_EQ(cache("later", 1), S_FALSE);
  const KIVIPrdCachedValues_var values = pump.Find("Bolt.1");
  Must(values->RemoveAll(1));
  EXPECT_EQ(ValueOf(line.Find("Pump.1/Bolt.1"), "Revision"), "cached");
  // This text belongs to the instance, which the assembly saves itself, so it is there without the
  // part and without the cache.
  EXPECT_EQ(ValueOf(line.Find("Pump.1/Bolt.1"), "DescriptionInst"), "spare");
  Must(values->RemoveAll(2));
  // With the cached value gone and the part out of reach, the answer is an empty text.
  EXPECT_EQ(ValueOf(line.Find("Pump.1/Bolt.1"), "Revision"), "");
}

TEST_F(Knowledge, FunctionsTellWhereAProductIsAndWhetherItHasAShape) {
  // The places add up along the path: 10 + 1, 0 + 2 and 0 + 3 give 11, 2 and 3 for the bolt seen
  // from the line.
  Place(line.Find("Pump.1"), 10, 0, 0);
  Place(pump.Find("Bolt.1"), 1, 2, 3);
  const auto real = [] { return Volatile()->Create(KIVParmDictionary::GetType("Real"), ""); };
  const KIVICkeParm_var x = real(), y = real(), z = real();
  const KIVICkeParm_var product = Volatile()->CreateObject("", line.Find("Pump.1/Bolt.1"));
  EXPECT_TRUE(Evaluate("GetLocation", {product, x, y, z}));
  // A container is no product. The call answers false and leaves x, y and z alone, as the next
  // line still finds the place of the bolt in them.
  EXPECT_FALSE(Evaluate("GetLocation", {Volatile()->CreateObject("", line.Container()), x, y, z}));
  EXPECT_THAT((std::vector{x->AsReal(), y->AsReal(), z->AsReal()}), ElementsAre(11, 2, 3));

  const auto has = [&](const char* name) {
    return Evaluate("HasARepresentation", {product, Volatile()->CreateString("", name)});
  };
  // The box gives the part its default shape; no shape named "Envelope" was made.
  bolt.AddBox(1, 1, 5);
  EXPECT_TRUE(has("Default"));
  EXPECT_FALSE(has("Envelope"));
}

TEST_F(Knowledge, DescendantsAreTheOwnParametersAndInListingsTheComponents) {
  const KIVIDescendants_var descendants = pump.Root();
  const KIVISpecObject_var a = NewParameter(pump, "A"), b = NewParameter(pump, "B");
  // Positions count from 1. `a` goes in alone, then `b` takes position 1 and moves `a` to 2. At
  // position 0 there is nothing.
  descendants->InsertChild(a, 0);
  descendants->InsertChild(b, 1);
  EXPECT_EQ(descendants->GetChildPosition(a), 2);
  EXPECT_TRUE(descendants->GetChildAtPosition(1) == b);
  EXPECT_FALSE(descendants->GetChildAtPosition(0));

  TestAssembly::Add(line.Root(), pump);
  KIVListValKIVISpecObject_var direct, all;
  descendants->GetDirectChildren("KIVISpecObject", direct);
  KIVIDescendants_var(line.Root())->GetAllChildren("KIVICkeParm", all);
  // The parameters come before the component, and the new order of `b` and `a` shows here too.
  // Both uses of the pump in the line give each parameter once.
  EXPECT_THAT(NamesOf(direct), ElementsAre("B", "A", "Bolt.1"));
  EXPECT_THAT(NamesOf(all), ElementsAre("B", "A"));

  descendants->RemoveChild(b);
  // The bolt is not counted, although the listing shows it: only `a` is left.
  EXPECT_EQ(descendants->GetChildrenCount(), 1);
  EXPECT_THROW(descendants->Reserved0(), KIVThrownError);
}

/// The part that the relation reads may be loaded after the relation, and change while the assembly
/// is closed.
TEST_F(Knowledge, ARelationOverAPartNoticesEachNewValue) {
  // Searches afresh on each call, because the features of a closed document are of no use after it
  // was opened again. A missing name throws, so that no caller gets null.
  const auto find = [](const TestDocument& document, const char* name) -> KIVISpecObject_var {
    KIVListValKIVISpecObject_var children;
    KIVIParmPublisher_var(document.Root())->GetDirectChildren("", children);
    for (const KIVISpecObject_var& child : children) {
      if (child->GetName() == name) return child;
    }
    throw std::runtime_error(name);
  };
  // The counter lives in the lambda and goes on through both rounds: 1 and 2 without the cache, 3
  // and 4 with it. No value comes twice, so each call is a real change.
  auto change = [&, value = 0]() mutable {
    application.Do([&] { Must(KIVICkeParm_var(find(bolt, "Length"))->Valuate(++value)); });
  };
  const KIVICkeParm_var length = NewParameter(bolt, "Length");
  KIVIParmPublisher_var(bolt.Root())->Append(length);
  KIVIParmPublisher_var(line.Root())
      ->Append(KIVICkeParmFactory_var(line.Container())->CreateRelation("Sum", {length}));

  for (const int cache : {0, 1}) {
    SCOPED_TRACE(cache);
    // Set before the line is opened again, so that this opening follows the setting. With the
    // cache on, the part is not loaded until Load is called.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(cache);
    line.Reopen(folder);
    KIVIProduct_var root = line.Root();
    Must(KIVPrdLoadServices::Load(root));
    // Brings the relation to a known state. The change that follows happens while both documents
    // are open.
    application.Do([&] { find(line, "Sum")->Update(); });
    EXPECT_TRUE(find(line, "Sum")->IsUpToDate());
    change();
    EXPECT_FALSE(find(line, "Sum")->IsUpToDate());

    application.Do([&] { find(line, "Sum")->Update(); });
    line.Save(folder);
    CloseAllDocuments();
    KIVDocument* part = nullptr;
    // Only the part is open here, so the relation cannot hear of the change. It has to notice the
    // new value when line and part are loaded again.
    Must(KIVDocumentServices::Open(bolt.Path(), part));
    change();
    Must(KIVDocumentServices::Save(part));
    CloseAllDocuments();
    TestAssembly::Open(line.Path());
    // The former root belongs to a document that was closed, so it has to be fetched again before
    // loading.
    root = line.Root();
    Must(KIVPrdLoadServices::Load(root));
    EXPECT_FALSE(find(line, "Sum")->IsUpToDate());
  }
}

}  // namespace
