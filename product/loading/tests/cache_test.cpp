// What the visualization cache shows of a part that is not loaded.

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <thread>
#include <utility>

#include "platform/command/KIVRecord.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/representation/KIVILinkToVisu.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/tests/Loading.h"
#include "product/model/PrdRoots.h"
#include "product/view/KIVAsmGraphAnd3DWindow.h"
#include "product/view/PrdViews.h"

namespace {

using testing::IsEmpty;

class Cache : public Loading {
 protected:
  static void Use(bool on) { KIVCacheSetting::CreateCacheSetting()->SetActivationMode(on); }

  // The files that the cache makes for a part lie beside it and begin with its full file name and
  // a dot, such as "Motor.KIVPart.". The dot keeps the part itself out. The order of the entries
  // is not defined, so callers that use at(0) count on one file, and at() throws if there is none.
  std::vector<std::filesystem::path> FilesOf(const TestPart& part) const {
    const std::string start = KIVToPath(part.Path()).filename().string() + ".";
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
      if (entry.path().filename().string().starts_with(start)) files.push_back(entry.path());
    }
    return files;
  }
};

TEST_F(Cache, AnOpenMakesTheFilesThatAreMissingOrOutdated) {
  Use(true);
  Open();
  EXPECT_EQ(Shown(line.Root()).Shapes(), "0 design, 7 cache");
  EXPECT_THAT(LoadedParts(), IsEmpty());
  CloseAllDocuments();

  Use(false);
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  // The new box makes the saved picture outdated. It is also marked as not up to date, so that the
  // load at the end meets a part with an update still to do, which must not make the line dirty.
  motor.AddBox(9, 9, 9)->SetUpToDate(0);
  Must(KIVDocumentServices::Save(part));
  CloseAllDocuments();

  Use(true);
  Open();
  EXPECT_EQ(Shown(line.Root()).Shapes(), "0 design, 7 cache");
  EXPECT_THAT(LoadedParts(), IsEmpty());

  Must(Switch(line.Find("Motor.1"), "EditMode"));
  EXPECT_FALSE(line.Document()->GetDirty()) << "by a load of a part that waits for an update";
}

TEST_F(Cache, AnOpenLoadsThePartWhoseFileCannotBeWrittenAndNamesItsFolder) {
  Use(true);
  Open();
  const std::filesystem::path picture = FilesOf(motor).at(0);
  CloseAllDocuments();
  std::filesystem::remove(picture);
  // A folder with something in it now has the name of the picture. It can be neither overwritten
  // as a file nor removed by a plain remove, so the motor has to be drawn from its document: 1
  // design shape and 6 from the cache.
  std::filesystem::create_directories(picture / "in the way");
  Open();
  EXPECT_EQ(Shown(line.Root()).Shapes(), "1 design, 6 cache");
  EXPECT_THAT(LoadedParts(), testing::ElementsAre("Motor"));
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  ASSERT_EQ(reporter->GetCount(), 1);
  EXPECT_THAT(reporter->GetError(1)->GetNLSMessage().ConvertToChar(),
              testing::HasSubstr("Parts in " + folder.Path().string()));
  {
    const Shown view(line.Root());
    Must(Switch(line.Root(), "EditMode"));
    Must(Switch(line.Root(), "VisuMode"));
    // The motor still has no picture to return to, so going back to VisuMode must keep it as a
    // design shape and not leave a gap.
    EXPECT_EQ(view.Shapes(), "1 design, 6 cache");
  }
  Must(KIVDocumentServices::Remove(line.Document()));
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

TEST_F(Cache, AnOpenTellsOnceOfEachPartThatItCannotShowAlsoInAProjectThatWasMoved) {
  const TemporaryFolder moved;
  // Copied while all files are there; the originals of the bolt and the seal go afterwards, so
  // that no search in the old folder can find them.
  std::filesystem::copy(folder.Path(), moved.Path());
  for (const char* const part : {"Bolt.KIVPart", "Seal.KIVPart"}) {
    std::filesystem::remove(folder.Path() / part);
  }
  std::filesystem::remove(moved.Path() / "Bolt.KIVPart");
  moved.Write("Seal.KIVPart", "of another program");
  std::filesystem::remove(moved.Path() / "Motor.KIVPart");  // The one of the original serves.
  Use(true);
  const TestAssembly opened = TestAssembly::Open(moved.File("Line.KIVProduct"));
  // The bolts would fill four places and the seals two, so only the motor is left of the seven
  // shapes.
  EXPECT_EQ(Shown(opened.Root()).Shapes(), "0 design, 1 cache");
  // Each key appears once, although the bolt and the seal are each used in several places.
  EXPECT_THAT(KeysIn<KIVISaveLoadError>(),
              testing::UnorderedElementsAre("ERR_2001", "ERR_2003", "ERR_2008"));
}

TEST_F(Cache, AnExportHasAllPartsOrFails) {
  Use(true);
  Open();
  const std::filesystem::path picture = FilesOf(motor).at(0);
  const auto write = [&] {
    return KIVDocumentServices::SaveAs(line.Document(), folder.File("line.wrl"), "wrl");
  };
  // The picture goes while the line is open, so the export has to get the motor's shape anew. The
  // text "DEF Motor_1" in the result proves that the motor is in it.
  std::filesystem::remove(picture);
  EXPECT_EQ(write(), S_OK);
  EXPECT_NE(folder.Read("line.wrl").find("DEF Motor_1"), std::string::npos);

  std::filesystem::remove(picture);
  std::filesystem::create_directory(
      picture);  // no file can be written there, so the part is loaded
  EXPECT_EQ(write(), S_OK);
  EXPECT_NE(folder.Read("line.wrl").find("DEF Motor_1"), std::string::npos);

  // With the motor unloaded and a folder still in the place of its picture, the export can only
  // get the shape from the part's file, and that is what gets damaged next.
  Must(KIVDocumentServices::Unload({motor.Document()}));
  std::string damaged = folder.Read("Motor.KIVPart");
  // Changes one bit of the last byte, so the file keeps its length and its beginning. The other
  // content is no part at all.
  damaged.back() ^= 1;
  // The file of the last good export must be gone, or the checks below could not tell that a
  // failed export writes none.
  std::filesystem::remove(folder.Path() / "line.wrl");
  for (const std::string& content : {damaged, std::string("of another program")}) {
    folder.Write("Motor.KIVPart", content);
    EXPECT_EQ(ErrorKeyOf(write()), "ProductERR_917");
    EXPECT_FALSE(std::filesystem::exists(folder.Path() / "line.wrl"));
  }
}

TEST_F(Cache, AComponentCanShowAnotherShapeOfAPartThatIsNotLoaded) {
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  const double size[] = {4, 5, 6};
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(motor.Container(), "Simple", size, box));
  ASSERT_EQ(motor.Root()->AddShapeRepresentation(KIVILinkableObject_var(box), "Simple"), 1);
  Must(KIVDocumentServices::Save(part));
  CloseAllDocuments();

  // Both functions are called with a KIVIProduct_var, which converts to the interface that each
  // one takes.
  const std::function<HRESULT(const KIVIProduct_var&)> ways[] = {
      [](const KIVIProductInSession_var& component) {
        return component->SetActiveShapeRep("Simple", 1, 0, KIVRep3D, 1, /*persist=*/1);
      },
      [](const KIVIPrd3DVisuRepresentations_var& component) {
        return component->ActivateRepLink("Simple", /*deactivateOthers=*/1);
      }};
  // Each way gets a fresh opening. The line is not saved in between, so the second way does not
  // start with the choice of the first.
  for (const auto& choose : ways) {
    Use(true);
    Open();
    const KIVIProductInSession_var component = line.Find("Motor.1");
    EXPECT_EQ(choose(component), S_OK);
    KIVUnicodeString shown;
    Must(component->GetActiveShapeName(shown));
    EXPECT_EQ(shown, "Simple");
    CloseAllDocuments();
  }
}

TEST_F(Cache, APictureShowsThePartAsItWasSavedLast) {
  OpenWithCache();
  const Shown view(line.Root());
  // Puts the whole line into the mode and returns the motor's part of the scene as text. A box has
  // six faces of two triangles each: 12 for the motor as built, and 24 once it has a second box.
  const auto motorIn = [&](const char* mode) {
    Must(Switch(line.Root(), mode));
    return std::string(KIVI3DGeoVisu_var(line.Find("Motor.1"))->GiveRep()->Print().ToUtf8());
  };
  // While a view shows the motor, it keeps its picture until a program asks which shape is active.
  // In "ProdMode" the scene reads the same before and after that.
  EXPECT_EQ(motorIn("VisuMode"), "Motor.1\n  KIVVirtualRep\n    cgr triangles(12)\n");
  EXPECT_EQ(motorIn("ProdMode"), "Motor.1\n  Shape 1\n    cgr triangles(12)\n");
  // The scene text is the same before and after the question for the active shape, so the virtual
  // rep is checked directly: it is there before and gone after.
  EXPECT_TRUE(PrdGetVirtualRep(line.Find("Motor.1")));
  KIVILinkableObject_var shape;
  Must(KIVIProductInSession_var(line.Find("Motor.1"))->GetActiveShapeRep(shape));
  EXPECT_EQ(shape->GetDocument(), motor.Document());
  EXPECT_EQ(motorIn("ProdMode"), "Motor.1\n  Shape 1\n    cgr triangles(12)\n");
  EXPECT_FALSE(PrdGetVirtualRep(line.Find("Motor.1")));
  motor.AddBox(9, 9, 9);
  KIVVisPropertiesValues red;
  red.SetValue(KIVVisColor, 0xFF0000);
  Must(KIVIVisProperties_var(motor.Root())->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
  Must(KIVDocumentServices::Save(motor.Document()));
  // In both modes the picture must have the new box. VisuMode comes last, so the picture is also
  // right after the part has been let go.
  for (const char* mode : {"ProdMode", "VisuMode"}) {
    const std::string picture = motorIn(mode);
    EXPECT_NE(picture.find("cgr triangles(24)"), std::string::npos) << mode << picture;
  }
  EXPECT_TRUE(motorIn("VisuMode").starts_with("Motor.1 color(FF0000)"));
}

TEST_F(Cache, APartThatSomebodyElseHasSavedIsDrawnAnewWhenItIsLoaded) {
  const std::string before = folder.Read("Motor.KIVPart");
  std::this_thread::sleep_for(std::chrono::seconds(1));  // so that the pictures have other names
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  motor.AddBox(9, 9, 9);
  Must(KIVDocumentServices::Save(part));
  CloseAllDocuments();
  const std::string after = folder.Read("Motor.KIVPart");

  // In the second round the new picture exists before the part is loaded; in the first it has
  // still to be made.
  for (const bool isPictureMade : {false, true}) {  // as for another assembly with the part
    folder.Write("Motor.KIVPart", before);
    OpenWithCache();
    const Shown view(line.Root());
    const auto picture = [&] {
      return KIVI3DGeoVisu_var(line.Find("Motor.1"))->GiveRep()->Print();
    };
    EXPECT_EQ(picture(), "Motor.1\n  KIVVirtualRep\n    cgr triangles(12)\n");
    folder.Write("Motor.KIVPart", after);
    // The time is set ahead of the clock, so the file differs in time from the one that was opened
    // even where the file system keeps coarse times.
    const auto later = std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1);
    std::filesystem::last_write_time(KIVToPath(motor.Path()), later);
    // Declared outside the condition, so that the link is held until after the switch of mode.
    KIVILinkToVisu_var made;
    if (isPictureMade) {
      Must(KIVPrdSettings::GetVisualizationMode()->GetVisuLink(IdOf(motor.Path()), made));
    }
    Must(Switch(line.Root(), "ProdMode"));
    EXPECT_EQ(picture(), "Motor.1\n  Shape 1\n    cgr triangles(24)\n");
    CloseAllDocuments();
  }
}

TEST_F(Cache, APartThatSomebodyElseHasSavedIsInTheNextWindowToo) {
  Open();
  const KIVIProductRep_var reps(bolt.Root());
  // This is the motor's first shape, added to the bolt under the bolt's default name. The bolt now
  // depends on a second file, and below the times of both change.
  KIVILinkableObject_var shared(KIVShapeServices::ListShapes(motor.Document())[1]);
  Must(reps->AddShape(shared, "", "", reps->GetDefaultName(), /*force=*/1));
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  const auto later = std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1);
  // Only the times change and not the contents, as when somebody has saved the parts again. The
  // window that follows must show all seven shapes without loading a part.
  for (const TestPart* part : {&bolt, &motor}) {
    std::filesystem::last_write_time(KIVToPath(part->Path()), later);
  }
  EXPECT_EQ(Shown(line.Root()).Shapes(), "0 design, 7 cache");
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

/// The classes of the objects that a pick in the middle of the component's picture leads to.
std::string PickedOn(const KIVIProduct_var& component) {
  // Builds the path that a pick would give: the rep of the father, the rep of the component, then
  // the first child of each bag down to a rep without children. Children count from 1. The
  // visualization manager turns this into the objects behind it.
  KIVPickPath pick;
  KIVRep* rep = KIVI3DGeoVisu_var(component->GetFatherProduct())->GiveRep();
  pick.AddRep(rep);
  for (rep = KIVI3DGeoVisu_var(component)->GiveRep(); rep;) {
    pick.AddRep(rep);
    const auto* const bag = dynamic_cast<KIV3DBagRep*>(rep);
    rep = bag && bag->GetNbChildren() > 0 ? bag->GetChild(1) : nullptr;
  }
  KIVPathElement path;
  Must(KIVVisManager::GetVisManager()->Decode(pick, path));
  std::string classes;
  for (const KIVBaseUnknown_var& element : path) classes += std::string(element->IsA()) + " ";
  return classes;
}

TEST_F(Cache, WhoAsksWhatAComponentShowsHearsOfThePartAsSoonAsThatIsLoaded) {
  // Each question is asked twice in ProdMode, once directly and once after ShapeActivated has been
  // called. Equal answers show that a caller need not know of that step. The return to VisuMode
  // then shows that the question does not keep the part in view.
  const struct {
    const char* question;
    std::function<std::string(const KIVIProduct_var& motor)> answer;
  } cases[] = {
      {"what is active",
       [](const KIVIProductRep_var& motor) {
         KIVIPrdRepresentation_var active;
         Must(motor->GetActiveRep(active));
         return std::string(active->GetImpl()->IsA());
       }},
      {"by which name",
       [](const KIVIProductRep_var& motor) {
         return std::string(motor->GetActiveName().ToUtf8());
       }},
      {"whether one is",
       [](const KIVIProductRep_var& motor) { return std::to_string(motor->IsActive("Shape 1")); }},
      {"all that are",
       [](const KIVIPrd3DVisuRepresentations_var& motor) {
         KIVListValKIVUnicodeString names;
         Must(motor->ListActiveRepLinksNames(names));
         return std::string(names[1].ToUtf8());
       }},
      {"their shapes",
       [](const KIVIPrd3DVisuRepresentations_var& motor) {
         KIVListValKIVBaseUnknown_var shapes;
         Must(motor->ListAccessibleShapes(shapes));
         return std::to_string(shapes.Size());
       }},
      {"what was picked", PickedOn},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.question);
    std::string answers[2];
    for (const bool isSettled : {false, true}) {
      OpenWithCache();
      const Shown view(line.Root());
      const KIVIProduct_var component = line.Find("Motor.1");
      Must(Switch(line.Root(), "ProdMode"));
      if (isSettled) (void)KIVIPrdActivation_var(component)->ShapeActivated();
      answers[isSettled] = c.answer(component);
      Must(Switch(line.Root(), "VisuMode"));
      EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
      CloseAllDocuments();
    }
    EXPECT_EQ(answers[false], answers[true]);
  }
}

TEST_F(Cache, AComponentTurnsToThePartAndBackForGoodAlsoInAScene) {
  // The scene is opened after the parts are loaded, before, or before with shapes chosen by hand.
  // The name decides the case: all but "afterwards" open it first, and the one that ends in
  // "choice" also sets shapes.
  for (const std::string when : {"afterwards", "before", "before, with a choice"}) {
    SCOPED_TRACE(when);
    const bool isOpenedBefore = when != "afterwards";
    OpenWithCache();
    const Shown view(line.Root());
    KIVITransientModel_var scene;
    const auto open = [&] { Must(KIVTransientModelServices::OpenScene(line.Root(), scene)); };
    if (isOpenedBefore) open();
    if (when.ends_with("choice")) {
      const KIVIProductInSession_var chosen = line.Find("Motor.1");
      for (const char* name : {"", "Default"}) {
        Must(chosen->SetActiveShapeRep(name, 1, 0, KIVRep3D, 1, /*persist=*/0));
      }
    }
    Must(Switch(line.Root(), "ProdMode"));
    if (!isOpenedBefore) open();
    const KIVIProductRep_var component(line.Find("Motor.1"));
    EXPECT_EQ(component->GetActiveName(), "Shape 1");
    // Letting go of the scene must not bring back what the component showed when the scene was
    // opened, so the name is asked before and after.
    scene = nullptr;
    EXPECT_EQ(component->GetActiveName(), "Shape 1");
    Must(Switch(line.Root(), "EditMode"));
    EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
    // The same in the other direction: the scene is opened while the design shapes are shown and
    // released after the return to VisuMode.
    open();
    Must(Switch(line.Root(), "VisuMode"));
    scene = nullptr;
    EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
    CloseAllDocuments();
  }
}

// In ProdMode the loaded parts are still drawn from cache shapes. The cache goes off before the
// switch to EditMode, and none of those shapes may remain beside the seven design ones.
TEST_F(Cache, DesignModeReplacesAllPicturesAlsoOnceTheCacheIsOff) {
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "ProdMode"));
  Use(false);
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
}

TEST_F(Cache, APartThatWasLetGoIsInTheNextWindowAlsoOnceTheCacheIsOff) {
  OpenWithCache();
  // The pump is loaded and let go while the cache is on. The window opened afterwards cannot rely
  // on pictures and must draw all parts from their documents.
  Must(Switch(line.Find("Pump.1"), "EditMode"));
  Must(Switch(line.Find("Pump.1"), "VisuMode"));
  Use(false);
  EXPECT_EQ(Shown(line.Root()).Shapes(), "7 design, 0 cache");
}

TEST_F(Cache, APartThatWasLetGoBeforeTheCacheWasSwitchedOnComesBackInAllPlaces) {
  Open();
  const Shown view(line.Root());
  const KIVIProduct_var component = line.Find("Pump.1/Bolt.1");
  Must(Switch(component, "VisuMode"));
  // The bolt is in four places, two in each of two pumps, and all of them lose their shape: 7 - 4
  // = 3. With the cache off, no picture takes their place.
  EXPECT_EQ(view.Shapes(), "3 design, 0 cache");
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  Must(Switch(component, "EditMode"));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
}

TEST_F(Cache, APartThatWasLetGoIsDrawnAgainAlsoWhenTheCacheWasOnMeanwhile) {
  Open();
  std::optional<Shown> view(line.Root());
  const KIVIProduct_var component = line.Find("Motor.1");
  Must(Switch(component, "VisuMode"));
  // The window is built again with the cache on and then with it off. The last one is like the
  // first after the motor was let go: 6 design shapes, with no picture left from the round
  // between.
  for (const bool isOn : {true, false}) {
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(isOn);
    view.reset();
    view.emplace(line.Root());
  }
  EXPECT_EQ(view->Shapes(), "6 design, 0 cache");
  Must(Switch(component, "EditMode"));
  EXPECT_EQ(view->Shapes(), "7 design, 0 cache");
}

TEST_F(Cache, APartThatAWindowHasMissedIsDrawnThereOnceTheCacheIsOnAgain) {
  OpenWithCache();
  std::optional<Shown> view(line.Root());
  Use(false);
  // The pump leaves and the window is rebuilt while the cache is off, so that window was never
  // told of pictures for it. Once the cache is on again, EditMode must still fill all seven
  // places.
  Must(Switch(line.Find("Pump.2"), "VisuMode"));
  view.reset();
  view.emplace(line.Root());
  Use(true);
  for (const char* const pump : {"Pump.1", "Pump.2"}) Must(Switch(line.Find(pump), "EditMode"));
  EXPECT_EQ(view->Shapes(), "7 design, 0 cache");
}

TEST_F(Cache, AnAssemblyThatIsConnectedAnewShowsEachPartInPlaceOfItsPicture) {
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "ProdMode"));
  const KIVIProductInSession_var assembly = line.Find("Pump.1");
  // Connects one pump again after its parts are loaded. If a part were added beside its picture,
  // the count would be above 7; if the picture went without the part, it would be below.
  assembly->ConnectAndVisualize(KIVNew<KIVPrdTotalNotification>(assembly), /*redraw=*/1,
                                /*allInstances=*/0);
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
}

TEST_F(Cache, AQuestionInTheMiddleOfAnUnloadLeavesNoHole) {
  // The part leaves in two ways, by a change of mode and by the unload of its document.
  const std::function<void()> unloads[] = {
      [&] { Must(Switch(line.Root(), "VisuMode")); },
      [&] { Must(KIVDocumentServices::Unload({motor.Document()})); },
  };
  for (const auto& unload : unloads) {
    OpenWithCache();
    const Shown view(line.Root());
    Must(Switch(line.Root(), "ProdMode"));
    const KIVIProductRep_var component(line.Find("Motor.1"));
    // The callback writes to "names" and asks "component", so both are declared before the
    // subscriber and outlive it.
    Texts names;
    KIVBaseUnknown subscriber;
    AddCallback(&subscriber, KIVSession::GetPtrSession(), KIVSession::UNLOAD,
                [&](auto...) { names.push_back(component->GetActiveName().ConvertToChar()); });
    unload();
    // Only the first answer is checked, the one from the unload itself. If there was no
    // notification, at() throws and the test fails.
    EXPECT_EQ(names.at(0), "Shape 1");
    EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
    CloseAllDocuments();
  }
}

TEST_F(Cache, AComponentThatWasHiddenWhenItsPartCameStaysOnViewWhenThatLeaves) {
  const std::function<void()> unloads[] = {
      [&] { Must(Switch(line.Root(), "VisuMode")); },
      [&] { Must(KIVDocumentServices::Unload({motor.Document()})); },
  };
  // Both modes that load the part are combined with both ways of unloading it, four cases in all.
  for (const char* mode : {"ProdMode", "EditMode"}) {
    for (const auto& unload : unloads) {
      OpenWithCache();
      const Shown view(line.Root());
      const KIVIProductInSession_var component = line.Find("Motor.1");
      const auto show = [&](const char* name) {
        Must(component->SetActiveShapeRep(name, 1, 0, KIVRep3D, 1, /*persist=*/0));
      };
      // The choice of shape changes before the part comes and again before it leaves. The view
      // must follow the last choice, so the motor is among the seven pictures.
      show("");
      Must(Switch(component, mode));
      show("Default");
      unload();
      EXPECT_EQ(view.Shapes(), "0 design, 7 cache") << mode;
      CloseAllDocuments();
    }
  }
}

// Outside a transaction, a load makes notifications only when somebody listens.
TEST_F(Cache, WhoListensHearsOfALoadTheSameInATransactionAndOutside) {
  OpenWithCache();
  const Shown view(line.Root());
  TestApplication application;
  // Loads, unloads one part by hand, asks for it again and returns to VisuMode. It ends in the
  // mode in which it began, so it can run a second time with the same effects.
  const auto comeAndGo = [&] {
    Must(Switch(line.Root(), "ProdMode"));
    Must(KIVDocumentServices::Unload({bolt.Document()}));
    KIVIProduct_var first = line.Find("Pump.1/Bolt.1");
    Must(KIVPrdLoadServices::Load(first));
    Must(Switch(line.Root(), "VisuMode"));
  };
  for (const char* event : {"KIVPrdSetWorkModeNotification", "KIVPrdProductAddedNotification",
                            "KIVPrdProductRemovedNotification", "KIVPrdEndDispatchNotification",
                            "KIVPrdGlobalNotification"}) {
    int heard = 0;
    KIVEventSubscriber subscriber;
    AddCallback(&subscriber, KIVPrdGetRootEventDispatcher(), event,
                [&](const char*, void*, KIVNotification* notification, void*, int) {
                  auto* const all = dynamic_cast<KIVPrdGlobalNotification*>(notification);
                  // A global notification bundles several and counts as many as it holds. The sums
                  // can then be compared whether the notifications came one by one or in a bundle.
                  heard += all ? all->GetListOfNotification()->Size() : 1;
                });
    application.Do(comeAndGo);
    // Takes the count and sets it back to 0 for the run outside the transaction.
    const int inTransaction = std::exchange(heard, 0);
    EXPECT_GT(inTransaction, 0) << event;
    comeAndGo();
    // An empty transaction, so that notifications delivered at the end of one are counted too.
    application.Do([] {});
    EXPECT_EQ(heard, inTransaction) << event;
  }
}

TEST_F(Cache, AnOpenReportsPartsOfOneNumberAlsoWhileTheyStayClosed) {
  // The motor and the pump are open while the plant is built from them and saved.
  Open();
  const TestAssembly frame("Frame"), plant("Plant");
  frame.Add(frame.Root(), motor);
  plant.Add(plant.Root(), frame);
  plant.Add(plant.Root(), pump);
  plant.Save(folder);
  CloseAllDocuments();
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  motor.Root()->SetPartNumber("Bolt");  // nobody sees that another part has it
  Must(KIVDocumentServices::Save(part));
  // The four cases are the cache off and on, each with the plant opened first or after its frame
  // and its pump. The last one has the cache on, which the check after the loop needs: it expects
  // that no part was loaded.
  for (const auto& [isCacheOn, isPlantLast] :
       {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
    SCOPED_TRACE(testing::Message() << isCacheOn << isPlantLast);
    CloseAllDocuments();
    Use(isCacheOn);
    const KIVIReporter_var reporter(KIVSession::GetPtrSession());
    reporter->Clear();
    for (const KIVUnicodeString& below : {frame.Path(), pump.Path()}) {
      if (isPlantLast) TestAssembly::Open(below);
    }
    TestAssembly::Open(plant.Path());
    // One report for the pair of files, though the pump uses the bolt twice. It names both files,
    // so a user can find them.
    ASSERT_EQ(reporter->GetCount(), 1);
    EXPECT_THAT(reporter->GetError(1)->GetNLSMessage().ConvertToChar(),
                testing::AllOf(testing::HasSubstr(bolt.Path().ConvertToChar()),
                               testing::HasSubstr(motor.Path().ConvertToChar())));
    CloseAllDocuments();
    {
      // With this variable set, the message is expected on the standard output. Its scope ends
      // with the block, so the openings that follow run without it.
      const ScopedEnv isPrinted("PS_DISABLE_PN_WARNING", "1");
      testing::internal::CaptureStdout();
      TestAssembly::Open(plant.Path());
      EXPECT_EQ(testing::internal::GetCapturedStdout(),
                "Bolt part number already exist. It must be unique in an assembly");
    }
    CloseAllDocuments();
    reporter->Clear();
    // During a replay there is nobody to read a warning, so the same opening must report nothing.
    const KIVScriptReplay nobodyIsThere;
    TestAssembly::Open(plant.Path());
    EXPECT_EQ(reporter->GetCount(), 0);
  }
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

// The new frame brings a Nut from another folder, with the same number as the Nut of the old
// frame. The two cannot be in one assembly, so the replacement works only if the old Nut leaves
// with it.
TEST_F(Cache, AnAssemblyMakesRoomForItsNextVersionWithPartsOfTheSameNumbers) {
  const TemporaryFolder later;
  const TestAssembly next("Frame");
  const TestPart newNut("Nut");
  next.Add(next.Root(), newNut);
  next.Save(later);
  CloseAllDocuments();
  Open();
  const TestPart nut("Nut");
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");  // in the file of the line
  line.Add(frame, nut);
  // A second instance of the same frame, Frame.2, which still uses the old Nut when only Frame.1
  // is replaced.
  line.Add(line.Root(), frame);
  line.Save(folder);
  CloseAllDocuments();

  OpenWithCache();
  TestAssembly::Open(next.Path());
  const auto replace = [&](short allInstances) {
    KIVIAProduct_var successor;
    return KIVIAProducts_var(line.Root())
        ->ReplaceProduct(KIVIAProduct_var(line.Find("Frame.1")), KIVIAProduct_var(next.Root()),
                         allInstances, successor.Out());
  };
  // Refused, as Frame.2 would keep the old Nut beside the new one. With -1 all instances are
  // replaced, the old Nut goes, and Frame.2/Nut.1 leads to the file in the other folder.
  const HRESULT refused = replace(0);  // the other frame stays
  EXPECT_THAT(KIVError::KIVGetLastError(refused)->GetNLSMessage().ConvertToChar(),
              testing::HasSubstr("The other one is in Nut.KIVPart"));
  Must(replace(-1));
  EXPECT_EQ(KIVPrdReferencePath(line.Find("Frame.2/Nut.1")), newNut.Path());
}

TEST_F(Cache, AnOpenComparesPartsThatStayClosedAlsoWithProductsInAnAssemblysFile) {
  Open();
  const TestAssembly frame("Frame"), plant("Plant");
  frame.Add(frame.Root(), motor);
  frame.Add(frame.Root(), "Rail");  // in the file of the frame
  plant.Add(plant.Root(), frame);
  plant.Save(folder);
  CloseAllDocuments();
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(motor.Path(), part));
  // Now the motor's file and a product inside the frame's file share the number "Rail". Only one
  // of the two is a part with a document of its own, so the report has to name the frame's file
  // for the other.
  motor.Root()->SetPartNumber("Rail");  // nobody sees that the frame has such a product
  Must(KIVDocumentServices::Save(part));
  CloseAllDocuments();
  Use(true);
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  reporter->Clear();
  TestAssembly::Open(plant.Path());
  ASSERT_EQ(reporter->GetCount(), 1);
  EXPECT_THAT(reporter->GetError(1)->GetNLSMessage().ConvertToChar(),
              testing::AllOf(testing::HasSubstr(frame.Path().ConvertToChar()),
                             testing::HasSubstr(motor.Path().ConvertToChar())));
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

TEST_F(Cache, AComponentWithAWindowOfItsOwnIsReplacedInAllWindows) {
  OpenWithCache();
  TestApplication application;
  const Shown whole(line.Root());
  // Held in a variable, since it is needed for its own window and again as the component to
  // replace.
  const KIVIProduct_var old = line.Find("Pump.1");
  const auto own = KIVAsmGraphAnd3DWindow_var::Adopt(
      CreateLWX(KIVIEditor_var(line.Document())->GetEditor(), "Pump", old, nullptr));
  // The pump is replaced by another instance of the same product while a second window shows the
  // old instance. The window on the whole line must still have seven pictures, with none missing
  // and none left of the old pump.
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(old->GetReferenceProduct()),
                              /*allInstances=*/0, successor.Out()));
  });
  EXPECT_EQ(whole.Shapes(), "0 design, 7 cache");
  own->DeleteWindow();
}

}  // namespace
