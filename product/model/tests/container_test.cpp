/*
 * Tests the container of a product document from outside: the pieces that its factory makes, the
 * collection of part numbers, starting and saving, start-ups, links under undo, and the hash
 * functions. Each test builds its own small assemblies with TestAssembly and then questions the
 * container through its interfaces. Tests of undo create a TestApplication first and make their
 * changes through Do, and each Do is one step for Undo and Redo. Tests of stored state reopen the
 * document through a temporary folder.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIProjectFlag.h"
#include "platform/document/KIVIStoredProjectFlag.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVLog.h"
#include "platform/testing/ScopedEnv.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIAsmStartUpsFactory.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPrdInit.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdPartInstanceTSAssociation.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdHash.h"
#include "product/model/PrdStartUps.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;

KIVIProduct_var NewReference(const TestAssembly& assembly, const char* partNumber, bool unique) {
  return KIVIAsmPiecesFactory_var(assembly.Container())
      ->CreateReferenceProduct(partNumber, unique, nullptr);
}

// Asks the container on every call and keeps nothing, so a test that has removed or changed the
// server reads the current one.
KIVINameServer_var PartNumbersOf(const TestAssembly& assembly) {
  KIVINameServer_var server;
  Must(KIVICollectionAlias_var(assembly.Container())->GetNameServer(server.Out()));
  return server;
}

// Any failing code counts as taken.
bool IsTaken(const TestAssembly& assembly, const char* partNumber) {
  return FAILED(PartNumbersOf(assembly)->IsFree(partNumber));
}

TEST(KIVIAsmPiecesFactory, MakesACompleteReferenceUnderTheRightPartNumber) {
  const TestAssembly line("Line");
  // The order matters, since all cases share one document and each meets the numbers taken before
  // it. The second unique "Valve" becomes "Valve1", and "Line" becomes "Line1" because the root
  // already has that number. Without `unique`, the last "Valve" is kept although it is taken.
  const struct {
    const char* wanted;
    bool unique;
    const char* given;
  } cases[] = {
      {"", false, "Product1"},   {"", false, "Product2"}, {"Valve", true, "Valve"},
      {"Valve", true, "Valve1"}, {"Line", true, "Line1"}, {"Valve", false, "Valve"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.given);
    const KIVIProduct_var product = NewReference(line, c.wanted, c.unique);
    EXPECT_EQ(product->GetPartNumber(), c.given);
    EXPECT_EQ(product->IsReference(), S_OK);
    EXPECT_EQ(KIVISpecAttrAccess_var(product)->GetInteger(kPrdKeys.ASMPRODUCT_PrdVersion), 3);
    EXPECT_EQ(GetBagOfReps(product, KIVRep3D, 1, 0)->GetVersion(), 3);
  }
  // Only the last case, the second plain "Valve", leaves a conflict.
  KIVListPtrKIVIAlias* conflicts = nullptr;
  ASSERT_EQ(PartNumbersOf(line)->GetConflict(conflicts), S_OK);
  EXPECT_EQ(conflicts->Size(), 1);
}

// Pairs each creator with a cached key of its own type. A key cached from the wrong start-up would
// show up here, as the new piece would lack that attribute.
TEST(KIVIAsmPiecesFactory, MakesEachPieceOfItsStartUpWithTheKeysOfTheCache) {
  const TestAssembly line;
  const KIVIAsmPiecesFactory_var factory(line.Container());
  using Factory = KIVIAsmPiecesFactory;
  const struct {
    // One pointer type fits every creator in the table, so a single loop can call them all; a
    // creator with another signature needs a test of its own.
    KIVISpecObject_var (Factory::*create)(const KIVUnicodeString&);
    const char* type;
    KIVISpecAttrKey* key;
  } cases[] = {
      {&Factory::CreateConnection, "CONNECTION", kPrdKeys.CONNECTION_hasProxies},
      {&Factory::CreateConnector, "CONNECTOR", kPrdKeys.CONNECTOR_geosynchrots},
      {&Factory::CreateConnectorsFamily, "CONNECTORSFAMILY", kPrdKeys.CONNECTORSFAMILY_ToProxies},
      {&Factory::CreateDiscipline, "ASMDISCIPLINE", kPrdKeys.ASMDISCIPLINE_hasConnections},
      {&Factory::CreateGeometry, "ASMGEOMETRY", kPrdKeys.ASMGEOMETRY_Position},
      {&Factory::CreateBagRep, "PRDBAGREP", kPrdKeys.PRDBAGREP_Position},
      {&Factory::CreateRep, "PRDREP", kPrdKeys.PRDREP_Version},
      {&Factory::CreatePrdConnection, "PRDCONNECTION", kPrdKeys.PRDCONNECTION_Links},
      {&Factory::CreateCxLink, "PRDCXLINK", kPrdKeys.PRDCXLINK_Connection},
      {&Factory::CreateCxLinks, "PRDCXLINKS", kPrdKeys.PRDCXLINKS_Connections},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    // The built-in `->*` works on a plain pointer, which Get supplies from the handle.
    const KIVISpecObject_var piece = (factory.Get()->*c.create)("Piece");
    EXPECT_EQ(piece->GetType(), c.type);
    EXPECT_EQ(piece->GetFeatContainer(), line.Container());
    EXPECT_TRUE(KIVISpecAttrAccess_var(piece)->HasAttribute(c.key));
  }
}

TEST(KIVIAsmPiecesFactory, ContextualInputsArePlainOnesUnderTheirFlag) {
  // The cast gives both entries the type `const char*`. With a bare nullptr, the type of the list
  // could not be deduced.
  for (const char* flag : {static_cast<const char*>(nullptr), "1"}) {
    // Starts each round with a new session, before the variable is set, so that the second round
    // does not go on with what the first has set up.
    KIVResetSession();
    const ScopedEnv newRepositories("KIVNEWREPO", flag);
    KIVISpecObject_var input;
    Must(KIVIAsmPiecesFactory_var(TestAssembly().Container())->CreateCtxInput(input.Out()));
    EXPECT_EQ(input->GetType(), flag ? "INPUT" : "PRDCTXINPUT");
  }
}

// The creation and the renaming are two separate steps, so each can be undone alone. The pairs
// tell whether "Valve" and "Tap" are taken.
TEST(PartNumberCollection, FollowsUndoAndRedo) {
  TestApplication application;
  const TestAssembly line("Line");
  const KIVICollectionAlias_var collection(line.Container());
  KIVIAlias_var valve;
  application.Do([&] { valve = NewReference(line, "Valve", true); });
  application.Do([&] { EXPECT_EQ(collection->ModifyAlias(valve, "Valve", "Tap", 1), S_OK); });
  const auto taken = [&] { return std::pair(IsTaken(line, "Valve"), IsTaken(line, "Tap")); };

  // The renaming gives (false, true). The first Undo takes it back, the second removes the product
  // and frees both numbers, and the Redo brings back only the creation.
  EXPECT_EQ(taken(), std::pair(false, true));
  line.Undo();
  EXPECT_EQ(taken(), std::pair(true, false));
  line.Undo();
  EXPECT_EQ(taken(), std::pair(false, false));
  line.Redo();
  EXPECT_EQ(taken(), std::pair(true, false));
  // "Line" belongs to the root, so the renaming is refused.
  EXPECT_EQ(collection->ModifyAlias(valve, "Valve", "Line", 0), E_FAIL);
}

TEST(PartNumberCollection, IsBuiltAgainFromTheReferencesAndTheDocumentsBelow) {
  const TestAssembly line("Line"), pump("Pump");
  line.Add(line.Root(), "Valve");
  const KIVIProduct_var component = line.Add(line.Root(), pump);
  // No component uses this reference, which matters for the check after the rebuild.
  NewReference(line, "NUMBER_0", false);
  const KIVICollectionAlias_var collection(line.Container());
  Must(collection->RemoveNameServer());
  for (const bool first : {true, false}) {
    KIVINameServer_var server;
    // Starts as the opposite of the expected value, so the test passes only if the call really
    // writes it. The first call builds the server, and the second finds it.
    unsigned char built = !first;
    Must(collection->GetNameServer(server.Out(), built));
    EXPECT_EQ(built, first);
  }
  EXPECT_TRUE(IsTaken(line, "Line") && IsTaken(line, "Valve") && IsTaken(line, "Pump"));
  // "Valve.1" is the name of an instance, not a part number. "NUMBER_0" is not taken after the
  // rebuild, though a reference was made under it.
  EXPECT_FALSE(IsTaken(line, "Valve.1") || IsTaken(line, "NUMBER_0"));
  // This was the only component from that document, so its number becomes free.
  line.Remove(component);
  EXPECT_FALSE(IsTaken(line, "Pump"));
}

// 40 new references with two components each make only 80 components, but about 1.1 million
// million occurrences. Init can finish only if it does its work per reference and not per
// occurrence.
TEST(ProductContainer, StartsInTimeWhenEachLevelUsesTheNextTwice) {
  const TestAssembly line("Line");
  KIVIProduct_var level = line.Root();
  for (int depth = 0; depth < 40; ++depth) {  // 2^40 occurrences
    // Asks for a unique number, as every level wants the same text.
    const KIVIProduct_var next = NewReference(line, "Level", true);
    level->AddProduct(next, nullptr);
    level->AddProduct(next, nullptr);
    level = next;
  }
  EXPECT_EQ(KIVIPrdInit_var(line.Container())->Init(), S_OK);
}

TEST(ProductContainer, StartsThoughItsFileHoldsARingOfReferences) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const KIVIProduct_var station = line.Add(line.Root(), "Station");
  const KIVISpecAttrAccess_var cell = line.Add(station, "Cell")->GetReferenceProduct();
  // Closes the ring: Station holds Cell, and the reference of Cell gets a component that is again
  // a Station. It is written straight into the attribute, not through AddProduct.
  const KIVISpecObject_var again = station->GetReferenceProduct();
  Must(cell->AppendSpecObject(kPrdKeys.ASMPRODUCT_Component,
                              again->Instanciate("Station.2", nullptr)));
  // Loading has to come to an end in spite of the ring, and the root must still show its one
  // component.
  line.Reopen(folder);
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Station.1"));
}

TEST(ProductContainer, IsSavedWithTheCurrentTagAndKnowsTheOlderOnes) {
  const TemporaryFolder folder;
  const TestAssembly line;
  line.Reopen(folder);
  KIVListValKIVUnicodeString stored;
  Must(KIVIStoredProjectFlag_var(line.Container())->GetStoredFlags(stored));
  // The tags are spelled out here, so a change to a constant in PrdVersionTags.h makes this test
  // fail. ElementsAre also checks the order, with the current tag first.
  EXPECT_THAT(stored, ElementsAre("Product ZYN4"));
  const std::unique_ptr<KIVListValKIVUnicodeString> known(
      KIVIProjectFlag_var(line.Container())->GetKnownFlags());
  EXPECT_THAT(*known, ElementsAre("Product ZYN4", "KIVLoq ZYN1", "Product ZYN2", "Product ZYN3"));
}

// A start-up has the same type as a real product, so the type alone cannot tell them apart;
// ValidProduct has to.
TEST(StartUps, AreNoValidProductsAndNeverEmpty) {
  const TestAssembly line;
  const KIVISpecObject_var startUp =
      KIVIAsmStartUpsFactory_var(line.Container())->GetAsmProductStartUp();
  EXPECT_EQ(startUp->GetType(), "ASMPRODUCT");
  EXPECT_FALSE(KIVPrdModelAccess::_MA.ValidProduct(startUp));
  EXPECT_FALSE(KIVPrdModelAccess::_MA.ValidProduct(nullptr));
  EXPECT_TRUE(KIVPrdModelAccess::_MA.ValidProduct(line.Root()));
  // Caught by hand because the message is checked too. If the call returns, ADD_FAILURE reports
  // it.
  try {
    RetrieveStartUp("MISSING");
    ADD_FAILURE() << "nothing was raised";
  } catch (const KIVThrownError& thrown) {
    EXPECT_EQ(thrown.Error()->GetMsgId(), "ProductERR_910");
  }
}

// Both steps add a component of the same document. After the first Undo one of them is left and
// the link must stay; after the second none is left and it must go.
TEST(KIVProdLinksModif, UndoKeepsALinkThatAnotherComponentNeeds) {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  application.Do([&] { line.Add(line.Root(), pump); });
  application.Do([&] { line.Add(line.Root(), pump); });
  line.Undo();
  EXPECT_TRUE(line.Document()->IsDocForUndo(pump.Document()));
  line.Undo();
  EXPECT_FALSE(line.Document()->IsDocForUndo(pump.Document()));
  EXPECT_EQ(pump.Document()->IsRemovable(), E_FAIL) << "the redo needs it";
  line.Redo();
  EXPECT_TRUE(line.Document()->IsDocForUndo(pump.Document()));
}

TEST(PrdHash, RecordsGoByTheirProductAndBadOnesAreLogged) {
  const TestAssembly line("Line"), pump("Pump");
  // `early` and `late` differ only in the number, `early` and `other` only in the product. The
  // table stores pointers, so the records are declared before it and outlive it.
  KIVPrdPartInstanceTSAssociation early(line.Root(), 1), late(line.Root(), 2),
      other(pump.Root(), 1), empty(nullptr, 1);
  KIVHashTable<KIVPrdPartInstanceTSAssociation> table(KIVPrdHashPartInstanceTSAssociation,
                                                      KIVPrdComparePartInstanceTSAssociation);
  table.Insert(&early);
  // Finds `early` through `late`: the number takes no part in the hash or the comparison.
  EXPECT_EQ(table.Locate(&late), &early);
  EXPECT_EQ(table.Locate(&other), nullptr);

  // The log counts from 1, so its size is the position of the last line. It has to be read right
  // after the call under test, before anything else is logged.
  const auto lastLine = [] { return KIVGetLog()[KIVGetLog().Size()]; };
  EXPECT_EQ(KIVPrdHashPartInstanceTSAssociation(&empty), 0u);
  EXPECT_EQ(lastLine(), "KIVPrdHashPartInstanceTSAssociation called with a WRONG argument");
  EXPECT_EQ(KIVPrdCompareProduct(line.Root(), nullptr), 0);
  EXPECT_EQ(lastLine(), "KIVPrdCompareProduct called with a NULL argument");
  // Two null arguments do not compare as 0 here, unlike the null argument of KIVPrdCompareProduct
  // above.
  EXPECT_EQ(KIVPrdRepCompare(nullptr, nullptr), -1);
}

}  // namespace
