/*
 * Checks the life of links that point at a face, a product or a parameter through a connector. A
 * link keeps its target as a path text, and the connector found from it gives the object, the
 * product it is seen through and the links that end there. The tests compare these views after
 * updates, undo and redo, reopening and unloading. Changes of the link are undone on the line and
 * changes of the geometry on the bolt, because they lie in different documents.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIPrdGeoSynchronize.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVIVirtualLinkUpdate.h"
#include "product/interfaces/KIVIVirtualLinkUpdateStamps.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/paths/tests/PathFixture.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"

namespace {

using testing::EndsWith;

std::string PathOf(const KIVISpecAttrAccess_var& link) {
  return link->GetString(link->GetAttrKey("_TechnoPath")).ConvertToChar();
}

// A failing call shows as an empty connector. The 0 asks for the connector itself, where the test
// of the family passes 1 to get the one with the proxy.
KIVIConnector_var ConnectorOf(const KIVIVirtualLink_var& link) {
  KIVIConnector_var connector;
  (void)link->GetVirtualConnector(connector.Out(), 0);
  return connector;
}

int CountLinks(const KIVIDatedInverseLinks_var& connector) {
  return connector->GetInverseLinkCount();
}

bool IsInStep(const KIVIVirtualLinkUpdate_var& link) { return link->IsVirtualLinkUpToDate(); }

struct VirtualLink : PathFixture {
  // Looked up on each call, because the objects found before a Reopen are gone after it.
  KIVIProduct_var Bolt() const { return line.Find("Pump.2/Bolt.1"); }

  /// Answers the connector at which the link ends.
  KIVIConnector_var Point(const KIVIVirtualLink_var& pointing, const KIVILinkableObject_var& target,
                          const KIVIConnectable_var& seenThrough) {
    // One Do is one step for Undo. The tests that undo a change of target rely on this.
    application.Do([&] {
      Must(pointing->SetVirtualConnector(target, seenThrough, 0, nullptr, nullptr, nullptr));
    });
    return ConnectorOf(pointing);
  }

  KIVIConnector_var PointAt(const char* face) { return Point(link, Face(face), Bolt()); }

  /// Moves "Face.2" and leaves "Face.1" as it is.
  void Lengthen() {
    const double size[] = {2, 1, 1};
    application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  }

  // Begins with a mark because it closes the "TimeStamp" step in front of it.
  const std::string kToBolt = "!CtorToProd:Product!Components:Pump.2!Components:Bolt.1!";
};

TEST_F(VirtualLink, StoresItsPathAndFindsItsTargetAgainAfterSaveAndOpen) {
  const KIVIConnector_var connector = PointAt("Face.3");
  const int stamp = KIVISpecUpdate_var(Face("Face.3"))->GetUpdateStamp();
  // The whole text is
  // "TimeStamp:n!CtorToProd:Product!Components:Pump.2!Components:Bolt.1!VirtualCtor:" and then the
  // steps to the face, where n is the stamp of the face when the link was pointed at it.
  EXPECT_EQ(PathOf(link), "TimeStamp:" + std::to_string(stamp) + kToBolt +
                              "VirtualCtor:" + StepsTo("Face.3") + "!");
  EXPECT_TRUE(connector->GiveReferenceObject() == Face("Face.3"));
  EXPECT_TRUE(connector->GiveAssociatedConnectable() == Bolt());
  EXPECT_TRUE(KIVIVirtualLink_var(link)->IsPointingTo(connector));
  // The second link has the same face but sees it through Pump.1, and that takes another
  // connector.
  EXPECT_FALSE(KIVIVirtualLink_var(link)->IsPointingTo(
      Point(NewLink(), Face("Face.3"), line.Find("Pump.1/Bolt.1"))));

  Reopen();
  // The handle outlives its object, so IsNull is the question to ask here. The old connector must
  // not be used any further.
  EXPECT_TRUE(connector->IsNull());
  EXPECT_EQ(KIVISpecObject_var(ConnectorOf(link)->GiveReferenceObject())->GetName(), "Face.3");
  EXPECT_TRUE(ConnectorOf(link)->GiveAssociatedConnectable() == Bolt());
  EXPECT_TRUE(IsInStep(link));
}

TEST_F(VirtualLink, OutlivesARenameOfTheRepresentationThatItDidNotSee) {
  PointAt("Face.3");
  line.Save(folder);
  // Changes the part while the line is closed, so the link cannot hear of it. The documents are
  // closed again before the line is opened, which makes the line read the part from its file. The
  // second call builds on the first: its representation is already called "Solid".
  const auto changeAlone = [&](const std::function<void(const KIVIProductRep_var&)>& change) {
    CloseAllDocuments();
    const TestAssembly alone = TestAssembly::Open(bolt.Path());
    change(alone.Root());
    alone.Save(folder);
    CloseAllDocuments();
    TestAssembly::Open(line.Path());
    link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
    return ConnectorOf(link)->GiveReferenceObject();
  };
  EXPECT_TRUE(changeAlone([](const auto& shapes) { Must(shapes->Rename("Default", "Solid")); }));

  // When its shape was removed, the link does not jump to another one.
  EXPECT_FALSE(changeAlone([](const auto& shapes) {
    KIVILinkableObject_var other(TestPart("Skin").AddBox(1, 1, 1));
    Must(shapes->AddShape(other, "", "", "Skin", 1));
    Must(shapes->RemoveShape("Solid"));
  }));
}

TEST_F(VirtualLink, MayStandForTheProductItself) {
  const KIVIConnector_var connector = Point(link, Bolt(), Bolt());
  // A product has no geometry to follow: the stamp is -1, and "__" takes the place of the steps
  // behind "VirtualCtor:".
  EXPECT_EQ(PathOf(link), "TimeStamp:-1" + kToBolt + "VirtualCtor:__");
  EXPECT_TRUE(connector->GiveReferenceObject() == Bolt());
  EXPECT_TRUE(IsInStep(link));
}

TEST_F(VirtualLink, MayStandForAParameterOfAPartAndHearsOfItsNewValue) {
  const KIVICkeParm_var turns = KIVICkeParmFactory_var(bolt.Container())->CreateInteger("Turns", 7);
  KIVIParmPublisher_var(box)->Append(turns);
  const KIVIConnector_var connector = Point(link, turns, Bolt());
  // The path to a parameter ends with two marks, the path to a face with one.
  EXPECT_THAT(PathOf(link), EndsWith("!RepToShape:Shape!Parameters:Turns!!"));
  EXPECT_TRUE(connector->GiveReferenceObject() == turns);

  application.Do([&] { link->Update(); });
  // Without this the last check would prove nothing, because a link that was never updated could
  // be out of date already.
  ASSERT_TRUE(link->IsUpToDate());
  application.Do([&] { (void)turns->Valuate(8); });
  EXPECT_FALSE(link->IsUpToDate());
}

TEST_F(VirtualLink, GoesOutOfDateWithItsOwnGeometryAndUndoTakesTheUpdateBack) {
  const KIVISpecObject_var untouched = NewLink();
  Point(untouched, Face("Face.1"), Bolt());
  const KIVIConnector_var connector = PointAt("Face.2");
  application.Do([&] { link->Update(), untouched->Update(); });
  ASSERT_TRUE(link->IsUpToDate());

  Lengthen();
  KIVPrsGeoSynchroState state = PrsGeoNotComputed;
  Must(KIVIPrdGeoSynchronize_var(connector)->IsSynchronized(state));
  EXPECT_EQ(state, PrsGeoNotInStep);
  EXPECT_FALSE(link->IsUpToDate());
  EXPECT_TRUE(untouched->IsUpToDate());

  application.Do([&] { link->Update(); });
  EXPECT_TRUE(link->IsUpToDate());
  int stamp = 0;
  Must(KIVIVirtualLinkUpdateStamps_var(link)->GetUpdateStamp(stamp));
  EXPECT_EQ(stamp, KIVISpecUpdate_var(Face("Face.2"))->GetUpdateStamp());

  // Takes back only the update of the link. The box in the part stays longer, so the link is
  // behind its face again until Redo.
  line.Undo();
  EXPECT_FALSE(IsInStep(link));
  line.Redo();
  EXPECT_TRUE(IsInStep(link));
}

TEST_F(VirtualLink, ItsConnectorKnowsAfterEachUndoAndRedoWhetherItIsInStep) {
  const KIVIConnector_var connector = PointAt("Face.2");
  const auto isInStep = [&] {
    KIVPrsGeoSynchroState state = PrsGeoNotComputed;
    Must(KIVIPrdGeoSynchronize_var(connector)->IsSynchronized(state));
    // Asks the link and its connector at each stage, so that one cannot change without the other.
    EXPECT_EQ(bool(link->IsUpToDate()), state == PrsGeoInStep);
    return state == PrsGeoInStep;
  };
  application.Do([&] { link->Update(); });
  ASSERT_TRUE(isInStep());
  Lengthen();
  EXPECT_FALSE(isInStep());
  // Brings back the old box, for which the link was last updated. The link is in step again
  // without a new update.
  bolt.Undo();
  EXPECT_TRUE(isInStep());
  bolt.Redo();
  EXPECT_FALSE(isInStep());
  application.Do([&] { link->Update(); });
  EXPECT_TRUE(isInStep());
  line.Undo();
  EXPECT_FALSE(isInStep());
  line.Redo();
  EXPECT_TRUE(isInStep());
}

TEST_F(VirtualLink, AnUpdateWithoutThePartHasToBeRepeatedOnlyWhenThereWasSomethingToDo) {
  PointAt("Face.2");
  application.Do([&] { link->Update(); });
  line.Save(folder);
  const KIVUnicodeString file = bolt.Path();
  for (const bool wasUpToDate : {true, false}) {
    {
      // Lasts only to the end of the inner block, so the part can be opened behind it. An update
      // without the part marks the link as up to date in both rounds. Once the part is back, only
      // a link that was out of date before needs its update again.
      const KIVNoLoadScope noLoad;
      Must(KIVIUnload_var(bolt.Document())->Unload());
      link->SetUpToDate(wasUpToDate);
      application.Do([&] { link->Update(); });
      EXPECT_TRUE(link->IsUpToDate());
    }
    TestAssembly::Open(file);
    EXPECT_EQ(link->IsUpToDate(), wasUpToDate);
  }
}

TEST_F(VirtualLink, StandsOnItsConnectorWhileThePartIsNotLoaded) {
  const KIVIConnector_var connector = PointAt("Face.2");
  const std::string path = PathOf(link);
  line.Save(folder);
  const KIVUnicodeString file = bolt.Path();
  {
    const KIVNoLoadScope noLoad;
    Must(KIVIUnload_var(bolt.Document())->Unload());
    EXPECT_TRUE(ConnectorOf(link) == connector);
    EXPECT_FALSE(connector->GiveReferenceObject());
    EXPECT_TRUE(IsInStep(link));
    // Shows that none of the questions above loaded the part again.
    EXPECT_EQ(bolt.Document(), nullptr);
  }
  TestAssembly::Open(file);
  EXPECT_EQ(PathOf(link), path);
  const KIVISpecObject_var face = ConnectorOf(link)->GiveReferenceObject();
  ASSERT_TRUE(face && !face->IsNull());
  EXPECT_EQ(face->GetName(), "Face.2");

  // The connector watches the new face, not the one that was unloaded.
  const KIVIPrdGeoSynchronize_var synchronization(connector);
  KIVPrsGeoSynchroState state = PrsGeoNotComputed;
  // Brings the connector in step with the newly loaded face, so that the next change is the only
  // reason for it to fall behind. The box is then taken from that face, because the fixture's box
  // went with the unloaded document.
  Must(synchronization->Synchronize(state));
  const double size[] = {2, 1, 1};
  Must(KIVShapeServices::ResizeBox(face->GetFather(), size));
  Must(synchronization->IsSynchronized(state));
  EXPECT_EQ(state, PrsGeoNotInStep);
}

TEST_F(VirtualLink, IsAmongTheInverseLinksOfItsPresentConnectorAlone) {
  const KIVIConnector_var first = PointAt("Face.1"), second = PointAt("Face.2");
  const auto counts = [&] { return std::pair(CountLinks(first), CountLinks(second)); };
  // The link was pointed at Face.1 and then at Face.2, so it must have left the first connector: 0
  // and 1. Undo turns this into 1 and 0.
  EXPECT_EQ(counts(), std::pair(0, 1));
  line.Undo();
  EXPECT_TRUE(ConnectorOf(link) == first);
  EXPECT_EQ(counts(), std::pair(1, 0));

  application.Do([&] { KIVIPrdLink_var(link)->UnsetValue(); });
  EXPECT_EQ(counts(), std::pair(0, 0));
  PointAt("Face.1");
  // A plain product value replaces the path, so no connector counts the link any more, although
  // the bolt is the same.
  application.Do([&] { Must(KIVIPrdLink_var(link)->SetProductValue(Bolt())); });
  EXPECT_EQ(counts(), std::pair(0, 0));
  line.Undo();
  EXPECT_TRUE(ConnectorOf(link) == first);

  application.Do([&] { LifeCycleObject_var(link)->remove(0); });
  EXPECT_EQ(counts(), std::pair(0, 0));
  line.Undo();
  EXPECT_TRUE(ConnectorOf(link) == first);
  EXPECT_EQ(counts(), std::pair(1, 0));
}

TEST_F(VirtualLink, APathChangeThatWouldEraseAStepIsRefused) {
  PointAt("Face.1");
  const std::string path = PathOf(link);
  const KIVIVirtualLink_var changed(link);
  // The last argument is a level of the path, and this path has two: Pump.2 at 1 and Bolt.1 at 2.
  // The levels 3, 99 and -1 do not exist and are refused.
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "Pump.1", 0, 3), E_FAIL);
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "Pump.1", 0, 99), E_FAIL);
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "Pump.1", 0, -1), E_FAIL);
  // An empty new name would erase the step, so it is refused. Further down, a text to look for
  // that does not occur is no error and changes nothing.
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "", 0, 1), E_FAIL);
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "", 1, 0), E_FAIL);
  EXPECT_EQ(changed->ReplaceConnectorSubPath("", "x", 0, 0), E_INVALIDARG);
  EXPECT_EQ(changed->ReplaceConnectorSubPath("absent", "x", 0, 0), S_OK);
  EXPECT_EQ(PathOf(link), path);
}

TEST_F(VirtualLink, TakesAnotherInstanceAtALevelOfItsPath) {
  const KIVIConnector_var before = PointAt("Face.1");
  // Level 1 is the step behind the product, so "Pump.2" becomes "Pump.1" and the bolt below it
  // keeps its name.
  application.Do(
      [&] { Must(KIVIVirtualLink_var(link)->ReplaceConnectorSubPath("", "Pump.1", 0, 1)); });
  EXPECT_TRUE(ConnectorOf(link)->GiveAssociatedConnectable() == line.Find("Pump.1/Bolt.1"));
  EXPECT_EQ(CountLinks(before), 0);

  line.Undo();
  application.Do([&] {
    // Nobody has asked for the connector since the Undo, so the rename meets a link whose path has
    // not been resolved again.
    Must(KIVIPrdHandleImpactsOnInstance_var(line.Find("Pump.2"))->RenameInstance("Right"));
  });
  EXPECT_TRUE(ConnectorOf(link)) << "renamed before anybody looked";
}

TEST_F(VirtualLink, FollowsItsConnectorToAnotherTargetAndLeavesInstanceNamesAlone) {
  // The name contains "__", the same sign that stands for the product itself behind
  // "VirtualCtor:". The change of target must replace the sign there and leave it alone in the
  // name.
  Must(line.Find("Pump.2")->SetPrdInstanceName("Left__pump"));
  const KIVIProduct_var stud = line.Find("Left__pump/Bolt.1");
  const KIVIConnector_var connector = Point(link, stud, stud);
  application.Do([&] { connector->SetConnectorElement(Face("Face.5")); });
  EXPECT_THAT(
      PathOf(link),
      EndsWith("!Components:Left__pump!Components:Bolt.1!VirtualCtor:" + StepsTo("Face.5") + "!"));
  EXPECT_TRUE(ConnectorOf(link) == connector);
  EXPECT_TRUE(connector->GiveReferenceObject() == Face("Face.5"));
  line.Undo();
  EXPECT_TRUE(ConnectorOf(link)->GiveReferenceObject() == stud);
}

TEST_F(VirtualLink, AProductKeepsOneConnectorForEachTargetUntilTheLinksAreBroken) {
  const KIVIPrdVConnectors_var manager(Bolt());
  KIVIConnector_var made, found;
  // With 1 the call only searches: it fails now and finds the connector after the call with 4 has
  // made it. A connector made this way is not watchful until a link ends at it.
  EXPECT_EQ(manager->RetrieveConnector(found.Out(), Face("Face.1"), 1), E_FAIL);
  Must(manager->RetrieveConnector(made.Out(), Face("Face.1"), 4));
  EXPECT_FALSE(KIVIPrsConnectorAdv_var(made)->IsWatchful());
  Must(manager->RetrieveConnector(found.Out(), Face("Face.1"), 1));
  EXPECT_TRUE(found == made);
  Must(KIVPrdVCtorsServices::SetVirtualConnector(KIVISpecAttrAccess_var(link), made, 0, nullptr,
                                                 nullptr, nullptr));
  EXPECT_TRUE(ConnectorOf(link) == made);
  EXPECT_TRUE(KIVIPrsConnectorAdv_var(made)->IsWatchful());

  Must(KIVPrdVCtorsServices::BreakVirtualLinks(Bolt(), 1, 0, 0));
  EXPECT_FALSE(made->GiveReferenceObject());
  EXPECT_EQ(CountLinks(made), 0);
  Must(KIVPrdVCtorsServices::RemoveVCtors(Bolt()));
  KIVListValKIVBaseUnknown_var left;
  // S_FALSE is a success code, so SUCCEEDED would not tell an empty list from a filled one.
  EXPECT_EQ(manager->ListConnectors(left, 1), S_FALSE);
  // The link still has its path, from which the target is found again after its old connector was
  // removed.
  EXPECT_TRUE(ConnectorOf(link)->GiveReferenceObject() == Face("Face.1"));
}

TEST_F(VirtualLink, LosesItsTargetWithTheComponentAndHasItBackAfterUndo) {
  PointAt("Face.1");
  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  // Starts with the opposite of the expected state, so a call that leaves it unset is noticed.
  KIVPrsVirtualLinkState state = KIVVirtualLinkResolved;
  Must(KIVIVirtualLink_var(link)->GetState(state));
  EXPECT_EQ(state, KIVVirtualLinkUnresolved);
  line.Undo();
  EXPECT_TRUE(ConnectorOf(link)->GiveReferenceObject() == Face("Face.1"));
  // Undo must not enter the link twice.
  EXPECT_EQ(CountLinks(ConnectorOf(link)), 1);
}

TEST_F(VirtualLink, OfAFamilyKeepsAProxyWhileItLivesAndHasAPathInTwoHalves) {
  const KIVIAsmPiecesFactory_var factory(line.Container());
  const auto append = [](const KIVISpecAttrAccess_var& owner, const char* list,
                         const KIVISpecObject_var& feature) {
    Must(owner->AppendSpecObject(owner->GetAttrKey(list), feature));
    return feature;
  };
  const auto discipline = append(line.Root(), "_RepresentedBy", factory->CreateDiscipline("D"));
  const auto connection = append(discipline, "_hasConnections", factory->CreateConnection("C"));
  const auto family =
      append(connection, "_ToConnectorsFamily", factory->CreateConnectorsFamily("F"));
  const KIVIConnector_var end = PointAt("Face.2");
  application.Do([&] { KIVPrdProxyServices::AddProxyAndContainer(end, nullptr, family); });
  // The link of the fixture and the family both end at this connector. When the family is removed,
  // one is left.
  EXPECT_EQ(CountLinks(end), 2);

  KIVIConnector_var seen;
  KIVIProxyObject_var proxy;
  Must(KIVIVirtualLink_var(family)->GetVirtualConnector(seen.Out(), /*substituteProxies=*/1));
  Must(KIVPrdProxyServices::GetProxyObjectFromCtor(seen, proxy.Out()));
  application.Do([&] { LifeCycleObject_var(family)->remove(0); });
  EXPECT_EQ(CountLinks(end), 1);
  EXPECT_TRUE(proxy->IsNull());
  line.Undo();
  EXPECT_FALSE(proxy->IsNull());

  const KIVIPLMVirtualLink_var halves(family);
  KIVUnicodeString half;
  Must(halves->GetPublicPath(half));
  // The public half runs from the start to the product, the private half from "VirtualCtor:" to
  // the face. Setting the private half alone moves the target to Face.4 and keeps the product.
  EXPECT_THAT(half.ConvertToChar(), EndsWith(kToBolt));
  Must(halves->SetPrivatePath(("VirtualCtor:" + StepsTo("Face.4")).c_str()));
  EXPECT_TRUE(ConnectorOf(family)->GiveReferenceObject() == Face("Face.4"));
  EXPECT_TRUE(ConnectorOf(family)->GiveAssociatedConnectable() == Bolt());
}

TEST_F(VirtualLink, AProxyConnectorAnswersForItsConnectorAndKeepsTheProxyInStep) {
  const KIVIConnector_var connector = PointAt("Face.2");
  KIVIProxyObject_var proxy;
  Must(KIVSpecProxyManager::CreateProxyAndRegister(line.Container(), Face("Face.2"), proxy.Out()));
  KIVPrdProxyConnector_var wrapped;
  EXPECT_EQ(KIVPrdProxyConnector::CreateProxyConnector(connector, nullptr, wrapped.Out()),
            E_POINTER);
  Must(KIVPrdProxyConnector::CreateProxyConnector(connector, proxy, wrapped.Out()));

  KIVIConnector_var unwrapped;
  EXPECT_EQ(KIVPrdProxyServices::GetCtorFromProxyCtor(connector, unwrapped.Out()), E_FAIL);
  Must(KIVPrdProxyServices::GetCtorFromProxyCtor(wrapped, unwrapped.Out()));
  EXPECT_TRUE(unwrapped == connector);

  Lengthen();
  // S_FALSE and S_OK both count as success, so the exact values are compared. The proxy is behind
  // after the resize, and the call of Evaluate brings it in step.
  ASSERT_EQ(proxy->IsSynchronized(), S_FALSE);
  EXPECT_TRUE(wrapped->Evaluate("KIVGeometry", nullptr) ==
              KIVListValKIVBaseUnknown_var{Face("Face.2")});
  EXPECT_EQ(proxy->IsSynchronized(), S_OK);
  EXPECT_TRUE(wrapped->IsUpToDate(nullptr));
  proxy->Deactivate();
  // The connector has not changed. The inactive proxy alone makes the answer false.
  EXPECT_FALSE(wrapped->IsUpToDate(nullptr));
}

}  // namespace
