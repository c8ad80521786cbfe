/*
 * Checks how products go out of date and how they come back, by a real update or by the light one
 * of the listener. The tests share a small assembly, mark some of its features as out of date,
 * then run an update or change the structure. A build extension writes the name of each computed
 * product into the session state, so the record tells both what was computed and in which order.
 * Other tests read the links by which instances follow their references, or the session's list of
 * what is out of date. Since the record and the listener belong to the session, the fixture only
 * holds access to them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/testing/TestAssembly.h"
#include "product/update/KIVPrdUpdateListener.h"
#include "product/update/KIVPrdUpdatePrecedenceGraph.h"
#include "product/update/KIVPrdUpdateServices.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

/// Writes down which products are computed, and fails for one of them.
class TestProductBuild final : public KIVIBuild {
  KIV_CLASS(TestProductBuild)

 public:
  // Lives in the session state, because the extension has no other tie to the fixture: Build and
  // the fixture both look up this one object.
  struct Script {
    std::vector<std::string> built;
    std::string failing;
  };

  // Raises before it writes the name down, so a product whose build failed is missing from the
  // record until a later build succeeds.
  int Build() override {
    Script& script = KIVSessionState<Script>();
    if (NameOf(this) == script.failing) KIVInputError("broken", "KIVProductError").raise();
    script.built.push_back(NameOf(this));
    return 0;
  }
};

// The extension applies to references and instances alike: the records below hold "Bolt" as well
// as "Bolt.1".
KIV_DEFINE_CLASS(TestProductBuild, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIBuild, TestProductBuild)

namespace {

bool IsUpToDate(const KIVISpecObject_var& feature) { return feature->IsUpToDate(); }
void Mark(const KIVISpecObject_var& feature) { feature->SetUpToDate(0); }
int Update(const KIVISpecObject_var& feature) { return feature->Update(); }

// Covers the whole session and not just one assembly, and mixes references with instances.
// Instances of the same name in different assemblies give the same entry twice.
std::vector<std::string> ListOutOfDate() {
  std::vector<std::string> names;
  for (const auto& product : KIVSpecListOutOfDate("KIVIProduct")) names.push_back(NameOf(product));
  return names;
}

bool Follows(const KIVAsmPartUpdtCalls_var& instance) {
  // Starts as false, so an instance for which the call writes nothing counts as one that does not
  // follow.
  bool follows = false;
  instance->GetFollowingItsRef(follows);
  return follows;
}

/// Line: Pump.1, Pump.2, Frame.1. Pump: Bolt.1.
struct Updating : testing::Test {
  // Both pumps share one reference, so the bolt exists once as a component of Pump and is seen in
  // Line as Pump.1/Bolt.1 and Pump.2/Bolt.1. The frame is given by name and gets a reference of
  // its own.
  Updating() {
    TestAssembly::Add(pump.Root(), bolt);
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), "Frame");
  }

  // Empties the record while reading it, so each expectation sees just the builds since the
  // previous call.
  std::vector<std::string> TakeBuilt() { return std::exchange(script.built, {}); }
  bool Check(const KIVISpecObject_var& feature) { return listener->CheckUpdate(feature); }

  TestApplication application;
  KIVApplicationFrame frame;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  // Must stay below bolt: members are initialized in the order of their declaration, and this one
  // calls bolt.
  const KIVISpecObject_var shape = bolt.AddBox(1, 1, 5);
  // The function returns the listener with a reference, which Adopt takes over. A plain assignment
  // to the handle would leave one reference too many.
  const KIVPrdUpdateListener_var listener =
      KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
  TestProductBuild::Script& script = KIVSessionState<TestProductBuild::Script>();
};

// Prerequisites

TEST_F(Updating, GoesFromTheLeavesUpAndOnlyOnce) {
  // Frame is not marked and so does not show up in the record. Pump has two instances but one
  // reference, hence one node in the graph and one build.
  for (const auto& reference : {line.Root(), pump.Root(), bolt.Root()}) Mark(reference);
  EXPECT_EQ(Update(line.Root()), 0);
  EXPECT_THAT(TakeBuilt(), ElementsAre("Bolt", "Pump", "Line"));
  EXPECT_EQ(Update(line.Root()), 0);
  EXPECT_THAT(TakeBuilt(), IsEmpty());
  // The prerequisites are found through references, so the update needs no copies of the pump's
  // content for the place Pump.1.
  EXPECT_THAT(KIVSpecCopies::ListExisting(KIVISpecObject_var(line.Find("Pump.1"))), IsEmpty());
}

TEST_F(Updating, PassesOnTheErrorOfAPrerequisiteAndCanBeTriedAgain) {
  for (const auto& reference : {line.Root(), pump.Root(), bolt.Root()}) Mark(reference);
  script.failing = "Pump";
  EXPECT_THROW(Update(line.Root()), KIVThrownError);
  // The levels run Bolt, Pump, Line. The error leaves the loop at Pump, after Bolt is done and
  // before Line is reached.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Bolt"));

  script.failing.clear();
  Update(line.Root());
  // Bolt is up to date since the first attempt and is skipped, so the second one goes on where the
  // first stopped.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Pump", "Line"));
}

TEST_F(Updating, LeavesOutWhatIsSwitchedOffInEveryOccurrence) {
  // Both instances of Pump have to be off. With one of them active, the reference Pump still
  // counts as a component of Line and brings Bolt with it.
  Mark(bolt.Root());
  for (const char* path : {"Pump.1", "Pump.2"})
    Must(KIVIPrdGhost_var(line.Find(path))->Deactivate());
  Update(line.Root());
  EXPECT_FALSE(IsUpToDate(bolt.Root()));

  Must(KIVIPrdGhost_var(line.Find("Pump.2"))->Activate());
  Update(line.Root());
  EXPECT_TRUE(IsUpToDate(bolt.Root()));
}

TEST_F(Updating, TheGraphOrdersByLevelAndLeavesOutARing) {
  using Edges = std::multimap<KIVBaseUnknown_var, KIVBaseUnknown_var>;
  // The graph takes a plain function pointer, so the lambda below can capture nothing and has to
  // find the edges in the session state. An entry {x, y} says that x depends on y.
  Edges& edges = KIVSessionState<Edges>();
  const auto ancestry = [](const KIVISpecObject_var& feature, KIVListValKIVBaseUnknown_var& list) {
    for (const auto& [from, to] : KIVSessionState<Edges>()) {
      if (from == feature) list.Append(to);
    }
    return 0;
  };
  const KIVBaseUnknown_var a = line.Root(), b = pump.Root(), c = bolt.Root();
  KIVListValKIVBaseUnknown_var order;

  // The counts of open dependencies are a 2, b 1, c 0. The queue starts with c, which lowers a to
  // 1 and b to 0; then b lowers a to 0. This gives c, b, a.
  edges = {{a, c}, {a, b}, {b, c}};
  EXPECT_EQ(KIVPrdUpdatePrecedenceGraph(ancestry, a).SortByLevel(order), 0);
  EXPECT_TRUE(order == (KIVListValKIVBaseUnknown_var{c, b, a}));

  const KIVBaseUnknown_var alone = line.Find("Frame.1")->GetReferenceProduct();
  // Now b and c wait for each other and stay at 1. The new node is free and lowers a from 3 to 2,
  // where it stays. One of four nodes enters the queue, so the result is 1 and even the root is
  // missing from the list.
  edges.insert({{c, b}, {a, alone}});
  EXPECT_EQ(KIVPrdUpdatePrecedenceGraph(ancestry, a).SortByLevel(order), 1);
  EXPECT_TRUE(order == KIVListValKIVBaseUnknown_var{alone});
}

TEST_F(Updating, WhatAPartWasDesignedOnComesFirstAndARingStopsNobody) {
  const TestPart nut("Nut");
  const KIVISpecObject_var nutShape = nut.AddBox(2, 2, 1);
  TestAssembly::Add(pump.Root(), nut);
  // Makes the reference of one part depend on a face of its neighbour in the pump: the neighbour
  // publishes the face, and the part gets a contextual input that points at it.
  const auto design = [&](const char* part, const char* neighbour, const KIVISpecObject_var& box) {
    const KIVIProduct_var context = pump.Find(part), on = pump.Find(neighbour);
    const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, "Face.1");
    const KIVIProduct_var publisher = on->GetReferenceProduct();
    KIVIPrdObjectPublisher_var(publisher)->Publish("Seat", publisher->AddConnector(face, nullptr));
    KIVListPtrIUnknown path{context.GetComponent(), on.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())
             ->CreateInput(&path, on->AddConnector(face, nullptr), input.Out()));
    // Comes last, so that the next update finds all three references out of date whatever the
    // steps above did to them.
    for (const auto& reference : {pump.Root(), bolt.Root(), nut.Root()}) Mark(reference);
  };

  design("Bolt.1", "Nut.1", nutShape);
  EXPECT_EQ(Update(pump.Root()), 0);
  // Bolt is the earlier component, yet Nut goes first because Bolt has an input from it.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Nut", "Bolt", "Pump"));

  // Now the two references depend on each other, but neither box is computed from itself. So the
  // update still answers 0.
  design("Nut.1", "Bolt.1", shape);
  // Plate is outside the ring. The full graph could list nothing but Plate here; the order
  // expected below comes from the second graph, which looks at components alone and keeps their
  // order.
  Mark(TestAssembly::Add(pump.Root(), "Plate")->GetReferenceProduct());
  EXPECT_EQ(Update(pump.Root()), 0);
  EXPECT_THAT(TakeBuilt(), ElementsAre("Bolt", "Nut", "Plate", "Pump"));
}

TEST_F(Updating, APublicationThatNeededItPutsOutOfDateWhatPointsAtItOrAtACopy) {
  const KIVIPrdObjectPublisher_var publisher = bolt.Root();
  ASSERT_TRUE(publisher->Publish("Body", nullptr));
  // Frame.1 and Line merely serve as objects that point at something. One points at the
  // publication of the reference, the other at its copy in the instance Bolt.1.
  const KIVISpecObject_var direct = line.Find("Frame.1"), throughInstance = line.Root();
  publisher->AddPointingObject(direct, "Body", 0);
  KIVIPrdObjectPublisher_var(pump.Find("Bolt.1"))->AddPointingObject(throughInstance, "Body", 0);
  Update(bolt.Root());
  // Sets both by hand, so that a later change of their state can come only from the next update of
  // Bolt.
  for (const auto& pointing : {direct, throughInstance}) pointing->SetUpToDate(1);
  // The publication is already up to date, so the provider leaves it before it reaches the objects
  // that point at it.
  Update(bolt.Root());
  EXPECT_TRUE(IsUpToDate(direct) && IsUpToDate(throughInstance));

  KIVISpecObject_var publication;
  int position = 0;
  publisher->GetPublication("Body", publication.Out(), position);
  Mark(publication);
  for (const auto& pointing : {direct, throughInstance}) pointing->SetUpToDate(1);
  // A publication that is out of date does not put its product out of date. The update in the next
  // line has to reach it all the same.
  EXPECT_TRUE(IsUpToDate(bolt.Root()));
  Update(bolt.Root());
  EXPECT_TRUE(IsUpToDate(publication));
  EXPECT_FALSE(IsUpToDate(direct) || IsUpToDate(throughInstance));
}

// Update links

TEST_F(Updating, AChangeReachesTheInstancesThatFollowAndNothingElse) {
  // A second assembly with the same bolt. There are then two instances called Bolt.1, one in Pump
  // and one in Fan, and both names appear in the lists below.
  const TestAssembly fan("Fan");
  TestAssembly::Add(fan.Root(), bolt);
  TestAssembly::Add(line.Root(), fan);
  Must(KIVPrdUpdateServices::InitUpdateLinks(line.Root()));
  IsUpToDate(bolt.Root());
  Mark(shape);
  EXPECT_FALSE(IsUpToDate(bolt.Root()) || IsUpToDate(pump.Find("Bolt.1")));
  // The mark on the shape reaches Bolt and the instances linked to it. It does not climb on to
  // Pump, Fan or Line.
  EXPECT_THAT(ListOutOfDate(), UnorderedElementsAre("Bolt", "Bolt.1", "Bolt.1"));

  const TemporaryFolder folder;
  line.Reopen(folder);
  EXPECT_FALSE(IsUpToDate(bolt.Root()) || IsUpToDate(pump.Find("Bolt.1")));
  EXPECT_THAT(ListOutOfDate(), UnorderedElementsAre("Bolt", "Bolt.1", "Bolt.1"));
  // Updating the two instances is enough to bring their common reference up to date as well, as
  // the check after the reopen expects.
  Update(fan.Find("Bolt.1"));
  Update(pump.Find("Bolt.1"));
  const int stamp = KIVISpecObject_var(bolt.Root())->GetUpdateStamp();
  line.Reopen(folder);
  EXPECT_TRUE(IsUpToDate(bolt.Root()) && IsUpToDate(pump.Find("Bolt.1")));
  // The same stamp means that Bolt was not updated once more during the reopen.
  EXPECT_EQ(KIVISpecObject_var(bolt.Root())->GetUpdateStamp(), stamp);
}

TEST_F(Updating, LinksGoToActiveRigidInstancesAtEveryLevel) {
  KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  Must(KIVIPrdGhost_var(line.Find("Pump.1"))->Deactivate());
  // A flexible component without components, last in the list, spoils nothing for the others.
  KIVIBlockMovable_var(TestAssembly::Add(line.Root(), "Hose"))->MakeSoftAssembly(nullptr);

  EXPECT_EQ(KIVPrdUpdateServices::InitUpdateLinks(line.Root()), S_OK);
  // Pump.1 is switched off. Pump.2 is flexible, so its component gets the link in its place.
  // Bolt.1 inside the reference Pump is linked too, because the collector enters a reference
  // whatever the state of its instances.
  const std::pair<KIVIProduct_var, bool> cases[] = {{line.Find("Pump.1"), false},
                                                    {line.Find("Pump.2"), false},
                                                    {line.Find("Pump.2/Bolt.1"), true},
                                                    {line.Find("Frame.1"), true},
                                                    {pump.Find("Bolt.1"), true}};
  for (const auto& [instance, follows] : cases)
    EXPECT_EQ(Follows(instance), follows) << NameOf(instance);

  EXPECT_EQ(KIVPrdUpdateServices::RemoveUpdateLinks(line.Root()), S_OK);
  for (const auto& each : cases) EXPECT_FALSE(Follows(each.first)) << NameOf(each.first);

  // The second list holds one empty handle and is not an empty list. The linker refuses that
  // handle, so no reference counts and the result is E_FAIL.
  KIVListValKIVISpecObject_var loaded{bolt.Root()}, none{nullptr};
  EXPECT_EQ(KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(loaded), S_OK);
  EXPECT_TRUE(Follows(pump.Find("Bolt.1")));
  EXPECT_FALSE(Follows(line.Find("Frame.1")));
  EXPECT_EQ(KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(none), E_FAIL);
  // A part has no components, so nothing is collected and the initial result stays.
  EXPECT_EQ(KIVPrdUpdateServices::InitUpdateLinks(bolt.Root()), E_UNEXPECTED);
}

TEST_F(Updating, LinksFollowTheProductThatTheUserWorksIn) {
  KIVFrmEditor* const editor = KIVIEditor_var(line.Document())->GetEditor();
  editor->Activate();
  editor->SetUIActiveObject(KIVPathElement(line.Root()));
  EXPECT_TRUE(Follows(line.Find("Frame.1")) && Follows(pump.Find("Bolt.1")));

  // The links move from Line to Pump: Frame.1 loses its link, while Bolt.1 lies below Pump and has
  // one again.
  editor->SetUIActiveObject(KIVPathElement(line.Find("Pump.1")));
  editor->SetUIActiveObject(KIVPathElement(shape));  // no product: nothing changes
  EXPECT_FALSE(Follows(line.Find("Frame.1")));
  EXPECT_TRUE(Follows(pump.Find("Bolt.1")));

  // Happens while the links of Line are off, so Pump.1 cannot follow. The difference has to come
  // out when the links are set again.
  Mark(pump.Root());
  Update(pump.Root());
  editor->SetUIActiveObject(KIVPathElement(line.Root()));
  EXPECT_FALSE(IsUpToDate(line.Find("Pump.1"))) << "the pump was updated meanwhile";
  EXPECT_TRUE(IsUpToDate(line.Find("Frame.1")));

  const TestAssembly fan("Fan");
  TestAssembly::Add(fan.Root(), "Blade");
  KIVFrmEditor* const other = KIVIEditor_var(fan.Document())->GetEditor();
  other->Activate();
  other->SetUIActiveObject(KIVPathElement(fan.Root()));
  // No active object is set this time. The return to the first editor must by itself take the
  // links from Fan and give them back to Line.
  editor->Activate();
  EXPECT_TRUE(Follows(line.Find("Frame.1")) && !Follows(fan.Find("Blade.1")));

  editor->Close();
  EXPECT_FALSE(Follows(pump.Find("Bolt.1")));
}

// The light update

TEST_F(Updating, ALightUpdateStopsAtAShapeThatIsOutOfDate) {
  for (const auto& product : {line.Root(), pump.Root(), line.Find("Frame.1")}) Mark(product);
  Mark(shape);
  EXPECT_FALSE(Check(line.Root()));
  // Nothing below Frame.1 is out of date, so it gets its light update. Bolt waits for its shape,
  // which also holds up Pump and Line above it.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Frame.1"));

  Update(shape);
  EXPECT_TRUE(Check(line.Root()));
  EXPECT_TRUE(IsUpToDate(pump.Root()) && IsUpToDate(line.Root()));
}

TEST_F(Updating, ALockedReferenceWaitsForARealUpdate) {
  Mark(pump.Root());
  listener->LockRefForUpdate(pump.Root());
  EXPECT_FALSE(Check(line.Root()));

  // Nobody calls UnlockRefForUpdate here. The real update has to release the lock, or the light
  // update after the second mark would fail too.
  Update(pump.Root());
  Mark(pump.Root());
  EXPECT_TRUE(Check(line.Root()));
}

TEST_F(Updating, AChangeOfStructureHasTheRootsAboveItChecked) {
  // The change runs as a command, because the listener does its check at the end of a transaction.
  const auto addToPump = [&] { application.Do([&] { TestAssembly::Add(pump.Root(), bolt); }); };
  Mark(line.Root());
  addToPump();
  EXPECT_FALSE(IsUpToDate(line.Root())) << "nobody listens yet";

  listener->PutCBOnProductEvents();
  addToPump();
  EXPECT_TRUE(IsUpToDate(line.Root()));

  Mark(line.Root());
  // The open begins in a command of its own, so the listener goes through a complete end of
  // dispatch before the structure changes.
  application.Do([&] { listener->SendBeginOpenYUFNotif(); });
  addToPump();
  EXPECT_FALSE(IsUpToDate(line.Root())) << "asleep";
  // The end of the open makes up for the check that was left out, starting from the document it is
  // given.
  listener->SendEndOpenYUFNotif(line.Document());
  EXPECT_TRUE(IsUpToDate(line.Root()));

  Mark(line.Root());
  addToPump();
  EXPECT_TRUE(IsUpToDate(line.Root())) << "awake again";

  // Both notices fall into one command, so the listener hears of sleeping and waking without an
  // end of dispatch in between. It must not stay asleep after that.
  application.Do([&] {
    listener->SendBeginOpenYUFNotif();
    listener->SendEndOpenYUFNotif(line.Document());
  });
  Mark(line.Root());
  addToPump();
  EXPECT_TRUE(IsUpToDate(line.Root())) << "awake after an open within one command";
}

TEST_F(Updating, AComponentStaysOutOfDateAfterAReopenWhenOnlyItsPartWasUpdated) {
  const TemporaryFolder folder;
  line.Save(folder);
  Mark(bolt.Root());
  Must(KIVPrdUpdateServices::InitUpdateLinks(pump.Root()));  // as a new window does
  // Bolt.1 already follows Bolt and goes out of date with it. Only the reference is updated, and
  // the reopen must keep this difference.
  Update(bolt.Root());
  line.Reopen(folder);
  EXPECT_TRUE(IsUpToDate(bolt.Root()));
  EXPECT_FALSE(IsUpToDate(pump.Find("Bolt.1")));
}

TEST_F(Updating, ALoadIsAnEditOnlyIfNoLaterLoadFindsTheSame) {
  const TemporaryFolder folder;
  // Saves first, so that any edit found afterwards comes from linking the instances again.
  const auto isEditedByALoad = [&] {
    line.Save(folder);
    KIVListValKIVISpecObject_var loaded{bolt.Root()};
    Must(KIVPrdUpdateServices::ReinitUpdateLinksAfterLoad(loaded));
    return pump.Document()->HasEdits();
  };
  Mark(bolt.Root());
  EXPECT_FALSE(isEditedByALoad()) << "the bolt still waits for its update";
  Update(bolt.Root());
  TestAssembly::Add(pump.Root(), "Seal");
  line.Reopen(folder);
  EXPECT_FALSE(IsUpToDate(pump.Find("Bolt.1"))) << "saved together with the seal";

  Update(line.Root());
  // Without its link, Bolt.1 does not notice that Bolt goes out of date and is updated. The next
  // load is the first to find the difference, and it has to keep it in the document of Pump.
  Must(KIVPrdUpdateServices::RemoveUpdateLinks(pump.Root()));  // as its window closes
  Mark(bolt.Root());
  Update(bolt.Root());
  EXPECT_TRUE(isEditedByALoad()) << "the pump has missed the update of the bolt";
}

TEST_F(Updating, WhatWaitsForARealUpdateHoldsUpOnlyWhatLiesAboveIt) {
  const auto addToLine = [&] { application.Do([&] { TestAssembly::Add(line.Root(), pump); }); };
  const TestAssembly elsewhere("Elsewhere");
  Must(KIVPrdUpdateServices::InitUpdateLinks(line.Root()));
  listener->PutCBOnProductEvents();
  IsUpToDate(bolt.Root());
  Mark(shape);
  Mark(elsewhere.Root());
  Mark(line.Find("Pump.1"));
  Mark(line.Find("Frame.1"));
  addToLine();
  // Pump.1 waits because the bolt below it waits for its shape. Frame.1 stands beside it and is
  // not held up.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Frame.1"));
  addToLine();
  // Frame.1 is done, and the others still wait, so another check computes nothing twice.
  EXPECT_THAT(TakeBuilt(), IsEmpty());

  Update(shape);
  addToLine();
  // Once the shape is up to date, one check works upward from the reference through both levels of
  // instances.
  EXPECT_THAT(TakeBuilt(), ElementsAre("Bolt", "Bolt.1", "Pump.1"));
  // Elsewhere is no root above the changed structure, so the listener leaves it alone.
  EXPECT_THAT(ListOutOfDate(), ElementsAre("Elsewhere"));
}

TEST_F(Updating, AConstraintThatIsOutOfDateHoldsUpItsAssembly) {
  const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                            .Instanciate("Contact", pump.Container());
  const KIVIPrdDiscipline_var geometry = pump.Root()->GetDiscipline("ASMGEOMETRY", true);
  ASSERT_TRUE(geometry->CreateConnection("Joint", constraint, nullptr));
  // Leaves the geometry up to date, so that the constraint marked next is the one thing that holds
  // up Pump.
  Update(geometry);
  Mark(constraint);
  Mark(pump.Root());
  EXPECT_FALSE(Check(line.Root()) || IsUpToDate(pump.Root()));

  // The constraint goes before the geometry that contains it. After both, nothing below Pump needs
  // a real update and the light one is enough.
  Update(constraint);
  Update(geometry);
  EXPECT_TRUE(Check(line.Root()) && IsUpToDate(pump.Root()));
}

TEST_F(Updating, AReplacementThatIsOutOfDateGetsNoLightUpdate) {
  const TestAssembly motor("Motor"), fan("Fan");
  listener->PutCBOnProductEvents();
  Mark(motor.Root());
  Mark(fan.Root());
  // Both assemblies are out of date and enter Line in the same command. Fan is simply added and
  // gets the light update; Motor takes the place of Pump.1 and has to wait for a real one.
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.1")), KIVIAProduct_var(motor.Root()),
                              0, successor.Out()));
    TestAssembly::Add(line.Root(), fan);
  });
  EXPECT_THAT(TakeBuilt(), ElementsAre("Fan"));
  Update(line.Root());
  EXPECT_TRUE(IsUpToDate(motor.Root()));
}

TEST_F(Updating, TheSessionKnowsWhatIsOutOfDate) {
  EXPECT_THAT(ListOutOfDate(), IsEmpty());
  Mark(pump.Root());
  // The update is a command of its own while the mark before it is not, so Undo takes back the
  // update and leaves the mark.
  application.Do([&] { Update(pump.Root()); });
  EXPECT_THAT(ListOutOfDate(), IsEmpty());
  pump.Undo();
  EXPECT_THAT(ListOutOfDate(), ElementsAre("Pump"));

  // An instance without a mark is out of date too when its reference was updated after it.
  const KIVISpecObject_var instance = line.Find("Pump.1");
  IsUpToDate(instance);
  instance->SetUpToDate(1);
  Update(pump.Root());
  EXPECT_THAT(ListOutOfDate(), ElementsAre("Pump.1"));
  Update(instance);
  EXPECT_THAT(ListOutOfDate(), IsEmpty());
}

TEST_F(Updating, TheEndOfAnOpenRestoresTheFirstStampGivenToAnInstance) {
  const KIVIProduct_var instance = Place(pump.Find("Bolt.1"), 1, 0, 0);
  // The instance shows the latest stamp, 2000, but the listener keeps the first one, 1000, for the
  // end of the open.
  KIVPrdServices::SetPartInstanceTS(instance, KIVTime(1000));
  KIVPrdServices::SetPartInstanceTS(instance, KIVTime(2000));
  EXPECT_EQ(KIVPrdServices::GetPartInstanceTS(instance).GetTimeInSeconds(), 2000);

  // The bolt as seen through Pump.1 carries a stamp of its own, apart from the one in Pump.
  const KIVIProduct_var copy = line.Find("Pump.1/Bolt.1");
  KIVPrdServices::SetPartInstanceTS(copy, KIVTime(1500));
  EXPECT_EQ(KIVPrdServices::GetPartInstanceTS(copy).GetTimeInSeconds(), 1500);

  Mark(instance);  // its light update gives it a new stamp
  // The order matters inside this call: the light update comes first and the kept stamp after it,
  // or the new stamp would replace 1000.
  listener->SendEndOpenYUFNotif(pump.Document());
  EXPECT_TRUE(IsUpToDate(instance));
  EXPECT_EQ(KIVPrdServices::GetPartInstanceTS(instance).GetTimeInSeconds(), 1000);
}

}  // namespace
