/*
 * Tests how an assembly handles its coordinate systems: the update that constrains a slave to the
 * master of the same name, the product calls that name internal masters and slaves, and the
 * command that lists, inserts and creates such parts. TestPlacer takes the application's place:
 * Update calls back its CreateConstraint, which records the pair and returns the result that the
 * test has set. The fixture supplies a running application, an empty assembly named Line and a
 * part with three published planes. Instance names matter throughout, because MASTER_A and SLAVE_A
 * are matched by their common ending.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVObject.h"
#include "product/connectors/KIVPrdCoordSystem.h"
#include "product/interfaces/KIVICSCmdModel.h"
#include "product/interfaces/KIVICSConnection.h"
#include "product/interfaces/KIVICSProduct.h"
#include "product/interfaces/KIVIPSCoordinateSystem.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;
using testing::IsEmpty;

/// The application's side: writes down the constraints that it is asked for.
class TestPlacer final : public KIVPrdCoordSystem, public KIVICSProduct {
  KIV_CLASS(TestPlacer)

 public:
  HRESULT Update() override { return KIVPrdCoordSystem::Update(); }
  HRESULT SetStatus(int status) override { return KIVPrdCoordSystem::SetStatus(status); }

  // Runs once for each pair of planes, so a full match of two systems leaves three equal entries
  // in `asked`. The plane at index 1 belongs to the master and the one at index 2 to the slave.
  HRESULT CreateConstraint(KIVListValKIVBaseUnknown_var& planes, KIVIProduct* product) override {
    const auto ownerOf = [&](int i) {
      return NameOf(KIVIConnector_var(planes[i])->GiveAssociatedConnectable());
    };
    asked.push_back(ownerOf(1) + " " + ownerOf(2));
    // Made here because the check needs a connection that is created while Update is running.
    const KIVICSConnection_var connection(
        product->GetDiscipline("ASMGEOMETRY", true)->CreateConnection("", nullptr, nullptr));
    EXPECT_TRUE(connection->IsCSConnection());
    return answer;
  }

  std::vector<std::string> asked;
  // Handed back to Update. A failure ends the attempt at the first plane pair, yet Update itself
  // still succeeds.
  HRESULT answer = S_OK;
};

KIV_DEFINE_CLASS(TestPlacer, KIVPrdCoordSystem, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVICSProduct, TestPlacer)

namespace {

KIV_var<TestPlacer> PlacerOf(const KIVIProduct_var& product) { return KIVICSProduct_var(product); }

struct CoordinateSystems : testing::Test {
  // One connector is published under all three names. That is enough, since the tests compare only
  // the owners of the planes and never their positions.
  static TestPart NewSystem(const char* partNumber) {
    const TestPart part(partNumber);
    const KIVIConnector_var plane = part.Root()->AddConnector(part.AddBox(1, 1, 1), nullptr);
    for (const char* name : {"Plan1", "Plan2", "Plan3"}) {
      KIVIPrdObjectPublisher_var(part.Root())->Publish(name, plane);
    }
    return part;
  }

  static KIVIProduct_var Add(const KIVIProduct_var& father, const TestPart& part,
                             const char* name) {
    const KIVIProduct_var component = TestAssembly::Add(father, part);
    Must(component->SetPrdInstanceName(name));
    return component;
  }

  // Members are destroyed in reverse order, so the application outlives the assembly and the part.
  TestApplication application;
  TestAssembly line{"Line"};
  const TestPart base = NewSystem("Base");
};

TEST_F(CoordinateSystems, AnUpdateConstrainsEachMatchedSlaveOnce) {
  TestAssembly pump("Pump");
  Add(line.Root(), base, "MASTER_A");
  Add(pump.Root(), NewSystem("Foot"), "SLAVE_A");
  // There is no MASTER_B, so this flagged slave must never show up in the record.
  Add(pump.Root(), NewSystem("Side"), "SLAVE_B");
  line.Add(line.Root(), pump);
  line.Add(line.Root(), pump);  // Its slaves are not flagged.
  for (const char* slave : {"Pump.1/SLAVE_A", "Pump.1/SLAVE_B"}) {
    EXPECT_EQ(KIVIPSCoordinateSystem_var(line.Find(slave))->SetSlaveFlag(true), S_OK);
  }

  const auto placer = PlacerOf(line.Root());
  // The failed attempt stops after one request. The next update asks for all three planes, but is
  // undone, so the third asks for three again. The fourth finds the slave constrained and asks for
  // none.
  const struct {
    HRESULT answer;
    std::size_t constraints;
    bool isUndone = false;
  } updates[] = {{E_FAIL, 1}, {S_OK, 3, true}, {S_OK, 3}, {S_OK, 0}};
  for (const auto& update : updates) {
    placer->answer = update.answer;
    application.Do([&] { Must(placer->Update()); });
    if (update.isUndone) line.Undo();
    // The exchange empties the record, so each row counts only its own requests.
    EXPECT_EQ(std::exchange(placer->asked, {}),
              std::vector<std::string>(update.constraints, "MASTER_A SLAVE_A"));
  }
  // Outside an update, the query that new connections rely on has to fail.
  EXPECT_EQ(KIVPrdCoordSystem::IsCSConnection(), E_FAIL);
}

TEST_F(CoordinateSystems, ASlaveWithoutAllPlanesIsNotConstrainedByTheOthers) {
  const TestPart foot = NewSystem("Foot");
  // The slave now lacks one of its three planes, while the master still has them all. The two
  // pairs that remain must not be constrained either.
  ASSERT_EQ(KIVIPrdObjectPublisher_var(foot.Root())->Unpublish("Plan2"), 1);
  TestAssembly pump("Pump");
  Add(line.Root(), base, "MASTER_A");
  Add(pump.Root(), foot, "SLAVE_A");
  line.Add(line.Root(), pump);
  Must(KIVIPSCoordinateSystem_var(line.Find("Pump.1/SLAVE_A"))->SetSlaveFlag(true));
  const auto placer = PlacerOf(line.Root());
  application.Do([&] { Must(placer->Update()); });
  EXPECT_THAT(placer->asked, IsEmpty());
  // Starts at 0, so that the 1 expected below can only come from the call.
  int status = 0;
  Must(PlacerOf(line.Find("Pump.1/SLAVE_A"))->GetStatus(status));
  EXPECT_EQ(status, 1);  // it was tried
}

TEST_F(CoordinateSystems, MastersAndTheOneSlaveGetTheFirstFreeName) {
  const auto placer = PlacerOf(line.Root());
  const auto add = [&] { return KIVIPSCoordinateSystem_var(line.Add(line.Root(), base)); };
  const KIVIPSCoordinateSystem_var first = add();
  EXPECT_EQ(placer->AddInternalMaster(first), E_FAIL);  // It is no coordinate system yet.
  Must(first->SetName("A"));
  // The component lies under Line, so the root of the base part has to refuse it.
  EXPECT_EQ(PlacerOf(base.Root())->AddInternalMaster(first), E_FAIL);

  Must(placer->AddInternalMaster(first));
  Must(placer->AddInternalMaster(add()));
  Must(placer->SetInternalSlave(add()));
  // A product takes one internal slave. The refused component stays in the assembly under its
  // default name, which is why a fourth child starting with "Base." is expected.
  EXPECT_EQ(placer->SetInternalSlave(add()), E_FAIL);
  EXPECT_THAT(ChildNamesOf(line.Root()),
              ElementsAre("MASTER_.1", "MASTER_.2", "SLAVE_.1", testing::StartsWith("Base.")));
  // The call takes a list pointer by reference. Pointing it at the local list beforehand makes the
  // call fill that list.
  KIVListValKIVBaseUnknown_var masters, *list = &masters;
  Must(placer->ListInternalMasters(list));
  // The master added last is listed first.
  EXPECT_THAT(masters, ElementsAre(line.Find("MASTER_.2"), first));
}

TEST_F(CoordinateSystems, TheCommandListsInsertsAndCreatesThem) {
  const TemporaryFolder folder;
  const TestPart pattern = NewSystem("Pattern");
  pattern.Save(folder);
  Add(line.Root(), base, "MASTER_A");
  const auto command = KIVInstantiate<KIVICSCmdModel>("CSCmd");
  // The same call succeeds further down. It fails here because the command finds its sources by
  // the names that ListNames has collected.
  EXPECT_EQ(command->InsertUnder(line.Root(), "A", PrdCSSlave, "A"), E_FAIL);

  KIVListValKIVUnicodeString names;
  Must(command->ListNames(names));
  EXPECT_THAT(names, ElementsAre("A"));
  // The second argument becomes the ending of the instance name and the last one picks the source,
  // so this adds SLAVE_A as an instance of Base.
  Must(command->InsertUnder(line.Root(), "A", PrdCSSlave, "A"));
  // A repeat would give two components the name SLAVE_A.
  EXPECT_EQ(ErrorKeyOf(command->InsertUnder(line.Root(), "A", PrdCSSlave, "A")), "ProductERR_824");
  EXPECT_EQ(command->InsertUnder(line.Root(), "X", PrdCSNeither, "A"), E_FAIL);

  Must(command->SetTemplate(pattern.Path()));
  Must(command->CreateAndInsert(line.Root(), "Deck", "B", PrdCSMaster));
  EXPECT_EQ(line.Dump(), "Line\n  MASTER_A (Base)\n  SLAVE_A (Base)\n  MASTER_B (Deck)\n");

  // Counted first to show that the refused creation leaves no additional document open.
  const int openDocuments = KIVSession::GetPtrSession()->GetDocuments().Size();
  EXPECT_EQ(ErrorKeyOf(command->CreateAndInsert(line.Root(), "Deck", "C", PrdCSMaster)),
            "ProductERR_34");
  EXPECT_EQ(KIVSession::GetPtrSession()->GetDocuments().Size(), openDocuments);
  // Only creating a second Deck is refused. Inserting the existing one again under another name
  // works, and it is still listed once.
  Must(command->InsertUnder(line.Root(), "C", PrdCSMaster, "Deck"));
  Must(command->ListNames(names));
  EXPECT_THAT(names, ElementsAre("A", "Deck"));
}

}  // namespace
