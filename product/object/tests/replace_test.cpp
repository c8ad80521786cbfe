// Another reference in the place of a component: by exchange, by reconciliation, and once more
// after a crash.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/document/file/KIVDocumentDump.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVMarshalArchive.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/loading/PrdLastLoggedPart.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/TestAssembly.h"

/// Makes a document one of the data-management system's.
class ManagedEnvironment final : public KIVIDocEnvironment {
  KIV_CLASS(ManagedEnvironment)

 public:
  // The late type is set while the environment is constructed, so an instance already carries it
  // when it is handed to a document with SetDocEnvironment.
  ManagedEnvironment() { SetLateType("TORVEL5"); }

  KIVUnicodeString GetName() const override { return "Managed"; }
  // This lookup and the three below fail on purpose. The environment marks a document as managed
  // but resolves no identifiers, so a test that uses it must not depend on finding a document
  // through it.
  HRESULT GetDocId(const KIVUnicodeString&, const char*, KIVIDocId_var&) override { return E_FAIL; }
  HRESULT GetLocation(KIVIDocId*, KIVUnicodeString&) override { return E_FAIL; }
  HRESULT GetRecord(KIVIDocId*, KIVTime&) override { return E_FAIL; }
  HRESULT GetDescriptor(KIVIDocId*, KIVIDocDescriptor_var&) override { return E_FAIL; }
};
KIV_DEFINE_CLASS(ManagedEnvironment, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIDocEnvironment, ManagedEnvironment)

namespace {

// Goes through the collection of the component's father, so `old` must have one; a root cannot be
// passed. The result is returned unchecked, so that callers can wrap it in Must or read the reason
// of a refusal with ErrorKeyOf. With `allInstances` at 0 just `old` is exchanged, with -1 the
// others of the same reference too. The successor is dropped: find the component again by its
// path, since an exchange may put a new object there.
HRESULT Replace(const KIVIProduct_var& old, const KIVIProduct_var& by, short allInstances = 0) {
  KIVIAProduct_var successor;
  return KIVIAProducts_var(old->GetFatherProduct())
      ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(by), allInstances, successor.Out());
}

/// Gives the component another reference while it keeps its identity. ReplaceProduct does this when
/// the component itself is passed as its successor.
void Reconcile(const KIVIProduct_var& component, const KIVIProduct_var& with) {
  KIVIProduct_var successor = component;
  // This call answers with a count instead of an HRESULT: 1 when done, 0 when refused. A failing
  // ASSERT leaves just this helper, so the calling test goes on.
  ASSERT_EQ(component->GetFatherProduct()->ReplaceProduct(component, with, successor), 1);
  ASSERT_EQ(successor, component);
  ASSERT_EQ(component->GetReferenceProduct(), with);
}

/// A line with a frame, two pumps and a cover; a pump has a bolt and a seal, a motor a shaft.
class Replacing : public testing::Test {
 protected:
  // The components of the pump are added before the pump goes into the line. The motor stays
  // outside, so its part number is free in the line until a test brings it in.
  Replacing() {
    pump.Add(pump.Root(), "Bolt");
    pump.Add(pump.Root(), "Seal");
    motor.Add(motor.Root(), "Shaft");
    line.Add(line.Root(), "Frame");
    // One pump is placed and the other is not, which tells them apart in a dump: Pump.1 reads "at
    // 10 0 0" and Pump.2 has no position.
    Place(line.Add(line.Root(), pump), 10, 0, 0);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), "Cover");
  }

  /// A copy of the pump's file, which is related to it.
  TestAssembly NewVersionOfPump() const {
    // The copy shows the pump as it is at this moment. What a test changes in the pump afterwards
    // is not in the copy, and some tests rely on that difference.
    line.Save(folder);
    Must(KIVDocumentServices::SaveCopy(pump.Document(), folder.File("Pump2.KIVProduct")));
    return TestAssembly::Open(folder.File("Pump2.KIVProduct"));
  }

  /// A connector of the component's own.
  KIVISpecAttrAccess_var AddConnector(const char* path, KIVBaseUnknown* target) const {
    // Created in the container of the line, not in that of the pump, so the connector is data of
    // this one component and the shared reference stays as it was.
    const KIVISpecAttrAccess_var connector =
        KIVIAsmPiecesFactory_var(line.Container())->CreateConnector("");
    Must(KIVISpecAttrAccess_var(line.Find(path))
             ->AppendSpecObject(kPrdKeys.ASMPRODUCT_Connectors, connector));
    // The target may lie in any document: tests aim at a shape of the pump, at a box of an
    // unrelated part and at the component itself. What becomes of it differs for the three.
    Must(connector->SetSpecObject(kPrdKeys.CONNECTOR_ShapeConnector, target));
    return connector;
  }

  // Null once the connector has been cut from its target.
  static KIVBaseUnknown_var TargetOf(const KIVISpecAttrAccess_var& connector) {
    return connector->GetObject(kPrdKeys.CONNECTOR_ShapeConnector);
  }

  /// Runs `work` and expects the dump `after`, also after a redo and in the file. Expects the
  /// former dump after an undo.
  void ExpectUndoable(const std::function<void()>& work, const std::string& after) {
    // The checks are EXPECTs, so a failure at one stage still lets the later ones run and report.
    const std::string before = line.Dump();
    // `work` runs as one command, because the single Undo below has to take back all of it,
    // however many changes it makes.
    application.Do(work);
    EXPECT_EQ(line.Dump(), after);
    line.Undo();
    EXPECT_EQ(line.Dump(), before);
    line.Redo();
    EXPECT_EQ(line.Dump(), after);
    // The file is written from the redone state, so this also proves that a redo leaves nothing
    // that is right in the session and wrong in storage. Callers look their components up again by
    // path afterwards.
    line.Reopen(folder);
    EXPECT_EQ(line.Dump(), after);
  }

  // Members are built in this order and destroyed in reverse. The application therefore exists
  // before the first assembly and outlives them, and the folder outlives both; keep the order when
  // adding a member.
  TemporaryFolder folder;
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"}, motor{"Motor"};
};

TEST_F(Replacing, GoesOnWhenAListenerToTheStructureThrows) {
  KIVEventSubscriber listener;
  int calls = 0;
  // The callback counts before it throws, so a call is recorded even though it never returns
  // normally.
  AddCallback(&listener, KIVPrdGetRootEventDispatcher(), "KIVPrsStructureUnderConstruction",
              [&](auto...) {
                ++calls;
                throw std::runtime_error("on purpose");
              });
  // Pump.1 already has this reference, so the structure stays the same and the test turns on the
  // notifications alone.
  application.Do([&] { Reconcile(line.Find("Pump.1"), pump.Root()); });
  // The first call counts 1 and throws; reaching 2 shows that the event is still sent afterwards.
  // Without that, listeners could believe the structure to be under construction for good, which
  // the next line rules out.
  EXPECT_EQ(calls, 2);
  EXPECT_FALSE(KIVPrdGetRootEventDispatcher()->IsStructureUnderConstruction());
}

TEST_F(Replacing, KeepsRankPositionNameAndDescription) {
  // What is switched off still takes up a rank.
  Must(KIVIPrdGhost_var(line.Find("Pump.2"))->Deactivate());
  // With Pump.2 and Cover.1 both switched off, everything that follows the exchanged component is
  // inactive, and the expected dump still lists both after it.
  Must(KIVIPrdGhost_var(line.Find("Cover.1"))->Deactivate());
  Must(KIVIAProduct_var(line.Find("Pump.1"))->SetDescriptionInst("feeds the boiler"));
  ExpectUndoable([&] { Must(Replace(line.Find("Pump.1"), motor.Root())); },
                 "Line\n  Frame.1\n  Pump.1 (Motor) at 10 0 0\n    Shaft.1\n"
                 "  Pump.2 inactive\n    Bolt.1\n    Seal.1\n  Cover.1 inactive\n");
  // A dump does not show the description, so it is read separately. By now the line has been
  // reopened, so the value comes from the file.
  KIVUnicodeString description;
  Must(KIVIAProduct_var(line.Find("Pump.1"))->GetDescriptionInst(description));
  EXPECT_EQ(description, "feeds the boiler");
}

TEST_F(Replacing, AllInstancesByAFileFreesTheOldPartNumber) {
  motor.Save(folder);
  const KIVUnicodeString path = motor.Path();
  // Closing the motor leaves just its path, so the replacement has to load the document itself.
  Must(KIVDocumentServices::Remove(motor.Document()));
  KIVIAProduct_var successor;
  ExpectUndoable(
      [&] {
        // The call names Pump.2, yet -1 takes Pump.1 along, as the expected dump shows. Both keep
        // their instance names and Pump.1 its position.
        Must(KIVIAProducts_var(line.Root())
                 ->ReplaceComponent(KIVIAProduct_var(line.Find("Pump.2")), path, -1,
                                    successor.Out()));
        // A new part with the number Pump is possible here because no component uses the old one
        // any more, even within the same command. Its instance becomes Pump.3, since the names
        // Pump.1 and Pump.2 are still taken by the motors.
        line.Add(line.Root(), "Pump");
      },
      "Line\n  Frame.1\n  Pump.1 (Motor) at 10 0 0\n    Shaft.1\n  Pump.2 (Motor)\n    Shaft.1\n"
      "  Cover.1\n  Pump.3\n");
}

TEST_F(Replacing, ByTheNextVersionWithPartsOfTheSameNumbers) {
  const TestAssembly pack("Pack"), next("Next");
  const TestPart nut("Nut"), newNut("New nut");
  pack.Add(pack.Root(), nut);
  const KIVIProduct_var old = line.Add(line.Root(), pack);
  // The assembly and its part get the numbers of the ones they will replace. The part is renamed
  // before it is added, so that its instance is called Nut.1 and is found below under the former
  // path.
  next.Root()->SetPartNumber("Pack");
  newNut.Root()->SetPartNumber("Nut");
  next.Add(next.Root(), newNut);
  // A second use of the old nut, outside the pack. The exchange would remove the nut inside the
  // pack but not this one, and the line would then hold two different references numbered Nut.
  const KIVIProduct_var spare = line.Add(line.Root(), nut);
  EXPECT_EQ(ErrorKeyOf(Replace(old, next.Root(), -1)), "ProductERR_34");  // the spare stays
  TestAssembly::Remove(spare);
  // Now the old nut is used nowhere but inside the old pack. Both leave together, so the equal
  // numbers of the newcomers do not clash with them.
  Must(Replace(old, next.Root(), -1));
  // Names and numbers are the same before and after, so comparing the reference itself is what
  // shows that the exchange took place.
  EXPECT_EQ(line.Find("Pack.1/Nut.1")->GetReferenceProduct(), newNut.Root());
  EXPECT_EQ(KIVPrdDocServices::CheckAndReportPartNumberConflicts(line.Document()), S_OK);
}

TEST_F(Replacing, LeavesNoComponentToALocalReferenceOfAnotherDocument) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  plant.Add(plant.Root(), pump);
  const std::string before = plant.Dump();
  // Frame.1 was made from a bare name, so its reference lives inside the document of the line and
  // has no file that the plant could link to.
  const KIVIAProduct_var frame = line.Find("Frame.1");
  KIVIAProduct_var successor;
  application.Do([&] {  // a command may go on after the refusal
    EXPECT_EQ(ErrorKeyOf(Replace(plant.Find("Pump.1"), frame, -1)), "ProductERR_411159");
    // Adding is tried as well as exchanging, since both would give the plant a component of that
    // local reference. Both are refused with the same key.
    EXPECT_EQ(ErrorKeyOf(KIVIAProducts_var(plant.Root())->AddComponent(frame, successor.Out())),
              "ProductERR_411159");
  });
  EXPECT_EQ(plant.Dump(), before);

  // A shape file is allowed where the local reference was not, because each document can make a
  // reference of its own for it.
  const KIVUnicodeString hull = folder.File("Hull.KIVShape");
  NewShapeDocument(hull);
  application.Do([&] {
    Must(KIVIAProducts_var(plant.Root())
             ->ReplaceComponent(KIVIAProduct_var(plant.Find("Pump.1")), hull, -1, successor.Out()));
  });
  // The request was made in the plant, but -1 also reaches the two pumps inside the line, which is
  // another document.
  for (const char* const path : {"Pump.1", "Line.1/Pump.1", "Line.1/Pump.2"}) {
    const KIVIProduct_var component = plant.Find(path);
    EXPECT_EQ(component->IsAssociatedToShape("Any"), S_OK) << path;
    // The reference that carries the shape lies in the document of the father: in the plant for
    // Pump.1, in the line for the two below Line.1. One shared reference would be the very thing
    // refused above.
    EXPECT_EQ(PrdReferenceDocumentOf(component),
              PrdReferenceDocumentOf(component->GetFatherProduct()));
  }
}

TEST_F(Replacing, BelowAnInstanceChangesTheReferenceAndKeepsFlexiblePositions) {
  // The pump's own position for the bolt. Pump.1 is rigid and shows it, while Pump.2 is made
  // flexible next and gets a position of its own, 2 0 0.
  Place(pump.Find("Bolt.1"), 1, 0, 0);
  KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  Place(line.Find("Pump.2/Bolt.1"), 2, 0, 0);
  const TestPart screw("Screw");
  // The bolt is reached through Pump.1, but it belongs to the shared pump, so the screw appears
  // under both instances. The instance name stays Bolt.1, and each place keeps what held there: 1
  // 0 0 in the rigid pump, 2 0 0 in the flexible one.
  ExpectUndoable([&] { Must(Replace(line.Find("Pump.1/Bolt.1"), screw.Root())); },
                 "Line\n  Frame.1\n  Pump.1 at 10 0 0\n    Bolt.1 (Screw) at 1 0 0\n    Seal.1\n"
                 "  Pump.2 flexible\n    Bolt.1 (Screw) at 2 0 0\n    Seal.1\n  Cover.1\n");
}

TEST_F(Replacing, KeepsThePlacesWhereOneComponentWasMovedAlone) {
  Place(pump.Find("Bolt.1"), 1, 0, 0);
  // Nothing is made flexible by hand here. Moving the seal of Pump.2 alone must not fix or lose
  // the place of the bolt beside it, which still comes from the pump.
  Place(line.Find("Pump.2/Seal.1"), 0, 3, 0);
  const TestPart screw("Screw");
  for (const char* const component : {"Bolt.1", "Seal.1"}) {
    // First the component that was not moved is exchanged, then the one that was. Both places are
    // checked after each round, so an exchange of one may not disturb the other.
    Must(Replace(pump.Find(component), screw.Root()));
    EXPECT_THAT(Dump(line.Find("Pump.2/Bolt.1")), testing::HasSubstr("at 1 0 0"));
    EXPECT_THAT(Dump(line.Find("Pump.2/Seal.1")), testing::HasSubstr("at 0 3 0"));
  }
}

TEST_F(Replacing, ByAReferenceThatOnlyTheOldOneUses) {
  // The beam is created below Frame.1, so nothing but the frame's reference uses it.
  const KIVIProduct_var beam = line.Add(line.Find("Frame.1"), "Beam");
  // Frame.1 lets go of its old reference in the same step in which it takes the beam from inside
  // it. The beam must survive although its only former user is no longer used.
  Must(Replace(line.Find("Frame.1"), beam));
  EXPECT_THAT(line.Dump(), testing::StartsWith("Line\n  Frame.1 (Beam)\n  Pump.1"));
}

TEST_F(Replacing, ARefusalChangesNothing) {
  // Taken before the motor is added. The motor is removed again below, so the final comparison
  // covers the refusals and nothing else.
  const std::string before = line.Dump();
  const TestAssembly clash("Clash");
  clash.Root()->SetPartNumber("Motor");
  line.Add(line.Root(), motor);
  // Clash and Motor are different documents with one part number. With the motor in the line, the
  // exchange would make the number ambiguous.
  EXPECT_EQ(ErrorKeyOf(Replace(line.Find("Pump.1"), clash.Root())), "ProductERR_34");
  TestAssembly::Remove(line.Find("Motor.1"));
  // The line would come to lie inside its own pump, which closes a circle.
  EXPECT_EQ(ErrorKeyOf(Replace(line.Find("Pump.1/Bolt.1"), line.Root())), "ProductERR_35");

  KIVIProduct_var successor;
  // Three refusals of the direct call, each answered with 0: no new reference at all, a component
  // that is a grandchild and not a child of the line, and a component of a different assembly.
  EXPECT_EQ(line.Root()->ReplaceProduct(line.Find("Pump.1"), nullptr, successor), 0);
  EXPECT_EQ(line.Root()->ReplaceProduct(line.Find("Pump.1/Bolt.1"), motor.Root(), successor), 0);
  EXPECT_EQ(line.Root()->ReplaceProduct(motor.Find("Shaft.1"), pump.Root(), successor), 0);
  EXPECT_EQ(line.Dump(), before);
}

TEST_F(Replacing, IsRefusedForAPartNumberInAnotherWindowAndTellsWhichAssemblyThatIs) {
  const TestAssembly station("Station"), fan("Fan");
  const TestPart rotor("Rotor"), version("Version");
  // The pump and the fan both use the rotor, and the station holds both, while the line knows the
  // rotor through the pump alone.
  for (const TestAssembly& user : {pump, fan}) {
    user.Add(user.Root(), rotor);
    station.Add(station.Root(), user);
  }
  KIVIProduct_var(version.Root())->SetPartNumber("Rotor");
  // Seen from the line, the old rotor would vanish and the number would be free. The pump also
  // sits in the station, however, where the fan keeps the old rotor, so that assembly would hold
  // two references numbered Rotor. The message has to name the part and the station, since the
  // user is working in the line.
  const HRESULT code = Replace(line.Find("Pump.1/Rotor.1"), version.Root());
  const std::string reason = KIVError::KIVGetLastError(code)->GetNLSMessage().ConvertToChar();
  EXPECT_THAT(reason, testing::HasSubstr("Rotor.KIVPart"));
  EXPECT_THAT(reason, testing::HasSubstr("Station.KIVProduct"));
}

TEST_F(Replacing, AComponentWithManagedDataIsNotExchangedAndOnlyAnExchangeIsLogged) {
  Must(KIVDefineCatalog("Managed.feat", "startup QVEDataObject"));
  // The data hangs on Pump.1 alone; Pump.2 stays without any. The difference decides which
  // requests below are refused.
  Must(KIVIExtendable_var(line.Find("Pump.1"))
           ->ActivateExtension("QVEDataObject@Managed.feat", "PDMData", /*create=*/1));
  const ScopedEnv everyInstance("PS_BatchTQLog", "1");
  line.Document()->SetDocEnvironment(KIVNew<ManagedEnvironment>());
  // Created after the setup, so that the lines it records come from the attempts below.
  RecordingDataManager manager;
  const std::string before = line.Dump();
  KIVIProduct_var successor;
  // The direct call refuses by returning 0 and gives no error key, unlike the exchange through the
  // collection.
  EXPECT_EQ(line.Root()->ReplaceProduct(line.Find("Pump.1"), motor.Root(), successor), 0);
  for (const char* const path : {"Pump.1", "Pump.2"}) {  // the data of one protects both
    EXPECT_EQ(ErrorKeyOf(Replace(line.Find(path), motor.Root(), -1)), "ProductERR_888");
  }
  EXPECT_EQ(line.Dump(), before);
  EXPECT_THAT(manager.TakeLines(), testing::IsEmpty());

  // The same component that was refused with -1 is accepted on its own, because Pump.1 with its
  // data is then not touched. One line starting with "replace" is expected, not one for each pump.
  Must(Replace(line.Find("Pump.2"), motor.Root()));
  EXPECT_THAT(manager.TakeLines(), testing::Contains(testing::StartsWith("replace")).Times(1));
}

TEST_F(Replacing, ByItsOwnReferenceKeepsTheComponent) {
  line.Add(line.Find("Frame.1"), "Beam");
  // A position below each component gives the dump something to lose if the inside were rebuilt.
  for (const char* const path : {"Pump.1/Bolt.1", "Frame.1/Beam.1"})
    Place(line.Find(path), 0, 2, 0);
  const std::string before = line.Dump();
  for (const char* const path : {"Pump.1", "Frame.1"}) {
    const KIVIProduct_var component = line.Find(path);
    Must(Replace(component, component));
    // The path would find a fresh component of the same name too, so the object itself is
    // compared.
    EXPECT_EQ(line.Find(path), component);
  }
  EXPECT_EQ(line.Dump(), before);
  line.Add(line.Find("Frame.1"), "Beam2");  // Frame.1 still shows its reference
  EXPECT_THAT(ChildNamesOf(line.Find("Frame.1")), testing::ElementsAre("Beam.1", "Beam2.1"));
}

TEST_F(Replacing, WithARelatedReferenceOwnValuesStayAndConnectorsFollow) {
  // The copy starts with the same bolt and seal. It then loses the seal and gains a valve, so the
  // reconciliation meets one kept, one dropped and one new component.
  const TestAssembly version2 = NewVersionOfPump();
  TestAssembly::Remove(version2.Find("Seal.1"));
  Place(version2.Add(version2.Root(), "Valve"), 0, 3, 0);
  // The copy still has the part number Pump, as the expected dump shows by naming no other. If
  // Pump.2 stayed with the old file, the line would hold two references of that number.
  TestAssembly::Remove(line.Find("Pump.2"));
  KIVIBlockMovable_var(line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  // Kept as an object, to show later that the component inside is the same one and not a new one
  // with its name.
  const KIVIProduct_var bolt = Place(line.Find("Pump.1/Bolt.1"), 0, 0, 5);
  const KIVISpecObject_var box = TestPart("Elsewhere").AddBox(1, 1, 1);
  const auto onBolt = AddConnector("Pump.1", KIVISpecAttrAccess_var(pump.Find("Bolt.1"))
                                                 ->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, 1)
                                                 ->GetReference());
  // The box belongs to a part that has nothing to do with the pump, so its connector must be left
  // alone while the one on the bolt moves to the new version.
  const auto onBox = AddConnector("Pump.1", box);

  // Bolt.1 keeps its own position 0 0 5 inside the flexible pump. Seal.1 goes, and Valve.1 arrives
  // at 0 3 0, the position that the new version gives it.
  ExpectUndoable(
      [&] {
        Reconcile(line.Find("Pump.1"), version2.Root());
        EXPECT_EQ(line.Find("Pump.1/Bolt.1"), bolt);
        EXPECT_EQ(PrdDocumentOf(TargetOf(onBolt)), version2.Document());
        EXPECT_EQ(TargetOf(onBox), box);
      },
      "Line\n  Frame.1\n  Pump.1 at 10 0 0 flexible\n    Bolt.1 at 0 0 5\n    Valve.1 at 0 3 0\n"
      "  Cover.1\n");
}

TEST_F(Replacing, WithARelatedReferenceKeepsWhatAssembliesAboveHadSaidWhenTheyWereOpened) {
  const TestAssembly version2 = NewVersionOfPump(), plant("Plant"), site("Site");
  plant.Add(plant.Root(), line);
  site.Add(site.Root(), plant);
  // Every level says something different, so a dump tells whose word holds: the line puts the bolt
  // at 2, the plant the pump at 4 and the bolt at 5, the site the same bolt at 6.
  Place(line.Find("Pump.1/Bolt.1"), 2, 0, 0);
  Place(plant.Find("Line.1/Pump.1"), 0, 4, 0);
  Place(plant.Find("Line.1/Pump.1/Bolt.1"), 0, 5, 0);
  Place(site.Find("Plant.1/Line.1/Pump.1/Bolt.1"), 0, 6, 0);
  site.Save(folder);
  // Remembered now, because the document is closed before the path is needed.
  const KIVUnicodeString file = site.Path();
  const auto closeAbove = [&] {
    for (const auto& above : {site, plant}) Must(KIVDocumentServices::Remove(above.Document()));
  };
  closeAbove();

  // Done while the plant and the site are closed. They meet the motor in place of the bolt on
  // opening, but an undo later has to lead them back to a state they were never open for.
  application.Do([&] { Must(Replace(pump.Find("Bolt.1"), motor.Root())); });
  (void)TestAssembly::Open(file);
  const auto expectPlaces = [&](const char* after) {
    const std::string dump = Dump(plant.Find("Line.1/Pump.1"));
    EXPECT_THAT(dump, testing::HasSubstr("at 0 4 0")) << after;
    EXPECT_THAT(dump, testing::HasSubstr("at 0 5 0")) << after;
    EXPECT_THAT(site.Dump(), testing::HasSubstr("at 0 6 0")) << after;
  };
  application.Do([&] { Reconcile(line.Find("Pump.1"), version2.Root()); });
  expectPlaces("the reconciliation");
  line.Undo();
  expectPlaces("its undo");
  // The first undo took back the reconciliation; this one reaches the exchange made before the
  // plant was opened.
  line.Undo();
  expectPlaces("the undo of an exchange that the plant had not seen");
  line.Redo();
  line.Redo();
  expectPlaces("the redo of both");
  // With both assemblies closed, the undo has to manage in the line alone, without relying on
  // objects of the documents above.
  closeAbove();
  line.Undo();  // nothing was done in those above
}

TEST_F(Replacing, LeavesWhatAssembliesAboveHaveSaidOfTheInsideUntilItIsSaved) {
  const TestAssembly plant("Plant"), site("Site");
  plant.Add(plant.Root(), line);
  // The hall stands between the site and the plant, so the site's path to the seal leads through a
  // component local to the site as well as through two linked documents.
  site.Add(site.Add(site.Root(), "Hall"), plant);
  Place(plant.Find("Line.1/Pump.1/Bolt.1"), 0, 5, 0);
  Place(site.Find("Hall.1/Plant.1/Line.1/Pump.1/Seal.1"), 0, 6, 0);
  site.Save(folder);
  motor.Save(folder);
  const KIVUnicodeString file = site.Path();
  // What the files hold. Most cases leave the line's file in this state, whatever they do in the
  // session.
  const std::string before = site.Dump();
  // Saves the site and the plant but not the line. That is the point of the test: the files above
  // are written while the change below exists in the session alone, and on reopening they meet the
  // line as it was.
  const auto saveAbove = [&] {
    for (const auto& above : {site, plant}) Must(KIVDocumentServices::Save(above.Document()));
  };
  const auto exchange = [&](const TestAssembly& by) {
    application.Do([&] { Must(Replace(line.Find("Pump.1"), by.Root())); });
  };
  const auto reconcile = [&](const TestAssembly& with) {
    application.Do([&] { Reconcile(line.Find("Pump.1"), with.Root()); });
  };
  const auto saveBelow = [&] { Must(KIVDocumentServices::Save(line.Document())); };
  // The expected dump after reopening. It stays at `before` until the last case, the one that
  // leaves a changed line in its file, sets it anew. That case must therefore remain last, or the
  // later ones would start from another line.
  std::string after = before;
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"exchanged", [&] { exchange(motor); }},
      {"exchanged before those above are reopened",
       [&] {
         // The values must survive being saved, closed and read again while the component they
         // speak of is not there.
         exchange(motor);
         saveAbove();
         Must(KIVDocumentServices::Remove(site.Document()));  // The plant goes along.
         (void)TestAssembly::Open(file);
       }},
      {"exchanged, and removed for good",
       [&] {
         // After the removal the undo of all three documents is emptied, so the values cannot be
         // kept merely for the sake of a later undo.
         exchange(motor);
         application.Do([&] { TestAssembly::Remove(line.Find("Pump.1")); });
         for (const auto& each : {line, plant, site}) each.Document()->EmptyUndo();
       }},
      {"reconciled and exchanged",
       [&] {
         reconcile(motor);
         exchange(motor);
       }},
      {"reconciled once more by a redo",
       [&] {
         reconcile(motor);
         line.Undo();
         line.Redo();
       }},
      {"reconciled, and back after a save",
       [&] {
         reconcile(motor);
         // The line is saved with the motor, then gets a shelf. The two undos take back the shelf
         // and the reconciliation, and the second save writes the pump again, so the file ends as
         // it began.
         saveBelow();
         application.Do([&] { line.Add(line.Root(), "Shelf"); });
         for (int i = 0; i < 2; ++i) line.Undo();
         saveBelow();
       }},
      {"exchanged and put back",
       [&] {
         exchange(motor);
         // The pump comes back through a second exchange, not an undo, and is saved. The values
         // above have to find their components again in it.
         exchange(pump);
         saveBelow();
       }},
      {"exchanged and saved",
       [&] {
         exchange(motor);
         // Here the change below is saved, so what was said of the pump's inside may go. The dump
         // is taken in the session and must match what the files give afterwards.
         after = site.Dump();
         saveBelow();
       }},
  };
  for (const auto& [what, happen] : cases) {
    SCOPED_TRACE(what);
    CloseAllDocuments();
    // Each case starts from the files alone. The motor is opened by itself because the stored line
    // does not link to it, and opening the site brings in the plant.
    for (const TestAssembly& each : {motor, line, site}) (void)TestAssembly::Open(each.Path());
    happen();
    saveAbove();
    CloseAllDocuments();
    EXPECT_EQ(TestAssembly::Open(file).Dump(), after);
    // The dumps of the two upper documents must carry no remains, whether the change below was
    // saved or not.
    EXPECT_THAT(KIVDumpDocument(plant.Document()) + KIVDumpDocument(site.Document()),
                testing::Not(testing::HasSubstr("left-over")));
  }
}

TEST_F(Replacing, WithTheFormerReferenceAgainAnAssemblyAboveIsFlexibleAtOnce) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  Place(plant.Find("Line.1/Pump.1/Bolt.1"), 0, 5, 0);
  plant.Save(folder);
  const KIVUnicodeString file = plant.Path();
  // The plant is closed while the line changes, so when it is opened again it meets a motor that
  // has no bolt to apply its position to.
  Must(KIVDocumentServices::Remove(plant.Document()));
  application.Do([&] { Reconcile(line.Find("Pump.1"), motor.Root()); });
  const TestAssembly above = TestAssembly::Open(file);
  application.Do([&] { Reconcile(line.Find("Pump.1"), pump.Root()); });
  // The position of the bolt counts again as soon as the pump is back, without another reopening,
  // and a pump with such a position is flexible.
  EXPECT_TRUE(KIVIBlockMovable_var(above.Find("Line.1/Pump.1"))->IsSoft());
}

/// Two assemblies above the line, which are opened after a reconciliation that is then undone.
struct ReplacingBelow : Replacing {
  ReplacingBelow() {
    plant.Add(plant.Root(), line);
    site.Add(site.Root(), plant);
  }

  void UndoAReconciliation() {
    // The copy was made before this, so it still has the plain bolt. After the undo the dump must
    // read "Bolt.1 (Motor)", which proves that the pump is back and not the new version.
    application.Do([&] { Must(Replace(pump.Find("Bolt.1"), motor.Root())); });
    application.Do([&] { Reconcile(line.Find("Pump.1"), version2.Root()); });
    // Saved while the line shows the new version and then opened again, so in this session the two
    // assemblies have not seen the structure that the undo restores.
    site.Save(folder);
    const KIVUnicodeString file = site.Path();
    for (const auto& above : {site, plant}) Must(KIVDocumentServices::Remove(above.Document()));
    (void)TestAssembly::Open(file);
    // Takes back the reconciliation alone; the exchange of the bolt stays.
    line.Undo();
  }

  // Initialised after the base class, whose line, pump and folder the copy needs, and before the
  // body of the constructor, which adds the line to the plant.
  const TestAssembly version2 = NewVersionOfPump(), plant{"Plant"}, site{"Site"};
};

TEST_F(ReplacingBelow, AnUndoBringsBackWhatOnlyTheUppermostAssemblyHadSaid) {
  // The plant and the line say nothing of the bolt, so no level in between can supply the position
  // if the site's own is lost.
  Place(site.Find("Plant.1/Line.1/Pump.1/Bolt.1"), 0, 6, 0);
  UndoAReconciliation();
  EXPECT_THAT(site.Dump(), testing::HasSubstr("Bolt.1 (Motor) at 0 6 0"));
}

TEST_F(ReplacingBelow, AnUndoBringsBackWhatEachAssemblyAboveHadSaid) {
  Place(plant.Find("Line.1/Pump.1"), 0, 7, 0);
  // Line, plant and site now place the same pump at 10 0 0, 0 7 0 and 0 8 0. After the undo each
  // dump must show the word of its own level.
  Place(site.Find("Plant.1/Line.1/Pump.1"), 0, 8, 0);
  UndoAReconciliation();
  EXPECT_THAT(plant.Dump(), testing::HasSubstr("Pump.1 at 0 7 0"));
  EXPECT_THAT(site.Dump(), testing::HasSubstr("Pump.1 at 0 8 0"));
}

TEST_F(Replacing, WithAnUnrelatedReferenceTheInsideIsRebuiltAndConnectorsAreCut) {
  KIVIBlockMovable_var(line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  Place(line.Find("Pump.1/Bolt.1"), 0, 0, 5);
  const auto onShape = AddConnector(
      "Pump.1",
      KIVISpecAttrAccess_var(pump.Root())->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, 1));
  // The second connector aims at the component itself, which survives the change of its reference,
  // so this one must stay while the one on the pump's shapes is cut.
  const auto onProduct = AddConnector("Pump.1", line.Find("Pump.1"));
  // Shaft.1 has no position: the 0 0 5 of the bolt is not handed to a component of an unrelated
  // reference. Pump.1 itself stays flexible and in place, and Pump.2 keeps the old pump.
  ExpectUndoable(
      [&] {
        Reconcile(line.Find("Pump.1"), motor.Root());
        EXPECT_EQ(TargetOf(onShape), nullptr);
        EXPECT_EQ(TargetOf(onProduct), line.Find("Pump.1"));
      },
      "Line\n  Frame.1\n  Pump.1 (Motor) at 10 0 0 flexible\n    Shaft.1\n"
      "  Pump.2\n    Bolt.1\n    Seal.1\n  Cover.1\n");
}

TEST_F(Replacing, AForcedReconciliationPairsByRankAndDropsExtensions) {
  const ScopedEnv force("PRD_REPLACE_FORCE_CONCILIATION", "1");
  Must(KIVDefineCatalog("Paint.feat", "startup Paint"));
  const KIVIExtendable_var component = line.Find("Pump.1");
  Must(component->ActivateExtension("Paint@Paint.feat", "Workshop", /*create=*/1));
  KIVIBlockMovable_var(component)->MakeSoftAssembly(nullptr);
  // The first component inside the pump. Its partner by rank is the shaft, the first one inside
  // the motor.
  const KIVIProduct_var first = Place(line.Find("Pump.1/Bolt.1"), 0, 0, 5);

  application.Do([&] { Reconcile(component, motor.Root()); });
  // Bolt and shaft are both first, so the shaft takes over the component with its 0 0 5. The seal
  // is second, finds no partner in the motor and goes.
  EXPECT_EQ(Dump(component), "Pump.1 (Motor) at 10 0 0 flexible\n  Shaft.1 at 0 0 5\n");
  EXPECT_EQ(line.Find("Pump.1/Shaft.1"), first);
  EXPECT_FALSE(component->IsExtensionActive("Paint", "Workshop"));
  line.Undo();
  EXPECT_EQ(Dump(component), "Pump.1 at 10 0 0 flexible\n  Bolt.1 at 0 0 5\n  Seal.1\n");
  EXPECT_TRUE(component->IsExtensionActive("Paint", "Workshop"));
}

TEST_F(Replacing, TheUndoOfAReconciliationGivesThePartNumbersBack) {
  // With Pump.2 gone, the reconciliation takes the last use of the pump out of the line and so
  // frees its number. The undo has to claim it again.
  TestAssembly::Remove(line.Find("Pump.2"));
  application.Do([&] { Reconcile(line.Find("Pump.1"), motor.Root()); });
  line.Undo();
  const TestAssembly other("Other");
  other.Root()->SetPartNumber("Pump");
  // Pump is taken again after the undo, so another reference of that number is refused. Motor,
  // which was taken in between, must be free again, as the second attempt shows.
  EXPECT_EQ(ErrorKeyOf(Replace(line.Find("Cover.1"), other.Root())), "ProductERR_34");
  other.Root()->SetPartNumber("Motor");
  EXPECT_EQ(Replace(line.Find("Cover.1"), other.Root()), S_OK);
}

TEST_F(Replacing, AComponentWhoseReferenceIsLostGetsAnotherOneAndSoDoAllLikeIt) {
  line.Save(folder);
  motor.Save(folder);
  const KIVUnicodeString path = motor.Path();
  CloseAllDocuments();
  // Removed while nothing is open, so the line opens with two components whose reference cannot be
  // loaded.
  std::filesystem::remove(folder.Path() / "Pump.KIVProduct");
  line = TestAssembly::Open(folder.File("Line.KIVProduct"));
  motor = TestAssembly::Open(path);
  ExpectUndoable(
      [&] {
        Reconcile(line.Find("Pump.1"), motor.Root());
        // One lost component is reconciled and the other exchanged within the same command, so
        // both ways are covered by one undo.
        Must(Replace(line.Find("Pump.2"), motor.Root()));
      },
      "Line\n  Frame.1\n  Pump.1 (Motor) at 10 0 0\n    Shaft.1\n  Pump.2 (Motor)\n    Shaft.1\n"
      "  Cover.1\n");

  CloseAllDocuments();
  // Now the motor's file is lost as well, and both pumps point to it. With -1 the exchange must
  // recognise the second as being like the first although there is no reference to compare; names
  // and the position remain.
  std::filesystem::remove(path.ConvertToChar());
  line = TestAssembly::Open(folder.File("Line.KIVProduct"));
  Must(Replace(line.Find("Pump.1"), TestPart("Fan").Root(), /*allInstances=*/-1));
  EXPECT_EQ(line.Dump(), "Line\n  Frame.1\n  Pump.1 (Fan) at 10 0 0\n  Pump.2 (Fan)\n  Cover.1\n");
}

TEST_F(Replacing, ARecordIsReadOnceAndRedoneOnlyWhenUndone) {
  const std::string before = line.Dump();
  const auto record = KIVNew<KIVPrdModReplace>(line.Find("Pump.1"), motor.Root(), 1);
  // The record was made but not undone, so this must do nothing. A record that acted here would
  // repeat a change already present.
  record->Redo();
  EXPECT_EQ(line.Dump(), before);

  KIVMarshalArchive written;
  Must(written.WriteRecord(record));
  // Writing the same record twice gives two entries; reading both must yield one object, as the
  // comparison below shows.
  Must(written.WriteRecord(record));
  KIVMarshalArchive archive(written.GetBytes());
  const KIVSpecModification_var read = archive.ReadRecord();
  ASSERT_TRUE(read);
  EXPECT_EQ(archive.ReadRecord(), read);
  read->Redo();
  // The record names Pump.1, and its last argument, 1, asks for all instances, so Pump.2 changes
  // with it.
  EXPECT_EQ(line.Find("Pump.2")->GetPartNumber(), "Motor");
}

TEST_F(Replacing, TheRecordsOfANewPartAndOfAnUnloadAreRedoneToo) {
  // The record goes through an archive first, because one just made in the session does nothing on
  // Redo, while one that was read does.
  const auto redo = [](const KIVSpecModification_var& record) {
    KIVMarshalArchive written;
    Must(written.WriteRecord(record));
    KIVMarshalArchive archive(written.GetBytes());
    KIVSpecModification_var(archive.ReadRecord())->Redo();
  };
  line.Save(folder);
  line.Reopen(folder);
  redo(KIVNew<KIVPrdModStartup>(line.Root().Get()));
  EXPECT_EQ(PrdGetLastLoggedPart(), nullptr);  // or each new product would be made from it

  redo(KIVNew<KIVPrdModUnload>(line.Find("Pump.1")));
  // Redoing the unload closes the pump's document, after which the handle gives null.
  EXPECT_EQ(pump.Document(), nullptr);
}

/// A line with a housing. One connection uses a connector that was made on the component, which the
/// line publishes too; another one the face that the housing publishes.
class ReconcilingAPart : public testing::Test {
 protected:
  ReconcilingAPart() {
    const KIVISpecObject_var box = GiveSeat(housing);
    const KIVIProduct_var component = line.Add(line.Root(), housing);
    const KIVIPrdDiscipline_var geometry = line.Root()->GetDiscipline("ASMGEOMETRY", true);
    // Face.2 is the one the housing publishes as its seat, Face.1 is not. A change to an unrelated
    // part treats the two connections differently for that reason.
    for (const char* const face : {"Face.1", "Face.2"}) {
      const KIVIConnection_var connection = geometry->CreateConnection("Joint", nullptr, nullptr);
      connection->AddConnector(On(component, box, face), "First");
    }
    EXPECT_EQ(KIVIPrdObjectPublisher_var(line.Root())->Publish("Top", On(component, box, "Face.1")),
              1);
    line.Save(folder);
  }

  static KIVIConnector_var On(const KIVIProduct_var& product, const KIVISpecObject_var& box,
                              const char* face) {
    return product->AddConnector(KIVShapeServices::FindElement(box, face), nullptr);
  }

  // Both parts that get a seat publish it under the same name, which is what lets a connection
  // pass from one to the other.
  static KIVISpecObject_var GiveSeat(const TestPart& part) {
    const KIVISpecObject_var box = part.AddBox(1, 1, 1);
    EXPECT_EQ(
        KIVIPrdObjectPublisher_var(part.Root())->Publish("Seat", On(part.Root(), box, "Face.2")),
        1);
    return box;
  }

  /// "Face.1 in Housing", after the name of the file, or "cut".
  static std::string TargetOf(const KIVIConnector_var& connector) {
    // A missing connector and a connector without a target both read as "cut", so callers need not
    // tell them apart.
    const KIVISpecObject_var face = connector ? connector->GiveReferenceObject() : nullptr;
    if (!face) return "cut";
    // The stem drops folder and extension: a face in Version2.KIVPart reads "Face.1 in Version2".
    const std::filesystem::path file = PrdDocumentOf(face)->StorageName().ConvertToChar();
    return face->GetName().ConvertToChar() + (" in " + file.stem().string());
  }

  /// The targets of the connections, then the target of the publication.
  std::vector<std::string> Targets() const {
    std::vector<std::string> targets;
    KIVListValKIVBaseUnknown_var* connections = nullptr;
    (void)KIVIPrdDiscipline_var(line.Root()->GetDiscipline("ASMGEOMETRY", false))
        ->ListConnections(connections, nullptr);
    for (const KIVIConnection_var connection : TakeList(connections)) {
      // Lists count from 1, so this is the first connector; the connections in this fixture have
      // just one.
      targets.push_back(TargetOf(TakeList(connection->ListConnectors(nullptr))[1]));
    }
    targets.push_back(TargetOf(KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(line.Root())->GetPublishedObject("Top"))));
    return targets;
  }

  void ExpectAfterReconciling(const TestDocument& with, const std::vector<std::string>& after) {
    const std::vector<std::string> before{"Face.1 in Housing", "Face.2 in Housing",
                                          "Face.1 in Housing"};
    // Stops here if the setup is not as expected, since the later comparisons would then mean
    // nothing.
    ASSERT_EQ(Targets(), before);
    application.Do([&] { Reconcile(line.Find("Housing.1"), with.Root()); });
    EXPECT_EQ(Targets(), after);
    line.Undo();
    EXPECT_EQ(Targets(), before);
    line.Redo();
    EXPECT_EQ(Targets(), after);
    line.Reopen(folder);
    EXPECT_EQ(Targets(), after);
  }

  TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line{"Line"};
  const TestPart housing{"Housing"};
};

TEST_F(ReconcilingAPart, WithANewVersionReaimsConnectionsAndPublications) {
  // A copy of the file is related to the housing, so both faces are found again in it, published
  // or not.
  Must(KIVDocumentServices::SaveCopy(housing.Document(), folder.File("Version2.KIVPart")));
  ExpectAfterReconciling(TestAssembly::Open(folder.File("Version2.KIVPart")),
                         {"Face.1 in Version2", "Face.2 in Version2", "Face.1 in Version2"});
}

TEST_F(ReconcilingAPart, WithAnotherOneKeepsOnlyWhatBothPublish) {
  const TestPart cast("Cast");
  GiveSeat(cast);
  cast.Save(folder);
  // The cast has a box with a Face.1 too, but equal names do not make the faces the same. Just the
  // seat, published by both, carries over; the connection on Face.1 and the line's publication of
  // it are cut.
  ExpectAfterReconciling(cast, {"cut", "Face.2 in Cast", "cut"});
}

TEST(WarmStart, RedoesTheReplacesOfACrashedSessionUpToTheLastWholeRecord) {
  const TemporaryFolder folder;
  const KIVUnicodeString linePath = folder.File("Line.KIVProduct"), logPath = folder.File("log");
  ASSERT_TRUE(InNewProcess([&] {
    const TestAssembly line("Line"), motor("Motor"), fan("Fan");
    // The inner call runs first and makes Pump.1 with a new reference. The outer one adds that
    // reference again as Pump.2.
    line.Add(line.Root(), line.Add(line.Root(), "Pump"));
    for (const TestAssembly& each : {line, motor, fan}) each.Save(folder);

    // Started after the files are saved, so the log begins with the replaces and the line's file
    // knows nothing of them.
    KIVOmbAutoSaveManager::Start(logPath);
    KIVOmbAutoSaveManager* const log = KIVOmbAutoSaveManager::GetAutoSaveManager();
    // The records are logged without being carried out. A changed line can therefore come from
    // nothing but the redo.
    Must(log->SaveToLogFile(KIVNew<KIVPrdModReplace>(line.Find("Pump.1"), motor.Root(), 0)));
    // A copy of the log with one record, whose length later marks where the second begins.
    folder.Write("first", folder.Read("log"));
    // This record names its new reference by path, the first by the product itself, so both forms
    // are read back.
    Must(log->SaveToLogFile(KIVNew<KIVPrdModReplace>(line.Find("Pump.2"), fan.Path(), 0)));
  }));
  const auto afterWarmStart = [&](const std::string& log) {
    // Resetting first drops what the previous round left open; otherwise the line might be
    // answered from the session and not from its file and the log.
    KIVResetSession();
    KIVOmbAutoSaveManager::Start(folder.Write("log", log));
    return TestAssembly::Open(linePath).Dump();
  };
  const std::string whole = folder.Read("log");
  const std::size_t endOfFirst = folder.Read("first").size();
  EXPECT_EQ(afterWarmStart(whole), "Line\n  Pump.1 (Motor)\n  Pump.2 (Fan)\n");

  // A prime step falls on every kind of field.
  for (std::size_t at = 0; at < whole.size(); at += at + 8 < endOfFirst ? 37 : 7) {
    // The step is 37 until close to the end of the first record and 7 after it. If that record
    // ended at 200, the positions would run 0, 37 and so on to 185, then 222, 229 and onwards.
    SCOPED_TRACE(at);
    // Damage in the first record stops everything, even though the second is intact behind it.
    // From `endOfFirst` on, the first is whole and is redone, and the second is left out.
    const char* const expected =
        at < endOfFirst ? "Line\n  Pump.1\n  Pump.2\n" : "Line\n  Pump.1 (Motor)\n  Pump.2\n";
    std::string damaged = whole;
    // Flips one bit, so the byte is certain to differ from the original whatever it was.
    damaged[at] ^= 0x40;
    // The same position is tried twice: as the point where the log breaks off and as a wrong byte
    // in a log of full length. Both must give the same result.
    EXPECT_EQ(afterWarmStart(whole.substr(0, at)), expected);
    EXPECT_EQ(afterWarmStart(damaged), expected);
  }
  // Leaves no session open on the last damaged log for tests that run afterwards.
  KIVResetSession();
}

}  // namespace
