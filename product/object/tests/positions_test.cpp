// Positions, rigid and flexible assemblies, and the way back to where components stood at first.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIInitialPositionManager.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdRoots.h"
#include "product/testing/ForbiddenCommand.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;

KIVMathTransformation Shift(double x, double y, double z) { return {{}, {x, y, z}}; }

/// A quarter turn about z.
constexpr KIVMath3x3Matrix kTurn({0, 1, 0}, {-1, 0, 0}, {0, 0, 1});

KIVMathTransformation AbsPositionOf(const KIVIMovable_var& product) {
  KIVMathTransformation position;
  Must(product->GetAbsPosition(position));
  return position;
}

/// A line with two pumps, each with a bolt.
class Positions : public testing::Test {
 protected:
  Positions() {
    Place(pump.Add(pump.Root(), "Bolt"), 1, 0, 0);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  KIVIMovable_var Movable(const char* path) const { return line.Find(path); }
  KIVIBlockMovable_var Block(const char* path) const { return line.Find(path); }

  // A place is printed only where it differs from the identity, and relative to the father: a bolt
  // at 12 0 0 in the line, below a pump at 10 0 0, is listed at 2 0 0.
  static constexpr const char* kAsBuilt =
      "Line\n  Pump.1\n    Bolt.1 at 1 0 0\n  Pump.2\n    Bolt.1 at 1 0 0\n";

  // Members are destroyed in reverse order, so the assemblies go before the application, and the
  // folder with their files goes last.
  TemporaryFolder folder;
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"};
};

TEST_F(Positions, ComposeToTheRootAndAreToldInTheAxesOfAnyProduct) {
  // The pump's x axis now points along the line's y. The bolt at (1, 0, 0) in the pump turns to
  // (0, 1, 0) and shifts by 10 to (10, 1, 0). Seen from the second bolt, unturned at (1, 0, 0),
  // that is (9, 1, 0).
  Must(Movable("Pump.1")->SetPosition({kTurn, {10, 0, 0}}, nullptr));
  const KIVIMovable_var first = Movable("Pump.1/Bolt.1"), second = Movable("Pump.2/Bolt.1");
  EXPECT_EQ(AbsPositionOf(first), KIVMathTransformation(kTurn, {10, 1, 0}));
  EXPECT_EQ(first->GetPosition(second), KIVMathTransformation(kTurn, {9, 1, 0}));

  // Along the x of the turned pump, which is the y of the line.
  Must(Movable("Pump.2")->ApplyTransformation(Shift(5, 0, 0), Movable("Pump.1")));
  EXPECT_EQ(AbsPositionOf(second), Shift(1, 5, 0));
  EXPECT_EQ(KIVIMovable_var(line.Root())->SetPosition({}, first), E_FAIL);
}

TEST_F(Positions, AreStoredAsIsometriesAndReadAsTheIdentityWhenDamaged) {
  const KIVIMovable_var movable = Movable("Pump.1");
  Must(movable->SetPosition({{{2, 0, 0}, {0, 2, 0}, {0, 0, 2}}, {}}, nullptr));
  EXPECT_TRUE(movable->GetPosition(nullptr).IsIdentity());

  KIVISpecAttrAccess_var bag;
  KIVISpecAttrKey_var key;
  Must(KIVPrdModelServices::GetPositionAccess(movable, bag, key));
  // A whole position is twelve numbers, nine for the matrix and three for the translation. 11 is
  // one short and 13 one too many; a reader that simply took the first twelve of the 13 would give
  // a shift of (7, 7, 7), not the identity.
  const double numbers[13] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 7, 7, 7, 7};
  for (const int count : {11, 13}) {
    Must(bag->SetDoubleList(key, numbers, count));
    EXPECT_EQ(movable->GetPosition(nullptr), KIVMathTransformation());
  }
}

TEST_F(Positions, BelowARigidFatherAMoveReachesAllOccurrences) {
  // Off the origin, absolute and relative places differ: 12 in the line is 2 in the pump, and this
  // 2 must turn up under both pumps.
  Place(line.Find("Pump.2"), 10, 0, 0);
  const KIVIProduct_var other = line.Find("Pump.1/Bolt.1");
  const NotificationLog heard(other);
  application.Do([&] { Must(Movable("Pump.2/Bolt.1")->SetAbsPosition(Shift(12, 0, 0))); });
  EXPECT_EQ(line.Dump(),
            "Line\n  Pump.1\n    Bolt.1 at 2 0 0\n  Pump.2 at 10 0 0\n    Bolt.1 at 2 0 0\n");
  EXPECT_THAT(heard.Lines(), ElementsAre("KIVPrdMovedNotification Bolt.1"));
}

TEST_F(Positions, AMoveInAnAssemblyThatOneBelowHasPosedStaysInTheUpperOne) {
  pump.Add(pump.Root(), "Seal");
  // A place of its own for this seal makes Pump.2 flexible in the line. The plant then overrides
  // an override: 4 holds in the plant, 3 stays in the line, and Pump.1 still takes 0 from the
  // pump.
  Place(line.Find("Pump.2/Seal.1"), 0, 0, 3);
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVIMovable_var seal(plant.Find("Line.1/Pump.2/Seal.1"));
  Must(seal->SetAbsPosition(Shift(0, 0, 4)));
  EXPECT_EQ(AbsPositionOf(seal), Shift(0, 0, 4));
  EXPECT_EQ(AbsPositionOf(Movable("Pump.2/Seal.1")), Shift(0, 0, 3));
  EXPECT_EQ(AbsPositionOf(Movable("Pump.1/Seal.1")), Shift(0, 0, 0));
}

TEST_F(Positions, WhereNothingCanStandNothingIsPlaced) {
  // The zero column flattens space, so no rotation can be made from this matrix. The second case
  // has a good matrix but a translation that is not a number.
  const KIVMathTransformation flat(KIVMath3x3Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 0}), {});
  for (const KIVMathTransformation& place : {flat, Shift(std::nan(""), 0, 0)}) {
    EXPECT_EQ(ErrorKeyOf(Movable("Pump.1")->SetPosition(place, nullptr)), "ProductERR_833");
  }
  EXPECT_EQ(line.Dump(), kAsBuilt);
}

TEST_F(Positions, ARootThatIsMovedInItsOwnWindowStaysWhereItIsPlaced) {
  Must(KIVIMovable_var(pump.Root())->SetAbsPosition(Shift(5, 0, 0)));
  EXPECT_EQ(AbsPositionOf(pump.Root()), Shift(5, 0, 0));
  EXPECT_EQ(line.Dump(), kAsBuilt);
}

TEST_F(Positions, AnyComponentWithAPlaceOfItsOwnMakesItsAssemblyFlexible) {
  pump.Add(pump.Root(), "Seal");
  Place(line.Find("Pump.2/Seal.1"), 0, 0, 3);
  // One placed seal is enough. The bolt beside it now moves in the line alone, whereas below a
  // rigid Pump.2 the same call would change the pump.
  EXPECT_TRUE(Block("Pump.2")->IsSoft());
  Must(Movable("Pump.2/Bolt.1")->SetAbsPosition(Shift(2, 0, 0)));
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1 at 1 0 0\n  Seal.1\n");
}

TEST_F(Positions, AFlexibleAssemblyMovesItsOwnComponentsUntilItIsRigidAgain) {
  // Each Do is one step for undo, so turning flexible and moving the bolt are taken back
  // separately.
  application.Do([&] { Block("Pump.2")->MakeSoftAssembly(nullptr); });
  application.Do([&] { Must(Movable("Pump.2/Bolt.1")->SetAbsPosition(Shift(0, 0, 5))); });
  const char* const flexible =
      "Line\n  Pump.1\n    Bolt.1 at 1 0 0\n  Pump.2 flexible\n    Bolt.1 at 0 0 5\n";
  EXPECT_EQ(line.Dump(), flexible);
  line.Undo();
  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);
  line.Redo();
  line.Redo();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), flexible);

  application.Do([&] { Block("Pump.2")->MakeRigidAssembly(nullptr); });
  EXPECT_EQ(line.Dump(), kAsBuilt);
  line.Undo();
  EXPECT_EQ(line.Dump(), flexible);

  const KIVIPrdGhost_var bolt = line.Find("Pump.2/Bolt.1");
  Must(bolt->Deactivate());  // its place counts all the same
  // This has to come before MakeRigidAssembly. It hands 0 0 5 to the pump, so both pumps show it;
  // made rigid first, Pump.2 would fall back to 1 0 0 and nothing would be left to hand over.
  Block("Pump.2")->PropagatePosition();
  Block("Pump.2")->MakeRigidAssembly(nullptr);
  Must(bolt->Activate());
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Bolt.1 at 0 0 5\n  Pump.2\n    Bolt.1 at 0 0 5\n");
}

TEST_F(Positions, ARemovalThatIsNeverSavedLeavesNoPlaceInARigidAssembly) {
  // The second pass works on the documents the first one reopened, and finds the bolt again only
  // because its removal never reached the pump's file.
  for (const bool isOnlyComponent : {true, false}) {
    SCOPED_TRACE(isOnlyComponent);
    if (!isOnlyComponent) pump.Add(pump.Root(), "Seal");
    const std::string rigid = line.Dump();
    Place(line.Find("Pump.2/Bolt.1"), 0, 0, 5);
    line.Save(folder);
    application.Do([&] { TestAssembly::Remove(pump.Find("Bolt.1")); });
    const KIVIBlockMovable_var assembly = isOnlyComponent ? line.Find("Pump.2") : line.Root();
    application.Do([&] { assembly->MakeRigidAssembly(nullptr); });
    // Only the line is saved after the removal, so the pump's file still contains the bolt. Had
    // the line kept a place for the bolt it could no longer see, 0 0 5 would return on opening.
    Must(KIVDocumentServices::Save(line.Document()));
    const KIVUnicodeString file = line.Path(), pumpFile = pump.Path();
    CloseAllDocuments();
    pump = TestAssembly::Open(pumpFile);
    line = TestAssembly::Open(file);
    EXPECT_EQ(line.Dump(), rigid);
  }
}

TEST_F(Positions, FlexibilitySpreadsUpAndRigidityDown) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const std::string rigid = plant.Dump();
  // Line.1 must turn flexible too, or the plant could not hold a difference below it. Pump.1 is
  // not on the path to the change and stays rigid.
  KIVIBlockMovable_var(plant.Find("Line.1/Pump.2"))->MakeSoftAssembly(nullptr);
  EXPECT_EQ(plant.Dump(),
            "Plant\n  Line.1 flexible\n    Pump.1\n      Bolt.1 at 1 0 0\n"
            "    Pump.2 flexible\n      Bolt.1 at 1 0 0\n");
  EXPECT_EQ(line.Dump(), kAsBuilt);
  KIVIBlockMovable_var(plant.Find("Line.1"))->MakeRigidAssembly(nullptr);
  EXPECT_EQ(plant.Dump(), rigid);

  Block("Pump.2")->MakeSoftAssembly(nullptr);
  EXPECT_FALSE(Block("Pump.1")->IsLocal()) << "a reference has nothing to become flexible";
}

TEST_F(Positions, AnInactiveComponentTurnsFlexibleAndRigidWithItsAssembly) {
  pump.Add(pump.Root(), "Seal");
  // The bolt is switched off only while the assembly changes. Reopening makes the checks rest on
  // what was stored, not on what memory still holds.
  const auto withoutTheBolt = [&](void (KIVIBlockMovable::*make)(KIVIProduct*)) {
    Must(KIVIPrdGhost_var(pump.Find("Bolt.1"))->Deactivate());
    (Block("Pump.2").Get()->*make)(nullptr);
    Must(KIVIPrdGhost_var(pump.Find("Bolt.1"))->Activate());
    line.Reopen(folder);
  };
  withoutTheBolt(&KIVIBlockMovable::MakeSoftAssembly);
  EXPECT_TRUE(Block("Pump.2")->IsSoft());
  Place(line.Find("Pump.2/Bolt.1"), 0, 0, 5);
  // If the inactive bolt were passed over here, its 0 0 5 would survive and show after it is
  // switched on again.
  withoutTheBolt(&KIVIBlockMovable::MakeRigidAssembly);
  EXPECT_FALSE(Block("Pump.2")->IsSoft());
  EXPECT_EQ(Movable("Pump.2/Bolt.1")->GetPosition(nullptr), Shift(1, 0, 0));
}

TEST_F(Positions, AnAssemblyIsFlexibleNoLongerThanItsFileTells) {
  Block("Pump.2")->MakeSoftAssembly(nullptr);
  TestAssembly::Remove(pump.Find("Bolt.1"));
  pump.Add(pump.Root(), "Seal");
  // Pump.2 has lost the bolt it was flexible with and gained a seal. Which state follows is left
  // open; memory and file just have to agree on it.
  const std::string before = line.Dump();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), before);
}

TEST_F(Positions, TheAssembliesAboveHearThatAComponentIsBackInItsPlace) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  Block("Pump.2")->MakeSoftAssembly(nullptr);
  Place(line.Find("Pump.2/Bolt.1"), 0, 0, 5);
  // The log starts after the bolt was placed, so its single entry comes from the way back from 0 0
  // 5 to 1 0 0, made in the line below.
  const NotificationLog heard(plant.Find("Line.1/Pump.2/Bolt.1"));
  application.Do([&] { Block("Pump.2")->MakeRigidAssembly(nullptr); });
  EXPECT_THAT(heard.Lines(), ElementsAre("KIVPrdMovedNotification Bolt.1"));
}

TEST_F(Positions, AReferenceThatIsMadeRigidKeepsItsComponentsInPlace) {
  Place(line.Find("Pump.1"), 10, 0, 0);
  const std::string rigid = line.Dump();
  Place(line.Find("Pump.1/Bolt.1"), 0, 0, 5);
  // The root is a reference, so the place of Pump.1 is the design itself and stays at 10 0 0. The
  // bolt does have a place in the pump to return to, and goes back to 1 0 0.
  KIVIBlockMovable_var(line.Root())->MakeRigidAssembly(nullptr);
  EXPECT_EQ(line.Dump(), rigid);
  Block("Pump.1")->MakeRigid(nullptr);
  EXPECT_EQ(line.Dump(), rigid);
}

TEST_F(Positions, TheUndoOfAMoveThatMadeAnAssemblyFlexibleLeavesItRigid) {
  // The move turns Pump.2 flexible within the same step, so a single undo has to take back both.
  application.Do([&] { Place(line.Find("Pump.2/Bolt.1"), 0, 0, 5); });
  EXPECT_TRUE(Block("Pump.2")->IsSoft());
  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);

  line.Redo();
  application.Do([&] { Block("Pump.2")->MakeRigidAssembly(nullptr); });
  line.Undo();
  line.Undo();
  EXPECT_EQ(line.Dump(), kAsBuilt);
}

TEST_F(Positions, ASceneTakesTheMovesAndLeavesTheDocumentsAlone) {
  for (const char* const off : {"", "Pump.2", "Pump.2/Bolt.1"}) {
    SCOPED_TRACE(std::string("switched off: ") + off);
    if (*off) Must(KIVIPrdGhost_var(line.Find(off))->Deactivate());
    const std::string asBuilt = line.Dump(), design = pump.Dump();
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    // Without a scene this move would change the bolt in the pump, since Pump.2 is rigid. That is
    // why the pump's dump is compared as well.
    Must(Movable("Pump.2/Bolt.1")->SetAbsPosition(Shift(0, 0, 5)));
    // If the move had no effect in the scene, the unchanged dumps afterwards would prove nothing.
    EXPECT_EQ(AbsPositionOf(Movable("Pump.2/Bolt.1")), Shift(0, 0, 5));
    scene = nullptr;
    EXPECT_EQ(line.Dump(), asBuilt);
    EXPECT_EQ(pump.Dump(), design);
    if (*off) Must(KIVIPrdGhost_var(line.Find(off))->Activate());
  }
}

TEST_F(Positions, InitialOnesAreKeptFromTheFirstMoveAndRestored) {
  const KIVIInitialPositionManager_var manager(line.Document());
  const KIVIProduct_var first = line.Find("Pump.1"), second = line.Find("Pump.2");
  Block("Pump.2")->MakeSoftAssembly(nullptr);  // writes positions, but moves nothing
  EXPECT_EQ(manager->RestoreAllInitialPositions(), E_FAIL);
  Block("Pump.2")->MakeRigidAssembly(nullptr);

  // Place returns the product, so the calls nest. The first move records the origin, and the
  // second must not replace it with 1 0 0.
  Place(Place(first, 1, 0, 0), 2, 0, 0);
  Place(second, 3, 0, 0);
  KIVListValKIVBaseUnknown_var recorded;
  Must(manager->GetRecordedObjects(recorded));
  EXPECT_THAT(recorded, ElementsAre(first, second));
  Must(manager->RestoreInitialPosition(first));
  EXPECT_EQ(AbsPositionOf(first), Shift(0, 0, 0));

  // The current 3 0 0 becomes the initial position, so restoring takes the later move to 4 back to
  // 3 and not to the origin.
  Must(manager->StoreCurrentPosition(second));
  Place(second, 4, 0, 0);
  TestAssembly::Remove(Place(line.Add(line.Root(), "Gone"), 5, 0, 0));
  Place(first, 6, 0, 0);
  Must(manager->RestoreAllInitialPositions());
  EXPECT_EQ(AbsPositionOf(first), Shift(0, 0, 0));
  EXPECT_EQ(AbsPositionOf(second), Shift(3, 0, 0));
  EXPECT_EQ(manager->RestoreAllInitialPositions(), E_FAIL);
}

TEST_F(Positions, InitialOnesAreKeptWhileNobodyMayRestoreThem) {
  const KIVIInitialPositionManager_var manager(line.Document());
  const KIVIProduct_var first = Place(line.Find("Pump.1"), 1, 0, 0),
                        second = Place(line.Find("Pump.2"), 2, 0, 0);
  {
    // The command is forbidden until this block ends. The refused call must keep the records, or
    // the restoring after the block would find nothing.
    const ForbiddenCommand noMove("Position");
    EXPECT_EQ(manager->RestoreAllInitialPositions(), E_FAIL);
  }
  EXPECT_EQ(AbsPositionOf(first), Shift(1, 0, 0));
  KIVListValKIVBaseUnknown_var recorded;
  Must(manager->GetRecordedObjects(recorded));
  EXPECT_THAT(recorded, ElementsAre(first, second));

  Must(manager->RestoreAllInitialPositions());
  EXPECT_EQ(AbsPositionOf(first), Shift(0, 0, 0));
  EXPECT_EQ(AbsPositionOf(second), Shift(0, 0, 0));
}

TEST_F(Positions, InitialOnesGoWithComponentsThatNoUndoBringsBack) {
  const KIVIInitialPositionManager_var manager(line.Document());
  KIVIProduct_var moved;
  for (int i = 0; i < 300; ++i) {
    // Emptying the undo stack makes the removal of the previous pass final, so only the component
    // of the last pass can come back.
    line.Document()->EmptyUndo();
    application.Do([&] { moved = Place(line.Add(line.Root(), pump), 1, 0, 0); });
    application.Do([&] { TestAssembly::Remove(moved); });
  }
  line.Undo();
  KIVListValKIVBaseUnknown_var recorded;
  Must(manager->GetRecordedObjects(recorded));
  // If no entry were dropped, up to 300 would pile up. The bound of 100 lets them be cleared now
  // and then rather than at once.
  EXPECT_LE(recorded.Size(), 100);
  Must(manager->RestoreAllInitialPositions());
  EXPECT_EQ(AbsPositionOf(moved), Shift(0, 0, 0));
}

TEST_F(Positions, EachDocumentListsAMovedProductOnceWhoeverElseListsIt) {
  const KIVIInitialPositionManager_var own(line.Document()), other(pump.Document());
  const KIVIProduct_var moved = line.Find("Pump.1");
  const auto timesIn = [&](const KIVIInitialPositionManager_var& manager) {
    KIVListValKIVBaseUnknown_var recorded;
    Must(manager->RecordInitialPosition(moved));
    Must(manager->GetRecordedObjects(recorded));
    return std::count(recorded.begin(), recorded.end(), moved);
  };
  // The manager that restores gives up its entries while the other may still hold the product; the
  // next round must count one in both cases. Braces evaluate the four calls from left to right.
  for (const auto& restoring : {own, other, own}) {
    EXPECT_THAT((std::vector{timesIn(own), timesIn(other), timesIn(other), timesIn(own)}),
                testing::Each(1));
    Must(restoring->RestoreAllInitialPositions());
  }
}

/// An application's documents, which keep initial positions in a way of their own.
class MeasuredPositions final : public KIVIInitialPositionManager {
  KIV_CLASS(MeasuredPositions)

 public:
  // Nothing filters duplicates here, so a move reported twice would show as two entries in the
  // test below.
  HRESULT RecordInitialPosition(KIVBaseUnknown* object) override {
    m_recorded.Append(object);
    return S_OK;
  }
  HRESULT RestoreInitialPosition(KIVBaseUnknown*) override { return E_FAIL; }
  HRESULT RestoreAllInitialPositions() override { return E_FAIL; }
  HRESULT GetRecordedObjects(KIVListValKIVBaseUnknown_var& objects) override {
    objects = m_recorded;
    return S_OK;
  }
  HRESULT StoreCurrentPosition(KIVBaseUnknown*) override { return E_FAIL; }

 private:
  KIVListValKIVBaseUnknown_var m_recorded;
};

TEST_F(Positions, AnApplicationsOwnManagerHearsOfAMove) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("MeasuredProduct", document));
  const KIVIProduct_var moved =
      PrdGiveDocRootProduct(document)->AddProduct(pump.Root(), KIVIContainer_var());
  Place(moved, 1, 0, 0);
  KIVListValKIVBaseUnknown_var recorded;
  Must(KIVIInitialPositionManager_var(document)->GetRecordedObjects(recorded));
  EXPECT_THAT(recorded, ElementsAre(moved));
}

}  // namespace

// Ties MeasuredPositions to documents of the type MeasuredProduct. The test creates its document
// by this same name, so the strings have to match.
KIV_LATE_TYPE("MeasuredProduct", "KIVProduct")
KIV_DEFINE_CLASS(MeasuredPositions, KIVBaseUnknown, KIVDataExtension, "MeasuredProduct")
KIV_TIE(KIVIInitialPositionManager, MeasuredPositions)
