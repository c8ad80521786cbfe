// Short sequences across subsystems, each of a kind that the random user meets only now and then.

#include <gmock/gmock.h>

#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVFeatureStore.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/PrdLoadChange.h"
#include "product/naming/PrdNameServers.h"
#include "product/testing/ForbiddenCommand.h"
#include "product/tests/Checks.h"
#include "product/tests/Shop.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Asks the server of part numbers that the root of the document uses. The tests take the answer as
// a sign of linking: the number of a part below is known there once its document is linked, and no
// longer when the link is gone.
bool Knows(const TestDocument& document, const char* partNumber) {
  return PrdHolderOf(PrdPartNumberServerOf(document.Root()), partNumber) != nullptr;
}

// Expects the last step to have brought the number. The step is done again at the end, so the
// caller goes on with the state it had.
void ExpectKnownUnlessUndone(const TestDocument& document, const char* partNumber) {
  EXPECT_TRUE(Knows(document, partNumber));
  document.Undo();
  EXPECT_FALSE(Knows(document, partNumber));
  document.Redo();
  EXPECT_TRUE(Knows(document, partNumber));
}

/// A part uses what its neighbour publishes.
KIVIPrdContextInput_var DesignBeside(const KIVIProduct_var& neighbour,
                                     const KIVIProduct_var& context) {
  const auto head =
      KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Head"));
  // The part that is designed comes first and its neighbour second, the reverse of the parameters.
  KIVListPtrIUnknown way{context.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  // The input is kept by the reference of the part, so it belongs to the design and is there
  // wherever the part is used. No command is opened here: callers that need an undo step wrap the
  // call in one.
  Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())
           ->CreateInput(&way, head, input.Out()));
  return input;
}

// Puts another document into the place of one component, as a single command. The product above
// does the exchange, and the 0 limits it to this one instance, whereas the test of the ring passes
// 1 to take all of them.
void Exchange(Shop& shop, const KIVIProduct_var& component, const TestDocument& document) {
  shop.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(component->GetFatherProduct())
             ->ReplaceProduct(KIVIAProduct_var(component), KIVIAProduct_var(document.Root()), 0,
                              successor.Out()));
  });
}

// Cutting and pasting makes a new component, and it has to be inactive like the one it comes from.
// This must hold right after the paste and also when the paste is redone.
TEST(Sequences, ANeighbourThatIsSwitchedOffStaysSoWhenItsPasteIsRedone) {
  Shop shop(kPlain);
  const KIVIProduct_var context = shop.pump.Find("Bolt.1"), neighbour = shop.pump.Find("Nut.1");
  DesignBeside(neighbour, context);
  shop.Do([&] { Must(KIVIPrdGhost_var(neighbour)->Deactivate()); });
  const std::string before = Describe(shop);
  shop.Do([&] {
    // One command for both, so the single undo below takes back the paste and the cut.
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({neighbour}));
    Must(KIVSpecClipboard::Paste(shop.pump.Root(), nullptr, pasted));
  });
  EXPECT_EQ(Describe(shop), before);
  shop.pump.Undo();
  shop.pump.Redo();
  EXPECT_EQ(Describe(shop), before);
}

// The last step changes the bolt, but it takes away what the input of the nut refers to. An undo
// asked of the nut must therefore take back that step first and leave the nut's own rename, the
// older step, as it is.
TEST(Sequences, AStepThatTakesAPartsInputAwayIsUndoneThereBeforeThePartsOwn) {
  Shop shop(kPlain);
  // The reference is kept here because the path leads nowhere once the nut is removed from the
  // pump.
  const KIVIProduct_var nut = shop.pump.Find("Nut.1"), root = nut->GetReferenceProduct();
  shop.Do([&] { DesignBeside(shop.pump.Find("Bolt.1"), nut); });
  shop.Do([&] { KIVIPrdObjectPublisher_var(root)->RenamePublication("Head", "Top"); });
  shop.Do([&] { TestAssembly::Remove(nut); });
  shop.Do([&] { (void)KIVIPrdObjectPublisher_var(shop.bolt.Root())->Unpublish("Head"); });
  KIVDocument* const document = PrdDocumentOf(root);
  Must(document->Undo());
  // The bolt publishes "Head" again, while the nut still has its new name "Top". One undo went
  // exactly one step back.
  EXPECT_THAT(PublicNamesOf(shop.bolt.Root()), ElementsAre("Head"));
  EXPECT_THAT(PublicNamesOf(root), ElementsAre("Top"));
}

// The nut is no longer below the pump when it is renamed, yet the pump answers for it: closing the
// pump is refused while that rename is unsaved. Once saved, the nut goes with the pump.
TEST(Sequences, AnAssemblyIsClosedWithThePartThatWasDesignedAndRemovedThere) {
  Shop shop(kPlain);
  DesignBeside(shop.pump.Find("Bolt.1"), shop.pump.Find("Nut.1"));
  shop.SaveAll();
  shop.CloseAll();
  shop.Open(shop.diary);
  shop.Open(shop.pump);
  const KIVIProduct_var nut = shop.pump.Find("Nut.1")->GetReferenceProduct();
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Nut.1")); });
  KIVDocument* const pump = shop.pump.Document();
  shop.Do([&] { KIVIPrdObjectPublisher_var(nut)->RenamePublication("Head", "Top"); });
  EXPECT_EQ(KIVDocumentServices::Remove(pump), E_FAIL) << "the change of the part would be lost";
  // The first undo takes back the rename, the second the removal. The one redo then removes the
  // nut again, so the pump is closed without it.
  shop.pump.Undo();
  shop.pump.Undo();
  EXPECT_EQ(shop.pump.Find("Nut.1")->GetReferenceProduct(), nut);
  shop.pump.Redo();
  shop.SaveAll();
  EXPECT_EQ(KIVDocumentServices::Remove(pump), S_OK);
  // One document is left, so the bolt and the removed nut are closed too.
  EXPECT_EQ(KIVSession::GetPtrSession()->GetDocuments().Size(), 1) << "the diary";
}

// The nut is saved and no longer used, but the removal can still be undone. Closing its document
// has to fail, or the undo would bring back a component without its part.
TEST(Sequences, APartThatAnUndoCanBringBackStaysOpenAsLongAsItsAssembly) {
  Shop shop(kPlain);
  DesignBeside(shop.pump.Find("Bolt.1"), shop.pump.Find("Nut.1"));
  shop.SaveAll();
  shop.CloseAll();
  shop.Open(shop.diary);
  shop.Open(shop.plant);  // which keeps the pump
  const std::string before = shop.pump.Dump();
  KIVDocument* const nut = PrdDocumentOf(shop.pump.Find("Nut.1")->GetReferenceProduct());
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Nut.1")); });
  shop.SaveAll();
  EXPECT_EQ(KIVDocumentServices::Remove(nut), E_FAIL);
  shop.pump.Undo();
  EXPECT_EQ(shop.pump.Dump(), before);
}

// The cut leaves the part on the clipboard though it was undone. It gets its neighbour only
// afterwards, and then a duplicate is pasted into the line. The input must still name the original
// component as its context and not the duplicate.
TEST(Sequences, APartWhoseCutWasUndoneKeepsItsNeighbourWhenItIsPastedElsewhere) {
  Shop shop(kPlain);
  const KIVIProduct_var local = TestAssembly::Add(shop.pump.Root(), "Local");
  const KIVIProduct_var part = shop.pump.Find("Bolt.1"), neighbour = shop.pump.Find("Nut.1");
  shop.Do([&] { Must(KIVSpecClipboard::Cut({local, part})); });
  shop.pump.Undo();
  const KIVIPrdContextInput_var input = DesignBeside(neighbour, part);
  KIVListValKIVBaseUnknown_var pasted;
  shop.Do([&] { Must(KIVSpecClipboard::Paste(shop.line.Root(), "KIVSpecBreakLink", pasted)); });
  KIVIProduct_var context;
  Must(input->GetContext(context.Out()));
  EXPECT_EQ(context, part);
}

// The pump is pasted twice into itself. Both duplicates have to show the pump as it was before the
// paste, so the second has just a bolt and a nut, and its server does not know the number of the
// first.
TEST(Sequences, AnAssemblyTakesSeveralDuplicatesOfItselfThatKnowNothingOfEachOther) {
  Shop shop(kPlain);
  Must(KIVSpecClipboard::Copy({shop.line.Find("Pump.1"), shop.plant.Find("Pump.1")}));
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Paste(shop.pump.Root(), "KIVSpecBreakLink", pasted));
  const KIVIProduct_var second = shop.pump.Find("Copy (2) of Pump.1")->GetReferenceProduct();
  EXPECT_THAT(ChildNamesOf(second), ElementsAre("Bolt.1", "Nut.1"));
  EXPECT_FALSE(PrdHolderOf(PrdPartNumberServerOf(second), "Copy (1) of Pump"));
}

// Here the pump holds a cell and the cell holds a pump. Replacing all pumps from within the ring
// must also reach the one in the line, and the component that was named in the call must get a
// successor too.
TEST(Sequences, TheComponentThatClosesARingIsReplacedWithAllOthers) {
  Shop shop(kPlain, /*withCache=*/false, /*withWindow=*/false, /*withRing=*/true);
  const std::string before = Describe(shop);
  KIVIAProduct_var successor;
  shop.Do([&] {
    Must(KIVIAProducts_var(shop.line.Find("Pump.1/Cell.1"))
             ->ReplaceProduct(KIVIAProduct_var(shop.line.Find("Pump.1/Cell.1/Pump.1")),
                              KIVIAProduct_var(shop.bolt.Root()), 1, successor.Out()));
  });
  // The component was named through a path from the line, but it stands in the cell, so the
  // successor is found there. It keeps the name "Pump.1" though its part is now the bolt.
  EXPECT_EQ(KIVIProduct_var(successor), shop.cell.Find("Pump.1"));
  for (const TestDocument& document : {shop.line, shop.cell}) {
    EXPECT_EQ(document.Find("Pump.1")->GetReferenceProduct(), shop.bolt.Root());
  }
  shop.line.Undo();
  EXPECT_EQ(Describe(shop), before);
}

// The place 3 is said in the pump and the place 5 in the cell, each of a component one level
// further down the ring. The copy in the line has to show both. The expected text ends where the
// ring comes round to a cell again.
TEST(Sequences, AFlexibleAssemblyThatContainsItselfIsCopiedAsItStands) {
  Shop shop(kPlain, /*withCache=*/false, /*withWindow=*/false, /*withRing=*/true);
  for (const KIVIBlockMovable_var each : {shop.pump.Find("Cell.1"), shop.cell.Find("Pump.1")}) {
    each->MakeSoftAssembly(nullptr);
  }
  Place(shop.pump.Find("Cell.1/Pump.1"), 3, 0, 0);
  Place(shop.cell.Find("Pump.1/Cell.1"), 5, 0, 0);
  Must(shop.Paste(shop.line.Find("Pump.1/Cell.1"), shop.line.Root(), "KIVProdCont"));
  EXPECT_EQ(Dump(shop.line.Find("Cell.1")),
            "Cell.1 flexible\n"
            "  Pump.1 at 3 0 0\n"
            "    Bolt.1\n"
            "    Nut.1\n"
            "    Cell.1 at 5 0 0\n");
}

TEST(Sequences, WhatAnAssemblyTellsOfItselfWithinItselfIsCopiedOnce) {
  Shop shop(kPlain, /*withCache=*/false, /*withWindow=*/false, /*withRing=*/true);
  // The pump says this of the nut in a pump inside its own cell. In the copy it must appear at
  // that depth alone and not once more on the next round of the ring.
  Place(shop.pump.Find("Cell.1/Pump.1/Nut.1"), 3, 0, 0);
  Must(shop.Paste(shop.pump.Find("Cell.1"), shop.line.Root(), "KIVProdCont"));
  EXPECT_EQ(Dump(shop.line.Find("Cell.1")),
            "Cell.1\n"
            "  Pump.1 flexible\n"
            "    Bolt.1\n"
            "    Nut.1 at 3 0 0\n"
            "    Cell.1\n");
}

// An insertion may fail after part of the work is done. These checks look for what it could leave
// behind: links between documents and numbers in a server that should not know them.
TEST(Sequences, ARefusedInsertionLeavesNoLinkAndNoPartNumber) {
  Shop shop(kPlain);
  const KIVIProduct_var local = TestAssembly::Add(shop.plant.Root(), "Local");
  EXPECT_ANY_THROW(shop.Do([&] { TestAssembly::Add(shop.cell.Root(), local); }));
  // The cell stands in the plant, so these two stay linked. The next line is the real test: the
  // number of the line is known to the plant and must not have come into the cell.
  EXPECT_TRUE(shop.plant.Document()->IsDocForUndo(shop.cell.Document()));
  EXPECT_FALSE(Knows(shop.cell, "Line"));

  // The duplicate holds the pump, so it closes a circle.
  Must(KIVIPrdGhost_var(shop.line.Find("Pump.1"))->Deactivate());
  EXPECT_TRUE(FAILED(shop.Paste(shop.line.Root(), shop.line.Find("Pump.1"), "KIVSpecBreakLink")));
  // The bracket stands in the line, so its number would have come into the pump with the
  // duplicate.
  EXPECT_FALSE(Knows(shop.pump, "Bracket"));
}

// Each command is run twice. The first run must change something and the second must not, so a
// single undo has to lead back to the start. If the second run counted as a step, the undo would
// take back that one and leave the change.
TEST(Sequences, ACommandThatChangesNothingIsNoStepOfUndo) {
  Shop shop(kPlain);
  const KIVIProduct_var pump = shop.plant.Find("Pump.1"), bolt = shop.bolt.Root();
  const std::pair<const char*, std::function<void()>> commands[] = {
      {"move", [&] { Place(pump, 10, 0, 0); }},
      {"rename", [&] { Must(KIVIAProduct_var(pump)->SetName("Main")); }},
      {"reorder", [&] { Must(KIVPrdPrivateServices::ChangePosition(pump, 1)); }},
      {"make flexible", [&] { KIVIBlockMovable_var(pump)->MakeSoftAssembly(nullptr); }},
      {"rename a publication",
       [&] {
         // The first name is read when the command runs, so the second run renames "Rim" to "Rim".
         const KIVIPrdObjectPublisher_var publisher = bolt;
         publisher->RenamePublication(PublicNamesOf(bolt)[0], "Rim");
       }},
      {"deactivate", [&] { Must(KIVIPrdGhost_var(pump)->Deactivate()); }},
  };
  for (const auto& [name, command] : commands) {
    SCOPED_TRACE(name);
    const std::string before = Describe(shop);
    shop.Do(command);
    EXPECT_NE(Describe(shop), before);
    shop.Do(command);
    shop.plant.Undo();
    // The shop is as it was, so each command in the list starts from the same state.
    EXPECT_EQ(Describe(shop), before);
  }
}

// The nut is painted as seen from the line and then copied up into it. After a cut, a paste, an
// undo and a redo, the name "Nut.1" must lead to the component that the paste appended, and not to
// one that is gone.
TEST(Sequences, APaintedComponentThatIsCutAndPastedIsFoundByItsNameAfterUndoAndRedo) {
  Shop shop(kPlain);
  const KIVIProduct_var root = shop.line.Root(), nut = shop.line.Find("Pump.1/Nut.1");
  KIVVisPropertiesValues look;
  look.SetValue(KIVVisColor, 5);
  shop.Do(
      [&] { Must(KIVIVisProperties_var(nut)->SetPropertiesAtt(look, KIVVisColor, KIVVisLook)); });
  Must(shop.Paste(nut, root, nullptr));
  shop.Do([&] {
    Must(KIVSpecClipboard::Cut({shop.line.Find("Nut.1")}));
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(root, nullptr, pasted));
  });
  shop.line.Undo();
  shop.line.Redo();
  EXPECT_TRUE(FindBelow(root, "Nut.1") == ChildrenOf(root).back());
}

// The connection stands in the pump, and the assemblies above show it as well. Unloading the pump
// takes it out of their view, which must not be recorded as a change that the user could undo.
TEST(Sequences, AnUnloadOfConnectionsThatOthersShowIsNoStepOfUndo) {
  Shop shop(kPlain);
  shop.Connect(shop.pump, shop.ConnectorOn(shop.pump.Find("Bolt.1")));
  (void)ListPointers(shop);
  shop.Unload(shop.line.Find("Pump.1"));
  EXPECT_FALSE(shop.pump.Document());
  EXPECT_FALSE(KIVFeatureStore::Of(shop.plant.Document())->HasHistory());
}

TEST(Sequences, AnUnloadOfAPartWhoseFaceIsLinkedIsNoStepOfUndo) {
  Shop shop(kPlain);
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(shop.bolt.Document())[1];
  const KIVILinkableObject_var face(KIVShapeServices::FindElement(box, "Face.1"));
  const KIVIProduct_var bolt = shop.pump.Find("Bolt.1");
  // Without the publication, the connection and the link below refer to the face itself and not to
  // a public name.
  shop.Do([&] { KIVIPrdObjectPublisher_var(shop.bolt.Root())->Unpublish("Head"); });
  (void)shop.application.Transaction([&] {
    shop.Connect(shop.pump, bolt->AddConnector(face, nullptr));
    // The error makes the transaction fail after the connection was made, so the unload below also
    // meets what a command that was given up leaves.
    KIVInputError("given up", "test").raise();
  });
  shop.Do([&] {
    KIVUnicodeString name;
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.pump.Container())->CreatePrdLink("Link"))
             ->SetGeometryValue(bolt, name, face));
  });
  shop.Unload(shop.plant.Find("Pump.1/Bolt.1"));
  EXPECT_FALSE(shop.bolt.Document());
  EXPECT_FALSE(KIVFeatureStore::Of(shop.plant.Document())->HasHistory());
}

// The plant still knows the path "Line.1/Pump.1/Bolt.1", because the pump was renamed while the
// plant was closed. The copy then gets the name "Pump.1", which is free in the line. The
// connection of the plant must still lead to "Main" and not to the newcomer with the former name.
TEST(Sequences, APastedComponentTakesNeitherNameNorPathsOfAnotherWhereRenamingIsForbidden) {
  Shop shop(kPlain);
  shop.Connect(shop.plant, shop.ConnectorOn(shop.plant.Find("Line.1/Pump.1/Bolt.1")));
  shop.SaveAll();
  shop.CloseAll();
  shop.Open(shop.line);  // without the plant, which goes on knowing the former name
  Must(shop.line.Find("Pump.1")->SetPrdInstanceName("Main"));
  shop.line.Save(shop.folder);
  shop.CloseAll();
  shop.OpenAll();

  // In force until the end of the test, so the paste has to find a name without a rename.
  const ForbiddenCommand noRename("Rename");
  shop.Do([&] { Must(shop.Paste(shop.line.Find("Main"), shop.line.Root(), nullptr)); });
  EXPECT_THAT(ChildNamesOf(shop.line.Root()), ElementsAre("Main", "Bracket.1", "Pump.1"));
  EXPECT_EQ(PathOf(ListPointers(shop).front().targets.front().first), "Plant/Line.1/Main/Bolt.1");
}

// The link waits for "Main/Bolt.1" after that component was removed. A copy that is also called
// "Main" in the plant comes in as "Main.1", and the link must not take it for its target. This is
// checked after the paste, after a save and a redo, and after reopening.
TEST(Sequences, APathThatWaitsForANameLeadsToNoCopyThatGetsAnotherName) {
  Shop shop(kPlain);
  for (const KIVIProduct_var& pump : {shop.line.Find("Pump.1"), shop.plant.Find("Pump.1")}) {
    Must(pump->SetPrdInstanceName("Main"));
  }
  const KIVIPrdLink_var link(
      KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("Link"));
  Must(link->SetProductValue(shop.line.Find("Main/Bolt.1")));
  shop.SaveAll();
  shop.Do([&] { shop.line.Root()->RemoveProduct(shop.line.Find("Main")); });
  const auto expectNoTarget = [&] {
    EXPECT_THAT(ChildNamesOf(shop.line.Root()), ElementsAre("Bracket.1", "Main.1"));
    EXPECT_TRUE(ListPointers(shop).back().targets.empty());
  };
  shop.Do([&] { Must(shop.Paste(shop.plant.Find("Main"), shop.line.Root(), "KIVProdCont")); });
  expectNoTarget();
  shop.line.Undo();
  // Saved while the paste is undone, so the redo comes after the files were written without it.
  shop.SaveAll();
  shop.line.Redo();
  expectNoTarget();
  shop.Reopen();
  expectNoTarget();
}

// The plant has a connection on a face of the bolt. Once it is back in "ProdMode", that must not
// make the two documents share their undo, and neither must an unload that is refused. The pump
// contains the bolt and stays linked to it.
TEST(Sequences, PointingAtAFaceLinksNoDocuments) {
  Shop shop(kCache);
  shop.Switch(shop.plant.Root(), "EditMode");
  shop.Connect(shop.plant,
               shop.plant.Find("Pump.1/Bolt.1")->AddConnector(shop.FaceOfBolt(), nullptr));
  shop.SaveAll();
  shop.Switch(shop.plant.Root(), "ProdMode");
  EXPECT_FALSE(shop.plant.Document()->IsDocForUndo(shop.bolt.Document()));

  // Holds the bolt until the end of the test, so that the unload below fails after it was begun.
  const KIVDocumentLock refusesTheUnload(shop.bolt.Document());
  EXPECT_EQ(KIVDocumentServices::Unload({shop.bolt.Document()}), E_FAIL);
  EXPECT_FALSE(shop.plant.Document()->IsDocForUndo(shop.bolt.Document()));
  EXPECT_TRUE(shop.pump.Document()->IsDocForUndo(shop.bolt.Document()));
}

// The input is saved with a connector for its object. Changing the mode shows the nut the face
// behind it, and that must be no change to undo.
TEST(Sequences, AChangeOfModeThatShowsAPartTheFacesOfItsNeighbourIsNoStepOfUndo) {
  Shop shop(kCache);
  KIVIProduct_var context = shop.pump.Find("Nut.1"), neighbour = shop.pump.Find("Bolt.1");
  // The addresses are listed so that Load gets the two variables themselves. A loop over the
  // values would load copies.
  for (KIVIProduct_var* const part : {&context, &neighbour}) Must(KIVPrdLoadServices::Load(*part));
  Must(DesignBeside(neighbour, context)->SetObject(shop.ConnectorOn(neighbour)));
  shop.SaveAll();
  shop.Switch(shop.pump.Root(), "EditMode");
  EXPECT_FALSE(KIVFeatureStore::Of(shop.pump.Document())->HasHistory());
}

// The bracket is unloaded and then brought back by a change of mode in the line. Its number has to
// reach the plant as well, one level above the assembly where the mode was changed.
TEST(Sequences, AnUnloadedPartThatAChangeOfModeBringsBackIsLinked) {
  Shop shop(kCache);
  shop.Switch(shop.line.Root(), "EditMode");
  KIVIProduct_var bracket = shop.line.Find("Bracket.1");
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(bracket, nullptr)); });
  shop.Switch(shop.line.Root(), "ProdMode");
  EXPECT_TRUE(Knows(shop.plant, "Bracket"));
}

TEST(Sequences, AnAssemblyThatAChangeOfModeBringsBackIsLinkedToAllItsUsers) {
  Shop shop(kPlain);
  // Without the line in it, the plant and the line are two separate users of the pump. The change
  // of mode is asked of the plant, and the line has to be linked again too.
  shop.Do([&] { TestAssembly::Remove(shop.plant.Find("Line.1")); });
  shop.SaveAll();
  Must(KIVDocumentServices::Unload({shop.pump.Document()}));
  shop.Switch(shop.plant.Root(), "EditMode");
  EXPECT_TRUE(Knows(shop.plant, "Pump"));
  EXPECT_TRUE(Knows(shop.line, "Pump"));
}

// The cell gets a pump of its own, and the pump is then unloaded. The change of mode in the plant
// brings it again along with the line, whose file was away at first. The cell takes no part in
// that and must be linked all the same.
TEST(Sequences, AnAssemblyThatComesWithOneWhoseFileIsBackIsLinkedToAllItsUsers) {
  Shop shop(kCache);
  shop.Do([&] { TestAssembly::Add(shop.cell.Root(), shop.pump); });
  shop.SaveAll();
  shop.CloseAll();
  shop.HideFile(shop.line);
  shop.OpenAll();
  // The rest means something only if the line is back, so the test stops here otherwise.
  ASSERT_TRUE(shop.BringFileBack());
  Must(KIVDocumentServices::Unload({shop.pump.Document()}));
  shop.Switch(shop.plant.Root(), "ProdMode");
  EXPECT_TRUE(Knows(shop.cell, "Pump"));
}

// While several files are opened as one, a part may come before the assembly that uses it. Both
// orders are tried in one shop, starting each time with nothing open, and both must link the part
// numbers and the undo.
TEST(Sequences, APartThatIsOpenedTogetherWithItsAssemblyIsLinkedToItInAnyOrder) {
  Shop shop(kCache);
  for (const bool isFirst : {true, false}) {
    SCOPED_TRACE(isFirst);
    shop.CloseAll();
    PrdAsOneOpen([&] {
      shop.Open(isFirst ? shop.bolt : shop.pump);
      shop.Open(isFirst ? shop.pump : shop.bolt);
    });
    EXPECT_TRUE(Knows(shop.pump, "Bolt"));
    EXPECT_TRUE(shop.pump.Document()->IsDocForUndo(shop.bolt.Document()));
  }
}

// In a ring the pump and the cell are each below the other. After the pump is taken out of the
// cell, the cell is simply below the pump: its number goes up to the line, and the number of the
// pump does not come down to the cell.
TEST(Sequences, PartNumbersThatARingHasKeptApartAreJoinedWhenItIsBroken) {
  Shop shop(kPlain, /*withCache=*/false, /*withWindow=*/false, /*withRing=*/true);
  shop.Do([&] { TestAssembly::Remove(shop.cell.Find("Pump.1")); });
  EXPECT_TRUE(Knows(shop.line, "Cell"));
  EXPECT_FALSE(Knows(shop.cell, "Pump"));
}

// The bolt is opened while no component uses it, so nothing is linked then. The undo brings the
// component back and has to link the document that has come in the meantime. The redo has to
// loosen it again.
TEST(Sequences, APartThatCameWhileItsComponentWasRemovedIsLinkedByTheUndo) {
  Shop shop(kCache);
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Bolt.1")); });
  shop.Open(shop.bolt);
  shop.pump.Undo();
  EXPECT_TRUE(Knows(shop.plant, "Bolt"));
  shop.pump.Redo();
  EXPECT_FALSE(Knows(shop.plant, "Bolt"));
}

// Switching a component off takes it out of the structure but not out of the design. Its part
// number counts, and it is linked like any other when its document is opened.
TEST(Sequences, ThePartOfAnInactiveComponentIsLinkedWhenItArrives) {
  Shop shop(kCache);
  Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Deactivate());
  shop.Reopen();
  shop.Open(shop.bolt);
  EXPECT_TRUE(Knows(shop.plant, "Bolt"));
}

// As above, but the inactive product stands one level above the component of the bolt, so the link
// has to be made through it.
TEST(Sequences, APartBelowAnInactiveLocalProductIsLinkedWhenItArrives) {
  Shop shop(kCache);
  shop.Open(shop.bolt);
  const KIVIProduct_var local = TestAssembly::Add(shop.cell.Root(), "Local");
  TestAssembly::Add(local, shop.bolt);
  Must(KIVIPrdGhost_var(local)->Deactivate());
  shop.Reopen();
  shop.Open(shop.bolt);
  EXPECT_TRUE(Knows(shop.cell, "Bolt"));
}

// The cell is used twice in the plant and then unloaded. Changing the mode of a pump in the line
// must not load it, since it stands outside the branch that was named.
TEST(Sequences, AChangeOfModeLeavesAnUnloadedAssemblyElsewhereAlone) {
  Shop shop(kCache);
  KIVIProduct_var cell = shop.plant.Find("Cell.1");
  Must(shop.Paste(cell, shop.plant.Root(), "KIVProdCont"));
  // The pastes are forgotten first, so the unload meets no step that still needs the cell.
  shop.plant.Document()->EmptyUndo();
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(cell, nullptr)); });
  shop.Switch(shop.line.Find("Pump.1"), "VisuMode");
  EXPECT_FALSE(shop.cell.Document());
}

// The broken link gives the pasted product a reference of its own in the cell, which takes the
// number "Local". Undo must free the number and redo must take it again.
TEST(Sequences, TheRedoOfAPasteTakesThePartNumberOfItsNewReferenceAgain) {
  Shop shop(kPlain);
  const KIVIProduct_var local = TestAssembly::Add(shop.pump.Root(), "Local");
  Must(shop.Paste(local, shop.cell.Root(), "KIVSpecBreakLink"));
  shop.cell.Undo();
  EXPECT_FALSE(Knows(shop.cell, "Local"));
  shop.cell.Redo();
  EXPECT_TRUE(Knows(shop.cell, "Local"));

  const KIVIPrdProperties_var pasted = shop.cell.Find("Local.1")->GetReferenceProduct();
  // A further change shows that the reference that came back with the redo is still followed by
  // the server, and not just entered in it once.
  shop.Do([&] { Must(pasted->SetPartNumber("Other")); });
  EXPECT_TRUE(Knows(shop.cell, "Other"));
}

// The local product is copied with the bolt in it, and then everything is reopened. The paste has
// to load the bolt itself, and its number has to come and go with that step.
TEST(Sequences, APartThatAPasteLoadsIsLinkedAndUnlinkedWithIt) {
  Shop shop(kCache);
  shop.Open(shop.bolt);
  const KIVIProduct_var local = TestAssembly::Add(shop.line.Root(), "Local");
  TestAssembly::Add(local, shop.bolt);
  Must(KIVSpecClipboard::Copy({local}));
  shop.Reopen();
  // If the bolt were still open, the paste would not have to load anything.
  ASSERT_FALSE(shop.bolt.Document());
  KIVListValKIVBaseUnknown_var pasted;
  shop.Do([&] { Must(KIVSpecClipboard::Paste(shop.cell.Root(), "KIVSpecBreakLink", pasted)); });
  ExpectKnownUnlessUndone(shop.cell, "Bolt");
}

// The paste takes place while the file of the bracket is hidden, so the pasted component has no
// part yet. When the document comes later, it has to be linked to the copy too, and undoing the
// older paste has to loosen it.
TEST(Sequences, APartThatComesAfterItsAssemblyWasPastedIsUnlinkedAndLinkedWithIt) {
  Shop shop(kPlain);
  const TestDocument& bracket = shop.documents[6];
  TestAssembly::Add(TestAssembly::Add(shop.line.Root(), "Local"), bracket);
  shop.SaveAll();
  shop.CloseAll();
  shop.HideFile(bracket);
  shop.OpenAll();
  shop.Do(
      [&] { Must(shop.Paste(shop.line.Find("Local.1"), shop.cell.Root(), "KIVSpecBreakLink")); });
  shop.BringFileBack();
  shop.Open(bracket);
  ExpectKnownUnlessUndone(shop.cell, "Bracket");
}

// The new bolt is placed in the pump, and the line says nothing of its own about it. The flexible
// pump in the line must then show the place from the design. Nothing asks for that component
// before the last line, so it is first looked at after the move.
TEST(Sequences, APastedComponentFollowsItsDesignBelowAFlexibleInstanceThatNobodyLooksAt) {
  Shop shop(kPlain);
  KIVIBlockMovable_var(shop.line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  Must(shop.Paste(shop.bolt.Root(), shop.pump.Root(), "KIVProdCont"));
  Place(shop.pump.Find("Bolt.2"), 3, 0, 0);
  EXPECT_EQ(Dump(shop.line.Find("Pump.1/Bolt.2")), "Bolt.2 at 3 0 0\n");
}

// The line says that its pump stands at 1. The plant says 5 for the pump in Line.1, and 7 for the
// nut in it. Pasting back into the same line must leave each saying with the document it belongs
// to, so Line.2 still shows the design.
TEST(Sequences, ACutAndPasteWithinOneAssemblyLeavesWhatTheOneAboveSaysThere) {
  Shop shop(kPlain);
  shop.Do([&] {
    TestAssembly::Add(shop.plant.Root(), shop.line);
    Place(shop.line.Find("Pump.1"), 1, 0, 0);
    Place(shop.plant.Find("Line.1/Pump.1"), 5, 0, 0);
    Place(shop.plant.Find("Line.1/Pump.1/Nut.1"), 7, 0, 0);
  });
  // Both texts are taken before the first move, as the measure for all that follows.
  const std::string design = Dump(shop.line.Find("Pump.1"));
  const std::string posed = Dump(shop.plant.Find("Line.1/Pump.1"));
  const auto moveTo = [&](const char* target) {
    shop.Do([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({shop.plant.Find("Line.1/Pump.1")}));
      Must(KIVSpecClipboard::Paste(shop.plant.Find(target), "KIVProdCont", pasted));
    });
  };
  moveTo("Line.1");
  EXPECT_EQ(Dump(shop.line.Find("Pump.1")), design);
  EXPECT_EQ(Dump(shop.plant.Find("Line.1/Pump.1")), posed);
  EXPECT_EQ(Dump(shop.plant.Find("Line.2/Pump.1")), design);

  moveTo("Cell.1");  // Elsewhere it comes as it was seen.
  // The cell gets the pump as the plant showed it, with the places 5 and 7, and not as the line
  // designed it.
  EXPECT_EQ(Dump(shop.cell.Find("Pump.1")), posed);
}

// The colour and the chosen shape are said by the plant of one bracket in Line.1. When the bracket
// is cut and pasted there, they must stay in the plant and not become part of the line.
TEST(Sequences, ACutAndPasteInOnePlaceTakesNoLookIntoTheDesign) {
  Shop shop(kPlain);
  const KIVIProduct_var bracket = shop.plant.Find("Line.1/Bracket.1");
  shop.Do([&] {
    KIVVisPropertiesValues red;
    red.SetValue(KIVVisColor, 0xff0000);
    Must(KIVIVisProperties_var(bracket)->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
    Must(KIVIProductInSession_var(bracket)->SetActiveShapeRep("", 1, 0, KIVRep3D, 1,
                                                              /*persist=*/1));
  });
  const std::string before = Describe(shop);
  shop.Do([&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({bracket}));
    Must(KIVSpecClipboard::Paste(shop.plant.Find("Line.1"), "KIVProdCont", pasted));
  });
  EXPECT_EQ(Describe(shop), before);
}

// The duplicate is pasted below a line that is switched off, so it is no part of the active
// structure. The redo must build the same state, although it makes the component without the paste
// command.
TEST(Sequences, ARedonePasteBelowAnInactiveComponentStaysOutOfTheStructure) {
  Shop shop(kWindow);
  shop.Do([&] { KIVIBlockMovable_var(shop.plant.Find("Pump.1"))->MakeSoftAssembly(nullptr); });
  shop.Do([&] { Must(KIVIPrdGhost_var(shop.plant.Find("Line.1"))->Deactivate()); });
  Must(shop.Paste(shop.plant.Find("Pump.1"), shop.plant.Find("Line.1"), "KIVSpecBreakLink"));
  const std::string pasted = Describe(shop);
  shop.line.Undo();
  shop.line.Redo();
  EXPECT_EQ(Describe(shop), pasted);
}

// The link is opened while its target is inactive. The target is then switched on and renamed in
// the very next command, with no look at the link in between, and the link still has to learn the
// new name.
TEST(Sequences, ALinkFollowsARenameRightAfterItsTargetIsActivated) {
  Shop shop(kPlain);
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("Link"))
           ->SetProductValue(shop.line.Find("Pump.1/Bolt.1")));
  Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Deactivate());
  shop.Reopen();
  shop.Do([&] { Must(KIVIPrdGhost_var(shop.pump.Find("Bolt.1"))->Activate()); });
  shop.Do([&] { Must(KIVIAProduct_var(shop.pump.Find("Bolt.1"))->SetName("Screw")); });
  EXPECT_THAT(Describe(shop), HasSubstr("link Link: Line/Pump.1/Screw"));
}

TEST(Sequences, AVirtualConnectorFollowsAReplacementAndItsUndo) {
  Shop shop(kPlain);
  shop.Connect(shop.pump, shop.ConnectorOn(shop.pump.Find("Bolt.1")));
  // The bolt is replaced by the same bolt, so name and face stay and one text serves before and
  // after the undo. What changes is the component that the connector has to lead to.
  const std::string connected = "connection Pump!Joint: Pump/Bolt.1!Face.2";
  shop.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(shop.pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(shop.pump.Find("Bolt.1")),
                              KIVIAProduct_var(shop.bolt.Root()), 0, successor.Out()));
  });
  EXPECT_THAT(Describe(shop), HasSubstr(connected));
  shop.pump.Undo();
  EXPECT_THAT(Describe(shop), HasSubstr(connected));
}

// The line places the bolt at 5 and connects it, and then the bracket takes its place in the pump
// and is placed at 9. Unloading and loading the pump must bring back neither the 5 nor the
// connection.
TEST(Sequences, WhatWasSaidOfAFormerPartDoesNotComeBackWithItsAssembly) {
  for (const bool isRecorded : {true, false}) {
    SCOPED_TRACE(isRecorded);
    Shop shop(kPlain);
    const auto edit = [&](const std::function<void()>& work) {
      // The same edits are made once as commands and once without, since forgetting must not
      // depend on a history of undo.
      isRecorded ? shop.Do(work) : work();
    };
    const KIVIProduct_var former = shop.line.Find("Pump.1/Bolt.1");
    edit([&] {
      Place(former, 5, 0, 0);
      shop.Connect(shop.line, former->AddConnector(shop.FaceOfBolt(), nullptr));
    });
    KIVIAProduct_var successor;
    edit([&] {
      Must(KIVIAProducts_var(shop.pump.Root())
               ->ReplaceProduct(KIVIAProduct_var(shop.pump.Find("Bolt.1")),
                                KIVIAProduct_var(shop.documents[6].Root()), 0, successor.Out()));
    });
    // The path is unchanged by the exchange, but it now leads to the bracket.
    edit([&] { Place(shop.line.Find("Pump.1/Bolt.1"), 9, 0, 0); });
    const std::string before = Describe(shop);
    KIVIProduct_var pump = shop.line.Find("Pump.1");
    shop.Unload(pump);
    shop.Do([&] { Must(KIVPrdLoadServices::Load(pump)); });
    EXPECT_EQ(Describe(shop), before);
  }
}

// The same with documents that had no file when the places were given. They are saved for the
// first time after the exchange, and the place 5 of the former bolt must not return with the pump.
TEST(Sequences, WhatWasSaidOfAFormerPartDoesNotComeBackInDocumentsThatWereNew) {
  const TemporaryFolder folder;
  const TestApplication application;
  const TestAssembly line("Line"), pump("Pump"), bolt("Bolt"), nut("Nut");
  pump.Add(pump.Root(), bolt);
  KIVIProduct_var placed = line.Add(line.Root(), pump);
  KIVIBlockMovable_var(placed)->MakeSoftAssembly(nullptr);
  Place(line.Find("Pump.1/Bolt.1"), 5, 0, 0);
  KIVIAProduct_var successor;
  Must(KIVIAProducts_var(pump.Root())
           ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")), KIVIAProduct_var(nut.Root()), 0,
                            successor.Out()));
  Place(line.Find("Pump.1/Bolt.1"), 9, 0, 0);
  const std::string before = line.Dump();
  // The parts are saved before the pump, and the pump before the line.
  for (const TestDocument& document : {bolt, nut, pump, line}) document.Save(folder);
  Must(KIVPrdLoadServices::Unload(placed, nullptr));
  Must(KIVPrdLoadServices::Load(placed));
  EXPECT_EQ(line.Dump(), before);
}

// The plant says that the bolt stands at 5. The bolt is removed from the pump, but the pump is
// closed without being saved, so the bolt comes back from the file. The place must come back with
// it.
TEST(Sequences, WhatWasSaidOfAPartOutlastsARemovalThatIsNotSaved) {
  Shop shop(kPlain);
  shop.Do([&] { Place(shop.plant.Find("Line.1/Pump.1/Bolt.1"), 5, 0, 0); });
  shop.SaveAll();
  const std::string before = Describe(shop);
  const auto remove = [&] { shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Bolt.1")); }); };
  const auto discard = [&](std::initializer_list<TestDocument> documents) {
    for (const TestDocument& document : documents) {
      // Closed by force, as the unsaved removal would be lost.
      Must(KIVDocumentServices::Remove(document.Document(), /*force=*/1));
    }
    shop.OpenAll();
    EXPECT_EQ(Describe(shop), before);
  };
  remove();
  discard({shop.pump, shop.line});  // Nothing but the pump could tell that the bolt comes back.

  remove();
  // Now the undo is forgotten and the plant is saved while the bolt is gone. It is marked as
  // changed first so that there is something to save. The saved plant must still hold the place of
  // the bolt.
  shop.pump.Document()->EmptyUndo();
  shop.plant.Document()->SetDirty(1);
  Must(KIVDocumentServices::Save(shop.plant.Document()));
  discard({shop.plant, shop.pump, shop.line});
}

// One connection reaches the nut directly through the pump and also through the pump in the line.
// A single rename in the pump has to change both paths, which is read from the files after
// reopening.
TEST(Sequences, AConnectionThatReachesOneComponentAtTwoDepthsFollowsItsRename) {
  Shop shop(kPlain);
  const auto headOf = [&](const char* path) {
    return KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(shop.plant.Find(path))->GetPublishedObject("Head"));
  };
  shop.Connect(shop.plant, headOf("Pump.1/Nut.1"));
  KIVIConnection_var(ConnectionsOf(shop.plant.Root())[1])
      ->AddConnector(headOf("Line.1/Pump.1/Nut.1"), "Second");
  shop.Do([&] { Must(KIVIAProduct_var(shop.pump.Find("Nut.1"))->SetName("Cap")); });
  shop.Reopen();
  EXPECT_THAT(Describe(shop),
              HasSubstr("Joint: Plant/Pump.1/Cap!Face.1 Plant/Line.1/Pump.1/Cap!Face.1"));
}

// Five steps are made while a plant, a line and a window show copies of the pump. These are then
// closed, and each step must still be undone in the pump and the bolt alone, without reaching for
// a copy that is gone.
TEST(Sequences, AStepOutlivesTheAssembliesThatOnlyShowedIt) {
  Shop shop(kWindow);
  const std::string before = shop.pump.Dump();
  const KIVIProduct_var bolt = shop.pump.Find("Bolt.1");
  for (int count = 0; count < 2; ++count) shop.Connect(shop.pump, shop.ConnectorOn(bolt));
  (void)shop.plant.Find("Pump.1/Bolt.1")->AddConnector(shop.FaceOfBolt(), nullptr);
  (void)Describe(shop);  // now they have copies of all that is below
  shop.Do([&] { Place(shop.pump.Find("Nut.1"), 5, 0, 0); });
  shop.Do([&] { TestAssembly::Add(shop.pump.Root(), "Seal"); });
  shop.Do([&] { KIVIPrdObjectPublisher_var(shop.bolt.Root())->RenamePublication("Head", "Top"); });
  shop.Do([&] {
    KIVIPrdDiscipline_var(shop.pump.Root()->GetDiscipline("ASMGEOMETRY", false))
        ->RemoveConnection(ConnectionsOf(shop.pump.Root())[1]);
  });
  shop.Do([&] { TestAssembly::Remove(bolt); });
  shop.SaveAll();
  // The window goes first, then the assemblies from the top down, until only the pump is left with
  // its parts.
  shop.window.reset();
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  Must(KIVDocumentServices::Remove(shop.line.Document()));

  const Window pumpAlone(shop.pump.Root());
  shop.pump.Undo();
  shop.pump.Undo();
  // The two undos took back the removal of the bolt and that of the connection, so both
  // connections are there. The next step back belongs to the bolt and is asked there.
  EXPECT_EQ(ConnectionsOf(shop.pump.Root()).Size(), 2);
  shop.bolt.Undo();
  EXPECT_THAT(PublicNamesOf(shop.bolt.Root()), ElementsAre("Head"));
  shop.pump.Undo();
  shop.pump.Undo();
  EXPECT_EQ(shop.pump.Dump(), before);
}

// The plant and the line share only the pump here. The rename is a step in the pump and the link a
// later one in the line. An undo asked of the plant must take back the link first, since it was
// made with the new name.
TEST(Sequences, ALinkToANewNameIsUndoneBeforeTheRenameThoughAnotherAssemblyHoldsIt) {
  Shop shop(kPlain);
  shop.Do([&] { TestAssembly::Remove(shop.plant.Find("Line.1")); });
  shop.Reopen();
  shop.Do([&] { Must(KIVIAProduct_var(shop.pump.Find("Nut.1"))->SetName("Cap")); });
  shop.Do([&] {
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(shop.line.Container())->CreatePrdLink("Link"))
             ->SetProductValue(shop.line.Find("Pump.1/Cap")));
  });
  shop.plant.Undo();
  // The nut is still "Cap", so the undo did not touch the rename. The redo then restores the link.
  EXPECT_EQ(ChildNamesOf(shop.pump.Root()).back(), "Cap");
  shop.line.Redo();
  shop.Reopen();
  EXPECT_THAT(Describe(shop), HasSubstr("link Link: Line/Pump.1/Cap"));
}

// The plant is saved without its connector while the bolt is gone. The undo is asked of the pump,
// but it changes the plant too, so the plant has to be written again or the reopened connection
// would be empty.
TEST(Sequences, AConnectorThatComesBackWithAnUndoInAnotherDocumentIsSavedAgain) {
  Shop shop(kPlain);
  shop.Connect(shop.plant,
               shop.plant.Find("Pump.1/Bolt.1")->AddConnector(shop.FaceOfBolt(), nullptr));
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Bolt.1")); });
  shop.SaveAll();
  shop.pump.Undo();
  shop.Reopen();
  EXPECT_THAT(Describe(shop), HasSubstr("Joint: Plant/Pump.1/Bolt.1!Face.2"));
}

// The same for a place: the line holds the 7 for a bolt in its flexible pump, was saved without
// it, and gets it back through an undo in the pump.
TEST(Sequences, APositionThatComesBackWithAnUndoInAnotherDocumentIsSavedAgain) {
  Shop shop(kPlain);
  KIVIBlockMovable_var(shop.line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  Place(shop.line.Find("Pump.1/Bolt.1"), 7, 0, 0);
  const std::string before = shop.line.Dump();
  shop.Do([&] { TestAssembly::Remove(shop.pump.Find("Bolt.1")); });
  shop.SaveAll();
  shop.pump.Undo();
  shop.Reopen();
  EXPECT_EQ(shop.line.Dump(), before);
}

// The nut was designed in the line beside the bracket. Whenever the nut or the pump around it is
// exchanged, the input has no target. It must find the same target again when the place is taken
// back, whether by undo, by a new exchange or after reopening.
TEST(Sequences, APartHasItsNeighboursAgainWhenItOrItsAssemblyTakesItsPlaceBack) {
  Shop shop(kPlain);
  DesignBeside(shop.line.Find("Bracket.1"), shop.line.Find("Pump.1/Nut.1"));
  const auto replaceBy = [&](const TestDocument& document) {
    Exchange(shop, shop.line.Find("Pump.1"), document);
  };
  const std::string before = Describe(shop);
  EXPECT_THAT(before, HasSubstr("input of Nut: Line/Bracket.1!Face.1"));
  shop.SaveAll();
  replaceBy(shop.bolt);
  const std::string without = Describe(shop);
  EXPECT_THAT(without, HasSubstr("input of Nut:\n"));
  shop.line.Undo();
  EXPECT_EQ(Describe(shop), before);
  shop.line.Redo();
  EXPECT_EQ(Describe(shop), without);
  // From here on the former state is known from the files alone, as the history of the session has
  // gone.
  shop.Reopen();
  replaceBy(shop.pump);
  EXPECT_EQ(Describe(shop), before);
  shop.line.Undo();
  replaceBy(shop.pump);  // anew, rather than redone
  EXPECT_EQ(Describe(shop), before);
  shop.Reopen();
  EXPECT_EQ(Describe(shop), before);

  const TestDocument nut = shop.documents[5], bracket = shop.documents[6];
  // The place of the nut is taken once by a part and once by an assembly.
  for (const TestDocument& other : {bracket, shop.cell}) {
    Exchange(shop, shop.pump.Find("Nut.1"), other);
    EXPECT_THAT(Describe(shop), HasSubstr("input of Nut:\n"));
    shop.Reopen();
    Exchange(shop, shop.pump.Find("Nut.1"), nut);
    EXPECT_EQ(Describe(shop), before);
  }
  // Now both levels are exchanged at once, the nut within the pump and the pump within the line.
  // They come back in either order, and only when both are back does the nut stand beside the
  // bracket again.
  for (const bool isPartBackFirst : {false, true}) {
    Exchange(shop, shop.pump.Find("Nut.1"), bracket);
    replaceBy(shop.cell);
    if (isPartBackFirst) Exchange(shop, shop.pump.Find("Nut.1"), nut);
    replaceBy(shop.pump);
    if (!isPartBackFirst) Exchange(shop, shop.pump.Find("Nut.1"), nut);
    EXPECT_EQ(Describe(shop), before);
  }
}

// The bolt was designed in the plant and the nut in the line. With the plant closed, the bolt
// takes the place of the nut, where it could seem to have the nut's context. It must keep its own,
// which is found once the plant is open again.
TEST(Sequences, APartKeepsTheContextThatIsClosedWhenItReplacesOneThatWasDesignedElsewhere) {
  Shop shop(kPlain);
  DesignBeside(shop.plant.Find("Line.1/Bracket.1"), shop.plant.Find("Pump.1/Bolt.1"));
  DesignBeside(shop.line.Find("Bracket.1"), shop.line.Find("Pump.1/Nut.1"));
  shop.SaveAll();
  shop.CloseAll();
  shop.Open(shop.diary);
  shop.Open(shop.line);
  Exchange(shop, shop.pump.Find("Nut.1"), shop.bolt);
  shop.Reopen();
  EXPECT_THAT(Describe(shop), HasSubstr("input of Bolt: Plant/Line.1/Bracket.1!Face.1"));
}

// The nut was designed beside the bracket and is unloaded when its pump moves from the line into
// the plant. The move has to load it, so that its input learns the new place.
TEST(Sequences, AClosedPartKeepsItsNeighboursWhenItsAssemblyMoves) {
  Shop shop(kPlain);
  DesignBeside(shop.plant.Find("Line.1/Bracket.1"), shop.plant.Find("Line.1/Pump.1/Nut.1"));
  for (const char* const part : {"Nut.1", "Bolt.1"}) shop.Unload(shop.pump.Find(part));
  ASSERT_THAT(Describe(shop), testing::Not(HasSubstr("input of Nut")));
  shop.Do([&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({shop.plant.Find("Line.1/Pump.1")}));
    Must(KIVSpecClipboard::Paste(shop.plant.Root(), nullptr, pasted));
  });
  EXPECT_THAT(Describe(shop), HasSubstr("input of Nut: Plant/Line.1/Bracket.1!Face.1"));
  // The bolt in the same pump has no such input, so the move leaves it unloaded.
  EXPECT_EQ(shop.bolt.Document(), nullptr);  // was not designed there
}

TEST(Sequences, ADesignTellsItsOriginalFromAnotherPartInItsPlaceWhileThatIsUnloaded) {
  Shop shop(kPlain);
  // Taken as a copy, because the list of documents grows below and a reference into it might no
  // longer hold.
  const TestDocument bracket = shop.documents[6];
  DesignBeside(shop.pump.Find("Nut.1"), shop.pump.Find("Bolt.1"));
  shop.documents.push_back(shop.MakeVersion(shop.bolt, "Bolt B"));
  shop.Unload(shop.pump.Find("Bolt.1"));
  EXPECT_EQ(shop.bolt.Document(), nullptr);
  // The original still has its place, though unloaded. The version made from it therefore finds
  // the neighbour of that place.
  EXPECT_THAT(Describe(shop), HasSubstr("input of Bolt B: Pump/Nut.1!Face.1"));

  shop.Open(shop.bolt);
  Exchange(shop, shop.pump.Find("Bolt.1"), bracket);
  shop.Unload(shop.pump.Find("Bolt.1"));
  EXPECT_EQ(bracket.Document(), nullptr);
  // Now the bracket stands there, unloaded as well, so the place is no longer that of the bolt,
  // and its input must lead nowhere. It is found again when the bolt returns.
  EXPECT_THAT(Describe(shop), HasSubstr("input of Bolt:\n"));
  Exchange(shop, shop.pump.Find("Bolt.1"), shop.bolt);
  EXPECT_THAT(Describe(shop), HasSubstr("input of Bolt: Pump/Nut.1!Face.1"));
}

// Here the designed component is an assembly. Its place is taken first by a part and then by
// another assembly, and the shop is reopened each time, so the way back is found from the files.
TEST(Sequences, AnAssemblyHasItsNeighboursAgainWhenItTakesItsPlaceBack) {
  Shop shop(kPlain);
  DesignBeside(shop.plant.Find("Pump.1/Bolt.1"), shop.plant.Find("Cell.1"));
  const std::string before = Describe(shop);
  for (const TestDocument& other : {shop.bolt, shop.pump}) {
    Exchange(shop, shop.plant.Find("Cell.1"), other);
    EXPECT_THAT(Describe(shop), HasSubstr("input of Cell:\n"));
    shop.Reopen();
    Exchange(shop, shop.plant.Find("Cell.1"), shop.cell);
    EXPECT_EQ(Describe(shop), before);
  }
}

// The bracket is renamed once while the nut is beside it and twice while the pump is away. When
// the pump returns, the input has to follow the whole chain from "Arm" over "Leg" to "Rib".
TEST(Sequences, APartFindsItsNeighbourByTheNameThatThisGotWhileItsAssemblyWasAway) {
  Shop shop(kPlain);
  const KIVIPrdHandleImpactsOnInstance_var neighbour = shop.line.Find("Bracket.1");
  DesignBeside(neighbour, shop.line.Find("Pump.1/Nut.1"));
  shop.Do([&] { Must(neighbour->RenameInstance("Arm")); });
  Exchange(shop, shop.line.Find("Pump.1"), shop.bolt);
  for (const char* name : {"Leg", "Rib"}) shop.Do([&] { Must(neighbour->RenameInstance(name)); });
  Exchange(shop, shop.line.Find("Pump.1"), shop.pump);
  EXPECT_THAT(Describe(shop), HasSubstr("input of Nut: Line/Rib!Face.1"));
}

}  // namespace
