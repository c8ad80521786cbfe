/*
 * Tests how products in an assembly are updated, removed and synchronized, and how a feature
 * notices that products it depends on have moved. Most tests build a small assembly, mark a shape
 * or product out of date, and compare what shapes, references and instances answer before and
 * after an update. Test classes at the top plug into the platform, so that a test can script a
 * shape's computation through session state or set a feature's dependencies. Work run through the
 * application's Do is what Undo and Redo later step over. Whether an instance is asked for its
 * state before or after a change is often the very point of a test, so an IsUpToDate call that
 * looks idle may be part of the setup.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVTime.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdSynchronizationServices.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIVirtualLinkUpdate.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRemoval.h"
#include "product/model/PrdStartUps.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/TestAssembly.h"
#include "product/update/KIVPrdUpdateServices.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A feature that depends on whatever a test tells it, and has a virtual link.
class TestLink final : public KIVPrdRelayUserUpdate, public KIVIVirtualLinkUpdate {
  KIV_CLASS(TestLink)

 public:
  // The start-up is fetched under the same name that KIV_DEFINE_CLASS gets below, and the result
  // is used as a TestLink, so the two strings have to stay equal.
  static KIV_var<TestLink> New(const TestDocument& document) {
    return RetrieveStartUp("ASMVIEW")->Instanciate("link", document.Container());
  }

  // Each call allocates a new list copied from `modifiers`, so a receiver that alters its list
  // does not touch the test's. The int is left as the caller passed it.
  void GetModifiers(KIVListValKIVBaseUnknown_var*& list, KIVBaseUnknown_var& through,
                    int&) override {
    list = new KIVListValKIVBaseUnknown_var(modifiers);
    through = relay;
  }

  HRESULT SetVirtualLinkToUpdate() override {
    m_isLinkStale = true;
    return S_OK;
  }
  unsigned char IsVirtualLinkUpToDate() override { return !m_isLinkStale; }
  // The flag is cleared before the failure is returned, so the link counts as up to date
  // afterwards. RelayUpdate tests rely on both halves: Update() still answers 0, and the next
  // IsUpToDate() says yes.
  HRESULT UpdateVirtualLink() override {
    m_isLinkStale = false;
    return E_FAIL;  // which must not stop the update
  }

  KIVPrsLateDependenciesStatus Status() {
    KIVPrsLateDependenciesStatus status{};
    Must(GetDependenciesStatus(status));
    return status;
  }

  // Tests assign these directly. GetModifiers reads them on every call, so a new value counts from
  // the next call on.
  KIVListValKIVBaseUnknown_var modifiers;
  KIVBaseUnknown_var relay;

 private:
  bool m_isLinkStale = false;
};

KIV_DEFINE_CLASS(TestLink, KIVPrdRelayUserUpdate, KIVDataExtension, "ASMVIEW")
KIV_TIE(KIVISpecObject, TestLink)
KIV_TIE(KIVIVirtualLinkUpdate, TestLink)

/// A shape whose computation is the test's.
class TestShapeBuild final : public KIVIBuild {
  KIV_CLASS(TestShapeBuild)

 public:
  // Kept in session state rather than in the object, so a test can replace the function without
  // getting hold of the TestShapeBuild that will run it. The default answers 0 and leaves the
  // shape as it is, which suits tests that only care about the up-to-date state.
  struct Script {
    std::function<int(const KIVISpecObject_var& shape)> build = [](auto&) { return 0; };
  };
  // The script is looked up at the moment of the build, so the function assigned last is the one
  // that runs, even for shapes made earlier.
  int Build() override { return KIVSessionState<Script>().build(this); }
};

KIV_DEFINE_CLASS(TestShapeBuild, KIVBaseUnknown, KIVCodeExtension, "SHAPE")
KIV_TIE(KIVIBuild, TestShapeBuild)

/// Another application that takes part in updates, and objects to everything.
class TestProvider final : public KIVIUpdateProvider {
  KIV_CLASS(TestProvider)

 public:
  // Both answers are deliberately unlike a good result: 9 is no success and IsUpToDate says no. If
  // a caller mixed them into its own answer, the provider test would see something other than 0
  // and true.
  int Update(const KIVISpecObject_var& product, const KIVBaseUnknown_var&) override {
    updated.push_back(NameOf(product));
    return 9;
  }
  unsigned char IsUpToDate(const KIVISpecObject_var&, const KIVBaseUnknown_var&) override {
    return 0;
  }
  void Reserved2(const KIVISpecObject_var&) override {}
  int Reserved3(const KIVISpecObject_var&) override { return 0; }

  // Names of the products in the order in which they were passed to Update, with repeats kept.
  std::vector<std::string> updated;
};

KIV_DEFINE_CLASS(TestProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIUpdateProvider, TestProvider)

namespace {

/// A line with two pumps. A pump has a bolt, which is a part with a shape.
struct Line {
  // The pump is added twice, so Pump.1 and Pump.2 share one reference, and the single bolt shows
  // up as Bolt.1 of the pump itself, as Pump.1/Bolt.1 and as Pump.2/Bolt.1. Marking the one shape
  // therefore concerns all three.
  Line() {
    TestAssembly::Add(pump.Root(), bolt);
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), pump);
  }

  // Members are built in this order and destroyed in reverse, so the application is there before
  // the first document and outlives the last. `shape` has to come after `bolt`, which it is made
  // from.
  TestApplication application;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var shape = bolt.AddBox(1, 1, 5);
};

// A free function, so that it can also be handed to an algorithm as a predicate, as count_if does
// below.
bool IsUpToDate(const KIVISpecObject_var& feature) { return feature->IsUpToDate(); }
int Update(const KIVISpecObject_var& feature) { return feature->Update(); }

// Returns the message key of a KIVThrownError. If the work ends normally the result is a readable
// text that equals no expected key, so the comparison in the test fails with a clear message.
// Exceptions of other types pass through.
template <class Work>
std::string KeyThrownBy(Work work) {
  try {
    work();
  } catch (const KIVThrownError& thrown) {
    return thrown.Error()->GetMsgId();
  }
  return "nothing thrown";
}

// Products

TEST(ProductUpdate, GoesFromAnInstanceToTheShapesOfItsReference) {
  const Line f;
  const KIVIProduct_var instance = f.pump.Find("Bolt.1");
  // Brings everything to a known state first. The subscription below starts only after this
  // update, so its notification is not counted.
  ASSERT_EQ(Update(instance), 0);
  ASSERT_TRUE(IsUpToDate(f.bolt.Root()));

  KIVEventSubscriber view;
  int announced = 0;
  AddCallback(&view, KIVPrdGetRootEventDispatcher(), "KIVAsmShapeRepUpdatedNotification",
              [&](auto...) { ++announced; });
  f.shape->SetUpToDate(0);
  EXPECT_FALSE(IsUpToDate(instance));

  EXPECT_EQ(Update(instance), 0);
  EXPECT_TRUE(IsUpToDate(f.shape) && IsUpToDate(f.bolt.Root()) && IsUpToDate(instance));
  // The second update finds nothing left to do, which is why the count stays at 1 after two
  // updates.
  EXPECT_EQ(Update(instance), 0);
  EXPECT_EQ(announced, 1);
}

TEST(ProductUpdate, OfAnAssemblyTakesAlongTheComponentsThatFollowTheirReferences) {
  const Line f;
  const TestAssembly other("Other");
  // The same bolt in an assembly that is not under the line. It shares the changed shape but must
  // not be touched by the line's update.
  const KIVIProduct_var elsewhere = TestAssembly::Add(other.Root(), f.bolt);
  // Makes Pump.2 flexible, so that its bolt follows the reference by itself while the bolt in
  // Pump.1 goes along with its rigid pump. The update has to reach both kinds.
  KIVIBlockMovable_var(f.line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  const KIVIProduct_var below[] = {f.pump.Find("Bolt.1"), f.line.Find("Pump.1/Bolt.1"),
                                   f.line.Find("Pump.2/Bolt.1")};
  const auto areUpToDate = [&] { return std::ranges::count_if(below, IsUpToDate); };
  // Three instances below the line plus the one elsewhere make 4. The sum also asks each of them
  // once before the change.
  ASSERT_EQ(areUpToDate() + IsUpToDate(elsewhere), 4);

  f.shape->SetUpToDate(0);
  EXPECT_EQ(areUpToDate(), 0);
  EXPECT_EQ(Update(f.line.Root()), 0);
  EXPECT_EQ(areUpToDate(), 3);
  EXPECT_FALSE(IsUpToDate(elsewhere));
}

TEST(ProductUpdate, OfAComponentThatMovesWithItsAssemblyReachesItsPart) {
  const Line f;
  const KIVIProduct_var deep = f.line.Find("Pump.1/Bolt.1");
  ASSERT_TRUE(IsUpToDate(f.pump.Find("Bolt.1")));
  // The second round checks that the first update has not ended the connection: a new change must
  // again be seen and again be reached from the instance deep in the rigid pump.
  for (int time : {1, 2}) {
    SCOPED_TRACE(time);
    f.shape->SetUpToDate(0);
    EXPECT_FALSE(IsUpToDate(deep));
    EXPECT_EQ(Update(deep), 0);
    EXPECT_TRUE(IsUpToDate(f.bolt.Root()) && IsUpToDate(deep));
  }
}

TEST(ProductUpdate, APartThatWasChangedAloneIsOutOfDateInItsAssemblies) {
  Line f;
  const TestPart nut("Nut");
  const TemporaryFolder folder;
  f.line.Save(folder);
  nut.Save(folder);
  // The paths have to be read while the documents are still open, since everything is closed next.
  const KIVUnicodeString linePath = f.line.Path(), partPaths[] = {f.bolt.Path(), nut.Path()};
  CloseAllDocuments();
  KIVStartOpen();  // opening both parts counts as one open
  for (const KIVUnicodeString& path : partPaths) TestAssembly::Open(path);
  KIVEndOpen();
  // Platform lists count from 1, so this is the first shape of the reopened bolt.
  const KIVISpecObject_var shape(KIVShapeServices::ListShapes(f.bolt.Document())[1]);
  const double size[] = {2, 2, 2};
  f.application.Do([&] { Must(KIVShapeServices::ResizeBox(shape, size)); });
  // The line stays closed while the bolt is changed and reopened. Its instances had no chance to
  // watch the change and can learn of it only from what the documents hold.
  f.bolt.Reopen(folder);
  TestAssembly::Open(linePath);
  EXPECT_FALSE(IsUpToDate(f.bolt.Root()) || IsUpToDate(f.pump.Find("Bolt.1")));
  Update(f.line.Root());
  EXPECT_TRUE(IsUpToDate(f.bolt.Root()) && IsUpToDate(f.pump.Find("Bolt.1")));
}

TEST(ProductUpdate, AProductIsOutOfDateAfterAChangeOfItsShapeThatCameBeforeAnyQuestion) {
  Line f;
  const TemporaryFolder folder;
  const KIVUnicodeString cratePath = folder.File("Crate.KIVShape");
  KIVIProduct_var crate;  // its shape is a whole document
  Must(KIVPrdServices::CreateLocalRefLinkedToDocId(NewShapeDocument(cratePath)->GetDocId(),
                                                   f.line.Root(), crate.Out()));
  // The name is kept instead of the instance, because the line is reopened twice before the crate
  // is looked up again.
  const std::string crateName = NameOf(TestAssembly::Add(f.line.Root(), crate));
  f.line.Reopen(folder);
  TestAssembly::Open(cratePath);
  f.application.Do([&] {
    const double size[] = {2, 2, 2};
    // Goes through all open documents, so the box in the bolt and the one in the crate's own shape
    // document both change, and both ways of giving a product a shape are covered.
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      for (const KIVISpecObject_var box : KIVShapeServices::ListShapes(document)) {
        Must(KIVShapeServices::ResizeBox(box, size));
      }
    }
  });
  f.line.Reopen(folder);
  EXPECT_FALSE(IsUpToDate(f.line.Find("Pump.1/Bolt.1"))) << "asked before the element it shows";
  EXPECT_FALSE(IsUpToDate(f.pump.Find("Bolt.1")));
  EXPECT_FALSE(IsUpToDate(f.line.Find(crateName)));
}

TEST(ProductUpdate, PassesOnWhatAShapeAnswersOrThrows) {
  const Line f;
  const KIVIProduct_var instance = f.pump.Find("Bolt.1");
  auto& build = KIVSessionState<TestShapeBuild::Script>().build;
  f.shape->SetUpToDate(0);

  // The shape is marked only once. A build that answers 7 leaves it out of date, so the next
  // update calls the build again and meets the one that throws.
  build = [](auto&) { return 7; };
  EXPECT_EQ(Update(instance), 7);
  // The return type must be written out. A lambda without a return statement is deduced as void
  // and would not convert to a function that returns int.
  build = [](auto&) -> int { KIVInputError("broken", "test").raise(); };
  EXPECT_EQ(KeyThrownBy([&] { Update(instance); }), "broken");
  EXPECT_FALSE(IsUpToDate(f.bolt.Root()) || IsUpToDate(instance));
}

TEST(ProductUpdate, AShapeIsComputedOnceThoughEachOfItsFacesAsksForAnUpdate) {
  const Line f;
  int builds = 0;
  KIVSessionState<TestShapeBuild::Script>().build = [&](auto&) {
    // The first edge is 6 in the first build and 7 in the second, so each build really changes the
    // geometry and its faces. A change made during the build must not lead to another build.
    const double size[] = {5.0 + ++builds, 6, 7};
    Must(KIVShapeServices::ResizeBox(f.shape, size));
    return 0;
  };
  f.shape->SetUpToDate(0);
  Update(f.shape);
  EXPECT_TRUE(IsUpToDate(f.shape));
  EXPECT_EQ(builds, 1);
  f.shape->SetUpToDate(0);
  Update(f.shape);
  EXPECT_EQ(builds, 2);
}

/// Parts that are designed side by side. A shape that follows another one is 1 higher than that.
struct SideBySide : testing::Test {
  // Sets up Lid.1, Housing.1, Screw.1 and Drive.1 in the machine, with Pump.1 inside the drive.
  // Drive.1 has to be filled for paths such as Drive.1/Pump.1 to resolve. The script captures
  // `this`, so it must not run after the fixture is gone.
  SideBySide() {
    drive.Add(drive.Root(), pump);
    for (const TestPart* part : {&lid, &housing, &screw}) machine.Add(machine.Root(), *part);
    machine.Add(machine.Root(), drive);
    KIVSessionState<TestShapeBuild::Script>().build = [this](const KIVISpecObject_var& shape) {
      const auto input = inputs.find(shape);
      // A shape that follows nothing keeps its size and reports success.
      if (input == inputs.end()) return 0;
      // The input is updated before its face is read, otherwise the height could come from the
      // neighbour's previous state. A neighbour 10 high then gives a shape 11 high.
      KIVISpecObject_var(input->second)->Update();
      KIVBaseUnknown_var face;
      Must(input->second->GetObject(face.Out()));
      Resize(shape, HeightOf(KIVIConnector_var(face)->GiveReferenceObject()) + 1);
      return 0;
    };
  }

  // Takes the third coordinate of the first triangle corner. One corner is enough, because the top
  // face of a box is level.
  static double HeightOf(const KIVGeometry_var& face) { return face->GetTriangles()[2]; }
  static KIVILinkableObject_var TopOf(const KIVISpecObject_var& shape) {
    return KIVShapeServices::FindElement(shape, "Face.6");
  }
  static void Resize(const KIVISpecObject_var& shape, double height) {
    const double size[] = {1, 1, height};
    Must(KIVShapeServices::ResizeBox(shape, size));
  }
  KIVISpecObject_var AddShape(const TestPart& part, const char* name) const {
    const KIVISpecObject_var shape = part.AddBox(1, 1, 10);
    // Publish answers with a truth value while Must expects an HRESULT, hence the translation.
    // What is published is a connector to the top face, which is how a follower gets at the
    // height.
    Must(KIVIPrdObjectPublisher_var(part.Root())
                 ->Publish(name, part.Root()->AddConnector(TopOf(shape), nullptr))
             ? S_OK
             : E_FAIL);
    return shape;
  }
  /// The shape, which lies in the part of `context`, follows that public name.
  void Follow(const KIVISpecObject_var& shape, const char* context, const char* neighbour,
              const char* name) {
    // Both names are paths from the machine. The input is created on the reference of `from`, so
    // it belongs to the part and not to one placement of it, while the two components tell which
    // placements are meant.
    const KIVIProduct_var from = machine.Find(context), to = machine.Find(neighbour);
    KIVListPtrIUnknown path{from.GetComponent(), to.GetComponent()};
    const auto target =
        KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(to)->GetPublishedObject(name));
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(from->GetReferenceProduct())
             ->CreateInput(&path, target, input.Out()));
    Watch(shape, input);
    // Unconditional, because Watch marks the shape only if its input is out of date already.
    // Without this, a follower of an up-to-date neighbour would never take over its height.
    shape->SetUpToDate(0);
  }
  // Separate from Follow so that a shape can also be tied to an input that already exists, as
  // after a reopen. The map tells the build script what to read, and AddINObject tells the
  // platform about the dependency; both are needed.
  void Watch(const KIVISpecObject_var& shape, const KIVISpecObject_var& input) {
    inputs[shape] = input;
    shape->AddINObject(input);
    if (!IsUpToDate(input)) shape->SetUpToDate(0);
  }

  TestApplication application;
  const TestAssembly machine{"Machine"}, drive{"Drive"};
  const TestPart lid{"Lid"}, housing{"Housing"}, screw{"Screw"}, pump{"Pump"};
  std::map<KIVISpecObject_var, KIVIPrdContextInput_var> inputs;
};

TEST_F(SideBySide, PartsMayUseEachOtherButAShapeThatUsesItselfIsLeftOutByName) {
  const KIVISpecObject_var rim = AddShape(lid, "Rim"), seat = AddShape(housing, "Seat"),
                           knob = AddShape(lid, "Knob"), hinge = AddShape(housing, "Hinge"),
                           thread = AddShape(screw, "Thread"), head = AddShape(screw, "Head");
  // Gives the chain knob 10, seat 11, rim 12, thread 13, and apart from it hinge 10, head 11. Lid
  // and housing use each other, yet no shape depends on itself. The links are made from the far
  // end backwards, so working through them in order of creation would give wrong heights.
  Follow(thread, "Screw.1", "Lid.1", "Rim");
  Follow(rim, "Lid.1", "Housing.1", "Seat");
  Follow(seat, "Housing.1", "Lid.1", "Knob");
  Follow(head, "Screw.1", "Housing.1", "Hinge");
  EXPECT_EQ(Update(machine.Root()), 0);
  const auto heights = [&] {
    std::vector<double> all;
    for (const auto& each : {knob, seat, rim, thread, head}) all.push_back(HeightOf(TopOf(each)));
    return all;
  };
  EXPECT_THAT(heights(), ElementsAre(10, 11, 12, 13, 11));
  for (const auto& [shape, input] : inputs) EXPECT_TRUE(IsUpToDate(shape));

  // Closes a circle: the seat follows the knob, and now the knob follows the seat.
  Follow(knob, "Lid.1", "Housing.1", "Seat");
  // The hinge lies outside the circle and is set to 20 and then 21, so the head must become 21 and
  // then 22 while the others keep their heights. The second round shows that the failure is
  // reported again and still holds up nothing else.
  for (int i = 0; i < 2; ++i) {
    Resize(hinge, 20 + i);
    EXPECT_EQ(Update(machine.Root()), 1);
    const KIVError_var reason = KIVError::KIVGetLastError(E_FAIL);
    ASSERT_TRUE(reason);
    // The circle runs through both parts, so either name is accepted.
    EXPECT_THAT(reason->GetNLSMessage().ConvertToChar(), testing::ContainsRegex("Lid|Housing"));
    EXPECT_THAT(heights(), ElementsAre(10, 11, 12, 13, 21 + i));
    EXPECT_FALSE(IsUpToDate(knob));
  }
}

// The parameter decides whether the pump in the drive also follows the lid, so that the lid and
// the drive depend on each other.
struct UsingEachOther : SideBySide, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(OrNot, UsingEachOther, testing::Bool());

TEST_P(UsingEachOther, WhatFollowsANameOfAnAssemblyNeedsOneUpdateAlsoWhenThatWasNotSaved) {
  long long now = 1'000'000;
  // Each reading is 60 later than the one before, so no two time stamps can coincide and hide
  // which change came first.
  KIVSetClock([&] { return now += 60; });
  const KIVISpecObject_var body = AddShape(pump, "Top"), cover = AddShape(lid, "Cover");
  const KIVIPrdObjectPublisher_var publisher = drive.Root();
  // The name is first published without an object and then passed on to the pump's own "Top", so
  // the lid's cover reaches the pump's shape through a name of the drive.
  publisher->Publish("Datum", nullptr);
  publisher->PublishLowerPublication("Datum", KIVIPrdObjectPublisher_var(drive.Find("Pump.1")),
                                     "Top");
  Follow(cover, "Lid.1", "Drive.1", "Datum");
  if (GetParam()) {
    AddShape(lid, "Hinge");
    Follow(AddShape(pump, "Foot"), "Drive.1/Pump.1", "Lid.1", "Hinge");
  }
  Update(machine.Root());
  const TemporaryFolder folder;
  machine.Save(folder);
  // The body grows from 10 to 15, so the cover goes from 11 to 16 in the next update, which is the
  // height expected after the reopen.
  Resize(body, 15);
  Update(machine.Root());
  // The drive is left out on purpose. It is the assembly whose published name the cover follows,
  // and its file stays as it was before the change.
  for (const TestDocument* each : std::initializer_list<const TestDocument*>{&pump, &lid, &machine})
    Must(KIVDocumentServices::Save(each->Document()));

  const KIVUnicodeString path = machine.Path();
  CloseAllDocuments();
  TestAssembly::Open(path);
  // The cover was the first shape added to the lid, so it is found at index 1 with or without the
  // hinge.
  const KIVISpecObject_var reopened = KIVShapeServices::ListShapes(lid.Document())[1];
  KIVListValKIVBaseUnknown_var found, *list = &found;
  Must(lid.Root()->GetObjectsFromContext(1, list));
  // The reopened shape is a new key, so the map has no entry for it and the script would leave it
  // alone. Watch ties it to the input found in the document.
  Watch(reopened, found[1]);
  Update(machine.Root());
  EXPECT_EQ(HeightOf(TopOf(reopened)), 16);
  EXPECT_TRUE(IsUpToDate(reopened));
}

TEST(ProductUpdate, IsRefusedForTheShapeOfALocalPartByItsName) {
  const Line f;
  const KIVIProduct_var guard = f.pump.Add(f.pump.Root(), "Guard")->GetReferenceProduct();
  const double size[] = {1, 1, 1};
  KIVISpecObject_var box;
  // The box is made in the pump's container, as the guard has no document of its own. That is why
  // the refusal has to name the pump's document beside the part and the shape.
  Must(KIVShapeServices::MakeBox(f.pump.Container(), "Mesh", size, box));
  ASSERT_EQ(guard->AddShapeRepresentation(KIVILinkableObject_var(box), "Default"), 1);
  box->SetUpToDate(0);
  try {
    Update(f.pump.Root());
    FAIL() << "not refused";
  } catch (const KIVThrownError& refusal) {
    for (const char* name : {"Guard", "Mesh", "Pump.KIVProduct"}) {
      EXPECT_THAT(refusal.what(), HasSubstr(name));
    }
  }
}

TEST(ProductUpdate, FollowsAShapeThatCameAfterTheFirstTestAlsoAfterARedo) {
  Line f;
  const TestPart nut("Nut");
  const KIVIProduct_var instance = TestAssembly::Add(f.pump.Root(), nut);
  // Asked while the nut has no shape yet, so the shape added next must be picked up by a
  // connection that already exists.
  ASSERT_TRUE(IsUpToDate(instance));

  KIVISpecObject_var shape;
  f.application.Do([&] { shape = nut.AddBox(1, 1, 1); });
  shape->SetUpToDate(0);
  EXPECT_FALSE(IsUpToDate(instance));
  Update(instance);
  EXPECT_TRUE(IsUpToDate(shape));

  nut.Undo();
  EXPECT_TRUE(IsUpToDate(nut.Root()));
  nut.Redo();
  // After the redo the same shape is marked again. The part must notice, which means that it has
  // to watch a shape again once a redo has brought it back.
  shape->SetUpToDate(0);
  EXPECT_FALSE(IsUpToDate(nut.Root()));

  Update(nut.Root());
  shape->SetUpToDate(0);
  // Only the shape is updated, so the part itself still has to catch up. Adding a second box must
  // not make the part look current.
  Update(shape);
  nut.AddBox(2, 2, 2);
  EXPECT_FALSE(IsUpToDate(nut.Root())) << "another shape hides no change of the first";
}

TEST(ProductUpdate, TheOneThatMovesAsAWholeFollowsItsReferenceAlsoAfterUndoAndRedo) {
  Line f;
  const TestAssembly plant("Plant");
  TestAssembly::Add(plant.Root(), f.line);
  const KIVIProduct_var line = plant.Find("Line.1"), pump = plant.Find("Line.1/Pump.1"),
                        bolt = plant.Find("Line.1/Pump.1/Bolt.1");
  const auto whoFollows = [&] {
    std::string names;
    for (const KIVIProduct_var& each : {line, pump, bolt}) {
      bool follows = false;
      // The answer is dropped. The call is here only for what asking does to the product before
      // GetFollowingItsRef is read.
      IsUpToDate(each);
      KIVAsmPartUpdtCalls_var(each)->GetFollowingItsRef(follows);
      // Names are joined, so two followers at once would read "Line.1Pump.1" and fail. Exactly one
      // product on the path may follow: the outermost one that moves as a whole.
      if (follows) names += NameOf(each);
    }
    return names;
  };
  EXPECT_EQ(whoFollows(), "Line.1");

  const KIVIBlockMovable_var assembly(line), part(pump);
  f.application.Do([&] { assembly->MakeSoftAssembly(nullptr); });
  EXPECT_EQ(whoFollows(), "Pump.1");
  f.application.Do([&] { part->MakeSoftAssembly(nullptr); });
  EXPECT_EQ(whoFollows(), "Bolt.1");
  f.application.Do([&] { part->MakeRigidAssembly(nullptr); });
  EXPECT_EQ(whoFollows(), "Pump.1");
  f.application.Do([&] { assembly->MakeRigidAssembly(nullptr); });
  EXPECT_EQ(whoFollows(), "Line.1");

  std::vector<std::string> undone, redone;
  // Each undo leads to the state before a command. Taking back the last one gives Pump.1 again,
  // then Bolt.1, Pump.1 and Line.1. Redo passes through the same names in the same order, because
  // the four commands go in and back out.
  for (int i = 0; i < 4; ++i) plant.Undo(), undone.push_back(whoFollows());
  for (int i = 0; i < 4; ++i) plant.Redo(), redone.push_back(whoFollows());
  EXPECT_THAT(undone, ElementsAre("Pump.1", "Bolt.1", "Pump.1", "Line.1"));
  EXPECT_THAT(redone, ElementsAre("Pump.1", "Bolt.1", "Pump.1", "Line.1"));
}

TEST(ProductUpdate, ProvidersTakePartAndChangeNoAnswer) {
  const Line f;
  const auto provider = KIVNew<TestProvider>();
  // The provider belongs to the bolt's document, so the update of an instance in the pump must
  // reach it with the reference, which is named "Bolt".
  Must(KIVIProviders_var(f.bolt.Document())->AddProvider(IID_KIVIUpdateProvider, provider));
  f.shape->SetUpToDate(0);

  EXPECT_EQ(Update(f.pump.Find("Bolt.1")), 0);
  EXPECT_THAT(provider->updated, ElementsAre("Bolt"));
  EXPECT_TRUE(IsUpToDate(f.bolt.Root()));
}

TEST(ProductUpdate, LeavesTheReferenceAloneAtDepthZero) {
  const Line f;
  const int depth = 0;
  KIVSettingRepository::GetRepository("Assembly")->StoreSetting("UpdDepth", &depth);
  Update(f.line.Root());  // reads the setting
  f.shape->SetUpToDate(0);

  // At depth zero an answer of 0 does not mean that the shape was computed: instance and shape
  // both remain out of date.
  EXPECT_EQ(Update(f.pump.Find("Bolt.1")), 0);
  EXPECT_FALSE(IsUpToDate(f.shape) || IsUpToDate(f.pump.Find("Bolt.1")));
  Update(f.line.Root());
  EXPECT_FALSE(IsUpToDate(f.bolt.Root())) << "no later update would reach the shape";
}

TEST(ProductUpdate, AnInstanceFollowsItsReferenceWhenItIsActiveRigidAndFreeToMove) {
  const Line f;
  KIVIBlockMovable_var(f.line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  Must(KIVIPrdGhost_var(TestAssembly::Add(f.line.Root(), "Spare"))->Deactivate());

  // Pump.1 is rigid and follows, so its bolt only goes along. Pump.2 is soft, which turns both
  // answers around. Spare.1 is switched off and does not follow at all.
  const std::pair<const char*, bool> cases[] = {
      {"Pump.1", true},        {"Pump.1/Bolt.1", false}, {"Pump.2", false},
      {"Pump.2/Bolt.1", true}, {"Spare.1", false},
  };
  for (const auto& [path, expected] : cases) {
    const KIVAsmPartUpdtCalls_var inputs = f.line.Find(path);
    IsUpToDate(inputs);
    // Starts as the opposite of what is expected, so a call that leaves the variable untouched
    // fails the test.
    bool follows = !expected;
    inputs->GetFollowingItsRef(follows);
    EXPECT_EQ(follows, expected) << path;
  }
}

TEST(ProductUpdate, AnInstanceFollowsAgainAfterTheUndoOfItsRemoval) {
  Line f;
  const KIVIProduct_var instance = f.pump.Find("Bolt.1");
  // Updated before its removal, so the instance has a connection to its reference that the removal
  // ends and the undo has to restore.
  Update(instance);
  f.application.Do([&] { TestAssembly::Remove(instance); });
  f.pump.Undo();
  Update(instance);

  f.shape->SetUpToDate(0);
  EXPECT_FALSE(IsUpToDate(instance));
}

TEST(ProductUpdate, AComponentThatAnUndoBringsBackFollowsAnUndoneChangeOfItsPart) {
  Line f;
  const KIVIProduct_var instance = f.pump.Find("Bolt.1");
  EXPECT_TRUE(IsUpToDate(instance));
  f.application.Do([&] { TestAssembly::Remove(instance); });
  f.pump.Undo();
  f.application.Do([&] { f.shape->SetUpToDate(0); });
  EXPECT_FALSE(IsUpToDate(instance));
  // The removal has been taken back already, so this undo concerns the marking of the shape.
  f.pump.Undo();
  EXPECT_TRUE(IsUpToDate(instance));
}

TEST(ProductUpdate, AComponentThatAnUndoOrRedoBringsBackMissesNothingWhileItIsSwitchedOff) {
  // In the first round the component returns by the undo of its removal, in the second by the redo
  // of its addition. What follows is the same for both.
  for (const bool isUndo : {true, false}) {
    Line f;
    KIVIProduct_var instance;
    f.application.Do([&] { instance = TestAssembly::Add(f.pump.Root(), f.bolt); });
    Update(instance);
    if (isUndo) f.application.Do([&] { TestAssembly::Remove(instance); });
    f.pump.Undo();
    if (!isUndo) f.pump.Redo();
    Must(KIVIPrdGhost_var(instance)->Deactivate());
    f.shape->SetUpToDate(0);
    Update(f.bolt.Root());
    Must(KIVIPrdGhost_var(instance)->Activate());
    // The part itself is up to date again, but its change and its update both happened while the
    // component was off, so the component still needs an update of its own.
    EXPECT_FALSE(IsUpToDate(instance)) << isUndo;
  }
}

TEST(ProductUpdate, AComponentThatARedoBringsBackKnowsWhatItsPartWentThrough) {
  Line f;
  KIVIProduct_var instance;
  f.application.Do([&] { instance = TestAssembly::Add(f.pump.Root(), f.bolt); });
  Update(instance);
  for (const bool isUpdatedMeanwhile : {false, true}) {
    // Only the addition went through Do, so in both rounds this takes away the component and Redo
    // brings it back.
    f.pump.Undo();
    f.shape->SetUpToDate(0);
    if (isUpdatedMeanwhile) Update(f.bolt.Root());
    f.pump.Redo();
    // Out of date in both rounds: updating the part meanwhile does not make up for what the
    // component has missed.
    EXPECT_FALSE(IsUpToDate(instance)) << isUpdatedMeanwhile;
    Update(instance);
  }
}

TEST(ProductUpdate, ThatIsRedoneCountsAlsoForAComponentThatARedoHasBroughtBack) {
  Line f;
  KIVIProduct_var instance;
  // Each step is paired with the answer expected after it. The same table serves for doing and for
  // redoing, so a redo must lead to the very states that the first run had.
  const std::pair<std::function<void()>, bool> steps[] = {
      {[&] { instance = TestAssembly::Add(f.pump.Root(), f.bolt); }, true},
      {[&] { f.shape->SetUpToDate(0); }, false},
      {[&] { Update(f.pump.Root()); }, true}};
  for (const auto& [work, isUpToDate] : steps) {
    f.application.Do(work);
    EXPECT_EQ(IsUpToDate(instance), isUpToDate);
  }
  for (int step = 0; step < 3; ++step) f.pump.Undo();
  for (const auto& [work, isUpToDate] : steps) {
    f.pump.Redo();
    EXPECT_EQ(IsUpToDate(instance), isUpToDate);
  }
  // This time nobody asks between the steps, so the right answer cannot come from a question asked
  // along the way.
  for (int step = 0; step < 3; ++step) f.pump.Undo();
  for (int step = 0; step < 3; ++step) f.pump.Redo();
  EXPECT_TRUE(IsUpToDate(instance)) << "first asked after all";
}

TEST(ProductUpdate, OfAnAssemblyReachesAComponentThatARedoHasBroughtBack) {
  Line f;
  KIVIProduct_var instance;
  f.application.Do([&] { instance = TestAssembly::Add(f.pump.Root(), f.bolt); });
  EXPECT_TRUE(IsUpToDate(instance));
  f.pump.Undo();
  f.pump.Redo();
  f.shape->SetUpToDate(0);
  Update(f.pump.Root());
  EXPECT_TRUE(IsUpToDate(instance));
}

/// The paths of products that are out of date. As the specification tree does, it asks all of them.
std::string OutOfDateBelow(const KIVIProduct_var& product, const std::string& path = "") {
  // One path per line. The product asked first has an empty path and shows as a bare line break, a
  // bolt below it for example as "/Line.1/Bolt.1". Children are asked even if their parent is up
  // to date, since the two may disagree.
  std::string found = IsUpToDate(product) ? "" : path + "\n";
  for (const KIVIProduct_var& child : ChildrenOf(product)) {
    found += OutOfDateBelow(child, path + "/" + NameOf(child));
  }
  return found;
}

TEST(ProductUpdate, OfAnAssemblyReachesWhatAComponentHasMissedBeforeAnUndo) {
  // Each command ends with one undoable step, which the loop below takes back. What it does
  // outside Do stays, and that is what a component may have missed.
  const std::function<void(Line&, const KIVIProduct_var& hall)> commands[] = {
      [](Line& f, auto& hall) {  // the component is away with the product around it
        EXPECT_EQ(OutOfDateBelow(hall), "");
        f.application.Do([&] { TestAssembly::Remove(f.line.Find("Gear.1")); });
        f.shape->SetUpToDate(0);
        Update(f.bolt.Root());
      },
      [](Line& f, auto& hall) {  // one place of the part is updated alone, and then the rest
        f.shape->SetUpToDate(0);
        EXPECT_NE(OutOfDateBelow(hall), "");
        Update(f.line.Find("Bolt.1"));
        f.application.Do([&] { Update(hall); });
      }};
  for (const auto& command : commands) {
    SCOPED_TRACE(&command - commands);
    // A new line for each command, so that no state carries over. The bolt then sits in the pumps,
    // directly in the line and in the gear, so one shape change concerns places at different
    // depths.
    Line f;
    const TestAssembly hall("Hall");
    TestAssembly::Add(hall.Root(), f.line);
    TestAssembly::Add(f.line.Root(), f.bolt);
    TestAssembly::Add(TestAssembly::Add(f.line.Root(), "Gear"), f.bolt);
    command(f, hall.Root());
    hall.Undo();
    Update(hall.Root());
    EXPECT_EQ(OutOfDateBelow(hall.Root()), "");
  }
}

TEST(ProductUpdate, ThatIsUndoneIsMissingInAComponentThatWasFirstAskedAfterIt) {
  Line f;
  const KIVIProduct_var instance = f.pump.Find("Bolt.1");
  f.application.Do([&] { f.shape->SetUpToDate(0); });
  f.application.Do([&] { Update(f.pump.Root()); });
  // First asked only now, after both steps. The undo must still bring back the state between them,
  // though the instance never reported it.
  EXPECT_TRUE(IsUpToDate(instance));
  f.pump.Undo();
  EXPECT_FALSE(IsUpToDate(instance));
  f.pump.Redo();
  EXPECT_TRUE(IsUpToDate(instance));
}

TEST(ProductUpdate, AComponentAgreesWithItsPartAfterUndoAndRedoWheneverItIsFirstAsked) {
  for (const bool isAskedBefore : {true, false}) {
    Line f;
    const KIVIProduct_var instance = f.pump.Find("Bolt.1");
    f.application.Do([&] { f.shape->SetUpToDate(0); });
    // If the round is to leave the instance unasked, the first operand is true and the question is
    // not evaluated at all.
    EXPECT_TRUE(!isAskedBefore || !IsUpToDate(instance));
    f.bolt.Undo();
    EXPECT_TRUE(IsUpToDate(instance)) << isAskedBefore;
    f.bolt.Redo();
    EXPECT_FALSE(IsUpToDate(instance)) << isAskedBefore;
  }
}

TEST(ProductUpdate, AComponentFirstAskedWhileItsPartIsOutOfDateStaysSoUntilItsOwnUpdate) {
  const Line f;
  // `stored` is the bolt in the pump's own document and `shown` is the same component seen through
  // the line. The guard gets `shown` as its input, so it must go out of date along with it.
  const KIVISpecObject_var stored = f.pump.Find("Bolt.1"), shown = f.line.Find("Pump.1/Bolt.1"),
                           user = TestAssembly::Add(f.line.Root(), "Guard")->GetReferenceProduct();
  user->AddINObject(shown);
  f.shape->SetUpToDate(0);
  // The second question is reached only if the first is answered with no, so passing means that
  // both were asked, `shown` before `stored`.
  EXPECT_FALSE(IsUpToDate(shown) || IsUpToDate(stored));
  EXPECT_FALSE(IsUpToDate(user)) << "it is computed from the component";
  for (const auto& step : {KIVPrdUpdateServices::InitUpdateLinks,
                           KIVPrdUpdateServices::RemoveUpdateLinks}) {  // as windows come and go
    Must(step(f.pump.Root()));
    EXPECT_FALSE(IsUpToDate(shown) || IsUpToDate(stored));
  }
  // Updating the part alone is not enough for its components. They wait for an update that goes
  // through them, as that of the line does.
  Update(f.bolt.Root());
  EXPECT_FALSE(IsUpToDate(shown) || IsUpToDate(stored));
  Update(f.line.Root());
  EXPECT_TRUE(IsUpToDate(shown) && IsUpToDate(stored));
}

TEST(ProductUpdate, AComponentThatIsSwitchedOffMissesTheUpdateOfItsPartUntilItsOwn) {
  for (const bool isUpdatedWhileOff : {false, true}) {
    const Line f;
    const KIVISpecObject_var instance = f.pump.Find("Bolt.1");
    f.shape->SetUpToDate(0);
    EXPECT_FALSE(IsUpToDate(instance)) << "first asked now";
    Update(f.bolt.Root());
    Must(KIVIPrdGhost_var(instance)->Deactivate());
    EXPECT_FALSE(IsUpToDate(instance));
    // An update of the instance itself counts even while it is switched off, and is the only
    // difference between the two rounds.
    if (isUpdatedWhileOff) Update(instance);
    Must(KIVIPrdGhost_var(instance)->Activate());
    EXPECT_EQ(IsUpToDate(instance), isUpdatedWhileOff);
  }
}

TEST(ProductUpdate, APartOfAnAssemblyThatIsRigidAgainShowsTheStateOfTheStoredOne) {
  const Line f;
  const KIVIBlockMovable_var pump = f.line.Find("Pump.1");
  pump->MakeSoftAssembly(nullptr);
  const KIVISpecObject_var part = f.line.Find("Pump.1/Bolt.1");
  EXPECT_TRUE(IsUpToDate(f.pump.Find("Bolt.1")) && IsUpToDate(part));
  f.shape->SetUpToDate(0);
  // Reaches the bolt stored in the pump, but not the one in the line's flexible Pump.1, which has
  // a state of its own until the pump is rigid again.
  Update(f.pump.Root());
  EXPECT_FALSE(IsUpToDate(part));
  pump->MakeRigidAssembly(nullptr);
  EXPECT_TRUE(IsUpToDate(part));
}

TEST(ProductUpdate, APartOfAFlexibleAssemblyMissesAnUpdateThatIsUndone) {
  Line f;
  KIVIBlockMovable_var(f.line.Find("Pump.1"))->MakeSoftAssembly(nullptr);
  const KIVIProduct_var part = f.line.Find("Pump.1/Bolt.1");
  EXPECT_TRUE(IsUpToDate(f.pump.Find("Bolt.1")) && IsUpToDate(part));
  const std::pair<std::function<void()>, bool> steps[] = {{[&] { f.shape->SetUpToDate(0); }, false},
                                                          {[&] { Update(f.pump.Root()); }, false},
                                                          {[&] { Update(f.line.Root()); }, true}};
  for (const auto& [work, isUpToDate] : steps) {
    f.application.Do(work);
    EXPECT_EQ(IsUpToDate(part), isUpToDate);
  }
  // The states before the third, second and first step. Undoing the line's update brings the
  // missed change back, and only undoing the marking itself makes the part current.
  for (const bool expected : {false, false, true}) {
    f.line.Undo();
    EXPECT_EQ(IsUpToDate(part), expected);
  }
  for (const auto& [work, isUpToDate] : steps) {
    f.line.Redo();
    EXPECT_EQ(IsUpToDate(part), isUpToDate);
  }
}

TEST(ProductInstantiation, PlacesOnlyRootsInOtherDocuments) {
  const Line f;
  const KIVISpecObject_var seal = TestAssembly::Add(f.pump.Root(), "Seal")->GetReferenceProduct();
  // The seal lives inside the pump's document and is not its root, so the line's container refuses
  // it while the pump's own accepts it.
  EXPECT_EQ(KeyThrownBy([&] { seal->Instanciate("", f.line.Container()); }), "ProductERR_411159");
  EXPECT_TRUE(seal->Instanciate("", f.pump.Container()));
}

// Removal

TEST(ProductRemoval, RefusesARootWithoutAnyOtherEffect) {
  const TemporaryFolder folder;
  // Sends the error log into the temporary folder. The folder is declared first, so it still
  // exists when the variable is put back.
  const ScopedEnv log("KIVErrorLog", folder.File("log").ConvertToChar());
  const Line f;
  // Created after the assembly, so only what the removals do can be recorded.
  RecordingDataManager manager;
  const KIVISpecObject_var root = f.line.Root();

  // The removal is tried through two interfaces, as either one could reach the root.
  root->remove(0);
  LifeCycleObject_var(root)->remove(0);
  EXPECT_EQ(f.line.Dump(), "Line\n  Pump.1\n    Bolt.1\n  Pump.2\n    Bolt.1\n");
  EXPECT_THAT(manager.TakeLines(), IsEmpty());
  EXPECT_THAT(KIVAbendInfo::BuildReport(), HasSubstr("Root product has been deleted abnormally"));

  // Not used by name, but it has to be alive during the next call: only while it exists may the
  // root go.
  const KIVPrdRootReplacement replacement;
  root->remove(0);
  EXPECT_TRUE(root->IsNull());
}

TEST(ProductRemoval, IsLoggedOnceAndTheLastOnePartsTheDocuments) {
  Line f;
  RecordingDataManager manager;
  const KIVISpecObject_var first = f.line.Find("Pump.1"), second = f.line.Find("Pump.2");
  first->remove(0);
  // Removing a component that is gone already must have no effect, so a single line is recorded
  // for both calls.
  first->remove(0);
  EXPECT_THAT(manager.TakeLines(), ElementsAre(testing::StartsWith("removal")));
  EXPECT_TRUE(f.line.Document()->IsDocForUndo(f.pump.Document()));

  // The second pump is the last use of the pump's document in the line. Its removal ends the link
  // for undo between the two documents, and undoing it must restore that link as well.
  f.application.Do([&] { second->remove(0); });
  EXPECT_FALSE(f.line.Document()->IsDocForUndo(f.pump.Document()));
  f.line.Undo();
  EXPECT_TRUE(f.line.Document()->IsDocForUndo(f.pump.Document()));
}

// Synchronization

TEST(Synchronization, BringsInstancesInStepWithoutMakingCopies) {
  const Line f;
  const KIVISpecObject_var instance = Place(f.line.Find("Pump.2"), 10, 0, 0);
  // Not the first component, which is asked whether the instance is flexible.
  const KIVISpecObject_var seal = TestAssembly::Add(f.pump.Root(), "Seal");
  // Puts the instance out of step by hand. KIVSpecIsObjectSynchronised answers 0 for an object
  // that is in step, so the assertion wants anything else.
  KIVSpecSetSyncTimeStamp(instance, 0);
  KIVProductExtCalls_var(instance)->SetStatus(0);
  ASSERT_NE(KIVSpecIsObjectSynchronised(instance), 0);

  KIVISpecObject_var work;
  PrdSynchroProductAndInstances(f.pump.Root(), work, /*allChildren=*/1, /*force=*/0);
  EXPECT_EQ(KIVSpecIsObjectSynchronised(instance), 0);
  EXPECT_TRUE(KIVProductExtCalls_var(instance)->GetStatus());
  for (const KIVISpecObject_var& copy : KIVSpecCopies::ListExisting(instance)) {
    EXPECT_NE(copy->GetReference(), seal);
  }
  EXPECT_EQ(Dump(instance), "Pump.2 at 10 0 0\n  Bolt.1\n  Seal.1\n");
}

TEST(Synchronization, ReportsAProductInsideItselfAndGoesOn) {
  const TestAssembly assembly;
  const KIVISpecObject_var ring = TestAssembly::Add(assembly.Root(), "Ring")->GetReferenceProduct();
  const KIVProductExtCalls_var other = TestAssembly::Add(assembly.Root(), "Other");
  // Puts an instance of the ring among its own components, so a plain descent into it would never
  // end.
  Must(KIVISpecAttrAccess_var(ring)->AppendSpecObject(kPrdKeys.ASMPRODUCT_Component,
                                                      ring->Instanciate("Ring.1", nullptr)));
  const auto products = assembly.Container()->ListMembersHere("KIVIProduct");
  for (const KIVProductExtCalls_var product : products) product->SetStatus(0);

  PrdSynchroProductList(products, 1);
  const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
  // The ring is reported once, and the products beside it are still handled, as the status of
  // `other` shows.
  ASSERT_EQ(errors->GetCount(), 1);
  EXPECT_EQ(errors->GetError(1)->GetMsgId(), "ProductERR_907");
  EXPECT_TRUE(other->GetStatus());
}

TEST(Synchronization, AnOpenKeepsPositionsAndChangesNoDocumentAlsoWhenItRepairs) {
  // The cast gives both entries one type; from a plain nullptr and a string the list's type could
  // not be deduced.
  for (const char* repair : {static_cast<const char*>(nullptr), "1"}) {
    SCOPED_TRACE(repair ? "repairing" : "ordinary");
    // Done before the variables are set and the line is built, so that neither the previous
    // round's session nor its settings are still in effect.
    KIVResetSession();
    const ScopedEnv force("FORCE_SYNCHRO_ON_OPEN", repair), mend("SYNCHRO_REPAIR_ON_OPEN", repair);
    ASSERT_EQ(PrdRepairsOnOpen(), repair != nullptr);
    const TemporaryFolder folder;
    const Line f;
    // Gives the pump and its bolt places that differ from those of the reference, which a careless
    // synchronization would overwrite.
    KIVIBlockMovable_var(Place(f.line.Find("Pump.2"), 10, 0, 0))->MakeSoftAssembly(nullptr);
    Place(f.line.Find("Pump.2/Bolt.1"), 0, 0, 5);
    const std::string before = f.line.Dump();

    f.line.Reopen(folder);
    EXPECT_EQ(f.line.Dump(), before);
    EXPECT_FALSE(f.line.Document()->GetDirty());
    EXPECT_TRUE(KIVProductExtCalls_var(f.line.Find("Pump.1"))->GetStatus());
  }
}

TEST(Synchronization, ARepairBringsBackAComponentThatAnInstanceHasLost) {
  const Line f;
  TestAssembly::Add(f.pump.Root(), "Seal");
  const KIVIProduct_var damaged = f.line.Find("Pump.1"), sound = f.line.Find("Pump.2");
  Place(f.line.Find("Pump.2/Bolt.1"), 0, 0, 5);
  // Takes the second entry, Seal.1, out of this one instance. The reference and Pump.2 still have
  // it.
  Must(KIVISpecAttrAccess_var(damaged)->RemoveElement(kPrdKeys.ASMPRODUCT_Component, 2));
  ASSERT_THAT(ChildNamesOf(damaged), ElementsAre("Bolt.1"));

  // The intact instance and the reference are repaired too, to show that neither gains a duplicate
  // and that the bolt keeps its own place.
  for (const auto& each : {damaged, sound, f.pump.Root()}) PrdRepairComponents(each);
  EXPECT_THAT(ChildNamesOf(damaged), ElementsAre("Bolt.1", "Seal.1"));
  EXPECT_EQ(Dump(sound), "Pump.2 flexible\n  Bolt.1 at 0 0 5\n  Seal.1\n");
}

TEST(Synchronization, ARepairOfShapesKeepsTheStoredPlaceAlsoWhileASceneShowsAnother) {
  const Line f;
  KIVISpecAttrKey* const bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  const auto bagOf = [&](const KIVISpecAttrAccess_var& product) {
    return product->GetSpecObject(bags, 1);
  };
  GetBagRepFeature(f.pump.Root(), KIVRep3D, /*inContext=*/1, /*create=*/1, /*ownOnly=*/0);
  const KIVISpecObject_var original = bagOf(f.pump.Root());
  const KIVIProduct_var pump = f.line.Find("Pump.1");
  // Replaces the instance's bag by a new one of the same name that does not refer to the original.
  // The repair has to find the original again.
  Must(KIVISpecAttrAccess_var(pump)->SetSpecObject(
      bags, KIVIAsmPiecesFactory_var(f.line.Container())->CreateBagRep(original->GetName()), 1));
  ASSERT_NE(bagOf(pump)->GetReference(), original);
  Place(pump, 10, 0, 0);
  const std::string before = f.line.Dump();

  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(f.line.Root(), scene));
  // With the scene open this changes what is shown, while the stored place stays at 10. The repair
  // runs in this state and must not write 20 into the product.
  Place(pump, 20, 0, 0);
  PrdRepairBagOfReps(pump);
  EXPECT_EQ(bagOf(pump)->GetReference(), original);
  // Dropping the last handle ends the scene, so the dump shows the stored places again.
  scene = nullptr;
  EXPECT_EQ(f.line.Dump(), before);
}

TEST(Synchronization, TheServicesReachWhatTheyPromise) {
  const Line f;
  const KIVISpecObject_var skid = TestAssembly::Add(f.line.Root(), "Skid");
  // `deep` is a pump inside the skid, in the line's document, while `atHome` is an instance in the
  // pump's own container. The container service may reach only the second; the recursive one has
  // to get to the first.
  const KIVISpecObject_var deep = TestAssembly::Add(skid->GetReference(), f.pump);
  const KIVISpecObject_var beside = f.pump.Root();
  const KIVISpecObject_var atHome = beside->Instanciate("", f.pump.Container());
  const auto isInStep = [](const auto& each) { return KIVSpecIsObjectSynchronised(each) == 0; };
  for (const auto& each : {deep, atHome}) {
    KIVSpecSetSyncTimeStamp(each, 0);
    KIVProductExtCalls_var(each)->SetStatus(0);
  }

  KIVPrdPrivateServices::SynchronizeAllInstancesInContainer(beside, nullptr);
  EXPECT_TRUE(isInStep(atHome));
  EXPECT_FALSE(isInStep(deep));

  KIVListValKIVBaseUnknown_var handled;
  RecursiveSynchroAfterLoad(f.line.Root(), handled);
  EXPECT_TRUE(isInStep(deep));
  // The pump's reference is listed once although the line uses it in three places.
  EXPECT_THAT(handled, ElementsAre(f.line.Root(), f.pump.Root(), skid->GetReference()));
}

// Features that follow moving products

TEST(RelayUpdate, GoesOutOfDateWhenAModifierOrTheRelayMovesOrItsReferenceChanges) {
  const Line f;
  const auto link = TestLink::New(f.line);
  // The motor is neither a modifier nor the relay. It moves in every round, and the link must not
  // react.
  const KIVIProduct_var other = TestAssembly::Add(f.line.Root(), "Motor");
  link->modifiers = {Place(f.line.Find("Pump.1"), 1, 0, 0)};
  link->relay = Place(f.line.Find("Pump.2"), 2, 0, 0);

  const std::pair<const char*, std::function<void()>> changes[] = {
      {"modifier", [&] { Place(f.line.Find("Pump.1"), 3, 0, 0); }},
      {"relay", [&] { Place(f.line.Find("Pump.2"), 4, 0, 0); }},
      {"reference", [&] { KIVISpecObject_var(f.pump.Root())->SetUpToDate(0); }},
      {"virtual link", [&] { Must(link->SetVirtualLinkToUpdate()); }},
  };
  ASSERT_EQ(link->Update(), 0);
  // Every round ends with an update, so each change is tested by itself, starting from an
  // up-to-date link.
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    Place(other, 5, 0, 0);
    EXPECT_TRUE(link->IsUpToDate());
    change();
    EXPECT_FALSE(link->IsUpToDate());
    EXPECT_EQ(link->Update(), 0);
  }
  EXPECT_TRUE(link->IsUpToDate());
  KIVRawCollint stamps;
  Must(link->GetKnownDependenciesStamps(stamps));
  EXPECT_EQ(stamps.Size(), 3);
}

TEST(RelayUpdate, NoticesFromTheStoredStampsAMoveThatItDidNotWatch) {
  const Line f;
  const auto link = TestLink::New(f.line);
  link->modifiers = {Place(f.line.Find("Pump.1"), 1, 0, 0)};
  link->Update();
  link->ResetForUpdate();
  EXPECT_TRUE(link->IsUpToDate());

  link->ResetForUpdate();
  // The move happens after the reset, while nothing is watched, so it can be found only by
  // comparing with the stored stamps.
  Place(f.line.Find("Pump.1"), 2, 0, 0);
  // The switch is static and so not bound to this link. While it is off, IsUpToDate still says yes
  // although the status already reports the difference.
  KIVPrdRelayUserUpdate::UnsetUpdTest();
  EXPECT_TRUE(link->IsUpToDate());
  EXPECT_EQ(link->Status(), PrsDepNotSynchronised);
  KIVPrdRelayUserUpdate::SetUpdTest();
  EXPECT_FALSE(link->IsUpToDate());
}

TEST(RelayUpdate, UndoTakesTheStartOfTheWatchBack) {
  Line f;
  const auto link = TestLink::New(f.line);
  // The link is created before the undoable step, so it survives the undo and can be asked for its
  // status.
  f.application.Do([&] {
    link->modifiers = {Place(f.line.Find("Pump.1"), 1, 0, 0)};
    link->InitForUpdate();
  });
  f.line.Undo();
  EXPECT_EQ(link->Status(), PrsDepNotInitialised);
  f.line.Redo();
  EXPECT_EQ(link->Status(), PrsDepSynchronised);
}

}  // namespace
