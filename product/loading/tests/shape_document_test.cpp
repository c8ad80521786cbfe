// Shapes in documents of their own, which come and go with the work mode.

#include <gmock/gmock.h>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/tree/KIVNavigBox.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/KIVPrdPrivateServicesUI.h"
#include "product/loading/tests/Loading.h"
#include "product/model/PrdBags.h"
#include "product/testing/ShapeDocument.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

/// A local product that shows a shape document.
class ShapeLoading : public Loading {
 protected:
  // Leaves the assembly with Frame.1 on disk and nothing in session, so that a test chooses
  // between Open and OpenWithCache itself. The member path is declared further down but is
  // initialised before this body runs.
  ShapeLoading() {
    Open();
    AddShowing(NewShapeDocument(path), "Frame");
    line.Save(folder);
    CloseAllDocuments();
  }

  /// Adds a local product to the line.
  KIVIProductRep_var AddShowing(KIVDocument* document, const char* name) {
    const KIVIProductRep_var bag = line.Add(line.Root(), name)->GetReferenceProduct();
    KIVILinkableObject_var shape(document);
    Must(bag->AddShape(shape, "", "", bag->GetDefaultName(), /*force=*/1));
    return bag;
  }

  // Looks among the documents in session and loads nothing. A null result is how the tests tell
  // that the shape document is not loaded.
  KIVDocument* Shape() const { return KIVDocumentServices::GetDocumentInSession(path); }

  const KIVUnicodeString path = folder.File("Frame.KIVShape");
};

/// The parameter tells whether the edits are saved or thrown away.
struct EditsOfAShape : ShapeLoading, testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(AreSaved, EditsOfAShape, testing::Bool());

// The motor gets the frame as a second shape, "Framed". While the frame has unsaved edits, asking
// twice for that picture gives the same document; once they are saved or dropped, it gives
// another.
TEST_P(EditsOfAShape, KeepItsRepresentationOutOfTheCacheOnlyWhileTheyLast) {
  Open();
  KIVILinkableObject_var frame(Shape());
  Must(KIVIProductRep_var(motor.Root())->AddShape(frame, "", "", "Framed", /*force=*/1));
  line.Save(folder);
  const KIVIDocId_var id = IdOf(motor.Path());
  CloseAllDocuments();

  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(path, document));
  const KIVISpecObject_var box(KIVShapeServices::ListShapes(document)[1]);
  const double size[] = {5, 5, 5};
  Must(KIVShapeServices::ResizeBox(box, size));
  // SeekInCache may produce the picture if there is none, and hands out its file name in an array
  // that the caller frees. The name is not needed, because the picture is opened by id and
  // representation.
  const auto makePicture = [&] {
    char* file = nullptr;
    Must(KIVPrdRepServices::SeekInCache(id, "cgr", file, /*produce=*/1, "", nullptr));
    delete[] file;
    return KIVVisualizationFile::Open(id, "Framed");
  };
  KIVDocument* const ofTheDefault = makePicture();
  EXPECT_EQ(makePicture(), ofTheDefault);
  Must(GetParam() ? KIVDocumentServices::Save(document) : KIVDocumentServices::Remove(document));
  EXPECT_NE(makePicture(), ofTheDefault);
}

TEST_F(ShapeLoading, APartIsDrawnAsItWasWhileAShapeOfItHasEditsOnTopOfSavedOnes) {
  Open();
  KIVILinkableObject_var frame(Shape());
  const KIVIProductRep_var bag(motor.Root());
  Must(bag->AddShape(frame, "", "", bag->GetDefaultName(), /*force=*/1));
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  // The eight are four bolts, two seals, the motor and Frame.1. The motor counts once, although
  // the frame now belongs to it too.
  EXPECT_EQ(Shown(line.Root()).Shapes(), "0 design, 8 cache");

  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(path, document));
  const KIVISpecObject_var box(KIVShapeServices::ListShapes(document)[1]);
  const double size[] = {5, 5, 5};
  Must(KIVShapeServices::ResizeBox(box, size));
  // Saving between the two resizes gives both kinds of change at once: the file is newer than the
  // pictures made above, and the document differs from its file.
  Must(KIVDocumentServices::Save(document));
  const double other[] = {6, 6, 6};
  Must(KIVShapeServices::ResizeBox(box, other));
  // The edited document is shown by Frame.1 and belongs to the motor too. If the motor were drawn
  // anew as well, the design count would be above 1.
  EXPECT_EQ(Shown(line.Root()).Shapes(), "1 design, 7 cache");
}

TEST_F(ShapeLoading, AShapeDocumentFollowsTheWorkMode) {
  OpenWithCache();
  const Shown view(line.Root());
  const auto expectMask = [&](const char* mask) {
    KIVNavigBox tree;
    tree.AddRoot(line.Find("Frame.1"));
    EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr(mask));
  };
  EXPECT_FALSE(Shape());
  expectMask("I_HasRepresentations");
  Must(Switch(line.Find("Frame.1"), "EditMode"));
  ASSERT_TRUE(Shape());
  EXPECT_EQ(view.Shapes(), "1 design, 7 cache");

  // The flag stands for unsaved work. The switch to "VisuMode" still succeeds but has to leave the
  // document in session, or the work would be lost. With the flag cleared, the same switch unloads
  // it.
  Shape()->SetDirty(1);
  Must(Switch(line.Root(), "VisuMode"));
  ASSERT_TRUE(Shape());
  Shape()->SetDirty(0);
  Must(Switch(line.Root(), "VisuMode"));
  EXPECT_FALSE(Shape());
  EXPECT_EQ(view.Shapes(), "0 design, 8 cache");
  Must(KIVIAProduct_var(line.Find("Frame.1"))->DeactivateDefaultShape());
  expectMask("I_InactiveRep");
  Must(KIVIAProduct_var(line.Find("Frame.1"))->ActivateDefaultShape());
  Must(Switch(line.Find("Frame.1"), "EditMode"));
  EXPECT_EQ(view.Shapes(), "1 design, 7 cache");
}

TEST_F(ShapeLoading, AShapeInsideTheAssemblyIsNotUnloadedWithThatAssembly) {
  Open();
  const KIVIProduct_var plate = line.Add(line.Root(), "Plate");
  const double size[] = {1, 1, 1};
  KIVISpecObject_var box;
  // The box is made in the container of the line itself, so the document of this shape is the
  // assembly. Unloading it with the plate would close the line, hence the call below has to fail.
  Must(KIVShapeServices::MakeBox(line.Container(), "Box", size, box));
  plate->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
  line.Save(folder);
  KIVIProduct_var component = plate;
  EXPECT_TRUE(FAILED(KIVPrdLoadServices::Unload(component, nullptr)));
  ASSERT_TRUE(line.Document());
  EXPECT_TRUE(line.Find("Plate.1"));
}

TEST_F(ShapeLoading, AShapeDocumentFollowsTheWorkModeOffViewToo) {
  OpenWithCache();
  // No view exists during the switches, so the loading cannot depend on one. The second round
  // loads the document again after a switch has unloaded it.
  for (int round = 0; round < 2; ++round) {
    Must(Switch(line.Root(), "EditMode"));
    EXPECT_TRUE(Shape());
    Must(Switch(line.Root(), "VisuMode"));
    EXPECT_FALSE(Shape());
  }
  EXPECT_EQ(Shown(line.Root()).Shapes(), "0 design, 8 cache");
}

TEST_F(ShapeLoading, AJointOnAShapeNeedsNothingElseThatItsProductShows) {
  Open();
  const KIVIProduct_var frame = line.Find("Frame.1");
  ASSERT_TRUE(NewShapeDocument(folder.File("Lid.KIVShape")));
  ASSERT_EQ(frame->AddShapeRepresentation("KIVShape", folder.File("Lid.KIVShape"), "Lid"), 1);
  line.Add(frame, motor);
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  Must(Switch(line.Find("Frame.1"), "EditMode"));
  Must(Switch(line.Find("Frame.1/Motor.1"), "VisuMode"));
  ASSERT_TRUE(Shape());
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(Shape())[1];
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, "Face.1");
  KIVIConnector_var joint;
  Must(KIVIPrdVConnectors_var(line.Find("Frame.1"))->RetrieveConnector(joint.Out(), face, 4));
  EXPECT_EQ(joint->GiveReferenceObject(), face);
  // The joint is asked before Shape() is checked, because the asking is what might bring the
  // document back. With the document gone, it has no object to give.
  Must(KIVDocumentServices::Unload({Shape()}));
  EXPECT_FALSE(joint->GiveReferenceObject());
  EXPECT_FALSE(Shape()) << "a look loads nothing";
}

/// Two products that show one shape document.
class SharedShape : public ShapeLoading {
 protected:
  // The base class has already written the line. Opening it without the cache loads the shape
  // document, so Shape() can be handed on.
  SharedShape() {
    Open();
    AddShowing(Shape(), "Cover");
    line.Save(folder);
    CloseAllDocuments();
  }
};

TEST_F(SharedShape, ChangesItsWorkModeInBoth) {
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(view.Shapes(), "9 design, 0 cache");
  Must(Switch(line.Find("Frame.1"), "VisuMode"));
  // The nine are the seven parts, Frame.1 and Cover.1. The cover goes along with the frame because
  // both show one document: 9 - 2 = 7.
  EXPECT_EQ(view.Shapes(), "7 design, 2 cache");
  Must(Switch(line.Find("Cover.1"), "EditMode"));
  EXPECT_EQ(view.Shapes(), "9 design, 0 cache");
}

TEST_F(SharedShape, ChangesItsWorkModeAlone) {
  Open();
  KIVILinkableObject_var other(NewShapeDocument(folder.File("Lid.KIVShape")));
  // The box shows the frame's document by default and has the lid's as a second shape. It thus
  // ties together two documents that must not switch together.
  Must(AddShowing(Shape(), "Box")->AddShape(other, "", "", "Open", /*force=*/1));
  AddShowing(other->GetDocument(), "Lid");
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "EditMode"));
  EXPECT_EQ(view.Shapes(), "11 design, 0 cache");
  Must(Switch(line.Find("Frame.1"), "VisuMode"));
  // Frame.1, Cover.1 and the box show the frame's document, which makes 3. The lid stays in design
  // with the seven parts, 7 + 1 = 8.
  EXPECT_EQ(view.Shapes(), "8 design, 3 cache") << "the box has another shape, which the lid shows";
}

TEST_F(SharedShape, LeavesAndComesBackInBothAndChangesNoChoice) {
  Open();
  TestApplication application;
  KIVIProduct_var frame = line.Find("Frame.1");
  // The choice is stored and the assembly saved before the loop. If an unload or a load wrote the
  // choice again, the assembly would be dirty at the end of the round.
  Must(KIVIProductInSession_var(frame)->SetActiveShapeRep("Default", 1, 0, KIVRep3D, 1, 1));
  line.Save(folder);
  const Shown view(line.Root());
  for (const bool byTheUser : {false, true}) {
    SCOPED_TRACE(byTheUser);
    {
      // While the lock is held, the unload is refused, the view keeps its nine shapes and nothing
      // is noted for undo. The lock ends with this block, since the next unload has to succeed.
      const KIVDocumentLock lock(Shape());
      EXPECT_EQ(KIVDocumentServices::Unload({Shape()}), E_FAIL);
      EXPECT_EQ(view.Shapes(), "9 design, 0 cache");
      EXPECT_FALSE(line.Document()->IsDocForUndo(Shape()));
    }
    application.Do([&] {
      Must(byTheUser ? KIVDocumentServices::Unload({Shape()})
                     : KIVPrdLoadServices::Unload(frame, nullptr));
    });
    EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
    KIVDocument* opened = nullptr;
    application.Do([&] {
      Must(byTheUser ? KIVDocumentServices::Open(path, opened) : KIVPrdLoadServices::Load(frame));
    });
    EXPECT_EQ(view.Shapes(), "9 design, 0 cache");
    EXPECT_FALSE(line.Document()->GetDirty());
  }
}

TEST_F(ShapeLoading, AShapeDocumentIsLoadedOffViewTooAndWhenItsFileWasMissing) {
  const std::string file = path.ConvertToChar();
  for (const bool isOnView : {false, true}) {
    SCOPED_TRACE(isOnView);
    // The file is away while the assembly opens and back before Load is called, so it is Load that
    // has to bring the document in.
    std::filesystem::rename(file, file + ".away");
    Open();
    std::optional<Shown> view;
    if (isOnView) view.emplace(line.Root());
    std::filesystem::rename(file + ".away", file);
    KIVIProduct_var frame = line.Find("Frame.1");
    EXPECT_EQ(KIVPrdLoadServices::Load(frame), S_OK);
    EXPECT_TRUE(Shape());
    EXPECT_EQ(Shown(line.Root()).Shapes(), "8 design, 0 cache");
    view.reset();
    CloseAllDocuments();
  }
}

TEST_F(ShapeLoading, ShapesThatAnOpenHasPutOffAppearOnceAtTheEndOfTheNext) {
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  const TestAssembly other("Other");
  other.Save(folder);
  // The other assembly is in session at each call, first from its construction and later from the
  // call before. Remove therefore has a document to close, and what follows is a real open.
  const auto openAnother = [&] {
    Must(KIVDocumentServices::Remove(other.Document()));
    TestAssembly::Open(other.Path());
  };
  Open();
  const Shown view(line.Root());
  EXPECT_EQ(view.Shapes(), "0 design, 0 cache");
  {
    TestApplication application;
    application.Do([&] { Must(KIVIAProduct_var(line.Find("Frame.1"))->ActivateDefaultShape()); });
    EXPECT_EQ(view.Shapes(), "1 design, 0 cache");
    line.Undo();
    EXPECT_EQ(view.Shapes(), "0 design, 0 cache");
  }
  openAnother();
  EXPECT_EQ(view.Shapes(), "8 design, 0 cache");

  // This shape is switched off after the postponed ones have appeared. A further open must not
  // bring it back, so 8 - 1 = 7 stays.
  Must(KIVIAProduct_var(line.Find("Motor.1"))->DeactivateDefaultShape());
  openAnother();
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
  KIVIProduct_var seal = line.Find("Pump.1/Seal.1");
  Must(KIVPrdLoadServices::Unload(seal, nullptr));
  // The seal is in both pumps, so one unload takes two shapes away, 7 - 2 = 5, and the load
  // returns both.
  EXPECT_EQ(view.Shapes(), "5 design, 0 cache");
  Must(KIVPrdLoadServices::Load(seal));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");

  const KIVBaseUnknown_var representation = PrdRepsIn(PrdMainBagOf(line.Find("Frame.1")))[1];
  Must(KIVDocumentServices::Remove(line.Document()));
  openAnother();
  // The one reference left is the handle that this test holds. A higher count would mean that
  // something still keeps a shape of the removed assembly.
  EXPECT_EQ(representation->GetReferenceCount(), 1u) << "nobody looks after it any more";
}

TEST_F(ShapeLoading, AShapeDocumentThatAnOpenHasPutOffComesWithDesignMode) {
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Find("Frame.1"), "EditMode"));
  // A switch of mode is not an open: the frame appears, and the other seven shapes stay postponed.
  EXPECT_EQ(view.Shapes(), "1 design, 0 cache");
}

TEST_F(ShapeLoading, AStoredChoiceOfShapeLoadsNoComponents) {
  Open();
  // Both names stand for the same file, so the active name alone tells which one was chosen.
  for (const char* const name : {"Hull", "Frame"}) {
    ASSERT_EQ(pump.Root()->AddShapeRepresentation("KIVShape", path, name), 1);
  }
  const KIVIProductInSession_var chooser = line.Find("Pump.1");
  Must(chooser->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, /*persist=*/1));
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  const Shown view(line.Root());
  EXPECT_EQ(KIVIProductRep_var(line.Find("Pump.1"))->GetActiveName(), "Frame");
  EXPECT_THAT(LoadedParts(), IsEmpty());
}

TEST_F(ShapeLoading, ARepresentationThatIsRemovedLeavesTheViewUntilAnUndo) {
  Open();
  const Shown view(line.Root());
  TestApplication application;
  const KIVIProduct_var frame = line.Find("Frame.1");
  // The first round removes the shape from the instance, the second from its reference. The undo
  // gives the second round its eight shapes to start from.
  for (const KIVIProductRep_var bag : {frame, frame->GetReferenceProduct()}) {
    application.Do([&] { Must(bag->RemoveShape("Default")); });
    EXPECT_EQ(view.Shapes(), "7 design, 0 cache");
    line.Undo();
    EXPECT_EQ(view.Shapes(), "8 design, 0 cache");
  }
}

TEST_F(ShapeLoading, RemovingAShapeUnloadsItsDocumentUnlessThatHasChanges) {
  Open();
  const Shown view(line.Root());
  ASSERT_TRUE(Shape());
  Shape()->SetDirty(1);
  // The removal succeeds and the shape leaves the view, but its document stays loaded because of
  // the changes, which is reported.
  EXPECT_EQ(KIVPrdPrivateServicesUI::RemovePRDRepShape(IdOf(path), line.Find("Frame.1")), S_OK);
  ASSERT_TRUE(Shape());
  EXPECT_THAT(KeysIn<KIVIReporter>(), Contains("ProductERR_908"));
  EXPECT_EQ(view.Shapes(), "7 design, 0 cache");

  // Only the shape document is unloaded, and not the document of the product's reference.
  Shape()->SetDirty(0);
  motor.Document()->SetDirty(1);
  // Frame.1 has lost the shape already, and the motor was not given it here, so what is left to do
  // is the unloading. The shape document has no changes now, and those of the motor do not hold it
  // back.
  EXPECT_EQ(KIVPrdPrivateServicesUI::RemovePRDRepShape(IdOf(path), line.Find("Motor.1")), S_OK);
  EXPECT_FALSE(Shape());
  EXPECT_TRUE(motor.Document());
}

}  // namespace
