/*
 * Tests how a connection in a pump keeps links and other connections under named roles. The
 * fixture builds the chain from pump to discipline to connection, and its helpers reach the role
 * managers from that connection. Two kinds of content behave differently: what a role owns is
 * deleted on removal, while connections owned elsewhere are only referenced and survive. Several
 * checks look past the roles at the underlying attributes, to see that nothing is left behind
 * there.
 */
#include <gmock/gmock.h>

#include <memory>

#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdConnections.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/links/PrdLinkServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/testing/TestAssembly.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

// The list is handed over by the call, and TakeList turns the raw pointer into a value. Its
// entries count from 1.
Objects ValuesOf(const KIVISpecAttrAccess_var& feature, const char* attribute) {
  return TakeList(feature->ListValues(feature->GetAttrKey(attribute)));
}

// Returns the appended feature, so a field can be created and given its owner in one initialiser.
KIVISpecObject_var Append(const KIVISpecAttrAccess_var& owner, const char* attribute,
                          const KIVISpecObject_var& feature) {
  Must(owner->AppendSpecObject(owner->GetAttrKey(attribute), feature));
  return feature;
}

KIVIPrdLinks_var LinksOf(const KIVIPrdConnection_var& connection) {
  KIVIPrdLinks_var links;
  Must(connection->GetLinksManager(links.Out(), 1));
  return links;
}

/// A pump with a bolt and a product connection.
struct Roles : testing::Test {
  // The link goes in null and comes back newly made. With isList, a second call for the same role
  // adds another link.
  KIVIPrdLink_var NewLink(const char* role, bool isList) {
    KIVIPrdLink_var link;
    Must(LinksOf(connection)->SetPrdLink(role, link.Out(), isList));
    return link;
  }

  // The result code is dropped so that a role without links can be compared as an empty list.
  Objects LinksIn(const char* role) {
    Objects* links = nullptr;
    (void)LinksOf(connection)->GetPrdLinkList(role, links);
    return TakeList(links);
  }

  KIVIPrdConnections_var Connections() {
    KIVIPrdConnections_var manager;
    Must(connection->GetConnectionsManager(manager.Out(), 1));
    return manager;
  }

  // Passes the result on unchecked, because some tests expect a refusal. With aggregate the role
  // takes ownership; without it the connection stays with its present owner.
  HRESULT Set(const char* role, const KIVIPrdConnection_var& value, bool aggregate, bool isList) {
    KIVIPrdConnection* given = value;
    return Connections()->SetPrdConnection(role, given, aggregate, isList);
  }

  Objects ConnectionsIn(const char* role) {
    Objects* connections = nullptr;
    (void)Connections()->GetPrdConnectionList(role, connections);
    return TakeList(connections);
  }

  // The discipline already owns this connection, so a role can refer to it but must not delete it.
  KIVIPrdConnection_var NewOwnedConnection() {
    return Append(discipline, "_hasConnections", factory->CreateConnection("Owned"));
  }

  // Each feature is built from members declared above it, so the order of these fields must stay
  // as it is.
  TestApplication application;
  const TestAssembly pump{"Pump"};
  const KIVIProduct_var bolt = pump.Add(pump.Root(), "Bolt");
  const KIVIAsmPiecesFactory_var factory{pump.Container()};
  const KIVISpecObject_var discipline =
      Append(pump.Root(), "_RepresentedBy", factory->CreateDiscipline("Wiring"));
  const KIVIPrdConnection_var connection =
      Append(discipline, "_hasConnections", factory->CreatePrdConnection("Cable"));
};

TEST_F(Roles, EveryInstanceHasTheLinkOfARoleAimedAtItsOwnComponent) {
  const TestAssembly line("Line");
  line.Add(line.Root(), pump);
  line.Add(line.Root(), pump);
  const KIVIPrdLink_var original = NewLink("End", false);
  Must(original->SetProductValue(bolt));

  // Walks from the instance to its own view of the connection and resolves the link there. The
  // target must in turn list exactly that view, not the connection in the pump itself.
  const auto targetBelow = [&](const char* instance) {
    const KIVIProduct_var product = line.Find(instance);
    const KIVIPrdConnection_var shown =
        ValuesOf(ValuesOf(product, "_RepresentedBy")[1], "_hasConnections")[1];
    KIVIPrdLink_var link;
    Must(LinksOf(shown)->GetPrdLink("End", link.Out()));
    KIVIProduct_var target;
    Must(link->ResolveProduct(target.Out()));
    Objects* pointing = nullptr;
    Must(KIVPrdObjectServices::ListPrdConnections(target, pointing));
    EXPECT_TRUE(TakeList(pointing) == Objects{shown});
    return target;
  };
  EXPECT_TRUE(targetBelow("Pump.1") == line.Find("Pump.1/Bolt.1"));
  // Pump.1 has been read before, so this shows that an instance already in use follows when the
  // original link is aimed elsewhere.
  Must(original->SetProductValue(pump.Add(pump.Root(), "Nut")));
  EXPECT_TRUE(targetBelow("Pump.1") == line.Find("Pump.1/Nut.1"));

  const TemporaryFolder folder;
  // Pump.2 is looked at for the first time after reopening, so nothing worked out earlier can help
  // it.
  line.Reopen(folder);
  EXPECT_TRUE(targetBelow("Pump.2") == line.Find("Pump.2/Nut.1"));
}

TEST_F(Roles, ARemovalTakesOnlyWhatTheRoleHolds) {
  const KIVIPrdLink_var a = NewLink("Ends", true), stranger = NewLink("Other", false);
  const KIVIPrdLinks_var links = LinksOf(connection);
  EXPECT_EQ(links->RemovePrdLink("Ends", stranger), 0);
  // The refusal is repeated with two links in the role, since one entry and several may be handled
  // differently. The last name tried, _Links, is the attribute that stores the links and not a
  // role.
  const KIVIPrdLink_var b = NewLink("Ends", true);
  EXPECT_EQ(links->RemovePrdLink("Ends", stranger), 0);
  EXPECT_EQ(links->RemovePrdLink("Unknown", a), 0);
  EXPECT_EQ(links->RemovePrdLink("_Links", a), 0);

  application.Do([&] { EXPECT_EQ(links->RemovePrdLink("Ends", a), 2); });
  EXPECT_TRUE(a->IsNull());
  EXPECT_TRUE(LinksIn("Ends") == Objects{b});
  // The undo must bring back the deleted link in its old place, before b.
  pump.Undo();
  EXPECT_TRUE(LinksIn("Ends") == (Objects{a, b}));

  // The flag decides what becomes of the links: with 1 those of Ends disappear from _Links as
  // well, with 0 the link of Other leaves its role but stays in _Links.
  Must(links->UnsetLinkValue("Ends", 1));
  Must(links->UnsetLinkValue("Other", 0));
  EXPECT_TRUE(LinksIn("Other").IsEmpty());
  EXPECT_TRUE(ValuesOf(connection, "_Links") == Objects{stranger});

  links->RemoveLinkRole("Ends");
  KIVListValKIVUnicodeString* roles = nullptr;
  Must(links->ListLinkRoles(roles));
  EXPECT_THAT(*std::unique_ptr<KIVListValKIVUnicodeString>(roles), testing::ElementsAre("Other"));
}

TEST_F(Roles, OnlyTheLinksThatHaveLostTheirTargetLoseTheirStamps) {
  const KIVIPrdLink_var lost = NewLink("Ends", true), kept = NewLink("Ends", true),
                        away = NewLink("Ends", true);
  const KIVIProduct_var seal = pump.Add(pump.Root(), "Seal");
  Must(lost->SetProductValue(bolt));
  Must(kept->SetProductValue(pump.Add(pump.Root(), "Nut")));
  Must(away->SetProductValue(seal));
  Objects* all = nullptr;
  Must(LinksOf(connection)->ListPrdLinks(all));
  // The update gives the links real stamps while their targets still exist, so a -1 found later
  // comes from the invalidation.
  for (const KIVISpecObject_var link : TakeList(all)) link->Update();
  application.Do([&] {
    pump.Remove(bolt);
    // A target that is switched off still exists, so its link must keep its stamps, unlike the one
    // whose target is removed.
    Must(KIVIPrdGhost_var(seal)->Deactivate());
  });

  KIVPrsConnectServices().InvalidateTimeStampsOfDisconnectedPrdLinks(connection);
  const auto lastStampOf = [](const KIVISpecAttrAccess_var& link) {
    const KIVRawCollint stamps = TakeList(link->GetIntegerList(link->GetAttrKey("_ModifiersTS")));
    // Lists count from 1, so the index equal to the size is the last entry.
    return stamps[stamps.Size()];
  };
  EXPECT_EQ(lastStampOf(lost), -1);
  EXPECT_NE(lastStampOf(kept), -1);
  EXPECT_NE(lastStampOf(away), -1);
}

TEST_F(Roles, AConnectionWithoutOwnerIsTakenOverAndDeletedWithItsRole) {
  const KIVIPrdConnection_var a = factory->CreateConnection("A"),
                              b = factory->CreateConnection("B");
  EXPECT_EQ(Set("Inner", nullptr, true, true), E_FAIL);
  Must(Set("Inner", a, true, true));
  Must(Set("Inner", b, true, true));
  EXPECT_TRUE(ConnectionsIn("Inner") == (Objects{a, b}));

  const KIVUnicodeString role = "Inner";
  EXPECT_EQ(Connections()->RemovePrdConnection(a, &role), 1);
  // No role is named here; the connection must be found and deleted all the same.
  EXPECT_EQ(Connections()->RemovePrdConnection(b, nullptr), 1);
  EXPECT_TRUE(a->IsNull() && b->IsNull());
}

TEST_F(Roles, AUserWhoDeletesAnInnerConnectionLeavesItsRoleFree) {
  // The second pass fills the same single-valued role again, which shows that the deletion did not
  // leave it occupied.
  for (const char* name : {"A", "B"}) {
    const KIVIPrdConnection_var inner = factory->CreateConnection(name);
    Must(Set("Inner", inner, true, false));
    application.Do([&] { EXPECT_EQ(KIVSpecClipboard::Delete({inner}), S_OK); });
    EXPECT_TRUE(inner->IsNull());
  }
}

TEST_F(Roles, ADeclaredListTakesConnectionsOfOthersBesideItsOwn) {
  Connections()->AddLinkRole("Used", "", "", /*isList=*/1, KIVAttrOut);
  const KIVIPrdConnection_var a = NewOwnedConnection(), b = NewOwnedConnection(),
                              c = NewOwnedConnection(), own = factory->CreateConnection("Own");
  Must(Set("Used", a, false, true));
  Must(Set("Used", own, true, true));
  Must(Set("Used", b, false, true));
  // The role was declared as a list, so c is added although this call does not ask for a list.
  // Owned connections come first in the result: own precedes a, although a was set earlier.
  Must(Set("Used", c, false, false));
  EXPECT_TRUE(ConnectionsIn("Used") == (Objects{own, a, b, c}));
}

TEST_F(Roles, ConnectionsOfOthersAreKeptThroughAHolderThatGoesWithTheLast) {
  const KIVIPrdConnection_var a = NewOwnedConnection(), b = NewOwnedConnection(),
                              c = NewOwnedConnection();
  Must(Set("Used", b, false, false));
  const Objects holder = ValuesOf(connection, "_Connections");
  // Without a list, a takes the place of b, and the same holder is reused.
  Must(Set("Used", a, false, false));
  EXPECT_TRUE(ValuesOf(connection, "_Connections") == holder);
  KIVIPrdConnection_var read;
  Must(Connections()->GetPrdConnection("Used", read.Out()));
  EXPECT_TRUE(read == a);

  // Asking for a list turns the single value into one. The following call without that flag then
  // adds c and does not replace a and b.
  Must(Set("Used", b, false, true));
  Must(Set("Used", c, false, false));
  EXPECT_TRUE(ConnectionsIn("Used") == (Objects{a, b, c}));
  EXPECT_EQ(ValuesOf(connection, "_Connections").Size(), 1);

  const KIVUnicodeString role = "Used";
  KIVISpecObject_var(a)->remove(0);  // leaves a gap in the holder
  for (const auto& each : {b, c}) {
    EXPECT_EQ(Connections()->RemovePrdConnection(each, &role), 1);
    EXPECT_FALSE(each->IsNull());
  }
  // The holder goes with its last entry, in spite of the gap, and the role can be filled afresh
  // afterwards.
  EXPECT_TRUE(ValuesOf(connection, "_Connections").IsEmpty());
  Must(Set("Used", b, false, false));
  EXPECT_TRUE(ConnectionsIn("Used") == Objects{b});
}

TEST_F(Roles, ThoseOfAPlainConnectionAreItsFamilies) {
  const KIVIPrdLinks_var links = LinksOf(NewOwnedConnection());
  KIVIPrdLink_var made, again;
  EXPECT_EQ(links->GetPrdLink("", made.Out()), E_FAIL);
  // On a plain connection, asking for an unknown role creates its link. The second call must
  // return the same one, so the list has a single entry; an empty role name is refused.
  Must(links->GetPrdLink("Ends", made.Out()));
  Must(links->GetPrdLink("Ends", again.Out()));
  Objects* families = nullptr;
  Must(links->ListPrdLinks(families));
  EXPECT_TRUE(TakeList(families) == Objects{again});
  EXPECT_TRUE(made == again);
}

}  // namespace
