// What one product answers: its reference, the component that shows it elsewhere, its names and
// what it owns.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVNamingReference.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIReferenceDocument.h"
#include "product/interfaces/KIVITorvelSequence.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A plant with two lines, each with two pumps, each with a bolt.
class Product : public testing::Test {
 protected:
  Product() {
    pump.Add(pump.Root(), "Bolt");
    for (int i = 0; i < 2; ++i) line.Add(line.Root(), pump);
    for (int i = 0; i < 2; ++i) plant.Add(plant.Root(), line);
  }

  TestApplication application;
  TestAssembly plant{"Plant"}, line{"Line"}, pump{"Pump"};
};

TEST_F(Product, IsAReferenceAnInstanceOrAStartUp) {
  const KIVIProduct_var copy = plant.Find("Line.2/Pump.1");
  EXPECT_EQ(copy->IsReference(), E_FAIL);
  EXPECT_EQ(copy->GetReferenceProduct(), pump.Root());
  EXPECT_EQ(copy->GetFatherProduct(), plant.Find("Line.2"));
  EXPECT_EQ(KIVIReferenceDocument_var(copy)->GetDocument(), pump.Document());
  EXPECT_EQ(pump.Root()->IsReference(), S_OK);
  EXPECT_EQ(pump.Root()->GetReferenceProduct(), pump.Root());

  const KIVIProduct_var startUp = PrdStartUp<ASMPRODUCT>();
  // Asked twice, so that an answer remembered from the first round is checked as well. A start-up
  // gives E_INVALIDARG, which tells it from an instance with its E_FAIL.
  for (int asked = 0; asked < 2; ++asked) {
    EXPECT_EQ(startUp->GetReferenceProduct(), startUp);
    EXPECT_EQ(startUp->IsReference(), E_INVALIDARG);
  }
}

TEST_F(Product, ReferencesThatNameEachOtherAreNeither) {
  const KIVISpecAttrAccess_var a(pump.Root()), b(pump.Find("Bolt.1")->GetReferenceProduct());
  Must(a->SetSpecObject(a->GetAttrKey("_RefProduct"), b));
  Must(b->SetSpecObject(b->GetAttrKey("_RefProduct"), a));
  EXPECT_EQ(pump.Root()->IsReference(), S_OK);  // known from before

  // The answer above came from a remembered flag. With both flags reset it is worked out from the
  // attributes, which lead from a to b and back to a without reaching a reference.
  KIVProductExtCalls_var(a)->ResetReferenceFlag();
  KIVProductExtCalls_var(b)->ResetReferenceFlag();
  EXPECT_EQ(pump.Root()->IsReference(), E_FAIL);
  EXPECT_EQ(KIVProductExtCalls_var(a)->GetReferenceFlag(), PrdFlagInstanceWithoutReference);
}

TEST_F(Product, FindsItsCounterpartAlsoWhereNoCopyExistsYet) {
  const KIVIProduct_var bolt = pump.Find("Bolt.1");
  // Keep this ahead of the Find below, which walks down the same path and could create the copy
  // first. Both pumps of Line.2 have a bolt; the one in Pump.1 is taken.
  const KIVIProduct_var deep = bolt->FindInstance(plant.Find("Line.2"));
  EXPECT_EQ(deep, plant.Find("Line.2/Pump.1/Bolt.1"));

  // The ancestor decides where the counterpart is sought. Below Line.1/Pump.2 the bolt there
  // answers for the one in Line.2/Pump.1, as both show the same bolt of the pump. The pump's root
  // has none below Pump.1, which is itself its counterpart, and the pump contains nothing of the
  // line.
  const struct {
    const char* what;
    KIVIProduct_var product, ancestor, found;
  } cases[] = {
      {"below the ancestor already", deep, plant.Root(), deep},
      {"back to the design", deep, pump.Root(), bolt},
      {"half way back", deep, line.Root(), line.Find("Pump.1/Bolt.1")},
      {"across", deep, plant.Find("Line.1/Pump.2"), plant.Find("Line.1/Pump.2/Bolt.1")},
      {"of a reference", pump.Root(), plant.Root(), plant.Find("Line.1/Pump.1")},
      {"not below itself", pump.Root(), line.Find("Pump.1"), nullptr},
      {"foreign", line.Find("Pump.1"), pump.Root(), nullptr},
      {"no ancestor", bolt, nullptr, nullptr},
  };
  for (const auto& c : cases) EXPECT_EQ(c.product->FindInstance(c.ancestor), c.found) << c.what;
}

TEST_F(Product, ThePartNumberIsThatOfTheReferenceAndARefusalFreesNothing) {
  const KIVIProduct_var bolt = plant.Find("Line.1/Pump.1/Bolt.1");
  const auto isFree = [&](const char* partNumber) {
    return PrdTestUniquePartNumberInContainer(pump.Container(), partNumber) == S_OK;
  };
  // Set on an occurrence deep in the plant, the number lands on the bolt's reference, while the
  // instance name Bolt.1 stays. The old number is free until the undo.
  application.Do([&] { bolt->SetPartNumber("Screw"); });
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1 (Screw)\n");
  EXPECT_TRUE(isFree("Bolt"));
  pump.Undo();

  for (const char* refused : {"", "M6:20"}) bolt->SetPartNumber(refused);
  EXPECT_EQ(bolt->GetPartNumber(), "Bolt");
  // A refused number must neither release the one in use nor be reserved itself. Screw is free
  // again through the undo.
  EXPECT_FALSE(isFree("Bolt"));
  EXPECT_TRUE(isFree("M6:20"));
  EXPECT_TRUE(isFree("Screw"));
}

TEST_F(Product, AnInstanceNameIsUniqueAndShowsInEveryPath) {
  const KIVIProduct_var copy = plant.Find("Line.2/Pump.1");
  EXPECT_TRUE(FAILED(KIVIAProduct_var(copy)->SetName("Pump.2")));
  // Renaming the pump in Line.2 renames it in the line's own document, so Line.1 shows Spare too.
  // Pump.2 was refused because a sibling has that name.
  Must(KIVIAProduct_var(copy)->SetName("Spare"));

  const auto path = plant.Find("Line.1/Spare/Bolt.1")->GetNamingReference();
  EXPECT_EQ(KIVNamingReference_var::Adopt(path)->GetPath(), "Plant/Line.1/Spare/Bolt.1/");
}

TEST_F(Product, OnlyLackOfMemoryEndsAVisit) {
  struct Visitor : KIVVisitorAdapter {
    HRESULT Visit(const KIVBaseUnknown_var& child) override {
      names.push_back(NameOf(child));
      return names.size() == 1 ? E_FAIL : E_OUTOFMEMORY;
    }
    std::vector<std::string> names;
  } visitor;
  // The third pump is there to be left out: E_FAIL at Pump.1 lets the visit go on, E_OUTOFMEMORY
  // at Pump.2 ends it before Pump.3.
  line.Add(line.Root(), pump);
  KIVIProductContext_var(line.Root())->VisitChildren(&visitor);
  EXPECT_THAT(visitor.names, testing::ElementsAre("Pump.1", "Pump.2"));
}

TEST_F(Product, ADisciplineIsMadeOnceOnTheReference) {
  const KIVIProduct_var instance = line.Find("Pump.2");
  EXPECT_FALSE(instance->GetDiscipline("ASMGEOMETRY", 2));
  // What the instance answers has the instance as its father but refers to the one discipline
  // stored on the pump's root.
  const KIVISpecObject_var seen = instance->GetDiscipline("ASMGEOMETRY", 1);
  const KIVISpecObject_var stored = pump.Root()->GetDiscipline("ASMGEOMETRY", 0);
  ASSERT_TRUE(seen && stored);
  EXPECT_EQ(seen->GetFather(), instance);
  EXPECT_EQ(seen->GetReference(), stored);
  EXPECT_EQ(stored->GetName(), "Pump_geom");

  KIVIPrdDiscipline_var added;
  // The start-up decides, not the name: a second discipline from the same one is refused, one from
  // another is accepted. The instance then lists both, in a list the caller has to delete.
  EXPECT_EQ(pump.Root()->AddDiscipline("Second", stored->GetStartUp(), added), E_FAIL);
  EXPECT_EQ(pump.Root()->AddDiscipline("Wiring", PrdStartUp<ASMELECTRICAL>(), added), S_OK);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> all(instance->ListDisciplines());
  EXPECT_EQ(all->Size(), 2);
}

TEST_F(Product, HasOneConnectorForEachTarget) {
  const TestPart nut("Nut");
  const KIVILinkableObject_var box(nut.AddBox(1, 1, 1));
  const KIVIProduct_var product = nut.Root();
  EXPECT_FALSE(product->GetConnector(box));
  const KIVIConnector_var connector = product->AddConnector(box, nullptr);
  ASSERT_TRUE(connector);
  EXPECT_EQ(connector->GiveReferenceObject(), box);
  // The same target gives back the connector that exists, while a call without a target does not
  // get that one.
  EXPECT_EQ(product->AddConnector(box, nullptr), connector);
  EXPECT_NE(product->AddConnector(nullptr, nullptr), connector);
}

TEST(LinkableProduct, AnswersWithTheFirstIdentityThatDataManagementGave) {
  const TestAssembly line("Line");
  const KIVILinkableObject_var product(line.Root());
  EXPECT_EQ(product->GetLocatorType().length(), 0);
  Must(KIVITorvelSequence_var(product)->SetIdentity(KIVBytesOf("4711"), KIVBytesOf("A")));
  // This call succeeds too, yet the answers below keep to 4711 and A. The locator type, of length
  // 0 before, is filled once an identity is set.
  Must(KIVITorvelSequence_var(product)->SetIdentity(KIVBytesOf("4712"), KIVBytesOf("B")));

  _SEQUENCE_octet identifier;
  unsigned char isForeign = 0;
  Must(product->GetIdentifier(identifier, isForeign));
  EXPECT_EQ(KIVViewOf(identifier), "4711");
  EXPECT_TRUE(isForeign);
  EXPECT_EQ(KIVViewOf(product->GetAdditionalInfos()), "A");
  EXPECT_EQ(KIVViewOf(product->GetLocatorType()), "TORVLR4");
  EXPECT_EQ(product->GetDocument(), line.Document());
}

}  // namespace
