/*
 * Tests a product link by aiming it at instances or geometry of a small assembly, then saving,
 * undoing, renaming, replacing, unloading or removing what it points at. Line holds the same pump
 * twice, so Pump.1/Bolt.1 and Pump.2/Bolt.1 share one bolt part and differ only in their path. The
 * checks compare three views of one state: the stored path, the target it resolves to, and the
 * inverse link found on that target. A change made through application.Do is a step that line.Undo
 * can take back, so it matters which calls run inside it. The second fixture reuses the assembly
 * with a link from the application factory, driven through its pointing interface.
 */
#include <gmock/gmock.h>

#include <memory>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVObject.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdAppFactory.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPointing.h"
#include "product/interfaces/KIVIPrdPointingProperties.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/links/PrdLinkServices.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::Each;

// Reads the stored path without resolving it, so a test can tell that the text stayed the same
// even while the target cannot be reached.
std::string PathOf(const KIVISpecAttrAccess_var& link) {
  return link->GetString(link->GetAttrKey("_TechnoPath")).ConvertToChar();
}

// The result code is dropped because a link without a reachable target is a normal case here; the
// tests see it as a null handle.
KIVIProduct_var TargetOf(const KIVIPrdLink_var& link) {
  KIVIProduct_var product;
  (void)link->ResolveProduct(product.Out());
  return product;
}

// Resolve also hands out the product that carries the geometry; it is dropped, so compare with
// TargetOf when the occurrence matters.
KIVILinkableObject_var GeometryOf(const KIVIPrdLink_var& link) {
  KIVILinkableObject_var object;
  KIVIProduct_var product;
  (void)link->Resolve(object.Out(), product.Out(), 0);
  return object;
}

// Counts the links that end at this very instance, not those whose path runs through it: a link to
// Pump.2/Bolt.1 counts 1 on the bolt and 0 on Pump.2. The caller owns the returned list, and a
// null list counts as 0.
int CountPointing(const KIVIPrdInverseLink_var& target) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> pointing(target->GetInverseLinks());
  return pointing ? pointing->Size() : 0;
}

/// Two pumps with a bolt each, and a link without father, which starts at the root.
struct ProductLink : testing::Test {
  // Adding the same pump twice yields the instances Pump.1 and Pump.2 over one document. The link
  // is created without a target, and outside application.Do.
  ProductLink() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
    link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  }

  // Takes instance names from the root down, separated by slashes, and makes one undo step. A
  // refusal ends in Must, so tests that expect one call the link directly.
  void PointAt(const std::string& path) {
    application.Do([&] { Must(link->SetProductValue(line.Find(path))); });
  }

  // The face belongs to the bolt part, so the product passed with it picks the occurrence, here
  // the one below Pump.2. The resulting link type depends on whether the face has been published.
  void PointAtFace() {
    KIVUnicodeString representation;
    application.Do(
        [&] { Must(link->SetGeometryValue(line.Find("Pump.2/Bolt.1"), representation, face)); });
  }

  // The link has to be fetched again from the reopened container. Lists count from 1, and taking
  // the first entry is right only while the container holds a single link; ApplicationLink adds a
  // second one.
  void Reopen() {
    line.Reopen(folder);
    link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  }

  KIVISpecObject_var Feature() const { return link; }

  // Members are built in this order and destroyed in reverse: the application exists before the
  // documents and outlives them, and face needs bolt to be there already.
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  const KIVILinkableObject_var face{KIVShapeServices::FindElement(bolt.AddBox(1, 1, 1), "Face.3")};
  KIVIPrdLink_var link;
};

// The depth counts the steps below the root: Pump.2, then Bolt.1, gives 2. After reopening, the
// twin Pump.1/Bolt.1 must still count 0, which shows that the path and not the shared part
// decides.
TEST_F(ProductLink, FindsItsProductAgainAfterSaveAndOpen) {
  EXPECT_EQ(link->GetLinkType(), PRDLinkNone);
  PointAt("Pump.2/Bolt.1");
  EXPECT_EQ(PathOf(link), "CtorToProd:Product!Components:Pump.2!Components:Bolt.1!");
  EXPECT_EQ(KIVIPrdInverseLink_var(line.Find("Pump.2/Bolt.1"))->GetInverseLinkDepth(link), 2);

  Reopen();
  EXPECT_EQ(link->GetLinkType(), PRDLinkProduct);
  EXPECT_TRUE(TargetOf(link) == line.Find("Pump.2/Bolt.1"));
  EXPECT_EQ(KIVIPrdInverseLink_var(line.Find("Pump.2/Bolt.1"))->GetInverseLinkDepth(link), 2);
  EXPECT_EQ(CountPointing(line.Find("Pump.1/Bolt.1")), 0);
}

// The other assembly contains the same pump under the same name, Pump.1. A check by instance name,
// or by the part that owns the face, would therefore accept these targets; they must be refused
// because they lie below another root.
TEST_F(ProductLink, ARefusedTargetLeavesItAsItWas) {
  PointAt("Pump.1");
  const TestAssembly stranger("Stranger");
  const KIVIProduct_var foreign = stranger.Add(stranger.Root(), "Foreign");
  const KIVIProduct_var namesake = stranger.Add(stranger.Root(), pump);
  KIVUnicodeString name = "Axis", representation;
  EXPECT_TRUE(FAILED(link->SetProductValue(foreign)));
  EXPECT_TRUE(FAILED(link->SetProductValue(stranger.Find("Pump.1/Bolt.1"))));
  EXPECT_TRUE(FAILED(link->SetGeometryValue(stranger.Find("Pump.1/Bolt.1"), representation, face)));
  EXPECT_EQ(CountPointing(namesake), 0);
  EXPECT_TRUE(FAILED(link->SetProductValue(stranger.Root())));
  EXPECT_EQ(link->SetValue(nullptr, name), E_INVALIDARG);
  KIVIConnector_var connector;
  EXPECT_EQ(KIVIVirtualLink_var(link)->GetVirtualConnector(connector.Out(), 0), E_FAIL);

  // A refusal must leave no half-done work: no inverse link on the refused product, and the
  // earlier target still linked in both directions.
  EXPECT_EQ(CountPointing(foreign), 0);
  EXPECT_EQ(CountPointing(line.Find("Pump.1")), 1);
  EXPECT_TRUE(TargetOf(link) == line.Find("Pump.1"));
}

// There are three steps to walk through: aim at Pump.1, aim at the face below Pump.2, unset. After
// each undo or redo the inverse links are counted before the link is resolved, so a repair that
// happens only on resolving would not pass.
TEST_F(ProductLink, UndoAndRedoBringBackTargetTypeAndInverseLinkUnasked) {
  const KIVIProduct_var first = line.Find("Pump.1"), second = line.Find("Pump.2/Bolt.1");
  PointAt("Pump.1");
  PointAtFace();
  application.Do([&] { link->UnsetValue(); });
  EXPECT_EQ(CountPointing(second), 0);
  // Unsetting removes the inverse link but keeps the last link type, so the type alone does not
  // tell whether there is a target.
  EXPECT_EQ(link->GetLinkType(), PRDLinkGeometry);

  line.Undo();
  EXPECT_EQ(CountPointing(second), 1);
  line.Undo();
  EXPECT_EQ(CountPointing(first), 1);
  EXPECT_EQ(CountPointing(second), 0);
  EXPECT_EQ(link->GetLinkType(), PRDLinkProduct);
  EXPECT_TRUE(TargetOf(link) == first);
  line.Redo();
  EXPECT_EQ(CountPointing(first), 0);
  EXPECT_TRUE(GeometryOf(link) == face);

  // Deleting the link itself must also clear its entry on the target, and the undo must restore
  // that entry.
  application.Do([&] { Feature()->remove(0); });
  EXPECT_EQ(CountPointing(second), 0);
  line.Undo();
  EXPECT_EQ(CountPointing(second), 1);
}

TEST_F(ProductLink, GoesOutOfDateWhenAnInstanceOnItsPresentPathMoves) {
  EXPECT_NO_THROW(Feature()->IsUpToDate());  // the watch starts before there is a path
  for (const std::string name : {"Pump.1", "Pump.2"}) {
    SCOPED_TRACE(name);
    PointAt(name + "/Bolt.1");
    // The update has a step of its own, so the undo further down takes back the move alone and
    // leaves the update in place.
    application.Do([&] { Feature()->Update(); });
    ASSERT_TRUE(Feature()->IsUpToDate());
    application.Do([&] { Place(line.Find(name), 1, 2, 3); });
    EXPECT_FALSE(Feature()->IsUpToDate());
    line.Undo();
    EXPECT_TRUE(Feature()->IsUpToDate());
  }
  // After the second pass the path runs through Pump.2. Pump.1 was on the earlier path only, so
  // moving it must no longer matter.
  Place(line.Find("Pump.1"), 4, 0, 0);
  EXPECT_TRUE(Feature()->IsUpToDate());
}

/// The path that skips the step which is switched off would lead to the namesake further up.
TEST_F(ProductLink, BelowAnAssemblyThatIsSwitchedOffLeadsToNoNamesake) {
  // Cell has a Pump.1 of its own, just as Line has. Dropping the step Cell.1 from
  // Cell.1/Pump.1/Bolt.1 leaves Pump.1/Bolt.1, which exists in Line and would be a wrong but valid
  // target.
  const TestAssembly cell("Cell");
  application.Do([&] {
    cell.Add(cell.Root(), pump);
    Must(KIVIPrdGhost_var(line.Add(line.Root(), cell))->Deactivate());
  });
  PointAt("Cell.1/Pump.1/Bolt.1");
  // The link is reloaded while Cell.1 is still switched off and is resolved only after the
  // activation, so the path has to survive the time in between untouched.
  Reopen();
  application.Do([&] { Must(KIVIPrdGhost_var(line.Find("Cell.1"))->Activate()); });
  EXPECT_TRUE(TargetOf(link) == line.Find("Cell.1/Pump.1/Bolt.1"));
}

TEST_F(ProductLink, SaysWhenItsTargetIsGoneAndHasItBackAfterUndo) {
  PointAt("Pump.2");
  application.Do([&] { Feature()->Update(); });
  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  EXPECT_FALSE(GeometryOf(link));
  EXPECT_FALSE(TargetOf(link)) << "how far the path leads is not its target";
  EXPECT_FALSE(IsLinkConnected(link));

  // An update without a target marks the stamps as -1. The path has one step below the root, and
  // the list holds two entries.
  application.Do([&] { Feature()->Update(); });
  const KIVISpecAttrAccess_var attributes(link);
  const std::unique_ptr<KIVRawCollint> stamps(
      attributes->GetIntegerList(attributes->GetAttrKey("_ModifiersTS")));
  EXPECT_THAT(*stamps, testing::AllOf(testing::SizeIs(2), Each(-1)));

  // The first undo takes back the update, the second the removal. The root is checked as well,
  // since it is the part of the path that stayed reachable and must not have kept an inverse link.
  line.Undo();
  line.Undo();
  EXPECT_EQ(CountPointing(line.Root()), 0);
  EXPECT_EQ(CountPointing(line.Find("Pump.2")), 1);
  EXPECT_TRUE(TargetOf(link) == line.Find("Pump.2"));
}

TEST_F(ProductLink, WaitsAtAComponentThatIsNotLoaded) {
  PointAtFace();
  const std::string path = PathOf(link);
  line.Save(folder);
  // The path is read before unloading, because the pump has no document afterwards; saving first
  // makes sure there is a file to open again.
  const KIVUnicodeString pumpFile = pump.Path();
  const KIVIPrdTempoInverseLink_var waiting(line.Find("Pump.2"));
  {
    // Resolving inside this scope must not bring the pump back. The link is then registered as
    // waiting on Pump.2, the last instance it can reach, and keeps its full path.
    const KIVNoLoadScope noLoad;
    Must(KIVIUnload_var(pump.Document())->Unload());
    EXPECT_FALSE(GeometryOf(link));
    EXPECT_EQ(pump.Document(), nullptr);
    EXPECT_EQ(waiting->IsTempoInverseLink(link), 1);
    EXPECT_EQ(PathOf(link), path);
  }
  TestAssembly::Open(pumpFile);
  // Reconnecting turns the waiting entry on Pump.2 into a proper inverse link on the bolt; both
  // sides are checked so that neither entry is lost or doubled.
  KIVIPublicationImpacts_var(link)->Reconnect();
  EXPECT_EQ(waiting->IsTempoInverseLink(link), 0);
  EXPECT_EQ(CountPointing(line.Find("Pump.2")), 0);
  EXPECT_EQ(CountPointing(line.Find("Pump.2/Bolt.1")), 1);
  EXPECT_TRUE(GeometryOf(link));
}

TEST_F(ProductLink, APathChangeTouchesOnlyAnInstanceStep) {
  PointAtFace();
  const std::string path = PathOf(link);
  const KIVIPublicationImpacts_var impacts(link);
  // These levels name no instance step of the path to Pump.2/Bolt.1, and a null instance is no
  // replacement even at a valid level. All of them must be ignored without changing the text.
  for (const int level : {-1, 0, 3, 5, 6, 1000}) impacts->ChangePath(line.Find("Pump.1"), level);
  impacts->ChangePath(nullptr, 1);
  EXPECT_EQ(PathOf(link), path);

  // Level 1 is the step Pump.2, level 0 being the start at the root. Replacing it keeps the rest
  // of the path, so the target moves from Pump.2/Bolt.1 to Pump.1/Bolt.1 and the inverse link
  // moves along.
  application.Do([&] { impacts->ChangePath(line.Find("Pump.1"), 1); });
  EXPECT_EQ(CountPointing(line.Find("Pump.1/Bolt.1")), 1);
  EXPECT_EQ(CountPointing(line.Find("Pump.2/Bolt.1")), 0);
  line.Undo();
  EXPECT_EQ(PathOf(link), path);
  EXPECT_EQ(CountPointing(line.Find("Pump.2/Bolt.1")), 1);
}

TEST_F(ProductLink, FollowsARenameAlsoAfterItsUndo) {
  PointAt("Pump.2/Bolt.1");
  const KIVIPrdHandleImpactsOnInstance_var renamed = line.Find("Pump.2");
  // The undo at the end of each pass restores the name Pump.2. The second name then shows that the
  // link still follows renames after an undo.
  for (const std::string name : {"Spare", "Main"}) {
    application.Do([&] { Must(renamed->RenameInstance(name.c_str())); });
    EXPECT_EQ(PathOf(link), "CtorToProd:Product!Components:" + name + "!Components:Bolt.1!");
    EXPECT_TRUE(TargetOf(link) == line.Find(name + "/Bolt.1"));
    line.Undo();
  }
  EXPECT_TRUE(TargetOf(link) == line.Find("Pump.2/Bolt.1"));
}

TEST_F(ProductLink, FollowsAReplacement) {
  PointAt("Pump.2");
  const KIVIProduct_var old = line.Find("Pump.2");
  const TestAssembly turbine("Turbine");
  KIVIAProduct_var fresh;
  application.Do([&] {
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(turbine.Root()), 0,
                              fresh.Out()));
  });
  // The link must end at the new instance made by the replacement, and return with its inverse
  // link to the old one on undo.
  EXPECT_TRUE(TargetOf(link) == fresh);
  line.Undo();
  EXPECT_EQ(CountPointing(old), 1);
  EXPECT_TRUE(TargetOf(link) == old);
}

TEST_F(ProductLink, PrefersThePublicationOfItsGeometryAndFollowsItsRename) {
  const KIVIPrdObjectPublisher_var publisher(bolt.Root());
  ASSERT_TRUE(publisher->Publish("Head", bolt.Root()->AddConnector(face, nullptr)));
  // The caller passes the bare face, yet the link stores the publication because one exists for
  // it.
  PointAtFace();
  EXPECT_EQ(link->GetLinkType(), PRDLinkPublication);
  EXPECT_THAT(PathOf(link), testing::EndsWith("!Components:Bolt.1!Publication:Head!"));
  EXPECT_TRUE(GeometryOf(link) == face);

  // The rename is done on the bolt part, while the link names the publisher as the occurrence
  // Pump.2/Bolt.1.
  application.Do([&] { ASSERT_TRUE(publisher->RenamePublication("Head", "Top")); });
  KIVIPrdObjectPublisher_var found;
  KIVUnicodeString name;
  Must(link->GetPublisher(found.Out(), name));
  EXPECT_EQ(name, "Top");
  EXPECT_THAT(PathOf(link), testing::EndsWith("!Publication:Top!"));
  EXPECT_TRUE(found == line.Find("Pump.2/Bolt.1"));
}

TEST_F(ProductLink, WithoutRelayRefusesValuesAndStillDescribesItself) {
  const KIVISpecObject_var father = KIVIAsmPiecesFactory_var(line.Container())->CreateRep("Father");
  const KIVISpecAttribute_var owned = father->AddAttribute("Owned", tk_specobject, KIVAttrIn);
  // Once the father holds the link, even the root of its own assembly is refused as a value.
  Must(KIVISpecAttrAccess_var(father)->SetSpecObject(owned->GetKey(), link));
  EXPECT_EQ(link->SetProductValue(line.Root()), E_FAIL);

  // The path starts with text in it so that the check proves it is cleared, not merely left alone.
  KIVUnicodeString type, name, path = "left over";
  KIVIPublicationImpacts_var(link)->GetInformation(type, name, path);
  EXPECT_EQ(type, "Connection");
  EXPECT_EQ(path, "");
}

TEST_F(ProductLink, FollowsARenameWhileItsTargetIsClosedByForce) {
  PointAt("Pump.2/Bolt.1");
  line.Save(folder);
  // The pump is closed although Line still uses it, and the rename happens while the bolt cannot
  // be reached. The link must pick up the new name for its first step all the same.
  Must(KIVDocumentServices::Remove(pump.Document(), /*force=*/1));
  application.Do([&] { Must(KIVIAProduct_var(line.Find("Pump.2"))->SetName("Main")); });
  TestAssembly::Open(pump.Path());
  EXPECT_TRUE(TargetOf(link));
}

// Replaces the link of the base fixture by one from the application factory; the first link stays
// in the container. Both link and pointing are interfaces of the same new feature.
struct ApplicationLink : ProductLink {
  ApplicationLink() {
    KIVISpecAttrAccess_var made;
    Must(factory->CreatePLMPrdLink(line.Container(), made));
    link = made;
    pointing = made;
  }

  // Having no target is a success with a null result, so Must fails only on a real error.
  KIVBaseUnknown_var Pointed() const {
    KIVBaseUnknown_var pointed;
    Must(pointing->GetPointed(pointed));
    return pointed;
  }

  unsigned Properties() const {
    unsigned value = 0;
    Must(KIVIPrdPointingProperties_var(link)->GetPointingProperties(~0u, value));
    return value;
  }

  // Initialised before the constructor body runs, which already needs it; pointing is filled in
  // that body.
  const KIVIPrdAppFactory_var factory = KIVInstantiate<KIVIPrdAppFactory>("KIVPrdAppFactory");
  KIVIPrdPointing_var pointing;
};

TEST_F(ApplicationLink, PointsAtAProductAndFollowsItsMoves) {
  EXPECT_FALSE(Pointed());
  EXPECT_EQ(pointing->SetPointed(nullptr), E_FAIL);
  // A face alone does not say which occurrence is meant, so it is refused.
  EXPECT_EQ(pointing->SetPointed(face), E_INVALIDARG);
  Must(pointing->SetPointed(line.Find("Pump.2")));
  EXPECT_TRUE(Pointed() == line.Find("Pump.2"));
  EXPECT_EQ(Properties(), 0u);
  // The list starts with an unrelated entry to show that the call replaces the content and does
  // not append to it.
  KIVListValKIVBaseUnknown_var inverse{face};
  Must(factory->ListInverseLinks(line.Find("Pump.2"), inverse));
  EXPECT_TRUE(inverse == KIVListValKIVBaseUnknown_var{link});

  Feature()->Update();
  EXPECT_TRUE(Feature()->IsUpToDate());
  Place(line.Find("Pump.2"), 1, 0, 0);
  EXPECT_FALSE(Feature()->IsUpToDate());
}

TEST_F(ApplicationLink, FollowsTheFirstRenameAfterAnOpenInWhicheverContainerItLies) {
  const auto make = [&](const KIVIContainer_var& container) {
    KIVISpecAttrAccess_var made;
    Must(factory->CreatePLMPrdLink(container, made));
    return KIVIPrdLink_var(made);
  };
  // Taking the first link works because each of the two containers asked here holds just one.
  const auto linkIn = [](const KIVIContainer_var& container) {
    return KIVIPrdLink_var(container->ListMembersHere("KIVIPrdLink")[1]);
  };
  const KIVIContainer_var own =
      KIVCreateApplicativeContainer(line.Document(), "OwnCont", "KIVFeatCont", "OwnCont");
  line.Document()->AddTransactionsOnNewContainers(own);
  Must(make(own)->SetProductValue(line.Find("Pump.2")));
  const KIVIPrdObjectPublisher_var publisher = bolt.Root();
  publisher->Publish("Tip", bolt.Root()->AddConnector(face, nullptr));
  KIVUnicodeString name = "Tip";
  Must(make(bolt.Container())->SetValue(publisher, name));

  // The renames come straight after opening, before any link is fetched or resolved, so the links
  // must follow without having been touched first.
  line.Reopen(folder);
  application.Do([&] {
    Must(KIVIAProduct_var(line.Find("Pump.2"))->SetName("Main"));
    KIVIPrdObjectPublisher_var(bolt.Root())->RenamePublication("Tip", "Top");
  });
  EXPECT_TRUE(TargetOf(linkIn(KIVGetApplicativeContainer(line.Document(), "OwnCont"))));
  EXPECT_TRUE(GeometryOf(linkIn(bolt.Container())));
}

TEST_F(ApplicationLink, IsNeverOutOfDateWhileItsFatherHoldsIt) {
  const KIVISpecObject_var father = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("");
  const KIVISpecAttribute_var owned =
      father->AddAttribute("Owned", tk_list, tk_specobject, KIVAttrIn);
  Must(KIVISpecAttrAccess_var(father)->AppendSpecObject(owned->GetKey(), link));
  Must(KIVIPrdPointingProperties_var(link)->SetPointingProperties(7, 0xF3));

  Must(pointing->SetPointed(line.Find("Pump.2")));
  EXPECT_EQ(Properties(), 5u);
  // This same move makes a link without a father go out of date in the test above.
  Place(line.Find("Pump.2"), 1, 0, 0);
  EXPECT_TRUE(Feature()->IsUpToDate());
}

TEST_F(ApplicationLink, PointsAtPublishedGeometryThroughItsPublication) {
  const KIVIPrdObjectPublisher_var publisher(bolt.Root());
  ASSERT_TRUE(publisher->Publish("Head", bolt.Root()->AddConnector(face, nullptr)));
  KIVBaseUnknown_var target;
  // Since the face is published, the call returns the publication, and the link gives back that
  // same object as its target.
  Must(factory->GetPublicationOrConnector(line.Find("Pump.2/Bolt.1"), face, target));
  application.Do([&] { Must(pointing->SetPointed(target)); });
  EXPECT_THAT(PathOf(link), testing::EndsWith("!Components:Bolt.1!Publication:Head!"));
  EXPECT_TRUE(Pointed() == target);
  line.Undo();
  EXPECT_FALSE(Pointed());
}

TEST_F(ApplicationLink, OnlyAProductHasSomethingToPointAt) {
  KIVBaseUnknown_var target;
  EXPECT_EQ(factory->GetPublicationOrConnector(line.Root(), nullptr, target), E_INVALIDARG);
  // The first argument must be a product. A link is not, which fails and also leaves a message in
  // the log.
  EXPECT_EQ(factory->GetPublicationOrConnector(link, face, target), E_FAIL);
  EXPECT_THAT(KIVGetLog(), testing::Contains(testing::HasSubstr("Unsupported case")));
}

TEST_F(ApplicationLink, PointsAtUnpublishedGeometryThroughAVirtualConnector) {
  KIVBaseUnknown_var target;
  // Without a publication the same call supplies a virtual connector, which the link accepts as a
  // target of its own type.
  Must(factory->GetPublicationOrConnector(line.Find("Pump.2/Bolt.1"), face, target));
  ASSERT_TRUE(KIVIVirtualConnector_var(target));
  Must(pointing->SetPointed(target));
  EXPECT_EQ(link->GetLinkType(), PRDLinkVirtualConnector);
  EXPECT_TRUE(Pointed() == target);
}

}  // namespace
