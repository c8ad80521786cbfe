// Short sequences in which something is away for a while: unloaded, removed, or left to the cache.

#include <gmock/gmock.h>

#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/interfaces/KIVIPrdComponentFather.h"
#include "product/model/PrdRoots.h"
#include "product/tests/Checks.h"
#include "product/tests/Shop.h"

namespace {

using testing::HasSubstr;

/// Also while the assembly is away: a copy with a colour of its own is stored.
void KeepInMemory(const KIVIVisProperties_var& copy) {
  KIVVisPropertiesValues red;
  red.SetValue(KIVVisColor, 0xFF0000);
  Must(copy->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
}

TEST(Absence, ACopyThatComesBackWithItsAssemblyKnowsWhatWasSwitchedMeanwhile) {
  Shop shop(kPlain);
  for (const char* path : {"Line.1/Pump.1/Bolt.1", "Line.1/Pump.1/Nut.1"}) {
    KeepInMemory(shop.plant.Find(path));
  }
  // Both handles are taken before the unload and asked again after the load, so it is the kept
  // copies that must have learnt of the changes.
  const KIVIPrdGhost_var bolt = shop.plant.Find("Line.1/Pump.1/Bolt.1");
  const KIVIPrdGhost_var nut = shop.plant.Find("Line.1/Pump.1/Nut.1");
  // Without this the two negative answers at the end would prove nothing.
  ASSERT_TRUE(bolt->IsActiveInStructure() && nut->IsActiveInStructure());

  KIVIProduct_var line = shop.plant.Find("Line.1");
  shop.Unload(line);
  // The bolt is switched off by itself in the pump, the nut only through the line above it. That
  // is why the end asks the bolt for IsActive and the nut for IsActiveInStructure.
  shop.Do([&] { Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Deactivate()); });
  shop.Do([&] { Must(KIVIPrdGhost_var(line)->Deactivate()); });
  shop.Do([&] { Must(KIVPrdLoadServices::Load(line)); });
  EXPECT_FALSE(bolt->IsActive());
  EXPECT_FALSE(nut->IsActiveInStructure());
}

TEST(Absence, AStepThatShowsWhatIsShownAnywayStaysWhenThePartLeaves) {
  Shop shop(kPlain);
  shop.SaveAll();
  // Leaves the step below as the only one that the plant can undo.
  shop.plant.Document()->EmptyUndo();
  // One step with two parts: a move that changes the plant, and a choice of the shape that the
  // bolt shows already. The second must not tie the step to the bolt's document.
  shop.Do([&] {
    Place(shop.plant.Find("Pump.1"), 5, 0, 0);
    // Nobody has asked yet what the bolt shows.
    const KIVIProductInSession_var bolt(shop.bolt.Root());
    Must(bolt->SetActiveShapeRep("Default", /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1, 0));
  });
  shop.SaveAll();
  Must(KIVDocumentServices::Unload({shop.bolt.Document()}));
  // S_OK means that the step has outlived the unload; the dump then tells that the move in it was
  // really undone.
  EXPECT_EQ(shop.plant.Document()->Undo(), S_OK);
  EXPECT_THAT(shop.plant.Dump(), testing::Not(HasSubstr("at 5 0 0")));
}

TEST(Absence, AStepOutlivesALinkThatItPutOutOfDateAndTellsTheOneThatIsOpenedLater) {
  Shop shop(kPlain);
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("Link"))
           ->SetProductValue(shop.line.Find("Pump.1/Bolt.1")));
  // Looks the link up on each call, because the line is closed and opened again in between and an
  // old handle would not lead to the new link.
  const auto isUpToDate = [&] {
    return KIVISpecUpdate_var(MembersOf(shop.line, "KIVIPrdLink")[1])->IsUpToDate(nullptr) != 0;
  };
  (void)KIVISpecUpdate_var(MembersOf(shop.line, "KIVIPrdLink")[1])->Update(nullptr);
  const KIVISpecObject_var face(shop.FaceOfBolt());
  // Three corners of one triangle, at 6 0 0, 0 1 0 and 0 0 1. Any change of the face would do to
  // put the link out of date.
  const double corners[] = {6, 0, 0, 0, 1, 0, 0, 0, 1};
  shop.Do([&] { Must(KIVShapeServices::SetTriangles(face, corners)); });
  EXPECT_FALSE(isUpToDate());
  // Undo is called on the bolt, though the link whose state must return lies in the line.
  shop.bolt.Undo();
  EXPECT_TRUE(isUpToDate());

  shop.SaveAll();
  // The plant goes before the line that it contains. The bolt is not removed, so its undone step
  // can still be redone further down.
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  Must(KIVDocumentServices::Remove(shop.line.Document()));
  shop.OpenAll();
  EXPECT_TRUE(isUpToDate());
  // The link was loaded after the step had been undone, so the step cannot have known it when it
  // was first done.
  shop.bolt.Redo();
  EXPECT_FALSE(isUpToDate());
}

TEST(Absence, AConnectorLeadsIntoThePartThatHasComeMeanwhile) {
  Shop shop(kPlain);
  // The handle is kept over the unload and the replacement. Afterwards it is the same place, but
  // with the nut in it.
  const KIVIProduct_var copy = shop.plant.Find("Line.1/Pump.1/Bolt.1");
  KeepInMemory(copy);
  const KIVIConnector_var connector = shop.ConnectorOn(copy);
  KIVIProduct_var line = shop.plant.Find("Line.1");
  shop.Unload(line);
  const KIVIProduct_var nut = shop.pump.Find("Nut.1")->GetReferenceProduct();
  // The exchange happens in the pump while the line that holds the copy is unloaded, so the copy
  // learns of it at the load.
  shop.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(shop.pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(shop.pump.Find("Bolt.1")), KIVIAProduct_var(nut), 0,
                              successor.Out()));
  });
  shop.Do([&] { Must(KIVPrdLoadServices::Load(line)); });
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(PrdDocumentOf(nut))[1];
  // The connector sat on the face of this name in the bolt; now the nut's own face must be found
  // under it.
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, "Face.2");
  KIVIConnector_var found;
  // Asks for a connector that exists already. Finding the old one shows that it was carried over
  // and not made anew.
  Must(KIVIPrdVConnectors_var(copy)->RetrieveConnector(found.Out(), face, /*mode: existing*/ 1));
  EXPECT_EQ(found, connector);
  EXPECT_EQ(connector->GiveReferenceObject(), face);
}

TEST(Absence, ACopyThatWasFlexibleWithoutItsPartFollowsTheFirstMoveOfItsComponent) {
  Shop shop(kCache);
  const KIVIBlockMovable_var pump = shop.plant.Find("Pump.1");
  shop.Do([&] { pump->MakeSoftAssembly(nullptr); });
  // Moves the bolt in the plant's Pump.1 alone, which is possible since that component is soft.
  shop.Do([&] { Place(shop.plant.Find("Pump.1/Bolt.1"), 5, 0, 0); });
  const std::string flexible = shop.plant.Dump();
  // Being rigid again, Pump.1 has to show the pump's own positions, so the move to 14 in the pump
  // must appear in the plant.
  shop.Do([&] { pump->MakeRigidAssembly(nullptr); });
  shop.Do([&] { Place(shop.pump.Find("Bolt.1"), 14, 0, 0); });
  const std::string moved = shop.plant.Dump();
  EXPECT_THAT(moved, HasSubstr("\n  Pump.1\n    Bolt.1 at 14 0 0"));

  // Two steps back are the move and the return to rigid, which gives the flexible state with the
  // bolt at 5. Two steps forward lead to 14 again.
  for (int step = 0; step < 2; ++step) shop.pump.Undo();
  EXPECT_EQ(shop.plant.Dump(), flexible);
  for (int step = 0; step < 2; ++step) shop.pump.Redo();
  EXPECT_EQ(shop.plant.Dump(), moved);
}

TEST(Absence, WhatIsSaidBelowAnUnloadedAssemblyStaysWithThePlaceOfThatAbove) {
  Shop shop(kPlain);
  const TestAssembly version = shop.MakeVersion(shop.line, "Line B");
  const KIVIProduct_var bolt = shop.plant.Find("Line.1/Pump.1/Bolt.1");
  // A connection in the plant that ends at a bolt two levels down, so there is a path to watch
  // besides the positions.
  shop.Do([&] { shop.Connect(shop.plant, bolt->AddConnector(shop.FaceOfBolt(), nullptr)); });
  // Joins the path at which the connection ends with the dump of the pump, so one comparison
  // covers both. The face is checked on the way.
  const auto dump = [&] {
    const KIVIConnection_var joint = ConnectionsOf(shop.plant.Root())[1];
    const KIVIConnector_var end = TakeList(joint->ListConnectors(nullptr))[1];
    EXPECT_EQ(end->GiveReferenceObject(), shop.FaceOfBolt());
    return PathOf(end->GiveAssociatedConnectable()) + "\n" + Dump(shop.plant.Find("Line.1/Pump.1"));
  };
  const std::string rigid = dump();
  shop.Do([&] { Place(shop.plant.Find("Line.1/Pump.1/Nut.1"), 5, 0, 0); });
  const std::string posed = dump();
  // Runs the work on Line.1 while the pump below it is unloaded, loads the pump again and returns
  // what is seen then. The component is looked up anew, as the work may have exchanged it.
  const auto whileUnloaded = [&](const std::function<void(const KIVIProduct_var&)>& work) {
    shop.Unload(shop.plant.Find("Line.1/Pump.1"));
    shop.Do([&] { work(shop.plant.Find("Line.1")); });
    KIVIProduct_var pump = shop.plant.Find("Line.1/Pump.1");
    shop.Do([&] { Must(KIVPrdLoadServices::Load(pump)); });
    return dump();
  };
  // Cut and paste make Line.1 leave the plant and come back, and the nut's place must come back
  // with it.
  EXPECT_EQ(whileUnloaded([&](const KIVIProduct_var& line) {
              KIVListValKIVBaseUnknown_var pasted;
              Must(KIVSpecClipboard::Cut({line}));
              Must(KIVSpecClipboard::Paste(shop.plant.Root(), "KIVProdCont", pasted));
            }),
            posed);
  // The version takes the place of the line, and what was said below the line must hold for it
  // too.
  EXPECT_EQ(whileUnloaded([&](const KIVIProduct_var& line) {
              KIVIAProduct_var successor;
              Must(KIVIAProducts_var(shop.plant.Root())
                       ->ReplaceProduct(KIVIAProduct_var(line), KIVIAProduct_var(version.Root()), 0,
                                        successor.Out()));
            }),
            posed);
  // Comes last, because it gives up the position of the nut that the two cases before compare
  // with. The unloaded pump must lose it as well.
  EXPECT_EQ(
      whileUnloaded([](const KIVIBlockMovable_var& line) { line->MakeRigidAssembly(nullptr); }),
      rigid);
}

TEST(Absence, AnAssemblyThatIsMadeRigidBeforeAnybodyHasLookedKeepsItsOwnPlace) {
  Shop shop(kPlain);
  // A product inside the cell's own document, so the line sits one level below the root of the
  // cell.
  const KIVIProduct_var frame = TestAssembly::Add(shop.cell.Root(), "Frame");
  TestAssembly::Add(frame->GetReferenceProduct(), shop.line);
  shop.Do([&] { Place(shop.cell.Find("Frame.1/Line.1"), 5, 0, 0); });
  const std::string placed = shop.cell.Dump();
  shop.SaveAll();
  shop.CloseAll();
  // No dump is made between opening and the change, so nothing has read the positions yet.
  shop.Open(shop.line);
  shop.Open(shop.cell);
  shop.Do(
      [&] { KIVIBlockMovable_var(shop.cell.Find("Frame.1/Line.1"))->MakeRigidAssembly(nullptr); });
  // Making Line.1 rigid concerns what lies inside it. Its own place at 5 0 0 in the frame must
  // stay.
  EXPECT_EQ(shop.cell.Dump(), placed);
}

TEST(Absence, APositionThatIsPastedAgainIsShownWhereAnUndoneMoveWas) {
  Shop shop(kCache);
  Place(shop.plant.Find("Pump.1/Bolt.1"), 27, 0, 0);
  // With the cell in the line, what is pasted into the cell shows in the plant below
  // Line.1/Cell.1.
  TestAssembly::Add(shop.line.Root(), shop.cell);
  shop.Do([&] { Must(shop.Paste(shop.plant.Find("Pump.1"), shop.cell.Root(), "KIVProdCont")); });
  const std::string pasted = shop.plant.Dump();
  // Said from the plant, about a bolt that came in with the paste.
  shop.Do([&] { Place(shop.plant.Find("Line.1/Cell.1/Pump.1/Bolt.1"), 5, 0, 0); });
  shop.plant.Undo();
  // The pasted pump disappears and returns. Its bolt must then stand where the paste put it, not
  // at the 5 of the move undone before.
  shop.cell.Undo();
  shop.cell.Redo();
  EXPECT_EQ(shop.plant.Dump(), pasted);
}

TEST(Absence, APositionThatIsRedoneAfterItsPartCameBackIsShownAndSaved) {
  Shop shop(kPlain);
  // The position is given while the part itself is not in session.
  shop.Unload(shop.pump.Find("Bolt.1"));
  shop.Do([&] {
    KIVIBlockMovable_var(shop.line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
    Place(shop.line.Find("Pump.1/Bolt.1"), 5, 0, 0);
  });
  shop.line.Undo();
  // The part comes back while the step is undone, so the redo meets a state that the step was not
  // made in.
  shop.Open(shop.bolt);
  const std::string rigid = shop.plant.Dump();  // The look makes copies of the part's own bag.
  shop.line.Redo();
  const std::string flexible = shop.plant.Dump();
  EXPECT_THAT(flexible, HasSubstr("Bolt.1 at 5 0 0"));

  shop.line.Undo();
  EXPECT_EQ(shop.plant.Dump(), rigid);
  shop.line.Redo();
  // The redone position has to be in the file too, not just in memory.
  shop.Reopen();
  EXPECT_EQ(shop.plant.Dump(), flexible);
  EXPECT_TRUE(KIVIBlockMovable_var(shop.line.Find("Pump.1"))->IsSoft());
}

TEST(Absence, TheLinkToAPartThatCameLaterFollowsTheRemovalOfALocalProductAboveIt) {
  Shop shop(kPlain);
  // The inner call puts Kit into the line's own document, the outer one puts the bolt into Kit.
  // The line thus refers to the bolt directly and not just by way of the pump.
  TestAssembly::Add(TestAssembly::Add(shop.line.Root(), "Kit")->GetReferenceProduct(), shop.bolt);
  shop.Unload(shop.pump.Find("Bolt.1"));
  // Happens with the bolt unloaded, so there is no document yet to unlink.
  shop.Do([&] { TestAssembly::Remove(shop.line.Find("Kit.1")); });
  shop.Open(shop.bolt);
  const auto isLinked = [&] { return shop.line.Document()->IsDocForUndo(shop.bolt.Document()); };
  // The bolt is still in Pump.1, but that does not count as a link of the line's own.
  EXPECT_FALSE(isLinked());
  shop.line.Undo();
  EXPECT_TRUE(isLinked());
  shop.line.Redo();
  EXPECT_FALSE(isLinked());
}

TEST(Absence, AComponentWithAPositionOfItsOwnMovesAloneAfterItsFirstBrotherWasReplaced) {
  Shop shop(kPlain);
  KIVIBlockMovable_var(shop.plant.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  shop.SaveAll();
  // The plant is closed while the pump changes, so it has to match its stored positions to the new
  // components when it is opened.
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  KIVIAProduct_var successor;
  // The first component of the pump becomes a second nut. If positions were matched by order or by
  // part alone, Nut.1 could get the wrong one.
  Must(KIVIAProducts_var(shop.pump.Root())
           ->ReplaceProduct(KIVIAProduct_var(shop.pump.Find("Bolt.1")),
                            KIVIAProduct_var(shop.pump.Find("Nut.1")), 0, successor.Out()));
  shop.Open(shop.plant);

  const std::string design = shop.pump.Dump();
  Must(KIVIMovable_var(shop.plant.Find("Pump.1/Nut.1"))
           ->SetAbsPosition(KIVMathTransformation({}, {7, 0, 0})));
  EXPECT_THAT(Dump(shop.plant.Find("Pump.1")), HasSubstr("Nut.1 at 7 0 0"));
  // The move was made in the soft Pump.1 of the plant, so the pump itself must not have changed.
  EXPECT_EQ(shop.pump.Dump(), design);
}

TEST(Absence, TheDuplicateOfAPartDoesNotTakeTheNameOfAnUnloadedOne) {
  Shop shop(kPlain);
  Must(shop.Paste(shop.pump.Find("Nut.1"), shop.cell.Root(), "KIVSpecBreakLink"));
  // The first duplicate is out of session but still belongs to the cell, so its name is taken.
  shop.Unload(shop.cell.Find("Nut.1"));
  Must(shop.Paste(shop.pump.Find("Nut.1"), shop.line.Root(), "KIVSpecBreakLink"));
  EXPECT_THAT(shop.line.Dump(), HasSubstr("Copy (2) of Nut"));
}

TEST(Absence, TheDuplicateOfAPartDoesNotTakeTheFileOfOneInAClosedAssembly) {
  Shop shop(kPlain);
  Must(shop.Paste(shop.pump.Find("Nut.1"), shop.cell.Root(), "KIVSpecBreakLink"));
  shop.Reopen();
  // Neither the cell nor its duplicate is open now, and just the file on disk tells that the name
  // is in use.
  shop.CloseAll();
  shop.Open(shop.line);
  Must(shop.Paste(shop.pump.Find("Nut.1"), shop.line.Root(), "KIVSpecBreakLink"));
  EXPECT_THAT(shop.line.Dump(), HasSubstr("Copy (2) of Nut"));
  // Saving would show a clash of two parts that want the same file.
  EXPECT_EQ(KIVDocumentServices::Save(shop.line.Document()), S_OK);
}

TEST(Absence, ABackupThatIsSavedOverAnUnloadedPartComesBackAsThatPart) {
  Shop shop(kWindow);
  const TestDocument nut = shop.documents[5];
  const KIVUnicodeString path = nut.Path(), backupPath = path + ".old.KIVPart";
  Must(KIVDocumentServices::SaveCopy(nut.Document(), backupPath));
  shop.Unload(shop.pump.Find("Nut.1"));
  KIVDocument* backup = nullptr;
  Must(KIVDocumentServices::Open(backupPath, backup));
  // The backup takes over the path of the unloaded nut, which the pump still refers to.
  Must(KIVDocumentServices::SaveAs(backup, path));
  // The pump must accept the document as its nut and link to it, though it was opened under
  // another name.
  EXPECT_TRUE(shop.pump.Document()->IsDocForUndo(backup));
  for (const Invariant& invariant : Invariants()) EXPECT_NO_THROW(invariant.check(shop));
}

TEST(Absence, AStoredChoiceOfShapeHoldsWhenItsPartIsBackByAChangeOfMode) {
  Shop shop(kPlain);
  const KIVIProductInSession_var pump = shop.line.Find("Pump.1");
  // Stored with the component, so it does not depend on the pump staying in session.
  Must(pump->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, /*persist=*/1));
  shop.SaveAll();
  Must(KIVDocumentServices::Unload({shop.pump.Document()}));
  // The pump is not opened directly here; the change of mode above it has to bring it back.
  shop.Switch(shop.plant.Root(), "ProdMode");
  KIVUnicodeString shown;
  // Asked through the handle from before the unload.
  Must(pump->GetActiveShapeName(shown));
  EXPECT_EQ(shown, "Frame");
}

TEST(Absence, CopyingAnAssemblyLoadsNoneOfThePartsThatItOnlyShows) {
  Shop shop(kCache);
  const std::string before = Dump(shop.line.Find("Pump.1"));  // The look makes copies of its parts.
  Must(shop.Paste(shop.line.Find("Pump.1"), shop.cell.Root(), nullptr));
  EXPECT_EQ(Dump(shop.cell.Find("Pump.1")), before);
  // The part must still be missing from the session after the paste and the look at its result.
  EXPECT_FALSE(shop.bolt.Document());
  // Copying the assembly itself, and not a component of it, takes another way to the same demand.
  Must(KIVSpecClipboard::Copy({shop.pump.Root()}));
  EXPECT_FALSE(shop.bolt.Document());
}

TEST(Absence, AChoiceForAllPlacesIsNotStoredBehindARingWhereACopyWouldFindIt) {
  // In this ring the cell and the pump contain each other, so Cell.1/Pump.1/Cell.1/Pump.1 could go
  // on without end.
  Shop shop(kWindow, /*withCache=*/false, /*withWindow=*/true, /*withRing=*/true);
  const KIVIProduct_var bolt = shop.pump.Find("Bolt.1");
  shop.Do([&] { shop.Connect(shop.pump, bolt->AddConnector(shop.FaceOfBolt(), nullptr)); });
  (void)Describe(shop);  // The look makes copies there.
  const KIVIProductInSession_var shown = shop.cell.Find("Pump.1/Bolt.1");
  // Chosen in the cell for all places where the bolt is shown.
  shop.Do([&] { Must(shown->SetActiveShapeRep("Shape 1", 1, /*all*/ 1, KIVRep3D, 1, 1)); });
  // Duplicates the cell as seen behind the pump, which is where a choice stored too deep would be
  // found and taken along.
  Must(shop.Paste(shop.plant.Find("Pump.1/Cell.1"), shop.line.Root(), "KIVSpecBreakLink"));
  EXPECT_TRUE(HasChosenItsShape(shop.plant.Find("Cell.1/Pump.1/Bolt.1")));
  EXPECT_FALSE(HasChosenItsShape(shop.line.Find("Cell.1/Pump.1/Bolt.1")));
}

TEST(Absence, AnUnloadMakesAVisualizationFileOnlyForAPartThatIsPlaced) {
  Shop shop(kPlain);
  // Switched on after the parts were loaded, so they are in session and can be unloaded below.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Nut.1")); });
  shop.SaveAll();
  // No step of the plant is left that could bring the nut back.
  shop.plant.Document()->EmptyUndo();
  for (const TestDocument& part : {shop.bolt, shop.documents[5]}) {
    // Taken before the unload, since the handle has no document to ask afterwards.
    const KIVIDocId_var id = part.Document()->GetDocId();
    const bool isPlaced = part.Path() == shop.bolt.Path();
    // Left empty: the document alone says what is to be unloaded.
    KIVIProduct_var none;
    Must(KIVPrdLoadServices::Unload(none, part.Document()));
    EXPECT_EQ(KIVVisualizationFile::Open(id) != nullptr, isPlaced);
  }
}

TEST(Absence, AJointAtAPartThatIsOffFollowsItsFaceIntoAVersionAndIntoNoOtherPart) {
  Shop shop(kPlain);
  const TestAssembly version = shop.MakeVersion(shop.bolt, "Bolt B");
  const KIVIProduct_var bolt = shop.pump.Find("Bolt.1");
  shop.Do([&] { shop.Connect(shop.pump, bolt->AddConnector(shop.FaceOfBolt(), nullptr)); });
  // Exchanges the bolt while it is switched off, switches the successor on and tells in which
  // document the joint ends, or null when it has no end left.
  const auto documentOfEnd = [&](const KIVIProduct_var& successor) {
    shop.Do([&] { Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Deactivate()); });
    shop.Do([&] {
      KIVIProduct_var component;
      shop.pump.Root()->ReplaceProduct(shop.pump.Find("Bolt.1"), successor, component);
    });
    // The successor is found under the old name, so the same path serves before and after the
    // exchange.
    shop.Do([&] { Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Activate()); });
    const KIVIConnection_var joint = ConnectionsOf(shop.pump.Root())[1];
    const auto ends = TakeList(joint->ListConnectors(nullptr));
    return ends.IsEmpty() ? nullptr
                          : PrdDocumentOf(KIVIConnector_var(ends[1])->GiveReferenceObject());
  };
  // The version is related to the bolt and has the like of its face, so the joint follows. The nut
  // is another part, and the joint must not settle on a face there that merely has the same name.
  EXPECT_EQ(documentOfEnd(version.Root()), version.Document());
  EXPECT_EQ(documentOfEnd(shop.documents[5].Root()), nullptr);
}

/// A publication, two links, two connections and an input lead to "Line/Pump.1/Bolt.1".
struct Paths : Shop {
  static constexpr int kCount = 6;

  Paths() : Shop(kPlain) {
    // A second bolt in the pump, with the same publication. A path that goes by the part or by
    // "Head" alone would end at it.
    Must(TestAssembly::Add(pump.Root(), bolt)->SetPrdInstanceName("Spare"));
    const KIVIProduct_var target = line.Find("Pump.1/Bolt.1"), context = line.Find("Bracket.1");
    const auto head =
        KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(target)->GetPublishedObject("Head"));
    // The way to the target as seen from the line: first the component that gets the input, then
    // the one it leads to.
    KIVListPtrIUnknown way{context.GetComponent(), target.GetComponent()};
    Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())
             ->CreateInput(&way, head, KIVBaseUnknown_var().Out()));
    // Four of the six go through the name "Head": the input, this connection, the publication and
    // the second link. The other two name no publication, so a test may rename the component, the
    // publication or both.
    Connect(line, head);
    Connect(line, ConnectorOn(target));
    KIVIPrdObjectPublisher_var(line.Root())->Publish("Joint", PublicationOf(target, "Head"));
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link"))
             ->SetProductValue(target));
    KIVUnicodeString name = "Head";
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("To the head"))
             ->SetValue(KIVIPrdObjectPublisher_var(target), name));
  }

  int CountLeadingTo(const std::string& path) const {
    return std::ranges::count_if(ListPointers(*this), [&](const Pointer& pointer) {
      // The bolt's own publications lie at the path too, but they are no pointers to it from
      // elsewhere. A pointer without a target counts for no path.
      const bool isItsOwn = pointer.name.starts_with("publication " + path);
      return !isItsOwn && !pointer.targets.empty() && PathOf(pointer.targets[0].first) == path;
    });
  }

  void Remove(const char* path) {
    Do([&] { TestAssembly::Remove(line.Find(path)); });
  }

  void Rename(const char* path, const char* name) {
    Do([&] { Must(KIVIAProduct_var(line.Find(path))->SetName(name)); });
  }

  /// What lies above it is closed.
  void OpenPumpAlone() {
    // The files must be up to date, since the closed documents are later compared with what
    // happened to the pump in the meantime.
    SaveAll();
    CloseAll();
    Open(diary);
    Open(pump);
  }

  void RenameInPump(const char* component, const char* name) {
    Do([&] { Must(KIVIAProduct_var(pump.Find(component))->SetName(name)); });
  }

  void RenameHead() {
    Do([&] { KIVIPrdObjectPublisher_var(bolt.Root())->RenamePublication("Head", "Tip"); });
  }

  void PublishFace(const char* name) {
    Do([&] {
      // A new connector on a face other than that of the first "Head", so the dump can tell the
      // two publications apart.
      const KIVIConnector_var face = bolt.Root()->AddConnector(FaceOfBolt(), nullptr);
      EXPECT_TRUE(KIVIPrdObjectPublisher_var(bolt.Root())->Publish(name, face));
    });
  }

  void AddBolt() {
    Do([&] { TestAssembly::Add(pump.Root(), bolt); });
  }

  void CutAndPasteInPump(const char* component) {
    // Both in one step, so one undo takes back the cut together with the paste.
    Do([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({pump.Find(component)}));
      Must(KIVSpecClipboard::Paste(pump.Root(), "KIVProdCont", pasted));
    });
  }

  void AddNutAndBolt() {
    Do([&] {
      const KIVIPrdComponentFather_var father = pump.Root();
      const KIVIProduct_var nut = pump.Find("Nut.1")->GetReferenceProduct();
      KIVListValKIVBaseUnknown_var added;
      KIVPrdComponentAdditionInfo info(0, 0);
      // The nut stands first, so the namesake of the removed bolt is not the first of the new
      // ones. The notification is a call of its own and has to name those that were really added.
      Must(father->AddComponents({nut, bolt.Root()}, added, info));
      Must(father->NotifyComponentsAdded(added));
    });
  }
};

// Nobody looks at the paths in between, which would register them.
TEST(Absence, PathsThatLeadSomewhereAgainAfterARemovalFollowTheNextRename) {
  // Each case removes the target and then gives its name to something again. The paths must take
  // that as their target and follow its next rename.
  const struct {
    const char *what, *removed;
    std::function<void(Paths&)> mend;
  } cases[] = {
      {"a namesake", "Pump.1/Bolt.1", &Paths::AddBolt},
      {"a namesake above the target", "Pump.1",
       [](auto& shop) { shop.Do([&] { TestAssembly::Add(shop.line.Root(), shop.pump); }); }},
      {"a namesake among several new ones", "Pump.1/Bolt.1", &Paths::AddNutAndBolt},
      {"a namesake after a reopen", "Pump.1/Bolt.1",
       [](auto& shop) {
         shop.Reopen();
         shop.AddBolt();
       }},
      {"the second namesake", "Pump.1/Bolt.1",
       [](auto& shop) {
         // The first namesake is undone, so the paths have to let go of it and take the second.
         shop.AddBolt();
         shop.pump.Undo();
         shop.AddBolt();
       }},
      {"a renamed brother", "Pump.1/Bolt.1",
       [](auto& shop) { shop.Rename("Pump.1/Spare", "Bolt.1"); }},
      {"undo and redo", "Pump.1/Bolt.1",
       [](auto& shop) {
         // Brings the bolt back and removes it again before Spare gets its name; the last undo and
         // redo do the same with the rename.
         shop.pump.Undo();
         shop.pump.Redo();
         shop.Rename("Pump.1/Spare", "Bolt.1");
         shop.pump.Undo();
         shop.pump.Redo();
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    {
      Paths shop;
      shop.Remove(c.removed);
      c.mend(shop);
      // The test proper: paths that were merely resolved by name at this moment, and not
      // registered, would stay behind.
      shop.Rename("Pump.1/Bolt.1", "Screw");
      EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), Paths::kCount) << Describe(shop);
    }
    // The shop is gone by now, so the next case starts with an empty session.
    CloseAllDocuments();
  }
}

TEST(Absence, PathsThatWereOpenedAfterARemovalFollowARenameAfterItsUndo) {
  Paths shop;
  shop.SaveAll();
  shop.CloseAll();
  shop.Open(shop.pump);
  // The line is closed, so its paths see the pump for the first time when the bolt is missing.
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Bolt.1")); });
  shop.OpenAll();
  // The undo is older than the opened line, yet it has to reach the paths there.
  shop.pump.Undo();
  shop.Rename("Pump.1/Bolt.1", "Screw");
  EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), Paths::kCount) << Describe(shop);
}

TEST(Absence, PathsInClosedDocumentsFindWhatWasRenamedMeanwhile) {
  // The renames happen while the line is closed. `path` is the name that the target has in the
  // end.
  const struct {
    const char *what, *path;
    std::function<void(Paths&)> rename;
  } cases[] = {
      {"the component", "Screw", [](auto& shop) { shop.RenameInPump("Bolt.1", "Screw"); }},
      {"the component, twice", "Pin",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         // Puts the first new name into a file, so that both renames have to be followed one after
         // the other.
         shop.SaveAll();
         shop.RenameInPump("Screw", "Pin");
       }},
      {"the publication", "Bolt.1", &Paths::RenameHead},
      {"both", "Screw",
       [](auto& shop) {
         shop.RenameHead();
         shop.RenameInPump("Bolt.1", "Screw");
       }},
      {"two that exchange their names", "Spare",
       [](auto& shop) {
         // The exchange goes by way of third names: Bolt.1 becomes Screw, Spare becomes Pin, Screw
         // becomes Spare. Paths to the old Bolt.1 must end at Spare, though that name was somebody
         // else's when the line was saved.
         shop.RenameInPump("Bolt.1", "Screw");
         shop.RenameInPump("Spare", "Pin");
         shop.RenameInPump("Screw", "Spare");
       }},
      {"a component that is then copied", "Screw",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         // The copy comes from a component that was once called Bolt.1, but the paths mean the
         // original.
         shop.Do([&] { Must(shop.Paste(shop.pump.Find("Screw"), shop.pump.Root(), nullptr)); });
       }},
      {"a component that is cut and pasted between two renames", "Pin",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         // The pasted component has to carry on the history of the one that was cut, or the second
         // rename would not be linked to the first.
         shop.CutAndPasteInPump("Screw");
         shop.RenameInPump("Screw", "Pin");
       }},
      {"a component that is cut and pasted after an undo", "Pin",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         // The name Screw is given up again, and the way leads from Bolt.1 straight to Pin.
         shop.pump.Undo();
         shop.CutAndPasteInPump("Bolt.1");
         shop.RenameInPump("Bolt.1", "Pin");
       }},
      {"a component whose new name ends like the spelling of a second holder", "Screw␟2",
       [](auto& shop) { shop.RenameInPump("Bolt.1", "Screw␟2"); }},
      {"a component whose old name a new one has only at first", "Screw",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         shop.SaveAll();
         // The newcomer takes the free name Bolt.1 and soon loses it. Two components have now had
         // that name, and the paths mean the earlier one.
         shop.AddBolt();
         shop.RenameInPump("Bolt.1", "Washer");
       }},
      {"a component whose old name a new one has", "Screw",
       [](auto& shop) {
         shop.RenameInPump("Bolt.1", "Screw");
         shop.AddBolt();
       }},
      {"a component whose old name several had", "Screw",
       [](auto& shop) {
         // Three holders one after the other: the target, then Washer, then the bolt that has the
         // name at the end.
         shop.RenameInPump("Bolt.1", "Screw");
         shop.SaveAll();
         shop.AddBolt();
         shop.RenameInPump("Bolt.1", "Washer");
         shop.SaveAll();
         shop.AddBolt();
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    {
      Paths shop;
      shop.OpenPumpAlone();
      c.rename(shop);
      shop.SaveAll();
      shop.OpenAll();
      const std::string target = std::string("Line/Pump.1/") + c.path;
      EXPECT_EQ(shop.CountLeadingTo(target), Paths::kCount) << Describe(shop);
      // Now with everything open, to see that the paths were not just resolved but also follow
      // from here on.
      shop.Rename(("Pump.1/" + std::string(c.path)).c_str(), "Rivet");
      EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Rivet"), Paths::kCount) << Describe(shop);
      // Takes back Rivet, so that the reopened files must lead to the same target as before.
      shop.line.Undo();
      shop.Reopen();
      EXPECT_EQ(shop.CountLeadingTo(target), Paths::kCount) << Describe(shop);
    }
    CloseAllDocuments();
  }
}

/// A product of its own history in which the target, or its publication, has that name.
struct Exchange : Paths {
  Exchange(bool isPart, const char* name) : m_isPart(isPart) {
    const TestAssembly other = MakeVersion(isPart ? bolt : pump, "Other");
    if (isPart) {
      const KIVIPrdObjectPublisher_var publisher(other.Root());
      // Held before the publication is withdrawn. It must be withdrawn first, as the new name may
      // be "Head" again.
      const auto face = KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject("Head"));
      publisher->Unpublish("Head");
      publisher->Publish(name, face);
    } else {
      // Removed and added anew, so that this bolt shares no history with the one that the paths
      // lead to, even if it gets the same name.
      TestAssembly::Remove(other.Find("Bolt.1"));
      Must(TestAssembly::Add(other.Root(), bolt)->SetPrdInstanceName(name));
    }
    other.Save(folder);
    // Just the path is kept, because tests close every document in between; Other() opens it
    // again.
    m_file = other.Path();
  }

  TestAssembly Other() const { return TestAssembly::Open(m_file); }

  /// Normally the component is exchanged for a new one.
  void Replace(bool staysTheSame = false) { ReplaceBy(Other().Root(), staysTheSame); }

  void ReplaceBy(const KIVIProduct_var& other, bool staysTheSame = false) {
    // A part is replaced in the pump, a pump in the line, so that father must be open.
    const TestDocument& father = m_isPart ? pump : line;
    const KIVIProduct_var old = father.Find(m_isPart ? "Bolt.1" : "Pump.1");
    Do([&] {
      // With `old` handed in, the component itself stays and gets another product. With null, a
      // new component takes its place.
      KIVIProduct_var successor = staysTheSame ? old : nullptr;
      EXPECT_TRUE(father.Root()->ReplaceProduct(old, other, successor));
    });
  }

 private:
  const bool m_isPart;
  KIVUnicodeString m_file;
};

TEST(Absence, PathsFindWhatWasRenamedInAProductThatIsReplacedByAnother) {
  const auto renameBolt = [](Paths& shop) { shop.RenameInPump("Bolt.1", "Screw"); };
  const struct {
    const char* what;
    bool isPart;
    const char *name, *path;
    std::function<void(Paths&)> rename;
  } cases[] = {
      {"the new name of the component", false, "Screw", "Line/Pump.1/Screw", renameBolt},
      {"the old name of the component", false, "Bolt.1", "Line/Pump.1/Bolt.1", renameBolt},
      {"the new name of the publication", true, "Tip", "Line/Pump.1/Bolt.1", &Paths::RenameHead},
      {"the old name of the publication", true, "Head", "Line/Pump.1/Bolt.1", &Paths::RenameHead},
  };
  for (const auto& c : cases) {
    std::string whenOpen;
    // The open case must come first for each way of replacing a product, as its text is what the
    // closed one is compared with.
    for (const auto& [isOpen, staysTheSame] :
         {std::pair(true, false), {false, false}, {true, true}, {false, true}}) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(isOpen);
      SCOPED_TRACE(staysTheSame);
      {
        Exchange shop(c.isPart, c.name);
        if (!isOpen) shop.OpenPumpAlone();
        c.rename(shop);
        shop.SaveAll();
        // Just enough for the replacement; the other documents follow after it.
        if (!isOpen) shop.Open(shop.line);
        shop.Replace(staysTheSame);
        shop.OpenAll();
        const std::string all = Describe(shop);
        EXPECT_EQ(shop.CountLeadingTo(c.path), Paths::kCount) << all;
        if (isOpen) whenOpen = all;
        // It must make no difference whether the paths saw the rename happen or found it when they
        // were opened.
        EXPECT_EQ(all, whenOpen);
      }
      CloseAllDocuments();
    }
  }
}

TEST(Absence, PathsFindWhatTheyMeantWhenTheProductThatWasReplacedIsBack) {
  for (const bool isUndone : {true, false}) {
    for (const bool isOpen : {true, false}) {
      SCOPED_TRACE(std::string(isUndone ? "undone" : "replaced") +
                   (isOpen ? ", open" : ", closed"));
      {
        Exchange shop(/*isPart=*/false, "Bolt.1");
        if (!isOpen) shop.OpenPumpAlone();
        shop.RenameInPump("Bolt.1", "Screw");
        shop.SaveAll();
        shop.OpenAll();
        shop.Replace();
        if (isUndone) {
          shop.line.Undo();
        } else {
          // Changes the name in the product that is about to leave. That rename must not rub off
          // on the paths, which mean the pump's Screw.
          shop.Do([&] { Must(KIVIAProduct_var(shop.Other().Find("Bolt.1"))->SetName("Pin")); });
          shop.ReplaceBy(shop.pump.Root());
        }
        // The answer has to come from the files, not from what the session still remembers.
        shop.Reopen();
        EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), Paths::kCount) << Describe(shop);
      }
      CloseAllDocuments();
    }
  }
}

TEST(Absence, PathsAreRightAfterRenamesInAProductThatHasTakenAPlace) {
  Exchange shop(/*isPart=*/false, "Bolt.1");
  shop.RenameInPump("Bolt.1", "Screw");
  shop.Replace();
  // A pointer to the nut, so that the name Screw has an owner of its own and a mix-up would show
  // in both counts.
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("Nut"))
           ->SetProductValue(shop.line.Find("Pump.1/Nut.1")));
  shop.Rename("Pump.1/Nut.1", "Screw");  // as paths to the bolt call that
  // The target is now called Pin, while the name that it had in the replaced pump belongs to the
  // nut.
  shop.Rename("Pump.1/Bolt.1", "Pin");
  // Looked at in memory first and then as read from the files.
  for (int look = 0; look < 2; ++look) {
    const std::string all = Describe(shop);
    EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Pin"), Paths::kCount) << all;
    EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), 1) << all;
    shop.Reopen();
  }
}

TEST(Absence, PathsInAProductThatHasTakenAPlaceLeadWhereTheyDid) {
  // The target in this product is called Screw from the start, and below it gets a second bolt by
  // the name of Bolt.1.
  Exchange shop(/*isPart=*/false, "Screw");
  const TestAssembly other = shop.Other();
  shop.Do([&] {
    // As paths from above may call the screw.
    const KIVIProduct_var bolt = TestAssembly::Add(other.Root(), shop.bolt);
    Must(bolt->SetPrdInstanceName("Bolt.1"));
    // Two paths of the product's own that mean its Bolt.1. They must not follow the rename made in
    // the pump that it replaces.
    KIVIPrdObjectPublisher_var(other.Root())->Publish("Out", PublicationOf(bolt, "Head"));
    shop.Connect(other, shop.ConnectorOn(bolt));
  });
  other.Save(shop.folder);
  shop.RenameInPump("Bolt.1", "Screw");
  shop.Replace();
  for (int look = 0; look < 2; ++look) {
    const std::string all = Describe(shop);
    // Face.1 is the face behind "Head", Face.2 that of the connector, so both ways of pointing are
    // checked.
    EXPECT_THAT(all, HasSubstr("publication Line/Pump.1!Out: Line/Pump.1/Bolt.1!Face.1"));
    EXPECT_THAT(all, HasSubstr("connection Line/Pump.1!Joint: Line/Pump.1/Bolt.1!Face.2"));
    EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), Paths::kCount) << all;
    shop.Reopen();
  }
}

TEST(Absence, PathsToTwoPublicationsStayApartAfterRenamesInAPartThatHasTakenAPlace) {
  Exchange shop(/*isPart=*/true, "Head");
  // Done in the bolt that is about to be replaced; the successor still publishes "Head".
  shop.RenameHead();
  shop.Replace();
  const KIVIProduct_var other = shop.Other().Root();
  const KIVIPrdObjectPublisher_var publisher(other);
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(PrdDocumentOf(other))[1];
  KIVUnicodeString name = "Side";
  shop.Do([&] {
    // Another face under another name, so that the links can be told apart by where they end:
    // Face.3 for the new one, Face.1 for the old.
    publisher->Publish(name, other->AddConnector(KIVShapeServices::FindElement(box, "Face.3"), {}));
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("New"))
             ->SetValue(KIVIPrdObjectPublisher_var(shop.line.Find("Pump.1/Bolt.1")), name));
  });
  shop.Do([&] { publisher->RenamePublication(name, "Tip"); });  // as paths to the head call that
  for (int look = 0; look < 2; ++look) {
    const std::string all = Describe(shop);
    EXPECT_THAT(all, HasSubstr("link New: Line/Pump.1/Bolt.1!Face.3"));
    EXPECT_THAT(all, HasSubstr("link To the head: Line/Pump.1/Bolt.1!Face.1"));
    shop.Reopen();
  }
}

TEST(Absence, PathsThatWereMadeBetweenARenameAndItsUndoFindWhatTheyMeant) {
  Paths shop;
  shop.OpenPumpAlone();
  shop.RenameInPump("Bolt.1", "Screw");
  shop.RenameHead();
  shop.Do([&] { shop.SaveAll(); });  // no step of undo
  shop.Open(shop.cell);
  TestAssembly::Add(shop.cell.Root(), shop.pump);
  KIVUnicodeString name = "Tip";
  // Stored in the cell with both new names, Screw and Tip, which are taken back while the cell is
  // closed.
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.cell.Container())->CreatePrdLink("Link"))
           ->SetValue(KIVIPrdObjectPublisher_var(shop.cell.Find("Pump.1/Screw")), name));
  shop.SaveAll();
  Must(KIVDocumentServices::Remove(shop.cell.Document()));
  // One undo for each document, the publication first, in the reverse order of the renames.
  shop.bolt.Undo();
  shop.pump.Undo();
  shop.SaveAll();
  shop.Open(shop.cell);
  // The link just made is the only pointer in the cell, so a count of 1 says that it found the
  // bolt under its old name.
  EXPECT_EQ(shop.CountLeadingTo("Cell/Pump.1/Bolt.1"), 1) << Describe(shop);
}

TEST(Absence, APathFindsAComponentWhoseFirstRenameWasUndoneAfterTheFirstSave) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly pump("Pump"), line("Line");
  TestAssembly::Add(pump.Root(), "Bolt");
  // Renamed before the pump has a file, so the link and the first file know just the name Screw.
  application.Do([&] { Must(KIVIAProduct_var(pump.Find("Bolt.1"))->SetName("Screw")); });
  TestAssembly::Add(line.Root(), pump);
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link"))
           ->SetProductValue(line.Find("Pump.1/Screw")));
  line.Save(folder);
  KIVDocument* window = nullptr;
  // The pump has to stay in session when the line is closed, or there would be nothing to undo.
  Must(KIVDocumentServices::Open(pump.Path(), window));
  // Taken while the line is still open, for opening it again by its path.
  const KIVUnicodeString path = line.Path();
  Must(KIVDocumentServices::Remove(line.Document()));
  pump.Undo();

  const KIVIPrdLink_var link = MembersOf(TestAssembly::Open(path), "KIVIPrdLink")[1];
  KIVIProduct* target = nullptr;
  Must(link->ResolveProduct(target));
  EXPECT_EQ(PathOf(KIVIProduct_var::Adopt(target)), "Line/Pump.1/Bolt.1");
  CloseAllDocuments();
}

TEST(Absence, APathToARemovedComponentGoesToNoneThatHadItsLastNameBefore) {
  Paths shop;
  shop.OpenPumpAlone();
  shop.RenameInPump("Spare", "Pin");
  // Spare is the last name of the target, but Pin had it before. With the target removed, going
  // back by that name would wrongly lead to Pin.
  shop.RenameInPump("Bolt.1", "Spare");
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Spare")); });
  shop.SaveAll();
  shop.OpenAll();
  EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Pin"), 0) << Describe(shop);
}

TEST(Absence, PathsInOpenDocumentsStayWithWhatHadTheNameWhenItIsTakenAgain) {
  Paths shop;
  shop.OpenPumpAlone();
  shop.RenameInPump("Bolt.1", "Screw");
  shop.RenameHead();
  shop.SaveAll();
  shop.OpenAll();
  // The line is open and its paths have found Screw already, so a new Bolt.1 must not attract
  // them.
  shop.AddBolt();
  shop.PublishFace("Head");
  // Makes sure that the new bolt really got the old name; otherwise there would be no temptation.
  EXPECT_NE(shop.line.Find("Pump.1/Bolt.1"), nullptr);
  const std::string before = Describe(shop);
  EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), Paths::kCount) << before;
  shop.Reopen();
  // The files must record the same decision, although both names are taken now.
  EXPECT_EQ(Describe(shop), before);
}

TEST(Absence, PathsTellWhoHadANameFromWhoHasItNow) {
  for (const bool isRemoved : {false, true}) {
    SCOPED_TRACE(isRemoved);
    {
      Paths shop;
      shop.OpenPumpAlone();
      shop.RenameInPump("Bolt.1", "Screw");
      shop.RenameHead();
      // In this round the old target is gone, and its paths must end nowhere instead of at the new
      // Bolt.1.
      if (isRemoved) shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Screw")); });
      shop.AddBolt();
      shop.PublishFace("Head");
      shop.SaveAll();
      shop.OpenAll();
      KIVUnicodeString name = "Head";
      // Made after the new bolt has taken both names. This link and the old one are spelt alike,
      // yet must lead to different bolts and faces.
      Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("New"))
               ->SetValue(KIVIPrdObjectPublisher_var(shop.line.Find("Pump.1/Bolt.1")), name));
      for (int look = 0; look < 2; ++look) {
        const std::string all = Describe(shop);
        EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), isRemoved ? 0 : Paths::kCount) << all;
        EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Bolt.1"), 1) << all;
        EXPECT_THAT(all, HasSubstr("link New: Line/Pump.1/Bolt.1!Face.2"));
        const char* const old = "link To the head: Line/Pump.1/Screw!Face.1";
        // The old link must be found exactly when its target still exists.
        EXPECT_EQ(all.find(old) == all.npos, isRemoved) << all;
        shop.Reopen();
      }
    }
    CloseAllDocuments();
  }
}

TEST(Absence, ANamesakeThatAnUndoHasRenamedTakesNoPathAlong) {
  // Paths only wait at a brother that does not publish the name. A look registers their copies.
  for (const char* brother : {"Pump.1/Spare", "Pump.1/Cover.1"}) {
    for (const bool looks : {false, true}) {
      SCOPED_TRACE(std::string(brother) + (looks ? ", looked at" : ""));
      {
        Paths shop;
        TestAssembly::Add(shop.pump.Root(), "Cover");
        // The paths lose their target and would take a brother that gets its name.
        shop.Remove("Pump.1/Bolt.1");
        shop.Rename(brother, "Bolt.1");
        if (looks) (void)Describe(shop);
        // The brother has its own name back, so whatever bound the paths to it must be undone as
        // well.
        shop.pump.Undo();
        shop.Rename(brother, "Screw");
        EXPECT_EQ(shop.CountLeadingTo("Plant/Line.1/Pump.1/Screw"), 0) << Describe(shop);
        EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Screw"), 0) << Describe(shop);
        // A bolt that really bears the name arrives, and all paths must still be free to go to it.
        shop.AddBolt();
        EXPECT_EQ(shop.CountLeadingTo("Line/Pump.1/Bolt.1"), Paths::kCount) << Describe(shop);
      }
      CloseAllDocuments();
    }
  }
}

TEST(Absence, AFileThatIsBackIsMissedAlikeAlsoInAnAssemblyThatWasLoadedWithoutIt) {
  Shop shop(kPlain);
  shop.Do([&] { TestAssembly::Add(shop.cell.Root(), shop.pump); });
  shop.SaveAll();
  shop.CloseAll();
  // Hidden while everything is closed, so the cell is loaded without its pump.
  shop.HideFile(shop.pump);
  shop.OpenAll();
  KIVIProduct_var cell = shop.plant.Find("Cell.1");
  // Unloaded and loaded once more, still without the file.
  shop.Unload(cell);
  shop.Do([&] { Must(KIVPrdLoadServices::Load(cell)); });
  ASSERT_TRUE(shop.BringFileBack());
  // The first look might itself load or note something now that the file is back; the second must
  // not differ from it.
  const std::string first = shop.plant.Dump();
  EXPECT_EQ(shop.plant.Dump(), first);
}

TEST(Absence, AChangeOfModeSurvivesAnAssemblyThatIsClosedAgainBecauseOfARing) {
  Shop shop(kPlain, /*withCache=*/true, /*withWindow=*/false, /*withRing=*/true);
  shop.CloseAll();
  shop.HideFile(shop.pump);
  // The cell is opened while the pump's file is away, so the ring is not closed at this time.
  shop.OpenAll();
  ASSERT_TRUE(shop.BringFileBack());
  const TestDocument nut = shop.documents[5];
  shop.Open(nut);
  // Gives the cell something else that a change of mode has to load, besides the pump that comes
  // back into the ring.
  shop.Do([&] { TestAssembly::Add(TestAssembly::Add(shop.cell.Root(), "Frame"), nut.Root()); });
  shop.SaveAll();
  const KIV_var<KIVISaveLoadError> errors(KIVSession::GetPtrSession());
  // Errors from opening without the pump must not count as those of the change of mode.
  errors->Clear();
  shop.Switch(shop.plant.Find("Cell.1"), "EditMode");
  ASSERT_EQ(errors->GetCount(), 1);
  EXPECT_EQ(errors->GetError(1)->GetMsgId(), "ProductERR_907");  // the pump is refused
  // The refused pump must not stay open either.
  EXPECT_FALSE(shop.pump.Document());
}

}  // namespace
