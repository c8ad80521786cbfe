/*
 * Checks what may be put into an assembly and with which error key the rest is turned away. The
 * fixture nests three assemblies, and the tests either only ask, through Refusal, or really add
 * and replace components. Circles, equal part numbers and the rules of safe save are covered, the
 * last with a RecordingDataManager whose modes are set per document. Small extension classes let a
 * product pose as managed data as soon as a test defines a property on it, and a listener records
 * the events that user rules receive.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/testing/RecordingDataManager.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIZLCDataObject.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;

namespace {

// Only asks and inserts nothing. The father comes first, so Refusal(pump, line) is about putting
// Line into Pump. A permitted insertion reads "no failure".
std::string Refusal(const KIVIProduct_var& father, const KIVIProduct_var& product) {
  return ErrorKeyOf(KIVPrdDocServices::IsInsertPossible(father, product, 0));
}

/// A user's rule on all products. It records the events, and a test can have it react to a
/// validation.
struct Rule : KIVIInstanceListener {
  static KIV_var<Rule> Add() {
    const auto rule = KIVNew<Rule>();
    Must(KIVIListenedType_var(KIVParmDictionary::GetType("Product"))->AddInstanceListener(rule));
    return rule;
  }

  HRESULT SpecificEvent(const KIVIInstance_var& instance, const KIVBaseUnknown_var& signature,
                        const KIVListValKIVBaseUnknown_var& arguments) override {
    const std::string event = KIVICkeSignature_var(signature)->Name().ConvertToChar();
    // Lists count from one, so the index Size() is the last argument. An entry reads event,
    // instance, argument, as in "ValidateInsertion Line Skid". It is written before validate runs,
    // so it is kept even if that throws.
    events.push_back(event + " " + NameOf(instance) + " " + NameOf(arguments[arguments.Size()]));
    if (validate && event == "ValidateInsertion") validate();
    return S_OK;
  }
  HRESULT AttributeChanged(const KIVIInstance_var&, const KIVUnicodeString&,
                           const KIVIValue_var&) override {
    return S_OK;
  }

  std::vector<std::string> events;
  std::function<void()> validate;
};

/// To the data-management side, a product with the property "Managed" is the root of its data.
class ManagedRoot final : public KIVIPDMObject, public KIVIPDMId {
  KIV_CLASS(ManagedRoot)

 public:
  // The condition of the tie below. A product answers to the interface only with the property
  // defined, so a test can switch on a single product.
  static int IsOne(KIVBaseUnknown* product) {
    return KIVIProperty_var(product)->is_property_defined("Managed");
  }

  HRESULT GetIdentifier(KIVIPDMId*& identifier) override {
    // The object is its own identifier. Detach gives up the reference of the smart pointer, which
    // passes to the caller.
    identifier = KIVIPDMId_var(this).Detach();
    return S_OK;
  }
  HRESULT GetKind(KIVUnicodeString& kind) override { return kind = "TorvelRoot", S_OK; }
  HRESULT GetBytes(_SEQUENCE_octet&) override { return E_FAIL; }
  HRESULT Reserved1() override { return E_FAIL; }
  HRESULT Reserved2() override { return E_FAIL; }
  HRESULT Reserved3() override { return E_FAIL; }
};
KIV_DEFINE_CLASS(ManagedRoot, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIPDMObject, ManagedRoot, ManagedRoot::IsOne)

/// A product with the property "Data" carries the extension of the data-management side.
class DataCarrier final : public KIVIOsmExtendable, public KIVIZLCDataObject {
  KIV_CLASS(DataCarrier)

 public:
  static int IsOne(KIVBaseUnknown* product) {
    return KIVIProperty_var(product)->is_property_defined("Data");
  }

  // Answers for this one start-up, in exactly this spelling, and is itself the extension that it
  // hands out.
  HRESULT GetExtension(const char* startUp, const IID& iid, void** out) override {
    if (std::string_view(startUp) != "`ZLCDataObject`@`PDMData.feat`") return E_FAIL;
    return QueryInterface(iid, out);
  }
  HRESULT ListExtensions(const IID&, KIVListValKIVBaseUnknown_var*&) override { return E_FAIL; }
};
KIV_DEFINE_CLASS(DataCarrier, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIOsmExtendable, DataCarrier, DataCarrier::IsOne)
KIV_TIE_IF(KIVIZLCDataObject, DataCarrier, DataCarrier::IsOne)

class ManagedData final : public KIVIZLCDataObject {
  KIV_CLASS(ManagedData)
};
// Tied without a condition, unlike the classes above, and to the type that a test defines in its
// own catalog. So an extension created from that catalog counts as managed data without any
// property.
KIV_DEFINE_CLASS(ManagedData, KIVBaseUnknown, KIVDataExtension, "ZLCDataObject")
KIV_TIE(KIVIZLCDataObject, ManagedData)

/// Line uses Skid, which uses Pump.
struct InsertionCheck : testing::Test {
  InsertionCheck() {
    skid.Add(skid.Root(), pump);
    line.Add(line.Root(), skid);
  }

  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line{"Line"}, skid{"Skid"}, pump{"Pump"};
};

TEST_F(InsertionCheck, FindsACircleThroughADocumentThatArrivedAfterItsUsers) {
  line.Save(folder);
  for (const bool wasMissing : {true, false}) {
    SCOPED_TRACE(wasMissing ? "missing" : "not loaded");
    CloseAllDocuments();
    if (wasMissing) {
      // The file is away only while the line is opened. Afterwards it is back in its place, but
      // the line was loaded without it.
      std::filesystem::rename(folder.Path() / "Pump.KIVProduct", folder.Path() / "away");
      TestAssembly::Open(line.Path());
      std::filesystem::rename(folder.Path() / "away", folder.Path() / "Pump.KIVProduct");
    } else {
      const KIVNoLoadScope noLoad;
      TestAssembly::Open(line.Path());
      // The skid is opened too, so its use of the pump can be known although the pump itself is
      // not loaded. The next test leaves out even the skid.
      TestAssembly::Open(skid.Path());
    }
    TestAssembly::Open(pump.Path());
    EXPECT_EQ(Refusal(pump.Root(), line.Root()), "ProductERR_35");
  }
}

TEST_F(InsertionCheck, FindsACircleThroughADocumentThatIsNotLoadedYet) {
  line.Save(folder);
  CloseAllDocuments();
  {
    const KIVNoLoadScope noLoad;
    TestAssembly::Open(line.Path());
  }
  TestAssembly::Open(pump.Path());
  EXPECT_EQ(Refusal(pump.Root(), line.Root()), "ProductERR_35");
}

TEST_F(InsertionCheck, RulesHearOfAChangeAtTheReferenceOfTheFather) {
  const auto rule = Rule::Add();
  const TestPart bolt("Bolt");
  TestAssembly::Remove(line.Add(line.Find("Skid.1/Pump.1"), bolt));
  // The bolt is added at the instance Skid.1/Pump.1, yet the events must name the reference, Pump.
  // Other events may come as well, hence the superset.
  EXPECT_THAT(rule->events, testing::IsSupersetOf({"Insert Pump Bolt.1", "Remove Pump Bolt.1"}));
}

TEST_F(InsertionCheck, ChecksThatARuleStartsDoNotAskTheRulesAgain) {
  const auto rule = Rule::Add();
  std::vector<std::string> nested;
  // If these inner checks asked the rules again, this function would call itself without end. They
  // must still do the rest of their work and find the circle.
  rule->validate = [&] {
    nested.push_back(Refusal(line.Root(), pump.Root()));
    nested.push_back(Refusal(pump.Root(), line.Root()));
  };
  EXPECT_EQ(Refusal(line.Root(), skid.Root()), "no failure");
  EXPECT_THAT(nested, ElementsAre("no failure", "ProductERR_35"));

  // A rule that throws must not leave the rules switched off, so the check after it has to be
  // recorded again.
  rule->validate = [] { KIVInputError("broken", "test").raise(); };
  EXPECT_THROW(Refusal(line.Root(), skid.Root()), KIVThrownError);
  rule->validate = nullptr;
  EXPECT_EQ(Refusal(line.Root(), skid.Root()), "no failure");
  EXPECT_THAT(rule->events, testing::Each("ValidateInsertion Line Skid"));
  // Three outer checks, the throwing one included. The two nested ones add nothing.
  EXPECT_EQ(rule->events.size(), 3u);
}

TEST_F(InsertionCheck, SafeSaveKeepsAHostedDocumentOutOfAFileAndAManagedRootInItsPlace) {
  const TestAssembly hosted("Hosted");
  RecordingDataManager manager;
  manager.persistencyModes[hosted.Document()] = 2;
  const KIVIAProducts_var components(line.Root());
  const KIVIAProduct_var old(line.Find("Skid.1")), successor(hosted.Root());
  const std::string before = line.Dump();
  KIVIAProduct_var made;
  EXPECT_EQ(ErrorKeyOf(components->AddComponent(successor, made.Out())), "ProductERR_998");
  EXPECT_EQ(ErrorKeyOf(components->ReplaceProduct(old, successor, 0, made.Out())),
            "ProductERR_998");

  // With this mode the line accepts the same successor as a further component, but not in the
  // place of the skid, which now counts as a managed root.
  manager.persistencyModes[line.Document()] = 4;
  KIVIProperty_var(old)->define_property("Managed", "yes");
  EXPECT_EQ(ErrorKeyOf(components->ReplaceProduct(old, successor, 0, made.Out())),
            "ProductERR_999");
  // Compared before the one call that succeeds, so it shows that the three refused ones changed
  // nothing.
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(components->AddComponent(successor, made.Out()), S_OK);
}

TEST_F(InsertionCheck, SafeSaveLetsManagedDataOnlyIntoAFileThatHasSome) {
  const TestAssembly valve("Valve"), extended("Extended");
  RecordingDataManager manager;
  const auto add = [](const TestAssembly& added, const TestAssembly& to) {
    KIVIAProduct_var made;
    return ErrorKeyOf(
        KIVIAProducts_var(to.Root())->AddComponent(KIVIAProduct_var(added.Root()), made.Out()));
  };
  // The valve carries its data through the property, the other assembly through a real extension
  // from the catalog. Both have to be recognised.
  KIVIProperty_var(valve.Root())->define_property("Data", "yes");
  EXPECT_EQ(add(valve, line), "ProductERR_1001");
  Must(KIVDefineCatalog("PDMData.feat", "startup ZLCDataObject"));
  Must(KIVIExtendable_var(extended.Root())
           ->ActivateExtension("ZLCDataObject@PDMData.feat", "PDMData", /*create=*/1));
  EXPECT_EQ(add(extended, line), "ProductERR_1001");

  KIVIProperty_var(line.Root())->define_property("Data", "yes");
  EXPECT_EQ(add(valve, line), "no failure");
  manager.persistencyModes[line.Document()] = 4;
  EXPECT_EQ(add(valve, line), "ProductERR_1001");
  // Of the four attempts only the third went through, when the line had data of its own and no
  // mode was set for it.
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Skid.1", "Valve.1"));
}

TEST_F(InsertionCheck, ADocumentThatBothUseHidesNoConflictBehindIt) {
  const TestAssembly coming("Coming"), impostor("Impostor");
  // The pump is already used by the line and comes before the impostor. A check that stopped at
  // the first document known to both sides would miss the part number that clashes later.
  coming.Add(coming.Root(), pump);
  coming.Add(coming.Root(), impostor);
  EXPECT_EQ(Refusal(line.Root(), coming.Root()), "no failure");

  impostor.Root()->SetPartNumber("Skid");
  EXPECT_EQ(Refusal(line.Root(), coming.Root()), "ProductERR_34");
  // The same clash is no refusal for this variant of the check.
  EXPECT_EQ(KIVPrdDocServices::IsInsertPossibleForNewPNConflictPanel(line.Root(), coming.Root(), 0),
            S_OK);
}

}  // namespace
