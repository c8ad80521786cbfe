#include <gmock/gmock.h>

#include <random>
#include <set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/system/KIVError.h"
#include "platform/testing/ScopedEnv.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/naming/PrdNameServers.h"
#include "product/services/KIVPrdServices.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

bool IsFreeIn(const TestDocument& document, const char* partNumber) {
  return SUCCEEDED(PrdPartNumberServerOf(document.Root())->IsFree(partNumber));
}

std::vector<std::string> Reported() {
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  std::vector<std::string> messages;
  for (int i = 1; i <= reporter->GetCount(); ++i) {
    messages.push_back(reporter->GetError(i)->GetNLSMessage().ConvertToChar());
  }
  return messages;
}

std::string SmallestFree(const std::vector<std::string>& names) {
  for (int number = 1;; ++number) {
    const std::string name = "Valve." + std::to_string(number);
    if (std::find(names.begin(), names.end(), name) == names.end()) return name;
  }
}

TEST(InstanceNames, StayExactThroughAnySequenceOfEditsUndoAndReopen) {
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const TestPart valve("Valve");
  line.Add(line.Root(), valve);  // never removed: it keeps the part's document linked
  std::mt19937 random(7);
  for (int step = 0; step < 600; ++step) {
    SCOPED_TRACE(step);
    const std::vector<KIVIProduct_var> before = ChildrenOf(line.Root());
    const std::string free = SmallestFree(ChildNamesOf(line.Root()));
    const KIVIProduct_var& some = before[random() % before.size()];
    const unsigned choice = random() % 40;
    if (choice < 12) {
      application.Do([&] { ASSERT_EQ(NameOf(line.Add(line.Root(), before[0])), free); });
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
      Must(KIVICollectionAlias_var(line.Root())->RemoveNameServer());
      continue;
    } else {
      line.Reopen(folder);
      continue;  // the next edit meets a server that has not been filled
    }
    for (const KIVIProduct_var& child : ChildrenOf(line.Root())) {
      ASSERT_EQ(PrdHolderOf(PrdNameServerOf(line.Root()), NameOf(child).c_str()), child);
    }
  }
}

TEST(InstanceNames, AConflictGetsTheNameWhenItsHolderGoes) {
  const TestAssembly line("Line");
  const KIVIProduct_var first = line.Add(line.Root(), "Valve"),
                        second = line.Add(line.Root(), first);
  const KIVIPrdProperties_var properties(second);
  EXPECT_EQ(properties->CheckInstanceName("Valve.1"), E_FAIL);
  EXPECT_EQ(properties->SetInstanceName("Valve.1"), S_OK);

  const KIVINameServer_var server = PrdNameServerOf(line.Root());
  KIVListPtrKIVIAlias* conflicts = nullptr;
  ASSERT_EQ(server->GetConflict(conflicts), S_OK);
  EXPECT_TRUE(second == (*conflicts)[1]);
  line.Remove(first);
  EXPECT_EQ(PrdHolderOf(server, "Valve.1"), second);
  EXPECT_EQ(server->GetConflict(conflicts), E_FAIL);
}

TEST(PartNumbers, OneThatComesOnTwoWaysIsFreeWhenBothHaveGone) {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  pump.Add(pump.Root(), bolt);
  pump.Add(pump.Root(), "Local");
  const KIVIProduct_var inPump = line.Add(line.Root(), pump);
  EXPECT_EQ(line.Find("Pump.1/Bolt.1")->GetPartNumber(), "Bolt");  // a copy is no link
  const KIVIProduct_var direct = line.Add(line.Root(), bolt);
  EXPECT_EQ(KIVPrdDocServices::ProductLinkVerify(line.Document(), pump.Document()), S_OK);
  EXPECT_TRUE(IsFreeIn(line, "Local"));

  application.Do([&] { line.Remove(inPump); });
  EXPECT_TRUE(IsFreeIn(line, "Pump"));
  EXPECT_FALSE(IsFreeIn(line, "Bolt"));
  application.Do([&] { line.Remove(direct); });
  EXPECT_TRUE(IsFreeIn(line, "Bolt"));
  line.Undo();
  line.Undo();
  EXPECT_FALSE(IsFreeIn(line, "Pump") || IsFreeIn(line, "Bolt"));
}

TEST(PartNumbers, ARootAnswersToTheOpenDocumentsThatIncludeIt) {
  const TestAssembly line("Line"), pump("Pump"), valve("Valve");
  const KIVIPrdProperties_var local = pump.Add(pump.Root(), "Seal")->GetReferenceProduct();
  line.Add(line.Root(), pump);
  line.Add(line.Root(), valve);
  const KIVIPrdProperties_var root = pump.Root();
  EXPECT_EQ(root->CheckPartNumber("Valve"), E_FAIL);
  EXPECT_EQ(local->CheckPartNumber("Valve"), S_OK);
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
  Must(KIVIPrdProperties_var(pump.Root())->SetPartNumber("Valve"));
  pump.Save(folder);
  CloseAllDocuments();
  EXPECT_EQ(ChildrenOf(TestAssembly::Open(line.Path()).Root()).size(), 2u);
  EXPECT_THAT(Reported(), ElementsAre(HasSubstr("named Valve")));
}

TEST(PartNumbers, ARingOfThreeDocumentsIsReportedOnceAndBroken) {
  const TestAssembly a("A"), b("B"), c("C");
  Must(KIVPrdDocServices::AddProductLink(a.Document(), b.Document(), 0));
  Must(KIVPrdDocServices::AddProductLink(b.Document(), c.Document(), 0));
  Must(KIVPrdDocServices::AddProductLink(c.Document(), a.Document(), 0));
  EXPECT_THAT(Reported(), ElementsAre(HasSubstr("contain each other")));
  EXPECT_TRUE(IsFreeIn(c, "D"));
  c.Root()->SetPartNumber("D");
  EXPECT_FALSE(IsFreeIn(a, "D"));
}

TEST(PartNumbers, AnEditOfTheParameterRenamesOrIsTakenBack) {
  TestApplication application;
  const TestAssembly line("Line");
  line.Add(line.Root(), "Pump");
  const KIVIProduct_var valve = line.Add(line.Root(), "Valve")->GetReferenceProduct();
  const auto parameter = KIVCke::GetParm(valve, KIVPrdModelAccess::_MA.ASMPRODUCT_PartNumber);
  for (const char* refused : {"Pump", "a!b", "a:b", ""}) {
    (void)parameter->Valuate(refused);
    EXPECT_EQ(valve->GetPartNumber(), "Valve") << refused;
    EXPECT_EQ(KIVCkeValueServices::TakeDelayedMessages().size(), 1u) << refused;
  }

  application.Do([&] { Must(parameter->Valuate("Tap")); });
  EXPECT_EQ(KIVISpecObject_var(valve)->GetName(), "Tap");
  EXPECT_TRUE(IsFreeIn(line, "Valve") && !IsFreeIn(line, "Tap"));
  line.Undo();
  EXPECT_EQ(valve->GetPartNumber(), "Valve");
  EXPECT_TRUE(!IsFreeIn(line, "Valve") && IsFreeIn(line, "Tap"));
}

TEST(PartNumbers, AnUnsavedDocumentIsNamedAfterItsRootUnlessThatIsRefused) {
  const TestAssembly line("Line"), other("Other");
  line.Add(line.Root(), "Valve");
  const KIVIPrdProperties_var root = line.Root();
  EXPECT_EQ(root->SetPartNumber("a/b\\c"), S_OK);
  EXPECT_EQ(line.Path(), "a_b_c.KIVProduct");

  for (const char* refused : {"Valve", "a:b", ""}) {
    EXPECT_EQ(root->SetPartNumber(refused), E_FAIL) << refused;
    EXPECT_EQ(line.Path(), "a_b_c.KIVProduct");
    EXPECT_EQ(KIVISpecObject_var(root)->GetName(), "a/b\\c");
  }
  EXPECT_EQ(ErrorKeyOf(KIVPrdServices::PutStorageNameFromPartNumber(root, "Other")),
            "ProductERR_915");
  EXPECT_EQ(ErrorKeyOf(KIVPrdServices::PutStorageNameFromPartNumber(root, "OTHER")),
            "ProductERR_293515");
}

TEST(PartNumbers, NeedNotBeUniqueWhereThatIsSwitchedOff) {
  const ScopedEnv off("KIVIAQ9.CheckPartNumberUnicity", "FALSE");
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  EXPECT_EQ(KIVIPrdProperties_var(line.Root())->CheckPartNumber("Valve"), S_OK);
}

TEST(Properties, AreSetOnTheReferenceSeenByItsInstancesUndoneAndSaved) {
  using Properties = KIVIPrdProperties;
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
    const auto seen = [&, get = get] {
      KIVUnicodeString text;
      Must((KIVIPrdProperties_var(line.Find("Valve.1")).Get()->*get)(text));
      return text;
    };
    const KIVIPrdProperties_var instance = line.Find("Valve.1");
    const KIVIPrdProperties_var reference = line.Find("Valve.1")->GetReferenceProduct();
    EXPECT_TRUE(FAILED((instance.Get()->*set)("x")));
    application.Do([&, set = set] { Must((reference.Get()->*set)("Größe")); });
    line.Undo();
    EXPECT_EQ(seen(), "");
    line.Redo();
    line.Reopen(folder);
    EXPECT_EQ(seen(), "Größe");
  }
}

}  // namespace
