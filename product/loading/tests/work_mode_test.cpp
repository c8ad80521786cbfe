// Loading on demand: work modes, memory control, unloading and loading components again.

#include <gmock/gmock.h>
#include <malloc.h>

#include <algorithm>
#include <filesystem>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVIFmuUnloadFilter.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVMemoryUse.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVNavigBox.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdLoadEventDispatcher.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/PrdPictures.h"
#include "product/loading/tests/Loading.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

// The line shows seven places: Bolt.1, Bolt.2 and Seal.1 in both pumps, and Motor.1. They use
// three parts, so changing Pump.1 loads Bolt and Seal, and the two counts of Shapes() add up to
// seven throughout.
TEST_F(Loading, OneSubAssemblyGoesToDesignModeAndBack) {
  OpenWithCache();
  const Shown view(line.Root());
  EXPECT_THAT(LoadedParts(), IsEmpty());
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");

  // The second round starts from what the first unload left behind, not from a fresh open, so a
  // picture or link lost on the way back would show here.
  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    EXPECT_EQ(Switch(line.Find("Pump.1"), "EditMode"), S_OK);
    EXPECT_THAT(LoadedParts(), ElementsAre("Bolt", "Seal"));
    // Both pumps refer to one pump document, so the switch through Pump.1 also changes the mode of
    // the parts under Pump.2. Only the drawing differs: three design shapes in Pump.1, against
    // three pictures in Pump.2 and one for the motor.
    EXPECT_EQ(ModeOf(line.Find("Pump.2/Bolt.2")), "EditMode");
    EXPECT_EQ(ModeOf(line.Find("Motor.1")), "VisuMode");
    EXPECT_EQ(view.Shapes(), "3 design, 4 cache");  // "Pump.2" keeps the pictures of its parts
    EXPECT_TRUE(pump.Document()->IsDocForUndo(bolt.Document()));

    EXPECT_EQ(Switch(line.Find("Pump.1"), "VisuMode"), S_OK);
    EXPECT_THAT(LoadedParts(), IsEmpty());
    EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
  }

  // Product mode loads the components but leaves the pictures in the view, so the count stays at 7
  // cache. Only the step to design mode below replaces them with 7 design shapes.
  EXPECT_EQ(Switch(line.Root(), "ProdMode"), S_OK);
  EXPECT_EQ(line.Dump(), whole);
  EXPECT_EQ(ModeOf(line.Find("Motor.1")), "ProdMode");
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
  EXPECT_EQ(Switch(line.Root(), "EditMode"), S_OK);
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
  // A change of mode loads and unloads but is no edit, so it must not leave an assembly that wants
  // saving.
  EXPECT_FALSE(line.Document()->GetDirty() || pump.Document()->GetDirty());
}

TEST_F(Loading, AChangeIsFramedByThreeEventsAndToldOnceForEachComponent) {
  OpenWithCache();
  TestApplication application;
  const Shown view(line.Root());
  const KIVIProduct_var first = line.Find("Pump.1");
  KIVPrdLoadEventDispatcher_var dispatcher;
  Must(KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(&dispatcher.Out()));
  Texts events;
  KIVEventSubscriber subscriber;
  // Each event is noted with the number of loaded parts at that moment and with "busy" while the
  // change still runs. This shows where the loading falls between the events.
  for (const auto& [event, name] :
       {std::pair(KIVPrdLoadEventDispatcher::BEFORE_LOAD_CHGWORKMODE(), "before"),
        std::pair(KIVPrdLoadEventDispatcher::AFTER_LOAD_CHGWORKMODE(), "after"),
        std::pair(KIVPrdLoadEventDispatcher::END_CHGWORKMODE(), "end")}) {
    AddCallback(&subscriber, dispatcher->GetCallbackManager(), event,
                [&, text = std::string(name)](const char*, void* sent, auto...) {
                  // The data of the event comes as an untyped pointer, so the cast has to name the
                  // interface that the sender passed. The comparison shows that it is the
                  // component given to the switch, not one of its parts.
                  EXPECT_TRUE(first == static_cast<KIVIProduct*>(sent));
                  events.push_back(text + " " + std::to_string(LoadedParts().size()) +
                                   (KIVPrdWorkModeServices::AreWeChangingMode() ? " busy" : ""));
                });
  }
  const NotificationLog log;

  application.Do([&] { Must(Switch(first, "EditMode")); });
  Texts told;
  // The log holds other notifications too. Only those with this prefix are kept, and the prefix is
  // cut off so that the name remains. Within the loop "line" is a line of the log and hides the
  // assembly of the fixture.
  for (const std::string& line : log.Lines()) {
    const std::string word = "KIVPrdSetWorkModeNotification ";
    if (line.starts_with(word)) told.push_back(line.substr(word.size()));
  }
  // Each part, then its places: in the pump itself, which stands for "Pump.2", and in "Pump.1".
  EXPECT_THAT(told, ElementsAre("Bolt", "Bolt.1", "Bolt.1", "Bolt.2", "Bolt.2", "Seal", "Seal.1",
                                "Seal.1"));

  // The list of events is checked only after the way back as well. It still has three entries, so
  // a change to visualization mode sends none of the three load events.
  application.Do([&] { Must(Switch(first, "VisuMode")); });
  EXPECT_THAT(events, ElementsAre("before 0 busy", "after 2 busy", "end 2"));
}

// Names of modes are compared exactly: "editmode" differs from "EditMode" only in case and is
// refused like an empty text. The refusal comes before a part is loaded.
TEST_F(Loading, ATextThatIsNoModeChangesNothing) {
  OpenWithCache();
  for (const char* text : {"", "editmode", "NoMode"}) {
    EXPECT_EQ(Switch(line.Root(), text), E_INVALIDARG);
  }
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

TEST_F(Loading, AChangeMarksTheComponentsWhoseFilesAreMissingUntilTheyAreBack) {
  OpenWithCache();
  const Shown view(line.Root());
  KIVNavigBox tree;
  for (const char* path : {"Pump.1/Seal.1", "Pump.2/Seal.1"}) tree.AddRoot(line.Find(path));
  // Counts how often the name of the mask occurs in the printed tree. The search goes on one
  // character after each hit, so it ends when find returns npos.
  const auto countBroken = [&] {
    const std::string text = tree.Print().ConvertToChar(), mask = "I_PRDBrokenMask";
    int count = 0;
    for (auto at = text.find(mask); at != text.npos; at = text.find(mask, at + 1)) ++count;
    return count;
  };
  EXPECT_EQ(countBroken(), 0);
  const std::filesystem::path file = KIVToPath(seal.Path()), away = folder.Path() / "away";
  // The file is moved and not deleted, so that the very same document can come back later.
  std::filesystem::rename(file, away);
  Must(Switch(line.Root(), "EditMode"));
  // One missing file gives two marks, since the tree has a node for the seal of either pump.
  EXPECT_EQ(countBroken(), 2);
  std::filesystem::rename(away, file);
  // The root has already been switched to design mode. Asking for the same mode again must still
  // pick up the part that was missing, or the marks would stay.
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(countBroken(), 0);
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
}

TEST_F(Loading, AChangeAsksOnceForEachReferenceThatCanBeLoaded) {
  OpenWithCache();
  // Static, so that the lambda below can reach the list without a capture and remain convertible
  // to a plain function pointer. It outlives the test body, hence the clearing before use.
  static Texts asked;
  asked.clear();
  // The comma operator notes the name first and then yields 1, which lets the component be loaded.
  const auto note = [](const KIVIProduct_var& product) -> unsigned char {
    return asked.push_back(NameOf(product)), 1;
  };
  const auto change = [&] {
    return KIVPrdNewWorkModeServices::SelectivelyChangeWorkModeWithMemoryControl("EditMode",
                                                                                 line.Root(), note);
  };
  // Seven places lead to three questions, one for each part. Whether Bolt.1 or Bolt.2 stands for
  // the bolt is left open, and so is the order.
  Must(change());
  EXPECT_THAT(asked,
              testing::UnorderedElementsAre(testing::StartsWith("Bolt"), "Seal.1", "Motor.1"));

  // The documents are closed before the seal is deleted, so the next open finds no file for it.
  // The filter is then not asked about the seal, as there is nothing to decide.
  CloseAllDocuments();
  std::filesystem::remove(KIVToPath(seal.Path()));
  Open();
  asked.clear();
  Must(change());
  EXPECT_THAT(asked, testing::UnorderedElementsAre(testing::StartsWith("Bolt"), "Motor.1"));
}

TEST_F(Loading, WhatChangedOffViewIsDrawnRightByTheFirstView) {
  OpenWithCache();
  // The steps build on one another. Without a view, Pump.1 in design mode gives 6 design shapes,
  // not 3, because no view holds pictures for Pump.2. Motor.1 makes it 7. Pump.2 in visualization
  // mode unloads the shared bolt and seal, which leaves the motor as the 1 design shape, and
  // product mode keeps those 6 pictures.
  const struct {
    const char *path, *mode, *shapes;
  } changes[] = {{"Pump.1", "EditMode", "6 design, 1 cache"},
                 {"Motor.1", "EditMode", "7 design, 0 cache"},
                 {"Pump.2", "VisuMode", "1 design, 6 cache"},
                 {"Pump.2", "ProdMode", "1 design, 6 cache"}};
  for (const auto& change : changes) {
    SCOPED_TRACE(change.mode);
    Must(Switch(line.Find(change.path), change.mode));
    // The view is a temporary that is gone after this statement, so the next switch again happens
    // with nothing on view.
    EXPECT_EQ(Shown(line.Root()).Shapes(), change.shapes);
  }
}

TEST_F(Loading, AChangeOffViewLeavesEveryInstanceWithItsActiveShape) {
  // A loaded part has its own representation "Shape 1" active in both design and product mode. In
  // visualization mode the active name is "Default". Each mode begins with a new open, so that
  // none inherits the state of the one before.
  for (const auto& [mode, shape] :
       {std::pair("EditMode", "Shape 1"), {"ProdMode", "Shape 1"}, {"VisuMode", "Default"}}) {
    OpenWithCache();
    Must(Switch(line.Root(), mode));
    for (const char* path : {"Pump.1/Bolt.1", "Pump.1/Bolt.2", "Pump.1/Seal.1", "Pump.2/Bolt.1",
                             "Pump.2/Bolt.2", "Pump.2/Seal.1", "Motor.1"}) {
      SCOPED_TRACE(std::string(mode) + " " + path);
      // These two only read: unlike GetActiveShapeRep, they activate nothing themselves.
      KIVIPrdRepresentation_var active;
      EXPECT_EQ(KIVIProductRep_var(line.Find(path))->GetActiveRep(active), S_OK);
      KIVUnicodeString name;
      EXPECT_EQ(KIVIProductInSession_var(line.Find(path))->GetActiveShapeName(name, KIVRep3D, 1),
                S_OK);
      EXPECT_EQ(name, shape);
    }
    CloseAllDocuments();
  }
}

/// The motor has a second representation, which its instance shows.
struct ChosenRepresentation : Loading {
  // Prepares the files and closes them again, so that the tests start with a saved choice and no
  // open document. The box "Outline" of size 2 is the only shape put into "Simple", which makes
  // its picture easy to tell by size.
  ChosenRepresentation() {
    Open();
    KIVISpecObject_var box;
    const double size[] = {2, 2, 2};
    Must(KIVShapeServices::MakeBox(motor.Container(), "Outline", size, box));
    KIVILinkableObject_var shape(box);
    Must(KIVIProductRep_var(motor.Root())->AddShape(shape, "", "", "Simple", /*force=*/1));
    // The choice has to outlive the closing below, so it is made persistent and is then saved with
    // the assembly.
    Must(KIVIProductInSession_var(line.Find("Motor.1"))
             ->SetActiveShapeRep("Simple", 1, 0, KIVRep3D, 1, /*persist=*/1));
    line.Save(folder);
    CloseAllDocuments();
  }
};

TEST_F(ChosenRepresentation, HasAPictureOfItsOwnWhileThePartIsNotLoaded) {
  OpenWithCache();
  const Shown view(line.Root());
  // Looks up the picture by document and representation name, checks that it hangs in a view, and
  // returns the largest number read from its stored file. With a cube from MakeBox that is the
  // edge length: 2 at first, 5 once the larger box is added.
  const auto drawnSize = [&] {
    KIVDocument* const file = KIVVisualizationFile::Open(IdOf(motor.Path()), "Simple");
    EXPECT_GT(KIVI3DGeoVisu_var(file)->GiveRep()->GetNbParents(), 0);
    return std::ranges::max(*KIVVisualizationFile::Read(file->StorageName()));
  };
  EXPECT_EQ(drawnSize(), 2);
  EXPECT_THAT(LoadedParts(), IsEmpty());
  // The motor shows a representation other than the default one, so in product mode it is drawn
  // from the part. The six places in the pumps keep their pictures.
  Must(Switch(line.Root(), "ProdMode"));
  EXPECT_EQ(view.Shapes(), "1 design, 6 cache");

  KIVIPrdRepresentation_var simple;
  KIVIProductRep_var(motor.Root())->GetRep("Simple", simple, 0);
  const double size[] = {5, 5, 5};
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(motor.Container(), "Hood", size, box));
  Must(KIVIPrsRep_var(simple)->AddShape(KIVILinkableObject_var(box), "", ""));
  // A part with unsaved changes is not unloaded. Without this save the motor would stay loaded,
  // and the view would not return to a picture of it.
  Must(KIVDocumentServices::Save(motor.Document()));
  Must(Switch(line.Root(), "VisuMode"));
  // The picture of size 2 is out of date after the save, so the result 5 shows that it was made
  // again from the changed part.
  EXPECT_EQ(drawnSize(), 5);
}

TEST_F(ChosenRepresentation, IsShownByItsNewNameWhenItWasRenamedMeanwhile) {
  // Only the part is opened and saved here. The assembly is not told of the new name, and its file
  // still asks for "Simple".
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  Must(KIVIProductRep_var(motor.Root())->Rename("Simple", "Plain"));
  Must(KIVDocumentServices::Save(part));
  CloseAllDocuments();
  OpenWithCache();
  // The old and the new name must lead to the same visualization document, and to a different one
  // from the default shape that is opened without a name. Otherwise the motor would be shown with
  // the wrong picture.
  const KIVDocument* const drawn = KIVVisualizationFile::Open(IdOf(motor.Path()), "Simple");
  EXPECT_EQ(drawn, KIVVisualizationFile::Open(IdOf(motor.Path()), "Plain"));
  EXPECT_NE(drawn, KIVVisualizationFile::Open(IdOf(motor.Path())));
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(KIVIProductRep_var(line.Find("Motor.1"))->GetActiveName(), "Plain");
}

TEST_F(ChosenRepresentation, HoldsInDesignMode) {
  // The choice must survive with and without a view. The view is declared inside the loop, so it
  // is gone before the documents are closed for the next pass.
  for (const bool isOnView : {false, true}) {
    SCOPED_TRACE(isOnView);
    CloseAllDocuments();
    OpenWithCache();
    std::optional<Shown> view;
    if (isOnView) view.emplace(line.Root());
    // Loads, unloads and loads again, because the second load has to find the choice after the
    // part has been away.
    for (const char* mode : {"EditMode", "VisuMode", "EditMode"}) {
      Must(Switch(line.Root(), mode));
    }
    KIVUnicodeString name;
    Must(KIVIProductInSession_var(line.Find("Motor.1"))->GetActiveShapeName(name));
    EXPECT_EQ(name, "Simple");
  }
}

TEST_F(Loading, ShapesThatAnOpenHasPutOffAppearInDesignMode) {
  // Set before the open, since it decides whether the open gives the components their default
  // shapes.
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "VisuMode"));
  EXPECT_EQ(view.Shapes(), "0 design, 0 cache");
  Must(Switch(line.Find("Pump.1"), "EditMode"));
  // Both pumps appear, with 6 design shapes rather than 3, because Pump.2 has no pictures to keep.
  // The motor was not switched and remains without a shape.
  EXPECT_EQ(view.Shapes(), "6 design, 0 cache");
}

TEST_F(Loading, APartThatIsOnViewByItselfStaysInVisualizationMode) {
  OpenWithCache();
  KIVDocument* opened = nullptr;
  Must(KIVDocumentServices::Open(bolt.Path(), opened));
  Must(Switch(line.Root(), "EditMode"));
  // The part gets a view of its own beside the assembly, and that view holds it in the session.
  // The name "whole" hides the expected dump of the fixture here.
  const Shown whole(line.Root()), part(bolt.Root());
  Must(Switch(line.Root(), "VisuMode"));
  EXPECT_THAT(LoadedParts(), ElementsAre("Bolt"));
  EXPECT_EQ(part.Shapes(), "1 design, 0 cache");
  // The bolt stays loaded, so its four places in the two pumps remain design shapes. The two seals
  // and the motor go back to pictures.
  EXPECT_EQ(whole.Shapes(), "4 design, 3 cache");
  EXPECT_THAT(KeysIn<KIVIReporter>(), ElementsAre("ProductERR_934"));
}

TEST_F(Loading, WhatASubscriberOfALoadEventChangesCanBeUndone) {
  OpenWithCache();
  TestApplication application;
  const KIVIProductInSession_var shown = line.Find("Motor.1");
  KIVPrdLoadEventDispatcher_var dispatcher;
  Must(KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(&dispatcher.Out()));
  KIVEventSubscriber subscriber;
  // The subscriber takes away the active shape of the motor while the switch is still running, as
  // the empty name leaves it with none. The change must end up in the same undoable step as the
  // command around it.
  AddCallback(
      &subscriber, dispatcher->GetCallbackManager(), KIVPrdLoadEventDispatcher::END_CHGWORKMODE(),
      [&](auto...) { Must(shown->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/0)); });
  application.Do([&] { Must(Switch(line.Root(), "EditMode")); });

  KIVIPrdRepresentation_var active;
  // E_FAIL says that no representation is active, so the subscriber did run. After the undo the
  // same question succeeds.
  EXPECT_EQ(KIVIProductRep_var(shown)->GetActiveRep(active), E_FAIL);
  EXPECT_EQ(line.Document()->Undo(), S_OK);
  EXPECT_EQ(KIVIProductRep_var(shown)->GetActiveRep(active), S_OK);
}

TEST_F(Loading, AHundredRoundsDoNotGrowTheMemory) {
  OpenWithCache();
  TestApplication application;
  const Shown view(line.Root());
  // Adds what malloc has handed out to what the slabs hold, since memory of the slabs alone would
  // not tell of a leak in ordinary allocations, nor the other way round.
  const auto heapAfter = [&](int rounds) {
    while (rounds-- > 0) {
      application.Do([&] { Must(Switch(line.Root(), "EditMode")); });
      application.Do([&] { Must(Switch(line.Root(), "VisuMode")); });
    }
    return mallinfo2().uordblks + KIVSlabs::BytesInUse();
  };
  // Ten rounds come first, so that caches and tables that fill only once are already counted. The
  // hundred rounds after them may add less than 100,000 bytes, which is under 1,000 a round.
  const std::size_t before = heapAfter(10);
  EXPECT_LT(heapAfter(100), before + 100'000);  // The allocator's caches count as used.
}

// Each place that is drawn costs, and a plant may have a million.
TEST_F(Loading, DrawsEachPlaceOnceAndNothingThatWasThereBefore) {
  Open();
  const Shown view(line.Root());
  TestApplication application;
  int drawn = 0;
  KIVEventSubscriber subscriber;
  AddCallback(&subscriber, KIVPrdGetRootEventDispatcher(), "KIVPrdProductAddedNotification",
              [&](auto...) { ++drawn; });
  KIVIProduct_var pump = line.Find("Pump.1");
  const auto load = [&] { Must(KIVPrdLoadServices::Load(pump)); };
  // Everything is loaded and drawn already, so this load must not announce a single component.
  application.Do(load);
  EXPECT_EQ(drawn, 0);
  // The two ways of bringing the parts back are lambdas of different types, so they are wrapped in
  // std::function to share one list.
  for (const std::function<void()>& bringBack :
       {std::function<void()>(load),
        std::function<void()>([&] { Must(Switch(pump, "EditMode")); })}) {
    application.Do([&] { Must(Switch(pump, "VisuMode")); });
    EXPECT_EQ(view.Shapes(), "1 design, 0 cache");
    // Set back after the unloading, so that only the notifications of the way back are counted.
    drawn = 0;
    application.Do(bringBack);
    EXPECT_EQ(drawn, 6) << "three parts in two pumps";
    EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
  }
}

TEST_F(Loading, WhatWasUnloadedIsNotLoadedByAnotherOpen) {
  OpenWithCache();
  Must(Switch(line.Root(), "EditMode"));
  Must(Switch(line.Root(), "VisuMode"));
  // Bolt and seal have been loaded and unloaded once. Loading the motor alone afterwards must not
  // bring them back.
  Must(Switch(line.Find("Motor.1"), "EditMode"));
  EXPECT_THAT(LoadedParts(), ElementsAre("Motor"));

  // Removing the assembly takes along the motor that was loaded for it, so no part is left in the
  // session.
  Must(KIVDocumentServices::Remove(line.Document()));
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

TEST_F(Loading, PartsWithUnsavedChangesOrALockStay) {
  OpenWithCache();
  Must(Switch(line.Root(), "EditMode"));
  // The bolt now has an unsaved change and the seal is locked, which are two separate reasons to
  // stay. The motor has neither and is unloaded.
  bolt.AddBox(4, 4, 4);
  const KIVDocumentLock lock(seal.Document());

  EXPECT_EQ(Switch(line.Root(), "VisuMode"), S_OK);
  EXPECT_THAT(LoadedParts(), ElementsAre("Bolt", "Seal"));
  // One message for each reason: 908 for the unsaved change and 934 for the lock. The switch
  // itself still returns S_OK.
  EXPECT_THAT(KeysIn<KIVIReporter>(), ElementsAre("ProductERR_908", "ProductERR_934"));
  // A part that stays must also keep its link to the undo of its assembly.
  EXPECT_TRUE(pump.Document()->IsDocForUndo(seal.Document()));
}

TEST_F(Loading, AMissingOrDamagedDocumentIsPassedOver) {
  OpenWithCache();
  const Shown view(line.Root());
  // The bolt has no file at all, while the seal has one that cannot be read as a document. Both
  // failures are skipped, and the motor is still loaded and switched.
  std::filesystem::remove(bolt.Path().ConvertToChar());
  folder.Write("Seal.KIVPart", "no document");

  EXPECT_EQ(Switch(line.Root(), "EditMode"), S_OK);
  EXPECT_THAT(LoadedParts(), ElementsAre("Motor"));
  EXPECT_EQ(ModeOf(line.Find("Motor.1")), "EditMode");
}

TEST_F(Loading, MemoryControlStopsAChangeAndLeavesTheSessionUsable) {
  OpenWithCache();
  const Shown view(line.Root());
  const int active = 1;
  // Turns the memory check on before the first controlled change.
  KIVSettingRepository::GetRepository("MemoryWarning")->StoreSetting("Activation", &active);
  const struct {
    const char* what;
    float atFirst, forEachPart;
    std::size_t loaded;
    const char* error;
  } cases[] = {
      {"short from the start", 81, 0, 0, "ProductERR_2221"},
      {"short after two parts, too short to draw them", 10, 40, 2, "ProductERR_2223"},
      {"enough", 10, 1, 3, "no failure"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The probe counts the loaded parts whenever it is called, so the reported use rises while the
    // change is under way.
    KIVSetMemoryProbe([&] { return c.atFirst + c.forEachPart * LoadedParts().size(); });
    const HRESULT result =
        KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl("EditMode", line.Root());
    EXPECT_EQ(result, c.loaded == 3 ? S_OK : E_OUTOFMEMORY);
    EXPECT_EQ(ErrorKeyOf(result), c.error);
    EXPECT_EQ(LoadedParts().size(), c.loaded);
    // After a stopped change the ordinary switch has to unload what was already loaded and bring
    // back all seven pictures. This also gives the next case a clean start.
    EXPECT_EQ(Switch(line.Root(), "VisuMode"), S_OK);
    EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
  }

  // All parts are loaded here before memory becomes short. The step to design mode would only have
  // to draw them, yet it is refused, and the picture of the motor must still be there.
  Must(Switch(line.Root(), "ProdMode"));
  KIVSetMemoryProbe([] { return 81.f; });
  EXPECT_EQ(KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl("EditMode", line.Root()),
            E_OUTOFMEMORY);
  EXPECT_TRUE(PrdHasKeptPicture(line.Find("Motor.1"))) << "drawing the part takes memory";
}

TEST_F(Loading, AFilterChoosesWhatIsLoadedForOneChange) {
  OpenWithCache();
  // Both seals are named Seal.1 and share one part, so accepting that name loads the seal and
  // nothing else.
  const auto onlySeals = [](const KIVIProduct_var& product) -> unsigned char {
    return NameOf(product) == "Seal.1";
  };
  Must(KIVPrdNewWorkModeServices::SelectivelyChangeWorkModeWithMemoryControl(
      "EditMode", line.Root(), onlySeals));
  EXPECT_THAT(LoadedParts(), ElementsAre("Seal"));
  // The filter belongs to the one call it was passed to. This switch has none and loads the bolt
  // and the motor that were left out.
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(line.Dump(), whole);
}

TEST_F(Loading, AComponentIsUnloadedAndLoadedAgain) {
  Open();
  const Shown view(line.Root());
  KIVIProduct_var first = line.Find("Pump.1");
  // Unloads once through the component and once through the document that the unload filter names
  // for it. Both ways must give the same result.
  for (const bool byTheUser : {false, true}) {
    SCOPED_TRACE(byTheUser);
    KIVDocument* document = nullptr;
    Must(KIVIFmuUnloadFilter_var(first)->GetDocumentToUnload(nullptr, document));
    EXPECT_EQ(byTheUser ? KIVDocumentServices::Unload({document})
                        : KIVPrdLoadServices::Unload(first, nullptr),
              S_OK);
    // The two pumps share one document, so both become unresolved although only Pump.1 was named.
    // Their names and the place at 10 0 0 belong to the line and remain. Bolt and seal go with the
    // pump.
    EXPECT_EQ(line.Dump(), "Line\n  Pump.1 unresolved\n  Pump.2 at 10 0 0 unresolved\n  Motor.1\n");
    EXPECT_THAT(LoadedParts(), ElementsAre("Motor"));
    EXPECT_EQ(view.Shapes(), "1 design, 0 cache");

    // Loading through Pump.1 also resolves Pump.2, so all seven shapes return. The new pump
    // document has to be joined to the undo of the line again.
    EXPECT_EQ(KIVPrdLoadServices::Load(first), S_OK);
    EXPECT_EQ(line.Dump(), whole);
    EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
    EXPECT_TRUE(line.Document()->IsDocForUndo(pump.Document()));
  }
}

TEST_F(Loading, ALoadTellsWhenItTakesTheUndoAway) {
  Open();
  TestApplication application;
  KIVIProduct_var motor = line.Find("Motor.1");
  // Nothing has been done yet that could be undone, so this load has no reason for a message.
  Must(KIVPrdLoadServices::Load(motor));
  EXPECT_THAT(KeysIn<KIVIReporter>(), IsEmpty());
  // Two different positions, so that the second round is a real move again. Each load after a move
  // drops the undo and reports it once.
  for (const int x : {1, 2}) {
    application.Do([&] { Place(motor, x, 2, 3); });
    Must(KIVPrdLoadServices::Load(motor));
  }
  EXPECT_THAT(KeysIn<KIVIReporter>(), ElementsAre("ProductERR_935", "ProductERR_935"));
  // S_FALSE means that no step was left to undo.
  EXPECT_EQ(line.Document()->Undo(), S_FALSE);
}

TEST_F(Loading, AnUnloadedAssemblyComesWhenItIsMadeFlexibleOrRigidOrPassesItsPlacesOn) {
  Open();
  const KIVIBlockMovable_var second = line.Find("Pump.2");
  // Asks for the document at the time of the call, since each reload puts a new one in place of
  // the last.
  const auto unload = [&] { Must(KIVDocumentServices::Unload({pump.Document()})); };
  unload();
  second->MakeSoftAssembly(nullptr);
  EXPECT_TRUE(second->IsSoft());
  Place(line.Find("Pump.2/Bolt.1"), 0, 0, 9);
  // The move is saved first, so that no unsaved change keeps the pump in the session when it is
  // unloaded next.
  line.Save(folder);
  unload();
  second->PropagatePosition();
  // The bolt was moved only in the flexible Pump.2. The position 0 0 9 must now be in the pump
  // itself, which had to be loaded to receive it.
  EXPECT_EQ(Dump(pump.Find("Bolt.1")), "Bolt.1 at 0 0 9\n");
  // Puts the bolt back in the pump, so that the line equals the expected dump once Pump.2 is rigid
  // again.
  Place(pump.Find("Bolt.1"), 0, 0, 0);
  line.Save(folder);
  unload();
  second->MakeRigidAssembly(nullptr);
  EXPECT_FALSE(second->IsSoft());
  EXPECT_EQ(line.Dump(), whole);

  line.Save(folder);
  unload();
  // With its file gone the pump cannot be loaded. The call has no result to carry the failure, so
  // it is told through the reporter.
  std::filesystem::remove(KIVToPath(pump.Path()));
  second->MakeSoftAssembly(nullptr);
  EXPECT_THAT(KeysIn<KIVIReporter>(), ElementsAre("ProductERR_806"));
}

TEST_F(Loading, ComponentsThatWereMadeInTheirAssemblyAreNoReasonToRefuseIt) {
  Open();
  pump.Add(pump.Root(), "Frame");
  line.Add(line.Root(), "Base");
  line.Save(folder);
  // The expected dump is taken again, because the two new components belong to it from here on.
  whole = line.Dump();
  KIVIProduct_var first = line.Find("Pump.1"), root = line.Root();
  Must(KIVPrdLoadServices::Unload(first, nullptr));
  EXPECT_EQ(KIVPrdLoadServices::Load(first), S_OK);
  EXPECT_EQ(line.Dump(), whole);
  EXPECT_EQ(KIVPrdLoadServices::Load(root), S_OK);
  EXPECT_EQ(line.Dump(), whole);
}

// Runs its tests with the environment variable set from the parameter. The member is made after
// the bases and lives until the fixture is destroyed, so the value holds for the whole test body.
struct UnloadedAssembly : Loading, testing::WithParamInterface<const char*> {
  const ScopedEnv keptUnloaded{"VisuModeKIVProduct", GetParam()};
};
INSTANTIATE_TEST_SUITE_P(KeptSo, UnloadedAssembly, testing::Values(nullptr, "1"),
                         [](const auto& test) { return test.param ? "OnPurpose" : "ByNobody"; });

TEST_P(UnloadedAssembly, ComesBackInDesignMode) {
  for (const bool isCached : {false, true}) {
    SCOPED_TRACE(isCached);
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(isCached);
    Open();
    const Shown view(line.Root());
    // Unloads first by a change of mode and then by unloading the pump document alone. After
    // either, design mode on the root has to restore the tree, the shapes and the modes, with and
    // without the cache.
    for (const bool byMode : {true, false}) {
      Must(byMode ? Switch(line.Root(), "VisuMode")
                  : KIVDocumentServices::Unload({pump.Document()}));
      EXPECT_EQ(Switch(line.Root(), "EditMode"), S_OK);
      EXPECT_EQ(line.Dump(), whole);
      EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
      EXPECT_EQ(ModeOf(line.Find("Pump.2/Seal.1")), "EditMode");
    }
    CloseAllDocuments();
  }
}

TEST_F(Loading, AChangeToProductModeLeavesOthersInDesignMode) {
  Open();
  const KIVUnicodeString frame = folder.File("Frame.KIVShape");
  ASSERT_TRUE(NewShapeDocument(frame));
  // Seal and motor refer to the same shape document, which could wrongly carry a change of mode
  // from one to the other.
  for (const TestPart* part : {&seal, &motor}) {
    ASSERT_EQ(part->Root()->AddShapeRepresentation("KIVShape", frame, "Frame"), 1);
  }
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  KIVIProduct_var first = line.Find("Pump.1");
  Must(KIVPrdLoadServices::Unload(first, nullptr));
  // The seal is opened by itself while the pump is unloaded, so it is in design mode before its
  // assembly returns.
  TestAssembly::Open(seal.Path());
  KIVDocument* shape = nullptr;
  Must(KIVDocumentServices::Open(frame, shape));

  Must(Switch(line.Find("Motor.1"), "ProdMode"));
  EXPECT_EQ(ModeOf(line.Find("Motor.1")), "ProdMode");
  EXPECT_EQ(ModeOf(seal.Root()), "EditMode") << "it shows the same frame";
  // The pump is still unloaded, so this switch has to load it first. The bolt arrives with it and
  // takes product mode, while the seal that was already open keeps design mode.
  Must(Switch(line.Find("Pump.1"), "ProdMode"));
  EXPECT_EQ(ModeOf(line.Find("Pump.1/Bolt.1")), "ProdMode");
  EXPECT_EQ(ModeOf(seal.Root()), "EditMode") << "it was there before its assembly";
}

TEST_F(Loading, APartThatAChangeUnloadedWithoutTheCacheIsShownWhenItIsOpened) {
  Open();
  const Shown view(line.Root());
  // Without the cache there are no pictures to fall back on, so unloading the parts leaves the
  // view empty.
  Must(Switch(line.Root(), "VisuMode"));
  EXPECT_EQ(view.Shapes(), "0 design, 0 cache");
  KIVDocument* opened = nullptr;
  Must(KIVDocumentServices::Open(folder.File("Motor.KIVPart"), opened));
  // Opening the motor by itself must connect it to its place in the line and draw it there. The
  // other six places stay empty.
  EXPECT_EQ(view.Shapes(), "1 design, 0 cache");
}

TEST_F(Loading, AHiddenComponentStaysSoWhenItsPartIsLoadedAgain) {
  Open();
  TestApplication application;
  const Shown view(line.Root());
  const KIVIProductInSession_var hidden = line.Find("Pump.1/Bolt.1");
  for (const bool persist : {false, true}) {
    SCOPED_TRACE(persist);
    Must(hidden->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, persist));
    // Saved here, so that the check for unsaved changes at the end of the pass sees only what
    // loading and unloading did.
    line.Save(folder);
    // The load goes through the bolt of the other pump. Both pumps use the same part, so the
    // hidden Bolt.1 is reached as well and must stay hidden: 6 of 7 shapes.
    KIVIProduct_var other = line.Find("Pump.2/Bolt.1");
    Must(KIVPrdLoadServices::Load(other));
    EXPECT_EQ(view.Shapes(), "6 design, 0 cache");
    Must(KIVPrdLoadServices::Unload(other, nullptr));
    Must(KIVPrdLoadServices::Load(other));
    EXPECT_EQ(view.Shapes(), "6 design, 0 cache");
    EXPECT_FALSE(line.Document()->GetDirty());
  }
}

TEST_F(Loading, AComponentThatWasHiddenOnceIsThereAgainWithItsPart) {
  Open();
  TestApplication application;
  const Shown view(line.Root());
  KIVIProduct_var component = line.Find("Motor.1");
  // Hides the default shape and shows it again. A trace of the hiding that was left behind would
  // keep the motor away after the reload, and the count would be 6.
  Must(KIVIAProduct_var(component)->DeactivateDefaultShape());
  Must(KIVIPrd3DVisuRepresentations_var(component)->ActivateRepLink("Default", 0));
  Must(KIVPrdLoadServices::Unload(component, nullptr));
  Must(KIVPrdLoadServices::Load(component));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
}

TEST_F(Loading, TheFirstMoveOfAComponentIsKeptAlthoughItsPartIsNotLoaded) {
  TestApplication application;
  // Moves a component in one command, checks that undo restores the earlier tree, and redoes the
  // move so that it is still there for the checks that follow.
  const auto move = [&](const char* component) {
    const std::string before = line.Dump();
    application.Do([&] { Place(line.Find(component), 0, 0, 7); });
    line.Undo();
    EXPECT_EQ(line.Dump(), before);
    line.Redo();
  };
  OpenWithCache();
  KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  move("Pump.2/Seal.1");
  EXPECT_THAT(LoadedParts(), IsEmpty());

  // In the second half the motor is neither loaded nor drawn: the cache is off and its file is
  // away when the line is opened again.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  std::filesystem::rename(folder.Path() / "Motor.KIVPart", folder.Path() / "away");
  line.Reopen(folder);
  move("Motor.1");
  std::filesystem::rename(folder.Path() / "away", folder.Path() / "Motor.KIVPart");
  TestAssembly::Open(motor.Path());
  // The part arrives after the move, and its arrival must not put the motor back to its old place.
  EXPECT_THAT(line.Dump(), testing::EndsWith("Motor.1 at 0 0 7\n"));

  line.Reopen(folder);
  // The seal is moved only under the flexible Pump.2. Pump.1 still shows the position from the
  // shared pump.
  EXPECT_EQ(line.Dump(),
            "Line\n  Pump.1\n    Bolt.1\n    Bolt.2 at 0 5 0\n    Seal.1\n"
            "  Pump.2 at 10 0 0 flexible\n    Bolt.1\n    Bolt.2 at 0 5 0\n    Seal.1 at 0 0 7\n"
            "  Motor.1 at 0 0 7\n");
}

TEST_F(Loading, ALookAtAPartThatWasMovedWhileOnlyShownEditsNoAssembly) {
  TestApplication application;
  OpenWithCache();
  application.Do([&] {
    // The seal gets one position in the pump and another in the flexible Pump.2, both while its
    // part is not loaded. Opening the part later meets both and must not write to either assembly.
    Place(pump.Find("Seal.1"), 0, 0, 3);
    KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
    Place(line.Find("Pump.2/Seal.1"), 0, 0, 7);
  });
  line.Reopen(folder);
  EXPECT_THAT(LoadedParts(), IsEmpty());
  KIVDocument* opened = nullptr;
  Must(KIVDocumentServices::Open(folder.File("Seal.KIVPart"), opened));
  EXPECT_FALSE(line.Document()->GetDirty() || pump.Document()->GetDirty());
}

TEST_F(Loading, AWarmStartUnloadsWhatTheCrashedSessionHadUnloaded) {
  const KIVUnicodeString file = line.Path(), log = folder.File("log");
  // The other process unloads the pump with the log running and ends without closing its
  // documents. The log is then all that tells of the unload.
  ASSERT_TRUE(InNewProcess([&] {
    KIVOmbAutoSaveManager::Start(log);
    KIVIProduct_var first = TestAssembly::Open(file).Find("Pump.1");
    Must(KIVPrdLoadServices::Unload(first, nullptr));
    EXPECT_TRUE(KIVOmbAutoSaveManager::GetAutoSaveManager()->IsRegisterActive());
  }));
  Open();
  // Started with the log of the other process after the same line has been opened, it repeats the
  // unload, and both pumps become unresolved.
  KIVOmbAutoSaveManager::Start(log);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1 unresolved\n  Pump.2 at 10 0 0 unresolved\n  Motor.1\n");
}

TEST_F(Loading, ARefusedUnloadChangesNothing) {
  Open();
  const Shown view(line.Root());
  const KIVDocumentLock lock(pump.Document());
  KIVIProduct_var first = line.Find("Pump.1");
  // The refusal comes back as the result of the call, and the view and the undo link must be as
  // before.
  EXPECT_EQ(ErrorKeyOf(KIVPrdLoadServices::Unload(first, nullptr)), "ProductERR_934");
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
  EXPECT_TRUE(line.Document()->IsDocForUndo(pump.Document()));
}

TEST_F(Loading, WithTheCacheOnALoadBringsThePartsToProductMode) {
  OpenWithCache();
  KIVIProduct_var first = line.Find("Pump.1"), hidden = line.Find("Motor.1");
  EXPECT_EQ(KIVPrdLoadVisualizedProduct(hidden), E_FAIL);
  Must(KIVPrdLoadServices::Unload(first, nullptr));

  // An open with the cache leaves the parts unloaded, but an explicit load of the pump brings bolt
  // and seal in, in product mode. The motor is not part of the request and stays out.
  EXPECT_EQ(KIVPrdLoadServices::Load(first), S_OK);
  EXPECT_THAT(LoadedParts(), ElementsAre("Bolt", "Seal"));
  EXPECT_EQ(ModeOf(line.Find("Pump.2/Seal.1")), "ProdMode");
}

TEST_F(Loading, AComponentThatContainsItsAssemblyIsRefusedOnceAndStaysForItsUser) {
  // While the pump is out of reach, the line does not know that the pump now holds it.
  Open();
  KIVIProduct_var first = line.Find("Pump.1");
  Must(KIVPrdLoadServices::Unload(first, nullptr));
  // The text of the line is kept from before its pumps are removed. Without them the line can be
  // added to the pump, and writing the old text back afterwards makes the two files contain each
  // other.
  const std::string lineFile = folder.Read("Line.KIVProduct");
  TestAssembly::Remove(line.Find("Pump.1"));
  TestAssembly::Remove(line.Find("Pump.2"));
  TestAssembly::Open(pump.Path());
  pump.Add(pump.Root(), line);
  // Only the pump is saved. The line without its pumps exists in memory alone and is dropped by
  // the closing.
  Must(KIVDocumentServices::Save(pump.Document()));
  CloseAllDocuments();
  folder.Write("Line.KIVProduct", lineFile);

  const std::string forChanges = "ProductERR_908", forItsWindow = "ProductERR_934";
  // Without a reason to stay, the refused pump is closed again. With an unsaved change or a window
  // of its own it remains open, and the matching message is reported once.
  for (const std::string& reason : {std::string(), forChanges, forItsWindow}) {
    SCOPED_TRACE(reason);
    const bool stays = !reason.empty();
    Open();
    // Drops the errors gathered by the open, so that the list below holds only what the load adds.
    KIVISaveLoadError_var(KIVSession::GetPtrSession())->Clear();
    first = line.Find("Pump.1");
    KIVPrdLoadServices::ForceRefLoad(KIVISpecObject_var(first));
    ASSERT_TRUE(first->GetReferenceProduct());
    pump.Document()->SetDirty(reason == forChanges);
    std::optional<Shown> window;
    if (reason == forItsWindow) window.emplace(pump.Root());

    EXPECT_EQ(KIVPrdLoadServices::Load(first), S_OK);
    EXPECT_THAT(KeysIn<KIVISaveLoadError>(), ElementsAre("ProductERR_907"));
    EXPECT_EQ(pump.Document() != nullptr, stays);
    EXPECT_EQ(std::ranges::count(KeysIn<KIVIReporter>(), reason), stays);
    // Each pump with its three parts and the line in it, which is not entered again.
    EXPECT_EQ(TakeList(line.Root()->GetAllChildren("KIVIProduct")).Size(), stays ? 11 : 3);
    CloseAllDocuments();
  }
}

TEST_F(Loading, AComponentHiddenWhileItsPartWasAwayIsBackAfterTheUndo) {
  Open();
  TestApplication application;
  const Shown view(line.Root());
  Must(KIVDocumentServices::Unload({seal.Document()}));
  const KIVIProductInSession_var hidden = line.Find("Pump.1/Seal.1");
  application.Do([&] {
    // Hides this one place while its part is away, so there is no shape to remove from the view.
    // The undo has to clear the stored choice as well, or the seal would stay hidden when the part
    // returns.
    Must(hidden->SetActiveShapeRep("", /*redraw=*/1, /*allInstances=*/0, KIVRep3D, 1,
                                   /*persist=*/1));
  });
  line.Undo();
  KIVIProduct_var other = line.Find("Pump.2/Seal.1");
  Must(KIVPrdLoadServices::Load(other));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
}

TEST_F(Loading, AnAdditionIsAnnouncedOnceAndGetsItsVisualizationFile) {
  OpenWithCache();
  // Opened only to learn where the picture of the motor is stored, before the documents are closed
  // and the path is blocked.
  KIVDocument* const drawn = KIVVisualizationFile::Open(IdOf(motor.Path()));
  const std::filesystem::path file = KIVToPath(drawn->StorageName());
  CloseAllDocuments();
  std::filesystem::remove(file);
  std::filesystem::create_directory(file);  // so that the open cannot make it, and loads the part
  Open();
  Must(KIVDocumentServices::Unload({motor.Document()}));
  const Shown view(line.Root());
  EXPECT_EQ(view.Shapes(), "0 design, 6 cache");
  // Removes the directory, so that the picture can now be written under this name.
  std::filesystem::remove(file);
  TestApplication application;
  const NotificationLog log;
  const KIVIPrdVisualizationMode_var cache = KIVPrdSettings::GetVisualizationMode();
  application.Do([&] {
    Must(KIVPrdPrivateServicesUI::VisualizeAfterAdd(line.Find("Motor.1")));
    Must(cache->FillCache({}));
  });
  // The addition and the filling of the cache both touch the motor, but the line may be announced
  // only once. The part must not stay loaded for its picture either.
  EXPECT_EQ(std::ranges::count(log.Lines(), "KIVPrdProductAddedNotification Line"), 1);
  EXPECT_FALSE(KIVPrdSettings::GetProgressBar());
  EXPECT_THAT(LoadedParts(), IsEmpty());
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
}

TEST_F(Loading, APartThatIsOpenedByItselfIsConnectedWhereverItWas) {
  const std::filesystem::path file = KIVToPath(motor.Path()), away = folder.Path() / "away";
  // The case with the cache stands last, because the cache would otherwise still be on for the two
  // cases that expect design shapes.
  for (const std::string was : {"missing", "closed by force", "drawn from the cache"}) {
    SCOPED_TRACE(was);
    if (was == "missing") {
      std::filesystem::rename(file, away);
      Open();
      // The file comes back only after the open, so the line starts with an unresolved motor.
      std::filesystem::rename(away, file);
    } else if (was == "closed by force") {
      Open();
      Must(KIVDocumentServices::Remove(motor.Document(), /*force=*/1));
    } else {
      OpenWithCache();
    }
    {
      // The view lives in a block of its own, so that it is gone before the documents are closed.
      const Shown view(line.Root());
      TestAssembly::Open(motor.Path());
      EXPECT_EQ(view.Shapes(), was.ends_with("cache") ? "1 design, 6 cache" : "7 design, 0 cache");
      EXPECT_TRUE(line.Document()->IsDocForUndo(motor.Document()));
      // A new component may not take the part number "Motor". The refusal shows that the motor
      // counts as a member of the line again, beyond being drawn in it.
      const KIVIPrdProperties_var other = line.Add(line.Root(), "Other")->GetReferenceProduct();
      EXPECT_EQ(other->CheckPartNumber("Motor"), E_FAIL);
    }
    CloseAllDocuments();
  }
}

}  // namespace
