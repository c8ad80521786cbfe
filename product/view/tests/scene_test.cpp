// The 3D view of an assembly: what it shows, how it follows changes, picks, looks and the export.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIExportTypeManager.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVI3DVisuProvider.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdLists.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"
#include "product/view/PrdViews.h"

/// Shows one object below one product, or fails there when it has none.
class TestAnnotations final : public KIVI3DVisuProvider {
  KIV_CLASS(TestAnnotations)

 public:
  // For another product, or while isWanted is false, it succeeds and leaves the list untouched,
  // which means no children. The error for a missing `shown` is intended: it stands for a provider
  // that breaks down.
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown*& list) override {
    if (product != object || !isWanted()) return S_OK;
    if (!shown) KIVInputError("broken", "test").raise();
    // Detach leaves one reference in the list for the receiver to adopt, while `shown` keeps its
    // own.
    list = new KIVListPtrKIVBaseUnknown{KIVBaseUnknown_var(shown).Detach()};
    return S_OK;
  }

  KIVBaseUnknown_var product, shown;
  std::function<bool()> isWanted = [] { return true; };
};
KIV_DEFINE_CLASS(TestAnnotations, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVI3DVisuProvider, TestAnnotations)

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// kNone has bits outside the 24 of a colour, so it cannot be mistaken for one that a test has set.
constexpr unsigned kRed = 0xFF0000, kBlue = 0x0000FF, kNone = ~0u;

// Null when the object is not drawn or its representation is no bag. The tests rely on this to
// check that a scene is gone.
KIV3DBagRep* BagOf(const KIVBaseUnknown* object) {
  return dynamic_cast<KIV3DBagRep*>(KIVI3DGeoVisu_var(object)->GiveRep());
}

/// The scene down to the shapes, with the children of each bag in the order of their text.
std::string Text(const KIVRep& rep, const std::string& indent = "") {
  // Just the first line of what a representation prints is used below. The printed text must
  // contain a line break: without one, npos + 1 is 0 and the line would be empty.
  const std::string printed(rep.Print().ToUtf8());
  std::vector<std::string> children;
  const auto* const bag = dynamic_cast<const KIV3DBagRep*>(&rep);
  // Stops at a shape, whose inner representations are not compared.
  if (bag && !rep.GetModelObject()->IsAKindOf("SHAPE")) {
    bag->ForEachChild([&](const KIVRep& child) { children.push_back(Text(child, indent + "  ")); });
  }
  // Sorted because a scene that was changed step by step may hold its children in another order
  // than one built afresh, and that should not count as a difference.
  std::ranges::sort(children);
  std::string text = indent + printed.substr(0, printed.find('\n') + 1);
  for (const std::string& child : children) text += child;
  return text;
}

// Show and hide belong to the global group and the other properties to the look. Reading, writing
// and notifying must use the same group for a type.
int GroupOf(KIVVisPropertyType type) { return type == KIVVisShow ? KIVVisGlobal : KIVVisLook; }

KIVVisPropertiesValues Read(const KIVIVisProperties_var& product, KIVVisPropertyType type) {
  KIVVisPropertiesValues values;
  Must(product->GetPropertiesAtt(values, type, GroupOf(type)));
  return values;
}

unsigned ColorIn(const KIVVisPropertiesValues& values) {
  unsigned color = kNone;
  (void)values.GetValue(KIVVisColor, color);
  return color;
}

// Reads the values again from the product, so the notification carries the present state. That
// makes it usable after an undo too, when the caller does not know the value.
void TellViews(const KIVIProduct_var& product, KIVVisPropertyType type) {
  KIVIModelEvents_var(product)->Dispatch(KIVModifyVisProperties(
      product, KIVPathElement(product), GroupOf(type), type, Read(product, type)));
}

/// What the command for graphic properties does.
void Paint(const KIVIProduct_var& product, KIVVisPropertyType type, unsigned value) {
  KIVVisPropertiesValues values;
  values.SetValue(type, value);
  // The value has to be stored before the views are told, because TellViews reads it back from the
  // product.
  Must(KIVIVisProperties_var(product)->SetPropertiesAtt(values, type, GroupOf(type)));
  TellViews(product, type);
}

// A line of two pumps with two bolts each, so the one box of the bolt occurs 2 x 2 = 4 times. The
// second pump is shifted by 10 along x and the second bolt by 5 along y, which lets the tests tell
// occurrences apart by their matrices.
struct Machine {
  Machine() {
    box = bolt.AddBox(1, 2, 3);
    pump.Add(pump.Root(), bolt);
    Place(pump.Add(pump.Root(), bolt), 0, 5, 0);
    line.Add(line.Root(), pump);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
  }

  std::string Scene() const { return Text(*BagOf(line.Root())); }
  unsigned ShownColor(const char* path) const {
    return ColorIn(BagOf(line.Find(path))->GetValues());
  }

  // Must stay the first member: members are built in this order and destroyed in reverse, so the
  // application exists before the documents and outlives them.
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"};
  TestPart bolt{"Bolt"};
  KIVISpecObject_var box;
};

class Scene : public testing::Test, protected Machine {};

TEST_F(Scene, HasABagForEachOccurrenceAndEachShapeOnce) {
  const ShownRoot shown(line.Root());
  EXPECT_EQ(BagOf(line.Root())->GetNbChildren(), 2);
  // Coefficients 9 and 10 are the x and y of the shift, as the values placed by Machine show: 10
  // along x for Pump.2 and 5 along y for Bolt.2.
  EXPECT_EQ(BagOf(line.Find("Pump.2"))->GetMatrix().GetCoefficients()[9], 10);
  EXPECT_EQ(BagOf(line.Find("Pump.2/Bolt.2"))->GetMatrix().GetCoefficients()[10], 5);
  // The box has a single representation that the four occurrences share, so its number of parents
  // tells how many occurrences show it.
  EXPECT_EQ(BagOf(box)->GetNbParents(), 4);

  Must(KIVIAProduct_var(line.Find("Pump.1/Bolt.1"))->DeactivateDefaultShape());
  EXPECT_EQ(BagOf(line.Find("Pump.1/Bolt.1"))->GetNbChildren(), 0);
  // Just the one occurrence loses the shape; the other three still share it.
  EXPECT_EQ(BagOf(box)->GetNbParents(), 3);
  Must(KIVIAProduct_var(line.Find("Pump.1/Bolt.1"))->ActivateDefaultShape());
  EXPECT_EQ(BagOf(box)->GetNbParents(), 4);
}

/// Random commands on a machine that is on view.
class Editing : public Machine {
 public:
  // The seed alone decides the commands, so a failing run can be repeated from the seed in its
  // message.
  explicit Editing(unsigned seed) : m_random(seed) {}

  void Step() {
    const KIVIProduct_var product = AnyOccurrence();
    const bool isComponent = product != line.Root();
    // Of 15 numbers, 0 and 1 add, 2 to 8 stand for one command each, 9 and 10 edit shapes, and the
    // remaining four, 11 to 14, undo or redo. A command that needs a father does nothing when the
    // root was drawn, so a step may have no effect.
    switch (Below(15)) {
      case 0:
      case 1:
        return Add(product);
      case 2:
        if (isComponent) Do("remove", product, [&] { line.Remove(product); });
        return;
      case 3:
        if (isComponent) Do("move", product, [&] { Move(product); });
        return;
      case 4:
        return Look(product, KIVVisColor, Below(0xFFFFFF));
      case 5:
        return Look(product, KIVVisShow, Below(2));
      case 6:
        if (isComponent) Do("switch", product, [&] { Switch(product); });
        return;
      case 7:
        if (isComponent) Do("flex", product, [&] { Flex(product); });
        return;
      case 8:
        if (isComponent) Do("replace", product, [&] { Replace(product); });
        return;
      case 9:
      case 10:
        return Do("shape", product, [&] { Shape(); });
      default:
        return UndoOrRedo();
    }
  }

  // The commands so far, one to a line, for the message of a failed comparison.
  std::string history;
  int replays = 0;

 private:
  // The count must not be 0, since it is a divisor. Callers test for empty lists first.
  unsigned Below(std::size_t count) { return m_random() % count; }

  KIVIProduct_var AnyOccurrence() {
    KIVListValKIVBaseUnknown_var all{line.Root()};
    KIVListValKIVBaseUnknown_var* list = &all;
    Must(KIVIPrdGhost_var(line.Root())->ListAllChildren(1, "KIVIProduct", list));
    // The lists count from 1, so the index runs from 1 to the size. The list was started with the
    // root, so it is not empty.
    return all[1 + Below(all.size())];
  }

  void Do(const char* what, const KIVIProduct_var& product, const std::function<void()>& work) {
    // Written before the work is done, so that a command that fails or raises an error is in the
    // history too. The fathers up to the root follow the name, since several occurrences may have
    // the same one.
    history += what + (" " + NameOf(product));
    for (auto up = product->GetFatherProduct(); up; up = up->GetFatherProduct()) {
      history += " in " + NameOf(up);
    }
    history += "\n";
    application.Do(work);
  }

  void Add(const KIVIProduct_var& father) {
    // A bolt is a part and takes no components.
    if (father->GetPartNumber() == "Bolt") return;
    // Pumps go directly below the root and nowhere else, so that a pump cannot come to contain
    // itself. The root gets a pump in 1/2 of the cases, a bolt in 1/3 and a group in 1/6; another
    // father gets a bolt in 2/3 and a group in 1/3.
    if (father == line.Root() && Below(2)) {
      Do("add a pump to", father, [&] { line.Add(father, pump); });
    } else if (Below(3)) {
      Do("add a bolt to", father, [&] { line.Add(father, bolt); });
    } else {
      // The counter gives each group a name of its own.
      const std::string name = "Group" + std::to_string(++m_groups);
      Do("add a group to", father, [&] { line.Add(father, KIVUnicodeString(name)); });
    }
  }

  void Move(const KIVIMovable_var& product) {
    const KIVMathVector shift(Below(50), Below(50), 0);
    Must(product->SetAbsPosition(KIVMathTransformation(KIVMath3x3Matrix(), shift)));
  }

  static void Switch(const KIVIPrdGhost_var& product) {
    Must(product->IsActive() ? product->Deactivate() : product->Activate());
  }

  static void Flex(const KIVIBlockMovable_var& product) {
    product->IsSoft() ? product->MakeRigidAssembly(nullptr) : product->MakeSoftAssembly(nullptr);
  }

  void Replace(const KIVIProduct_var& product) {
    const KIVIProduct_var father = product->GetFatherProduct();
    // A pump is taken as the replacement only directly below the root, for the same reason as in
    // Add. Elsewhere it is a bolt.
    const KIVIAProduct_var by = father == line.Root() && Below(2) ? pump.Root() : bolt.Root();
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(father)->ReplaceProduct(KIVIAProduct_var(product), by,
                                                   /*allInstances=*/0, successor.Out()));
  }

  /// Edits the bolt's shapes, or what it shows of them.
  void Shape() {
    KIVIPrdRepresentation_var shown;
    (void)KIVIProductRep_var(bolt.Root())->GetDefaultRep(shown);
    // Empty when the bolt has no default representation or it is of another kind. The cases below
    // then leave out the step that needs it.
    const KIVIPrsRep_var links(shown);
    const auto shapes = KIVShapeServices::ListShapes(bolt.Document());
    const KIVISpecObject_var any = shapes.IsEmpty() ? nullptr : shapes[1 + Below(shapes.size())];
    // Whole numbers from 1 to 5 in two directions, and a fixed thickness of 1.
    const double size[] = {1.0 + Below(5), 1.0 + Below(5), 1};
    KIVISpecObject_var made;
    switch (Below(5)) {
      case 0:
        Must(KIVShapeServices::MakeBox(bolt.Container(), "Box", size, made));
        // The new box is also added to what the bolt shows, if it has such a representation
        // already.
        if (links) Must(links->AddShape(made, "", ""));
        return;
      case 1:
        if (any) Must(KIVShapeServices::ResizeBox(any, size));
        return;
      case 2:
        if (any) any->remove(0);
        return;
      case 3:
        // The shape may be shown already, so this also tries adding the same one twice.
        if (any && links) Must(links->AddShape(any, "", ""));
        return;
      default:
        // The count is tested before Below divides by it. Shapes are numbered from 1 here as well.
        if (links && links->GetCount()) Must(links->RemoveShape(1 + Below(links->GetCount())));
    }
  }

  /// Sets a property on the occurrence, or on anything that it is made from.
  void Look(KIVISpecObject_var target, KIVVisPropertyType type, unsigned value) {
    while (target->GetReference() && Below(2)) target = target->GetReference();
    // By now the target may be the occurrence itself or a reference further up, as the loop goes
    // on with a chance of 1/2 at each level.
    Do(type == KIVVisShow ? "hide or show" : "colour", target, [&] { Paint(target, type, value); });
    // Remembered so that UndoOrRedo can tell the views about it later.
    m_painted.emplace_back(target, type);
  }

  void UndoOrRedo() {
    // Undo is drawn twice as often as redo, and the document of the line twice as often as that of
    // the bolt, so that both histories are used and steps remain to be redone.
    const bool isUndo = Below(3);
    history += isUndo ? "undo\n" : "redo\n";
    KIVDocument* const document = Below(3) ? line.Document() : bolt.Document();
    const HRESULT result = isUndo ? document->Undo() : document->Redo();
    Must(result);
    // Counts just the calls that return S_OK. The test needs this number to know that its
    // comparison had something to compare.
    replays += result == S_OK;
    // The views are told of the painted properties here, as Paint does after setting them.
    // Products that the undo has removed are skipped.
    for (const auto& [product, type] : m_painted) {
      if (!product->IsNull()) TellViews(product, type);
    }
  }

  std::mt19937 m_random;
  std::vector<std::pair<KIVIProduct_var, KIVVisPropertyType>> m_painted;
  int m_groups = 0;
};

// Runs random commands on a machine in view, then closes the view, opens it again and compares the
// two texts. A difference means that some command, undo or redo updated the scene otherwise than a
// fresh build would.
TEST(SceneKeptUp, EqualsTheSceneBuiltAfresh) {
  int replays = 0;
  for (unsigned seed = 0; seed < 200 && !HasFailure(); ++seed) {
    {
      Editing machine(seed);
      std::string keptUp;
      {
        const ShownRoot shown(machine.line.Root());
        // Later seeds take more steps: seeds 0 to 4 take 2, seeds 195 to 199 take 2 + 39 = 41. The
        // first failures thus tend to have short histories.
        for (unsigned step = 0; step < 2 + seed / 5; ++step) machine.Step();
        keptUp = machine.Scene();
        replays += machine.replays;
      }
      // The first view must be gone completely. If the box still had its bag, the second scene
      // might reuse it and the comparison would prove nothing.
      ASSERT_EQ(BagOf(machine.box), nullptr) << "seed " << seed << "\n" << machine.history;
      const ShownRoot afresh(machine.line.Root());
      EXPECT_EQ(keptUp, machine.Scene()) << "seed " << seed << "\n" << machine.history;
    }
    // Comes after the inner block, when the machine with its documents has been destroyed, so that
    // the next seed starts from an empty session.
    KIVResetSession();
  }
  // The 200 seeds take 4300 steps together, of which about 4 in 15, some 1150, try an undo or a
  // redo. Many of these find nothing to replay, which is why the bound is lower.
  EXPECT_GT(replays, 500) << "too few steps were undone for the comparison to tell";
}

TEST_F(Scene, FollowsTheAdditionAndRemovalOfSeveralComponentsAtOnce) {
  const ShownRoot shown(line.Root());
  const KIVIProductInSession_var root(line.Root());
  const KIVListValKIVBaseUnknown_var added{root->AddProduct(bolt.Root(), nullptr),
                                           root->AddProduct(bolt.Root(), nullptr)};
  // One notification carries both new bolts, so the view has to handle the whole list. The box
  // then has 4 + 2 = 6 parents.
  root->ConnectAndVisualize(KIVNew<KIVPrdMultiImportNotif>(root, &added), 1, 1);
  EXPECT_EQ(BagOf(box)->GetNbParents(), 6);

  root->ConnectAndVisualize(KIVNew<KIVPrdMultiDeleteNotif>(root, &added), 1, 1);
  // The two pumps remain as children of the root, and the box is back at its four occurrences.
  EXPECT_EQ(BagOf(root)->GetNbChildren(), 2);
  EXPECT_EQ(BagOf(box)->GetNbParents(), 4);
}

TEST_F(Scene, LosesByAnUndoWhatWasAnnouncedBelowAnInstance) {
  application.Do([&] {
    // The bolt is added to the pump itself but announced below Pump.1 of the line. Both pumps gain
    // it, which gives 2 x 3 = 6 occurrences.
    KIVListValKIVBaseUnknown_var added{pump.Root()->AddProduct(bolt.Root(), nullptr)};
    Must(KIVPrdServices::ProcessVisuAfterAdd(line.Find("Pump.1"), added));
  });
  const ShownRoot shown(line.Root());
  EXPECT_EQ(BagOf(box)->GetNbParents(), 6);
  // Undone in the line, where the change was announced, and not in the pump. The view was opened
  // after the command, so it has to follow an undo of something that it did not see happen.
  line.Undo();
  EXPECT_EQ(BagOf(box)->GetNbParents(), 4);
}

TEST_F(Scene, OfAProcessShowsTheUndoAndTheRedoOfAMove) {
  // A document of another type than a product. Its product structure lies in a container that is
  // added to it below, so undo has to find the products there.
  struct Process : TestDocument {
    Process() : TestDocument("KIVProcess", "Cell") {}
  };
  const Process process;
  const KIVIAsmPiecesFactory_var factory(
      KIVCreateApplicativeContainer(process.Document(), "KIVProdCont", "KIVFeatCont", "Resources"));
  const KIVIProduct_var cell = factory->CreateReferenceProduct("Cell", 1, nullptr);
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  const KIVIProduct_var robot = cell->AddProduct(nut.Root(), nullptr);
  const ShownRoot shown(cell);
  const auto shift = [&] { return BagOf(robot)->GetMatrix().GetCoefficients()[9]; };

  application.Do([&] { Place(robot, 10, 0, 0); });
  EXPECT_EQ(shift(), 10);
  // Hides the shape for the session. The undo that follows concerns the move and must not bring
  // the shape back.
  Must(KIVIProductInSession_var(robot)->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, 0));
  process.Undo();
  EXPECT_EQ(shift(), 0);
  EXPECT_EQ(BagOf(robot)->GetNbChildren(), 0) << "its shape stays hidden";
  process.Redo();
  EXPECT_EQ(shift(), 10);
}

TEST_F(Scene, ShowsTheFirstShapeOfAPartThatIsOnViewAlreadyAndFollowsItsUndo) {
  const TestPart nut("Nut");
  line.Add(line.Root(), nut);
  // The nut is on view twice, as a component of the line and in a window of its own, and both have
  // to follow.
  const ShownRoot assembly(line.Root()), part(nut.Root());
  const auto expectShapes = [&](int count) {
    for (const KIVIProduct_var& place : {line.Find("Nut.1"), nut.Root()}) {
      EXPECT_EQ(BagOf(place)->GetNbChildren(), count) << NameOf(place);
      // With at most one shape, the number of children and the activation flag are both 0 or both
      // 1, so one count serves for the two checks.
      EXPECT_EQ(KIVIPrdActivation_var(place)->GetShapeActivated(), count) << NameOf(place);
    }
  };
  const auto addBox = [&] { nut.AddBox(1, 1, 1); };
  expectShapes(0);
  application.Do(addBox);
  expectShapes(1);
  nut.Undo();
  expectShapes(0);
  nut.Redo();
  expectShapes(1);
  // After this undo the box is added by a new command and not by a redo, so the view must also
  // accept a first shape where an earlier one was taken away.
  nut.Undo();
  application.Do(addBox);
  expectShapes(1);
}

TEST_F(Scene, AnUndoThatTakesTheOnlyShapeLeavesNothingActivated) {
  const TestPart nut("Nut");
  line.Add(line.Root(), nut);
  const KIVIProduct_var instance = line.Find("Nut.1");
  const KIVIPrdActivation_var activation(instance);
  const auto addBox = [&] { nut.AddBox(1, 1, 1); };
  // The box exists before the window is opened, so the undo takes a shape that was there from the
  // start. The test above covers one that came later.
  application.Do(addBox);
  const ShownRoot shown(line.Root());
  EXPECT_EQ(activation->GetShapeActivated(), 1);
  nut.Undo();
  EXPECT_EQ(activation->GetShapeActivated(), 0);
  application.Do(addBox);
  EXPECT_EQ(activation->GetShapeActivated(), 1);
  EXPECT_TRUE(KIVIProductInSession_var(instance)->GetActiveShapeRep());
}

TEST_F(Scene, IsAsBeforeWhenTemporaryValuesEnd) {
  const ShownRoot shown(line.Root());
  const std::string before = Text(*BagOf(line.Root()));
  // The temporary values last as long as this pointer holds the scene. Setting it to null ends
  // them.
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  Place(line.Find("Pump.2"), 0, 0, 9);
  Must(scene->SetProductVisible(line.Find("Pump.1"), 0));
  // Brings the view up to date with the component that was just left out. The check after it makes
  // sure that the temporary values were visible at all, without which the last comparison would be
  // empty.
  Must(KIVPrdRealPrivateServices::RefreshVisu(line.Root()));
  EXPECT_NE(Text(*BagOf(line.Root())), before);
  scene = nullptr;
  EXPECT_EQ(Text(*BagOf(line.Root())), before);
}

TEST_F(Scene, OfAnAssemblyAboveLosesTheColoursThatWereGivenInOneBelow) {
  const ShownRoot shown(line.Root());
  Paint(pump.Find("Bolt.2"), KIVVisColor, kBlue);
  // Qualified because within this fixture the plain name Scene means the class itself and hides
  // the method of Machine.
  const std::string before = Machine::Scene();
  KIVITransientModel_var temporary;
  // Opened on the pump, one level below the assembly in view. Its end must take the red from both
  // bolts in the line too, leaving Bolt.2 blue as before and Bolt.1 without a colour of its own.
  Must(KIVTransientModelServices::OpenScene(pump.Root(), temporary));
  for (const char* const bolt : {"Bolt.1", "Bolt.2"}) Paint(pump.Find(bolt), KIVVisColor, kRed);
  EXPECT_NE(Machine::Scene(), before);
  temporary = nullptr;
  EXPECT_EQ(Machine::Scene(), before);
}

TEST_F(Scene, TakesALookFromTheDesignAlsoThroughAnAssemblyThatIsInATemporaryScene) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const ShownRoot shown(plant.Root());
  KIVITransientModel_var temporary;
  Must(KIVTransientModelServices::OpenScene(line.Root(), temporary));
  // The colour is given in the pump, which lies below the line and has no temporary scene itself.
  // It therefore outlasts the scene and must show at the top, in the plant.
  Paint(pump.Find("Bolt.1"), KIVVisColor, kRed);
  temporary = nullptr;
  EXPECT_EQ(ColorIn(BagOf(plant.Find("Line.1/Pump.1/Bolt.1"))->GetValues()), kRed);
}

TEST_F(Scene, ShowsTheFirstShapeOfAnAssemblyAlsoWhenATemporarySceneHasOutlastedAllWindows) {
  // The scene is opened before the first window and is still open after that window has closed.
  // The second window then has to react to the new shape although the scene is older than itself.
  KIVITransientModel_var temporary;
  Must(KIVTransientModelServices::OpenScene(line.Root(), temporary));
  std::optional<ShownRoot> shown(line.Root());
  shown.reset();
  shown.emplace(line.Root());
  application.Do([&] {
    const KIVILinkableObject_var hull = bolt.AddBox(1, 1, 1);
    Must(KIVIProductRep_var(pump.Root())->AddShape(hull->GetName_B(0), "Hull"));
  });
  // Taken from the window that saw the shape being added, and compared with one opened afterwards.
  const std::string kept = Machine::Scene();
  shown.reset();
  shown.emplace(line.Root());
  EXPECT_EQ(kept, Machine::Scene());
}

TEST_F(Scene, HasTheNextShapeInEachOccurrenceWhenOnlyTheLossOfTheFirstOpensItsFile) {
  const TemporaryFolder folder;
  std::optional<ShownRoot> shown(line.Root());
  for (const char* const name : {"Hull", "Frame"}) {
    const KIVUnicodeString file = folder.File(std::string(name) + ".KIVShape");
    // The new shape document is closed at once. The pump then knows the shape by its file, and
    // nothing has loaded it yet.
    Must(KIVDocumentServices::Remove(NewShapeDocument(file)));
    application.Do([&] { pump.Root()->AddShapeRepresentation("KIVShape", file, name); });
  }
  const KIVUnicodeString next = folder.File("Frame.KIVShape");
  // The starting point of the test: the second shape is not loaded while the first is there.
  // Removing "Hull" makes "Frame" the next one and must load it, as the check after the removal
  // shows.
  ASSERT_FALSE(KIVDocumentServices::GetDocumentInSession(next));
  application.Do([&] { Must(pump.Root()->RemoveShapeRep("Hull")); });
  ASSERT_TRUE(KIVDocumentServices::GetDocumentInSession(next));
  const std::string kept = Machine::Scene();
  shown.reset();
  shown.emplace(line.Root());
  EXPECT_EQ(kept, Machine::Scene());
}

// Goes through seven changes, each with the view opened before the temporary scene and after it,
// which makes 14 cases. When the scene ends, the tree and the 3D view must equal those that a
// fresh opening gives.
TEST_F(Scene, ShowsWhatAnOpenWouldWhenTemporaryValuesEnd) {
  const KIVIProductRep_var shapes(pump.Root());
  for (const char* const name : {"Fine", "Coarse", "Hull"}) {
    Must(shapes->AddShape(KIVILinkableObject_var(bolt.AddBox(1, 1, 1))->GetName_B(0), name));
  }
  const KIVIProductInSession_var second(line.Find("Pump.2"));
  // Declared outside the loops because the changes below refer to it. It is filled anew in each
  // case before the change runs.
  KIVITransientModel_var scene;
  // The order matters: the second change makes "Coarse" the default, and the third removes that
  // default. Changes that are not temporary stay for the cases after them.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"none", [] {}},
      {"another default", [&] { Must(shapes->SetDefaultRep("Coarse")); }},
      {"a removed default", [&] { Must(shapes->RemoveShape("Coarse")); }},
      {"a new component", [&] { application.Do([&] { line.Add(line.Root(), pump); }); }},
      {"a component left out", [&] { Must(scene->SetProductVisible(second, 0)); }},
      {"hidden there", [&] { Must(second->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, 0)); }},
      {"chosen for good", [&] { Must(second->SetActiveShapeRep("Hull", 1, 0, KIVRep3D, 1, 1)); }}};
  for (const bool isShownBefore : {true, false}) {
    for (const auto& [what, change] : changes) {
      SCOPED_TRACE(testing::Message() << what << ", shown before: " << isShownBefore);
      std::optional<ShownRoot> shown;
      if (isShownBefore) shown.emplace(line.Root());
      Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      if (!isShownBefore) shown.emplace(line.Root());
      change();
      KIVNavigBox kept, fresh;
      kept.AddRoot(line.Root());
      // The tree is filled while the temporary values hold, and printed after they have ended. It
      // must have followed their end without another Update.
      kept.Update();
      scene = nullptr;
      const std::string after = Text(*BagOf(line.Root()));
      fresh.AddRoot(line.Root());
      KIVUnicodeString tree = kept.Print();
      tree.ReplaceAll(" I_IsSoft(0,0)", "");  // nodes that the scene has not changed keep it
      EXPECT_EQ(tree, fresh.Print());
      shown.reset();
      shown.emplace(line.Root());
      EXPECT_EQ(after, Text(*BagOf(line.Root())));
    }
    // The third change has removed "Coarse", and the second round of the outer loop needs it
    // again.
    Must(shapes->AddShape(KIVILinkableObject_var(bolt.AddBox(1, 1, 1))->GetName_B(0), "Coarse"));
  }
}

TEST_F(Scene, ShowsWhatProvidersAddAndLeavesOutWhatASceneHides) {
  const auto annotations = KIVNew<TestAnnotations>();
  annotations->product = line.Find("Pump.2");
  annotations->shown = TestPart("Label").AddBox(1, 1, 1);
  // The provider is registered in the document of the pump, so it is asked about both pumps. It
  // answers for Pump.2 alone, because it compares the object with its product.
  Must(KIVIProviders_var(pump.Document())->AddProvider(IID_KIVI3DVisuProvider, annotations));
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  Must(scene->SetProductVisible(line.Find("Pump.1"), 0));

  const ShownRoot shown(line.Root());
  EXPECT_EQ(BagOf(line.Root())->GetNbChildren(), 1);
  // The two bolts are children 1 and 2, counted from 1, so the provided shape is the third. Its
  // bag is the same one that the shape has by itself.
  EXPECT_EQ(BagOf(line.Find("Pump.2"))->GetChild(3), BagOf(annotations->shown));

  KIVIProduct_var second = line.Find("Pump.2");
  const auto children = [&] { return TakeList(PrdGiveVisualChildren(second)); };
  const KIVBaseUnknown_var bolts[] = {line.Find("Pump.2/Bolt.1"), line.Find("Pump.2/Bolt.2")};
  EXPECT_THAT(children(), ElementsAre(bolts[0], bolts[1], annotations->shown));
  annotations->shown = nullptr;  // the provider raises an error now
  // The error of one provider costs its own children and not the components.
  EXPECT_THAT(children(), ElementsAre(bolts[0], bolts[1]));
}

TEST_F(Scene, AnUndoAsksProvidersWhenAllDataIsBack) {
  const KIVIProduct_var second = line.Find("Pump.2");
  const KIVISpecObject_var note(second);
  note->AddAttribute("Note", tk_string, KIVAttrIn);
  const KIVISpecAttrAccess_var values(note);
  KIVISpecAttrKey* const key = values->GetAttrKey("Note");
  const auto annotations = KIVNew<TestAnnotations>();
  annotations->product = second;
  annotations->shown = TestPart("Label").AddBox(1, 1, 1);
  // The provider's answer depends on an attribute that the same command changes. If an undo
  // rebuilt the view before the attribute was back, the provider would answer from the wrong value
  // and the texts would differ.
  annotations->isWanted = [&] { return !values->GetString(key).IsEmpty(); };
  Must(KIVIProviders_var(pump.Document())->AddProvider(IID_KIVI3DVisuProvider, annotations));
  const ShownRoot shown(line.Root());
  const std::string before = Machine::Scene();

  application.Do([&] {
    Must(values->SetString(key, "worn"));
    // Switching the pump off in the same step makes the undo rebuild its bag, which is when the
    // provider is asked.
    Must(KIVIPrdGhost_var(second)->Deactivate());
  });
  const std::string after = Machine::Scene();
  line.Undo();
  EXPECT_EQ(Machine::Scene(), before);
  line.Redo();
  EXPECT_EQ(Machine::Scene(), after);
}

TEST_F(Scene, APickDecodesToItsOccurrenceAndThatPathLightsUpWhatWasPicked) {
  const ShownRoot shown(line.Root());
  const KIVIProduct_var occurrence = line.Find("Pump.2/Bolt.1");
  KIVPickPath pick;
  // A pick lists the representations from the root down to what was hit. Here these are the line,
  // Pump.2, the bolt, the representation between the bolt and its shape, and the box, five in all.
  for (const auto& product : {line.Root(), line.Find("Pump.2"), occurrence}) {
    pick.AddRep(BagOf(product));
  }
  pick.AddRep(BagOf(occurrence)->GetChild(1));
  pick.AddRep(BagOf(box));

  KIVPathElement path;
  Must(KIVVisManager::GetVisManager()->Decode(pick, path));
  EXPECT_EQ(occurrence, path.FindElement("KIVIProduct"));
  EXPECT_EQ(box, path.GetLeafElement());
  const auto own = KIVPathElement_var::Adopt(KIVIPathAccess_var(occurrence)->ExtractPathElement());
  // The path of the occurrence consists of the line, Pump.2 and Bolt.1. It must be the start of
  // the decoded path, which goes on to the box.
  ASSERT_EQ(own->GetSize(), 3);
  EXPECT_TRUE(std::equal(own->begin(), own->end(), path.begin()));

  const KIVI3DGeoVisu_var view(occurrence);
  KIVRepPath lit;
  Must(view->BuildHighlightLook(path, lit));
  // The way back: from the decoded path the view has to find exactly the five representations that
  // were picked.
  ASSERT_EQ(lit.GetSize(), pick.GetSize());
  for (int i = 1; i <= lit.GetSize(); ++i) EXPECT_EQ(lit.GetRep(i), pick.GetRep(i));

  KIVPathElement firstLevel(line.Root());
  // A path with nothing but the root gives no highlight. With one component below it, it does.
  EXPECT_EQ(KIVI3DGeoVisu_var(line.Root())->BuildHighlightLook(firstLevel, lit), E_FAIL);
  firstLevel.AddChildElement(line.Find("Pump.2"));
  EXPECT_EQ(KIVI3DGeoVisu_var(line.Find("Pump.2"))->BuildHighlightLook(firstLevel, lit), S_OK);

  Must(KIVIPrdGhost_var(line.Find("Pump.2"))->Deactivate());
  // The same path no longer leads to anything drawn once Pump.2 is switched off, so it has to fail
  // and not light up old representations.
  EXPECT_EQ(view->BuildHighlightLook(path, lit), E_FAIL);
}

TEST_F(Scene, TheColourOfAnInstanceWinsAndIsUndoneAndSaved) {
  const auto colorOf = [&](const char* path) {
    return ColorIn(Read(line.Find(path), KIVVisColor));
  };
  {
    const ShownRoot shown(line.Root());
    application.Do([&] { Paint(line.Find("Pump.2/Bolt.1"), KIVVisColor, kBlue); });
    // The colour is undone and redone before the bolt itself is painted red, so that kNone can be
    // checked while no other colour is inherited.
    line.Undo();
    EXPECT_EQ(colorOf("Pump.2/Bolt.1"), kNone);
    line.Redo();
    Paint(bolt.Root(), KIVVisColor, kRed);
    // Painting the reference reaches the occurrence that has no colour of its own, but not the one
    // that has.
    EXPECT_EQ(ShownColor("Pump.2/Bolt.1"), kBlue);
    EXPECT_EQ(ShownColor("Pump.1/Bolt.1"), kRed);
  }
  const TemporaryFolder folder;
  line.Reopen(folder);
  // The colour that was set on the occurrence is stored in the file of the line.
  EXPECT_EQ(colorOf("Pump.2/Bolt.1"), kBlue);

  KIVVisPropertiesValues values;
  // The result says that the instance has no colour of its own, and yet the values hold the red
  // that it gets from the bolt.
  EXPECT_EQ(KIVIPrdLocalGraphicProperties_var(line.Find("Pump.1/Bolt.1"))
                ->GetLocalPropertiesAtt(values, KIVVisColor, KIVVisLook, 0, 0),
            KIVVisNotSet);
  EXPECT_EQ(ColorIn(values), kRed);

  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  // A value set while the temporary scene is open covers the stored blue, which has to come back
  // when the scene ends.
  Paint(line.Find("Pump.2/Bolt.1"), KIVVisColor, 7);
  EXPECT_EQ(ColorIn(Read(line.Find("Pump.2/Bolt.1"), KIVVisAll)), 7u);
  scene = nullptr;
  EXPECT_EQ(ColorIn(Read(line.Find("Pump.2/Bolt.1"), KIVVisAll)), kBlue);
}

TEST_F(Scene, AFatherImposesItsColourUntilThatIsTakenBack) {
  const ShownRoot shown(line.Root());
  const KIVIProduct_var father = line.Find("Pump.2");
  // Sets the inheritance first and takes it back in the second round. Both times the flag has to
  // reach the bag that is already on view.
  for (const int imposed : {1, 0}) {
    KIVVisPropertiesValues values;
    values.SetInheritance(KIVVisColor, imposed);
    Must(KIVIVisProperties_var(father)->SetPropertiesAtt(values, KIVVisInheritance, KIVVisLook));
    TellViews(father, KIVVisInheritance);
    EXPECT_EQ(BagOf(father)->GetInheritanceMode() & KIVRep::ImposesColor,
              imposed ? KIVRep::ImposesColor : 0);
  }
}

TEST(OlderGraphicProperties, HideAnAssemblyByHidingItsParts) {
  // Must precede the machine, so that the variable is set before the products are made. This is
  // why the test does not use the fixture, whose machine would be built earlier.
  const ScopedEnv older("O_G_P_P_Variable", "1");
  Machine machine;
  const ShownRoot shown(machine.line.Root());
  Paint(machine.line.Find("Pump.2"), KIVVisShow, KIVHidden);

  const auto isHidden = [&](const char* path) {
    return BagOf(machine.line.Find(path))->GetValues().IsHidden();
  };
  // In this mode the assembly itself stays shown and its parts carry the hidden state. The parts
  // of the other pump are not touched.
  EXPECT_FALSE(isHidden("Pump.2"));
  EXPECT_TRUE(isHidden("Pump.2/Bolt.2"));
  EXPECT_FALSE(isHidden("Pump.1/Bolt.2"));
  EXPECT_TRUE(Read(machine.line.Find("Pump.2/Bolt.2"), KIVVisShow).IsHidden());

  const KIVIProduct_var pump = machine.line.Find("Pump.1");
  // Bolt.1 is hidden in a step of its own, before the pump. Undoing the pump must bring back
  // Bolt.2, which it had hidden, but leave Bolt.1 as it was.
  machine.application.Do([&] { Paint(machine.line.Find("Pump.1/Bolt.1"), KIVVisShow, KIVHidden); });
  machine.application.Do([&] { Paint(pump, KIVVisShow, KIVHidden); });
  machine.line.Undo();
  EXPECT_TRUE(isHidden("Pump.1/Bolt.1"));
  EXPECT_FALSE(isHidden("Pump.1/Bolt.2"));
}

TEST_F(Scene, IsExportedInBatchAsItIsAtThatTime) {
  const TemporaryFolder folder;
  const auto exported = [&](const char* name) {
    Must(KIVDocumentServices::SaveAs(line.Document(), folder.File(name), "wrl"));
    return folder.Read(name);
  };
  const std::string before = exported("before.wrl");
  EXPECT_THAT(before, HasSubstr("#VRML V2.0"));
  // The shift of Pump.2, by which the exported text tells whether that occurrence is in it. It has
  // to vanish below when the pump is removed.
  EXPECT_THAT(before, HasSubstr("translation 10 0 0"));
  EXPECT_THAT(before, HasSubstr("IndexedFaceSet"));

  line.Remove(line.Find("Pump.2"));
  // A bolt at a shift that occurs nowhere else, so that its line in the second export cannot come
  // from another component.
  Place(line.Add(line.Root(), bolt), 0, 0, 7);
  const std::string after = exported("after.wrl");
  EXPECT_THAT(after, Not(HasSubstr("translation 10 0 0")));
  EXPECT_THAT(after, HasSubstr("translation 0 0 7"));

  line.Save(folder);
  const KIVUnicodeString source = line.Path();
  // With all documents closed, the export has to open the file by its path. Its result must equal
  // the one from the open document, and the source must not stay in the session.
  CloseAllDocuments();
  const auto manager = KIVInstantiate<KIVIExportTypeManager>("KIVProduct_wrl");
  Must(manager->ExportData(source, folder.File("closed.wrl")));
  EXPECT_EQ(folder.Read("closed.wrl"), after);
  EXPECT_EQ(KIVDocumentServices::GetDocumentInSession(source), nullptr);
}

TEST_F(Scene, IsExportedWithWhatHasTakenThePlaceOfAnAssemblySinceTheLastTime) {
  const TemporaryFolder folder;
  const TestAssembly plant("Plant"), unit("Unit"), seal("Seal");
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  seal.Add(seal.Root(), nut);
  unit.Add(unit.Root(), seal);
  plant.Add(plant.Root(), unit);
  // The colour is given from the plant, along a path through the seal to the nut. The nut is then
  // removed, so the plant is saved with a property for an occurrence that no longer exists.
  Paint(plant.Find("Unit.1/Seal.1/Nut.1"), KIVVisColor, kRed);
  application.Do([&] { seal.Remove(seal.Find("Nut.1")); });
  plant.Reopen(folder);
  const auto exported = [&] {
    Must(KIVDocumentServices::SaveAs(plant.Document(), folder.File("plant.wrl"), "wrl"));
    return folder.Read("plant.wrl");
  };
  // Nothing with a shape is left in the plant. This first export also matters for the second,
  // which must not repeat what was found here.
  EXPECT_THAT(exported(), Not(HasSubstr("IndexedFaceSet")));

  const TestPart screw("Screw");
  screw.AddBox(1, 1, 1);
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(unit.Root())
             ->ReplaceProduct(KIVIAProduct_var(unit.Find("Seal.1")), KIVIAProduct_var(screw.Root()),
                              /*allInstances=*/0, successor.Out()));
  });
  // The screw has taken the place of the seal, so its box is the one shape that can appear.
  EXPECT_THAT(exported(), HasSubstr("IndexedFaceSet"));
}

TEST_F(Scene, AnExportLeavesTheShapesThatWereChosenForTheSession) {
  const TemporaryFolder folder;
  Must(KIVIProductRep_var(pump.Root())
           ->AddShape(KIVILinkableObject_var(bolt.AddBox(1, 1, 1))->GetName_B(0), "Hull"));
  const auto exported = [&] {
    Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("line.wrl"), "wrl"));
    return folder.Read("line.wrl");
  };
  const std::string usual = exported();
  const KIVIProductInSession_var second(line.Find("Pump.2"));
  // The case with the temporary scene has to come first: its end takes back the choice. The choice
  // made without a scene stays for the session, so `usual` would no longer fit after it.
  for (const bool isInScene : {true, false}) {
    KIVITransientModel_var scene;
    if (isInScene) Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    Must(second->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/0));
    const std::string chosen = exported();
    EXPECT_NE(chosen, usual);
    // Exported twice, because an export that reset the chosen shapes would show it in the second
    // file.
    EXPECT_EQ(exported(), chosen);
    scene = nullptr;
    // With a scene the shape is back after its end; without one nothing has ended and the choice
    // still holds.
    EXPECT_EQ(exported(), isInScene ? usual : chosen);
  }
}

TEST_F(Scene, AnExportThatCannotBeWrittenFailsAndChangesNoFile) {
  const TemporaryFolder folder;
  // The folder "missing" does not exist, so the file cannot be written. The export must not create
  // the folder or leave a partial file behind.
  const auto target = folder.Path() / "missing" / "line.wrl";
  EXPECT_EQ(ErrorKeyOf(KIVDocumentServices::SaveAs(line.Document(), target.c_str(), "wrl")),
            "ERR_2014");
  EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));

  line.Save(folder);
  const std::string document = folder.Read("Line.KIVProduct");
  // The target is the file of the document itself, which an export would overwrite. It has to be
  // refused on each of three ways: by SaveAs, by path, and with the open document.
  EXPECT_EQ(ErrorKeyOf(KIVDocumentServices::SaveAs(line.Document(), line.Path(), "wrl")),
            "ERR_2006");
  const auto manager = KIVInstantiate<KIVIExportTypeManager>("KIVProduct_wrl");
  EXPECT_EQ(ErrorKeyOf(manager->ExportData(line.Path(), line.Path())), "ERR_2006");
  EXPECT_EQ(ErrorKeyOf(manager->ExportData(line.Document(), line.Path())), "ERR_2006");
  // The refusals must come before anything is written, so the saved document still has the same
  // content.
  EXPECT_EQ(folder.Read("Line.KIVProduct"), document);
  const KIVUnicodeString source = line.Path();
  CloseAllDocuments();
  // The same failure for a source that is not open, where the document has to be loaded before the
  // export can fail.
  EXPECT_EQ(ErrorKeyOf(manager->ExportData(source, target.c_str())), "ERR_2014");
}

}  // namespace
