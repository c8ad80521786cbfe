/*
 * Tests how product trees give out names: instance names among the children of one parent, and
 * part numbers across the open documents that include one another. A test builds small assemblies,
 * edits them through the product interfaces or through a knowledge parameter, and then asks a name
 * server whether a name is free or who holds it. Refusals come back as an HRESULT or an error key,
 * while clashes that no command could refuse end up in the session's reporter. Many edits run
 * inside TestApplication::Do, so that undo and redo can be checked against the name servers as
 * well.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <random>
#include <unordered_set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVFiles.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVNavigBox.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVPrdConflictNameCheckServerice.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The answer holds for the server of this document's root. The same number can be taken in an
// assembly and free in the one above it, which several tests rely on. A failed call counts as
// taken.
bool IsFreeIn(const TestDocument& document, const char* partNumber) {
  return SUCCEEDED(PrdPartNumberServerOf(document.Root())->IsFree(partNumber));
}

// The reporter counts from 1. Reading leaves the messages in place, so a test that looks more than
// once has to clear the reporter in between.
std::vector<std::string> Reported() {
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  std::vector<std::string> messages;
  for (int i = 1; i <= reporter->GetCount(); ++i) {
    messages.push_back(reporter->GetError(i)->GetNLSMessage().ConvertToChar());
  }
  return messages;
}

// Holds the name Pump for good: SetAlias drops what it is given, so no rename can free the number.
// It stands for an object that belongs to no document.
class ReservedPump final : public KIVIAlias {
  KIV_CLASS(ReservedPump)
  void SetAlias(const KIVUnicodeString&) override {}
  KIVUnicodeString GetAlias() override { return "Pump"; }
};
KIV_DEFINE_CLASS(ReservedPump, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAlias, ReservedPump)

class SaysNo final : public KIVIPrdPartNumberProvider {
  KIV_CLASS(SaysNo)
  void CanChangePartNumber(KIVBaseUnknown*, unsigned char& allowed) override {
    allowed = 0;
    // The last error is how a provider hands over its reason. Without it the caller has to supply
    // a general error of its own.
    if (hasReason) (void)KIVError::KIVSetLastError(KIVNew<KIVInputError>("Released", "None"));
  }

 public:
  // Switched on between two attempts of one test, so the same registered provider refuses first
  // without and then with a reason.
  bool hasReason = false;
};
KIV_DEFINE_CLASS(SaysNo, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdPartNumberProvider, SaysNo)

class SaysYes final : public KIVIPrdPartNumberProvider {
  KIV_CLASS(SaysYes)
  void CanChangePartNumber(KIVBaseUnknown*, unsigned char& allowed) override {
    // Allows the change but still leaves an error behind. That error must not be shown as the
    // reason when another provider refuses.
    allowed = 1;
    (void)KIVError::KIVSetLastError(KIVNew<KIVInputError>("Unrelated", "None"));
  }
};
KIV_DEFINE_CLASS(SaysYes, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdPartNumberProvider, SaysYes)

std::string SmallestFree(const std::vector<std::string>& names) {
  // The expected answer, worked out the slow way and without a name server. The loop ends after at
  // most one try more than there are names: for Valve.1 and Valve.3 it returns Valve.2.
  for (int number = 1;; ++number) {
    const std::string name = "Valve." + std::to_string(number);
    if (std::find(names.begin(), names.end(), name) == names.end()) return name;
  }
}

// Makes 600 random edits and compares the name server with the real children after nearly every
// one. The two steps that throw the server's state away skip the comparison, because asking would
// fill it again before the next edit.
TEST(InstanceNames, StayExactThroughAnySequenceOfEditsUndoAndReopen) {
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const TestPart valve("Valve");
  line.Add(line.Root(), valve);  // never removed: it keeps the part's document linked
  // The fixed seed repeats the same sequence in each run, so a failure can be found again by the
  // step in the trace.
  std::mt19937 random(7);
  for (int step = 0; step < 600; ++step) {
    SCOPED_TRACE(step);
    const std::vector<KIVIProduct_var> before = ChildrenOf(line.Root());
    const std::string free = SmallestFree(ChildNamesOf(line.Root()));
    // The remainder needs at least one child. The first one is spared by the removal below, so the
    // list does not run empty that way.
    const KIVIProduct_var& some = before[random() % before.size()];
    // Of 40 values, 12 add, 8 remove, 6 rename, 7 undo, 5 redo, one drops the name server and one
    // reopens. A removal that hits the first child falls through to the rename.
    const unsigned choice = random() % 40;
    if (choice < 12) {
      // Thirty possible names for a handful of children make collisions frequent, which is wanted
      // here. The result of the rename is ignored, since a refusal is a valid outcome.
      const std::string name = "Valve." + std::to_string(1 + random() % 30);
      application.Do([&] {
        const KIVIProduct_var added = line.Add(line.Root(), before[0]);
        // The expected name was worked out before the edit, as the new child itself takes it.
        ASSERT_EQ(NameOf(added), free);
        if (choice < 4) (void)added->SetPrdInstanceName(name.c_str());  // in the same undo step
      });
    } else if (choice < 20 && some != before[0]) {
      application.Do([&] { line.Remove(some); });
    } else if (choice < 26) {
      const std::string name = "Valve." + std::to_string(1 + random() % 30);
      application.Do([&] { (void)some->SetPrdInstanceName(name.c_str()); });
    } else if (choice < 33) {
      Must(line.Document()->Undo());
    } else if (choice < 38) {
      Must(line.Document()->Redo());
    } else if (choice == 38) {
      // Drops the server but leaves the children alone, so the following step has to work from the
      // names that the children really have.
      Must(KIVICollectionAlias_var(line.Root())->RemoveNameServer());
      continue;
    } else {
      line.Reopen(folder);
      continue;  // so the next edit finds an empty name server
    }
    for (const KIVIProduct_var& child : ChildrenOf(line.Root())) {
      // Since a name has one holder, this also proves that no two children share a name: the
      // second of them would not be found as the holder of its own.
      ASSERT_EQ(PrdHolderOf(PrdNameServerOf(line.Root()), NameOf(child).c_str()), child);
    }
  }
}

TEST(InstanceNames, AConflictGetsTheNameWhenItsHolderGoes) {
  const TestAssembly line("Line");
  const KIVIProduct_var first = line.Add(line.Root(), "Valve"),
                        second = line.Add(line.Root(), first);
  const KIVIPrdProperties_var properties(second);
  // The check warns of the clash, but the setter on the next line still accepts the name. The
  // second valve then has it without being its holder and is listed as a conflict.
  EXPECT_EQ(properties->CheckInstanceName("Valve.1"), E_FAIL);
  EXPECT_EQ(properties->SetInstanceName("Valve.1"), S_OK);

  const KIVINameServer_var server = PrdNameServerOf(line.Root());
  KIVListPtrKIVIAlias* conflicts = nullptr;
  ASSERT_EQ(server->GetConflict(conflicts), S_OK);
  EXPECT_TRUE(second == (*conflicts)[1]);
  // Giving the holder the name it already has must not let go of it in between, or the waiting
  // valve would take it over.
  Must(KIVIPrdProperties_var(first)->SetInstanceName("Valve.1"));
  EXPECT_EQ(PrdHolderOf(server, "Valve.1"), first);
  line.Remove(first);
  EXPECT_EQ(PrdHolderOf(server, "Valve.1"), second);
  // GetConflict fails when nothing is left to list. The second valve is now the holder and no
  // longer waits.
  EXPECT_EQ(server->GetConflict(conflicts), E_FAIL);
}

TEST(InstanceNames, AnEditOfTheParameterTakesTheNameUntilItsUndo) {
  TestApplication application;
  const TestAssembly line("Line");
  const KIVIProduct_var valve = line.Add(line.Root(), "Valve");
  KIVICkeParm_var name;
  Must(KIVPrdParmServices::GetInstanceNameAsLiteral(valve, name));
  // This gives Valve.1 back, so the first valve added afterwards gets Valve.1 and the next one,
  // with 1 and 2 taken, gets Valve.3.
  application.Do([&] { Must(name->Valuate("Valve.2")); });
  application.Do([&] { line.Add(line.Root(), valve); });
  application.Do([&] { line.Add(line.Root(), valve); });
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Valve.2", "Valve.1", "Valve.3"));
  // An empty name, a name that a sibling holds, and two names with characters that are not
  // allowed. After each of them the valve must still be Valve.2.
  for (const char* refused : {"", "Valve.1", "a!b", "a:b"}) {
    SCOPED_TRACE(refused);
    application.Do([&] { (void)name->Valuate(KIVUnicodeString(refused)); });
    EXPECT_EQ(NameOf(valve), "Valve.2");
  }
  // Three steps are two additions and the one accepted edit. If a refused edit had left a step,
  // the valve would not be back at Valve.1 here.
  for (int step = 0; step < 3; ++step) line.Undo();  // refused edits are no undo steps
  EXPECT_EQ(PrdHolderOf(PrdNameServerOf(line.Root()), "Valve.1"), valve);
}

TEST(InstanceNames, WhoHearsOfANewOneMayCorrectIt) {
  const TestAssembly line("Line");
  const KIVIProduct_var valve = line.Add(line.Root(), "Valve");
  KIVICkeParm_var name;
  Must(KIVPrdParmServices::GetInstanceNameAsLiteral(valve, name));
  const auto subscriber = KIVNew<KIVEventSubscriber>();
  const KIVIParmEvents_var events(name);
  AddCallback(subscriber, events->GetPublisher(), events->GetValueChangedEvent(),
              [&](const char*, void*, KIVNotification*, void*, int) {
                // The correction raises the same event again from inside the callback. The
                // comparison ends that, because the second call finds Inlet and does nothing.
                if (name->AsString() == "inlet") Must(name->Valuate("Inlet"));
              });
  ASSERT_EQ(KIVIPrdProperties_var(valve)->SetInstanceName("inlet"), S_OK);
  EXPECT_EQ(NameOf(valve), "Inlet");
  EXPECT_EQ(PrdHolderOf(PrdNameServerOf(line.Root()), "Inlet"), valve);
  // The name server must end with the corrected name alone. Had it registered the first value
  // after the callback returned, inlet would still be taken.
  EXPECT_EQ(PrdHolderOf(PrdNameServerOf(line.Root()), "inlet"), nullptr);
}

TEST(PartNumbers, TheSearchForANewOneStartsAfreshWhenTheLatestIsFreeAgain) {
  const TestAssembly line("Line");
  const KIVHybridNameServer_var server = PrdPartNumberServerOf(line.Root());
  // Stands for numbers in use outside this server. The callback reads it at each call, so
  // assigning a new set changes the answer at once.
  std::unordered_set<KIVUnicodeString> elsewhere{"Part1", "Part2"};
  const auto create = [&] {
    return server->CreateFreeName(
        "Part", [&](const KIVUnicodeString& name) { return !elsewhere.contains(name); });
  };
  EXPECT_EQ(create(), "Part3");
  // Creating a name does not reserve it. Part3 is still free, so the search starts at the
  // beginning again and comes to the same number.
  EXPECT_EQ(create(), "Part3");
  elsewhere = {"Part1", "Part3"};
  // Part3, the latest, is taken now, so the search goes on from there and does not return to
  // Part2, although that has become free.
  EXPECT_EQ(create(), "Part4");
  elsewhere = {"Part1"};
  // Part4, the latest, was not used. The search therefore starts again, passes Part1 and finds
  // Part2.
  EXPECT_EQ(create(), "Part2");
}

TEST(PartNumbers, TheSearchForANewOneGoesOnWhereThatOfAnotherDocumentEnded) {
  std::unordered_set<KIVUnicodeString> taken;
  // Counts the questions asked, as the resulting numbers alone would not show where each search
  // began.
  int asked = 0;
  for (int documents = 0; documents < 100; ++documents) {
    const TestAssembly line;
    const KIVHybridNameServer_var server = PrdPartNumberServerOf(line.Root());
    taken.insert(server->CreateFreeName(
        "Part", [&](const auto& name) { return ++asked, !taken.contains(name); }));
  }
  EXPECT_TRUE(taken.contains("Part100"));
  // Starting from 1 in each document would take 1 + 2 + ... + 100 = 5050 questions. Staying below
  // 1000 shows that the position outlives the document that it came from.
  EXPECT_LT(asked, 1000);
}

TEST(PartNumbers, OneThatComesOnTwoWaysIsFreeWhenBothHaveGone) {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  pump.Add(pump.Root(), bolt);
  pump.Add(pump.Root(), "Local");
  const KIVIProduct_var inPump = line.Add(line.Root(), pump);
  EXPECT_EQ(line.Find("Pump.1/Bolt.1")->GetPartNumber(), "Bolt");  // copies do not link documents
  const KIVIProduct_var direct = line.Add(line.Root(), bolt);
  EXPECT_EQ(KIVPrdDocServices::ProductLinkVerify(line.Document(), pump.Document()), S_OK);
  // Local was made inside the pump's document and has none of its own, so its number does not
  // reach the assembly that uses the pump.
  EXPECT_TRUE(IsFreeIn(line, "Local"));

  application.Do([&] { line.Remove(inPump); });
  EXPECT_TRUE(IsFreeIn(line, "Pump"));
  // The bolt came into Line through the pump and directly. One way has gone with the pump, the
  // other still holds the number.
  EXPECT_FALSE(IsFreeIn(line, "Bolt"));
  application.Do([&] { line.Remove(direct); });
  EXPECT_TRUE(IsFreeIn(line, "Bolt"));
  line.Undo();
  line.Undo();
  // Both undos together must bring back both ways, including the number that came in through the
  // pump.
  EXPECT_FALSE(IsFreeIn(line, "Pump") || IsFreeIn(line, "Bolt"));
}

TEST(PartNumbers, OneThatComesOnTwoWaysStaysTakenAboveAndThroughARename) {
  const TestAssembly plant("Plant"), line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  pump.Add(pump.Root(), bolt);
  line.Add(line.Root(), pump);
  line.Add(line.Root(), bolt);
  plant.Add(plant.Root(), line);
  line.Remove(line.Find("Bolt.1"));
  // Line lost its own bolt but still has the one in the pump. Plant, one level higher, must not
  // take the removal for the end of the number.
  EXPECT_FALSE(IsFreeIn(plant, "Bolt"));

  line.Add(line.Root(), bolt);
  // Both ways have to move to the new number together. If one stayed behind, Bolt would not become
  // free after the removal on the next line.
  bolt.Root()->SetPartNumber("Screw");
  line.Remove(line.Find("Bolt.1"));
  EXPECT_TRUE(IsFreeIn(line, "Bolt"));
  EXPECT_FALSE(IsFreeIn(plant, "Screw"));
  Must(KIVDocumentServices::Remove(pump.Document(), /*force=*/1));
  // With the pump closed, the last way to the bolt is gone, and its new number goes with it.
  EXPECT_TRUE(IsFreeIn(line, "Screw"));
}

TEST(PartNumbers, AWaitingProductGetsOneOnlyWhenItIsFreeOnAllWays) {
  const TestAssembly first("Bolt"), second("Other");
  // The two roots are in documents that are not linked, so both may have the number Bolt. That
  // makes them rivals once they are put into one server.
  second.Root()->SetPartNumber("Bolt");
  const KIVIAlias_var holder(first.Root()), waiting(second.Root());
  const auto server = KIVNew<KIVHybridNameServer>();
  // The holder is listed twice, as a product is that comes in on two ways. It has to be removed
  // twice before the waiting one gets the number.
  KIVListPtrKIVIAlias objects{holder, holder, waiting};
  Must(server->InitWithList(objects));
  // If the lists added up, the holder would count four times, and the second removal below would
  // not pass the number on.
  Must(server->InitWithList(objects));  // replaces the former names
  EXPECT_EQ(server->AddSuperSet(nullptr), S_OK);
  // A superset must be a hybrid name server as well. A null is accepted without effect, but a
  // server of the basic kind is turned down.
  EXPECT_EQ(server->AddSuperSet(KIVNew<KIVBasicNameServer>()), E_NOINTERFACE);

  // The first removal leaves one way, so the holder stays. The second takes the last way, and the
  // number passes to the waiting product.
  for (const KIVIAlias_var& expected : {holder, waiting}) {
    Must(server->RemoveObject(holder));
    EXPECT_EQ(PrdHolderOf(server, "Bolt"), expected);
  }
  Must(server->RemoveObject(waiting));
  EXPECT_EQ(server->IsFree("Bolt"), S_OK);
}

TEST(PartNumbers, AnOpenPartKeepsNoMemoryOfClosedAssemblies) {
  const auto part = KIVNew<KIVHybridNameServer>(), first = KIVNew<KIVHybridNameServer>();
  Must(part->AddSuperSet(first));
  first->Close();
  Must(part->AddSuperSet(KIVNew<KIVHybridNameServer>()));
  // The one reference is the handle in this test. By the time another assembly is added, the part
  // must have let go of the closed one.
  EXPECT_EQ(first->GetReferenceCount(), 1u);
}

TEST(InstanceNames, AnAssemblyThatIsClosedWithoutASaveLeavesNoMemory) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  line.Reopen(folder);
  line.Add(line.Root(), "Bolt");
  // Keeps the root alive beyond its document, so that its references can be counted afterwards.
  // Anything above 1 would be a leftover from the name handling.
  const KIVBaseUnknown_var root = line.Root();
  Must(KIVDocumentServices::Remove(line.Document(), /*force=*/1));
  EXPECT_EQ(root->GetReferenceCount(), 1u);
}

TEST(PartNumbers, TwoOfOneNumberInsideADocumentTakeItNowhereElse) {
  const TestAssembly plant("Plant"), line("Line");
  for (int count = 0; count < 2; ++count) {
    // The factory lets a second product with the number Valve into the document, although the
    // first is already there.
    line.Add(line.Root(), KIVIProduct_var(KIVIAsmPiecesFactory_var(line.Container())
                                              ->CreateReferenceProduct("Valve", 0, nullptr)));
  }
  plant.Add(plant.Root(), line);
  EXPECT_FALSE(IsFreeIn(line, "Valve"));
  // The two clash inside Line, where the number is taken. Neither has a document of its own, so
  // Plant sees nothing of it.
  EXPECT_TRUE(IsFreeIn(plant, "Valve"));
}

TEST(PartNumbers, ARootAnswersToTheOpenDocumentsThatIncludeIt) {
  const TestAssembly line("Line"), pump("Pump"), valve("Valve");
  const KIVIPrdProperties_var local = pump.Add(pump.Root(), "Seal")->GetReferenceProduct();
  line.Add(line.Root(), pump);
  line.Add(line.Root(), valve);
  const KIVIPrdProperties_var root = pump.Root();
  // The number of a root counts in the assemblies that include its document, and Line has a Valve.
  // The Seal on the next line lives inside the pump's document and is checked there alone.
  EXPECT_EQ(root->CheckPartNumber("Valve"), E_FAIL);
  EXPECT_EQ(local->CheckPartNumber("Valve"), S_OK);
  // This setter gives no result to check, so the refusal shows in the number, which stays Pump.
  pump.Root()->SetPartNumber("Valve");
  EXPECT_EQ(pump.Root()->GetPartNumber(), "Pump");
  EXPECT_FALSE(IsFreeIn(pump, "Pump"));
  // Closing Line lifts its objection, and the same question now gets the opposite answer.
  Must(KIVDocumentServices::Remove(line.Document()));
  EXPECT_EQ(root->CheckPartNumber("Valve"), S_OK);
}

TEST(PartNumbers, AnOpenReportsOneThatWasTakenMeanwhile) {
  const TemporaryFolder folder;
  const TestAssembly line("Line"), pump("Pump"), valve("Valve");
  line.Add(line.Root(), pump);
  line.Add(line.Root(), valve);
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document()));
  // Allowed because Line is closed and cannot object. The clash comes about when Line is opened
  // again with both products in it.
  Must(KIVIPrdProperties_var(pump.Root())->SetPartNumber("Valve"));
  pump.Save(folder);
  CloseAllDocuments();
  // The clash is reported, but neither component is dropped for it.
  EXPECT_EQ(ChildrenOf(TestAssembly::Open(line.Path()).Root()).size(), 2u);
  EXPECT_THAT(Reported(), ElementsAre(HasSubstr("named Valve")));
}

/// Line uses Pump. Line has a valve, and Pump may get another one.
struct TwoValves : testing::Test {
  TwoValves() {
    line.Add(line.Root(), pump);
    line.Add(line.Root(), valve);
  }

  // The check comes first because the setter does not tell of a refusal. A failed assertion leaves
  // this helper but not the test that called it.
  static void Rename(const TestDocument& document, const char* partNumber) {
    ASSERT_EQ(KIVIPrdProperties_var(document.Root())->CheckPartNumber(partNumber), S_OK);
    document.Root()->SetPartNumber(partNumber);
  }

  // Declared before the documents, so it is constructed before them and destroyed after them.
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart valve{"Valve"}, other{"Other"};
};

TEST_F(TwoValves, AnAssemblyAboveRefusesTheSecond) {
  const auto add = [&](const KIVIProduct_var& reference) {
    KIVIAProduct_var added;
    return ErrorKeyOf(
        KIVIAProducts_var(pump.Root())->AddComponent(KIVIAProduct_var(reference), added.Out()));
  };
  Rename(other, "Valve");
  // The pump itself has no valve. The objection comes from Line, which uses the pump and has a
  // different product with that number.
  EXPECT_EQ(add(other.Root()), "ProductERR_34");
  // The same valve again is no clash, since the number still belongs to one product.
  EXPECT_EQ(add(valve.Root()), "no failure");

  // Another valve of the same number may replace the old one only when no instance of the old one
  // stays.
  const auto replace = [&] {
    KIVIAProduct_var successor;
    return ErrorKeyOf(KIVIAProducts_var(pump.Root())
                          ->ReplaceProduct(KIVIAProduct_var(pump.Find("Valve.1")),
                                           KIVIAProduct_var(other.Root()), 0, successor.Out()));
  };
  // The old valve would stay as a direct component of Line, so two different products named Valve
  // would be left after the replacement.
  EXPECT_EQ(replace(), "ProductERR_34");
  line.Remove(line.Find("Valve.1"));
  EXPECT_EQ(replace(), "no failure");

  // A name inside a document is free, until the product gets a document of its own.
  line.Add(line.Root(), "Seal");
  const KIVIProduct_var seal = pump.Add(pump.Root(), "Inner");
  seal->SetPartNumber("Seal");
  KIVIProduct_var root;
  // With its own document the product would become visible to Line, which already has a Seal. The
  // number that was harmless inside the pump is therefore refused at this point.
  const HRESULT refused = KIVIPrdReferenceDocStatus_var(seal)->Externalize(root);
  EXPECT_THAT(KIVError::KIVGetLastError(refused)->GetNLSMessage().ConvertToChar(),
              HasSubstr("named Seal another part number. The other one is in Line.KIVProduct"));
  EXPECT_FALSE(root);
}

TEST_F(TwoValves, ARefusalTellsOfTheOtherOneAlsoInADocumentWithoutAName) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document));
  const KIVIProduct_var root = PrdGiveDocRootProduct(document);
  line.Add(root, "Valve");
  KIVIAProduct_var added;
  const HRESULT refused =
      KIVIAProducts_var(root)->AddComponent(KIVIAProduct_var(valve.Root()), added.Out());
  // Without a file name to point to, the message falls back on the document's type.
  EXPECT_THAT(KIVError::KIVGetLastError(refused)->GetNLSMessage().ConvertToChar(),
              HasSubstr("The other one is in KIVProduct"));
}

TEST_F(TwoValves, WhatNoCommandCouldRefuseIsReported) {
  // Expects exactly one message and clears the reporter, so that each case starts from an empty
  // list.
  const auto expectReport = [&](const char* what) {
    EXPECT_THAT(Reported(), ElementsAre(HasSubstr("named Valve"))) << what;
    KIVIReporter_var(KIVSession::GetPtrSession())->Clear();
  };
  application.Do([&] { pump.Add(pump.Root(), other); });
  pump.Undo();
  // While the insertion is undone, the part is not in Line and may take the number. The rename
  // belongs to the part's document, so the pump can still redo its insertion.
  application.Do([&] { Rename(other, "Valve"); });
  pump.Redo();
  expectReport("a redo of the insertion");

  line.Save(folder);
  CloseAllDocuments();
  const auto away = folder.Path() / "away", file = KIVToPath(other.Path());
  // With the file out of the way, Line opens without the part and sees no clash. Opening the part
  // later completes the tree, and the report has to come at that moment.
  std::filesystem::rename(file, away);
  TestAssembly::Open(line.Path());
  std::filesystem::rename(away, file);
  EXPECT_THAT(Reported(), testing::IsEmpty());
  TestAssembly::Open(other.Path());
  expectReport("a part that arrives late");

  CloseAllDocuments();
  TestAssembly::Open(other.Path());
  // Line is closed during the rename, so its server first meets the part as Spare. The undo then
  // brings back a number that it has not seen on this part.
  application.Do([&] { Rename(other, "Spare"); });
  TestAssembly::Open(line.Path());
  EXPECT_THAT(Reported(), testing::IsEmpty());
  other.Undo();
  expectReport("an undo of a rename that was made before the assembly was opened");
}

TEST_F(TwoValves, TheTreeShowsTheUndoOfARenameAlsoWhenAnotherHasTheNumberByNow) {
  const KIVIProduct_var seal = line.Add(line.Root(), "Seal")->GetReferenceProduct();
  KIVNavigBox tree;
  tree.GetController()->SetDepth(1);
  tree.AddRoot(line.Root());
  application.Do([&] { seal->SetPartNumber("Ring"); });
  // The rename to Ring has freed Seal, so the other part may take it and join the assembly.
  Rename(other, "Seal");
  line.Add(line.Root(), other);
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("Ring (Seal.1)"));
  line.Undo();
  // The label shows the part number and then the instance name. The product has its old number
  // again although another product has it too, and the tree must follow the product.
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("Seal (Seal.1)"));
}

TEST_F(TwoValves, ANewVersionIsNoClashInAnUndoOrRedo) {
  const KIVIProduct_var shown = line.Find("Valve.1");
  line.Add(line.Root(), shown);
  Rename(other, "Valve");
  KIVIAProduct_var successor;
  application.Do([&] {
    // Both instances are replaced in one command. Leaving one behind would keep two different
    // products with the number Valve in Line.
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(shown), KIVIAProduct_var(other.Root()),
                              /*allInstances=*/-1, successor.Out()));
  });
  // Before and after each step a single product has the number. A check made halfway through could
  // meet the old and the new valve together and report a clash that does not last.
  line.Undo();
  line.Redo();
  EXPECT_THAT(Reported(), testing::IsEmpty());
}

TEST(PartNumbers, ARingOfThreeDocumentsIsReportedOnceAndBroken) {
  const TestAssembly a("A"), b("B"), c("C");
  Must(KIVPrdDocServices::AddProductLink(a.Document(), b.Document(), 0));
  Must(KIVPrdDocServices::AddProductLink(b.Document(), c.Document(), 0));
  // This third link closes the ring, as A already reaches C through B.
  Must(KIVPrdDocServices::AddProductLink(c.Document(), a.Document(), 0));
  EXPECT_THAT(Reported(), ElementsAre(HasSubstr("contain each other")));
  EXPECT_TRUE(IsFreeIn(c, "D"));
  c.Root()->SetPartNumber("D");
  // The links from A over B to C must still work after the ring is broken, so a number set in C is
  // taken in A.
  EXPECT_FALSE(IsFreeIn(a, "D"));
}

TEST(PartNumbers, AnEditOfTheParameterRenamesOrIsTakenBack) {
  TestApplication application;
  const TestAssembly line("Line");
  line.Add(line.Root(), "Pump");
  const KIVIProduct_var valve = line.Add(line.Root(), "Valve")->GetReferenceProduct();
  const auto parameter = KIVCke::GetParm(valve, kPrdKeys.ASMPRODUCT_PartNumber);
  for (const char* refused : {"Pump", "a!b", "a:b", ""}) {
    (void)parameter->Valuate(refused);
    EXPECT_EQ(valve->GetPartNumber(), "Valve") << refused;
    // Taking the messages also empties the list, so each refusal must add exactly one of its own.
    EXPECT_EQ(KIVCkeValueServices::TakeDelayedMessages().size(), 1u) << refused;
  }

  application.Do([&] { Must(parameter->Valuate("Tap")); });
  // The object's name has to move along with the part number, since other code may look the
  // product up by either.
  EXPECT_EQ(KIVISpecObject_var(valve)->GetName(), "Tap");
  EXPECT_TRUE(IsFreeIn(line, "Valve") && !IsFreeIn(line, "Tap"));
  line.Undo();
  EXPECT_EQ(valve->GetPartNumber(), "Valve");
  EXPECT_TRUE(!IsFreeIn(line, "Valve") && IsFreeIn(line, "Tap"));
}

TEST(PartNumbers, AnEditIsCheckedAndRegisteredWhileTheProductWaitsForItsNumber) {
  const TestAssembly line("Line");
  line.Add(line.Root(), "Pump");
  // Line already has a Pump, so this second product has the number without holding it in the name
  // server. The edits below must work in that state too.
  const KIVIProduct_var second =
      KIVIAsmPiecesFactory_var(line.Container())->CreateReferenceProduct("Pump", 0, nullptr);
  const auto parameter = KIVCke::GetParm(second, kPrdKeys.ASMPRODUCT_PartNumber);
  for (const char* refused : {"Line", "a:b"}) {
    (void)parameter->Valuate(refused);
    EXPECT_EQ(second->GetPartNumber(), "Pump") << refused;
  }
  Must(parameter->Valuate("Motor"));
  // Holding nothing before is no reason to skip the registration: the new number must be taken
  // from now on.
  EXPECT_FALSE(IsFreeIn(line, "Motor"));
}

TEST(PartNumbers, TheParameterIsWatchedAfterAnOpenAndAfterTheUndoOfARemoval) {
  const TemporaryFolder folder;
  TestApplication application;
  const TestPart bolt("Bolt");
  // Tries the parameter in both directions. A refused value must be taken back, and an accepted
  // one must reach the name server. The product ends with a 2 added to its number, so a second
  // call on Seal2 leads to Seal22.
  const auto expectWatched = [](const KIVIProduct_var& reference) {
    const KIVUnicodeString before = reference->GetPartNumber();
    const auto parameter = KIVCke::GetParm(reference, kPrdKeys.ASMPRODUCT_PartNumber);
    for (const char* refused : {"", "a:b"}) (void)parameter->Valuate(refused);
    EXPECT_EQ(reference->GetPartNumber(), before);
    Must(parameter->Valuate(before + "2"));
    EXPECT_EQ(PrdHolderOf(PrdPartNumberServerOf(reference), before + "2"), reference);
  };
  bolt.Reopen(folder);
  expectWatched(bolt.Root());

  const TestAssembly pump("Pump");
  pump.Add(pump.Root(), "Seal");
  // The removal and its undo bring the same product back, and its parameter has to be watched
  // again. The instance name Seal.1 does not follow the part number, so it still finds the product
  // after the rename.
  application.Do([&] { pump.Remove(pump.Find("Seal.1")); });
  pump.Undo();
  expectWatched(pump.Find("Seal.1")->GetReferenceProduct());
  pump.Reopen(folder);
  expectWatched(pump.Find("Seal.1")->GetReferenceProduct());
}

TEST(PartNumbers, ACopyTakesTheFirstFreeCopyNumber) {
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  line.Add(line.Root(), "Copy (1) of Valve");
  const KIVIProduct_var copy =
      KIVIAsmPiecesFactory_var(line.Container())->CreateReferenceProduct("Valve", 0, nullptr);
  // The second round must keep the result. It must not count the copy's own number as taken and go
  // on to 3, nor make a copy of a copy.
  for (int again = 0; again < 2; ++again) {
    Must(KIVPrdServices::ComputePartNumberForCCP(copy));
    EXPECT_EQ(copy->GetPartNumber(), "Copy (2) of Valve");
  }
  const auto find = [&](const char* partNumber) {
    return KIVIProduct_var::Adopt(PrdGetRefProductByNameInContainer(line.Container(), partNumber));
  };
  EXPECT_EQ(find("Copy (2) of Valve"), copy);
  EXPECT_EQ(find("Valve"), line.Find("Valve.1")->GetReferenceProduct());
  EXPECT_EQ(ErrorKeyOf(PrdDetectPartNumberConflicts("Valve", "", line.Container())),
            "ProductERR_34");
}

TEST(PartNumbers, ACopyPassesByTheNumbersThatAnAssemblyAboveHasTaken) {
  const TestAssembly plant("Plant"), line("Line");
  plant.Add(plant.Root(), line);
  line.Add(line.Root(), "Valve");
  for (const char* const taken : {"1", "2", "3", "4", "5"}) {
    // These numbers are taken in Plant, not in Line. A search that asked Line alone would stop at
    // 1, while the expected result is 6.
    plant.Add(plant.Root(), KIVUnicodeString("Copy (") + taken + ") of Valve");
  }
  const KIVIProduct_var copy =
      KIVIAsmPiecesFactory_var(line.Container())->CreateReferenceProduct("Valve", 0, nullptr);
  Must(KIVPrdServices::ComputePartNumberForCCP(copy));
  EXPECT_EQ(copy->GetPartNumber(), "Copy (6) of Valve");
}

TEST(PartNumbers, AFileNameThatNobodyChoseFollowsTheNumberUnlessThatIsRefused) {
  const TestAssembly other("Other");
  KIVDocument* line = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", line));
  const KIVIPrdProperties_var root = PrdGiveDocRootProduct(line);
  TestAssembly::Add(root, "Valve");
  // Characters that a file name cannot have become underscores, in the file name alone. The part
  // number keeps them, as the check of the object's name further down shows.
  for (const auto& [number, file] :
       {std::pair{"Pipe 3/4\"", "Pipe 3_4_.KIVProduct"}, {"a/b\\c", "a_b_c.KIVProduct"}}) {
    EXPECT_EQ(root->SetPartNumber(number), S_OK);
    EXPECT_EQ(line->StorageName(), file);
  }

  // A refusal must leave the file name and the number as they were, so neither may change before
  // the number is accepted.
  for (const char* refused : {"Valve", "a:b", ""}) {
    EXPECT_EQ(root->SetPartNumber(refused), E_FAIL) << refused;
    EXPECT_EQ(line->StorageName(), "a_b_c.KIVProduct");
    EXPECT_EQ(KIVISpecObject_var(root)->GetName(), "a/b\\c");
  }
  // The open document Other already has this name. The spelling in capitals below is refused as
  // well, but with a different error.
  EXPECT_EQ(ErrorKeyOf(KIVPrdServices::PutStorageNameFromPartNumber(root, "Other")),
            "ProductERR_915");
  EXPECT_EQ(ErrorKeyOf(KIVPrdServices::PutStorageNameFromPartNumber(root, "OTHER")),
            "ProductERR_293515");

  line->SetStorageName("a_b_c.KIVProduct");  // now somebody has chosen it
  // The number still changes, but the file name stays, even though the chosen text is the same as
  // the one derived before.
  EXPECT_EQ(root->SetPartNumber("Line"), S_OK);
  EXPECT_EQ(line->StorageName(), "a_b_c.KIVProduct");
}

TEST(PartNumbers, AFileNameThatNobodyChoseFollowsTheRootThroughUndoAndRedo) {
  TestApplication application;
  KIVDocument* line = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", line));
  const KIVIPrdProperties_var root = PrdGiveDocRootProduct(line);
  Must(root->SetPartNumber("Line"));
  // Three edits make one undo step. The refused number at its end must not leave a trace in the
  // file name, which after the redo is Row.
  application.Do([&] {
    Must(root->SetPartNumber("Row"));
    TestAssembly::Add(root, "Valve");
    EXPECT_EQ(root->SetPartNumber("Valve"), E_FAIL);
  });
  Must(line->Undo());
  EXPECT_EQ(line->StorageName(), "Line.KIVProduct");
  Must(line->Redo());
  EXPECT_EQ(line->StorageName(), "Row.KIVProduct");

  const TemporaryFolder folder;
  Must(KIVDocumentServices::SaveAs(line, folder.File("Row.KIVProduct")));
  // Saving counts as choosing the name. The undo takes the number back, but the document must keep
  // pointing to the file it was saved in.
  Must(line->Undo());
  EXPECT_EQ(line->StorageName(), folder.File("Row.KIVProduct"));
}

TEST(PartNumbers, ANewDocumentIsSavedUnderTheNameThatItWasMadeFor) {
  // Two drawings of one building have the same number.
  for (const TemporaryFolder folder[2]; const TemporaryFolder& each : folder) {
    // The second name below has no folder, so it is resolved against the working folder, both when
    // saving and when looking for the file.
    const ScopedWorkingFolder working(each.Path());
    for (const KIVUnicodeString& name : {each.File("House.KIVProduct"), {"Garage.KIVProduct"}}) {
      KIVDocument* building = nullptr;
      Must(KIVDocumentServices::New("KIVProduct", building, name));
      // A file name that follows the number would become 0001 here and send the save elsewhere.
      // The name given at creation has to win.
      EXPECT_EQ(KIVIPrdProperties_var(PrdGiveDocRootProduct(building))->SetPartNumber("0001"),
                S_OK);
      Must(KIVDocumentServices::Save(building));
      EXPECT_TRUE(std::filesystem::exists(KIVToPath(name))) << building->StorageName();
    }
  }
}

/// As a program does that keeps a number for a part in a vault.
TEST(PartNumbers, CanBeReservedForAnObjectThatIsInNoDocument) {
  const TestAssembly line("Line"), pump("Pump");
  const auto reserved = KIVNew<ReservedPump>();
  // Registers the object directly in the collection of the container. No component has the number,
  // yet adding a real pump must now fail.
  Must(KIVICollectionAlias_var(line.Container())->AddObject(KIVIAlias_var(reserved)));
  KIVIAProduct_var component;
  EXPECT_EQ(ErrorKeyOf(KIVIAProducts_var(line.Root())
                           ->AddComponent(KIVIAProduct_var(pump.Root()), component.Out())),
            "ProductERR_34");

  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), pump);
  // Here the pump is in Plant before the reservation, so no command was there to refuse it. The
  // explicit check has to find the clash.
  Must(KIVICollectionAlias_var(plant.Container())->AddObject(KIVIAlias_var(reserved)));
  EXPECT_EQ(KIVPrdDocServices::CheckAndReportPartNumberConflicts(plant.Document()), E_FAIL);
  EXPECT_THAT(Reported(), testing::Contains(HasSubstr("named Pump another part number (Pump")));
}

TEST(PartNumbers, NeedNotBeUniqueWhereThatIsSwitchedOff) {
  const ScopedEnv off("KIVIAQ9.CheckPartNumberUnicity", "FALSE");
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  // Valve is taken in this document, and with the check on, the answer would be a failure.
  EXPECT_EQ(KIVIPrdProperties_var(line.Root())->CheckPartNumber("Valve"), S_OK);
}

TEST(PartNumbers, OneAdditionCanDoWithoutTheCheck) {
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  KIVIAProduct_var added;
  Must(KIVPrdConflictNameCheckServerice::AddNewComponentWithConflictPartNumberCheck(
      KIVIAProducts_var(line.Root()), "Part", "Valve", added.Out(), "vault"));
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Valve.1", "Valve.2"));
  // The exemption must end with the one addition, or later clashes would pass unnoticed.
  EXPECT_TRUE(PrdPartNumberCheck());
  EXPECT_EQ(KIVPrdConflictNameCheckServerice::getConflictPartdocEnv(), "");
}

TEST(PartNumbers, OneProviderIsEnoughToRefuseANewOne) {
  const TestAssembly line("Line");
  const KIVIProviders_var providers(line.Document());
  const auto saysNo = KIVNew<SaysNo>();
  // The refusing provider stands between two that agree, so neither an earlier nor a later yes may
  // override it.
  const KIVBaseUnknown_var all[] = {KIVNew<SaysYes>(), saysNo, KIVNew<SaysYes>()};
  for (const KIVBaseUnknown_var& each : all) {
    Must(providers->AddProvider(IID_KIVIPrdPartNumberProvider, each));
  }
  // No reason was given, so the general error is expected and not the unrelated one that the
  // agreeing providers leave behind.
  EXPECT_EQ(ErrorKeyOf(KIVIAProduct_var(line.Root())->SetName("Plant")), "ProductERR_836");
  saysNo->hasReason = true;
  EXPECT_EQ(ErrorKeyOf(KIVIAProduct_var(line.Root())->SetName("Plant")), "Released");
  EXPECT_EQ(line.Dump(), "Line\n");
}

TEST(Properties, EachChangeIsLoggedWithItsKindAndARefusedOneIsNot) {
  const TestAssembly line("Line");
  const KIVIPrdProperties_var instance = line.Add(line.Root(), "Valve");
  const KIVIPrdProperties_var reference = KIVIProduct_var(instance)->GetReferenceProduct();
  // Created after the assembly is built, so that the insertion of the valve does not show up among
  // the logged changes.
  RecordingDataManager manager;
  const auto kindsLogged = [&] {
    std::vector<int> kinds;
    for (const auto& entry : manager.Take()) {
      // The knowledge engine logs the changes of properties.
      if (entry.kind != PdmProperty) kinds.push_back(entry.kind);
    }
    return kinds;
  };
  Must(instance->SetInstanceName("Inlet"));
  Must(reference->SetNomenclature("x"));
  Must(reference->SetDescriptionRef("x"));
  Must(reference->SetSource(KivProductSourceBought));
  Must(reference->SetDefinition("x"));
  Must(reference->SetRevision("x"));
  // One entry for each of the six setters, in the order of the calls. Take hands the entries over,
  // so the next look starts from an empty log.
  EXPECT_THAT(kindsLogged(), ElementsAre(0, 1, 2, 3, 4, 6));

  EXPECT_EQ(ErrorKeyOf(instance->SetInstanceName("a!b")), "ProductERR_823");
  EXPECT_EQ(ErrorKeyOf(instance->SetInstanceName("")), "ProductERR_823");
  // The source belongs to the reference product and cannot be set through an instance.
  EXPECT_EQ(ErrorKeyOf(instance->SetSource(KivProductSourceMade)), "ProductERR_826");
  EXPECT_EQ(reference->SetPartNumber("a:b"), E_FAIL);
  EXPECT_EQ(reference->SetActivateBOM(0), E_FAIL);
  EXPECT_THAT(kindsLogged(), testing::IsEmpty());

  const TestAssembly plant("Plant");
  // The instance seen through Plant belongs to Line. It cannot be renamed from above, and Line's
  // own tree stays as it was.
  const KIVIPrdProperties_var shown = FindBelow(plant.Add(plant.Root(), line), "Inlet");
  EXPECT_EQ(ErrorKeyOf(shown->SetInstanceName("Outlet")), "ProductERR_831");
  EXPECT_EQ(line.Dump(), "Line\n  Inlet (Valve)\n");
}

TEST(Properties, AreSetOnTheReferenceSeenByItsInstancesUndoneAndSaved) {
  using Properties = KIVIPrdProperties;
  // Pairs each setter with its getter, so that one loop runs the same checks on four properties.
  const std::pair<decltype(&Properties::SetRevision), decltype(&Properties::GetRevision)> texts[] =
      {{&Properties::SetRevision, &Properties::GetRevision},
       {&Properties::SetDefinition, &Properties::GetDefinition},
       {&Properties::SetNomenclature, &Properties::GetNomenclature},
       {&Properties::SetDescriptionRef, &Properties::GetDescriptionRef}};
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  for (const auto& [set, get] : texts) {
    // Looks the instance up anew at each call, because reopening the document replaces the
    // products. It reads through the instance what was set on the reference.
    const auto seen = [&, get = get] {
      KIVUnicodeString text;
      Must((KIVIPrdProperties_var(line.Find("Valve.1")).Get()->*get)(text));
      return text;
    };
    const KIVIPrdProperties_var instance = line.Find("Valve.1");
    const KIVIPrdProperties_var reference = line.Find("Valve.1")->GetReferenceProduct();
    EXPECT_TRUE(FAILED((instance.Get()->*set)("x")));
    // The letters outside ASCII show whether the text survives saving and loading, not just the
    // undo and redo in memory.
    application.Do([&, set = set] { Must((reference.Get()->*set)("Größe")); });
    line.Undo();
    EXPECT_EQ(seen(), "");
    line.Redo();
    line.Reopen(folder);
    EXPECT_EQ(seen(), "Größe");
  }
}

}  // namespace
