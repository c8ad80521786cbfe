/*
 * Checks the type dictionary, attribute access, instance listeners and functions on a small plant.
 * `TestTypeLibrary` declares the types "Machine" and "Pump" and the event "Leak"; the `Plant`
 * fixture loads it for each test and holds one `TestPump`. Reads and writes of "Flow" pass through
 * `TestFlowAccess`, which the attribute's declaration names, and `Listener` notes what it is told.
 */
#include <gmock/gmock.h>

#include "platform/knowledge/KIVCkeInstanceAdapter.h"
#include "platform/knowledge/KIVIAttributeAccess.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/knowledge/KIVParmDictionary.h"

/// An instance of the type "Pump" with one working attribute, "Flow".
class TestPump : public KIVCkeInstanceAdapter {
  KIV_CLASS(TestPump)

 public:
  // Looked up at each call, so a pump can be made before its type is declared.
  KIVIType_var Type() const override { return KIVParmDictionary::GetType("Pump"); }

  const KIVICkeParm_var flow = KIVParmDictionary::GetVolatileFactory()->CreateInteger("Flow", 5);
};

KIV_DEFINE_CLASS(TestPump, KIVCkeInstanceAdapter, KIVImplementation)
KIV_TIE(KIVIInstance, TestPump)

class TestFlowAccess final : public KIVIAttributeAccess {
  KIV_CLASS(TestFlowAccess)

 public:
  KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& pump,
                                  const KIVUnicodeString&) override {
    // The attribute name can be ignored, since "Flow" is the one attribute declared with this
    // access.
    return KIV_var<TestPump>(pump)->flow;
  }
  HRESULT SetAttributeValue(const KIVBaseUnknown_var& pump, const KIVUnicodeString&,
                            const KIVIValue_var& value) override {
    return KIV_var<TestPump>(pump)->flow->Valuate(value);
  }
};

// The late type must equal the last entry of "Flow" in `TestTypeLibrary::Add`, by which the access
// is found.
KIV_DEFINE_CLASS(TestFlowAccess, KIVBaseUnknown, KIVCodeExtension, "FlowAccess")
KIV_TIE(KIVIAttributeAccess, TestFlowAccess)

class TestTypeLibrary final : public KIVIAddTypeLibrary {
  KIV_CLASS(TestTypeLibrary)

 public:
  void Add() override {
    const KIVITypeDictionary_var dictionary = KIVGlobalFunctions::GetTypeDictionary();
    const KIVIType_var integer = KIVParmDictionary::GetType(KIVParmDictionary::IntegerType);
    // No access is defined here under the name "Missing", so "Age" is declared but can be neither
    // read nor written.
    const KIVListValKIVAttributeInfos ofMachine{{integer, "Age", "Years", 0, 0, 1, "Missing"}};
    const KIVListValKIVAttributeInfos ofPump{{integer, "Age", "Years", 0, 0, 1, "Missing"},
                                             {integer, "Flow", "Litres", 0, 0, 1, "FlowAccess"}};
    // "Machine" is put in no package, so a search in "Plant" misses it while a search in any
    // package finds it.
    const KIVIType_var machine = dictionary->CreateType("Machine", "A machine", {}, &ofMachine);
    // Needs a dictionary without these names: for a taken name the handle is empty, and
    // `AddTypeToPackage` would answer E_INVALIDARG.
    const KIVIType_var pump = dictionary->CreateType("Pump", "A pump", machine, &ofPump);
    EXPECT_EQ(dictionary->AddTypeToPackage(pump, "Plant"), S_OK);
    EXPECT_EQ(dictionary->AddSignatureToPackage(KIVParmDictionary::CreateEvent("Leak"), "Plant"),
              S_OK);
  }
};

KIV_DEFINE_CLASS(TestTypeLibrary, KIVBaseUnknown, KIVCodeExtension, "PlantLibrary")
KIV_TIE(KIVIAddTypeLibrary, TestTypeLibrary)

namespace {

using testing::ElementsAre;

struct Listener final : KIVIInstanceListener {
  HRESULT SpecificEvent(const KIVIInstance_var&, const KIVBaseUnknown_var& signature,
                        const KIVListValKIVBaseUnknown_var& arguments) override {
    // Notes the event's name and its number of arguments: "Leak" sent with one argument becomes
    // "Leak1".
    heard.Append(KIVICkeSignature_var(signature)->Name() + std::to_string(arguments.Size()));
    return answer;
  }
  HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString& name,
                           const KIVIValue_var& value) override {
    heard.Append(name + "=" + value->AsString());
    return answer;
  }

  KIVListValKIVUnicodeString heard;
  // Returned from both callbacks, so that a test can play a failing listener.
  HRESULT answer = S_OK;
};

struct Plant : testing::Test {
  // The members below are initialized before this body runs, so the pump exists before the library
  // has declared its type.
  Plant() { EXPECT_EQ(KIVParmDictionary::LoadLibrary("PlantLibrary"), S_OK); }

  const KIVITypeDictionary_var dictionary = KIVGlobalFunctions::GetTypeDictionary();
  const KIVICkeParmFactory_var factory = KIVParmDictionary::GetVolatileFactory();
  const KIVIInstance_var pump = KIVNew<TestPump>();
};

TEST_F(Plant, ALibraryFillsTheDictionary) {
  EXPECT_EQ(KIVParmDictionary::LoadLibrary("NoSuchLibrary"), E_FAIL);
  // "Plant" was declared when the library added to it. Declaring it again must not list it twice.
  dictionary->DeclarePackage("Plant", {});
  EXPECT_THAT(*std::unique_ptr<KIVListValKIVUnicodeString>(dictionary->ListPackages()),
              ElementsAre("Basic", "Plant"));
  EXPECT_EQ(dictionary->ListPackageMembers("Garden"), nullptr);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> members(
      dictionary->ListPackageMembers("Plant"));
  ASSERT_EQ(members->Size(), 2);
  // Lists count from 1, so this is the second member added, after the type "Pump".
  EXPECT_EQ(KIVICkeSignature_var((*members)[2])->Name(), "Leak");

  KIVIType_var type;
  EXPECT_EQ(dictionary->FindType("Machine", "Plant", type.Out()), E_FAIL);
  EXPECT_EQ(dictionary->FindType("Machine", "", type.Out()), S_OK);
  ASSERT_EQ(dictionary->FindType("Pump", "Plant", type.Out()), S_OK);
  EXPECT_EQ(type->SuperType()->NLSName(), "A machine");
  // The name is taken, so no second type is made.
  EXPECT_EQ(dictionary->CreateType("Pump", "", {}, nullptr), nullptr);
}

TEST_F(Plant, TheSupportedTypesListEachAttributeOnce) {
  KIVListValKIVIType_var types;
  ASSERT_EQ(pump->ListSupportedTypes(types), S_OK);
  ASSERT_EQ(types.Size(), 2);
  KIVListValKIVAttributeInfos attributes;
  // All types fill the same list. "Age" is declared by both, yet must appear once, which leaves
  // "Age" and "Flow".
  for (const KIVIAttributesDescription_var type : types) EXPECT_EQ(type->List(&attributes), S_OK);
  ASSERT_EQ(attributes.Size(), 2);
  EXPECT_EQ(attributes[1].Name(), "Age");

  const KIVIAttributesDescription_var description(types[1]);
  KIVAttributeInfos* copy = nullptr;
  ASSERT_EQ(description->FindByNLSName("Litres", copy), S_OK);
  // The caller owns the copy. It is deleted at the end of this line, so the pointer must not be
  // used until the next search sets it.
  EXPECT_EQ(std::unique_ptr<KIVAttributeInfos>(copy)->Name(), "Flow");
  // "Litres" is the name shown to the user, not the internal one. A failed search also sets the
  // pointer to null.
  EXPECT_EQ(description->FindByName("Litres", copy), E_FAIL);
  EXPECT_EQ(copy, nullptr);
}

TEST_F(Plant, AnEmptyEntryAmongTheSupportedTypesDoesNotStopAWrite) {
  struct OddPump final : TestPump {
    HRESULT ListSupportedTypes(KIVListValKIVIType_var& types) override {
      const HRESULT result = TestPump::ListSupportedTypes(types);
      // Two empty handles follow the real types. The write must still succeed, and the listener
      // must hear it once.
      types.Append(KIVIType_var());
      types.Append(KIVIType_var());
      return result;
    }
  };
  const KIVIInstance_var odd = KIVNew<OddPump>();
  const auto listener = KIVNew<Listener>();
  ASSERT_EQ(odd->AddInstanceListener(listener), S_OK);
  EXPECT_EQ(odd->SetValue("Flow", factory->CreateInteger("", 8)), S_OK);
  EXPECT_THAT(listener->heard, ElementsAre("Flow=8"));
}

TEST_F(Plant, AttributesGoThroughTheirAccessAndOnlyAWriteIsTold) {
  const auto listener = KIVNew<Listener>();
  ASSERT_EQ(pump->AddInstanceListener(listener), S_OK);

  EXPECT_EQ(pump->SetValue("Flow", factory->CreateInteger("", 8)), S_OK);
  // A text that is no integer is refused: the flow stays 8 and the listener hears nothing.
  EXPECT_EQ(pump->SetValue("Flow", factory->CreateString("", "much")), E_FAIL);
  EXPECT_EQ(pump->GetValue("Flow")->AsInteger(), 8);
  // "Age" is declared without a working access, "Colour" is not declared at all; both fail in the
  // same way.
  for (const char* name : {"Age", "Colour"}) {
    EXPECT_EQ(pump->SetValue(name, factory->CreateInteger("", 1)), E_FAIL);
    EXPECT_EQ(pump->GetValue(name), nullptr);
  }

  EXPECT_EQ(pump->RemoveInstanceListener(listener), S_OK);
  // The write works without a listener too. The 9 is missing from the list below because the
  // listener has left.
  EXPECT_EQ(pump->SetValue("Flow", factory->CreateInteger("", 9)), S_OK);
  EXPECT_THAT(listener->heard, ElementsAre("Flow=8"));
}

TEST_F(Plant, AnEventReachesEachListenerOnceEvenAfterAFailure) {
  const auto everywhere = KIVNew<Listener>(), ofMachines = KIVNew<Listener>();
  const KIVIListenedType_var machine = KIVParmDictionary::GetType("Machine");
  // The same listener is added at three places: the pump, its type and the super type. It must
  // still hear the event once.
  ASSERT_EQ(pump->AddInstanceListener(everywhere), S_OK);
  ASSERT_EQ(KIVIListenedType_var(pump->Type())->AddInstanceListener(everywhere), S_OK);
  ASSERT_EQ(machine->AddInstanceListener(everywhere), S_OK);
  ASSERT_EQ(machine->AddInstanceListener(ofMachines), S_OK);

  everywhere->answer = E_PENDING;
  // The failure of `everywhere` becomes the result, but `ofMachines` is called all the same.
  EXPECT_EQ(pump->AdviseSpecificEvent(KIVParmDictionary::CreateEvent("Leak"), {pump}), E_PENDING);
  EXPECT_THAT(everywhere->heard, ElementsAre("Leak1"));
  EXPECT_THAT(ofMachines->heard, ElementsAre("Leak1"));
}

TEST_F(Plant, AFunctionRunsWithItsDeclaredArguments) {
  const KIVICkeSignature_var flowOf = KIVParmDictionary::CreateFunction(
      "FlowOf", KIVParmDictionary::IntegerType,
      [](const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result, KIVBaseUnknown*) {
        // Arguments arrive as parameters, so the pump is taken out of the first one with
        // `AsObject`.
        const KIVIInstance_var object = KIVICkeParm_var(arguments[1])->AsObject();
        EXPECT_EQ(result->Valuate(object->GetValue("Flow")), S_OK);
      });
  flowOf->AddArgument(KIVParmDictionary::CreateArg("", pump->Type(), KIVCkeArg::In));

  const KIVICkeParm_var result = factory->Create(flowOf->ReturnType(), "");
  // One argument is declared and none is given, so the call is refused before the evaluator runs.
  EXPECT_EQ(flowOf->Evaluate({}, result), E_INVALIDARG);
  EXPECT_EQ(flowOf->Evaluate({factory->CreateObject("", pump)}, result), S_OK);
  // The fixture makes a new pump for each test, so the flow still has its initial 5.
  EXPECT_EQ(result->AsInteger(), 5);
}

}  // namespace
