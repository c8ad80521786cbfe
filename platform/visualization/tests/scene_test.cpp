/*
 * Tests the drawn scene from model to viewer and to VRML file. The fixture attaches a small model
 * to a viewer; the tests then send events or change representations, and compare the viewer's
 * printed tree or the written text. Build counts and parent counts show whether representations
 * were shared, kept or made anew.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVVisManager.h"
#include "platform/visualization/KIVWriteVrml.h"
#include "platform/visualization/tests/Thing.h"

namespace {

using testing::HasSubstr;

// Asks for the representation without building one, so null tells that the object is not drawn at
// present.
KIVRep* RepOf(Thing& thing) { return KIVI3DGeoVisu_var(&thing)->GiveRep(); }

KIVPathElement PathOf(std::initializer_list<Thing*> things) {
  KIVPathElement path;
  for (Thing* thing : things) path.AddChildElement(thing);
  return path;
}

void Attach(Thing& root, KIV3DViewer& viewer) {
  KIVPathElement path(&root);
  ASSERT_EQ(KIVVisManager::GetVisManager()->AttachTo(&path, viewer.GetMainViewpoint()), S_OK);
}

// Thing stores no graphic properties, so the values travel in the event alone. `type` must belong
// to KIVVisLook, the group that is named in it.
void SetLook(Thing& thing, KIVVisPropertyType type, unsigned value) {
  KIVVisPropertiesValues values;
  values.SetValue(type, value);
  thing.Events()->Dispatch(
      KIVModifyVisProperties(&thing, KIVPathElement(), KIVVisLook, type, values));
}

// Two pumps that share a bolt; the left one also has a seal.
class Scene : public testing::Test {
 protected:
  Scene() {
    // Comes before Attach, because the view reads the position when it builds. It also tells the
    // two pumps apart in the printed text.
    right.position = KIVMathTransformation(KIVMath3x3Matrix(), {10, 0, 0});
    EXPECT_EQ(RepOf(line), nullptr);
    Attach(line, viewer);
  }

  std::string Vrml() {
    EXPECT_EQ(KIVWriteVrml(RepOf(line), &viewer, folder.File("scene.wrl"), 1), 0);
    return folder.Read("scene.wrl");
  }

  // The order of the members matters: the viewer is declared after the things and so ends first,
  // while what it shows still exists.
  Thing bolt{"bolt"}, seal{"seal"}, left{"pump", {&bolt, &seal}}, right{"pump", {&bolt}};
  Thing line{"1st line", {&left, &right}};
  KIV3DViewer viewer;
  TemporaryFolder folder;
};

TEST_F(Scene, DrawsASharedObjectOnce) {
  EXPECT_EQ(viewer.Print(),
            "1st line\n"
            "  pump\n"
            "    bolt triangles(1)\n"
            "    seal triangles(1)\n"
            "  pump at(10,0,0)\n"
            "    bolt triangles(1)\n");
  // The bolt is printed below both pumps, but it is one representation with two parents.
  EXPECT_EQ(bolt.builds, 1);
  EXPECT_EQ(RepOf(bolt)->GetNbParents(), 2);
}

TEST_F(Scene, FollowsCreationAndDeletion) {
  Thing valve("valve");
  // The event is sent to right but names line as the father, so right does not take the valve in.
  right.Events()->Dispatch(KIVCreate(&valve, &line));
  EXPECT_EQ(RepOf(valve), nullptr) << "another father";
  line.Events()->Dispatch(KIVCreate(&valve, &line));
  // The same creation twice still gives one valve.
  line.Events()->Dispatch(KIVCreate(&valve, &line));
  // The bolt survives the left pump because the right one still shows it.
  line.Events()->Dispatch(KIVDelete(&left));
  EXPECT_EQ(viewer.Print(),
            "1st line\n"
            "  pump at(10,0,0)\n"
            "    bolt triangles(1)\n"
            "  valve triangles(1)\n");
  EXPECT_EQ(RepOf(left), nullptr);
  EXPECT_EQ(RepOf(seal), nullptr) << "it hung below the deleted pump alone";
}

TEST_F(Scene, AModifiedObjectIsDrawnAnewAtItsPlace) {
  const KIVUnicodeString before = viewer.Print();
  // A change of the alias alone does not redraw the bolt; the general KIVBaseUnknown below does.
  bolt.Events()->Dispatch(KIVModify(&bolt, IID_KIVIAlias));
  EXPECT_EQ(bolt.builds, 1);
  bolt.Events()->Dispatch(KIVModify(&bolt, IID_KIVBaseUnknown));
  EXPECT_EQ(bolt.builds, 2);
  // The new representation stands below both pumps, in the old order.
  EXPECT_EQ(viewer.Print(), before);

  left.children = {&seal};
  // Naming left as both object and father has it drawn anew with its changed children. The seal
  // keeps its representation, so its count stays at 1.
  left.Events()->Dispatch(KIVCreate(&left, &left));
  EXPECT_THAT(viewer.Print().ConvertToChar(),
              HasSubstr("  pump\n    seal triangles(1)\n  pump at"));
  EXPECT_EQ(seal.builds, 1);
  EXPECT_EQ(RepOf(bolt)->GetNbParents(), 1);
}

TEST_F(Scene, LastsAsLongAsAViewerShowsIt) {
  auto second = KIVNew<KIV3DViewer>();
  Attach(right, *second);
  // line was shown in this viewer alone and goes. right and the bolt stay, since the second viewer
  // still shows them.
  KIVVisManager::GetVisManager()->Detach(viewer.GetMainViewpoint());
  EXPECT_EQ(RepOf(line), nullptr);
  EXPECT_EQ(second->Print(), "pump at(10,0,0)\n  bolt triangles(1)\n");
  // The last viewer ends here without a Detach, and that releases them as well.
  second = nullptr;
  EXPECT_EQ(RepOf(bolt), nullptr);
}

TEST_F(Scene, AnObjectThatEndsLeavesItAndOneInsideItselfIsLeftOut) {
  const KIVUnicodeString before = viewer.Print();
  {
    Thing ring("ring", {&seal});
    // Makes ring its own child. Drawing that would never end, so the inner ring is left out and
    // the seal is still drawn.
    ring.children.push_back(&ring);
    line.Events()->Dispatch(KIVCreate(&ring, &line));
    EXPECT_EQ(viewer.Print(), before + "  ring\n    seal triangles(1)\n");
  }
  // No deletion was sent: the end of the object at the brace was enough to take it out of the
  // scene.
  EXPECT_EQ(viewer.Print(), before);
}

TEST_F(Scene, ASelectionIsLitAndAPickDecoded) {
  KIVPickPath pick;
  // The bolt hangs below two pumps, so just the path tells which of its two places is selected.
  const KIVPathElement selected = PathOf({&line, &right, &bolt});
  ASSERT_EQ(KIVI3DGeoVisu_var(&bolt)->BuildHighlightLook(selected, pick), S_OK);
  ASSERT_EQ(pick.GetSize(), 3);
  // Positions count from 1: line, then right, then the bolt.
  EXPECT_EQ(pick.GetRep(2), RepOf(right));

  KIVPathElement picked;
  ASSERT_EQ(KIVVisManager::GetVisManager()->Decode(pick, picked), S_OK);
  EXPECT_TRUE(std::equal(picked.begin(), picked.end(), selected.begin(), selected.end()));

  KIVRepPath skipping;
  ASSERT_EQ(KIVI3DGeoVisu_var(&line)->BuildRepPath(PathOf({&line, &seal}), skipping), S_OK);
  // The path names line and seal, but the result has three levels, with the left pump filled in
  // between.
  EXPECT_EQ(skipping.GetRep(3), RepOf(seal)) << "the level that the path leaves out is found";

  // Never attached, so it has no representation to put into a path.
  Thing unseen("unseen");
  EXPECT_EQ(KIVI3DGeoVisu_var(&unseen)->BuildRepPath(PathOf({&unseen}), skipping), E_FAIL);
}

TEST_F(Scene, IsWrittenAsVrmlWithASharedShapeOnceAndNothingHidden) {
  // The viewer keeps a hidden object in its tree and marks it, while the file leaves it out.
  seal.Events()->Dispatch(KIVModifyShowAttribut(&seal, KIVHidden));
  EXPECT_THAT(viewer.Print().ConvertToChar(), HasSubstr("seal triangles(1) hidden"));
  EXPECT_EQ(Vrml(),
            "#VRML V2.0 utf8\n"
            "DEF _1st_line Transform { children [\n"
            " DEF pump Transform { children [\n"
            "  DEF bolt Shape { appearance Appearance { material Material { } } geometry DEF Mesh"
            " IndexedFaceSet { solid FALSE coord Coordinate { point [ 0 0 0, 1 0 0, 0 1.5 0 ] }"
            " coordIndex [ 0 1 2 -1 ] } }\n"
            " ] }\n"
            " DEF pump-2 Transform { translation 10 0 0 children [\n"
            "  USE bolt\n"
            " ] }\n"
            "] }\n");
  // scene.wrl is a file by now, so nothing can be created below it. The null viewer is allowed.
  EXPECT_NE(KIVWriteVrml(RepOf(line), nullptr, folder.File("scene.wrl") + "/below.wrl", 1), 0);
}

TEST_F(Scene, VrmlSharesOnlyTheTrianglesOfAShapeInAnotherColor) {
  // The bolt sets no colour and takes red below the right pump alone. Its two places now differ in
  // look, so the shape is written twice over one set of triangles.
  SetLook(right, KIVVisColor, 0xFF0000);
  EXPECT_THAT(Vrml(), HasSubstr("DEF bolt-2 Shape { appearance Appearance { material Material {"
                                " diffuseColor 1 0 0 } } geometry USE Mesh }"));
  // With a blue of its own the bolt has the same look below both pumps, and one shape serves
  // again.
  SetLook(bolt, KIVVisColor, 0x0000FF);
  EXPECT_THAT(Vrml(), HasSubstr("USE bolt\n")) << "its own color holds everywhere";
  // Now the red from above beats the bolt's blue below the right pump.
  RepOf(right)->SetInheritanceMode(KIVRep::ImposesColor);
  EXPECT_THAT(Vrml(), HasSubstr("diffuseColor 1 0 0"));
}

TEST_F(Scene, VrmlTurnsAsTheMatrixDoes) {
  const KIVMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The columns are the images of the three axes. Besides a quarter turn and a turn about the
  // diagonal there are half turns, where w is zero, and one mirrored system. None is the identity,
  // for which no rotation would be written.
  const KIVMath3x3Matrix turns[] = {{y, x * -1, z},          {y, z, x}, {x, y * -1, z * -1},
                                    {y, x, z * -1},          {y, x, z}, {x * -1, y * -1, z},
                                    {z * -1, y * -1, x * -1}};
  for (const KIVMath3x3Matrix& turn : turns) {
    static_cast<KIV3DBagRep*>(RepOf(right))->SetMatrix(KIV4x4Matrix({turn, {}}));
    const std::string text = Vrml();
    double a, b, c, angle;
    // Skips the eight letters of the word and reads four numbers. The left pump is not turned, so
    // the first match belongs to the right one.
    ASSERT_TRUE(std::istringstream(text.substr(text.find("rotation") + 8)) >> a >> b >> c >> angle);
    const KIVMathVector axis(a, b, c);
    // A viewer mirrors before it turns, so a mirrored x starts from the opposite side.
    KIVMathVector from[] = {text.find("scale -1 1 1") == text.npos ? x : x * -1, y, z}, to[3];
    turn.GetColumns(to[0], to[1], to[2]);
    for (int i = 0; i < 3; ++i) {
      // Turns the vector about the axis by Rodrigues' formula and subtracts the column that should
      // result.
      const KIVMathVector miss = from[i] * std::cos(angle) + (axis ^ from[i]) * std::sin(angle) +
                                 axis * (axis * from[i] * (1 - std::cos(angle))) - to[i];
      // The squared distance allows an error of 0.00001, as the file holds rounded floats.
      EXPECT_LT(miss * miss, 1e-10) << text;
    }
  }
}

TEST(KIV3DBagRep, KeepsTheOrderWhereverAChildIsTakenOut) {
  KIV3DBagRep reps[4], bag;
  for (KIVRep& rep : reps) bag.AddChild(&rep);
  // Takes out the last child, then the first, then the last again, which leaves reps[1].
  for (const int out : {3, 0, 2}) bag.RemoveChild(&reps[out]);
  // reps[1] is still in the bag, so adding it again neither doubles nor moves it; the others
  // follow behind.
  for (const int in : {0, 1, 3}) bag.AddChild(&reps[in]);
  std::vector<const KIVRep*> order;
  bag.ForEachChild([&](const KIVRep& child) { order.push_back(&child); });
  EXPECT_THAT(order, testing::ElementsAre(&reps[1], &reps[0], &reps[3]));
}

}  // namespace
