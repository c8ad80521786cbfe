/*
 * Checks that a link, which stores a path of names, still leads to the same component or
 * publication after renames, replacements, removals, undo and redo. Many tests save a link in an
 * upper assembly, close that, change the pump or another lower assembly alone, and open the upper
 * one again, so that the path in its file is out of date. FindTargets then gives the present names
 * of what the links reach. The tests share one fixture, whose pump is already saved when a test
 * starts.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A saved pump of two bolts, "A" and "B".
struct FormerNames : testing::Test {
  // The save makes "A" and "B" names that a file has seen. Names given later count as such only
  // from the next save on, and several tests depend on this difference.
  FormerNames() {
    Fill(pump);
    pump.Save(folder);
  }
  // The body of a destructor runs before the members go, so the documents are closed while the
  // application and the folder still exist.
  ~FormerNames() override { CloseAllDocuments(); }

  void Fill(const TestAssembly& assembly) {
    for (const char* const name : {"A", "B"}) {
      Must(KIVIAProduct_var(assembly.Add(assembly.Root(), bolt))->SetName(name));
    }
  }

  /// Each rename is a command of its own.
  void Rename(const TestAssembly& assembly,
              std::initializer_list<std::pair<const char*, const char*>> renames) {
    // The component is looked up by its name of that moment, so one list can carry a chain: {"A",
    // "New"}, {"New", "C"}.
    for (const auto& rename : renames) {
      application.Do(
          [&] { Must(KIVIAProduct_var(assembly.Find(rename.first))->SetName(rename.second)); });
    }
  }

  /// Another pump takes the place of the one in the line.
  void Replace(const TestAssembly& line, const TestAssembly& other) {
    // The whole replacement is one command and thus one step for Undo. The line must have a
    // component already, since the first one is taken.
    application.Do([&] {
      KIVIAProduct_var added;
      Must(KIVIAProducts_var(line.Root())
               ->ReplaceProduct(KIVIAProduct_var(ChildrenOf(line.Root())[0]),
                                KIVIAProduct_var(other.Root()), 0, added.Out()));
    });
  }

  static KIVIPrdLink_var NewLink(const TestAssembly& assembly) {
    return KIVIAsmPiecesFactory_var(assembly.Container())->CreatePrdLink("Link");
  }

  /// Where the links of the assembly lead, after it was saved and opened.
  std::string FindTargets(const TestAssembly& assembly) {
    // Saving and opening again makes the links resolve from what the files hold, not from objects
    // that are still in memory.
    assembly.Reopen(folder);
    std::string targets;
    // The expected texts rely on the links being listed in the order in which they were made. A
    // space follows each name, so "C D " stands for two links.
    for (const KIVIPrdLink_var link : assembly.Container()->ListMembersHere("KIVIPrdLink")) {
      KIVIProduct_var component;
      KIVIPrdObjectPublisher_var publisher;
      KIVUnicodeString name = "nowhere";
      // A link to a publication fails here and gives its name through GetPublisher instead. The
      // text "nowhere" remains when that call leaves the name alone.
      if (SUCCEEDED(link->ResolveProduct(component.Out())))
        name = NameOf(component).c_str();
      else
        (void)link->GetPublisher(publisher.Out(), name);
      targets += name.ConvertToChar() + std::string(" ");
    }
    return targets;
  }

  /// What the file tells about former names.
  std::string Stored() const {
    // Saves first, so that the attribute is read as the latest save wrote it.
    pump.Save(folder);
    const KIVISpecAttrAccess_var root(pump.Root());
    return root->GetString(kPrdKeys.ASMPRODUCT_Renames).ConvertToChar();
  }

  // Members are destroyed in reverse order, so the application, declared first, outlives the
  // folder and the documents.
  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bolt{"Bolt"};
  const TestAssembly pump{"Pump"};
};

TEST_F(FormerNames, ThatNoFileHasSeenTakeNoRoomInOne) {
  // Before the next save "New" belongs first to one bolt and then to the other.
  Rename(pump, {{"A", "New"}, {"New", "C"}, {"B", "New"}});
  application.Do([&] {  // a clone has to know the names of today, and leaves the original as it is
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({pump.Find("C")}));
    Must(KIVSpecClipboard::Paste(pump.Root(), "KIVSpecBreakLink", pasted));
  });
  Rename(pump, {{"New", "D"}});
  // The first bolt went A, New, C and the second B, New, D. Only A and B were in a file, so each
  // chain shrinks to one pair and "New" does not appear.
  EXPECT_EQ(Stored(), "Components:A!Components:C!Components:B!Components:D!");
}

TEST_F(FormerNames, WithHighNumbersInADamagedFileTakeNoMemory) {
  const auto megabytes = [] {
    std::size_t mapped = 0, pages = 0;
    std::ifstream("/proc/self/statm") >> mapped >> pages;
    // The second number of statm counts resident pages. With pages of 4 KiB, 256 of them are one
    // megabyte.
    return pages / 256;
  };
  KIVUnicodeString renames;
  for (const char* const name : {"C", "D", "E", "F", "G", "H", "I", "J"}) {
    // 999999 lies just below the limit in PrdReadName and is thus read unchanged. A list with a
    // place for each holder would need almost eight million places for these eight names.
    renames += KIVUnicodeString("Components:") + name + "\u241F999999!Components:A!";
  }
  Must(KIVISpecAttrAccess_var(pump.Root())->SetString(kPrdKeys.ASMPRODUCT_Renames, renames));
  // Measured after the text was stored, so that only what the rename does with it counts.
  const std::size_t before = megabytes();
  Rename(pump, {{"A", "Z"}});
  EXPECT_LT(megabytes(), before + 50);
}

TEST_F(FormerNames, AreForgottenWithTheUndo) {
  // Taken before the renames, as the component cannot be found by a path once it is removed.
  const KIVBaseUnknown_var component = pump.Find("A").GetComponent();
  Rename(pump, {{"A", "New"}, {"New", "C"}});
  application.Do([&] { TestAssembly::Remove(pump.Find("C")); });
  pump.Save(folder);
  pump.Document()->EmptyUndo();
  // One more command after the undo was emptied: the count below is checked only after the names
  // have changed once more.
  Rename(pump, {{"B", "D"}});
  // Release answers the count that is left, and AddRef makes up for it. The 1 is the handle
  // `component` itself.
  component->AddRef();
  EXPECT_EQ(component->Release(), 1);  // nobody else holds it
}

TEST_F(FormerNames, OfAPumpThatTakesThePlaceOfAnotherAttractNoPath) {
  for (const bool isSaved : {false, true}) {
    SCOPED_TRACE(isSaved);
    const TestAssembly line("Line"), other("Other");
    line.Add(line.Root(), pump);
    Fill(other);
    other.Save(folder);
    // Swaps the two names by way of "free". The bolt now called "A" was "B" in the file of the
    // other pump.
    Rename(other, {{"A", "free"}, {"B", "A"}, {"free", "B"}});
    if (isSaved) other.Save(folder);
    const KIVIPrdLink_var link = NewLink(line);
    Must(link->SetProductValue(line.Find("Pump.1/A")));
    Replace(line, other);
    line.Save(folder);
    KIVIProduct_var found;
    // The path "Pump.1/A" was written for the first pump, so it must take the present "A" of the
    // successor. The former names of the successor would lead it to the bolt that is now "B".
    Must(link->ResolveProduct(found.Out()));
    EXPECT_EQ(NameOf(found), "A");
    KIVDocument* const closed = line.Document();
    // The next round makes a new "Line" and a new "Other", so those of this round have to go
    // first. The pump stays open for both rounds.
    Must(KIVDocumentServices::Remove(closed, /*force=*/1));
    Must(KIVDocumentServices::Remove(other.Document(), /*force=*/1));
  }
}

TEST_F(FormerNames, OfAReplacedPumpLeadToItsSuccessorAlsoWhenThatIsRenamedAtOnce) {
  const TestAssembly line("Line"), hall("Hall"), other("Other");
  line.Add(line.Root(), pump);
  hall.Add(hall.Root(), line);
  Must(NewLink(hall)->SetProductValue(hall.Find("Line.1/Pump.1")));
  hall.Save(folder);
  other.Save(folder);
  CloseAllDocuments();
  (void)TestAssembly::Open(line.Path());
  (void)TestAssembly::Open(other.Path());
  Rename(line, {{"Pump.1", "Main"}});
  // The successor has to keep the name "Main", as the next rename finds it by that.
  Replace(line, other);
  Rename(line, {{"Main", "Spare"}});
  // Three commands have run since the line was opened: a rename, the replacement and a rename. All
  // of them are taken back and done again.
  for (int step = 0; step < 3; ++step) line.Undo();
  for (int step = 0; step < 3; ++step) line.Redo();
  // A newcomer gets the name that the successor had for a while. No file has seen "Main" in
  // between, so the path "Pump.1" must go on to "Spare" and not stop at the newcomer.
  application.Do([&] { Must(KIVIAProduct_var(line.Add(line.Root(), pump))->SetName("Main")); });
  line.Save(folder);
  CloseAllDocuments();
  (void)TestAssembly::Open(hall.Path());
  EXPECT_EQ(FindTargets(hall), "Spare ");
}

TEST_F(FormerNames, OfAReplacedComponentLeadToItsSuccessorAlsoAfterARedo) {
  const TestAssembly line("Line"), other("Other");
  line.Add(line.Root(), pump);
  Must(NewLink(line)->SetProductValue(line.Find("Pump.1/A")));
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  Rename(pump, {{"A", "C"}});
  // What is replaced here is the bolt inside the pump, now called "C", and not the pump in the
  // line.
  Replace(pump, other);
  Rename(pump, {{"C", "D"}});
  // All three commands are undone but only two redone. The last rename is then made anew, so the
  // chain from A over C to D has to hold without the old third command.
  for (int step = 0; step < 3; ++step) pump.Undo();
  for (int step = 0; step < 2; ++step) pump.Redo();
  Rename(pump, {{"C", "D"}});
  pump.Save(folder);
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  EXPECT_EQ(FindTargets(line), "D ");
}

TEST_F(FormerNames, OfAReplacedPumpHideNoNameOfItsSuccessor) {
  const TestAssembly line("Line"), hall("Hall"), other("Other");
  line.Add(line.Root(), pump);
  hall.Add(hall.Root(), line);
  Fill(other);
  hall.Save(folder);
  other.Save(folder);
  Rename(other, {{"A", "free"}, {"B", "A"}, {"free", "B"}});
  Replace(line, other);
  // The second swap restores the names of the saved file, so "A" is again the bolt that was "A" at
  // first. Neither swap may be taken for a rename when the path is read later.
  Rename(other, {{"A", "free"}, {"B", "A"}, {"free", "B"}});
  // Asks for the name of the successor instead of assuming that it is still "Pump.1".
  const std::string place = "Line.1/" + ChildNamesOf(line.Root())[0];
  Must(NewLink(hall)->SetProductValue(hall.Find(place + "/A")));
  hall.Save(folder);
  const KIVUnicodeString files[] = {other.Path(), hall.Path()};
  CloseAllDocuments();
  Rename(TestAssembly::Open(files[0]), {{"A", "C"}});
  other.Save(folder);
  (void)TestAssembly::Open(files[1]);
  EXPECT_EQ(FindTargets(hall), "C ");
}

TEST_F(FormerNames, OfAnAssemblyWithoutAFileLeaveTheNextOwnerHisName) {
  const TestAssembly other("Other"), hall("Hall");
  application.Do([&] { other.Add(other.Root(), bolt); });
  hall.Add(hall.Root(), other);
  Rename(other, {{"Bolt.1", "A"}});
  // The first bolt has given up "Bolt.1", so the second one gets it, as the link below requires.
  // No file has yet seen the first bolt under that name.
  application.Do([&] { other.Add(other.Root(), bolt); });
  Must(NewLink(hall)->SetProductValue(hall.Find("Other.1/Bolt.1")));
  hall.Save(folder);
  const KIVUnicodeString files[] = {other.Path(), hall.Path()};
  CloseAllDocuments();
  Rename(TestAssembly::Open(files[0]), {{"Bolt.1", "C"}});
  other.Save(folder);
  (void)TestAssembly::Open(files[1]);
  // Had the first owner been remembered, the link would end at "A". The second bolt is meant,
  // which was renamed to "C" in its file.
  EXPECT_EQ(FindTargets(hall), "C ");
}

TEST_F(FormerNames, AreStoredAlsoWhenTheWholeAssemblyWasRemovedAtASave) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  pump.Add(pump.Add(pump.Root(), "Cell"), bolt);
  Must(NewLink(line)->SetProductValue(line.Find("Pump.1/Cell.1/Bolt.1")));
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  Rename(pump, {{"Cell.1/Bolt.1", "C"}});
  application.Do([&] { TestAssembly::Remove(pump.Find("Cell.1")); });
  // This save happens while the cell is gone. The rename inside it must survive that, because the
  // undo brings the cell back and the next save has to store the former name.
  pump.Save(folder);
  pump.Undo();
  pump.Save(folder);
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  EXPECT_EQ(FindTargets(line), "C ");
}

TEST_F(FormerNames, OfARemovedObjectCanBePassedThroughByAnother) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  Must(NewLink(line)->SetProductValue(line.Find("Pump.1/B")));
  Rename(pump, {{"A", "C"}});
  TestAssembly::Remove(pump.Find("C"));
  // The file now tells of "A" and "C" as names of a bolt that no longer exists. The other bolt
  // takes both of them in turn below.
  line.Reopen(folder);
  Rename(pump, {{"B", "C"}});
  // Cutting and pasting moves the bolt out and in again within one command. It is still called "C"
  // afterwards, as the next rename shows, and the link has to follow it through that.
  application.Do([&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({pump.Find("C")}));
    Must(KIVSpecClipboard::Paste(pump.Root(), "KIVProdCont", pasted));
  });
  Rename(pump, {{"C", "A"}});
  EXPECT_EQ(FindTargets(line), "A ");
}

TEST_F(FormerNames, MeanARemovedObjectAgainWhenAnUndoBringsItBack) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const KIVIPrdObjectPublisher_var publisher(pump.Root());
  // Four links come out of this loop, in this order: component A, publication A, component B,
  // publication B.
  for (const char* const name : {"A", "B"}) {
    Must(NewLink(line)->SetProductValue(line.Find(std::string("Pump.1/") + name)));
    KIVUnicodeString face = name;
    ASSERT_TRUE(publisher->Publish(face, nullptr));
    Must(NewLink(line)->SetValue(KIVIPrdObjectPublisher_var(line.Find("Pump.1")), face));
  }
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  Rename(pump, {{"B", "C"}, {"A", "D"}});
  ASSERT_TRUE(publisher->RenamePublication("A", "D"));
  application.Do([&] {
    TestAssembly::Remove(pump.Find("D"));
    ASSERT_TRUE(publisher->Unpublish("D"));
  });
  // The second bolt and the second publication take the name "D" that the removed ones had.
  application.Do([&] {
    Must(KIVIAProduct_var(pump.Find("C"))->SetName("D"));
    ASSERT_TRUE(publisher->RenamePublication("B", "D"));
  });
  // The first save sees "D" with its second owner. The first undo gives the name back and the
  // second brings the removed owners back, with a save between the two.
  for (int step = 0; step < 2; ++step) {
    pump.Save(folder);
    pump.Undo();
  }
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  // Component and publication A are "D" again. Component B is back at "C", its name before the
  // last command, and publication B had no other rename, so it is "B".
  EXPECT_EQ(FindTargets(line), "D D C B ");
}

TEST_F(FormerNames, LeadToTheNextOwnerAlsoWhenARemovalIsUndoneAndRedone) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  application.Do([&] { TestAssembly::Remove(pump.Find("A")); });
  Rename(pump, {{"B", "A"}});
  // At this moment "A" is the name of the bolt that was "B", and the link means that one.
  Must(NewLink(line)->SetProductValue(line.Find("Pump.1/A")));
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  // The undos restore both bolts with their first names, and the redo removes the first bolt
  // again. What remains is the second bolt under the name "B", and the saved "A" has to lead
  // there.
  pump.Undo(), pump.Undo();
  pump.Redo();
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  EXPECT_EQ(FindTargets(line), "B ");
}

TEST_F(FormerNames, BelongToTheNextOwnerAgainAfterUndoAndRedo) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  line.Save(folder);
  const KIVIPrdObjectPublisher_var publisher(pump.Root());
  KIVUnicodeString name = "New";
  const auto add = [&] {
    Must(KIVIAProduct_var(pump.Add(pump.Root(), bolt))->SetName(name));
    ASSERT_TRUE(publisher->Publish(name, nullptr));
  };
  const auto link = [&] {
    Must(NewLink(line)->SetProductValue(line.Find("Pump.1/New")));
    Must(NewLink(line)->SetValue(KIVIPrdObjectPublisher_var(line.Find("Pump.1")), name));
  };
  application.Do(add);
  application.Do([&] {
    Must(KIVIAProduct_var(pump.Find("New"))->SetName("C"));
    ASSERT_TRUE(publisher->RenamePublication("New", "C"));
  });
  application.Do(add);
  application.Do(link);
  // Four commands: add, rename, add, link. After the redo the first owner is "C" again and the
  // second one "New".
  for (int step = 0; step < 4; ++step) pump.Undo();
  for (int step = 0; step < 4; ++step) pump.Redo();
  // Two more links, made after the redo. All four have to reach the second owner, hence "New" four
  // times.
  link();
  EXPECT_EQ(FindTargets(line), "New New New New ");
}

TEST_F(FormerNames, StayWithTheFirstOwnerWhenTheUndoIsSaved) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const auto add = [&] { TestAssembly::Add(pump.Root(), bolt); };
  application.Do(add);
  Must(NewLink(line)->SetProductValue(line.Find("Pump.1/Bolt.1")));
  Rename(pump, {{"A", "D"}, {"Bolt.1", "C"}});
  application.Do(add);
  // Goes back to just after the first add, so the line is saved while "Bolt.1" still means the
  // first owner. The redo then gives that name to a second bolt, which must not catch the saved
  // path.
  for (int step = 0; step < 3; ++step) pump.Undo();
  line.Save(folder);
  for (int step = 0; step < 3; ++step) pump.Redo();
  pump.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  EXPECT_EQ(FindTargets(line), "C ");
}

TEST_F(FormerNames, OfEarlierSavesStayApartWhenAnUndoGivesASavedNameToAnother) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  for (const char* const path : {"Pump.1/A", "Pump.1/B"}) {
    Must(NewLink(line)->SetProductValue(line.Find(path)));
  }
  line.Save(folder);
  const KIVUnicodeString files[] = {pump.Path(), line.Path()};
  CloseAllDocuments();
  Rename(TestAssembly::Open(files[0]), {{"A", "C"}});
  // Puts the rename from A to C into a file before the names cross.
  pump.Reopen(folder);
  Rename(pump, {{"B", "D"}});
  application.Do([&] { TestAssembly::Remove(pump.Find("D")); });
  Rename(pump, {{"C", "D"}});
  // This save sees the first bolt as "D". The two undos make it "C" again and bring back the
  // second bolt, which is the "D" of the next save. The two entries must not run together.
  pump.Save(folder);
  pump.Undo(), pump.Undo();
  pump.Save(folder);
  (void)TestAssembly::Open(files[1]);
  EXPECT_EQ(FindTargets(line), "C D ");
}

TEST_F(FormerNames, AreKnownAboveAlsoWhenTheirAssemblyHasMovedIntoANewDocument) {
  const TestAssembly line("Line"), hall("Hall");
  const KIVIProduct_var cell = line.Add(line.Root(), "Cell")->GetReferenceProduct();
  line.Add(cell, bolt);
  line.Add(line.Add(cell, "Shelf")->GetReferenceProduct(), bolt);
  hall.Add(hall.Root(), line);
  for (const char* const path : {"Line.1/Cell.1/Bolt.1", "Line.1/Cell.1/Shelf.1/Bolt.1"}) {
    Must(NewLink(hall)->SetProductValue(hall.Find(path)));
  }
  hall.Save(folder);
  const KIVUnicodeString files[] = {line.Path(), hall.Path()};
  CloseAllDocuments();
  (void)TestAssembly::Open(files[0]);
  // The first bolt is renamed in the same command that moves the cell into a document of its own,
  // the deeper one in a later command. The hall knows only the old paths, and both have to be
  // found through the new document.
  application.Do([&] {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(line.Find("Cell.1"))->Externalize(root));
    Must(KIVIAProduct_var(line.Find("Cell.1/Bolt.1"))->SetName("C"));
  });
  Rename(line, {{"Cell.1/Shelf.1/Bolt.1", "D"}});
  line.Save(folder);
  CloseAllDocuments();
  (void)TestAssembly::Open(files[1]);
  EXPECT_EQ(FindTargets(hall), "C D ");
}

TEST_F(FormerNames, AreKnownAboveAlsoWhenAnUndoTakesTheirAssemblyBackFromASavedDocument) {
  const TestAssembly line("Line"), hall("Hall");
  line.Add(line.Add(line.Root(), "Cell")->GetReferenceProduct(), bolt);
  hall.Add(hall.Root(), line);
  Must(NewLink(hall)->SetProductValue(hall.Find("Line.1/Cell.1/Bolt.1")));
  Rename(line, {{"Cell.1/Bolt.1", "C"}});
  application.Do([&] {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(line.Find("Cell.1"))->Externalize(root));
  });
  hall.Save(folder);
  const KIVUnicodeString file = hall.Path();
  const KIVDocumentInUse window(line.Document());
  Must(KIVDocumentServices::Remove(hall.Document()));
  // Takes the cell back into the line after its own document was saved. The name "C" was saved in
  // that document, while the next rename happens in the line.
  Must(line.Document()->Undo());
  Rename(line, {{"Cell.1/C", "D"}});
  line.Save(folder);
  CloseAllDocuments();
  (void)TestAssembly::Open(file);
  EXPECT_EQ(FindTargets(hall), "D ");
}

}  // namespace
