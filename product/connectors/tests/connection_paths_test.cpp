/*
 * Checks how a connection keeps hold of its ends when names change: when components or
 * publications are renamed, parts are replaced, removed or pasted, steps are undone and documents
 * are reopened. An end on a published face is stored as a path such as "Housing.1!Seat", the
 * component before the mark and the publication after it. Two questions are put to a connection:
 * PathsOf reads the stored text, and Joined lists the components that its ends lead to now. They
 * can differ, since a path may stay while it leads nowhere. Edits run inside application.Do, which
 * makes each of them one step for Undo.
 */
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialogScript.h"
#include "platform/frame/KIVFrmDialog.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/testing/ScopedEnv.h"
#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/connectors/PrdConnectors.h"
#include "product/connectors/tests/JoinedPump.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnReference.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdQueries.h"
#include "product/publications/PrdPublicationFeature.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST_F(Connection, AVirtualConnectorFollowsARenameAfterTheUndoOfAnyEdit) {
  connection->AddConnector(Virtual(cover, coverBox), "First");
  // Each text is the label of an edit and also the name that the cover gets afterwards. The first
  // round renames it to "Lid", takes that back and renames it to "Renamed". These later renames
  // are not undone, so each round starts from the name that the round before has given.
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"Renamed", [&] { Must(KIVIPrdHandleImpactsOnInstance_var(cover)->RenameInstance("Lid")); }},
      {"Disconnected", [&] { connection->RemoveConnector(nullptr, "First"); }},
      {"Reaimed", [&] { connection->AddConnector(Virtual(housing, housingBox), "First"); }},
      {"Unjoined", [&] { DisciplineOf(pump.Root())->RemoveConnection(connection); }},
      {"Removed", [&] { TestAssembly::Remove(cover); }},
  };
  for (const auto& [name, edit] : edits) {
    application.Do(edit);
    pump.Undo();
    Rename(cover, name);
    ASSERT_THAT(Joined(connection), ElementsAre(name));
  }
}

TEST_F(Connection, AVirtualConnectorFollowsARenameOfAComponentThatIsSwitchedOff) {
  connection->AddConnector(Virtual(cover, coverBox), "First");
  Must(KIVIPrdGhost_var(cover)->Deactivate());
  // Shows that the end is off the list, so the rename below happens while the connection cannot
  // list the component.
  EXPECT_THAT(Joined(connection), IsEmpty());
  Rename(cover, "Lid");
  Must(KIVIPrdGhost_var(cover)->Activate());
  EXPECT_THAT(Joined(connection), ElementsAre("Lid"));
}

TEST_F(Connection, LeadsToItsOwnAssemblyAndToTheShapeOfThatWhileAPartIsOnlyShown) {
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  const TestPart skin("Skin");
  const KIVISpecObject_var skinBox = skin.AddBox(2, 2, 2);
  KIVILinkableObject_var skeleton(skinBox);
  Must(KIVIProductRep_var(pump.Root())->AddShape(skeleton, "", "", "Skeleton", 1));
  const TemporaryFolder folder;
  pump.Save(folder);

  Must(KIVPrdWorkModeServices::ChangeWorkMode("VisuMode", cover));
  // This connector points at the assembly itself; the second one below points at a face of the
  // shape that was added to the assembly, not to one of its components.
  KIVIConnector_var whole;
  Must(KIVIPrdVConnectors_var(pump.Root())
           ->RetrieveConnector(whole.Out(), KIVILinkableObject_var(pump.Root()), 4));
  connection->AddConnector(whole, "First");
  connection->AddConnector(Virtual(pump.Root(), skinBox), "Second");
  // The mode goes back before the ends are read, so what is checked are connectors that were made
  // while the cover was only shown.
  Must(KIVPrdWorkModeServices::ChangeWorkMode("EditMode", cover));
  const KIVListValKIVBaseUnknown_var ends = TakeList(connection->ListConnectors(nullptr));
  // An ASSERT, because the next lines read places 1 and 2 of the list.
  ASSERT_EQ(ends.Size(), 2);
  EXPECT_EQ(KIVIConnector_var(ends[1])->GiveReferenceObject(), pump.Root());
  EXPECT_EQ(KIVIConnector_var(ends[2])->GiveReferenceObject(), FaceOf(skinBox));
}

TEST_F(Connection, StoresNoPathToAPublisherOutsideItsProduct) {
  Publish(coverPart, coverBox, "Rim");
  TestAssembly line("Line");
  const KIVIProduct_var first = line.Add(line.Root(), pump),
                        spare = line.Add(line.Root(), coverPart);
  // The connection belongs to the placed pump, and `spare` stands beside that pump in the line. A
  // path starts at a component of the connection's own product, so it has no way to name `spare`.
  const KIVIConnection_var local = DisciplineOf(first)->CreateConnection("Own", nullptr, nullptr);
  local->AddConnector(On(spare, coverBox), "Outside");
  EXPECT_THAT(PathsOf(local), IsEmpty());
  // The end is held all the same, as a direct connector instead of a path.
  EXPECT_THAT(TakeList(local->ListConnectors(nullptr)), ElementsAre(On(spare, coverBox)));
}

TEST_F(Connection, IsAUserOfAPublicationExactlyWhileItNamesIt) {
  Publish(housingPart, housingBox, "Seat");
  const KIVIConnector_var seat = On(housing, housingBox);
  const auto isUser = [&] { return PrdPublicPath{housing, "Seat"}.IsPointedAtBy(connection); };
  // Both families name the publication within one step, so a single undo has to take both uses
  // away.
  application.Do([&] {
    connection->AddConnector(seat, "First");
    connection->AddConnector(seat, "Second");
  });
  pump.Undo();
  EXPECT_FALSE(isUser());
  pump.Redo();
  // "Second" still names the publication, so the connection remains a user of it until that one
  // goes too.
  connection->RemoveConnector(seat, "First");
  EXPECT_TRUE(isUser());

  // Three ways to lose the last use: by the connector, by emptying the family with null, and by
  // removing the whole connection. Each is undone again, so the next one starts from the same
  // state.
  const std::function<void()> removals[] = {[&] { connection->RemoveConnector(seat, "Second"); },
                                            [&] { connection->RemoveConnector(nullptr, "Second"); },
                                            [&] { discipline->RemoveConnection(connection); }};
  for (const auto& removal : removals) {
    application.Do(removal);
    EXPECT_FALSE(isUser());
    pump.Undo();
    EXPECT_TRUE(isUser());
  }
}

TEST_F(Connection, FollowsRenamesInEveryFamilyAndEveryInstance) {
  Publish(housingPart, housingBox, "Seat");
  Publish(housingPart, housingBox, "Foot", "Face.2");
  Publish(coverPart, coverBox, "Seat");
  JoinBoth();
  connection->AddConnector(On(housing, housingBox, "Face.2"), "Third");
  TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  // The result is not used. The call makes the copy in the line look up its ends under the old
  // names, before these change.
  Joined(shown);

  Rename(housing, "Body");
  // The order is that of the families First, Second, Third. Both paths over the housing change
  // before the mark, and the cover's path stays, though its publication is called "Seat" too.
  EXPECT_THAT(PathsOf(connection), ElementsAre("Body!Seat", "Cover.1!Seat", "Body!Foot"));
  pump.Undo();
  Rename(housing, "Case");  // Nothing has resolved the paths since the undo.
  application.Do([&] {
    // Renames the cover's "Seat" only. The housing publishes the same name, and "Case!Seat" has to
    // keep it.
    Must(KIVIPrdHandleImpactsOnReference_var(coverPart.Root())->RenamePublication("Seat", "Rim"));
  });
  for (const KIVIConnection_var& each : {connection, shown}) {
    EXPECT_THAT(PathsOf(each), ElementsAre("Case!Seat", "Cover.1!Rim", "Case!Foot"));
    EXPECT_THAT(Joined(each), ElementsAre("Case", "Cover.1", "Case"));
  }
}

TEST_F(Connection, FollowsTheNameThatAReplacementGivesItsComponent) {
  const TestPart castPart("Cast");
  Publish(housingPart, housingBox, "Seat");
  Publish(castPart, castPart.AddBox(2, 2, 2), "Seat");
  connection->AddConnector(On(housing, housingBox), "First");
  // With this variable set, the component takes a name from its new part, "Cast.1", so the path
  // has to change before the mark while "Seat" stays.
  const ScopedEnv rename("ChangeNameOnReplace", "1");
  application.Do([&] {
    Must(KIVIAProducts_var(pump.Root())
             ->ReplaceProduct(KIVIAProduct_var(housing), KIVIAProduct_var(castPart.Root()), 0,
                              KIVIAProduct_var().Out()));
  });
  EXPECT_THAT(PathsOf(connection), ElementsAre("Cast.1!Seat"));
  pump.Undo();
  EXPECT_THAT(PathsOf(connection), ElementsAre("Housing.1!Seat"));
}

TEST_F(Connection, FollowsARenameStraightAfterAnOpen) {
  Publish(housingPart, housingBox, "Seat");
  JoinBoth();
  // A second level with a connection of its own and another component of the housing, so that the
  // rename after the open is tried at the top and one level below.
  const KIVIProduct_var inner = pump.Add(pump.Root(), "Stage")->GetReferenceProduct();
  DisciplineOf(inner)
      ->CreateConnection("Inner", nullptr, nullptr)
      ->AddConnector(On(pump.Add(inner, housingPart), housingBox), "First");
  const TemporaryFolder folder;
  pump.Reopen(folder);
  // Nothing has listed the ends since the open, so the rename has to reach the connections without
  // an earlier lookup.
  Rename(pump.Find("Housing.1"), "Body");
  EXPECT_THAT(Joined(ConnectionsOf(pump.Root())[1]), ElementsAre("Body", "Cover.1"));

  const KIVIProduct_var stage = pump.Find("Stage.1")->GetReferenceProduct();
  Rename(ChildrenOf(stage)[0], "Shell");
  EXPECT_THAT(Joined(ConnectionsOf(stage)[1]), ElementsAre("Shell"));
}

TEST_F(Connection, ARenameDoesNotAimABrokenPathAtAnotherComponent) {
  Publish(housingPart, housingBox, "Seat");
  Publish(coverPart, coverBox, "Seat");
  JoinBoth();
  TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  application.Do([&] { TestAssembly::Remove(cover); });
  // Both connections look up their ends once while the cover is gone, so the path to it is already
  // known as broken when the rename comes.
  for (const KIVIConnection_var& each : {connection, shown}) Joined(each);
  Rename(housing, "Body");  // Both connections are told.
  // "Cover.1!Seat" must not turn into "Body!Seat", although the renamed housing publishes a "Seat"
  // as well.
  EXPECT_THAT(PathsOf(connection), ElementsAre("Body!Seat", "Cover.1!Seat"));
}

TEST_F(Connection, FollowsRenamesAfterAnUndoThoughAnotherOfItsPathsIsBroken) {
  Publish(housingPart, housingBox, "Seat");
  Publish(coverPart, coverBox, "Seat");
  JoinBoth();
  Publish(housingPart, housingBox, "Foot", "Face.2");
  application.Do([&] { TestAssembly::Remove(cover); });
  application.Do([&] { connection->AddConnector(On(housing, housingBox, "Face.2"), "Third"); });
  // Takes back only the joining of "Third". The cover stays removed, so the second path is still
  // broken in the renames that follow.
  pump.Undo();
  // The last name is that of the removed cover. With it the first path reads "Cover.1!Seat", the
  // same text as the broken second one, and still has to follow its own component.
  for (const char* name : {"Body", "Case", "Cover.1"}) {
    Rename(housing, name);
    EXPECT_EQ(PathsOf(connection)[0], KIVUnicodeString(name) + "!Seat");
    pump.Undo();
  }
}

TEST_F(Connection, OfAnInstanceIsNotMisledByANameThatAnotherComponentHadBefore) {
  Publish(housingPart, housingBox, "Foot", "Face.2");
  Publish(housingPart, housingBox, "Seat");
  Publish(coverPart, coverBox, "Seat");
  // Both ends sit in one family, so the second can be exchanged below while the first stays where
  // it is.
  connection->AddConnector(On(housing, housingBox, "Face.2"), "All");
  connection->AddConnector(On(housing, housingBox), "All");
  TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  EXPECT_THAT(Joined(shown), ElementsAre("Housing.1", "Housing.1"));
  Rename(housing, "Body");
  Rename(cover, "Housing.1");
  connection->RemoveConnector(On(housing, housingBox), "All");
  connection->AddConnector(On(cover, coverBox), "All");
  // The paths were "Housing.1!Foot" and "Housing.1!Seat" and are now "Body!Foot" and
  // "Housing.1!Seat". The second text is the same as before but means the cover, which has taken
  // over the name.
  EXPECT_THAT(Joined(shown), ElementsAre("Body", "Housing.1"));

  Rename(cover, "Lid");
  EXPECT_THAT(Joined(shown), ElementsAre("Body", "Lid"));
  // The cover is "Housing.1" again, which frees "Lid" for the housing. So "Lid" too is a name that
  // the other component had a moment ago.
  pump.Undo();
  Rename(housing, "Lid");
  connection->RemoveConnector(On(cover, coverBox), "All");
  connection->AddConnector(On(housing, housingBox), "All");
  EXPECT_THAT(Joined(shown), ElementsAre("Lid", "Lid"));
}

TEST_F(Connection, ReconnectJudgesEachPathByItself) {
  Publish(housingPart, housingBox, "Seat");
  Publish(coverPart, coverBox, "Rim");
  connection->AddConnector(On(housing, housingBox), "Both");
  const PrdConnectorFamily family = PrdConnectorFamily::ListOf(connection)[0];
  // One path that leads somewhere, one whose component lacks the publication, and one whose
  // component does not exist.
  for (const char* path : {"Cover.1!Rim", "Cover.1!Gone", "Nobody.1!Rim"}) family.AppendPath(path);

  KIVListValKIVBaseUnknown_var *objects = nullptr, *used = nullptr, *missing = nullptr;
  KIVListValKIVUnicodeString* names = nullptr;
  KIVConnectionExt_var(connection)->GetObjectsForPDM(objects, used, names, &missing);
  EXPECT_THAT(TakeList(objects), ElementsAre(housing, cover));
  EXPECT_EQ(TakeList(used).Size(), 2);
  EXPECT_THAT(TakeList(names), ElementsAre("Both", "Both"));
  KIVBaseUnknown_var publisher;
  KIVUnicodeString name;
  // The missing publication is "Gone", the name that the existing cover does not offer.
  Must(KIVIPDMMissingPub_var(TakeList(missing)[1])->GetMissingPub(publisher, name));
  EXPECT_EQ(name, "Gone");

  KIVIPublicationImpacts_var(connection)->Reconnect();
  // Only "Cover.1!Gone" is dropped. The path over "Nobody.1" stays, although it leads nowhere
  // either.
  EXPECT_THAT(PathsOf(connection), ElementsAre("Housing.1!Seat", "Cover.1!Rim", "Nobody.1!Rim"));
}

TEST_F(Connection, WaitsForTheNextPartWithTheNameWhenOneLacksIt) {
  Publish(housingPart, housingBox, "Seat");
  connection->AddConnector(On(housing, housingBox), "First");
  const auto exchangeFor = [&](const KIVIProduct_var& part) {
    // Looked up by name each time, so the function does not depend on which object stood there
    // before the last replacement.
    const KIVIAProduct_var component = pump.Find("Housing.1"), reference = part;
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(pump.Root())->ReplaceProduct(component, reference, 0, successor.Out()));
  };
  const auto adaptTo = [&](const KIVIProduct_var& part) {
    KIVIProduct_var component = pump.Find("Housing.1");
    ASSERT_TRUE(pump.Root()->ReplaceProduct(component, part, component));
  };
  const std::function<void(const KIVIProduct_var&)> replacements[] = {adaptTo, exchangeFor};
  for (const auto& replaceBy : replacements) {
    application.Do([&] { replaceBy(coverPart.Root()); });
    EXPECT_THAT(Joined(connection), IsEmpty());
    EXPECT_FALSE(KIVISpecObject_var(connection)->IsUpToDate());
    // Throws away what the loss of the end has caused, so the record starts again with the way
    // back.
    constraint->Take();
    application.Do([&] { replaceBy(housingPart.Root()); });
    EXPECT_THAT(Joined(connection), ElementsAre("Housing.1"));
  }
  // Covers the second round only, because the Take inside the loop emptied the record of the
  // first.
  EXPECT_THAT(constraint->Take(), ElementsAre("changed"));

  const KIVIPrdObjectPublisher_var publisher(housingPart.Root());
  // Unlike a part that happens to lack the name, this ends the wait: the same name on the same
  // face brings nothing back.
  application.Do([&] { ASSERT_EQ(publisher->Unpublish("Seat"), 1); });
  Publish(housingPart, housingBox, "Seat");
  EXPECT_THAT(Joined(connection), IsEmpty()) << "the user has taken the name away";
}

TEST_F(Connection, KeepsThePathToAPublicationWhosePartIsAwayAlsoAfterAnUndoneRename) {
  Publish(coverPart, coverBox, "Rim");
  const KIVIPrdObjectPublisher_var top(pump.Root());
  // A chain of two names: "Port" of the pump leads to "Rim" of the cover. The connection in the
  // line stores the outer one, "Pump.1!Port".
  ASSERT_EQ(top->Publish("Port", PrdFindPublication(cover, "Rim")), 1);
  const TestAssembly line("Line");
  const KIVIProduct_var whole = line.Add(line.Root(), pump);
  const KIVIConnection_var upper = DisciplineOf(line.Root())->CreateConnection("U", {}, {});
  upper->AddConnector(On(line.Find("Pump.1/Cover.1"), coverBox), "First");
  ASSERT_THAT(PathsOf(upper), ElementsAre("Pump.1!Port"));

  Rename(whole, "Main");
  line.Undo();
  application.Do([&] { TestAssembly::Remove(cover); });
  // A new component of the same part. The stored path has not changed, and over "Port" it has to
  // arrive at this one.
  application.Do([&] { pump.Add(pump.Root(), coverPart); });
  EXPECT_THAT(Joined(upper), ElementsAre("Cover.1"));
}

TEST_F(Connection, WaitsForEachNameThatIsNotPublishedYet) {
  Publish(housingPart, housingBox, "Seat");
  connection->AddConnector(On(housing, housingBox), "All");
  for (const char* path : {"Cover.1!Late", "Cover.1!Rim"}) {
    PrdConnectorFamily::ListOf(connection)[0].AppendPath(path);
  }
  EXPECT_THAT(Joined(connection), ElementsAre("Housing.1"));

  application.Do([&] { Publish(coverPart, coverBox, "Rim"); });
  // "Late" is not published at this moment. Its path has to outlast the call, or the publishing
  // below would find nobody waiting.
  KIVIPublicationImpacts_var(connection)->Reconnect();
  application.Do([&] { Publish(coverPart, coverBox, "Late", "Face.2"); });
  EXPECT_THAT(Joined(connection), ElementsAre("Housing.1", "Cover.1", "Cover.1"));
}

TEST_F(Connection, PickedAgainForgetsTheEndThatIsGoneButNotOneThatIsOnlySwitchedOff) {
  Publish(housingPart, housingBox, "Top", "Face.2");
  Publish(coverPart, coverBox, "Top", "Face.2");
  using Pick = std::function<KIVIConnector_var(const KIVIProduct_var&, const KIVISpecObject_var&)>;
  // Three ways to get an end on a component: a direct connector, a virtual one, and the one behind
  // the publication "Top".
  const Pick picks[] = {
      [&](const auto& component, const auto& box) { return On(component, box); }, Virtual,
      [](const auto& component, const auto&) { return PrdPublishedObject(component, "Top"); }};
  // Uses the same family each time, so a second pick meets what the first has left there.
  const auto pick = [&](const KIVIConnector_var& end) {
    application.Do([&] { connection->AddConnector(end, "First"); });
  };
  for (const Pick& first : picks) {
    for (const Pick& second : picks) {
      SCOPED_TRACE(testing::Message() << &first - picks << ", then " << &second - picks);
      pick(first(housing, housingBox));
      application.Do([&] { Must(KIVSpecClipboard::Cut({housing})); });
      pick(second(cover, coverBox));
      KIVListValKIVBaseUnknown_var pasted;
      application.Do([&] { Must(KIVSpecClipboard::Paste(pump.Root(), "KIVProdCont", pasted)); });
      // The housing is back in the assembly but not in the connection, since the second pick has
      // taken its place.
      EXPECT_THAT(Joined(connection), ElementsAre("Cover.1"));
      // A round has four steps: pick, cut, pick, paste. Three undos lead back to just after the
      // first pick, and the one further down takes that back too.
      for (int step = 0; step < 3; ++step) pump.Undo();
      EXPECT_THAT(Joined(connection), ElementsAre("Housing.1"));
      pump.Undo();
    }
    pick(first(housing, housingBox));
    Must(KIVIPrdGhost_var(housing)->Deactivate());
    pick(On(cover, coverBox));
    Must(KIVIPrdGhost_var(housing)->Activate());
    // A component that is switched off has not gone, so the second pick joins it instead of
    // replacing it. The order of the two is left open.
    EXPECT_THAT(Joined(connection), testing::UnorderedElementsAre("Housing.1", "Cover.1"));
    connection->RemoveConnector(nullptr, "First");
  }
}

TEST_F(Connection, TakesAPathByNameAndForgetsItWithAnUndo) {
  Publish(housingPart, housingBox, "Seat");
  // Gives component and publication by name, without a connector.
  application.Do(
      [&] { KIVPrdPrivateServices::AddPathToConnection(connection, "First", housing, "Seat"); });
  EXPECT_THAT(PathsOf(connection), ElementsAre("Housing.1!Seat"));
  // The connector on the same face knows the family, although it was never handed to the
  // connection.
  EXPECT_THAT(TakeList(On(housing, housingBox)->ListFamilies()), ElementsAre("First"));
  pump.Undo();
  // A connection without families gives a null pointer and not an empty list.
  EXPECT_EQ(connection->ListFamilies(), nullptr);
  EXPECT_EQ(On(housing, housingBox)->ListConnections(), nullptr);
}

TEST_F(Connection, OfAnInstanceKeepsItsOwnPathsWhenItsReferenceGivesTheSameOnesUp) {
  Publish(housingPart, housingBox, "Seat");
  TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  // An end that belongs to the copy alone but leads to the same publication as the end that its
  // reference gets next.
  shown->AddConnector(On(line.Find("Pump.1/Housing.1"), housingBox), "Own");
  application.Do([&] { connection->AddConnector(On(housing, housingBox), "First"); });
  pump.Undo();
  // The reference has just lost the path through an undo; further down it loses it through a
  // removal. After both, the copy still has to hear of a rename.
  Rename(housing, "Body");
  EXPECT_THAT(PathsOf(shown), ElementsAre("Body!Seat"));

  connection->AddConnector(On(housing, housingBox), "First");
  connection->RemoveConnector(nullptr, "First");
  Rename(housing, "Case");
  EXPECT_THAT(PathsOf(shown), ElementsAre("Case!Seat"));
}

TEST_F(Connection, OfAnInstanceFollowsARenameThoughTheUserLetsItsReferenceGo) {
  Publish(housingPart, housingBox, "Seat");
  connection->AddConnector(On(housing, housingBox), "First");
  TestAssembly line("Line");
  const KIVIConnection_var shown(ConnectionsOf(line.Add(line.Root(), pump))[1]);
  shown->AddConnector(On(line.Find("Pump.1/Housing.1"), housingBox), "Own");
  const KIVApplicationFrame frame;
  // Answers the question about the rename with one selected row and OK. By the expectations below,
  // the reference lets its path go and the copy keeps its own.
  KIVDialogScript::Answer("Warning", [](KIVDialog& dialog) {
    dynamic_cast<KIVFrmDialog&>(dialog).FindList("MultiList")->SetSelection({1});
    dialog.Press(dialog.GetOkNotification());
  });
  const KIVIPrdObjectPublisher_var publisher(housingPart.Root());
  application.Do([&] { publisher->RenamePublication("Seat", "Rim"); });
  // By now the reference has no path any more, so the copy has to follow this second rename
  // without it.
  application.Do([&] { publisher->RenamePublication("Rim", "Edge"); });
  EXPECT_THAT(PathsOf(connection), IsEmpty());
  EXPECT_THAT(PathsOf(shown), ElementsAre("Housing.1!Edge"));
}

TEST_F(Connection, AboveLetsGoOfARenamedPublicationWhenTheUserWantsThat) {
  Publish(housingPart, housingBox, "Seat");
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  const KIVIConnection_var above = DisciplineOf(line.Root())->CreateConnection("Above", {}, {});
  above->AddConnector(On(line.Find("Pump.1/Housing.1"), housingBox), "First");
  const TemporaryFolder folder;
  line.Save(folder);
  const KIVApplicationFrame frame;
  // Cancel means here that the connection does not follow the rename.
  KIVDialogScript::Answer("Warning",
                          [](KIVDialog& dialog) { dialog.Press(dialog.GetCancelNotification()); });
  application.Do(
      [&] { KIVIPrdObjectPublisher_var(housingPart.Root())->RenamePublication("Seat", "Rim"); });
  // Another face under the old name. If the text "Seat" were still stored, the connection would
  // now find this one.
  Publish(housingPart, housingBox, "Seat", "Face.2");
  EXPECT_THAT(Joined(above), IsEmpty()) << "and takes nothing else of that name";
}

TEST_F(Connection, OfAnInstanceFollowsRenamesAfterAnOpen) {
  Publish(housingPart, housingBox, "Seat");
  TestAssembly line("Line");
  const KIVIProduct_var instance = line.Add(line.Root(), pump);
  DisciplineOf(instance)
      ->CreateConnection("Own", nullptr, nullptr)
      ->AddConnector(On(line.Find("Pump.1/Housing.1"), housingBox), "First");
  const TemporaryFolder folder;
  line.Reopen(folder);
  Rename(pump.Find("Housing.1"), "Body");
  application.Do([&] {
    Must(KIVIPrdHandleImpactsOnReference_var(housingPart.Root())->RenamePublication("Seat", "Rim"));
  });
  // The second connection of the instance, after the one that it shows from the pump. Both halves
  // of its path have changed, by edits in two different documents.
  EXPECT_THAT(PathsOf(ConnectionsOf(line.Find("Pump.1"))[2]), ElementsAre("Body!Rim"));
}

}  // namespace
