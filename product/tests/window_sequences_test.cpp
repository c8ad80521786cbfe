// Short sequences after which a window has to show what a new one would.

#include <gmock/gmock.h>

#include "platform/frame/KIVApplicationFrame.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/tests/Checks.h"
#include "product/tests/GraphDecoder.h"
#include "product/tests/Shop.h"

namespace {

using testing::ContainsRegex;

// Records what the open window shows, replaces that window with a new one and compares the two
// texts. The window that was tested is gone afterwards, so when a test calls this twice, the
// second call judges a window that was built at the end of the first and has followed only the
// changes since then.
void ExpectFreshWindow(Shop& shop) {
  // Scene and tree are joined into one text, so a difference in either fails the comparison. The
  // lambda reads shop.window anew at each call, which is why the same lambda serves for the old
  // window and for the new one.
  const auto look = [&] { return shop.window->Scene() + shop.window->Tree().ConvertToChar(); };
  const std::string kept = look();
  shop.RenewWindow();
  EXPECT_NO_THROW(RequireEqual(look(), kept, "the window"));
}

TEST(WindowSequences, AShapeDocumentThatComesWithAnotherPartIsShownByAllThatHaveIt) {
  Shop shop(kCacheAndWindow);
  // The same shape document is added to the plant's root and to a bolt two assemblies further
  // down, each in a step of its own, so two products at different depths use one document.
  for (const char* const path : {"", "Line.1/Pump.1/Bolt.1"}) {
    const KIVIProduct_var product = *path ? shop.plant.Find(path) : shop.plant.Root();
    shop.Do([&] { product->AddShapeRepresentation("KIVShape", shop.shapes[0], "Own"); });
  }
  shop.SaveAll();
  shop.Switch(shop.plant.Find("Line.1/Pump.1"), "VisuMode");
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AnAssemblyBelowOneThatWasMadeRigidIsMarkedFlexibleAgainByTheUndo) {
  Shop shop(kWindow);
  const KIVIBlockMovable_var pump = shop.plant.Find("Line.1/Pump.1");
  shop.Do([&] {
    pump->MakeSoftAssembly(nullptr);
    Place(shop.plant.Find("Line.1/Pump.1/Bolt.1"), 5, 0, 0);
    // The paste belongs to the same step as the two changes before it and comes last, so what it
    // copies is an assembly that is already flexible and has a moved bolt.
    Must(shop.Paste(pump, shop.plant.Find("Line.1"), "KIVSpecBreakLink"));
  });
  const KIVIBlockMovable_var copy = shop.plant.Find("Line.1/Copy (1) of Pump.1");
  shop.Do([&] { copy->MakeSoftAssembly(nullptr); });
  // Only this step is taken back by the single undo below. The copy was made flexible in an
  // earlier step, so the undo has to lead back to a flexible copy and not to the rigid state of
  // its father.
  shop.Do([&] { KIVIBlockMovable_var(shop.plant.Find("Line.1"))->MakeRigidAssembly(nullptr); });
  ExpectFreshWindow(shop);
  shop.plant.Undo();
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, TheUndoOfAMoveReachesAWindowThatWasOpenedAfterIt) {
  Shop shop(kWindow);
  const std::string before = shop.window->Scene();
  // Neither the window nor the plant's document is there when the nut is moved. The window opened
  // later meets the nut at its new place and has to follow an undo of a step it never saw.
  shop.window.reset();
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  shop.Do([&] { Place(shop.pump.Find("Nut.1"), 12, 0, 0); });
  shop.Open(shop.plant);
  shop.OpenWindow();
  shop.pump.Undo();
  // The expected text comes from the first window, before the move, so this also fails if the undo
  // has no effect at all. A comparison with a new window alone would not notice that.
  EXPECT_EQ(shop.window->Scene(), before);
}

TEST(WindowSequences, TheUndoOfMakingRigidReachesComponentsThatWereAwayMeanwhile) {
  Shop shop(kWindow);
  shop.Do([&] { Place(shop.plant.Find("Line.1/Pump.1/Bolt.1"), 12, 0, 0); });
  shop.SaveAll();
  shop.CloseAll();
  // The file is hidden only while the documents are opened, so the plant comes up without the
  // pump. Line.1 is then made rigid before shop.Open brings the pump, and the undo has to reach
  // components that were not there when the step was recorded.
  shop.HideFile(shop.pump);
  shop.OpenAll();
  shop.BringFileBack();
  shop.Do([&] { KIVIBlockMovable_var(shop.plant.Find("Line.1"))->MakeRigidAssembly(nullptr); });
  shop.Open(shop.pump);
  ExpectFreshWindow(shop);
  shop.plant.Undo();
  // The position is checked literally as well, because the kept window and a new one could agree
  // on a wrong place. The 12 is the offset given to Bolt.1 at the start of the test.
  EXPECT_THAT(shop.window->Scene(), testing::HasSubstr("Bolt.1 at(12,0,0)"));
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, APartThatWasPlacedBeforeItWasLoadedIsStillDrawnAfterUndoAndRedo) {
  const auto move = [](Shop& shop) { Place(shop.pump.Find("Nut.1"), 12, 0, 0); };
  const auto makeFlexible = [](Shop& shop) {
    KIVIBlockMovable_var(shop.line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  };
  // The elements are plain function pointers, which works only as long as the lambdas above
  // capture nothing. That is why each of them gets its shop as a parameter.
  const std::vector<void (*)(Shop&)> cases[] = {{move}, {makeFlexible}, {makeFlexible, move}};
  for (const auto& commands : cases) {
    for (const bool isOnView : {true, false}) {
      // The loop variable is a reference into the array, so subtracting the array's start gives
      // the index: the case with both commands is reported as case 2. Looping by value would break
      // this.
      SCOPED_TRACE(testing::Message() << "case " << &commands - cases << ", on view " << isOnView);
      CloseAllDocuments();
      Shop shop(kCacheAndWindow);
      if (!isOnView) shop.window.reset();
      for (const auto command : commands) shop.Do([&] { command(shop); });
      shop.Switch(shop.plant.Root(), "ProdMode");
      // The undo and the redo go through the document of the line in all three cases, also in the
      // one where the only command moved a nut of the pump.
      shop.line.Undo();
      shop.OpenWindow();
      ExpectFreshWindow(shop);
      shop.line.Redo();
      ExpectFreshWindow(shop);
    }
  }
}

TEST(WindowSequences, AnUnloadedPartIsDrawnFromTheCacheAlsoWhenItWasChanged) {
  Shop shop(kCacheAndWindow);
  shop.Switch(shop.plant.Root(), "ProdMode");
  KIVIProduct_var bolt = shop.pump.Find("Bolt.1");
  shop.Do([&] { KIVIPrdObjectPublisher_var(shop.bolt.Root())->Unpublish("Head"); });
  shop.SaveAll();
  shop.bolt.Document()->EmptyUndo();
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(bolt, nullptr)); });
  // The pattern wants the virtual representation on the line right after Bolt.1 and the cgr right
  // after that. It pins the look itself, which the comparison with a new window cannot do if both
  // are wrong in the same way.
  EXPECT_THAT(shop.window->Scene(), ContainsRegex("Bolt.1\n *KIVVirtualRep\n *cgr"));
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AnUnloadedPartWithAWindowOfItsOwnIsDrawnFromTheCacheInBoth) {
  Shop shop(kCacheAndWindow);
  KIVIProduct_var bolt = shop.plant.Find("Line.1/Pump.1/Bolt.1");
  shop.Switch(bolt, "EditMode");
  // Declared after the shop, this window is destroyed before it, so it does not outlive the
  // documents it shows.
  const Window own(bolt);
  shop.Unload(bolt);
  for (const std::string& scene : {own.Scene(), shop.window->Scene()}) {
    EXPECT_THAT(scene, ContainsRegex("Bolt.1\n *KIVVirtualRep\n *cgr"));
    // One matching Bolt.1 is enough for the check above, although the plant's scene may hold
    // several. This one fails as soon as a single Bolt.1 has Hull as the first entry below it.
    EXPECT_THAT(scene, testing::Not(ContainsRegex("Bolt.1\n *Hull")));
  }
}

TEST(WindowSequences, AComponentWithAWindowOfItsOwnIsDrawnInBothWhenItIsLoadedAgain) {
  for (const char* const path : {"Line.1/Pump.1/Bolt.1", "Line.1"}) {
    SCOPED_TRACE(path);
    CloseAllDocuments();
    Shop shop(kWindow);
    KIVIProduct_var component = shop.plant.Find(path);
    const Window own(component);
    // Both texts are taken before the unload and compared after the load. The two windows stay
    // open all the time, so they have to find back to their old look by themselves.
    const std::string alone = own.Scene(), whole = shop.window->Scene();
    shop.Unload(component);
    shop.Do([&] { Must(KIVPrdLoadServices::Load(component)); });
    EXPECT_EQ(own.Scene(), alone);
    EXPECT_EQ(shop.window->Scene(), whole);
  }
}

TEST(WindowSequences, APartWhoseFileIsBackIsDrawnWhereverItIsWhenAChangeOfModeLoadsIt) {
  Shop shop(kCacheAndWindow);
  shop.CloseAll();
  shop.HideFile(shop.bolt);
  shop.OpenAll();
  shop.BringFileBack();
  // The copy is made before the change of mode, so the assembly with the bolt stands in the line
  // twice when the switch comes, and both places have to be drawn.
  Must(shop.Paste(shop.line.Find("Pump.1"), shop.line.Root(), "KIVSpecBreakLink"));
  shop.Switch(shop.line.Root(), "ProdMode");
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, APartWhoseFileIsBackIsMarkedAlikeEverywhereWhenACopyOfItsAssemblyDrawsIt) {
  Shop shop(kCacheAndWindow);
  shop.Switch(shop.pump.Find("Bolt.1"), "ProdMode");
  // Taking away a publication changes the part without touching its shapes. Saving it then gives a
  // new stored state, which is all that the test needs from this step.
  shop.Do([&] { KIVIPrdObjectPublisher_var(shop.bolt.Root())->Unpublish("Head"); });
  shop.SaveAll();  // the cache has no picture of this state yet
  shop.CloseAll();
  shop.HideFile(shop.bolt);
  shop.OpenAll();
  shop.BringFileBack();
  Must(shop.Paste(shop.line.Find("Pump.1"), shop.plant.Root(), "KIVSpecBreakLink"));
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AShapeWhoseObjectAnUndoHasExchangedIsDrawnAlsoWhereAGraphWasMerged) {
  Shop shop(kWindow);
  shop.Unload(shop.plant.Find("Pump.1/Bolt.1"));
  shop.Do([&] {
    KIVPrdGraph graph(kTestGraph);
    KIVPrdReferenceNode *root = nullptr, *spare = nullptr;
    KIVPrdInstanceNode* instance = nullptr;
    Must(graph.CreateRootNode("Pump", root));
    Must(graph.CreateReferenceNode("Spare", 1, spare, 1, ""));
    Must(graph.CreateInstanceNode("Spare.1", spare, root, instance));
    // ASSERT_TRUE returns from the lambda only. If the merge fails, the assembly is not made
    // flexible, but the statements after this step still run.
    ASSERT_TRUE(MergeGraph(graph, shop.pump.Container(), nullptr));
    KIVIBlockMovable_var(shop.plant.Find("Line.1/Pump.1"))->MakeSoftAssembly(nullptr);
  });
  shop.Open(shop.bolt);
  shop.plant.Undo();
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, ALoadDrawsItsComponent) {
  Shop shop(kWindow);
  KIVIProduct_var line = shop.plant.Find("Line.1");
  shop.plant.Document()->EmptyUndo();
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(line, nullptr)); });
  shop.Do([&] { Must(KIVPrdLoadServices::Load(line)); });
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, APartThatLeftWhileItsAssemblyWasInactiveIsDrawnFromTheCache) {
  Shop shop(kCacheAndWindow);
  shop.Switch(shop.plant.Root(), "ProdMode");
  KIVIProduct_var bracket = shop.line.Find("Bracket.1");
  const KIVIPrdGhost_var line = shop.plant.Find("Line.1");
  shop.Do([&] { Must(line->Deactivate()); });
  // The unload has to fall between Deactivate and Activate, in a step of its own, so that the
  // bracket leaves while its assembly is inactive and the activation finds it already gone.
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(bracket, nullptr)); });
  shop.Do([&] { Must(line->Activate()); });
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AChangeThroughAnInstanceThatTheSameStepTakesAwayIsReplayedInTheOthers) {
  Shop shop(kWindow);
  shop.Do([&] {
    // The new instance in the cell serves only as a way into the pump and is removed at the end of
    // the same step. The changes made through it have to show up in the pump's other instances, at
    // the undo and the redo too.
    const KIVIProduct_var added = TestAssembly::Add(shop.cell.Root(), shop.pump.Root());
    TestAssembly::Remove(FindBelow(added, "Nut.1"));
    TestAssembly::Add(added, "Local");
    Must(KIVIPrdGhost_var(FindBelow(added, "Bolt.1"))->Deactivate());
    TestAssembly::Remove(added);
  });
  shop.pump.Undo();
  ExpectFreshWindow(shop);
  shop.pump.Redo();
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, ANewWindowShowsThePartsThatCameAndWentWhileThereWasNone) {
  Shop shop(kCacheAndWindow);
  // Two changes of mode, an unload and an open all happen without a window. The window that
  // OpenWindow creates has followed none of them and is compared with one made right after it.
  shop.window.reset();
  shop.Switch(shop.plant.Find("Line.1"), "VisuMode");
  shop.Switch(shop.plant.Find("Pump.1/Nut.1"), "ProdMode");
  KIVIProduct_var nut = shop.pump.Find("Nut.1");
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(nut, nullptr)); });
  shop.Open(shop.bolt);
  shop.OpenWindow();
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AComponentThatAFailedCommandGivesBackShowsWhatWasLoadedMeanwhile) {
  Shop shop(kCacheAndWindow);
  // The exception has to pass through Do to satisfy this check. The change of mode stands between
  // the removal and the failure, so the pump changes while Pump.1 is out of the plant, and the
  // component given back has to show the new state.
  EXPECT_ANY_THROW(shop.Do([&] {
    TestAssembly::Remove(shop.plant.Find("Pump.1"));
    Must(KIVIPrdWorkMode_var(shop.pump.Root())->ChangeWorkMode("ProdMode"));
    KIVInputError("given up", "test").raise();
  }));
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AnUnloadedPartWhoseRemovalWasUndoneIsShownWhenItArrives) {
  Shop shop(kWindow);
  shop.Unload(shop.line.Find("Bracket.1"));
  shop.Do([&] { TestAssembly::Remove(shop.line.Find("Bracket.1")); });
  // The end of this open finds nobody waiting.
  Must(shop.Paste(shop.pump.Find("Bolt.1"), shop.pump.Root(), "KIVSpecBreakLink"));
  for (int step = 0; step < 2; ++step) shop.line.Undo();
  // The open comes after both undos, so the document arrives when the component is in its assembly
  // again.
  TestAssembly::Open(shop.documents[6].Path());
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, HidingAShapeIsUndoneAndRedoneAcrossChangesOfMode) {
  // The first element is written as std::pair because the element type is deduced from it. A
  // nested brace list has no type of its own, so the second element could not supply one.
  for (const auto& [first, second] :
       {std::pair{"VisuMode", "ProdMode"}, {"ProdMode", "VisuMode"}}) {
    SCOPED_TRACE(first);
    CloseAllDocuments();
    Shop shop(kCacheAndWindow);
    const KIVIProduct_var bracket = shop.plant.Find("Line.1/Bracket.1");
    shop.Switch(bracket, first);
    shop.Do([&] { Must(KIVIAProduct_var(bracket)->DeactivateDefaultShape()); });
    // The hiding is undone in another mode than the one it was made in, and redone after switching
    // back. With VisuMode first, the shape is hidden in VisuMode, returns in ProdMode and is
    // hidden again in VisuMode.
    shop.Switch(bracket, second);
    shop.plant.Undo();
    // Exactly one line may stand between Bracket.1 and its cgr, and the pump must follow at once.
    // The pattern after the redo has the pump directly below Bracket.1, so no trace of the shape
    // may be left.
    EXPECT_THAT(shop.window->Scene(), ContainsRegex("Bracket.1\n[^\n]*\n *cgr[^\n]*\n *Pump"));
    shop.Switch(bracket, first);
    shop.plant.Redo();
    EXPECT_THAT(shop.window->Scene(), ContainsRegex("Bracket.1\n *Pump"));
  }
}

TEST(WindowSequences, ChoicesOfShapeAreUndoneAndRedoneWhileTheirPartComesFromTheCache) {
  for (const bool isOpened : {false, true}) {
    SCOPED_TRACE(isOpened ? "opened by itself" : "in design mode");
    CloseAllDocuments();
    Shop shop(kCacheAndWindow);
    const KIVIProductInSession_var bolt = shop.plant.Find("Pump.1/Bolt.1");
    std::vector<std::string> looks;
    const auto look = [&] {
      const std::string scene = shop.window->Scene();
      // The result of the search is used directly, so the name has to match an entry of
      // Invariants() exactly. Renaming that invariant means changing the text here as well.
      std::ranges::find(Invariants(), std::string("active shapes"), &Invariant::name)->check(shop);
      // The active name is part of the look, so two choices that happen to draw the same scene
      // still count as different states.
      return scene + KIVIProductRep_var(bolt)->GetActiveName().ConvertToChar();
    };
    // Does the work with the part opened or in design mode, then saves, goes back to VisuMode and
    // records the look. The recorded states, like the undos and redos later, therefore belong to a
    // plant in VisuMode.
    const auto inDesign = [&](const std::function<void()>& work) {
      isOpened ? shop.Open(shop.bolt) : shop.Switch(bolt, "EditMode");
      work();
      shop.SaveAll();
      shop.Switch(shop.plant.Root(), "VisuMode");
      looks.push_back(look());
    };
    // This first call records looks[0], the state before any choice. The shape is added without
    // shop.Do, and the loops below do not count it as a step to undo.
    inDesign(
        [&] { shop.bolt.Root()->AddShapeRepresentation("KIVShape", shop.shapes[0], "Simple"); });
    for (const char* const name : {"Shape 1", "Simple", "", "Simple", "Default"}) {
      const auto choose = [&] {
        Must(bolt->SetActiveShapeRep(name, 1, 0, KIVRep3D, 1, /*persist=*/1));
      };
      inDesign([&] {
        shop.Do(choose);
        shop.Do(choose);  // no step of its own
      });
    }
    // The five names give six looks, 0 to 5. The counter starts at 5 and is lowered before the
    // body runs, so the body sees 4, 3, 2, 1, 0 and makes five undos. A step recorded for a
    // repeated choice would shift these comparisons.
    for (std::size_t choices = looks.size() - 1; choices-- > 0;) {
      shop.plant.Undo();
      EXPECT_EQ(look(), looks[choices]) << choices;
    }
    for (std::size_t choices = 1; choices < looks.size(); ++choices) {
      shop.plant.Redo();
      EXPECT_EQ(look(), looks[choices]) << choices;
    }
  }
}

TEST(WindowSequences, SeveralChoicesOfShapeInOneStepAreUndoneAndRedone) {
  Shop shop(kWindow);
  const std::string before = shop.window->Scene();
  shop.Do([&] {
    const KIVIProductInSession_var pump = shop.plant.Find("Line.1/Pump.1");
    // The choice has to come before the removal, because afterwards there is no Frame left to
    // choose. One undo must bring back both the shape and the earlier choice.
    Must(pump->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, /*persist=*/1));
    Must(pump->RemoveShapeRep("Frame"));
  });
  const std::string after = shop.window->Scene();
  shop.plant.Undo();
  EXPECT_EQ(shop.window->Scene(), before);
  shop.plant.Redo();
  EXPECT_EQ(shop.window->Scene(), after);
}

TEST(WindowSequences, APartWithoutAShapeHasTheLookOfItsReferenceWhileThatIsLoaded) {
  Shop shop(kCacheAndWindow);
  shop.Switch(shop.plant.Root(), "ProdMode");
  const KIVIProductInSession_var bolt = shop.plant.Find("Pump.1/Bolt.1");
  Must(bolt->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/1));
  KIVVisPropertiesValues red;
  red.SetValue(KIVVisColor, 0xFF0000);
  Must(KIVIVisProperties_var(shop.bolt.Root())->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
  shop.Reopen();
  shop.Switch(shop.line.Root(), "ProdMode");
  ExpectFreshWindow(shop);
  shop.Switch(shop.line.Root(), "VisuMode");
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, ACopyIsDrawnAsItIsStoredAlsoWhenARenameOfItsShapeIsUndoneBeforeThePaste) {
  Shop shop(kWindow);
  const KIVIProductInSession_var pump = shop.line.Find("Pump.1");
  shop.Do([&] { Must(pump->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, /*persist=*/1)); });
  shop.Do([&] { Must(KIVIProductRep_var(shop.pump.Root())->Rename("Frame", "Mount")); });
  // The clipboard is filled while the shape is called Mount, and the undo gives it back the name
  // Frame before the paste. The copied choice and the pump then disagree about the name.
  Must(KIVSpecClipboard::Copy({shop.line.Root()}));
  shop.pump.Undo();
  KIVListValKIVBaseUnknown_var pasted;
  shop.Do([&] { Must(KIVSpecClipboard::Paste(shop.plant.Find("Cell.1"), "KIVProdCont", pasted)); });
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, TheTreeTellsThatAProductHidesItsOnlyShape) {
  Shop shop(kWindow);
  const KIVIProductInSession_var hidden = shop.plant.Find("Line.1/Pump.1");
  Must(hidden->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/1));
  shop.Do([&] {
    // Both shapes go in one step, so a single undo returns the two of them and a single redo takes
    // them away again. The tree is compared in the first state and, after a new shape was added,
    // in the second.
    for (const char* const name : {"Hull", "Frame"}) Must(shop.pump.Root()->RemoveShapeRep(name));
  });
  shop.pump.Undo();
  ExpectFreshWindow(shop);
  shop.pump.Redo();
  shop.Do([&] { shop.pump.Root()->AddShapeRepresentation("KIVShape", shop.shapes[0], "New"); });
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AChoiceOfShapeIsUndoneAndRedoneAfterItsPartWasAway) {
  Shop shop(kWindow);
  const KIVIProductInSession_var pump = shop.plant.Find("Line.1/Pump.1");
  const auto show = [&](const char* name) {
    shop.Do([&] { Must(pump->SetActiveShapeRep(name, 1, 0, KIVRep3D, 1, /*persist=*/1)); });
  };
  // Saving first keeps the changes, because the unload drops the document from the session and
  // Open reads it again. The pump is replaced this way before the undo and once more before the
  // redo.
  const auto reload = [&] {
    shop.SaveAll();
    Must(KIVDocumentServices::Unload({shop.pump.Document()}));
    shop.Open(shop.pump);
  };
  show("Frame");
  const std::string framed = shop.window->Scene();
  show("Hull");
  const std::string hulled = shop.window->Scene();
  shop.Do([&] { Must(KIVIProductRep_var(shop.pump.Root())->Rename("Frame", "Mount")); });
  reload();
  // This takes back the choice of Hull, so the plant returns to a shape that was called Frame when
  // it was chosen and is called Mount now. The expected scene was recorded before the renaming.
  shop.plant.Undo();
  EXPECT_EQ(shop.window->Scene(), framed);
  reload();
  shop.plant.Redo();
  EXPECT_EQ(shop.window->Scene(), hulled);
}

TEST(WindowSequences, AShapeThatIsAddedWhileItsDocumentIsAwayIsDrawnWhenThatIsBack) {
  Shop shop(kWindow);
  const KIVUnicodeString& frame = shop.shapes[1];
  // The pump gives up the shape before its document is unloaded. The path is then used to add the
  // shape to a new component while the document is away.
  shop.Do([&] { Must(shop.pump.Root()->RemoveShapeRep("Frame")); });
  shop.SaveAll();
  Must(KIVDocumentServices::Unload({KIVDocumentServices::GetDocumentInSession(frame)}));
  shop.Do([&] {
    KIVIProduct_var local = TestAssembly::Add(shop.line.Root(), "Local");
    local->AddShapeRepresentation("KIVShape", frame, "Late");
  });
  TestAssembly::Open(frame);
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AnOnlyShapeComesAndGoesWithUndoAlsoInAnAssemblyThatWasAwayDuringTheChange) {
  for (const bool isAdded : {true, false}) {
    SCOPED_TRACE(isAdded ? "added" : "removed");
    CloseAllDocuments();
    Shop shop(kCacheAndWindow);
    const auto add = [&] {
      shop.cell.Root()->AddShapeRepresentation("KIVShape", shop.shapes[0], "Only");
    };
    shop.Do([&] {
      TestAssembly::Add(shop.pump.Root(), shop.cell.Root());
      // When the removal is tested, the shape has to exist beforehand, so it is added here and
      // saved. When the addition is tested, the cell starts without it. In both cases the pump is
      // unloaded before the change itself.
      if (!isAdded) add();
    });
    shop.SaveAll();
    Must(KIVDocumentServices::Unload({shop.pump.Document()}));
    shop.Do([&] { isAdded ? add() : Must(shop.cell.Root()->RemoveShapeRep("Only")); });
    shop.Switch(shop.line.Root(), "ProdMode");
    shop.cell.Undo();
    ExpectFreshWindow(shop);
    shop.cell.Redo();
    ExpectFreshWindow(shop);
  }
}

TEST(WindowSequences, ACopyOfAnAssemblyWithAnUnloadedPartShowsThatOnceItIsLoaded) {
  Shop shop(kWindow);
  shop.Do([&] { Place(shop.pump.Find("Nut.1"), 12, 0, 0); });
  shop.SaveAll();
  shop.window.reset();
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  shop.pump.Document()->EmptyUndo();
  KIVIProduct_var nut = shop.pump.Find("Nut.1");
  shop.Do([&] { Must(KIVPrdLoadServices::Unload(nut, nullptr)); });
  shop.Open(shop.plant);
  shop.OpenWindow();
  const KIVIProduct_var source = shop.plant.Find("Line.1/Pump.1");
  // The target is an instance of the pump, so the copy lands in the pump's own design. That is why
  // the last line finds it there as Pump.1 with its Nut.1 below.
  Must(shop.Paste(source, shop.plant.Find("Pump.1"), "KIVSpecBreakLink"));
  EXPECT_TRUE(KIVIPrdActivation_var(shop.pump.Find("Pump.1/Nut.1"))->ShapeActivated());
}

TEST(WindowSequences, AShapeDocumentThatAPartBringsIsShownByAllItsUsers) {
  Shop shop(kCacheAndWindow);
  const KIVIProductInSession_var nut = shop.pump.Find("Nut.1");
  shop.Do([&] {
    nut->AddShapeRepresentation("KIVShape", shop.shapes[0], "Other");
    Must(nut->SetActiveShapeRep("Other", 1, 0, KIVRep3D, 1, /*persist=*/0));
  });
  shop.Switch(nut, "EditMode");
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, ThePastedInstanceOfAHiddenProductIsHiddenToo) {
  Shop shop(kWindow);
  KIVVisPropertiesValues hidden;
  hidden.SetShowAttr(KIVHidden);
  const KIVIVisProperties_var cell(shop.cell.Root());
  shop.Do([&] { Must(cell->SetPropertiesAtt(hidden, KIVVisShow, KIVVisGlobal)); });
  // The renewed window is built when the cell is already hidden, so the paste is the only change
  // it has to follow before the comparison.
  shop.RenewWindow();
  shop.Do([&] {
    Must(shop.Paste(shop.plant.Find("Cell.1"), shop.line.Find("Pump.1"), "KIVSpecBreakLink"));
  });
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, TheTreeTellsWhenTheMoveOfOneComponentMakesItsAssemblyFlexible) {
  Shop shop(kWindow);
  shop.Do([&] { Place(shop.plant.Find("Line.1/Pump.1/Nut.1"), 12, 0, 0); });
  ExpectFreshWindow(shop);
  shop.plant.Undo();
  ExpectFreshWindow(shop);
  shop.plant.Redo();
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AnAssemblyWhoseFileIsBackIsInTheTreeAtTheFirstLook) {
  Shop shop(kWindow);
  shop.SaveAll();
  shop.CloseAll();
  shop.HideFile(shop.pump);
  shop.OpenAll();
  Must(KIVISpecObject_var(shop.line.Find("Pump.1"))->SetBindParameter(ANYWHERE));
  const KIVUnicodeString without = shop.window->Tree();
  EXPECT_TRUE(shop.BringFileBack());
  // The tree is read twice. The first reading must already differ from the one without the file,
  // and the second must equal the first, so the assembly may not appear only because somebody has
  // looked.
  const KIVUnicodeString first = shop.window->Tree();
  EXPECT_NE(first, without);
  EXPECT_EQ(shop.window->Tree(), first);
}

TEST(WindowSequences, AnAssemblyIsDrawnThatStaysWhenTheOneThatBroughtItIsRefusedBecauseOfARing) {
  Shop shop(kWindow, /*withCache=*/true, /*withWindow=*/true, /*withRing=*/true);
  shop.CloseAll();
  shop.HideFile(shop.cell);
  shop.OpenAll();
  ASSERT_TRUE(shop.BringFileBack());
  // The pump's document is gone before the cell changes its mode, so the check for it below proves
  // that the switch has brought it back and that it stayed.
  Must(KIVDocumentServices::Unload({shop.pump.Document()}));
  shop.Switch(shop.plant.Find("Cell.1"), "EditMode");
  EXPECT_TRUE(shop.pump.Document());
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, ANewComponentIsDrawnWhereverItsFatherIsShownAlsoInARing) {
  Shop shop(kWindow, /*withCache=*/false, /*withWindow=*/true, /*withRing=*/true);
  shop.Do([&] { Must(KIVIPrdGhost_var(shop.pump.Find("Cell.1"))->Deactivate()); });
  // The path runs through the ring, from the pump over the cell to the pump again. The component
  // is added at the inner instance, below a cell that was deactivated in the step before.
  shop.Do([&] { TestAssembly::Add(shop.line.Find("Pump.1/Cell.1/Pump.1"), "New"); });
  EXPECT_THAT(shop.window->Scene(), testing::HasSubstr("New.1"));
  ExpectFreshWindow(shop);
}

TEST(WindowSequences, AStepThatChoseWhatIsShownIsUndoneThereAndOutlivesThatHistory) {
  Shop shop(kWindow);
  shop.Do([&] { TestAssembly::Add(shop.plant.Root(), "Seal"); });
  const std::string before = shop.window->Scene();
  // One step changes the shown shape in the plant and the version that the diary can undo. Each of
  // the two documents must therefore be able to take back the whole step.
  shop.Do([&] {
    const KIVIProductInSession_var bracket = shop.plant.Find("Line.1/Bracket.1");
    Must(bracket->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/0));
    shop.SetVersion(1);
  });
  shop.plant.Undo();
  EXPECT_EQ(shop.Version(), 0);
  EXPECT_EQ(shop.window->Scene(), before);

  shop.plant.Redo();
  shop.plant.Document()->EmptyUndo();
  // S_FALSE tells that the emptied history has nothing to undo. It is a success code and has to be
  // compared explicitly. The undo through the diary must still restore the scene.
  EXPECT_EQ(shop.plant.Document()->Undo(), S_FALSE);
  shop.diary.Undo();
  EXPECT_EQ(shop.window->Scene(), before);

  shop.diary.Redo();
  shop.SaveAll();
  shop.window.reset();
  Must(KIVDocumentServices::Remove(shop.plant.Document()));
  // Here the plant is no longer in the session, so the step can be undone only in part. The
  // version has to return to 0 all the same.
  shop.diary.Undo();
  EXPECT_EQ(shop.Version(), 0);
}

TEST(WindowSequences, TheTreeOfAWindowInsideAnInactiveAssemblyFollowsItsDesign) {
  // Declared before the shop so that it is destroyed after it and exists as long as the windows
  // do.
  const KIVApplicationFrame frame;
  Shop shop(kWindow);
  const KIVIProduct_var pump = shop.plant.Find("Line.1/Pump.1");
  Must(KIVIPrdGhost_var(shop.plant.Find("Line.1"))->Deactivate());
  shop.secondWindow = std::make_unique<Window>(pump);
  KIVIProduct_var nut = shop.pump.Find("Nut.1");
  // The steps build on each other and must keep their order: the load needs the unload before it,
  // and the undo takes back the added component. The trees are checked after each step, and a
  // failure reports its index from 0 to 3.
  const std::function<void()> steps[] = {
      [&] { shop.Unload(nut); },
      [&] { shop.Do([&] { Must(KIVPrdLoadServices::Load(nut)); }); },
      [&] { shop.Do([&] { TestAssembly::Add(shop.pump.Root(), "New"); }); },
      [&] { shop.pump.Undo(); },
  };
  for (const auto& step : steps) {
    step();
    EXPECT_NO_THROW(RequireFreshTrees(shop)) << &step - steps;
  }
}

}  // namespace
