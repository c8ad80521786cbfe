/*
 * Checks what a connection does with its connectors: how families hold and release them, what the
 * served shape is told, what undo, replacement, cut and reopening do to the ends, and when a
 * connection counts as out of date. The tests on messages empty the record of TestConstraint, make
 * one edit and compare what was heard since. A second fixture, JoinedLine, puts the pump into a
 * further assembly and joins its cover there with ends of four forms, for the tests on the
 * up-to-date state. Lists of the platform are read from 1, std::vector from 0.
 */
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/RecordingDataManager.h"
#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/connectors/PrdConnectors.h"
#include "product/connectors/tests/JoinedPump.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnReference.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/testing/NotificationLog.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Makes TestConstraint the extension of two kinds of feature: ASMCONSTRAINT, which the fixture
// uses as its shape, and KIVMFRGEExtension, which one test below activates on the connection.
KIV_DEFINE_CLASS(TestConstraint, KIVBaseUnknown, KIVDataExtension, "ASMCONSTRAINT",
                 "KIVMFRGEExtension")
KIV_TIE(KIVICstChanged, TestConstraint)

namespace {

TEST_F(Connection, ReachesTheGeometryInEachInstanceOfItsAssemblyAlsoAfterAnOpen) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  // The cover publishes nothing, so its end is a direct connector and only the housing has a path.
  EXPECT_THAT(PathsOf(connection), ElementsAre("Housing.1!Seat"));
  TestAssembly line("Line");
  // Two copies at different places, so the position alone tells which instance a connector belongs
  // to.
  Place(line.Add(line.Root(), pump), 10, 0, 0);
  Place(line.Add(line.Root(), pump), 20, 0, 0);

  const TemporaryFolder folder;
  for (const bool isReopened : {false, true}) {
    SCOPED_TRACE(isReopened);
    if (isReopened) line.Reopen(folder);
    for (const auto& [name, x] : {std::pair{"Pump.1", 10.0}, {"Pump.2", 20.0}}) {
      const KIVIConnection_var shown(ConnectionsOf(line.Find(name))[1]);
      ASSERT_THAT(Joined(shown), ElementsAre("Housing.1", "Cover.1"));
      for (const KIVIConnector_var connector : TakeList(shown->ListConnectors(nullptr))) {
        const std::unique_ptr<KIVMathTransformation> context(connector->GiveContext());
        // Moves the origin by the context of the connector. Housing and cover have no offset along
        // x, so the result is that of the pump: 10 for "Pump.1" and 20 for "Pump.2".
        EXPECT_EQ((*context * KIVMathVector()).GetX(), x);
        EXPECT_EQ(connector->Evaluate("KIVGeometry", context.get()).Size(), 1);
        EXPECT_THAT(TakeList(connector->ListConnections()), Contains(shown));
      }
    }
  }
}

TEST_F(Connection, KeepsAFamilyAsLongAsItHoldsSomething) {
  const KIVIConnector_var one = On(housing, housingBox), other = On(cover, coverBox);
  connection->AddConnector(one, "Side.1");
  connection->AddConnector(other, "Side.1");
  connection->AddConnector(other, "Top");
  // The wanted name is "Side" while the family is "Side.1", and its two connectors are found.
  // "Top" is left out, or `other` would be listed twice.
  KIVListValKIVUnicodeString wanted{"Side"};
  EXPECT_THAT(TakeList(connection->ListConnectors(&wanted)), ElementsAre(one, other));

  // `one` is not in "Top", so this must remove nothing. The line after it takes `one` out of the
  // family that does hold it.
  connection->RemoveConnector(one, "Top");
  connection->RemoveConnector(one, "Side.1");
  EXPECT_THAT(Joined(connection), ElementsAre("Cover.1", "Cover.1"));
  application.Do([&] {
    connection->RemoveConnector(other, "Side.1");
    EXPECT_THAT(TakeList(connection->ListFamilies()), ElementsAre("Top"));
    // A null connector stands for the whole content of the family. With "Top" the last family
    // goes, and the list becomes a null pointer.
    connection->RemoveConnector(nullptr, "Top");
  });
  EXPECT_EQ(connection->ListFamilies(), nullptr);
  EXPECT_EQ(other->ListConnections(), nullptr);
  pump.Undo();
  EXPECT_THAT(Joined(connection), ElementsAre("Cover.1", "Cover.1"));
}

TEST_F(Connection, HoldsAVirtualConnectorInTheLinkOfItsFamily) {
  const KIVIConnector_var floating = Virtual(cover, coverBox);
  connection->AddConnector(floating, "First");
  Rename(cover, "Lid");
  // This connector was never joined. The family holds a virtual end, and a removal that does not
  // match it has to leave it alone.
  connection->RemoveConnector(On(housing, housingBox), "First");
  EXPECT_THAT(Joined(connection), ElementsAre("Lid"));
  connection->RemoveConnector(floating, "First");
  EXPECT_EQ(connection->ListFamilies(), nullptr);
}

TEST_F(Connection, LeavesAVirtualConnectorAlsoByUndoAndRedo) {
  connection->AddConnector(On(housing, housingBox), "First");  // the family outlives its path
  const KIVIConnector_var floating = Virtual(cover, coverBox);
  // Asks the connector how many links lead to it, so a link that an undo leaves behind would show
  // even if the connection no longer listed the end.
  const auto countUsers = [&] {
    return KIVIDatedInverseLinks_var(floating)->GetInverseLinkCount();
  };
  application.Do([&] { connection->AddConnector(floating, "First"); });
  pump.Undo();
  EXPECT_EQ(countUsers(), 0);
  pump.Redo();
  EXPECT_EQ(countUsers(), 1);
  // The same as above in the other direction: joining gives 0 after the undo and 1 after the redo,
  // removing gives 1 and then 0.
  application.Do([&] { connection->RemoveConnector(floating, "First"); });
  pump.Undo();
  EXPECT_EQ(countUsers(), 1);
  pump.Redo();
  EXPECT_EQ(countUsers(), 0);
}

TEST_F(Connection, MakesNoFamilyForAVirtualConnectorOutsideItsAssembly) {
  const TestAssembly other("Other");
  // The component stands in an assembly that has nothing to do with the pump. Not even an empty
  // family may remain.
  connection->AddConnector(Virtual(other.Add(other.Root(), coverPart), coverBox), "First");
  EXPECT_EQ(connection->ListFamilies(), nullptr);
}

TEST_F(Connection, KeepsItsOtherVirtualEndWhenOneIsRemovedOrReplaced) {
  const KIVIPrsConnectionAdv_var joint(connection);
  application.Do([&] {
    joint->AddConnector(Virtual(housing, housingBox), "First", true, nullptr);
    joint->AddConnector(Virtual(cover, coverBox), "Second", true, nullptr);
  });
  const TestPart castPart("Cast");
  castPart.AddBox(2, 2, 2);
  std::vector<std::string> seenWhenTold;
  // Lists the ends while the message is being delivered, which shows the state that a listener
  // finds at that moment.
  constraint->onRemoved = [&] { seenWhenTold = Joined(connection); };

  for (const bool isReplaced : {false, true}) {
    SCOPED_TRACE(isReplaced);
    constraint->Take();
    application.Do([&] {
      KIVIProduct_var successor;
      // Returns from the step only, not from the test. The replacement below belongs to the second
      // round.
      if (!isReplaced) return TestAssembly::Remove(cover);
      ASSERT_TRUE(pump.Root()->ReplaceProduct(cover, castPart.Root(), successor));
    });
    EXPECT_THAT(constraint->Take(), ElementsAre("removed"));
    // After a removal one end is left. After a replacement the new component already stands in the
    // place of the old one, so there are two.
    EXPECT_EQ(seenWhenTold.size(), isReplaced ? 2U : 1U);  // as it is from now on
    // A proxy that still led to the cover would keep its document among those that the pump points
    // at.
    EXPECT_THAT(pump.Document()->IsPointingAt(), Not(Contains(coverPart.Document())));

    application.Do([&] { Change(housingBox); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
    Rename(housing, "Body");
    EXPECT_THAT(Joined(connection), Contains("Body"));
    // The loss, the change of the face and the rename are one step each, so three undos bring both
    // ends back for the next round.
    for (int step = 0; step < 3; ++step) pump.Undo();
    EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1"));
  }
}

TEST_F(Connection, TellsItsShapeThatItsVirtualEndsHaveGoneAlsoAfterOneWasSwitchedOff) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const KIVISpecObject_var above = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                       .Instanciate("Contact", line.Container());
  const KIVIConnection_var joint =
      DisciplineOf(line.Root())->CreateConnection("Joint", above, nullptr);
  joint->AddConnector(Virtual(line.Find("Pump.1/Housing.1"), housingBox), "First");
  joint->AddConnector(Virtual(line.Find("Pump.1/Cover.1"), coverBox), "Second");
  // Switches off one of the two ends inside the pump, while the connection stands one level above.
  application.Do([&] { Must(KIVIPrdGhost_var(housing)->Deactivate()); });
  EXPECT_THAT(Joined(joint), ElementsAre("Cover.1"));

  const KIV_var<TestConstraint> told{KIVICstChanged_var(above)};
  told->Take();
  application.Do([&] { TestAssembly::Remove(line.Find("Pump.1")); });
  // One message, though the removal of the pump takes the component that was switched off as well
  // as the one that was not.
  EXPECT_THAT(told->Take(), ElementsAre("removed"));
}

TEST_F(Connection, MayBeRemovedByItsShapeWhenAnEndGoes) {
  connection->AddConnector(Virtual(housing, housingBox), "First");
  connection->AddConnector(On(cover, coverBox), "Second");
  // The connection is removed from within the message that it is sending, so it has to get through
  // the rest of the delivery without its own feature.
  constraint->onRemoved = [&] { LifeCycleObject_var(connection)->remove(0); };
  // Housing is the virtual end and cover the direct one, so both forms are tried. The single undo
  // brings back the component together with the connection, as both went in one step.
  for (const KIVIProduct_var& gone : {housing, cover}) {
    application.Do([&] { TestAssembly::Remove(gone); });
    EXPECT_TRUE(connection->IsNull());
    pump.Undo();
    EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1"));
  }
}

TEST_F(Connection, TakesAndLetsGoOfAVirtualConnectorWhosePartIsMissing) {
  connection->AddConnector(Virtual(cover, coverBox), "First");
  const TemporaryFolder folder;
  pump.Save(folder);
  // Without its file the part cannot be loaded, and the connector has to be handled by what the
  // pump itself has stored.
  std::filesystem::remove(coverPart.Path().ConvertToChar());
  pump.Reopen(folder);

  const KIVIConnection_var opened(ConnectionsOf(pump.Root())[1]);
  ASSERT_THAT(Joined(opened), ElementsAre("Cover.1"));
  const KIVIConnector_var missing = TakeList(opened->ListConnectors(nullptr))[1];
  // Puts the connector of the missing part into a second family, so joining is tried as well as
  // removing.
  opened->AddConnector(missing, "Second");
  EXPECT_THAT(Joined(opened), ElementsAre("Cover.1", "Cover.1"));
  for (const char* family : {"First", "Second"}) opened->RemoveConnector(missing, family);
  EXPECT_EQ(opened->ListFamilies(), nullptr);
}

TEST_F(Connection, ReleasesTheProxyOfTheConnectorThatGoes) {
  const KIVIPrsConnectionAdv_var withProxies(connection);
  const KIVIConnector_var plain = On(housing, housingBox), proxied = On(cover, coverBox);
  connection->AddConnector(plain, "Both");
  // One family holds a connector without a proxy and one with a proxy. The number of proxies is
  // therefore 1 for two connectors, and a removal has to find out whose proxy it is.
  withProxies->AddConnector(proxied, "Both", true, pump.Container());
  const KIVISpecAttrAccess_var family = PrdConnectorFamily::ListOf(connection)[0].Attributes();
  const auto proxies = [&] { return family->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies); };

  application.Do([&] { connection->RemoveConnector(plain, "Both"); });
  // The connector that went had no proxy, so the one of the other stays. Removing the proxied
  // connector instead brings the number to 0.
  EXPECT_EQ(proxies(), 1);
  pump.Undo();
  application.Do([&] { connection->RemoveConnector(proxied, "Both"); });
  EXPECT_EQ(proxies(), 0);
  pump.Undo();

  connection->RemoveConnector(plain, "Both");
  const KIVIConnector_var wrapped(TakeList(connection->ListConnectors(nullptr))[1]);
  // The list gives an object that stands for the proxied connector and not the connector itself.
  // Both have to be accepted: the original knows its family, and the last removal below works with
  // the object from the list.
  EXPECT_NE(wrapped, proxied);
  EXPECT_THAT(TakeList(proxied->ListFamilies()), ElementsAre("Both"));
  application.Do([&] { TestAssembly::Remove(cover); });
  EXPECT_EQ(proxies(), 0);
  // Undoing the removal of the component has to bring back the proxy as well, or the connector
  // could not be removed through it below.
  pump.Undo();
  EXPECT_EQ(proxies(), 1);
  connection->RemoveConnector(wrapped, "Both");
  EXPECT_EQ(connection->ListFamilies(), nullptr);
}

TEST_F(Connection, AimedAtAnotherPartKeepsNoProxyOfTheFormerOne) {
  const KIVIPrsConnectionAdv_var joint(connection);
  for (const bool withProxy : {true, false}) {
    joint->AddConnector(Virtual(cover, coverBox), "First", true, nullptr);
    // Takes the place of the cover in the same family. The first time it brings a proxy of its
    // own, the second time none, so the number has to be 1 and then 0; a leftover of the cover
    // would make it one too many.
    joint->AddConnector(Virtual(housing, housingBox), "First", withProxy, nullptr);
    const KIVISpecAttrAccess_var family = PrdConnectorFamily::ListOf(connection)[0].Attributes();
    EXPECT_EQ(family->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies), withProxy);
  }
}

TEST_F(Connection, LeavesNoProxyOfAMissingPartToAnotherConnector) {
  connection->AddConnector(On(housing, housingBox), "Both");
  KIVIPrsConnectionAdv_var(connection)
      ->AddConnector(On(cover, coverBox), "Both", true, pump.Container());
  const TemporaryFolder folder;
  pump.Save(folder);
  std::filesystem::remove(coverPart.Path().ConvertToChar());
  pump.Reopen(folder);

  const KIVIConnection_var opened(ConnectionsOf(pump.Root())[1]);
  // The second of the list is the connector on the cover, whose part has no file any more.
  opened->RemoveConnector(TakeList(opened->ListConnectors(nullptr))[2], "Both");
  EXPECT_THAT(Joined(opened), ElementsAre("Housing.1"));
  // The housing was joined without a proxy. One that stayed behind would be left beside a
  // connector that it does not belong to.
  EXPECT_EQ(PrdConnectorFamily::ListOf(opened)[0].Attributes()->GetListSize(
                kPrdKeys.CONNECTORSFAMILY_ToProxies),
            0);
}

TEST_F(Connection, TellsItsShapeWhatHappensToDirectAndPublishedConnectors) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  constraint->Take();
  // The housing is joined over the path "Housing.1!Seat" and the cover directly, so both ways of
  // hearing about a face are tried.
  for (const KIVISpecObject_var& box : {housingBox, coverBox}) {
    application.Do([&] { Change(box); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
  }
  // Aims the publication at another face and then back at the first. Both times the path stays the
  // same and only its target differs, which has to count as one change.
  for (const char* const other : {"Face.2", "Face.1"}) {
    const KIVIConnector_var seat = On(housingPart.Root(), housingBox, other);
    application.Do(
        [&] { KIVIPrdObjectPublisher_var(housingPart.Root())->SetPublishedObject("Seat", seat); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
  }
  // Sends the messages to the connectors directly. What is checked is that they are passed on,
  // once each and in this order.
  for (const KIVIConnector_var& connector : {On(housing, housingBox), On(cover, coverBox)}) {
    KIVICstChanged_var(connector)->OnSoftState(connector, cover);
    KIVICstChanged_var(connector)->OnRigidState(connector, cover);
    EXPECT_THAT(constraint->Take(), ElementsAre("soft", "rigid"));
  }

  application.Do([&] {
    TestAssembly::Remove(housing);
    TestAssembly::Remove(cover);
  });
  // Both ends go in one step. How many messages that gives is left open; at least one has to say
  // "removed".
  EXPECT_THAT(constraint->Take(), Contains("removed"));
  EXPECT_THAT(Joined(connection), IsEmpty());
  EXPECT_TRUE(KIVConnectionExt_var(connection)->GetIsBroken());

  pump.Undo();
  // Drops what the undo itself has caused, so the loop shows only whether the ends are being
  // listened to again.
  constraint->Take();
  for (const KIVISpecObject_var& box : {housingBox, coverBox}) {
    application.Do([&] { Change(box); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
  }
  EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1"));
}

TEST_F(Connection, TellsItsShapeOnceHoweverManyPlacesShowIt) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  connection->AddConnector(Virtual(cover, coverBox), "Third");
  TestAssembly line("Line");
  for (int count = 0; count < 3; ++count) {
    // Listing makes each copy look up its ends, so by now the original and three copies know the
    // same connectors.
    for (const KIVIConnection_var shown : ConnectionsOf(line.Add(line.Root(), pump))) Joined(shown);
  }
  constraint->Take();
  application.Do([&] { Change(housingBox); });
  // Four connections lead to this face, and the shape that they share hears of it once.
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
  application.Do([&] { Change(coverBox); });
  EXPECT_THAT(constraint->Take(), ElementsAre("changed", "changed"));  // two of its ends

  // The gasket is joined in one place only, so only the copy of the connection there can tell of
  // it.
  const TestPart gasketPart("Gasket");
  const KIVISpecObject_var gasketBox = gasketPart.AddBox(1, 1, 1);
  const KIVIProduct_var gasket = line.Add(line.Root(), gasketPart);
  // Joined in the copy under "Pump.1" only, so the connection of the pump itself has no such end.
  KIVIConnection_var(ConnectionsOf(line.Find("Pump.1"))[1])
      ->AddConnector(On(gasket, gasketBox), "Fourth");
  constraint->Take();
  application.Do([&] { Change(gasketBox); });
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
}

TEST_F(Connection, HearsThatTheNameBehindItsOwnLeadsElsewhere) {
  Publish(housingPart, housingBox, "Seat");
  const KIVIPrdObjectPublisher_var top(pump.Root()), part(housingPart.Root());
  // A chain of two names, "Port" of the pump leading to "Seat" of the housing. The connection in
  // the line stores only "Pump.1!Port".
  ASSERT_EQ(top->Publish("Port", PrdFindPublication(housing, "Seat")), 1);
  const TestAssembly line("Line");
  const KIVIProduct_var shown = FindBelow(line.Add(line.Root(), pump), "Housing.1");
  const KIVIConnection_var upper = DisciplineOf(line.Root())->CreateConnection("U", shape, nullptr);
  upper->AddConnector(On(shown, housingBox), "First");
  ASSERT_THAT(PathsOf(upper), ElementsAre("Pump.1!Port"));
  constraint->Take();
  const KIVIConnector_var other = On(housingPart.Root(), housingBox, "Face.2");
  // Changes the inner name, two levels below the connection. The stored path stays as it is, so
  // the change can be noticed only by following the chain.
  application.Do([&] { part->SetPublishedObject("Seat", other); });
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
}

TEST_F(Connection, MayBeRemovedByTheShapeThatItTells) {
  JoinBoth();
  // Runs at the first message and then no more. The connection is removed while it is still
  // telling the shape.
  constraint->reaction = [&] { discipline->RemoveConnection(connection); };
  application.Do([&] { TestAssembly::Remove(cover); });
  EXPECT_THAT(ConnectionsOf(pump.Root()), IsEmpty());
  // The reaction ran inside the step that removed the cover, so one undo restores the component
  // and the connection together.
  pump.Undo();
  EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1"));
}

TEST_F(Connection, HearsThatAJoinedAssemblyTurnsFlexibleAndRigid) {
  TestAssembly valve("Valve");
  valve.Add(valve.Root(), coverPart);
  const KIVIBlockMovable_var block(pump.Add(pump.Root(), valve));
  // The joined component lies inside the valve, while the change from rigid to flexible happens to
  // the valve itself.
  connection->AddConnector(On(pump.Find("Valve.1/Cover.1"), coverBox), "First");
  application.Do([&] { block->MakeSoftAssembly(pump.Find("Valve.1")); });
  EXPECT_THAT(constraint->Take(), Contains("soft"));
  application.Do([&] { block->MakeRigidAssembly(pump.Find("Valve.1")); });
  EXPECT_THAT(constraint->Take(), Contains("rigid"));
}

TEST_F(Connection, ADisciplineAnnouncesAndLogsWhatItRemovesAndLeavesTheShape) {
  KIVListValKIVISpecObject_var published;
  KIVIParmPublisher_var(discipline)->GetDirectChildren("KIVISpecObject", published);
  EXPECT_THAT(published, ElementsAre(shape));
  // The third argument has to be a connection that serves as the model. A constraint shape is
  // none, so nothing is made.
  EXPECT_EQ(discipline->CreateConnection("Wrong", nullptr, shape), nullptr);

  RecordingDataManager log;
  // Created after the recording has begun, so the log shows one creation and one removal. The
  // connection of the fixture is older and appears only with its removal.
  const KIVIPrdConnection_var second = discipline->CreatePrdConnection("Second", nullptr, false);
  const NotificationLog notifications;
  application.Do([&] { EXPECT_EQ(discipline->RemovePrdConnection(connection), 1); });
  EXPECT_THAT(log.TakeLines(), ElementsAre("creation Second", "removal Joint"));
  EXPECT_THAT(notifications.Lines(), Contains(testing::HasSubstr("ConnectionRemoved")));
  EXPECT_THAT(ConnectionsOf(pump.Root()), ElementsAre(second));
  // The connection only serves the shape and does not own it, so the shape has to outlast it.
  EXPECT_FALSE(shape->IsNull());

  pump.Undo();
  EXPECT_THAT(ConnectionsOf(pump.Root()), ElementsAre(connection, second));
  KIVUnicodeString type, name, path;
  KIVIPublicationImpacts_var(connection)->GetInformation(type, name, path);
  // The name in the middle is that of the shape, "Contact", and not the connection's own name
  // "Joint".
  EXPECT_EQ(type + " " + name + " " + path, "Connection Contact Pump");
}

TEST_F(Connection, ADisciplineOfAnInstanceRemovesAConnectionForGood) {
  TestAssembly plant("Plant"), line("Line");
  line.Add(line.Root(), pump);
  plant.Add(plant.Root(), line);
  // The pump is seen through two assemblies, while the connection to be removed belongs to the
  // pump itself.
  const KIVIProduct_var seen = plant.Find("Line.1/Pump.1");
  const KIVIPrdConnection_var shown(ConnectionsOf(seen)[1]);
  const auto remove = [&] { EXPECT_EQ(DisciplineOf(seen)->RemovePrdConnection(shown), 1); };
  application.Do(remove);
  EXPECT_THAT(ConnectionsOf(seen), IsEmpty());
  pump.Undo();
  EXPECT_THAT(ConnectionsOf(seen), ElementsAre(shown));

  application.Do(remove);
  const TemporaryFolder folder;
  plant.Reopen(folder);
  // After the open the connection must not come back from the pump, which would happen if it had
  // been hidden for this session alone.
  EXPECT_THAT(ConnectionsOf(plant.Find("Line.1/Pump.1")), IsEmpty());
}

TEST_F(Connection, KeepsItsEndsWhenTheOneThatItWasModelledOnIsRemoved) {
  Publish(coverPart, coverBox, "Rim");
  connection->AddConnector(On(cover, coverBox), "First");
  connection->AddConnector(Virtual(cover, coverBox), "Second");
  KIVIPrsConnectionAdv_var(connection)->AddConnector(On(housing, housingBox), "Third", true, {});
  // Modelled on a connection with three forms of end: a path, a virtual connector, and a connector
  // with a proxy. The copy must hold its own ends and not borrow those of the model.
  const KIVIConnection_var made = discipline->CreateConnection("Made", nullptr, connection);
  application.Do([&] { discipline->RemoveConnection(connection); });
  Rename(cover, "Lid");
  // Takes back the rename and the removal. The names are the old ones again, and the redo below
  // brings both steps back before the save.
  for (int step = 0; step < 2; ++step) pump.Undo();
  EXPECT_THAT(Joined(made), ElementsAre("Cover.1", "Cover.1", "Housing.1"));
  for (int step = 0; step < 2; ++step) pump.Redo();

  const TemporaryFolder folder;
  pump.Reopen(folder);
  // The model has been removed, so "Made" is the first and only one.
  const KIVIConnection_var opened(ConnectionsOf(pump.Root())[1]);
  EXPECT_THAT(Joined(opened), ElementsAre("Lid", "Lid", "Housing.1"));
  EXPECT_TRUE(PrdConnectorFamily::ListOf(opened)[2].HasParallelProxies());
}

TEST_F(Connection, AProductConnectionListsWhatItsHoldersHoldAndKeepsItsAlias) {
  const KIVIPrdConnection_var group = discipline->CreatePrdConnection("Group", nullptr, true);
  const KIVIAsmPiecesFactory_var factory(pump.Container());
  // Two holders in the list of the group, the first without content. It must not end the listing
  // or add an empty entry to it.
  const KIVISpecObject_var empty = factory->CreateCxLinks(""), holder = factory->CreateCxLink("");
  Must(KIVISpecAttrAccess_var(holder)->SetSpecObject(kPrdKeys.PRDCXLINK_Connection, connection));
  for (const KIVISpecObject_var& each : {empty, holder}) {
    Must(KIVISpecAttrAccess_var(group)->AppendSpecObject(kPrdKeys.PRDCONNECTION_Connections, each));
  }
  KIVIAlias_var(group)->SetAlias("Sealing");

  const TemporaryFolder folder;
  pump.Reopen(folder);
  const KIVListValKIVBaseUnknown_var all = ConnectionsOf(pump.Root());
  KIVListValKIVBaseUnknown_var* held = nullptr;
  EXPECT_EQ(KIVIPrdConnection_var(all[2])->ListConnections(held, IID_KIVIConnection), S_OK);
  // The connection of the fixture comes first because it was created before the group, which is
  // the second entry of the same list.
  EXPECT_THAT(TakeList(held), ElementsAre(all[1]));
  EXPECT_EQ(KIVIAlias_var(all[2])->GetAlias(), "Sealing");
}

TEST_F(Connection, OwnedByAProductConnectionJoinsTheComponentsOfThatProduct) {
  const KIVIPrdConnection_var group = discipline->CreatePrdConnection("Group", nullptr, true);
  const KIVIConnection_var inner = KIVIAsmPiecesFactory_var(pump.Container())->CreateConnection("");
  // Hung under the group before it gets its ends. It has no discipline as its owner, so the
  // product whose components it joins has to be found through the group.
  Must(KIVISpecAttrAccess_var(group)->AppendSpecObject(kPrdKeys.PRDCONNECTION_Connections, inner));
  inner->AddConnector(On(cover, coverBox), "First");
  inner->AddConnector(Virtual(housing, housingBox), "Second");
  EXPECT_THAT(Joined(inner), ElementsAre("Cover.1", "Housing.1"));
  // The virtual end has to follow a rename here too, although the connection is not one that the
  // discipline holds directly.
  Rename(housing, "Body");
  EXPECT_THAT(Joined(inner), ElementsAre("Cover.1", "Body"));
}

TEST_F(Connection, AnInstanceKeepsTheManagerOfItsProductConnectionThatItHadFirst) {
  TestAssembly line("Line");
  const KIVIProduct_var placed = line.Add(line.Root(), pump);
  for (const bool hasOwn : {false, true}) {  // In older files an instance may have one of its own.
    SCOPED_TRACE(hasOwn);
    const KIVIPrdConnection_var group = discipline->CreatePrdConnection("Group", nullptr, true);
    const KIVListValKIVBaseUnknown_var all = ConnectionsOf(placed);
    // Each round creates one more group, and the last entry is the copy of the newest.
    const KIVIPrdConnection_var shown(all[all.Size()]);
    if (hasOwn) {
      Must(KIVIExtendable_var(shown)->ActivateExtension("`PRDLINKMANAGER`@`ProductModel.feat`",
                                                        "ConnectionCont", /*create=*/1));
    }
    KIVIPrdLinks_var first, original, again;
    Must(shown->GetLinksManager(first.Out(), true));
    // The order matters: the instance is asked before the reference has been asked for its own
    // manager, and again after it. A lookup that then preferred the one of the reference would
    // give a different answer the second time.
    Must(group->GetLinksManager(original.Out(), true));
    Must(shown->GetLinksManager(again.Out(), true));
    EXPECT_EQ(again, first);
  }
}

TEST_F(Connection, IsToldInTheQueueTooWhenATolerancingApplicationExtendsIt) {
  const KIVIConnector_var connector = On(housing, housingBox);
  connection->AddConnector(connector, "First");
  const auto toldWhenItIsHidden = [&] {
    Must(_AddCBModifGeoOncst(connector, 0, nullptr));
    // Drops what the registration has caused, so the result holds only the messages of the removal
    // and of the queue that is emptied next.
    constraint->Take();
    Must(_RemoveCBModifGeoOncst(connector, 0, nullptr));
    _DispatchConnectorEvents();
    return constraint->Take();
  };
  EXPECT_THAT(toldWhenItIsHidden(), ElementsAre("changed"));
  Must(KIVDefineCatalog("Tolerances.feat", "startup KIVMFRGEExtension"));
  Must(KIVIExtendable_var(connection)
           ->ActivateExtension("KIVMFRGEExtension@Tolerances.feat", "Tolerances", /*create=*/1));
  // The second message comes only with the extension in place. Without it the same calls gave one.
  EXPECT_THAT(toldWhenItIsHidden(), ElementsAre("changed", "changed"));
}

TEST_F(Connection, HearsOfItsGeometryAfterAnOpen) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  const TemporaryFolder folder;
  for (const bool isOffAtFirst : {false, true}) {
    SCOPED_TRACE(isOffAtFirst);
    // In the second round the cover is switched off while the pump is reopened and comes back only
    // afterwards, so its end was not to be found when the document was opened.
    if (isOffAtFirst) Must(KIVIPrdGhost_var(pump.Find("Cover.1"))->Deactivate());
    pump.Reopen(folder);
    if (isOffAtFirst) Must(KIVIPrdGhost_var(pump.Find("Cover.1"))->Activate());
    KIVISpecObject_var served;
    // Reopening gives new features. The shape and its record have to be fetched from the opened
    // connection, as the fixture's own belong to the closed document.
    Must(FromConnectionToShape(KIVIConnection_var(ConnectionsOf(pump.Root())[1]), served));
    const KIV_var<TestConstraint> opened{KIVICstChanged_var(served)};
    opened->Take();
    for (const TestPart& part : {housingPart, coverPart}) {
      // The boxes are taken anew from the part documents for the same reason.
      application.Do([&] { Change(KIVShapeServices::ListShapes(part.Document())[1]); });
      EXPECT_THAT(opened->Take(), ElementsAre("changed")) << NameOf(part.Root());
    }
  }
}

TEST_F(Connection, ALookAtGeometryThatHasChangedSinceIsNoChange) {
  connection->AddConnector(On(housing, housingBox), "First");
  connection->AddConnector(Virtual(cover, coverBox), "Second");
  const auto listEnds = [&] {
    std::vector<KIVISpecObject_var> ends;
    for (const auto& family : PrdConnectorFamily::ListOf(ConnectionsOf(pump.Root())[1])) {
      // A virtual end sits in the link of the family, which then counts no connectors. In that
      // case the feature of the family itself stands for the end.
      ends.push_back(family.ConnectorCount() > 0 ? family.ConnectorAt(1) : family.Feature());
    }
    return ends;
  };
  for (const KIVISpecObject_var& end : listEnds()) end->Update();
  const TemporaryFolder folder;
  pump.Save(folder);
  const KIVUnicodeString file = pump.Path();
  // The pump is closed while the faces are computed again, so it cannot hear of it and has to
  // notice it when it is opened.
  Must(KIVDocumentServices::Remove(pump.Document()));
  for (const KIVISpecObject_var face : {FaceOf(housingBox), FaceOf(coverBox)}) {
    face->SetUpToDate(0);
    face->Update();
  }
  TestAssembly::Open(file);
  for (const KIVISpecObject_var& end : listEnds()) EXPECT_FALSE(end->IsUpToDate());
  // Finding out that an end is out of date is a question. It must not leave the pump with
  // something to save.
  EXPECT_FALSE(pump.Document()->GetDirty());
}

TEST_F(Connection, KeepsAnEndThatIsClearedWhenAnotherJoinsIt) {
  const KIVIConnector_var cleared = On(housing, housingBox);
  connection->AddConnector(cleared, "Both");
  KIVISpecObject_var(connection)->Update();
  // The end loses its face but not its component. That makes the connection out of date without
  // making the end a lost one.
  application.Do([&] { cleared->SetConnectorElement(nullptr); });
  EXPECT_FALSE(KIVISpecObject_var(connection)->IsUpToDate());
  connection->AddConnector(On(cover, coverBox), "Both");
  // A connector without a face still holds its place, so the new one joins it and does not replace
  // it.
  EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1"));
}

/// A line with the pump, and a connection there with an end of each form on the pump's cover.
struct JoinedLine : Connection {
  JoinedLine() {
    // The two publications lie on different levels: Face.2 is published by the part and Face.3 by
    // the pump. Seen from the line this gives one path to a name of the part and one to a name
    // above it.
    Publish(coverPart, coverBox, "Seat", "Face.2");
    KIVIPrdObjectPublisher_var(pump.Root())->Publish("Flange", On(cover, coverBox, "Face.3"));
    line.Add(line.Root(), pump);
    (void)DisciplineOf(line.Root())->CreateConnection("Joint", nullptr, nullptr);
    JoinTo(coverBox);
    // Starts each test from a state in which the connection and its families are up to date.
    Update();
  }

  KIVIConnection_var Joint() const { return ConnectionsOf(line.Root())[1]; }

  // Uses the same four family names at each call, one for each form of end. A second call
  // therefore meets the ends of the first.
  void JoinTo(const KIVISpecObject_var& box) {
    const KIVIProduct_var placed = line.Find("Pump.1/Cover.1");
    Joint()->AddConnector(On(placed, box), "Direct");
    Joint()->AddConnector(On(placed, box, "Face.2"), "Published");
    Joint()->AddConnector(On(placed, box, "Face.3"), "Published above");
    Joint()->AddConnector(Virtual(placed, box), "Virtual");
  }

  std::vector<KIVISpecObject_var> Features() const {
    // The connection comes first, then its families in their order. With the four families of the
    // set-up that makes five features, and the last entry is the family that was joined last.
    std::vector<KIVISpecObject_var> features{Joint()};
    for (const auto& family : PrdConnectorFamily::ListOf(Joint())) {
      features.push_back(family.Feature());
    }
    return features;
  }

  void Update() const {
    for (const KIVISpecObject_var& each : Features()) each->Update();
  }

  std::vector<bool> AreUpToDate() const {
    std::vector<bool> answers;
    for (const KIVISpecObject_var& each : Features()) answers.push_back(each->IsUpToDate());
    return answers;
  }

  const TestAssembly line{"Line"};
  const TemporaryFolder folder;
};

TEST_F(JoinedLine, IsOutOfDateWhileAnEndLeadsNowhereWhoeverSawItGo) {
  // `isLost` says whether the connection has to count the event as a lost end, and `document` is
  // the one whose undo takes the event back: the part when a face goes, otherwise the pump.
  const struct {
    const char* what;
    bool isLost;
    const TestDocument& document;
    std::function<void()> happen;
  } cases[] = {
      {"its part is removed", true, pump, [&] { TestAssembly::Remove(pump.Find("Cover.1")); }},
      {"its face is removed", true, coverPart, [&] { coverBox->remove(0); }},
      {"its part is switched off", false, pump,
       [&] { Must(KIVIPrdGhost_var(pump.Find("Cover.1"))->Deactivate()); }},
  };
  for (const auto& c : cases) {
    for (const bool isClosed : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.what << (isClosed ? " while the line is closed" : ""));
      line.Save(folder);
      const KIVUnicodeString file = line.Path();
      // A closed line hears nothing, so the state after the open has to come from comparing what
      // is stored with what is there.
      if (isClosed) Must(KIVDocumentServices::Remove(line.Document()));
      application.Do(c.happen);
      TestAssembly::Open(file);
      // The answer is the same for the connection and its four families: out of date if the end is
      // lost, up to date if its component is only switched off.
      EXPECT_THAT(AreUpToDate(), Each(!c.isLost));
      EXPECT_FALSE(isClosed && line.Document()->GetDirty()) << "by a question";
      line.Save(folder);
      Update();
      // An update cannot bring the end back, so it must not make a lost end look settled. It
      // leaves nothing to save either.
      EXPECT_THAT(AreUpToDate(), Each(!c.isLost));
      EXPECT_FALSE(line.Document()->GetDirty()) << "there was nothing to update";
      c.document.Undo();
      Update();
      EXPECT_THAT(AreUpToDate(), Each(true));
    }
  }
  line.Save(folder);
  // A part without its file is another case than a lost end: nobody can tell whether the face
  // still exists, so nothing goes out of date.
  std::filesystem::remove(coverPart.Path().ConvertToChar());
  line.Reopen(folder);
  EXPECT_THAT(AreUpToDate(), Each(true)) << "its part is only missing";
}

TEST_F(JoinedLine, IsOutOfDateAfterAFaceHasChangedUnseenWhoeverUpdatesTheEnds) {
  // Between them the three faces serve all forms of end: Face.1 the direct and the virtual one,
  // Face.2 the publication of the part, Face.3 that of the pump.
  for (const char* const face : {"Face.1", "Face.2", "Face.3"}) {
    SCOPED_TRACE(face);
    line.Save(folder);
    const KIVUnicodeString file = line.Path();
    Must(KIVDocumentServices::Remove(line.Document()));
    const KIVISpecObject_var changed = FaceOf(coverBox, face);
    // Marks the face as old and computes it again, which renews it without moving its corners.
    changed->SetUpToDate(0);
    changed->Update();
    // Somebody else brings the connectors of the part up to date before the line is opened. Their
    // own state then shows nothing, so the connection has to compare with what it saw at its last
    // update.
    for (const KIVISpecObject_var each : TakeList(GetConnectorsFromProduct(coverPart.Root()))) {
      each->Update();
    }
    TestAssembly::Open(file);
    const KIVISpecObject_var joint = Joint();
    EXPECT_FALSE(joint->IsUpToDate());
    EXPECT_FALSE(line.Document()->GetDirty()) << "by a question";
    // Updates what lies below the connection but not the connection, which therefore still has to
    // answer that it is out of date.
    for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(joint)) {
      if (family.ConnectorCount() > 0) family.ConnectorAt(1)->Update();
      family.Feature()->Update();
    }
    EXPECT_FALSE(joint->IsUpToDate()) << "an update of its ends is none of its own";
    joint->Update();
    EXPECT_THAT(AreUpToDate(), Each(true));
  }
  line.Reopen(folder);
  EXPECT_THAT(AreUpToDate(), Each(true)) << "nothing has changed since";
}

TEST_F(JoinedLine, GoesOutOfDateWithoutChangingItsAssembly) {
  line.Save(folder);
  // The change happens in the part. The line has to answer differently from now on without getting
  // an edit of its own.
  application.Do([&] { Change(coverBox); });
  EXPECT_FALSE(KIVISpecObject_var(Joint())->IsUpToDate());
  EXPECT_TRUE(coverPart.Document()->HasEdits());
  EXPECT_FALSE(line.Document()->HasEdits()) << "the next open finds it again";
}

/// An application keeps the name of a pin there, which its wires above have to find.
TEST_F(JoinedLine, TakesTheConnectorOfTheAssemblyBelowAlsoBeforeThatIsSaved) {
  const KIVIProduct_var placed = line.Find("Pump.1/Cover.1");
  // Joined while the pump has no connector of its own on this face. The one that carries the name
  // is made there later.
  Joint()->AddConnector(On(placed, coverBox, "Face.4"), "Before the pin");
  line.Save(folder);
  const KIVISpecObject_var pin(On(cover, coverBox, "Face.4"));
  KIVISpecAttrKey* const name = pin->AddAttribute("Pin", tk_string, 0)->GetKey();
  Must(KIVISpecAttrAccess_var(pin)->SetString(name, "L1"));
  const KIVIConnector_var shown = On(placed, coverBox, "Face.4");
  // The same face is asked for once more, now that the pump has its own connector. This time the
  // line has to lead to that one, since the name is kept there.
  Joint()->AddConnector(shown, "Pin");
  EXPECT_EQ(KIVIPrdObjectPublisher_var(line.Root())->Publish("Mains", shown), 1);

  const KIVUnicodeString file = line.Path();
  // The line is saved before the pump, so it writes a link to a connector that is not yet in the
  // pump's file.
  Must(KIVDocumentServices::Save(line.Document()));
  Must(KIVDocumentServices::Save(pump.Document()));
  CloseAllDocuments();
  TestAssembly::Open(file);
  // The last feature is the family that was joined last, "Pin".
  const KIVIConnector_var wired = PrdConnectorFamily(Features().back()).ConnectorAt(1);
  const KIVBaseUnknown_var published = KIVBaseUnknown_var::Adopt(
      KIVIPrdObjectPublisher_var(line.Root())->GetPublishedObject("Mains"));
  // The wire and the publication have to arrive at the same connector, which is recognised by the
  // attribute it carries.
  for (const KIVISpecAttrAccess_var each : {KIVBaseUnknown_var(wired), published}) {
    EXPECT_EQ(each->GetString(each->GetAttrKey("Pin")), "L1");
  }
}

TEST_F(JoinedLine, StaysUpToDateWhenWhatPublishesItsFacesIsUpdatedAfterIt) {
  application.Do([&] {
    const double corners[] = {2, 0, 0, 0, 1, 0, 0, 0, 1};
    for (const char* const face : {"Face.2", "Face.3"}) {
      Must(KIVShapeServices::SetTriangles(KIVISpecObject_var(FaceOf(coverBox, face)), corners));
    }
  });
  const KIVISpecObject_var joint = Joint();
  joint->Update();
  // The publications are brought up to date after the connection that uses them. That they are
  // younger must not count as a change, because the faces behind them are the same.
  PrdFindPublication(coverPart.Root(), "Seat")->Update();
  PrdFindPublication(pump.Root(), "Flange")->Update();
  EXPECT_TRUE(joint->IsUpToDate());
}

TEST_F(JoinedLine, LeavesAJointInsideItsAssemblyUpToDate) {
  const KIVISpecObject_var inner = connection;
  // A path inside the pump itself, as the cover already publishes Face.2 as "Seat".
  connection->AddConnector(On(cover, coverBox, "Face.2"), "Published");
  inner->Update();
  application.Do([&] {
    const double corners[] = {2, 0, 0, 0, 1, 0, 0, 0, 1};
    Must(KIVShapeServices::SetTriangles(KIVISpecObject_var(FaceOf(coverBox, "Face.2")), corners));
  });
  // The line outside uses the same face and is updated first. The connection inside must neither
  // be disturbed by this nor stay out of date after its own update.
  Update();
  inner->Update();
  EXPECT_TRUE(inner->IsUpToDate());
  EXPECT_TRUE(KIVISpecObject_var(ConnectionsOf(line.Find("Pump.1"))[1])->IsUpToDate());
}

TEST_F(JoinedLine, FromAnOlderFileIsOutOfDateUntilItsUpdateAndNothingElseIs) {
  const KIVISpecAttrAccess_var joint(Joint());
  Must(joint->Unset(joint->GetAttrKey("_ModifiersTS")));  // older files have no stamps
  line.Reopen(folder);
  const KIVISpecObject_var opened = Joint(), root = line.Root();
  // Without a stamp there is nothing to compare with, so the connection counts as out of date. Its
  // assembly must not be drawn into this.
  EXPECT_FALSE(opened->IsUpToDate());
  EXPECT_TRUE(root->IsUpToDate());
  // Updating the root leaves the connection as it is, and there is nothing to save. Only the
  // connection's own update writes the stamps.
  application.Do([&] { root->Update(); });
  EXPECT_FALSE(line.Document()->GetDirty()) << "who only looks has nothing to save";
  opened->Update();
  EXPECT_TRUE(opened->IsUpToDate());
}

TEST_F(Connection, IsOutOfDateAfterAnUpdateThatFoundOneChangedFaceWithoutTheOther) {
  JoinBoth();
  const KIVISpecObject_var joint = connection;
  const auto update = [&] { application.Do([&] { joint->Update(); }); };
  update();
  // In the first round nothing changes while the cover is off, in the second the housing's face
  // moves.
  for (const bool isChanged : {false, true}) {
    Must(KIVIPrdGhost_var(cover)->Deactivate());
    if (isChanged) application.Do([&] { Change(housingBox); });
    update();
    EXPECT_TRUE(joint->IsUpToDate());
    Must(KIVIPrdGhost_var(cover)->Activate());
    // With an unchanged face the answer is true. With a moved one it is false: the update saw the
    // new face of the housing without the cover, so the two have not yet been brought together.
    EXPECT_EQ(joint->IsUpToDate(), !isChanged);
  }
  update();
  EXPECT_TRUE(joint->IsUpToDate());
}

TEST_F(Connection, IsOutOfDateUntilItsUpdateWhenItGetsAnotherEnd) {
  const TestPart castPart("Cast");
  const KIVISpecObject_var castBox = castPart.AddBox(1, 1, 1);
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const auto end = [&] {
    // The second end is the one that the edits exchange; the first stays on the housing
    // throughout.
    return KIVIConnector_var(TakeList(connection->ListConnectors(nullptr))[2]);
  };
  const auto joinTo = [&](const KIVIConnector_var& next) {
    connection->RemoveConnector(end(), "Second");
    connection->AddConnector(next, "Second");
  };
  // All faces are computed in the same second, so they have the same stamp.
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"joined at first", [&] { JoinBoth(); }},
      {"another connector", [&] { joinTo(On(cover, coverBox, "Face.2")); }},
      {"another face of the connector",
       [&] { end()->SetConnectorElement(FaceOf(coverBox, "Face.3")); }},
      {"a virtual connector", [&] { joinTo(Virtual(cover, coverBox)); }},
      {"another face of the virtual connector",
       [&] { end()->SetConnectorElement(FaceOf(coverBox, "Face.3")); }},
      {"a published connector",
       [&] {
         // Both parts publish "Seat". When the cast takes the place of the cover in the next edit,
         // the path stays the same text and only the face behind it is another.
         Publish(coverPart, coverBox, "Seat");
         Publish(castPart, castBox, "Seat");
         joinTo(On(cover, coverBox));
       }},
      {"a part that publishes the same name",
       [&] {
         KIVIProduct_var inPlace = cover;
         EXPECT_TRUE(pump.Root()->ReplaceProduct(cover, castPart.Root(), inPlace));
       }},
      {"a component that is cut and pasted",
       [&] {
         KIVListValKIVBaseUnknown_var pasted;
         Must(KIVSpecClipboard::Cut({pump.Find("Cover.1")}));
         Must(KIVSpecClipboard::Paste(pump.Root(), nullptr, pasted));
       }},
  };
  const KIVISpecObject_var joint = connection;
  const auto shown = [&] { return KIVISpecObject_var(ConnectionsOf(line.Find("Pump.1"))[1]); };
  // The edits build on each other and are not undone between rounds. Each one starts from a state
  // in which the connection and its copy in the line are up to date.
  for (const auto& [what, edit] : edits) {
    SCOPED_TRACE(what);
    application.Do(edit);
    EXPECT_FALSE(joint->IsUpToDate());
    // The copy has to notice the new end by itself, without the connection being updated or listed
    // first.
    EXPECT_FALSE(shown()->IsUpToDate());
    application.Do([&] {
      shown()->Update();
      joint->Update();
    });
    EXPECT_TRUE(joint->IsUpToDate());
    EXPECT_TRUE(shown()->IsUpToDate());
  }
  pump.Undo();  // of the update
  // Takes back the cut and the paste, which were one step. The end from before is there again, and
  // the update of the former round still holds for it.
  pump.Undo();
  EXPECT_TRUE(joint->IsUpToDate()) << "as before the cut";
}

TEST_F(JoinedLine, GetsANewEndInPlaceOfOneThatLeadsNowhere) {
  KIVISpecObject_var box;
  const std::function<void()> losses[] = {
      [&] {
        coverBox->remove(0);
        box = coverPart.AddBox(2, 2, 2);
      },
      [&] {
        TestAssembly::Remove(cover);
        pump.Add(pump.Root(), coverPart);
      },
  };
  for (const auto& lose : losses) {
    application.Do(lose);
    JoinTo(box);
    // Four and not eight: each new end takes the place of the dead one in its family.
    EXPECT_EQ(Joined(Joint()).size(), 4U);
    Update();
    EXPECT_THAT(AreUpToDate(), Each(true));
  }
  Joint()->RemoveConnector(nullptr, "Direct");
  // With "Direct" emptied three ends are left, and two without a face make five. An end that has
  // no face yet is not a dead one, so the second must not replace the first.
  for (int i = 0; i < 2; ++i) {  // they get their faces later
    Joint()->AddConnector(line.Find("Pump.1/Cover.1")->AddConnector(nullptr, nullptr), "Direct");
  }
  EXPECT_EQ(Joined(Joint()).size(), 5U);
}

TEST_F(JoinedLine, IsOutOfDateWhenAnotherPartStandsAtAnEnd) {
  line.Save(folder);
  const KIVUnicodeString file = line.Path();
  Must(KIVDocumentServices::Remove(line.Document()));
  // A part without a box or a publication, so no end finds its face in it.
  const TestPart castPart("Cast");
  application.Do([&] {
    KIVIProduct_var inPlace = cover;
    ASSERT_TRUE(pump.Root()->ReplaceProduct(cover, castPart.Root(), inPlace));
  });
  pump.Save(folder);
  // Closing everything makes the line load the pump from its file, where the cast stands at the
  // place of the cover.
  CloseAllDocuments();
  TestAssembly::Open(file);  // and not the former part
  EXPECT_THAT(AreUpToDate(), Each(false));
  EXPECT_FALSE(line.Document()->GetDirty());
}

TEST_F(Connection, HearsOfItsGeometryOffViewAlsoWhenItsComponentShowsAnotherShape) {
  const KIVIProduct_var frame = pump.Add(pump.Root(), "Frame");
  const KIVIProductRep_var shapes(frame->GetReferenceProduct());
  for (const auto& [name, box] : {std::pair{"Hull", housingBox}, {"Fine", coverBox}}) {
    Must(shapes->AddShape(KIVILinkableObject_var(box)->GetName_B(0), name));
  }
  EXPECT_TRUE(KIVIPrdActivation_var(frame)->ShapeActivated());
  // Joined on the shape from the housing. Further down the component shows the one from the cover
  // instead, so the joined face is out of view while it changes.
  connection->AddConnector(On(frame, housingBox), "First");
  const auto expectHeard = [&] {
    constraint->Take();
    Change(housingBox);
    EXPECT_THAT(constraint->Take(), Contains("changed"));
  };
  application.Do([&] { Must(shapes->SetDefaultRep("Fine")); });
  expectHeard();
  // The undo brings the first shape back into view, and the listening has to survive this change
  // too.
  pump.Undo();
  expectHeard();
}

TEST_F(Connection, LosesADeletedConnectorAtAnyDepthAndHearsOfIt) {
  for (const bool isPublished : {false, true}) {
    SCOPED_TRACE(isPublished);
    const TestPart disc(isPublished ? "Disc" : "Ball");
    const KIVISpecObject_var box = disc.AddBox(1, 1, 1);
    if (isPublished) Publish(disc, box, "Seat");
    const TestAssembly valve(isPublished ? "Flap" : "Tap");
    valve.Add(valve.Root(), disc);
    // The disc lies in the valve and the valve in the pump, so the connector is deleted two levels
    // below the assembly that holds the connection.
    const KIVIConnector_var deep = On(ChildrenOf(pump.Add(pump.Root(), valve))[0], box);
    connection->AddConnector(deep, "Deep");
    constraint->Take();

    application.Do([&] { KIVPrdPrivateServices::DeleteConnector(deep); });
    EXPECT_THAT(Joined(connection), IsEmpty());
    EXPECT_THAT(PathsOf(connection), IsEmpty());
    // Other messages may come along, but the removal itself is told exactly once.
    EXPECT_EQ(std::ranges::count(constraint->Take(), "removed"), 1);

    // The undo has to be given to the document in which the deletion was made: the part if the
    // face is published, otherwise the pump.
    isPublished ? disc.Undo() : pump.Undo();
    // The very same connector is expected back, not a new one on the same face.
    EXPECT_THAT(TakeList(connection->ListConnectors(nullptr)), ElementsAre(deep));
    application.Do([&] { Change(box); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
    connection->RemoveConnector(nullptr, "Deep");
  }
}

TEST_F(Connection, GoesOverToAReplacementWhateverWasRemovedBefore) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  for (int i = 0; i < 2; ++i) {
    // Adds a component of the cover and removes it again, twice. The replacement further down has
    // to lead to its own successor and not to one of these earlier removals.
    application.Do([&] { TestAssembly::Remove(pump.Add(pump.Root(), coverPart)); });
  }
  const TestPart castPart("Cast");
  const KIVISpecObject_var castBox = castPart.AddBox(2, 2, 2);
  Publish(castPart, castBox, "Seat");

  std::vector<std::string> seenWhenTold;
  constraint->Take();
  constraint->onRemoved = [&] { seenWhenTold = Joined(connection); };
  application.Do([&] {
    KIVIProduct_var successor;
    ASSERT_TRUE(pump.Root()->ReplaceProduct(housing, castPart.Root(), successor));
  });
  constraint->onRemoved = nullptr;
  // Two names during the message mean that the new component already has its place in the
  // connection; it keeps the name "Housing.1".
  EXPECT_THAT(seenWhenTold, ElementsAre("Housing.1", "Cover.1"));
  constraint->Take();
  // Moves a face of the new part. The message shows that the end is now listened to there.
  application.Do([&] { Change(castBox); });
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
}

TEST_F(Connection, WatchesThePartThatItsComponentShowsAlsoAfterAnUndo) {
  const TestPart castPart("Cast");
  const KIVISpecObject_var castBox = castPart.AddBox(1, 1, 1);
  const TemporaryFolder folder;
  for (const bool hasPath : {false, true}) {
    SCOPED_TRACE(hasPath);
    KIVIConnector_var end = cover->AddConnector(nullptr, nullptr);
    // The attribute has to exist before the face is set, because the next line stores the way to
    // the face.
    if (hasPath) KIVISpecObject_var(end)->AddAttribute("_TechnoLinkAttr", tk_techno, KIVAttrIn);
    end->SetConnectorElement(FaceOf(coverBox));
    connection->AddConnector(end, "First");
    pump.Save(folder);
    // The message is expected before anybody lists the ends, so the connection has to turn to the
    // other part by itself. After that the end has to lead to the face there.
    const auto expectOn = [&](const KIVISpecObject_var& box) {
      constraint->Take();
      application.Do([&] { Change(box); });
      EXPECT_THAT(constraint->Take(), ElementsAre("changed"));  // before anybody looks
      EXPECT_EQ(end->GiveReferenceObject(), FaceOf(box));
    };

    application.Do([&] {
      KIVIProduct_var inPlace = cover;
      ASSERT_TRUE(pump.Root()->ReplaceProduct(cover, castPart.Root(), inPlace));
    });
    if (hasPath) expectOn(castBox);  // a link leads into one document only
    if (hasPath) pump.Undo();
    // With a path there are two steps to take back, the change of the cast's face and the
    // replacement; without one there is only the replacement.
    pump.Undo();
    expectOn(coverBox);
    connection->RemoveConnector(nullptr, "First");
  }
}

TEST_F(Connection, TwoLevelsAboveHearsWhenAPartIsReplacedAndOfItsGeometryWhenItIsBack) {
  const TestPart castPart("Cast");
  for (const bool isPublished : {false, true}) {
    SCOPED_TRACE(isPublished);
    if (isPublished) {
      // In the second round the pump publishes the face, so the connection two levels above holds
      // a path and not a direct connector.
      ASSERT_EQ(KIVIPrdObjectPublisher_var(pump.Root())->Publish("Flange", On(cover, coverBox)), 1);
    }
    const TestAssembly line("Line"), hall("Hall");
    line.Add(line.Root(), pump);
    hall.Add(hall.Root(), line);
    (void)On(line.Find("Pump.1/Cover.1"), coverBox);  // the hall shows a copy
    const KIVISpecObject_var contact = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                           .Instanciate("Contact", hall.Container());
    const KIV_var<TestConstraint> served{KIVICstChanged_var(contact)};
    DisciplineOf(hall.Root())
        ->CreateConnection("Above", contact, nullptr)
        ->AddConnector(On(hall.Find("Line.1/Pump.1/Cover.1"), coverBox), "First");
    // The replacement happens inside the pump, below the line and the hall. The shape that has to
    // hear of it stands in the hall.
    application.Do([&] {
      KIVIProduct_var inPlace = cover;
      ASSERT_TRUE(pump.Root()->ReplaceProduct(cover, castPart.Root(), inPlace));
    });
    if (!isPublished) {
      EXPECT_THAT(served->Take(), ElementsAre("removed"));
    }
    pump.Undo();
    application.Do([&] { Change(coverBox); });
    // After the undo the cover's own part is back, and a change there has to travel up both levels
    // again.
    EXPECT_THAT(served->Take(), Contains("changed"));
  }
}

TEST_F(Connection, IsBackInItsPlaceOnAComponentThatIsCutAndPasted) {
  const KIVIPrsConnectionAdv_var joint(connection);
  // "Alone" gets a proxy and "Both" holds two ends without one. Both families contain an end on
  // the housing, so a single cut empties the first and halves the second.
  joint->AddConnector(On(housing, housingBox), "Alone", 1, nullptr);
  joint->AddConnector(On(housing, housingBox, "Face.2"), "Both", 0, nullptr);
  joint->AddConnector(On(cover, coverBox), "Both", 0, nullptr);
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const KIVIConnection_var shown(ConnectionsOf(line.Find("Pump.1"))[1]);

  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({housing}));
  Must(KIVSpecClipboard::Paste(pump.Root(), nullptr, pasted));
  for (const KIVIConnection_var& each : {connection, shown}) {
    // The housing is expected in front of the cover again. An end that was merely added anew would
    // stand behind it in "Both".
    EXPECT_THAT(Joined(each), ElementsAre("Housing.1", "Housing.1", "Cover.1"));
  }
  EXPECT_TRUE(PrdConnectorFamily::ListOf(connection)[0].HasParallelProxies());

  Must(KIVSpecClipboard::Cut({cover}));
  // This way of pasting gives the component a part of its own, so the end must not lead back to
  // the document of the former one.
  Must(KIVSpecClipboard::Paste(pump.Root(), "KIVSpecBreakLink", pasted));
  // Third in the list: the two ends on the housing come first.
  const KIVIConnector_var onDuplicate = TakeList(connection->ListConnectors(nullptr))[3];
  EXPECT_EQ(onDuplicate->GiveReferenceObject()->GetDocument(),
            PrdDocumentOf(KIVIProduct_var(pasted[1])->GetReferenceProduct()));
}

TEST_F(Connection, TellsItsShapeOfAnEndThatItHasBack) {
  Publish(housingPart, housingBox, "Seat");
  connection->AddConnector(On(housing, housingBox), "First");
  connection->AddConnector(Virtual(cover, coverBox), "Second");
  // The housing is joined over a path and the cover with a virtual connector, so both have to find
  // the component that is added later.
  for (const TestPart* part : {&housingPart, &coverPart}) {
    const KIVIProduct_var component = part == &coverPart ? cover : housing;
    application.Do([&] { TestAssembly::Remove(component); });
    ASSERT_EQ(Joined(connection).size(), 1U);
    constraint->Take();
    application.Do([&] { pump.Add(pump.Root(), *part); });
    EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
    EXPECT_EQ(Joined(connection).size(), 2U);
  }

  // Looked up by name, as the component of the fixture was removed and another one stands there
  // now. With this end two of them lie on the cover, and the paste below still has to be told
  // once.
  connection->AddConnector(On(pump.Find("Cover.1"), coverBox), "Third");
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({pump.Find("Cover.1")}));
  constraint->Take();
  Must(KIVSpecClipboard::Paste(pump.Root(), nullptr, pasted));
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));
}

TEST_F(Connection, DoesNotTakeBackWhatSomethingElseHasReplacedMeanwhile) {
  connection->AddConnector(On(housing, housingBox), "Both");
  connection->AddConnector(On(cover, coverBox), "Both");
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({housing}));
  // Joined while the housing lies on the clipboard. The family has gone on without it, so the
  // paste must not put the old end back.
  connection->AddConnector(On(cover, coverBox, "Face.2"), "Both");
  Must(KIVSpecClipboard::Paste(pump.Root(), nullptr, pasted));
  EXPECT_THAT(Joined(connection), ElementsAre("Cover.1", "Cover.1"));
}

TEST_F(Connection, ACutMakesNoConnectorsBelowWhatItTakes) {
  // The part has a connector of its own on the face, from which one could be made for the
  // component below the line.
  On(coverPart.Root(), coverBox);
  const TestAssembly line("Line");
  const KIVIProduct_var whole = line.Add(line.Root(), pump), below = line.Find("Pump.1/Cover.1");
  Must(KIVSpecClipboard::Cut({whole}));
  line.Undo();
  // Asks only for what exists already, since a usual request for the connector would create the
  // very thing that must not be there.
  EXPECT_TRUE(KIVSpecCopies::ListExisting(below, kPrdKeys.ASMPRODUCT_Connectors).IsEmpty());
}

TEST_F(Connection, RenewsItsProxyForANewVersionOfThePart) {
  KIVIPrsConnectionAdv_var(connection)
      ->AddConnector(On(cover, coverBox), "First", true, pump.Container());
  const TemporaryFolder versions;
  // The copy is the same part under another document, so the family can keep its connector but
  // needs a proxy that leads to the new document.
  Must(KIVDocumentServices::SaveCopy(coverPart.Document(), versions.File("Cover2.KIVPart")));
  const TestAssembly version = TestAssembly::Open(versions.File("Cover2.KIVPart"));
  application.Do([&] {
    KIVIProduct_var successor = cover;
    ASSERT_TRUE(pump.Root()->ReplaceProduct(cover, version.Root(), successor));
  });

  const KIVISpecAttrAccess_var family = PrdConnectorFamily::ListOf(connection)[0].Attributes();
  // One proxy and not two: the former one has to be replaced, not joined by another.
  ASSERT_EQ(family->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies), 1);
  KIVBaseUnknown_var target;
  Must(KIVIProxyObject_var(family->GetObject(kPrdKeys.CONNECTORSFAMILY_ToProxies, 1))
           ->GetTarget(IID_KIVBaseUnknown, target.OutVoid()));
  EXPECT_EQ(KIVILinkableObject_var(target)->GetDocument(), version.Document());
}

TEST_F(Connection, LeavesTheConnectorsOfEveryInstanceWhenItGoesAndIsBackAfterAnUndo) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  TestAssembly line("Line");
  const KIVIProduct_var instance = line.Add(line.Root(), pump);
  const KIVIConnection_var shown(ConnectionsOf(instance)[1]);
  EXPECT_EQ(PrdGetConnectionReference(shown), connection);
  // Kept from before the removal, because the ended connection can no longer be asked for them.
  const auto connectors = TakeList(shown->ListConnectors(nullptr));
  ASSERT_EQ(connectors.Size(), 2);

  // The connection goes as a whole, or it stays and loses both families. In both cases the
  // connectors in the instance have to forget it, although the edit is made in the pump.
  const std::function<void()> removals[] = {[&] { discipline->RemoveConnection(connection); },
                                            [&] {
                                              for (const char* family : {"First", "Second"})
                                                connection->RemoveConnector(nullptr, family);
                                            }};
  for (const auto& removal : removals) {
    SCOPED_TRACE(&removal - removals);
    application.Do(removal);
    for (const KIVIConnector_var each : connectors) {
      EXPECT_THAT(TakeList(each->ListConnections()), IsEmpty());
    }
    pump.Undo();
    for (const KIVIConnector_var each : connectors) {
      // Each connector knows the copy in the instance again, and that one alone.
      EXPECT_THAT(TakeList(each->ListConnections()), ElementsAre(shown));
    }
  }
}

TEST_F(Connection, WithoutAShapeTellsItsExtensionsAndTheProductConnectionsThatListIt) {
  // Without a shape there is no constraint to tell, so the messages have to go to extensions of
  // the connection itself.
  const KIVIConnection_var bare = discipline->CreateConnection("Bare", nullptr, nullptr);
  const KIVIPrdConnection_var group = discipline->CreatePrdConnection("Group", nullptr, true);
  const KIVIConnector_var connector = On(cover, coverBox);
  Must(KIVPrdConnectionServices::AddConnector(KIVIPrdConnection_var(bare), connector, "First", 0,
                                              nullptr));
  const KIVISpecAttrAccess_var attributes(group);
  // The group points at the connection through an attribute of its own, not through its usual list
  // of connections.
  KIVISpecAttrKey* const uses =
      KIVISpecObject_var(group)->AddAttribute("Uses", tk_component, KIVAttrIn)->GetKey();
  Must(attributes->SetSpecObject(uses, bare));

  std::vector<KIV_var<TestConstraint>> extensions;
  KIVIPrdLinks_var manager;  // Its container takes the extensions too.
  Must(group->GetLinksManager(manager.Out(), true, nullptr, nullptr, nullptr));
  // One extension on the connection and one on the group, both of the kind that TestConstraint is
  // registered for, so both keep a record.
  for (const KIVIExtendable_var& each : {KIVIExtendable_var(bare), KIVIExtendable_var(group)}) {
    Must(each->ActivateExtension("`ASMCONSTRAINT`@`ProductModel.feat`", "ConnectionCont", true));
    KIVICstChanged_var extension;
    Must(each->QueryTopExtension(IID_KIVICstChanged, extension.OutVoid()));
    extensions.emplace_back(extension);
  }
  application.Do([&] { Change(coverBox); });
  KIVICstChanged_var(connector)->OnInit(connector);
  // The same component twice. The expected record has one "changed" for this call, so a repeated
  // entry must not be told twice.
  KIVListValKIVBaseUnknown_var products{cover, cover};
  KIVPrdPrivateServices::OnGeometryChanged(products);
  for (const auto& extension : extensions) {
    // One entry for each of the three calls above: the moved face, the message sent to the
    // connector, and the list of products.
    EXPECT_THAT(extension->Take(), ElementsAre("changed", "init", "changed"));
  }
}

TEST_F(Connection, JoinsTheComponentsOfEachInstanceThatIsMadeFlexibleForAProcess) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  TestAssembly line("Line");
  const KIVIProduct_var first = line.Add(line.Root(), pump), second = line.Add(line.Root(), pump);
  constraint->Take();
  application.Do([&] { KIVPrdPrivateServices::MakeSoftAssemblyForProcess(first); });
  // One message for each of the two ends.
  EXPECT_THAT(constraint->Take(), ElementsAre("soft", "soft"));
  application.Do(
      [&] { KIVPrdPrivateServices::MakeSoftAssemblyWithSmartSynchroForProcess(second); });

  const TemporaryFolder folder;
  line.Reopen(folder);
  for (const KIVIProduct_var& instance : ChildrenOf(line.Root())) {
    const KIVIConnection_var shown(ConnectionsOf(instance)[1]);
    std::vector<KIVIProduct_var> joined;
    for (const KIVIConnector_var each : TakeList(shown->ListConnectors(nullptr))) {
      joined.push_back(PrdGetProductOfConnector(each));
    }
    // Compares components and not names, because both instances hold a "Housing.1" and a
    // "Cover.1". An end that led into the other instance would pass a comparison of names.
    EXPECT_EQ(joined, ChildrenOf(instance));
  }
}

TEST_F(Connection, WithAWholeComponentLeadsToTheOneInThePlacedAssembly) {
  // The component is joined with itself as the element, so the end has no face and stands for the
  // whole of it.
  connection->AddConnector(cover->AddConnector(cover, nullptr), "First");
  const TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  const KIVIConnector_var end = TakeList(shown->ListConnectors(nullptr))[1];
  // Seen in the line, the end has to give the cover below "Pump.1" and not the one in the pump's
  // own document.
  EXPECT_EQ(end->GiveReferenceObject(), line.Find("Pump.1/Cover.1"));
}

TEST_F(Connection, IsFoundFromTheStructureThatItPointsInto) {
  JoinBoth();
  // The connection lies in the pump, so the shape is found at place 1 when the pump's root is the
  // owner. Within the cover's part there is no such connection, and Locate gives 0.
  for (const auto& [owner, found] : {std::pair{pump.Root(), 1}, {coverPart.Root(), 0}}) {
    KIVListValKIVBaseUnknown_var* shapes = nullptr;
    Must(PrdGetAllExtCxIntoPrd(shapes, cover, {owner}, IID_KIVICstChanged));
    EXPECT_EQ(TakeList(shapes).Locate(shape), found);
  }
}

TEST_F(Connection, AnUpgradeAimsAConnectorOfAPartAtTheComponent) {
  // The connector is taken from the root of the part and not from its component, so it does not
  // say which component is meant.
  connection->AddConnector(On(coverPart.Root(), coverBox), "First");
  KIVPrdConnectionServices::DisciplineConnectionUpgrade({discipline});
  EXPECT_THAT(Joined(connection), ElementsAre("Cover.1"));

  EXPECT_EQ(KIVPrdConnectionServices::SetConnectionsPublic(discipline), E_FAIL);
  EXPECT_EQ(KIVPrdConnectionServices::SetConnectionsPublic(DisciplineOf(cover)), E_UNEXPECTED);
  EXPECT_EQ(KIVPrdConnectionServices::SetConnectionsPublic(DisciplineOf(coverPart.Root())), S_OK);
}

TEST_F(Connection, OneInstanceThatRefusesFailsThePublishingOfADiscipline) {
  const KIVISpecObject_var empty = DisciplineOf(coverPart.Root());
  Must(KIVDefineCatalog("Odd.feat", "startup ODD"));
  // Made from a catalog entry without any attributes, so it lacks the list that the other
  // instances have.
  const KIVISpecObject_var withoutList =
      KIVOsmSUHandler("ODD", "", "Odd.feat").Instanciate("", coverPart.Container());
  empty->Instanciate("Before", coverPart.Container());
  // Turns it into an instance of the discipline. It is made between "Before" and "After", so that
  // there is an ordinary instance on either side of it.
  Must(withoutList->SetSequenceReference(KIVILinkableObject_var(empty)->GetName_B(0)));
  empty->Instanciate("After", coverPart.Container());
  EXPECT_EQ(KIVPrdConnectionServices::SetConnectionsPublic(KIVIPrdDiscipline_var(empty)), E_FAIL);
}

}  // namespace
