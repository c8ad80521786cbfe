// What features show while documents that they point into are unloaded and opened again, and how
// records that make no sense are refused.

#include <filesystem>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVFeatureRecord.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecAttrCountExternal.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecDUAServices.h"
#include "platform/feature/tests/Model.h"
#include "platform/system/KIVSessionState.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class Links : public PumpLine {
 protected:
  // Saves first, because the session is then dropped with what it holds. Only line, its document,
  // pump1 and pump2 are fetched again. The members for Pump and Bolt still stem from the former
  // session, so a test has to open those documents and set the members before it uses them.
  void ReopenLineAlone() {
    SaveAll();
    KIVResetSession();
    line = Member(lineDocument = OpenDocument(PathOf("Line")), "Line");
    pump1 = line.At("children", 1);
    pump2 = line.At("children", 2);
  }
  /// Replaces the last feature in that list of the pump by a new one.
  void Exchange(const char* list) {
    // Positions count from 1, so the size is also the position of the last element. The succession
    // is built while the former still stands in the list. The successor takes the identity once
    // the former is out and before it is entered itself, and takes the places only when it is in
    // the list. A failing ASSERT_OK leaves only this helper, not the test that calls it.
    const Node former = pump.At(list, pump.Size(list));
    const KIVSpecSuccession succession(former, former->GetReference(), {});
    ASSERT_OK(pump.Values()->RemoveElement(pump.Key(list), pump.Size(list)));
    succession.TakeIdentity();
    ASSERT_OK(pump.Put(list, succession.Successor()));
    succession.TakePlaces();
  }
  bool IsOpen(const char* name) { return KIVDocumentServices::GetDocumentInSession(PathOf(name)); }

  /// An assembly of Pump and its clone in Line. By chance, the last port of the source has the
  /// number that a copy has in Line.
  struct Cloned {
    Node source, clone, lastPort;
  };
  // The twenty ports push the numbers in Line up before the copy is touched. The loop then adds
  // ports until the newest one of the source is no longer below the number of the copy. Source and
  // clone get one port in each pass, so their lists stay equally long and match position by
  // position.
  Cloned CloneWithNumberOfACopy() {
    const Node source = NewAssembly(pumpDocument, "Source"),
               clone = NewAssembly(lineDocument, "Clone");
    for (int i = 0; i < 20; ++i) line.Add("ports", StartUp("Port"), "port");
    const Node copy = pump1.At("children");
    SetPlace(copy, 1);
    for (Node port; !port || port.Id() < copy.Id();) {
      clone.Add("ports", StartUp("Port"), "port");
      port = source.Add("ports", StartUp("Port"), "port");
    }
    // The last port is that of the clone, not of the source. It gets the number in question only
    // when a test passes the identities of the source on to the clone.
    return {source, clone, clone.At("ports", clone.Size("ports"))};
  }
};

TEST_F(Links, CopiesWaitForAnUnloadedReferenceButThePlaceStays) {
  const Node copy = pump2.At("children", 2);
  SetPlace(pump2, 1);
  SetPlace(copy, 2);
  ASSERT_OK(line.Put("one", copy));
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());

  // With Pump closed, the copy is null and the children of pump2 are gone from view, yet the
  // pointer still counts and the place of pump2 itself stays. The unchanged dump shows that saving
  // Line now would lose nothing.
  EXPECT_TRUE(copy->IsNull() && pump2->CanGetReference());
  EXPECT_EQ(pump2.Size("children"), 0);
  EXPECT_EQ(line.Size("one"), 1);
  EXPECT_THAT(pump2.NamesIn("places"), ElementsAre("place"));
  EXPECT_EQ(PlaceOf(pump2), 1);
  EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
  // This change is made while the reference is closed. It has to survive the reopening, and the
  // undo further down has to take back just this one, from 3 to 1.
  Do([&] { SetPlace(pump2, 3); });

  pump = Member(OpenDocument(PathOf("Pump")), "Pump");
  EXPECT_EQ(pump->GetNumberOfInstances(), 2);
  EXPECT_EQ(line.At("one"), copy);
  // 3 was set on pump2 while Pump was closed, and 2 on the copy before that. Both must be met
  // again through the same nodes as before.
  EXPECT_EQ(std::pair(PlaceOf(pump2), PlaceOf(copy)), std::pair(3.0, 2.0));
  EXPECT_EQ(pump2.Size("places"), 1);
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
}

TEST_F(Links, ACopyLoadedWhileItsElementIsRemovedStaysStoredAndComesBackWithTheUndo) {
  SetPlace(pump2.At("children"), 1);
  ASSERT_OK(line.Put("one", pump2.At("children")));
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  // The first round removes only the element that the copy stands for, the second also the pump
  // that holds it. There is one command for each removal, so the number of removals is also the
  // number of undos.
  for (const int removals : {1, 2}) {
    ASSERT_OK(KIVDocumentServices::Remove(lineDocument));
    Do([&] { bolt1->remove(0); });
    if (removals == 2) Do([&] { pump->remove(0); });
    // Line is read while the element is missing, so the stored copy finds nothing to stand for. It
    // must still be written out as it was, before and after the undo.
    lineDocument = OpenDocument(PathOf("Line"));
    EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
    for (int i = 0; i < removals; ++i) ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
    EXPECT_EQ(Member(lineDocument, "Line").At("one").Path(), "Line/Pump.2/Bolt.1");
  }
}

TEST_F(Links, WhatWasSaidOfARemovedElementIsSavedAsLongAsThatCanComeBack) {
  // With so many features, the place of the bolt lies in another block of the file than the line,
  // which changes.
  for (int i = 0; i < 128; ++i) line.Add("places", StartUp("Place"), "place");
  // The helper below gives the line this same empty name to have a change to save. Setting it
  // before both dumps keeps the name from making a difference between them.
  line->SetDisplayName("");
  const std::string bare = KIVDumpDocument(lineDocument);
  SetPlace(pump2.At("children"), 1);
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  // Two ways by which the removal does not last: it is undone, or Pump is closed without having
  // been saved.
  const std::function<void()> endings[] = {
      [&] { ASSERT_OK(pumpDocument->Undo()); },
      [&] {
        ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
        pumpDocument = OpenDocument(PathOf("Pump"));
      },
  };
  const auto remove = [&] {
    // The bolt is looked up by name in the present document, since the second ending closes Pump
    // and opens it anew.
    Do([&] { Member(pumpDocument, "Bolt.1")->remove(0); });
    Member(lineDocument, "Line")->SetDisplayName("");
    ASSERT_OK(KIVDocumentServices::Save(lineDocument));
  };
  for (const std::function<void()>& end : endings) {
    remove();
    // Line was saved and is closed while the bolt is missing, so what comes back after the ending
    // can only come from the file of Line.
    ASSERT_OK(KIVDocumentServices::Remove(lineDocument));
    end();
    lineDocument = OpenDocument(PathOf("Line"));
    EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
  }
  // Now Pump is saved too, so nothing can bring the bolt back. When both are opened again, the
  // place has to be gone from the dump, and dropping it must not mark Line as changed.
  remove();
  ASSERT_OK(KIVDocumentServices::Save(pumpDocument));
  KIVResetSession();
  OpenDocument(PathOf("Pump"));
  lineDocument = OpenDocument(PathOf("Line"));
  EXPECT_EQ(KIVDumpDocument(lineDocument), bare);
  EXPECT_FALSE(lineDocument->GetDirty());
}

// Builds two more levels, Plant above Line and Site above Plant, and sets a place on a pump seen
// from Plant, on its bolt, and on that bolt seen from Site. Then the pump is removed from Line and
// the documents are closed and opened in several orders.
TEST_F(Links, WhatWasSaidOfARemovedElementOutlivesTheUndoUntilItsFileIsSaved) {
  const Node plant = NewAssembly(NewDocument(PathOf("Plant")), "Plant");
  const Node site = NewAssembly(NewDocument(PathOf("Site")), "Site");
  plant.Add("children", line, "Line.1");
  site.Add("children", plant, "Plant.1");
  SaveAll();
  const auto inSession = [&](const std::string& name) {
    return KIVDocumentServices::GetDocumentInSession(PathOf(name));
  };
  // Saves Plant and Site but leaves Line alone, so the files above are written while the removal
  // in Line is still unsaved. The joined dumps let a single comparison cover both documents.
  const auto saveAbove = [&] {
    std::string saved;
    for (const char* name : {"Plant", "Site"}) {
      Member(inSession(name), name)->SetDisplayName("");
      EXPECT_OK(KIVDocumentServices::Save(inSession(name)));
      saved += KIVDumpDocument(inSession(name));
    }
    return saved;
  };
  // Closes the named documents before it opens the first of them again, so those of one group are
  // away at the same time. Groups of one order follow one another.
  const auto reopen = [&](const Names& names) {
    for (const std::string& name : names) ASSERT_OK(KIVIUnload_var(inSession(name))->Unload());
    for (const std::string& name : names) OpenDocument(PathOf(name));
  };
  const std::string bare = saveAbove();
  const std::vector<Names> orders[] = {{{"Line"}},
                                       {{"Plant", "Site"}, {"Line"}},
                                       {{"Line"}, {"Site", "Plant"}},
                                       {{"Site", "Plant", "Line"}}};
  for (const bool isStep : {true, false}) {
    const Node shown = Member(inSession("Plant"), "Line.1").At("children");
    // The name is read anew in each round, because the first round ends with this pump removed for
    // good. The second round then works on the pump that is left.
    const std::string name = shown.Name();
    SetPlace(shown, 1);
    SetPlace(shown.At("children"), 2);
    SetPlace(Member(inSession("Site"), "Plant.1").At("children").At("children").At("children"), 3);
    const std::string stored = saveAbove();
    const auto remove = [&] {
      const auto work = [&] { Member(inSession("Line"), name)->remove(0); };
      isStep ? Do(work) : work();
      // Without undo steps, only closing Line unsaved can bring the pump back. What was said of it
      // has to be kept for that case even though no undo leads there any more.
      inSession("Line")->EmptyUndo();
      saveAbove();
    };
    for (const std::vector<Names>& order : orders) {
      SCOPED_TRACE(name + " " + testing::PrintToString(order));
      remove();
      for (const Names& names : order) reopen(names);
      EXPECT_EQ(saveAbove(), stored);
    }
    remove();
    if (isStep) reopen({"Plant", "Site"});
    // Saving Line makes the removal final. After Site and Plant are opened again, their dumps have
    // to equal those from before any place was set.
    ASSERT_OK(KIVDocumentServices::Save(inSession("Line")));
    reopen({"Site", "Plant"});
    EXPECT_EQ(saveAbove(), bare);
  }
}

TEST_F(Links, APlaceOutlivesARemovalThatWasNeverSavedAlsoWhileItsPartIsNotLoaded) {
  SetPlace(pump2.At("children"), 1);
  SaveAll();
  Do([&] { bolt1->remove(0); });
  line->SetDisplayName("");
  ASSERT_OK(KIVDocumentServices::Save(lineDocument));
  KIVResetSession();
  // Pump was not saved, so its file still has the bolt. With loading switched off, Bolt stays
  // closed, and the place has to be found from the files of Line and Pump alone.
  const KIVNoLoadScope noLoad;
  OpenDocument(PathOf("Pump"));
  const Node shown = Member(OpenDocument(PathOf("Line")), "Pump.2").At("children");
  EXPECT_EQ(PlaceOf(shown), 1);
  EXPECT_FALSE(IsOpen("Bolt"));
}

TEST_F(Links, ASavedRemovalEndsWhatWasSaidAlsoWithinOneThatWasNeverSaved) {
  KIVDocument* const plantDocument = NewDocument(PathOf("Plant"));
  const Node plant = NewAssembly(plantDocument, "Plant");
  SetPlace(plant.Add("children", line, "Line.1").At("children").At("children"), 1);
  SaveAll();
  Do([&] { bolt1->remove(0); });
  ASSERT_OK(KIVDocumentServices::Save(pumpDocument));
  // This removal is not saved, so Pump.1 is back after the reset. The bolt below it is not, as
  // Pump was saved without it. The place that Plant stored for that bolt must therefore go,
  // although the removal around it did not last.
  Do([&] { pump1->remove(0); });
  ASSERT_OK(KIVDocumentServices::Save(plantDocument));
  KIVResetSession();
  OpenDocument(PathOf("Pump"));
  OpenDocument(PathOf("Line"));
  const std::string stored = KIVDumpDocument(OpenDocument(PathOf("Plant")));
  EXPECT_EQ(stored.find(" copy of "), std::string::npos) << stored;
}

// pump1 stops referring to Pump, by another reference or by its own removal, and misses the
// exchange of the element that its copy stands for. When the undo brings it back, the copy has to
// belong to the successor. The last undo of each round restores the model for the next way.
TEST_F(Links, ACopyFollowsAnExchangeThatItMissed) {
  SetPlace(pump1.At("children", 2), 1);
  const std::string before = KIVDumpDocument(lineDocument);
  const KIVILinkableObject_var other(NewAssembly(pumpDocument, "Other").Get());
  const std::function<void()> ways[] = {
      [&] { ASSERT_OK(pump1->SetSequenceReference(other->GetName_B(0))); },
      [&] { pump1->remove(0); },
  };
  for (const std::function<void()>& leave : ways) {
    Do(leave);
    Do([&] { Exchange("children"); });
    ASSERT_OK(lineDocument->Undo());
    EXPECT_EQ(KIVDumpDocument(lineDocument), before);
    ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(KIVDumpDocument(lineDocument), before);
    ASSERT_OK(pumpDocument->Redo());
    EXPECT_EQ(KIVDumpDocument(lineDocument), before);
    ASSERT_OK(pumpDocument->Undo());
  }
}

TEST_F(Links, AClosedExchangeThatWasNotSavedLeavesWhatWasSaidOfTheFormerElementAlone) {
  SetPlace(pump1.At("children", 2), 1);
  // Line now also stores a removal of the same element in the other pump. Both statements have to
  // come through the unsaved exchange.
  Do([&] { pump2.At("children", 2)->remove(0); });
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  Do([&] { Exchange("children"); });
  Do([&] { SetPlace(pump1.At("children", 2), 2); });
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  pumpDocument = OpenDocument(PathOf("Pump"));
  // The 2 was said of a successor that vanished when Pump was closed unsaved. The former bolt is
  // back, and so is the 1 that was saved for it.
  EXPECT_EQ(PlaceOf(pump1.At("children", 2)), 1);
  EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
}

TEST_F(Links, APointerGoesOnToWhatTakesThePlaceOfItsTargetAndSoDoesTheWatch) {
  ASSERT_OK(line.Put("one", pump1.At("children", 2)));
  // The first lies in the document of the bolt, the second in another one.
  const Node watching[] = {pump, pump2};
  // Each watcher both points to the bolt and has it as an input, so the pointer and the state of
  // update can be checked side by side.
  for (const Node& each : watching) {
    ASSERT_OK(each.Put("one", bolt2));
    each->AddINObject(bolt2);
  }
  Do([&] { Exchange("children"); });
  const Node successor = pump.At("children", 2);
  const auto expect = [&](const Node& target, bool isUpToDate) {
    EXPECT_EQ(line.At("one"), pump1.At("children", 2));
    for (const Node& each : watching) {
      EXPECT_EQ(each.At("one"), target);
      EXPECT_EQ(each->IsUpToDate(), isUpToDate) << each;
    }
  };
  // The exchange alone makes the watchers out of date. After their update they are current again,
  // and a change of the successor has to reach them, which shows that the watch has moved on to
  // it.
  expect(successor, false);
  Do([&] {
    for (const Node& each : watching) each->Update();
  });
  expect(successor, true);
  Do([&] { successor->SetUpToDate(0); });
  expect(successor, false);
  // One undo each for the exchange, the update and the loss of the state of the successor. After
  // the third, the watchers are back with the former bolt and up to date.
  for (int i = 0; i < 3; ++i) ASSERT_OK(pumpDocument->Undo());
  expect(bolt2, true);
}

TEST_F(Links, ASavedExchangeEndsWhatWasSaidOfTheFormerElementThatNoUndoBringsBack) {
  SetPlace(pump1.At("children", 2), 1);
  SaveAll();
  const KIVSpecSuccession succession(bolt2, bolt, {});
  // Removal and entry are two commands here, unlike in the helper, and the places are not passed
  // on. With the undo emptied and Pump saved, the former bolt is gone for good and the successor
  // shows -1, not the 1 that was said of the former.
  Do([&] { bolt2->remove(0); });
  Do([&] {
    succession.TakeIdentity();
    ASSERT_OK(pump.Put("children", succession.Successor()));
  });
  pumpDocument->EmptyUndo();
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  EXPECT_EQ(PlaceOf(pump1.At("children", 2)), -1);
  EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
}

TEST_F(Links, ASavedCopyOfAFileEndsNothingThatWasSaidOfElementsInTheOriginal) {
  SetPlace(pump1.At("children", 2), 1);
  SaveAll();
  // The twin is a byte for byte copy, so its elements carry the same identities as those of Pump.
  // Saving it must not count as saving the removal that was made in Pump, which ends when Pump is
  // closed unsaved.
  std::filesystem::copy_file(PathOf("Pump").ConvertToChar(), PathOf("Twin").ConvertToChar());
  KIVDocument* const twin = OpenDocument(PathOf("Twin"));
  bolt2->remove(0);
  ASSERT_OK(KIVDocumentServices::Save(twin));
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  OpenDocument(PathOf("Pump"));
  EXPECT_EQ(PlaceOf(pump1.At("children", 2)), 1);
}

TEST_F(Links, WhatWasSaidAfterASavedExchangeStaysWhenThatIsUndoneAndRedoneBeforeTheClose) {
  SetPlace(pump1.At("children", 2), 1);
  SaveAll();
  Do([&] { Exchange("children"); });
  Do([&] { SetPlace(pump1.At("children", 2), 2); });
  SaveAll();
  // After two undos and two redos the session is where it was at the save, with the exchange made
  // and the place at 2. Closing Pump then must not lead back to the 1 that was said before the
  // exchange.
  for (int i = 0; i < 2; ++i) ASSERT_OK(pumpDocument->Undo());
  for (int i = 0; i < 2; ++i) ASSERT_OK(pumpDocument->Redo());
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  OpenDocument(PathOf("Pump"));
  EXPECT_EQ(PlaceOf(pump1.At("children", 2)), 2);
}

TEST_F(Links, ARemovalFromAnInstanceDoesNotMeetWhoTakesThePlaceOfItsElement) {
  SaveAll();
  Do([&] { pump1.At("children", 2)->remove(0); });
  Do([&] { Exchange("children"); });
  // The removal was said of the former bolt, so the successor shows up in pump1 next to Bolt.1.
  // The same count after saving and opening again shows that the stored removal does not catch the
  // successor either.
  EXPECT_EQ(pump1.Size("children"), 2);
  lineDocument->EmptyUndo();
  pumpDocument->EmptyUndo();
  SaveAll();
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  pumpDocument = OpenDocument(PathOf("Pump"));
  EXPECT_EQ(pump1.Size("children"), 2);
}

TEST_F(Links, WhatWasSaidOfADeletedElementDoesNotGoToItsNamesakeWhenTheFatherComesBack) {
  SetPlace(pump1, 1);
  // The first round works with the model as built, the second with the same model read from its
  // files. The helper leaves pump as it was, so it is fetched again here.
  for (const bool isLoaded : {false, true}) {
    if (isLoaded) {
      ReopenLineAlone();
      pump = Member(pumpDocument = OpenDocument(PathOf("Pump")), "Pump");
    }
    Do([&] { pump.At("places")->remove(0); });
    Do([&] { pump.Add("places", StartUp("Place"), "place"); });
    const std::string before = KIVDumpDocument(lineDocument);
    Do([&] { pump1->remove(0); });
    ASSERT_OK(lineDocument->Undo());
    EXPECT_EQ(KIVDumpDocument(lineDocument), before);
    // Takes back the new namesake and the deletion. The original place is there again, and with it
    // the 1 that was said of it.
    for (int i = 0; i < 2; ++i) ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(PlaceOf(pump1), 1);

    Do([&] { pump1->remove(0); });
    Do([&] { Exchange("places"); });
    Do([&] { pump.At("places")->remove(0); });
    Do([&] { pump.Add("places", StartUp("Place"), "place"); });
    ASSERT_OK(lineDocument->Undo());
    // While pump1 was away, the place was exchanged, its successor deleted and a namesake added.
    // The namesake took over from nobody, so it shows -1. Two undos lead back to the successor,
    // which inherited the 1, and a third to the original place, which has it too.
    EXPECT_EQ(PlaceOf(pump1), -1);
    for (int i = 0; i < 2; ++i) ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(PlaceOf(pump1), 1);
    ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(PlaceOf(pump1), 1);
  }
}

TEST_F(Links, FromOtherDocumentsLeadToWhateverTakesThePlaceOfTheirTarget) {
  ASSERT_OK(line.Put("one", bolt2));
  ASSERT_OK(line.Put("many", bolt2.At("places")));
  ASSERT_OK(bolt.Put("one", pump1.At("children", 2)));
  const std::string stored = KIVDumpDocument(lineDocument) + KIVDumpDocument(boltDocument);
  const auto expectFound = [&](const char* when) {
    SCOPED_TRACE(when);
    const Node present = pump.At("children", 2);
    // The sizes are added up so that a lost pointer shows even where an empty result on both sides
    // would compare equal.
    EXPECT_EQ(line.Size("one") + bolt.Size("one"), 2);
    EXPECT_EQ(line.At("one"), present);
    EXPECT_EQ(line.At("many"), present.At("places"));
    EXPECT_EQ(bolt.At("one"), pump1.At("children", 2));
  };
  // The dumps stay the same because the links already name a target by something that the
  // successor takes over.
  Exchange("children");
  expectFound("exchanged outside a command");
  EXPECT_EQ(KIVDumpDocument(lineDocument) + KIVDumpDocument(boltDocument), stored);

  ASSERT_OK(pump1.At("children", 2).Put("one", pump.At("children", 2)));
  Do([&] { Exchange("children"); });
  // The second name is the copy in pump1, which held a pointer to the element that it stands for.
  // That value has moved to the copy of the successor, and undo and redo have to move it along.
  EXPECT_THAT(pump.At("children", 2).Pointing(),
              UnorderedElementsAre("Line", "Line/Pump.1/Bolt.2"));
  expectFound("exchanged");
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_THAT(pump.At("children", 2).Pointing(),
              UnorderedElementsAre("Line", "Line/Pump.1/Bolt.2"));
  expectFound("undone");
  ASSERT_OK(pumpDocument->Redo());
  expectFound("redone");
}

TEST_F(Links, FindTheirTargetAgainWhicheverUndoBringsItBack) {
  ASSERT_OK(line.Put("one", bolt1));
  Do([&] { bolt1->remove(0); });
  Do([&] { SetPlace(pump, 1); });
  ASSERT_OK(pumpDocument->Undo());
  // The first undo only takes back the place of the pump, so the link has to stay empty without
  // giving up. The second one brings the bolt back.
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(line.At("one"), bolt1);
}

TEST_F(Links, FindTheirTargetAgainAtAnUndoAfterTheDeletionWasClosedUnsaved) {
  ASSERT_OK(line.Put("one", bolt1.At("places")));
  SaveAll();
  // Removed outside a command, so no undo step holds this deletion. The two steps in Line allow
  // one undo while the target is missing and one after Bolt was closed unsaved and opened again.
  bolt.At("places")->remove(0);
  for (const int place : {1, 2}) Do([&] { SetPlace(line, place); });
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(KIVIUnload_var(boltDocument)->Unload());
  OpenDocument(PathOf("Bolt"));
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(line.Size("one"), 1);
}

TEST_F(Links, StayWithAFeatureThatWasACopyForAWhile) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  ASSERT_OK(bolt.Put("one", inlet->Instanciate("appended", ContainerOf(lineDocument))));
  for (const char* when : {"as written", "as opened"}) {
    SCOPED_TRACE(when);
    const Node appended = Member(lineDocument, "appended");
    // Entering the instance of inlet under Pump.2 makes it stand where the copy of inlet would,
    // and the undo sets it free again. The pointer in Bolt has to lead to the same feature in both
    // states.
    Do([&] { EXPECT_OK(Member(lineDocument, "Pump.2").Put("ports", appended)); });
    EXPECT_EQ(bolt.At("one"), appended);
    ASSERT_OK(lineDocument->Undo());
    EXPECT_EQ(bolt.At("one"), appended);
    SaveAll();
    KIVResetSession();
    // Bolt is opened before Line, so its pointer is read while the target is not there yet.
    bolt = Member(boltDocument = OpenDocument(PathOf("Bolt")), "Bolt");
    lineDocument = OpenDocument(PathOf("Line"));
    pumpDocument = OpenDocument(PathOf("Pump"));
  }
}

TEST_F(Links, StayWithAFeatureWhoseIdentityComesFromAnotherDocumentAlsoAfterARedo) {
  const Cloned made = CloneWithNumberOfACopy();
  // Makes the steps of Line cover Bolt as well, so that undo and redo also reach the pointer that
  // is written there.
  lineDocument->AddDocForUndo(boltDocument);
  Do([&] {
    // After this, the last port of the clone has the same number as a copy that Line already
    // holds. The number alone can no longer tell the two apart when the redo looks for the target.
    KIVSpecTakeIdentities(made.clone, made.source);
    ASSERT_EQ(made.lastPort.Id(), made.source.At("ports", made.source.Size("ports")).Id());
    ASSERT_OK(bolt.Put("one", made.lastPort));
  });
  ASSERT_OK(lineDocument->Undo());
  ASSERT_OK(lineDocument->Redo());
  EXPECT_EQ(bolt.At("one"), made.lastPort);
}

TEST_F(Links, CanBeReadAgainAlsoWhenAnIdentityHasPassedOnOutsideACommand) {
  const Cloned made = CloneWithNumberOfACopy();
  Do([&] { KIVSpecTakeIdentities(made.clone, made.source); });
  // The identity is noted while the port still stands and is handed on after its removal. The
  // handing on is no undo step, so the two undos bring back the former port while another feature
  // has received its identity. The file must still read back the same.
  const KIVSpecIdentity identity(made.lastPort);
  Do([&] { made.lastPort->remove(0); });
  identity.PassTo(made.clone.Add("ports", StartUp("Port"), "successor"));
  for (int i = 0; i < 2; ++i) ASSERT_OK(lineDocument->Undo());
  SaveAll();
  const std::string stored = KIVDumpDocument(lineDocument);
  KIVResetSession();
  EXPECT_EQ(KIVDumpDocument(OpenDocument(PathOf("Line"))), stored);
}

TEST_F(Links, WrittenAgainAsTheyAreStayWithThePlaceThatTheyName) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  const Node appended = inlet->Instanciate("appended", ContainerOf(lineDocument));
  ASSERT_OK(bolt.Put("one", pump2.At("ports")));
  SaveAll();
  ASSERT_OK(KIVIUnload_var(boltDocument)->Unload());
  // Bolt is closed when the loose instance takes the place of the copy, so its link still names
  // the place under Pump.2 and finds the instance there when it is opened.
  Do([&] { ASSERT_OK(pump2.Put("ports", appended)); });
  bolt = Member(boltDocument = OpenDocument(PathOf("Bolt")), "Bolt");
  lineDocument->AddDocForUndo(boltDocument);
  Do([&] { ASSERT_OK(bolt.Put("one", bolt.At("one"))); });
  while (appended->GetFather()) ASSERT_OK(lineDocument->Undo());
  // The undo loop ends as soon as the instance has no father. The pointer, though written again
  // while it led to the instance, has to stay with the place under Pump.2 and not follow the
  // instance out.
  EXPECT_EQ(bolt.At("one"), pump2.At("ports"));
}

TEST_F(Links, LeadBackToAComponentWhenItsReplacementIsUndone) {
  const Node placed = pump2.At("children", 2);
  SetPlace(placed, 7);
  pumpDocument->AddDocForUndo(boltDocument);
  // Points elsewhere first, so that the second call really changes the value. Both calls lie
  // outside a command and add no undo step of their own.
  const auto pointThereAnew = [&] {
    ASSERT_OK(bolt.Put("one", line));
    ASSERT_OK(bolt.Put("one", placed));
  };
  pointThereAnew();
  Do([&] { ASSERT_OK(bolt.Put("one", line)); });
  Do([&] { Exchange("children"); });
  for (int step = 0; step < 2; ++step) ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(bolt.At("one"), placed);

  pointThereAnew();
  Do([&] { Exchange("children"); });
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(bolt.At("one"), placed);

  pointThereAnew();
  // The pointer was written after the undo, so the redone exchange meets a value that it did not
  // know when it was first made. The undo has to lead back to the placed copy all the same.
  ASSERT_OK(pumpDocument->Redo());
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(bolt.At("one"), placed);
}

TEST_F(Links, ToAFeatureThatNothingBringsBackAreEmpty) {
  const Node passing = pump.Add("ports", StartUp("Port"), "passing");
  ASSERT_OK(line.Put("one", passing));
  // Removed outside a command, so there is no step that could restore it.
  passing->remove(0);
  EXPECT_EQ(line.Size("one"), 0);
}

TEST_F(Links, ToWhatAPartHasLostStayEmptyWhenTheComponentIsReplacedUntilTheUndoBringsItBack) {
  const Node inlet = bolt.Add("ports", StartUp("Port"), "inlet");
  ASSERT_OK(line.Put("one", bolt2.At("ports")));
  Do([&] { inlet->remove(0); });
  EXPECT_EQ(line.Size("one"), 0);
  // The successor refers to the same Bolt, which has no inlet any more, so the exchange must not
  // fill the link. Only the undo in Bolt brings the inlet back.
  Do([&] { Exchange("children"); });
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(boltDocument->Undo());
  EXPECT_EQ(line.At("one"), bolt2.At("ports"));
}

TEST_F(Links, ToWhatAPartHasLostAreThereAgainWhenThatPartIsClosedUnsaved) {
  const Node inlet = bolt.Add("ports", StartUp("Port"), "inlet");
  ASSERT_OK(line.Put("one", bolt2.At("ports")));
  SaveAll();
  Do([&] { inlet->remove(0); });
  Do([&] { Exchange("children"); });
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(KIVIUnload_var(boltDocument)->Unload());
  // The link counts again as soon as Bolt is closed, since the unsaved deletion is gone with it.
  // After the opening it leads to the inlet below the successor, because the exchange in Pump
  // still stands.
  EXPECT_EQ(line.Size("one"), 1);
  OpenDocument(PathOf("Bolt"));
  EXPECT_EQ(line.Size("one"), 1);
  EXPECT_EQ(line.At("one").Path(), "Pump/Bolt.2/inlet");
}

TEST_F(Links, ThatFindNothingInOneVersionOfAFileWaitForTheNext) {
  ASSERT_OK(bolt.Put("one", bolt1));
  SaveAll();
  bolt1->remove(0);
  ASSERT_OK(KIVDocumentServices::Save(pumpDocument));
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  pumpDocument = OpenDocument(PathOf("Pump"));
  // A step and its undo in Bolt while the target is missing must not make the loss final. Once
  // Pump is closed, the link counts again and waits for another version of the file.
  Do([&] { SetPlace(bolt, 1); });
  ASSERT_OK(boltDocument->Undo());
  EXPECT_EQ(bolt.Size("one"), 0);
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  EXPECT_EQ(bolt.Size("one"), 1);
}

TEST_F(Links, OutliveADeletionThatIsNotSaved) {
  ASSERT_OK(line.Put("one", bolt1));
  SaveAll();
  Do([&] { bolt1->remove(0); });
  EXPECT_EQ(line.Size("one"), 0);
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  EXPECT_EQ(line.Size("one"), 1);
  OpenDocument(PathOf("Pump"));
  EXPECT_EQ(line.At("one").Path(), "Pump/Bolt.1");
}

TEST_F(Links, ThePlaceIsSeenWhileTheReferenceIsDeletedAsAfterTheNextOpen) {
  SetPlace(pump1, 1);
  SaveAll();
  Do([&] { pump.At("places")->remove(0); });
  Do([&] { pump->remove(0); });
  ASSERT_OK(KIVIUnload_var(lineDocument)->Unload());
  pump1 = Member(lineDocument = OpenDocument(PathOf("Line")), "Pump.1");
  // As long as the pump is gone, nothing tells whether its place still exists, so the 1 stays in
  // view. The undo restores the pump without its place and shows -1, and the redo shows 1 again.
  // Emptying the undo does not change that, as Pump is not saved.
  EXPECT_EQ(PlaceOf(pump1), 1);
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(PlaceOf(pump1), -1);
  ASSERT_OK(pumpDocument->Redo());
  EXPECT_EQ(PlaceOf(pump1), 1);
  pumpDocument->EmptyUndo();
  EXPECT_EQ(PlaceOf(pump1), 1);
}

TEST_F(Links, LeadToThePlaceOfAPartTwoLevelsBelowAsSoonAsTheAssemblyIsOpen) {
  const Node plant = NewAssembly(pumpDocument, "Plant");
  const Node inner = plant.Add("children", pump, "Pump.1").At("children");
  ASSERT_OK(plant.Put("many", inner.At("places")));
  SaveAll();
  KIVResetSession();
  // Bolt is open before Pump, so the link has its way down to the place as soon as Pump is read,
  // and no access to the levels between has to come first.
  OpenDocument(PathOf("Bolt"));
  EXPECT_THAT(Member(OpenDocument(PathOf("Pump")), "Plant").NamesIn("many"), ElementsAre("place"));
}

TEST_F(Links, ToAPartWhosePlacesHaveGoneEndWhatWasSaidOfThemTwoLevelsAbove) {
  bolt.Add("places", StartUp("Place"), "second");
  const Node plant = NewAssembly(pumpDocument, "Plant");
  const Node inner = plant.Add("children", pump, "Pump.1").At("children");
  for (const Node& place : inner.All("places")) ASSERT_OK(place.SetText("text", "said"));
  SaveAll();
  Do([&] {
    for (const Node& place : bolt.All("places")) place->remove(0);
  });
  // Gives Pump a change to save. It is written before Bolt, while the deletions there are still
  // unsaved, and only the later opening with the new Bolt in session can drop the texts.
  pump->SetDisplayName("Pump");
  ASSERT_OK(KIVDocumentServices::Save(pumpDocument));
  ASSERT_OK(KIVDocumentServices::Save(boltDocument));
  KIVResetSession();
  OpenDocument(PathOf("Bolt"));
  EXPECT_EQ(KIVDumpDocument(OpenDocument(PathOf("Pump"))).find("said"), std::string::npos);
}

TEST_F(Links, AreFollowedAsFarAsTheFlavorAllows) {
  ASSERT_OK(line.Put("one", pump1.At("children").At("places")));
  ASSERT_OK(line.Put("outside", bolt));
  // From here only Line is in session. The next checks ask for things in the other two documents
  // in ways that must not load them, and the check that both are still closed ends this part.
  ReopenLineAlone();
  {
    const KIVBindFlavorScope scope(pump1, IN_SESSION);
    EXPECT_FALSE(pump1->GetStartUp());
  }
  {
    const KIVNoLoadScope scope;
    EXPECT_FALSE(line.At("one"));
  }
  EXPECT_FALSE(line.Values()->GetSpecObject(line.Key("outside"), 1, IN_SESSION));
  // The raw link is enough to tell the document and to be written to another attribute, without
  // loading its target. That is why Line/Pump.2 is among those that point to the bolt at the end.
  const _SEQUENCE_octet link = line.Values()->GetLink(line.Key("outside"), 1);
  EXPECT_EQ(KIVCreateDocIdFromNameB(link)->GetIdentifier(), PathOf("Bolt"));
  ASSERT_OK(pump2.Values()->SetLink(line.Key("pinned"), link));
  EXPECT_FALSE(IsOpen("Pump") || IsOpen("Bolt"));

  EXPECT_EQ(line.At("one").Path(), "Line/Pump.1/Bolt.1/place");
  EXPECT_THAT(line.At("outside").Pointing(), ElementsAre("Bolt", "Line", "Line/Pump.2"));
}

TEST_F(Links, NameACopyOfAnotherDocumentWithoutStoringIt) {
  const std::string pumpBefore = KIVDumpDocument(pumpDocument);
  ASSERT_OK(line.Put("one", bolt2.At("places")));
  // The target is a copy that lies in Pump but has no values of its own. Pointing to it from Line
  // must leave Pump as it is, and the link must still find it after a new opening.
  EXPECT_EQ(KIVDumpDocument(pumpDocument), pumpBefore);
  ReopenLineAlone();
  EXPECT_EQ(line.At("one").Path(), "Pump/Bolt.2/place");
}

TEST_F(Links, HoldObjectsThatAreNoFeaturesAndCanLockTheirDocument) {
  ASSERT_OK(line.Put("outside", boltDocument));
  ReopenLineAlone();
  KIVISpecAttrKey* const outside = line.Key("outside");
  const KIVDocument_var pointed = line.Values()->GetObject(outside, 1);
  ASSERT_EQ(pointed->StorageName(), PathOf("Bolt"));
  EXPECT_EQ(line.Values()->GetPosition(outside, pointed), 1);

  const KIVISpecAttrCountExternal_var counter(line.Get());
  ASSERT_OK(counter->AddExternalCount(outside, 1));
  // While the external count stands, the document refuses to be unloaded. Once it is taken back,
  // the same call succeeds.
  EXPECT_EQ(KIVIUnload_var(pointed)->Unload(), E_FAIL);
  ASSERT_OK(counter->RemoveExternalCount(outside, 1));
  EXPECT_OK(KIVIUnload_var(pointed)->Unload());
}

TEST_F(Links, TheExistingCopiesOfAnAttributeAreThoseThatItShows) {
  const KIVNoLoadScope noLoad;
  const auto existing = [](const Node& father, const char* attribute) {
    Names names;
    // Lists the copies that are there already and does not make new ones. Each of them must also
    // have a position in the attribute that is asked for.
    for (const Node copy : KIVSpecCopies::ListExisting(father, father.Key(attribute))) {
      EXPECT_NE(father.Values()->GetPosition(father.Key(attribute), copy), 0) << copy.Path();
      names.push_back(copy.Name());
    }
    return names;
  };
  EXPECT_EQ(existing(pump1, "children"), Names());
  for (const Node& each : {pump1, pump2}) SetPlace(each.At("children", 2), 1);
  // Called only for its effect: merely asking for the first bolt makes its copy exist. It comes
  // after Bolt.2, so the list follows the order in which the copies arose and not that of the
  // attribute. The bolt added as Own is no copy and is left out.
  pump1.At("children", 1);
  SetPlace(pump1, 1);
  pump1.Add("children", bolt, "Own");
  EXPECT_THAT(existing(pump1, "children"), ElementsAre("Bolt.2", "Bolt.1"));
  EXPECT_THAT(existing(pump1, "places"), ElementsAre("place"));

  Do([&] { ASSERT_OK(pump1.Values()->RemoveElement(pump1.Key("children"), 1)); });
  EXPECT_THAT(existing(pump1, "children"), ElementsAre("Bolt.2"));
  Do([&] { ASSERT_OK(pump2.Values()->Unset(pump2.Key("children"))); });
  EXPECT_EQ(existing(pump2, "children"), Names());
  ASSERT_OK(lineDocument->Undo());
  EXPECT_THAT(existing(pump2, "children"), ElementsAre("Bolt.2"));

  SaveAll();
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  // With Pump closed, the copies of its elements are no longer listed, while the place of pump1
  // still is.
  EXPECT_EQ(existing(pump1, "children"), Names());
  EXPECT_THAT(existing(pump1, "places"), ElementsAre("place"));
}

TEST_F(Links, BindParametersAreRestoredAlsoAfterSomeOfTheirFeaturesHaveGone) {
  const Node copy = pump2.At("children", 1);
  ASSERT_OK(pump2->SetBindParameter(IN_SESSION));
  SetBindParameter_rec(line);
  for (const Node& each : {line, pump2, copy, pump, bolt}) {
    EXPECT_EQ(each->GetBindParameter(), LINK_PRIORITY) << each.Path();
  }
  ASSERT_OK(pump1->SetBindParameter(DEFAULT_PRIORITY));
  ASSERT_OK(pump1->SetBindParameter(DONT_SOLVE));
  SaveAll();
  // The node is let go before its document is closed. The restoring then meets a feature that is
  // gone and has to go on with the others, also with pump1, whose setting was changed by hand in
  // between.
  bolt = {};
  ASSERT_OK(KIVIUnload_var(boltDocument)->Unload());
  RestoreBindParameters();
  for (const Node& each : {line, pump1, pump2, copy, pump}) {
    EXPECT_EQ(each->GetBindParameter(), DEFAULT_PRIORITY) << each.Path();
  }
}

TEST_F(Links, RedirectedToACopyOfTheFileKeepTheValuesOfCopies) {
  SetPlace(pump1.At("children"), 1);
  SaveAll();
  std::filesystem::copy_file(folder.Path() / "Pump.KIVProcess", folder.Path() / "Twin.KIVProcess");
  KIVDocument* const twin = OpenDocument(PathOf("Twin"));
  const KIVIPointedSymbols_var symbols(lineDocument);
  ASSERT_OK(symbols->ReplacePointedDocument(pumpDocument->GetDocId(), twin->GetDocId()));
  EXPECT_EQ(Node(pump1.At("children")->GetReference()).Document(), twin);
  EXPECT_EQ(PlaceOf(pump1.At("children")), 1);
  // Both pumps have moved over to the twin, so it has two links and the former reference has no
  // instances left. The copy keeps its 1 because the twin holds elements with the same identities.
  EXPECT_EQ(symbols->GetLinkCount(twin->GetDocId()), 2);
  EXPECT_EQ(pump->GetNumberOfInstances(), 0);
}

// Feeds hand-made records to the reader, without the model of the other tests. Each test starts
// from two sound records and spoils what it is about.
class Records : public testing::Test {
 protected:
  /// Two records that make sense: a father with one element and a text.
  std::vector<KIVFeatureRecord> Sound(KIVDocument* document) {
    std::vector<KIVFeatureRecord> records(2);
    for (unsigned i = 0; i < 2; ++i) {
      records[i].id = {i + 1, 0};
      records[i].container = ContainerOf(document);
      records[i].type = "Joint";
      records[i].catalog = "Nodes.feat";
      records[i].flags = KIVFeatureRecord::kFromStartUp;
    }
    records[0].name = "father";
    records[0].values = {{{"ports", tk_specobject, true}, 0, 1, 0, 1},
                         {{"text", tk_string, false}, 1, 1, 0, 1}};
    // Father and element name each other: this entry gives the number of the second record, and
    // that record gives 1 as its father. Several of the cases below break just one side of such a
    // pair.
    records[0].pointers = {{2}};
    records[0].texts = {"kept"};
    records[1].father = 1;
    return records;
  }

  bool Read(KIVDocument* document, const std::vector<KIVFeatureRecord>& records) {
    StartUp("Joint");
    KIVRecordReader reader(*KIVFeatureStore::Of(document));
    // The answers for single records are dropped, so the answer of Finish alone decides. A record
    // that was refused on the way must make that one false too. The 3 lies just above the numbers
    // 1 and 2 of the sound records.
    for (const KIVFeatureRecord& record : records) (void)reader.Add(record);
    return reader.Finish(3);
  }
};

TEST_F(Records, ThatMakeNoSenseAreRefused) {
  using All = std::vector<KIVFeatureRecord>;
  // The spoiling is kept as small as the case allows, so that a refusal can be put down to it. For
  // the ring of references the flags are cleared, as a start up together with a reference would
  // already be refused as two references. For the ring of fathers both records hold each other
  // properly, so only the ring is left to object to.
  const std::pair<const char*, void (*)(All&)> cases[] = {
      {"a number twice", [](All& r) { r[1].id.number = 1; }},
      {"a dangling element", [](All& r) { r[0].pointers[0].number = 9; }},
      {"an element that its father does not hold", [](All& r) { r[0].values[0].count = 0; }},
      {"a ring of references", [](All& r) { r[0].flags = 0, r[0].reference.number = 1; }},
      {"two references", [](All& r) { r[1].reference.number = 1; }},
      {"a value without entry", [](All& r) { r[0].values[1].count = 0; }},
      {"a range outside the record", [](All& r) { r[0].values[1].first = 1; }},
      {"an attribute twice", [](All& r) { r[0].values.push_back(r[0].values[1]); }},
      {"an unknown kind", [](All& r) { r[0].values[1].attribute.kind = 99; }},
      {"a ring of fathers",
       [](All& r) {
         r[1].values = {r[0].values[0]};
         r[1].pointers = {{1}};
         r[0].father = 2;
       }},
  };
  for (const auto& [what, spoil] : cases) {
    // Each case gets a document of its own, so nothing left from a refused reading can affect the
    // next.
    KIVDocument* const document = NewDocument("");
    All records = Sound(document);
    spoil(records);
    EXPECT_FALSE(Read(document, records)) << what;
    EXPECT_OK(KIVDocumentServices::Remove(document));
  }
}

TEST_F(Records, OfAnUnknownStartUpGiveABrokenFeatureThatCanBeMended) {
  KIVDocument* const document = NewDocument("");
  std::vector<KIVFeatureRecord> records = Sound(document);
  records[0].catalog = "Lost.feat";
  // The reading as a whole succeeds although the start up is not found. The feature has no values
  // to offer, but its text is still in the dump and so is not lost on saving.
  ASSERT_TRUE(Read(document, records));
  const Node broken = Member(document, "father");
  EXPECT_STREQ(broken->GetImpl()->IsA(), "KIVSpecObject_Broken");
  EXPECT_FALSE(broken.Values() || broken->GetStartUp() || broken->CanGetReference());
  EXPECT_THAT(KIVDumpDocument(document), testing::HasSubstr("kept"));

  _SEQUENCE_octet stored, mended, sound;
  ASSERT_OK(KIVSpecObjServices::GetSequenceStartUp(broken, stored));
  ASSERT_OK(KIVSpecObjServices::GetSequenceStartUp(StartUp("Port"), sound));
  // Puts the document of a start up that can be found into the stored link and keeps the rest. The
  // stored link itself cannot be bound, the mended one can.
  ASSERT_OK(KIVReplaceDocInfo(mended, stored, KIVCreateDocIdFromNameB(sound)));
  KIVBaseUnknown_var startUp;
  EXPECT_EQ(KIVBindInterface(stored, "KIVISpecObject", {}, startUp), E_FAIL);
  ASSERT_OK(KIVBindInterface(mended, "KIVISpecObject", {}, startUp));
  // Mends the feature in place: the same node then gives its text and its element again, without
  // the records being read a second time.
  ASSERT_OK(KIVSpecDUAServices::SetStartUpAfterLoad(broken, Node(startUp)));
  EXPECT_EQ(broken.Text("text"), "kept");
  EXPECT_EQ(broken.Values()->GetPosition(broken.Key("ports"), broken.At("ports")), 1);
}

}  // namespace
