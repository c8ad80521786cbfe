// Removal as extensions see it, and histories that span documents.

#include "platform/document/KIVIUnload.h"
#include "platform/feature/KIVISpecSynchronize.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecNotification.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/feature/tests/Model.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"

namespace {

// The channel between the extensions below and the tests. It is kept per session, since the
// extensions are not created by the tests and cannot be handed anything.
struct Journal {
  Names lines;
  // Name of the feature whose `remove` throws, after the call has been noted.
  std::string throwsAt;
  // Read by both extensions: as the name of a feature that refuses its removal, and as the moment,
  // "before" or "after", at which a synchronization is refused.
  std::string refusesAt;
  std::function<void()> asks = nullptr;  // called at each change of state
};

// Empties only the lines, so each call returns what happened since the last one. The settings for
// throwing, refusing and asking stay.
Names TakeJournal() { return std::exchange(KIVSessionState<Journal>().lines, {}); }

}  // namespace

class WatchedLifeCycle final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(WatchedLifeCycle)

 public:
  // Notes the call first, so that a removal that throws or is refused appears in the journal too.
  // Refusing means not calling the base: the feature stays, and `RemoveElement` answers E_FAIL.
  void remove(int mode) override {
    const std::string name = Node(this).Name();
    Journal& journal = KIVSessionState<Journal>();
    journal.lines.push_back(name + " remove " + std::to_string(mode));
    if (name == journal.throwsAt) throw std::runtime_error("on purpose");
    if (name != journal.refusesAt) KIVSpecLifeCycleObjectExt::remove(mode);
  }

  // In the journals below, state 0 is a feature in place, 1 one that is removed but can come back,
  // and 2 one that is gone for good. The path tells where it is at that moment: "Pump/outer" while
  // it has its father, "outer" without.
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    Journal& journal = KIVSessionState<Journal>();
    journal.lines.push_back(Node(this).Path() + " state " + std::to_string(to));
    if (journal.asks) journal.asks();
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }
};

KIV_DEFINE_CLASS(WatchedLifeCycle, KIVSpecLifeCycleObjectExt, KIVDataExtension, "Watched")
KIV_TIE(LifeCycleObject, WatchedLifeCycle)

class WatchedSynchronization final : public KIVISpecSynchronize {
  KIV_CLASS(WatchedSynchronization)

 public:
  HRESULT OnBeforeSynchronize() override { return Note("before"); }
  HRESULT OnAfterSynchronize() override { return Note("after"); }

 private:
  // Refusing "before" also keeps "after" from being noted, since the synchronization does not take
  // place.
  static HRESULT Note(const std::string& moment) {
    KIVSessionState<Journal>().lines.push_back(moment);
    return moment == KIVSessionState<Journal>().refusesAt ? E_FAIL : S_OK;
  }
};

KIV_DEFINE_CLASS(WatchedSynchronization, KIVBaseUnknown, KIVCodeExtension, "Watched")
KIV_TIE(KIVISpecSynchronize, WatchedSynchronization)

namespace {

using testing::ElementsAre;
using Histories = PumpLine;

class Removal : public PumpLine {
 protected:
  void SetUp() override {
    PumpLine::SetUp();
    // Watched can hold further features of its own kind in the list `inner`, so one type serves
    // for the father and the element.
    ASSERT_TRUE(SUCCEEDED(KIVDefineCatalog("Watched.feat", "startup Watched\n inner list owned")));
    const Node watched = KIVOsmSUHandler("Watched", "", "Watched.feat").RetrieveSU();
    outer = pump.Add("ports", watched, "outer");
    inner = outer.Add("inner", watched, "inner");
    // Only the copy in the first pump is made here. Neither the second pump nor the inner element
    // of this copy adds lines to the journals.
    copy = pump1.At("ports");
  }

  // Takes the element out of the list instead of calling `remove` on it. The journal shows that
  // `remove` is entered all the same.
  HRESULT TakeOuterOut() { return pump.Values()->RemoveElement(pump.Key("ports"), 1); }

  Node outer, inner, copy;
};

TEST_F(Removal, EntersThroughLifeCycleWhileTheNeighboursAnswer) {
  Do([&] { EXPECT_OK(TakeOuterOut()); });
  // Each feature is asked and changes its state before its element follows, and the copy in Pump.1
  // comes last. Undo and redo then only change states: three lines each, without a call of
  // `remove`.
  EXPECT_THAT(TakeJournal(), ElementsAre("outer remove 0", "Pump/outer state 1", "inner remove 0",
                                         "Pump/outer/inner state 1", "outer remove 0",
                                         "Line/Pump.1/outer state 1"));
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_THAT(TakeJournal(), ElementsAre("Pump/outer state 0", "Pump/outer/inner state 0",
                                         "Line/Pump.1/outer state 0"));
  EXPECT_EQ(pump1.At("ports"), copy);
  ASSERT_OK(pumpDocument->Redo());
  EXPECT_EQ(TakeJournal().size(), 3u);
  pumpDocument->EmptyUndo();
  // Emptying the history turns "can come back" into "gone". The names stand alone because the
  // features have no father any more.
  EXPECT_THAT(TakeJournal(), ElementsAre("outer state 2", "inner state 2", "outer state 2"));
}

TEST_F(Removal, LetsExtensionsFindTheNeighboursByName) {
  pump.Add("ports", StartUp("Port"), "other");
  const Node other = pump1.At("ports", 2);
  // The copy in the second pump is told of the removal after the copy in the first pump has gone.
  (void)pump2.At("ports");
  // Runs inside every change of state, in the middle of the removal, the undo and the redo. The
  // neighbour must be found by name at each of these moments, while the list around it is
  // changing.
  KIVSessionState<Journal>().asks = [&] {
    EXPECT_EQ(KIVSpecStructure::ElementOf(pump1.Get(), pump1.Key("ports"), "other"),
              other->GetImpl());
  };
  Do([&] { EXPECT_OK(TakeOuterOut()); });
  ASSERT_OK(pumpDocument->Undo());
  ASSERT_OK(pumpDocument->Redo());
  // The function holds local variables by reference, so it must be gone before the test ends and
  // its features change state once more.
  KIVSessionState<Journal>().asks = nullptr;
}

TEST_F(Removal, WithoutATransactionIsForGood) {
  EXPECT_OK(TakeOuterOut());
  // The same order as inside a transaction, but straight to state 2, as no history could bring the
  // features back.
  EXPECT_THAT(TakeJournal(), ElementsAre("outer remove 0", "Pump/outer state 2", "inner remove 0",
                                         "Pump/outer/inner state 2", "outer remove 0",
                                         "Line/Pump.1/outer state 2"));
  // Only the field of the fixture still holds the copy.
  EXPECT_EQ(copy->GetReferenceCount(), 1u);
}

TEST_F(Removal, ThatIsRefusedOrThrowsLeavesEverything) {
  const std::string before = KIVDumpDocument(pumpDocument);
  KIVSessionState<Journal>().refusesAt = "outer";
  EXPECT_EQ(TakeOuterOut(), E_FAIL);
  // Sets the whole journal anew in the order of its fields: no lines, throw at "inner", refuse
  // nobody. The outer feature has then already left its place when the inner one throws, so the
  // transaction has something to take back.
  KIVSessionState<Journal>() = {{}, "inner", ""};
  EXPECT_EQ(application.Transaction([&] { (void)TakeOuterOut(); }), E_UNEXPECTED);
  // The last line is the rollback: the outer feature returns to state 0.
  EXPECT_EQ(TakeJournal().back(), "Pump/outer state 0");
  EXPECT_EQ(KIVDumpDocument(pumpDocument), before);
  EXPECT_FALSE(outer->IsNull() || inner->IsNull() || copy->IsNull());
}

TEST_F(Removal, OfACopyLastsUntilASynchronizationThatItsFatherAllows) {
  const Node innerCopy = copy.At("inner");
  EXPECT_OK(copy->Synchronize(nullptr));
  innerCopy->remove(0);
  // The father of the removed copy refuses the first synchronization, so the copy stays away. The
  // second one is allowed and brings back the same node.
  KIVSessionState<Journal>().refusesAt = "before";
  EXPECT_OK(outer->SynchronizeAllInstances(nullptr));
  EXPECT_TRUE(innerCopy->IsNull());
  KIVSessionState<Journal>().refusesAt = "";
  EXPECT_OK(outer->SynchronizeAllInstances(nullptr));
  EXPECT_EQ(copy.At("inner"), innerCopy);
  EXPECT_THAT(TakeJournal(), ElementsAre("before", "before", "after"));
}

TEST_F(Removal, OfAReferenceLeavesItsInstancesWithTheirOwnValues) {
  ASSERT_OK(pump1.SetText("text", "own"));
  Do([&] { pump->remove(0); });
  // The instance survives its reference, and keeps the text it had of its own. Its children came
  // from the pump and are gone with it, hence the size of 0.
  EXPECT_FALSE(pump1->GetReference() || pump1->GetStartUp() || pump1->CanGetReference());
  EXPECT_EQ(std::pair(pump1.Text("text"), pump1.Size("children")),
            std::pair(std::string("own"), 0));
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(pump1.At("ports"), copy);
}

TEST_F(Removal, ByUnloadingTellsEveryFeatureInTurn) {
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  // Unloading passes mode 1 and calls `remove` on all features before the first of them changes
  // its state, unlike a removal, where the two alternate. The copy in the line disappears too, but
  // writes no line.
  EXPECT_THAT(TakeJournal(), ElementsAre("outer remove 1", "inner remove 1", "Pump/outer state 2",
                                         "Pump/outer/inner state 2"));
  EXPECT_TRUE(outer->IsNull() && copy->IsNull());
  // A node that is still held after the unload answers with a failure instead of reaching into the
  // removed feature.
  EXPECT_EQ(outer.SetText("text", "gone"), E_FAIL);
}

TEST_F(Histories, AreSeparateUntilJoined) {
  Do([&] { EXPECT_OK(bolt.SetText("text", "bolt")); });
  Do([&] { EXPECT_OK(line.SetText("text", "line")); });
  // An empty command leaves no step, and neither of the others touched the pump, so its document
  // has nothing to undo.
  Do([] {});
  EXPECT_EQ(pumpDocument->Undo(), S_FALSE);
  ASSERT_OK(boltDocument->Undo());
  EXPECT_EQ(bolt.Text("text") + line.Text("text"), "line");
  // As long as the documents are not joined, a new step in the line does not drop what the bolt
  // can redo.
  Do([&] { EXPECT_OK(line.SetText("text", "again")); });
  ASSERT_OK(boltDocument->Redo());

  // The line reaches the bolt only through the pump, so links work across several documents. The
  // bolt was redone last and is therefore what the line undoes first, leaving "again" in place.
  lineDocument->AddDocForUndo(pumpDocument);
  pumpDocument->AddDocForUndo(boltDocument);
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(bolt.Text("text") + line.Text("text"), "again");
  Do([&] { EXPECT_OK(line.SetText("text", "drops what could be redone")); });
  EXPECT_EQ(boltDocument->Redo(), S_FALSE);
  // An undo inside an open transaction is refused.
  Do([&] { EXPECT_EQ(lineDocument->Undo(), E_FAIL); });
}

TEST_F(Histories, OfTwoAssembliesMeetOnlyInThePartThatBothUse) {
  // The line and the pump are each joined with the bolt, but not with each other.
  lineDocument->AddDocForUndo(boltDocument);
  pumpDocument->AddDocForUndo(boltDocument);
  Do([&] { EXPECT_OK(bolt.SetText("text", "bolt")); });
  Do([&] { EXPECT_OK(pump.SetText("text", "pump")); });
  // The line asks for the step of the bolt, but the pump made a later one in the joined history of
  // the bolt. That one goes first, and the bolt keeps its text until the second undo.
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(bolt.Text("text") + pump.Text("text"), "bolt") << "it may build on the other step";
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(bolt.Text("text"), "");

  Do([&] {
    EXPECT_OK(pump.SetText("text", "pump"));
    // What happens under this scope is upkeep and makes no step, so the line has nothing to undo,
    // and unloading it does not disturb the step of the pump.
    const KIVSpecUpkeepScope loading;
    line->SetUpToDate(0);
  });
  EXPECT_EQ(lineDocument->Undo(), S_FALSE);
  ASSERT_OK(KIVIUnload_var(lineDocument)->Unload());
  EXPECT_OK(pumpDocument->Undo());
}

TEST_F(Histories, AStepCanBeRedoneWhereItWasUndoneThoughItTookTheLinkAlong) {
  lineDocument->AddDocForUndo(boltDocument);
  // Makes a step in the bolt, undoes it through the line and then cuts the link. The step must
  // remain redoable from the line even though the two are separate now.
  const auto undoInLine = [&] {
    Do([&] { EXPECT_OK(bolt.SetText("text", "bolt")); });
    ASSERT_OK(lineDocument->Undo());
    lineDocument->RemoveDocForUndo(boltDocument);
  };
  undoInLine();
  EXPECT_OK(lineDocument->Redo());
  EXPECT_EQ(bolt.Text("text"), "bolt");
  ASSERT_OK(boltDocument->Undo());

  // The second round shows that the bolt keeps its claim too: a new command in the line ends the
  // redo there, but not in the bolt.
  lineDocument->AddDocForUndo(boltDocument);
  undoInLine();
  Do([&] { EXPECT_OK(line.SetText("text", "a new command there")); });
  EXPECT_EQ(lineDocument->Redo(), S_FALSE);
  EXPECT_OK(boltDocument->Redo());
}

TEST_F(Histories, AStepCanBeUndoneWhereItWasRedoneThoughItTookTheLinkAlong) {
  Do([&] { EXPECT_OK(line.SetText("text", "line")); });
  // The mirror image of the test before: a step of the line is undone and redone through the bolt,
  // and the link is cut afterwards. The link serves both directions, although only the line added
  // it.
  const auto redoInBolt = [&] {
    lineDocument->AddDocForUndo(boltDocument);
    ASSERT_OK(boltDocument->Undo());
    ASSERT_OK(boltDocument->Redo());
    lineDocument->RemoveDocForUndo(boltDocument);
  };
  redoInBolt();
  EXPECT_OK(boltDocument->Undo());
  EXPECT_EQ(line.Text("text"), "");

  ASSERT_OK(lineDocument->Redo());
  redoInBolt();
  Do([&] { EXPECT_OK(line.SetText("text", "a new command there")); });
  // A newer command now lies above that step in the line, so the bolt no longer offers it.
  EXPECT_EQ(boltDocument->Undo(), S_FALSE);
}

TEST_F(Histories, ACommandThatRemovesAllThatItMadeIsNoStep) {
  Do([&] { EXPECT_OK(line.SetText("text", "first")); });
  // Leaves a step that can be redone. A command that counted as a step would drop it, so the redo
  // at the end proves that this one did not.
  ASSERT_OK(lineDocument->Undo());
  Do([&] {
    Node passing = StartUp("Port")->Instanciate("passing", ContainerOf(lineDocument));
    EXPECT_OK(passing.SetText("text", "short-lived"));
    {
      // Marking the line is upkeep, so it does not turn the command into a step either.
      const KIVSpecUpkeepScope loading;
      line->SetUpToDate(0);
    }
    passing->remove(0);
  });
  EXPECT_OK(lineDocument->Redo());
  EXPECT_EQ(line.Text("text"), "first");
}

TEST_F(Histories, ACommandThatWritesWhatIsThereIsNoStep) {
  // Writes one value of each kind, a pointer and an order in the list. If any of them counted
  // although nothing changed, the repeated calls would become steps.
  const auto write = [&](int count) {
    Do([&] {
      EXPECT_OK(line.SetText("text", "same"));
      EXPECT_OK(line.Values()->SetInteger(line.Key("count"), count));
      EXPECT_OK(line.Values()->SetDouble(line.Key("real"), 0.5));
      EXPECT_OK(line.Put("one", pump1));
      KIVSpecObjServices::ChronoTop(line, 0);
    });
  };
  const auto count = [&] { return line.Values()->GetInteger(line.Key("count")); };
  // Makes two steps, not three: the second 2 finds a 2. One undo therefore leads to 1. Writing 1
  // again then changes nothing, so the redo to 2 is still there.
  for (const int each : {1, 2, 2}) write(each);
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(count(), 1);
  write(1);
  EXPECT_OK(lineDocument->Redo());
  EXPECT_EQ(count(), 2);
}

TEST_F(Histories, AMarkThatTheNextOpenFindsAgainIsNoUnsavedChange) {
  // The pump becomes an input of the line, so marking the pump as out of date reaches the line as
  // well.
  line->AddINObject(pump.Get());
  SaveAll();
  Do([&] { KIVSpecMarkAsFound(pump.Get(), false); });
  EXPECT_FALSE(pump->IsUpToDate() || line->IsUpToDate());
  EXPECT_FALSE(pumpDocument->GetDirty());
  EXPECT_TRUE(lineDocument->GetDirty()) << "it was only told";
}

TEST_F(Histories, ALaterStepThatIsInTheWayGoesFirst) {
  Do([&] {
    EXPECT_OK(line.SetText("text", "both"));
    EXPECT_OK(pump.SetText("text", "both"));
  });
  Do([&] { EXPECT_OK(pump.SetText("text", "later")); });
  // The line was changed by the first step only, but the later step of the pump lies above it
  // there. The first undo takes back just that one, from "later" to "both", and the second takes
  // back the common step in both documents.
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(line.Text("text") + pump.Text("text"), "bothboth");
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(line.Text("text") + pump.Text("text"), "");

  ASSERT_OK(pumpDocument->Redo());
  // The common step cannot be undone in half: without the pump it is no longer offered in the line
  // either.
  ASSERT_OK(KIVIUnload_var(pumpDocument)->Unload());
  EXPECT_EQ(lineDocument->Undo(), S_FALSE);
}

TEST_F(Histories, AnUndoAcrossUnrecordedChangesLeavesAFileThatOpens) {
  Node late;
  const Node first = line.Add("note", StartUp("Note"), "first");
  Do([&] {
    first->remove(0);
    late = StartUp("Port")->Instanciate("late", ContainerOf(lineDocument));
  });
  // This note and the move of `late` happen outside a transaction, so the history knows nothing of
  // them. The undo would put `first` where `second` is now, and takes away `late`, which has a
  // father meanwhile.
  line.Add("note", StartUp("Note"), "second");
  ASSERT_OK(pump1.Put("ports", late));
  SaveAll();
  ASSERT_OK(lineDocument->Undo());
  EXPECT_THAT(line.NamesIn("note"), ElementsAre("second"));
  EXPECT_EQ(pump1.Size("ports"), 0);

  SaveAll();
  const std::string saved = KIVDumpDocument(lineDocument);
  // Forgets all open documents, so that the text compared next comes from the file.
  KIVResetSession();
  EXPECT_EQ(KIVDumpDocument(OpenDocument(PathOf("Line"))), saved);
}

TEST_F(Histories, AnUndoLeavesAloneWhatWasRemovedWithoutARecordAndIsStillInTheFile) {
  const Node plant = NewAssembly(lineDocument, "Plant");
  SaveAll();
  // Moves the second pump from the line into the plant. The undo would put it back into the line,
  // but the removal in between was not recorded and must stand.
  Do([&] { ASSERT_OK(plant.Put("children", pump2)); });
  pump2->remove(0);
  ASSERT_OK(lineDocument->Undo());
  EXPECT_THAT(line.NamesIn("children"), ElementsAre("Pump.1"));
}

TEST_F(Histories, WhatBecomesACopyByAnUndoOrRedoHeedsUnrecordedChanges) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  const Node plugged = pump1.Add("ports", StartUp("Port"), "plugged");
  // Turns a port that Pump.1 had on its own into the one that shows `inlet` there.
  Do([&] { EXPECT_OK(KIVSpecObjServices::PlugInstanceToReference(plugged, inlet)); });
  plugged->remove(0);
  ASSERT_OK(lineDocument->Undo());
  // Neither the own port nor a copy of `inlet` may appear: the removal without a record counts for
  // both.
  EXPECT_EQ(pump1.Size("ports"), 0);
  ASSERT_OK(pump1->Synchronize(nullptr));
  ASSERT_OK(lineDocument->Redo());
  EXPECT_THAT(pump1.All("ports"), testing::ElementsAre(plugged));

  const auto make = [&] { return inlet->Instanciate("made", ContainerOf(lineDocument)); };
  // Two instances of `inlet` that can each take its place in Pump.2, where only one of them fits.
  const Node made = make(), rival = make();
  Do([&] { EXPECT_OK(pump2.Put("ports", made)); });
  ASSERT_OK(lineDocument->Undo());
  // Takes the place while `made` is undone. The redo must leave it to `rival` and `made` without a
  // father. After `rival` has been removed, the place counts as removed, and the redo respects
  // that too.
  ASSERT_OK(pump2.Put("ports", rival));
  ASSERT_OK(lineDocument->Redo());
  EXPECT_EQ(pump2.At("ports"), rival);
  EXPECT_FALSE(made->GetFather());
  ASSERT_OK(lineDocument->Undo());
  rival->remove(0);
  ASSERT_OK(lineDocument->Redo());
  EXPECT_FALSE(made->GetFather());

  const Node pump3 = line.Add("children", pump, "Pump.3"), moved = make();
  Do([&] { EXPECT_OK(pump3.Put("ports", moved)); });
  ASSERT_OK(lineDocument->Undo());
  // The reference changes its list while the step is undone. The redo must put `moved` where
  // `inlet` is now: second in `places`, after the place that the pump already had.
  ASSERT_OK(inlet->ChangeFather("ports", pump, "places"));
  ASSERT_OK(lineDocument->Redo());
  EXPECT_EQ(pump3.Values()->GetPosition(pump3.Key("places"), moved), 2);
  ASSERT_OK(line.Put("one", moved));
  ASSERT_OK(inlet->ChangeFather("places", pump, "notes"));
  // Under `notes` the instance yields `inlet` itself rather than a copy. So `moved` has no place
  // left, and the pointer of the line at it is empty.
  EXPECT_EQ(pump3.At("notes"), inlet);
  EXPECT_EQ(line.Size("one"), 0);
}

TEST_F(Histories, AFailedCommandLeavesASavedDocumentClean) {
  SaveAll();
  const std::string before = KIVDumpDocument(pumpDocument, KIVDumpDetail::Everything);
  const HRESULT result = application.Transaction([&] {
    // Changes both documents before the failure: the bolt is removed in the pump, and a place is
    // written in the line on the copy that is first after that.
    bolt1->remove(0);
    SetPlace(pump1.At("children"), 1);
    throw std::runtime_error("on purpose");
  });
  EXPECT_EQ(result, E_UNEXPECTED);
  EXPECT_FALSE(pumpDocument->GetDirty() || lineDocument->GetDirty());
  EXPECT_EQ(KIVDumpDocument(pumpDocument, KIVDumpDetail::Everything), before);
  EXPECT_EQ(pumpDocument->Undo(), S_FALSE);
}

TEST_F(Histories, AStampThatWasTakenBackIsNotGivenToOtherContent) {
  const Node copy = pump1.At("ports");
  // Collects four stamps of different kinds: of a value, of a list with a removal in it, of a
  // whole feature and of an update.
  const auto stamps = [&] {
    const auto ofAttribute = [](const Node& node, const char* name) {
      return node.Values()->GetAttrTimeStamp(node.Key(name));
    };
    return std::vector{ofAttribute(pump, "text"), ofAttribute(pump1, "children"),
                       pump->GetTimeStamp(), line->GetUpdateStamp()};
  };
  const auto change = [&](const char* text, const Node& removed) {
    Do([&] {
      EXPECT_OK(pump.SetText("text", text));
      removed->remove(0);
      line->SetUpToDate(0);
      line->Update();
    });
    return stamps();
  };
  const std::vector<int> before = stamps();
  const std::vector<int> first = change("first", pump1.At("children", 1));
  ASSERT_OK(lineDocument->Undo());
  // The undo restores the old stamps exactly. Still, the next command must not count on from them,
  // or its content would carry the stamps of the content that was taken back. Hence before < first
  // < second for each of the four.
  EXPECT_EQ(stamps(), before);
  const std::vector<int> second = change("second", pump1.At("children", 2));
  for (std::size_t i = 0; i < first.size(); ++i) {
    EXPECT_GT(first[i], before[i]) << i;
    EXPECT_GT(second[i], first[i]) << i;
  }
}

TEST_F(Histories, WhatHasBecomeACopyGetsItsNameBack) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  const Node plugged = pump1.Add("ports", StartUp("Port"), "plugged");
  const Node appended = inlet->Instanciate("appended", ContainerOf(lineDocument));
  Do([&] { EXPECT_OK(KIVSpecObjServices::PlugInstanceToReference(plugged, inlet)); });
  Do([&] { EXPECT_OK(pump2.Put("ports", appended)); });
  // Whatever stands for an element of the reference goes by the name of that element. The names of
  // their own return with the two undos, one for each step.
  EXPECT_EQ(plugged.Name() + appended.Name(), "inletinlet");
  ASSERT_OK(lineDocument->Undo());
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(plugged.Name() + appended.Name(), "pluggedappended");
}

TEST_F(Histories, ARemovalFromAnInstanceIsBackAfterTheUndoOfWhatGaveItsPlaceAway) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  const Node own = pump1.Add("ports", StartUp("Port"), "own");
  const KIVDocument_var other = NewDocument("Other");
  Do([&] {
    pump1.At("ports")->remove(0);
    // A feature in the other document makes that document share the step. Emptying its history can
    // then drop the removal, while the history of the line itself is left alone.
    StartUp("Port")->Instanciate("elsewhere", ContainerOf(other));
  });
  // The second round drops the step of the first, which was undone.
  for (int round = 0; round < 2; ++round) {
    Do([&] { EXPECT_OK(KIVSpecObjServices::PlugInstanceToReference(own, inlet)); });
    EXPECT_THAT(pump1.NamesIn("ports"), ElementsAre("inlet"));
    other->EmptyUndo();  // Drops the step that removed the copy of `inlet`.
    ASSERT_OK(lineDocument->Undo());
    // The plugged port gives the place of `inlet` up again. That the copy there had been removed
    // must still be known, or "inlet" would show up beside "own".
    EXPECT_THAT(pump1.NamesIn("ports"), ElementsAre("own"));
  }
}

TEST_F(Histories, ARemovalFromAnInstanceOutlivesASaveWithoutItsElement) {
  Do([&] { pump1.At("children")->remove(0); });
  Do([&] { bolt1->remove(0); });
  // Saves the line while the bolt that its removal refers to is not in the pump at all. The bolt
  // returns with the undo and the second save.
  SaveAll();
  ASSERT_OK(pumpDocument->Undo());
  SaveAll();
  KIVResetSession();
  // Of the two bolts only the second shows: the removal in Pump.1 has survived both saves.
  EXPECT_EQ(Member(OpenDocument(PathOf("Line")), "Pump.1").Size("children"), 1);
}

TEST_F(Histories, WhatAnUndoElsewhereBringsBackIsStillToBeSaved) {
  const Node inlet = pump.Add("ports", StartUp("Port"), "inlet");
  ASSERT_OK(pump1.At("ports").SetText("text", "said"));
  // Leaving the copied list for `notes` costs Pump.1 its copy, and with it the local text. The
  // undo takes place in the pump, but returns that text to the line, whose file was saved without
  // it.
  Do([&] { EXPECT_OK(inlet->ChangeFather("ports", pump, "notes")); });
  SaveAll();
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_TRUE(lineDocument->GetDirty());
}

TEST_F(Histories, ARedoPlacesAComponentAgainWhoseFormerReferenceHadItsPlaceBackMeanwhile) {
  lineDocument->AddDocForUndo(pumpDocument);
  // This step is the hidden obstacle: it leaves the pump without a place when its instance gets
  // another reference. The three undos give the place back, and the redos must run through the
  // same states once more.
  Do([&] { pump.At("places")->remove(0); });
  Do([&] { EXPECT_OK(KIVSpecRebase(pump1, bolt, nullptr)); });
  Do([&] { SetPlace(pump1, 1); });
  for (int i = 0; i < 3; ++i) ASSERT_OK(lineDocument->Undo());
  for (int i = 0; i < 3; ++i) ASSERT_OK(lineDocument->Redo());
  EXPECT_EQ(PlaceOf(pump1), 1);
}

TEST_F(Histories, AnotherReferenceForAComponentThatHadLostItsOwnIsTakenBackExactly) {
  // Written before the pump is removed, so the component carries a place of its own when it has no
  // reference. The new reference must take it over, and the undo must restore the text of the
  // document to the letter.
  SetPlace(pump1, 1);
  Do([&] { pump->remove(0); });
  const std::string before = KIVDumpDocument(lineDocument);
  Do([&] { EXPECT_OK(KIVSpecRebase(pump1, bolt, nullptr)); });
  EXPECT_EQ(PlaceOf(pump1), 1);
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(KIVDumpDocument(lineDocument), before);
}

TEST_F(Histories, AnotherReferenceIsTakenBackExactlyAlsoWhenTheUserHasSeenItThereBefore) {
  const Node plant = NewAssembly(NewDocument(PathOf("Plant")), "Plant");
  const Node lineInPlant = plant.Add("children", line, "Line.1");
  // Looks once from the line itself and once from the plant above it, where the line is seen as an
  // instance.
  for (const Node& seen : {line, plant}) {
    SCOPED_TRACE(seen.Name());
    const std::string before = KIVDumpDocument(lineDocument) + ViewOf(seen);
    Do([&] { EXPECT_OK(KIVSpecRebase(pump1, bolt, nullptr)); });
    (void)ViewOf(seen);
    ASSERT_OK(lineDocument->Undo());
    // The same exchange by a plain plug, without a look in between and with a notice of a changed
    // list from the new reference.
    Do([&] {
      EXPECT_OK(KIVSpecObjServices::PlugInstanceToReference(pump1, bolt));
      EXPECT_OK(bolt.Values()->NotifyListChange(nullptr));
    });
    ASSERT_OK(lineDocument->Undo());
    EXPECT_EQ(KIVDumpDocument(lineDocument) + ViewOf(seen), before);
  }
}

// All parts lie in one document, as after an import. A nut is replaced, moved and removed, and then
// the head around it is replaced.
TEST_F(Histories, AnElementIsBackInItsPlaceWhenTheExchangeOfItsFatherIsUndoneFirst) {
  // Replaces the first child by another instance of the same reference. The order matters: the
  // succession starts while the former child is still in place, the successor takes over the
  // identity once that child is removed, and the places once it has a father itself.
  const auto exchange = [](const Node& father) {
    const Node former = father.At("children");
    const KIVSpecSuccession succession(former, former->GetReference(), {});
    former->remove(0);
    succession.TakeIdentity();
    EXPECT_OK(father.Put("children", succession.Successor()));
    succession.TakePlaces();
  };
  Node inner = NewAssembly(lineDocument, "Nut");
  // Wraps each assembly in the next: Nut.1 in Head, Head.1 in Motor, Motor.1 in Plant. Afterwards
  // `inner` is the plant, and three steps down from it lies the nut.
  for (const char* const name : {"Head", "Motor", "Plant"}) {
    const Node outer = NewAssembly(lineDocument, name);
    outer.Add("children", inner, inner.Name() + ".1");
    inner = outer;
  }
  SetPlace(inner.At("children").At("children").At("children"), 1);
  SaveAll();
  KIVResetSession();
  lineDocument = OpenDocument(PathOf("Line"));
  const Node head = Member(lineDocument, "Head"), motor = Member(lineDocument, "Motor"),
             seen = Member(lineDocument, "Plant").At("children");
  Do([&] { exchange(head); });
  // The place is written from the top, on the nut as the plant sees it.
  Do([&] { SetPlace(seen.At("children").At("children"), 2); });
  Do([&] { head.At("children")->remove(0); });
  Do([&] { exchange(motor); });
  // Takes back the exchange of the head and then the removal of the nut. Its place must be the 2
  // of the second step, not the 1 from the file.
  ASSERT_OK(lineDocument->Undo());
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(PlaceOf(seen.At("children").At("children")), 2);
}

// The positions that new features get in the step that makes them need no entries in the history.
// Those that they get in the next step do.
TEST_F(Histories, WhatAStepMadeComesBackWithItsPlacesAndMovesOnFromThere) {
  KIVSetClock([] { return 1'800'000'000; });  // The document tells when it was changed last.
  Node made;
  const auto places = [&] {
    return std::vector{PlaceOf(made), PlaceOf(made.At("children")),
                       PlaceOf(made.At("children", 2))};
  };
  // The second child gets no place in the first step, so it must show this value again after the
  // undo of the second.
  const double inherited = PlaceOf(bolt2);
  Do([&] {
    made = line.Add("children", pump, "Pump.3");
    const Node place = made.At("places");
    // The slot of "flag" is made first, and must stay before that of the position.
    EXPECT_OK(place.Values()->SetBoolean(place.Key("flag"), 1));
    SetPlace(made, 1);
    SetPlace(made.At("children"), 2);
    made->SetUpToDate(0);
  });
  const std::string first = KIVDumpDocument(lineDocument, KIVDumpDetail::Everything);
  ASSERT_OK(lineDocument->Undo());
  ASSERT_OK(lineDocument->Redo());
  // The full text is compared, so the redo must also restore the order of the slots and not only
  // their values.
  EXPECT_EQ(KIVDumpDocument(lineDocument, KIVDumpDetail::Everything), first);

  // Overwrites all three places, including the one that was inherited. The undo has to lead to 1,
  // 2 and the inherited value, and to the state out of date that the first step had left.
  Do([&] {
    for (const Node& each : {made, made.At("children"), made.At("children", 2)}) SetPlace(each, 9);
    made->Update();
  });
  ASSERT_OK(lineDocument->Undo());
  EXPECT_THAT(places(), ElementsAre(1, 2, inherited));
  EXPECT_FALSE(made->IsUpToDate());
  KIVSetClock({});
}

TEST_F(Histories, TheFirstTextOfANewFeatureNeedsARecordOnlyWhenAProgramHasRegisteredOne) {
  struct Silent : KIVSpecModification {};
  Node first, second;
  const auto make = [&] { return StartUp("Note")->Instanciate("", ContainerOf(lineDocument)); };
  Do([&] {
    first = make();
    // A feature just made in this step goes and comes with it as a whole, so it needs no records
    // of its own. Its first text ends that.
    EXPECT_TRUE(KIVSpecGoesWithStep(first.Get()));
    EXPECT_OK(first.SetText("text", "first"));
    EXPECT_FALSE(KIVSpecGoesWithStep(first.Get()));
    second = make();
    EXPECT_OK(KIVSpecGetCurrentTransaction(line)->Register(KIVNew<Silent>()));
    // A registered record may look at the features while it is replayed, so from then on even the
    // untouched second one no longer goes with the step as a whole. The line is older than the
    // step and never did.
    EXPECT_FALSE(KIVSpecGoesWithStep(second.Get()));
    EXPECT_OK(second.SetText("text", "second"));
  });
  EXPECT_FALSE(KIVSpecGoesWithStep(line.Get()));
  ASSERT_OK(lineDocument->Undo());
  ASSERT_OK(lineDocument->Redo());
  EXPECT_EQ(first.Text("text") + second.Text("text"), "firstsecond");
}

TEST_F(Histories, ARecordThatThrowsDoesNotStopTheReplay) {
  struct Throwing : KIVSpecModification {
    void mRefuse(KIVSetSpec&) override { throw std::runtime_error("on purpose"); }
  };
  Names touched;
  KIVEventSubscriber listener;
  AddCallback(&listener, lineDocument, KIVDocument::UNDO_REDO,
              [&](const char*, void*, KIVNotification* notification, void*, int) {
                for (const auto& each : *KIVSpecNotification_var(notification)->GivePath()) {
                  touched.push_back(Node(each).Name());
                }
              });
  Do([&] {
    SetPlace(pump2, 1);
    // Registered after the place was written, so it is the first to run in the undo. The place
    // must be taken back although this record has thrown.
    EXPECT_OK(KIVSpecGetCurrentTransaction(line)->Register(KIVNew<Throwing>()));
  });
  EXPECT_EQ(lineDocument->Undo(), E_UNEXPECTED);
  EXPECT_EQ(PlaceOf(pump2), -1);
  // The subscriber still learns the full path of what changed, despite the failure that the undo
  // reports.
  EXPECT_THAT(touched, ElementsAre("Line", "Pump.2", "place"));
}

TEST_F(Histories, AnUndoSucceedsAlsoWhenASubscriberThrows) {
  KIVEventSubscriber listener;
  for (const char* event : {KIVDocument::BEFORE_UNDO_REDO, KIVDocument::UNDO_REDO}) {
    AddCallback(&listener, lineDocument, event,
                [](const char*, void*, KIVNotification*, void*, int) {
                  throw std::runtime_error("on purpose");
                });
  }
  Do([&] { SetPlace(pump2, 1); });
  // A subscriber that throws does not count against the undo, unlike a record that throws, which
  // makes it answer E_UNEXPECTED.
  EXPECT_EQ(lineDocument->Undo(), S_OK);
  EXPECT_EQ(PlaceOf(pump2), -1);
}

}  // namespace
