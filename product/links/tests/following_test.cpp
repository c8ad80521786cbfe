// What every kind of link must do, whatever has happened to it before.

#include <gmock/gmock.h>

#include <filesystem>
#include <functional>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/NewProcess.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::HasSubstr;

/// A line of two pumps with a bolt each. The parameter is what the link points at, on a bolt.
struct AnyLink : testing::TestWithParam<std::string> {
  AnyLink() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
    link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
    // PointAt gives the link only the face for these two kinds, so the connector, and for a
    // publication its published name, have to exist on the bolt before the link is pointed.
    if (GetParam() == "Connector" || GetParam() == "Publication") {
      connector = bolt.Root()->AddConnector(face, nullptr);
    }
    if (GetParam() == "Publication") {
      KIVIPrdObjectPublisher_var(bolt.Root())->Publish("Head", connector);
    }
    // The target lies below the second pump, so that Pump.1, an instance of the same assembly with
    // the same bolt, can serve as the neighbour that must not matter.
    PointAt(line.Find("Pump.2/Bolt.1"));
  }

  void PointAt(const KIVIProduct_var& product) {
    application.Do([&] {
      KIVUnicodeString representation;
      if (GetParam() == "Product") return Must(link->SetProductValue(product));
      if (GetParam() != "Virtual")
        return Must(link->SetGeometryValue(product, representation, face));
      Must(KIVIVirtualLink_var(link)->SetVirtualConnector(face, KIVIConnectable_var(product), 0,
                                                          nullptr, nullptr, nullptr));
    });
  }

  /// The product on which the link finds its target; empty when it finds none.
  KIVIProduct_var Reached() const {
    // The results of the calls are dropped, because a failure shows as an empty product. For a
    // virtual link a connector alone is not enough: it must also give a reference object, or the
    // product stays empty.
    KIVIProduct_var product;
    KIVILinkableObject_var object;
    KIVIConnector_var end;
    if (GetParam() == "Product") {
      (void)link->ResolveProduct(product.Out());
    } else if (GetParam() != "Virtual") {
      (void)link->Resolve(object.Out(), product.Out(), 0);
    } else if (SUCCEEDED(KIVIVirtualLink_var(link)->GetVirtualConnector(end.Out(), 0)) &&
               end->GiveReferenceObject()) {
      product = end->GiveAssociatedConnectable();
    }
    return product;
  }

  std::string Path() const {
    const KIVISpecAttrAccess_var attributes(link);
    return attributes->GetString(attributes->GetAttrKey("_TechnoPath")).ConvertToChar();
  }

  // A rename is one step in the document that holds the component: line.Undo takes back a new name
  // of Pump.2, pump.Undo one of Bolt.1.
  void Rename(const KIVIProduct_var& product, const std::string& name) {
    application.Do([&] { Must(KIVIAProduct_var(product)->SetName(name.c_str())); });
  }

  /// Nothing here resolves the link before the rename: it must still be registered from before.
  void ExpectItFollowsARenameOf(const std::string& name) {
    // Pump.2 becomes Pump.2a, and the path must then contain
    // ":Product!Components:Pump.2a!Components:". The end of that text demands a further component
    // below and keeps a longer name such as Pump.2aa from matching. The new name stays, so the
    // next call has to start from Pump.2a.
    Rename(line.Find(name), name + "a");
    EXPECT_THAT(Path(), HasSubstr(":Product!Components:" + name + "a!Components:"));
  }

  // The application is declared first because members are destroyed in reverse order: it has to
  // outlive the documents and handles below. In the same way box needs bolt, and face needs box,
  // to be built before them.
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  const KIVILinkableObject_var face{KIVShapeServices::FindElement(box, "Face.2")};
  KIVIConnector_var connector;
  KIVIPrdLink_var link;
};

INSTANTIATE_TEST_SUITE_P(To, AnyLink,
                         testing::Values("Product", "Geometry", "Connector", "Publication",
                                         "Virtual"),
                         [](const auto& kind) { return kind.param; });

TEST_P(AnyLink, FollowsRenamesAtEveryLevelAndUndoTakesThemBack) {
  const std::string path = Path();
  ExpectItFollowsARenameOf("Pump.2");
  Rename(line.Find("Pump.2a/Bolt.1"), "Stud");
  ExpectItFollowsARenameOf("Pump.2a");
  EXPECT_TRUE(Reached() == line.Find("Pump.2aa/Stud"));
  // The steps go back in reverse order, each in its own document: Pump.2aa to Pump.2a, Stud to
  // Bolt.1, Pump.2a to Pump.2. The last rename then shows that the link is still registered.
  line.Undo();
  pump.Undo();
  line.Undo();
  EXPECT_EQ(Path(), path);
  ExpectItFollowsARenameOf("Pump.2");
}

// The new process has nothing of what the first one registered, and the link is not resolved
// before the rename. So opening the file must be enough to make it follow.
TEST_P(AnyLink, FollowsARenameAfterAnOpenInANewProcess) {
  line.Save(folder);
  const KIVUnicodeString file = line.Path();
  EXPECT_TRUE(InNewProcess([&] {
    const TestAssembly opened = TestAssembly::Open(file);
    // Lists of members count from 1, so this is the first link, and the line has just one.
    link = opened.Container()->ListMembersHere("KIVIPrdLink")[1];
    Must(KIVIPrdHandleImpactsOnInstance_var(opened.Find("Pump.2"))->RenameInstance("Main"));
    EXPECT_TRUE(Reached() == opened.Find("Main/Bolt.1")) << Path();
  }));
}

TEST_P(AnyLink, FollowsOnlyItsFormerTargetAfterTheUndoOfANewOne) {
  const std::string path = Path();
  // The undo has to do two things: register the link with Pump.2 again and take it off Pump.1,
  // whose rename must leave the path alone.
  PointAt(line.Find("Pump.1/Bolt.1"));
  line.Undo();
  Rename(line.Find("Pump.1"), "Other");
  EXPECT_EQ(Path(), path);
  ExpectItFollowsARenameOf("Pump.2");
}

TEST_P(AnyLink, KeepsItsPlaceThroughEventsOfItsTarget) {
  const double size[] = {2, 1, 1};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  application.Do([&] { KIVICstChanged_var(link)->OnSoftState(nullptr, line.Find("Pump.2")); });
  ExpectItFollowsARenameOf("Pump.2");

  KIVILinkableObject_var object;
  KIVIProduct_var product;
  (void)link->Resolve(object.Out(), product.Out(), 0);
  EXPECT_TRUE(Reached() == line.Find("Pump.2a/Bolt.1"));
  if (GetParam() == "Connector")
    application.Do([&] { KIVPrdPrivateServices::DeleteConnector(connector); });
  ExpectItFollowsARenameOf("Pump.2a");
}

TEST_P(AnyLink, GoesOutOfDateWithAMoveOnItsPresentPath) {
  const KIVISpecObject_var feature(link);
  application.Do([&] { feature->Update(); });
  PointAt(line.Find("Pump.1/Bolt.1"));
  application.Do([&] { feature->Update(); });
  application.Do([&] { Place(line.Find("Pump.2"), 1, 0, 0); });
  ASSERT_TRUE(feature->IsUpToDate());
  application.Do([&] { Place(line.Find("Pump.1"), 1, 0, 0); });
  EXPECT_FALSE(feature->IsUpToDate());
  line.Undo();
  EXPECT_TRUE(feature->IsUpToDate());
}

TEST_P(AnyLink, TellsItsUserOfAMoveThatItMissedWhileItsTargetWasSwitchedOff) {
  const TestPart cover("Cover");
  const KIVISpecObject_var feature(link), user = cover.AddBox(1, 1, 1);
  user->AddINObject(feature);
  const auto update = [&] {
    application.Do([&] {
      feature->Update();
      user->Update();
    });
  };
  const KIVIProduct_var target = line.Find("Pump.2");
  update();
  application.Do([&] { Must(KIVIPrdGhost_var(target)->Deactivate()); });
  application.Do([&] { Place(target, 1, 0, 0); });
  // This update runs while the target is off and has already moved. It must not count the move as
  // seen, or the user would stay up to date after the return of the target.
  update();
  application.Do([&] { Must(KIVIPrdGhost_var(target)->Activate()); });
  EXPECT_FALSE(user->IsUpToDate());
}

TEST_P(AnyLink, IsAsUpToDateAsBeforeAfterTheUndoAndRedoOfAChangeOfGeometry) {
  const KIVISpecObject_var feature(link);
  const double size[] = {2, 1, 1};
  application.Do([&] { feature->Update(); });
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  // Whether a resize concerns the link depends on its kind. So the first answer is recorded and
  // the redo must lead to the same one, while the undo must make the link up to date whatever its
  // kind.
  const bool isUnconcerned = feature->IsUpToDate();
  bolt.Undo();
  EXPECT_TRUE(feature->IsUpToDate());
  bolt.Redo();
  EXPECT_EQ(feature->IsUpToDate(), isUnconcerned);
}

TEST_P(AnyLink, FindsItsGeometryUnderTheNewNameOfItsRepresentation) {
  const std::string path = Path();
  const KIVIProductRep_var shapes(bolt.Root());
  application.Do([&] { Must(shapes->Rename(shapes->GetDefaultName(), "Body")); });
  bolt.Undo();
  EXPECT_EQ(Path(), path);
  bolt.Redo();
  ExpectItFollowsARenameOf("Pump.2");
  line.Reopen(folder);
  link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  EXPECT_TRUE(Reached() == line.Find("Pump.2a/Bolt.1")) << Path();
}

TEST_P(AnyLink, LosesTheGeometryOfARemovedRepresentationAtOnce) {
  const KIVIProductRep_var shapes(bolt.Root());
  application.Do([&] { Must(shapes->RemoveShape("Default")); });
  // What the removal means differs with the kind of link, so no fixed answer is expected here. The
  // recorded one must come back after the redo and after a reopening.
  const bool isLost = !Reached();
  bolt.Undo();
  EXPECT_TRUE(Reached() == line.Find("Pump.2/Bolt.1")) << Path();
  bolt.Redo();
  EXPECT_EQ(!Reached(), isLost);
  ExpectItFollowsARenameOf("Pump.2");
  line.Reopen(folder);
  link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  EXPECT_EQ(!Reached(), isLost) << Path();
}

TEST_P(AnyLink, FollowsAReplacementOnItsPathAndItsUndo) {
  const std::string path = Path();
  const TestAssembly turbine("Turbine");
  turbine.Add(turbine.Root(), bolt);
  KIVIAProduct_var fresh;
  application.Do([&] {
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.2")),
                              KIVIAProduct_var(turbine.Root()), 0, fresh.Out()));
  });
  ExpectItFollowsARenameOf(NameOf(fresh));
  EXPECT_TRUE(Reached() == FindBelow(fresh, "Bolt.1"));
  // Two steps go back: the rename made by the check above, then the replacement.
  line.Undo();
  line.Undo();
  EXPECT_EQ(Path(), path);
  ExpectItFollowsARenameOf("Pump.2");
  EXPECT_TRUE(Reached() == line.Find("Pump.2a/Bolt.1"));
}

TEST_P(AnyLink, SaysWhenItsTargetIsGoneAndFollowsItAgainAfterUndo) {
  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  EXPECT_FALSE(Reached());
  line.Undo();
  ExpectItFollowsARenameOf("Pump.2");
  EXPECT_TRUE(Reached() == line.Find("Pump.2a/Bolt.1"));
  // A link without its target may be registered further up in the meantime; nothing of that may
  // remain at the root once the target is back.
  EXPECT_TRUE(TakeList(KIVIPrdInverseLink_var(line.Root())->GetInverseLinks()).IsEmpty());
}

// Each edit happens in the pump while the line has no pumps, so the link cannot follow it. The
// line is undone first, which brings the pumps back with the edit still in them, and only then the
// edit. After that Bolt.1 must again be the target, which its rename to Stud proves.
TEST_P(AnyLink, FindsItsFormerTargetWhenAnEditIsUndoneAfterTheLaterReturnOfItsAssembly) {
  // The second bolt is there for the last edit, which swaps the names Bolt.1 and Bolt.2 by way of
  // Nut.
  pump.Add(pump.Root(), bolt);
  const std::function<void()> edits[] = {
      [&] {
        pump.Remove(pump.Find("Bolt.1"));
        pump.Add(pump.Root(), bolt);
      },
      [&] { Must(KIVIAProduct_var(pump.Find("Bolt.1"))->SetName("Nut")); },
      [&] {
        Must(KIVIAProducts_var(pump.Root())
                 ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")),
                                  KIVIAProduct_var(bolt.Root()), 0, KIVIAProduct_var().Out()));
      },
      [&] {
        const KIVIAProduct_var one = pump.Find("Bolt.1"), other = pump.Find("Bolt.2");
        Must(one->SetName("Nut"));
        Must(other->SetName("Bolt.1"));
        Must(one->SetName("Bolt.2"));
      },
  };
  for (const auto& edit : edits) {
    SCOPED_TRACE(&edit - edits);
    application.Do([&] {
      for (const KIVIProduct_var& each : ChildrenOf(line.Root())) line.Remove(each);
    });
    application.Do(edit);
    line.Undo();
    pump.Undo();
    Rename(pump.Find("Bolt.1"), "Stud");
    EXPECT_THAT(Path(), HasSubstr("!Components:Pump.2!Components:Stud!"));
    pump.Undo();
  }
}

TEST_P(AnyLink, TheRedoOfARenameThatItHadMissedTakesItNotAlong) {
  application.Do([&] {
    for (const KIVIProduct_var& each : ChildrenOf(line.Root())) line.Remove(each);
  });
  Rename(pump.Find("Bolt.1"), "Stud");
  line.Undo();
  // Taken while the bolt is called Stud, a name that the link has missed. The redo brings that
  // name again and must not attach the link to it, so the later rename to Nut has to leave the
  // path as it is.
  const std::string path = Path();
  pump.Undo();
  pump.Redo();
  Rename(pump.Find("Stud"), "Nut");
  EXPECT_EQ(Path(), path);
}

TEST_P(AnyLink, WaitsAtAComponentThatIsNotLoadedAndFollowsItsRename) {
  line.Save(folder);
  const KIVUnicodeString file = pump.Path();
  {
    // Keeps a lookup from loading the pump again within this block; the null document at its end
    // shows that nothing did.
    const KIVNoLoadScope noLoad;
    KIVIProduct_var unloaded = line.Find("Pump.2");
    Must(KIVPrdLoadServices::Unload(unloaded, nullptr));
    ExpectItFollowsARenameOf("Pump.2");
    EXPECT_FALSE(Reached());
    EXPECT_EQ(pump.Document(), nullptr);
  }
  TestAssembly::Open(file);
  ExpectItFollowsARenameOf("Pump.2a");
  EXPECT_TRUE(Reached() == line.Find("Pump.2aa/Bolt.1"));
  EXPECT_TRUE(TakeList(KIVIPrdInverseLink_var(line.Find("Pump.2aa"))->GetInverseLinks()).IsEmpty());
}

TEST_P(AnyLink, FollowsRenamesAtAndBelowAComponentThatIsSwitchedOff) {
  const KIVIPrdGhost_var component(line.Find("Pump.2"));
  application.Do([&] { Must(component->Deactivate()); });
  Rename(line.Find("Pump.2/Bolt.1"), "Stud");
  application.Do([&] { KIVICstChanged_var(link)->OnGeometryChanged(nullptr, nullptr); });
  ExpectItFollowsARenameOf("Pump.2");
  if (GetParam() == "Publication") {
    const KIVIPrdObjectPublisher_var publisher(bolt.Root());
    application.Do([&] { publisher->Unpublish("Head"); });
    application.Do([&] { publisher->Publish("Head", connector); });
    application.Do([&] { publisher->RenamePublication("Head", "Top"); });
    EXPECT_THAT(Path(), HasSubstr("!Publication:Top!"));
  }
  application.Do([&] { Must(component->Activate()); });
  ExpectItFollowsARenameOf("Pump.2a");
  EXPECT_TRUE(Reached() == line.Find("Pump.2aa/Stud")) << Path();
}

TEST_P(AnyLink, AnUpdateWhileItsTargetIsAwayHidesNoMoveFromIt) {
  const KIVISpecObject_var feature(link);
  const KIVIPrdGhost_var component(line.Find("Pump.2"));
  const auto update = [&] { application.Do([&] { feature->Update(); }); };
  // Four rounds follow one another on the same documents, without an undo. The last move goes to 2
  // because the bolt already stands at 1 since the second round, and going there again would be no
  // move.
  for (const auto& [isSwitchedOff, x] : {std::pair(true, 0), {true, 1}, {false, 0}, {false, 2}}) {
    SCOPED_TRACE(testing::Message() << (isSwitchedOff ? "off" : "not loaded") << ", move " << x);
    update();
    if (x) application.Do([&, x = x] { Place(pump.Find("Bolt.1"), x, 0, 0); });
    line.Save(folder);
    const KIVUnicodeString file = bolt.Path();
    if (isSwitchedOff) {
      application.Do([&] { Must(component->Deactivate()); });
      update();
      application.Do([&] { Must(component->Activate()); });
    } else {
      const KIVNoLoadScope noLoad;
      KIVIProduct_var unloaded = line.Find("Pump.2/Bolt.1");
      Must(KIVPrdLoadServices::Unload(unloaded, nullptr));
      update();
      EXPECT_TRUE(feature->IsUpToDate());
    }
    TestAssembly::Open(file);
    // When just the bolt's document is away, its component in the pump is still there. A link to
    // the product can therefore take the move over in the update, while the other kinds lack their
    // geometry and must be out of date after the move to 2.
    const bool isOnlyItsPartAway = !isSwitchedOff && GetParam() == "Product";
    EXPECT_EQ(feature->IsUpToDate(), x == 0 || isOnlyItsPartAway);
  }
}

TEST_P(AnyLink, IsOutOfDateWhileItsTargetIsGoneWhateverIsUpdated) {
  const auto feature = [&] {
    return KIVISpecObject_var(line.Container()->ListMembersHere("KIVIPrdLink")[1]);
  };
  const std::function<void()> losses[] = {
      [&] { TestAssembly::Remove(pump.Find("Bolt.1")); },
      [&] { box->remove(0); },
      [&] { Must(KIVIPrdPublication_var(PrdFindPublication(bolt.Root(), "Head"))->UnsetObject()); },
  };
  application.Do([&] { feature()->Update(); });
  for (const auto& lose : losses) {
    if (&lose == &losses[2] && GetParam() != "Publication") continue;
    // The first loss takes the component itself and hits every kind. The other two take geometry
    // or what is published, which a link to the product does not need.
    const bool isLost = &lose == losses || GetParam() != "Product";
    for (const bool isClosed : {false, true}) {
      SCOPED_TRACE(testing::Message() << &lose - losses << (isClosed ? ", line closed" : ""));
      line.Save(folder);
      const KIVUnicodeString file = line.Path();
      if (isClosed) Must(KIVDocumentServices::Remove(line.Document()));
      application.Do(lose);
      TestAssembly::Open(file);
      EXPECT_EQ(feature()->IsUpToDate(), !isLost);
      // Only IsUpToDate has been called since the line was opened, and a question must not modify
      // the document.
      EXPECT_FALSE(isClosed && line.Document()->GetDirty()) << "by a question";
      // The first round ends with an update and the second asks again: an update must not make a
      // lost target look up to date.
      for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(feature()->IsUpToDate(), !isLost);
        feature()->Update();
      }
      line.Save(folder);
      feature()->Update();
      EXPECT_FALSE(line.Document()->GetDirty()) << "there was nothing to update";
      // The loss was a step in the pump for the component and in the bolt for the others, so the
      // undo goes to that document. It also restores the model for the next round.
      Must((&lose == losses ? pump.Document() : bolt.Document())->Undo());
      feature()->Update();
      EXPECT_TRUE(feature()->IsUpToDate());
    }
  }
}

TEST_P(AnyLink, NoticesAMoveInAnAssemblyThatHasBecomeFlexibleOrRigid) {
  const KIVISpecObject_var feature(link);
  const KIVIBlockMovable_var assembly(line.Find("Pump.2"));
  // Brings the link up to date first, so that the answer depends on this one move. The positions
  // 1, 2, 3 and 4 of the calls differ, so that each is a real move.
  const auto noticesMoveOf = [&](const KIVIProduct_var& component, double x) {
    application.Do([&] { feature->Update(); });
    EXPECT_TRUE(feature->IsUpToDate());
    application.Do([&] { Place(component, x, 0, 0); });
    return !feature->IsUpToDate();
  };
  EXPECT_TRUE(noticesMoveOf(pump.Find("Bolt.1"), 1));
  application.Do([&] { assembly->MakeSoftAssembly(nullptr); });
  EXPECT_TRUE(noticesMoveOf(line.Find("Pump.2/Bolt.1"), 2));
  application.Do([&] { assembly->MakeRigidAssembly(nullptr); });
  EXPECT_TRUE(noticesMoveOf(pump.Find("Bolt.1"), 3));

  application.Do([&] { feature->Update(); });
  application.Do([&] { assembly->MakeSoftAssembly(nullptr); });
  // The answer is dropped. What counts is that the link has been asked while the assembly was
  // flexible, before the undo makes it rigid again.
  feature->IsUpToDate();
  line.Undo();
  EXPECT_TRUE(noticesMoveOf(pump.Find("Bolt.1"), 4));
}

TEST_P(AnyLink, NoticesAMoveOfThisVeryComponentInARigidAssembly) {
  const KIVISpecObject_var feature(link);
  const KIVISpecObject_var user = line.Add(line.Root(), "User");
  feature->Update();
  user->AddINObject(feature);
  user->Update();
  ASSERT_TRUE(feature->IsUpToDate() && user->IsUpToDate());
  // Both pumps are instances of one rigid assembly, yet the move is given to a single component of
  // the line. So the move below Pump.1 must not matter, and the one below Pump.2 must.
  application.Do([&] { Place(line.Find("Pump.1/Bolt.1"), 1, 0, 0); });
  EXPECT_TRUE(feature->IsUpToDate());
  application.Do([&] { Place(line.Find("Pump.2/Bolt.1"), 1, 0, 0); });
  EXPECT_FALSE(user->IsUpToDate());
  EXPECT_FALSE(feature->IsUpToDate());
  line.Undo();
  EXPECT_TRUE(feature->IsUpToDate());
  line.Redo();
  EXPECT_FALSE(feature->IsUpToDate());
  application.Do([&] { feature->Update(); });
  EXPECT_TRUE(feature->IsUpToDate());
  application.Do([&] { Place(line.Find("Pump.2/Bolt.1"), 2, 0, 0); });
  EXPECT_FALSE(feature->IsUpToDate());

  application.Do([&] { feature->Update(); });
  line.Reopen(folder);
  // Making the assembly rigid puts the bolt back in its place, away from the 2 at which the link
  // last saw it. The link has not been asked since the reopening and must notice nevertheless.
  application.Do([&] { KIVIBlockMovable_var(line.Find("Pump.2"))->MakeRigidAssembly(nullptr); });
  link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  EXPECT_FALSE(KIVISpecObject_var(link)->IsUpToDate()) << "back in its place before anybody asked";
}

TEST_P(AnyLink, StaysUpToDateWhenItsPartIsUpdatedAfterIt) {
  KIVISpecObject_var(bolt.Root())->IsUpToDate();
  application.Do([&] { KIVISpecObject_var(link)->Update(); });
  const double size[] = {2, 1, 1};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  // The link is updated after the resize but before the part. The later update of the part brings
  // no change of shape that the link has not seen, so the link must still be up to date after a
  // reopening.
  application.Do([&] { KIVISpecObject_var(link)->Update(); });
  application.Do([&] { KIVISpecObject_var(bolt.Root())->Update(); });
  line.Reopen(folder);
  link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  EXPECT_TRUE(KIVISpecObject_var(link)->IsUpToDate());
}

TEST_P(AnyLink, NoticesWhatWasChangedAndUpdatedInThePartAlone) {
  if (GetParam() == "Geometry" || GetParam() == "Connector") return;  // its users watch the face
  // Each reading of the clock is ten seconds later than the one before, such as 110 after 100, so
  // changes made in quick succession get different times.
  KIVSetClock([now = time(nullptr)]() mutable { return now += 10; });
  const auto changePart = [&](double length) {
    const double size[] = {length, 1, 1};
    const KIVISpecObject_var shape(KIVShapeServices::ListShapes(bolt.Document())[1]);
    application.Do([&] { Must(KIVShapeServices::ResizeBox(shape, size)); });
  };
  for (const double length : {1.0, 2.0}) {
    changePart(length);
    application.Do([&] { KIVISpecObject_var(line.Root())->Update(); });
    application.Do([&] { KIVISpecObject_var(link)->Update(); });
  }
  line.Save(folder);
  const KIVUnicodeString linePath = line.Path();
  bolt.Reopen(folder);
  changePart(3);
  application.Do([&] { KIVISpecObject_var(bolt.Root())->Update(); });
  bolt.Reopen(folder);
  TestAssembly::Open(linePath);
  EXPECT_FALSE(
      KIVISpecObject_var(line.Container()->ListMembersHere("KIVIPrdLink")[1])->IsUpToDate());
  KIVSetClock({});
}

TEST_P(AnyLink, StaysOutOfDateWhenOnlyThePartWasEverUpdated) {
  if (GetParam() == "Geometry" || GetParam() == "Connector") return;  // its users watch the face
  line.Save(folder);
  ASSERT_TRUE(KIVISpecObject_var(link)->IsUpToDate());
  const double size[] = {2, 1, 1};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  EXPECT_FALSE(KIVISpecObject_var(link)->IsUpToDate());
  // The line is saved while its link is out of date. The update of the part alone that follows
  // must not pass for one of the link.
  Must(KIVDocumentServices::SaveAll());
  const KIVUnicodeString linePath = line.Path();
  CloseAllDocuments();

  TestAssembly::Open(bolt.Path());
  application.Do([&] { KIVISpecObject_var(bolt.Root())->Update(); });
  Must(KIVDocumentServices::SaveAll());
  TestAssembly::Open(linePath);
  EXPECT_FALSE(
      KIVISpecObject_var(line.Container()->ListMembersHere("KIVIPrdLink")[1])->IsUpToDate());
}

TEST_P(AnyLink, NoticesThatAnEarlierVersionOfThePartIsBack) {
  if (GetParam() == "Geometry" || GetParam() == "Connector") return;  // its users watch the face
  KIVSetClock([now = time(nullptr)]() mutable { return now += 10; });
  const auto update = [&] {
    application.Do([&] { KIVISpecObject_var(link)->Update(); });
    application.Do([&] { KIVISpecObject_var(line.Root())->Update(); });
    line.Save(folder);
  };
  update();
  const std::filesystem::path file = KIVToPath(bolt.Path()), earlier = folder.Path() / "earlier";
  std::filesystem::copy(file, earlier);
  const double size[] = {2, 1, 1};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  update();
  const KIVUnicodeString linePath = line.Path();
  CloseAllDocuments();
  std::filesystem::rename(earlier, file);
  TestAssembly::Open(linePath);
  // The link has seen the part with length 2, and the part that is back has length 1. It is older
  // than what the link knows, yet it must count as different.
  EXPECT_FALSE(
      KIVISpecObject_var(line.Container()->ListMembersHere("KIVIPrdLink")[1])->IsUpToDate());
  KIVSetClock({});
}

TEST_P(AnyLink, OfAReferencePointsIntoItWhicheverInstanceItWasPickedThrough) {
  if (GetParam() == "Product") return;  // such a path cannot be written
  link = KIVIAsmPiecesFactory_var(pump.Container())->CreatePrdLink("Inner");
  // The link lives in the pump but is pointed through an instance in the line. The path has to
  // start at the pump, with Stud directly below its product and no step through Pump.2.
  PointAt(line.Find("Pump.2/Bolt.1"));
  Rename(pump.Find("Bolt.1"), "Stud");
  EXPECT_THAT(Path(), HasSubstr(":Product!Components:Stud!"));
  EXPECT_TRUE(Reached() == pump.Find("Stud"));
}

TEST_P(AnyLink, KeepsItsPlaceWhateverItIsAsked) {
  KIVILinkableObject_var object;
  KIVIProduct_var product;
  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
  const std::function<HRESULT()> questions[] = {
      [&] { return link->GetPointedObject(object.Out(), product.Out()); },
      [&] { return link->GetPublisher(publisher.Out(), name); },
      [&] { return link->ResolveProduct(product.Out()); },
      [&] { return link->Resolve(object.Out(), product.Out(), 0); },
  };
  // Grows along with the renames: Pump.2, Pump.2a, Pump.2aa, Pump.2aaa, one for each question.
  std::string pointed = "Pump.2";
  for (const auto& ask : questions) {
    (void)ask();  // fails for another kind of target than the link has
    ExpectItFollowsARenameOf(pointed);
    pointed += "a";
  }
}

TEST_P(AnyLink, AQuestionLeavesTheHistoryAsItIs) {
  for (const bool hasTarget : {true, false}) {
    if (!hasTarget) application.Do([&] { line.Remove(line.Find("Pump.2")); });
    // Leaves one step that can be redone. A question that wrote into the line would throw that
    // step away, and the Redo below would not return S_OK.
    Rename(line.Find("Pump.1"), "Other");
    line.Undo();
    application.Do([&] {
      EXPECT_EQ(bool(Reached()), hasTarget);
      KIVISpecObject_var(link)->IsUpToDate();
    });
    EXPECT_EQ(line.Document()->Redo(), S_OK);
    line.Undo();
  }
}

TEST(ManyLinks, GoAlongWithTheirTargetWhenARedoHasBroughtItBack) {
  TestApplication application;
  const TestAssembly plant("Plant"), line("Line");
  for (int i = 0; i < 15; ++i) plant.Add(plant.Root(), line);
  application.Do([&] { line.Add(line.Root(), "Pump"); });
  std::vector<KIVISpecAttrAccess_var> links;
  for (int i = 0; i < 150; ++i) {
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(plant.Container())->CreatePrdLink("Link");
    Must(link->SetProductValue(ChildrenOf(ChildrenOf(plant.Root())[i % 15])[0]));
    links.emplace_back(link);
  }
  line.Undo();
  line.Redo();
  Must(KIVIAProduct_var(line.Find("Pump.1"))->SetName("Spare"));
  for (const KIVISpecAttrAccess_var& link : links) {
    EXPECT_THAT(link->GetString(link->GetAttrKey("_TechnoPath")).ConvertToChar(),
                HasSubstr("Components:Spare"));
  }
}

class UndoneRenames : public testing::TestWithParam<bool> {};

TEST_P(UndoneRenames, LeaveALinkWhereItWasWhateverWasSavedBetween) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly board("Board");
  const auto rename = [&](const char* from, const char* to) {
    Must(KIVIAProduct_var(board.Find(from))->SetName(to));
  };
  // Gives the name of the component and that of its reference, because after the swap of names the
  // component's name alone would not tell the plug from the lamp.
  const auto target = [&] {
    KIVIProduct_var product;
    (void)KIVIPrdLink_var(board.Container()->ListMembersHere("KIVIPrdLink")[1])
        ->ResolveProduct(product.Out());
    return product ? NameOf(product) + " of " + NameOf(product->GetReferenceProduct()) : "nothing";
  };
  application.Do([&] {
    board.Add(board.Root(), "Plug");
    board.Add(board.Root(), "Lamp");
    const KIVIPrdLink_var wire = KIVIAsmPiecesFactory_var(board.Container())->CreatePrdLink("Wire");
    Must(wire->SetProductValue(board.Find("Plug.1")));
  });
  const bool hasFileBefore = GetParam();
  if (hasFileBefore) board.Save(folder);
  application.Do([&] { rename("Plug.1", "X1"); });
  board.Undo();
  board.Redo();
  // Swaps the names by way of free, within one step: the plug goes from X1 to Lamp.1 and the lamp
  // from Lamp.1 to X1. The link must stay with the plug.
  application.Do([&] {
    rename("X1", "free");
    rename("Lamp.1", "X1");
    rename("free", "Lamp.1");
  });
  EXPECT_EQ(target(), "Lamp.1 of Plug");
  // The file now holds the state after the swap, and the undo goes back behind it. The link must
  // be right in memory and after the next reopening.
  board.Save(folder);
  board.Undo();
  EXPECT_EQ(target(), "X1 of Plug");
  board.Reopen(folder);
  EXPECT_EQ(target(), "X1 of Plug");
}

INSTANTIATE_TEST_SUITE_P(InAFile, UndoneRenames, testing::Bool());

TEST(Renames, HoldNothingOfADocumentThatIsClosed) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly pump("Pump"), line("Line");
  const KIVBaseUnknown_var bolt = pump.Add(pump.Root(), "Bolt").GetComponent();
  line.Add(line.Root(), pump);
  Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link"))
           ->SetProductValue(line.Find("Pump.1/Bolt.1")));
  line.Save(folder);
  const KIVUnicodeString file = line.Path();
  Must(KIVDocumentServices::Remove(line.Document()));
  // Both renames come while the line is closed. Whatever is remembered of them, only the later one
  // may keep hold of a component, so the bolt has to be free in the end.
  application.Do([&] {
    Must(KIVIAProduct_var(bolt)->SetName("Stud"));
    Must(KIVIAProduct_var(pump.Add(pump.Root(), "Nut"))->SetName("Cap"));  // the latest is kept
  });

  // Release returns the number of references that are left, so more than one means that somebody
  // besides the given handle holds the component.
  const auto isHeldElsewhere = [](const KIVBaseUnknown_var& component) {
    component->AddRef();
    return component->Release() > 1;
  };
  std::vector<KIVBaseUnknown_var> links;
  for (int i = 0; i < 3; ++i) {
    const TestAssembly opened = TestAssembly::Open(file);
    links.push_back(opened.Container()->ListMembersHere("KIVIPrdLink")[1].GetComponent());
    Must(KIVDocumentServices::Remove(opened.Document()));
  }
  EXPECT_FALSE(isHeldElsewhere(links[0]));
  // The pump is open until here and holds the bolt itself, so the count means something only after
  // this.
  CloseAllDocuments();
  EXPECT_FALSE(isHeldElsewhere(bolt));
}

}  // namespace
