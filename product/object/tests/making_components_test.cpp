// Making and reordering components, and what safe save allows.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVIStructureAnalyse.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/clipboard/PrdCopy.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdCycles.h"
#include "product/documents/PrdReplaceRoot.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdModificationLog.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVPrsWorkModeServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdGeometry.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/object/PrdComponents.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::Pair;
using Services = KIVPrdPrivateServices;

/// By the name of a product, the letters of the tests that restrict it. Empty: there is no checker.
using Restrictions = std::map<std::string, std::string>;

// Decides for both extensions below whether the interface exists at all. With an empty map a query
// finds no checker, which is a different case from a checker that restricts nothing.
int HasChecker(KIVBaseUnknown*) { return !KIVSessionState<Restrictions>().empty(); }

class TestChecker : public KIVIPDMProdSpecChecker {
  KIV_CLASS(TestChecker)

 public:
  int IsActive() override { return 1; }
  HRESULT TestB(KIVIProduct_var& product, unsigned char& out) override {
    return Test('B', product, out);
  }
  HRESULT TestC(KIVIProduct_var& product, unsigned char& out) override {
    return Test('C', product, out);
  }
  HRESULT TestE(KIVIProduct_var& product, unsigned char& out) override {
    return Test('E', product, out);
  }

 private:
  // A product without an entry gets an empty string from the map and is thus unrestricted.
  // "broken" contains none of the capital letters, so it restricts nothing but makes the query
  // itself fail.
  static HRESULT Test(char letter, const KIVIProduct_var& product, unsigned char& restricted) {
    const std::string& letters = KIVSessionState<Restrictions>()[NameOf(product)];
    restricted = letters.find(letter) != std::string::npos;
    return letters == "broken" ? E_UNEXPECTED : S_OK;
  }
};
KIV_DEFINE_CLASS(TestChecker, KIVBaseUnknown, KIVCodeExtension, "KIVSession")
KIV_TIE_IF(KIVIPDMProdSpecChecker, TestChecker, HasChecker)

/// Restrictions of the name "host" put every document into a lifecycle host.
class AHostForTests : public KIVIPrdPLMPersistency {
  KIV_CLASS(AHostForTests)

 public:
  HRESULT get_PersistencyMode(int& mode) override {
    // The presence of the key counts, not its letters, so an empty string is enough. The mode is 1
    // with the key and 0 without it.
    mode = KIVSessionState<Restrictions>().contains("host");
    return S_OK;
  }
  HRESULT get_PersistencyHost(int&) override { return E_NOTIMPL; }
};
KIV_DEFINE_CLASS(AHostForTests, KIVBaseUnknown, KIVCodeExtension, "KIVProduct")
KIV_TIE_IF(KIVIPrdPLMPersistency, AHostForTests, HasChecker)

TEST(SafeSave, TellsWhichRuleRefusesACommand) {
  RecordingDataManager manager;
  const TestAssembly line("Line"), valve("Valve");
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  manager.persistencyModes[line.Document()] = 0;
  KIVListValKIVBaseUnknown_var selection{line.Container(), pump};
  // Marks a call that failed, and lies outside the numbers that the diagnostics use in the table.
  constexpr int kNoAnswer = -1;
  // The numbers stand for copy, cut, paste, insert and replace, in this order. Zero permits, and
  // another positive number is the rule that refuses. With "C" on Pump.1, for example, replacing
  // is allowed until "host" is added, and then rule 5 refuses it.
  const struct {
    Restrictions restrictions;
    std::vector<int> copyCutPasteInsertReplace;
  } cases[] = {
      {{}, {0, kNoAnswer, 0, 0, 0}},
      {{{"Other", "BCE"}}, {0, 0, 0, 0, 0}},
      {{{"Pump.1", "E"}}, {10, 10, 11, 0, 4}},
      {{{"Pump.1", "B"}}, {10, 10, 0, 0, 0}},
      {{{"Pump.1", "C"}}, {0, 12, 11, 0, 0}},
      {{{"Pump.1", "broken"}}, {kNoAnswer, kNoAnswer, kNoAnswer, 0, kNoAnswer}},
      {{{"Pump.1", "C"}, {"host", ""}}, {0, 12, 11, 0, 5}},
      {{{"Line", "C"}, {"host", ""}}, {0, 0, 0, 7, 7}},
      {{{"Line", "E"}}, {0, 0, 0, 6, 6}},
      {{{"Valve", "E"}}, {0, 0, 0, 8, 8}},
      {{{"Valve", "B"}}, {0, 0, 0, 9, 9}},
      {{{"Valve", "broken"}}, {0, 0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    // Set before the calls, since the queries read the map at the moment they are made. Assigning
    // the whole map also drops the empty entries that earlier lookups left.
    KIVSessionState<Restrictions>() = c.restrictions;
    SCOPED_TRACE(testing::PrintToString(c.restrictions));
    // Declared inside the loop so that a reason from one row cannot show up in the next.
    KIVPrdSafeSaveDiagnostic why = PrdSafeSaveOk;
    // A failure gives -1, S_OK gives 0, and any other success means a refusal whose number is in
    // why. The call is evaluated before the body runs, so why is already filled when it is read.
    const auto rule = [&](HRESULT result) {
      return FAILED(result) ? kNoAnswer : result == S_OK ? 0 : static_cast<int>(why);
    };
    // The elements of a braced list are evaluated from left to right, so each reason is read
    // before the next call overwrites it.
    const std::vector<int> answers{
        rule(Services::IsCopyAvailable(&selection, why)),
        rule(Services::IsCutAvailable(&selection, why)),
        rule(Services::IsPasteAvailable(&selection, why)),
        rule(Services::IsInsertPossible(line.Root(), valve.Root(), why, 0)),
        rule(Services::IsReplacePossible(pump, valve.Root(), why))};
    EXPECT_EQ(answers, c.copyCutPasteInsertReplace);
  }
  KIVPrdSafeSaveDiagnostic why = PrdSafeSaveOk;
  // The line's root is a reference and not an instance in a father, so replacing it is refused for
  // that reason. No letter restricts it here.
  EXPECT_EQ(Services::IsReplaceAvailable(line.Root(), why), S_FALSE);
  EXPECT_EQ(why, PrdSafeSaveReplaceOfReference);
}

TEST(SafeSave, AProductThatMayNotBeCopiedGetsNoDocumentOfItsOwn) {
  const TestAssembly line("Line");
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  KIVSessionState<Restrictions>() = {{"Pump.1", "B"}};
  // Starts out filled, so that the empty handle afterwards proves that the failing call cleared
  // it.
  KIVIProduct_var root = line.Root();
  EXPECT_EQ(KIVIPrdReferenceDocStatus_var(pump)->Externalize(root), E_FAIL);
  EXPECT_FALSE(root);
  // The document that the pump would have received must not be left open in the session.
  EXPECT_THAT(KIVSession::GetPtrSession()->GetDocuments(), ElementsAre(line.Document()));
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n");
}

TEST(SafeSave, KeepsARestrictedFileOutOfAnExtraction) {
  TemporaryFolder folder;
  const TestAssembly line("Line"), valve("Valve");
  valve.Save(folder);
  KIVSessionState<Restrictions>() = {{"Valve", "E"}};
  const KIVIProductFileSelection_var extractor = KIVNew<KIVObject>("KIVPrdProductFileExtractor");
  auto* paths = new KIVListValKIVUnicodeString{valve.Path()};
  auto* extensions = new KIVListValKIVUnicodeString{"KIVProduct"};
  Must(extractor->KeepRecognizedFiles(paths, extensions));
  // The output points to a list that exists already, so the call would add to it. Being empty
  // afterwards, it shows that nothing of the restricted file came through.
  KIVListValKIVBaseUnknown_var roots, *output = &roots;
  EXPECT_EQ(ErrorKeyOf(extractor->ExtractProducts(line.Container(), line.Root(), output)),
            "ProductERR_35");
  EXPECT_TRUE(roots.IsEmpty());
  // The question about the restricted document fails outright, which is a different answer from
  // saying that it is not used.
  EXPECT_TRUE(FAILED(KIVPrdDocServices::IsDocUsedAsProduct(line.Document(), valve.Document())));
}

TEST(ChangePosition, ReordersEveryInstanceAndAnnouncesBothOrders) {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  for (const char* const name : {"A", "B", "C"}) pump.Add(pump.Root(), name);
  const KIVIProduct_var first = line.Add(line.Root(), pump), second = line.Add(line.Root(), pump);
  KIVNavigBox tree;
  // The tree shows the second instance while the order is changed through the first. It is
  // expanded beforehand so that the children are displayed and have to be rearranged.
  tree.AddRoot(second);
  Must(tree.Expand(KIVPathElement(second)));
  const std::string shown = tree.Print().ConvertToChar();
  KIVEventSubscriber listener;
  std::vector<std::pair<std::string, std::string>> announced;  // the first, before and after
  // Keeps the first name of the old and of the new list, which count from 1. That is enough to
  // tell the orders apart in this test.
  AddCallback(&listener, KIVPrdGetRootEventDispatcher(), "KIVPrdReorderNotification",
              [&](const char*, void*, KIVNotification* notification, void*, int) {
                auto& reorder = dynamic_cast<KIVPrdReorderNotification&>(*notification);
                announced.emplace_back(NameOf((*reorder.GetOldList())[1]),
                                       NameOf((*reorder.GetNewList())[1]));
              });

  // Moving C.1 to position 1 turns A, B, C into C, A, B. Both instances show it, but it is
  // announced once.
  application.Do([&] { Must(Services::ChangePosition(FindBelow(first, "C.1"), 1)); });
  EXPECT_THAT(ChildNamesOf(second), ElementsAre("C.1", "A.1", "B.1"));
  EXPECT_THAT(announced, ElementsAre(Pair("A.1", "C.1")));
  const std::string reordered = tree.Print().ConvertToChar();
  EXPECT_LT(reordered.find("C.1"), reordered.find("A.1"));
  pump.Undo();
  EXPECT_THAT(ChildNamesOf(second), ElementsAre("A.1", "B.1", "C.1"));
  EXPECT_EQ(tree.Print().ConvertToChar(), shown);

  // Drops what the undo may have announced, so that the next expectation sees the following
  // command alone.
  announced.clear();
  application.Do([&] {  // sorts them backwards
    Must(Services::ChangePosition(pump.Find("B.1"), 1));
    Must(Services::ChangePosition(pump.Find("C.1"), 1));
  });
  // The steps are A, B, C, then B, A, C, then C, B, A. One announcement covers the whole command,
  // from the order before it to the final one. Separate ones would have given A.1 to B.1 and B.1
  // to C.1.
  EXPECT_THAT(announced, ElementsAre(Pair("A.1", "C.1")));
  pump.Undo();
  EXPECT_EQ(tree.Print().ConvertToChar(), shown);

  // Position 9 lies beyond the three children, and the root has no father in which it could be
  // moved.
  EXPECT_EQ(Services::ChangePosition(pump.Find("A.1"), 9), E_FAIL);
  EXPECT_EQ(Services::ChangePosition(pump.Root(), 1), E_FAIL);
}

TEST(ModificationLog, HearsOfTheFeatureAndOfEachInstance) {
  // Two sizes show that the log grows with the number of instances: one entry for the feature and
  // one for each instance, so 3 and 41.
  for (const std::size_t count : {2, 40}) {
    const TestAssembly line("Line"), pump("Pump");
    for (std::size_t i = 0; i < count; ++i) line.Add(line.Root(), pump);
    // Created after the additions, so that their own entries do not enter the count.
    RecordingDataManager manager;
    KIVPrdLogModifAllInstances(pump.Root(), PdmProperty, "Mass");
    EXPECT_EQ(manager.Take().size(), count + 1);
    // The next round makes products with the same names, so the documents of this one have to go
    // first.
    CloseAllDocuments();
  }
}

TEST(NewComponents, ComeFromNewDocumentsIdentifiersAndCopies) {
  TemporaryFolder folder;
  const TestAssembly line("Line");
  const KIVUnicodeString bolt = "Bolt";
  const KIVIProduct_var pump = PrdAddNewProduct("Pump", line.Root());
  const KIVIProduct_var part = PrdAddNewPart(pump, nullptr, &bolt);
  ASSERT_TRUE(part);
  EXPECT_TRUE(KIVPrdIsItARootProduct(pump->GetReferenceProduct()));
  // A part cannot take components, and the number Pump is in use by now. Both calls answer with an
  // empty handle instead of an error code.
  EXPECT_FALSE(PrdAddNewPart(part, nullptr, nullptr));
  EXPECT_FALSE(PrdAddNewProduct("Pump", line.Root()));

  KIVIDocId_var fence;
  Must(line.Document()->GetDocEnvironment()->GetDocId(folder.Write("Fence.cgr", ""), "", fence));
  // The list already has an entry when it is handed over, so the call has to cope with one that is
  // not empty.
  KIVListValKIVBaseUnknown_var listed{KIVBaseUnknown_var(pump)}, *components = &listed;
  // The count of 2 gives two instances of one file, seen below as Fence.1 and Fence.2.
  EXPECT_EQ(KIVPrdServices::AddComponentFromDocId(fence, line.Root(), 2, components), S_OK);
  KIVIProduct_var copy;
  // Three refusals: a file into a part, a copy into a part, and a copy into the instance pump. The
  // same source is accepted below when the target is the root of the line.
  EXPECT_EQ(KIVPrdServices::AddComponentFromDocId(fence, part, 1, components), E_FAIL);
  EXPECT_EQ(PrdCopySourceAndPlugToTarget(pump, part->GetReferenceProduct(), copy), E_FAIL);
  EXPECT_EQ(PrdCopySourceAndPlugToTarget(part->GetReferenceProduct(), pump, copy), E_FAIL);
  Must(PrdCopySourceAndPlugToTarget(part->GetReferenceProduct(), line.Root(), copy));

  line.Reopen(folder);
  EXPECT_TRUE(folder.Has("Pump.KIVProduct"));
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Bolt.1\n  Fence.1\n  Fence.2\n  Bolt.1\n");
  // Asked after saving and reopening, so the link to the shape file must have been stored with the
  // line.
  EXPECT_EQ(line.Find("Fence.2")->IsAssociatedToShape("Any"), S_OK);
  EXPECT_EQ(PrdReplaceRoot(line.Document(), line.Find("Fence.1")->GetReferenceProduct()), 4);
}

TEST(NewComponents, GetAFreeNumberWhenNoneIsGivenAndNoneThatPathsCouldNotHold) {
  const TestAssembly line("Line");
  // The two empty numbers become Product1 and Product2. The third call is refused because of its
  // colon, so the line ends with two children and not three.
  for (const char* const number : {"", "", "a:b"}) PrdAddNewProduct(number, line.Root());
  EXPECT_EQ(line.Dump(), "Line\n  Product1.1\n  Product2.1\n");
}

TEST(NewComponents, AreNeverCopiedIntoThemselves) {
  const TestAssembly line("Line"), pump("Pump");
  line.Add(line.Root(), pump);
  KIVIProduct_var copy;
  // Tries the line as a copy into itself and then into the pump that it contains. Both would nest
  // it in its own structure, and neither may leave a trace.
  EXPECT_EQ(PrdCopySourceAndPlugToTarget(line.Root(), line.Root(), copy), E_FAIL);
  EXPECT_EQ(PrdCopySourceAndPlugToTarget(line.Root(), pump.Root(), copy), E_FAIL);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n");
}

TEST(NewComponents, ACopyStandsWhereItsOriginalStoodAndOutlivesIt) {
  const TestAssembly line("Line"), pump("Pump");
  const KIVIProduct_var original = Place(line.Add(line.Root(), pump), 1, 0, 0);
  KIVIProduct_var copy;
  // Copies the position as it is at this moment, 1 0 0. Moving the original to 7 0 0 afterwards
  // must not carry the copy along.
  Must(PrdCopySourceAndPlugToTarget(original, line.Root(), copy));
  Place(original, 7, 0, 0);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1 at 7 0 0\n  Pump.2 at 1 0 0\n");
  // The copy keeps both its place and the name Pump.2 when the original goes, so it does not
  // depend on it.
  line.Remove(original);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.2 at 1 0 0\n");
}

TEST(NewComponents, ACopyFollowsItsDesignAlsoBelowFlexibleFathers) {
  const TestAssembly line("Line"), pump("Pump"), valve("Valve");
  pump.Add(pump.Root(), "Bolt");
  for (int i = 0; i < 2; ++i) line.Add(line.Root(), pump);
  KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr);
  KIVIProduct_var copy;
  Must(PrdCopySourceAndPlugToTarget(valve.Root(), pump.Root(), copy));
  // Placed after the copying, in the design of the pump. The rigid and the flexible instance must
  // both show 0 0 5.
  Place(copy, 0, 0, 5);
  EXPECT_EQ(line.Dump(),
            "Line\n  Pump.1\n    Bolt.1\n    Valve.1 at 0 0 5\n"
            "  Pump.2 flexible\n    Bolt.1\n    Valve.1 at 0 0 5\n");
}

TEST(NewComponents, NeedAPartForALink) {
  const TestAssembly line("Line"), pump("Pump");
  KIVIProduct_var instance;
  // The link is well formed but leads to an assembly, and this call makes instances of parts. The
  // refusal leaves the line empty.
  const _SEQUENCE_octet link = KIVILinkableObject_var(pump.Root())->GetName_B(0);
  EXPECT_EQ(KIVPrdServices::CreatePartInstanceByLink(line.Root(), link, "Pump.1", instance),
            E_FAIL);
  EXPECT_EQ(line.Dump(), "Line\n");
}

TEST(NewComponents, ALinkToAPartThatIsAwayFailsWhereNoInstanceCanBeMade) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const TestPart bolt("Bolt");
  bolt.Save(folder);
  // The link has to be taken while the part is still open. Closing the document afterwards leaves
  // just the saved file to resolve it from.
  const _SEQUENCE_octet link = KIVILinkableObject_var(bolt.Root())->GetName_B(0);
  Must(KIVDocumentServices::Remove(bolt.Document()));
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);

  // A container of another application has no start-ups of products.
  const KIVIProduct_var foreign = PrdStartUp<ASMPRODUCT>()->Instanciate(
      "Foreign",
      KIVCreateApplicativeContainer(line.Document(), "OtherCont", "KIVFeatCont", "Other"));
  // Makes the foreign product its own reference, so that it passes as a father. The call then gets
  // as far as making the instance and fails there.
  Must(KIVISpecAttrAccess_var(foreign)->SetSpecObject(kPrdKeys.ASMPRODUCT_RefProduct,
                                                      KIVISpecObject_var(foreign)));
  Must(foreign->IsReference());
  KIVIProduct_var instance;
  // The same link succeeds in the line first, which rules it out as the cause of the failure that
  // follows. It also fills the handle, so the last check shows that the failing call empties it.
  EXPECT_EQ(KIVPrdServices::CreatePartInstanceByLink(line.Root(), link, "Bolt.1", instance), S_OK);
  EXPECT_EQ(KIVPrdServices::CreatePartInstanceByLink(foreign, link, "Bolt.1", instance), E_FAIL);
  EXPECT_FALSE(instance);
}

TEST(WorkModeByNumber, LoadsAPartThatTheAnalysisWatches) {
  TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  line.Add(line.Root(), bolt);
  // The cache has to be on before the reopening, so that the bolt comes back in a mode other than
  // EditMode.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  line.Reopen(folder);
  const KIVIProduct_var part = line.Find("Bolt.1");
  KIVListValKIVBaseUnknown_var dependents, *output = &dependents;
  // Asks for the dependents before the mode is changed, so that the analysis already watches the
  // part when it is loaded.
  KIVIStructureAnalyse_var(part)->ListDependents("KIVISpecObject", output);

  using Modes = KIVPrsWorkModeServices;
  EXPECT_EQ(Modes::SetWorkMode(part, Modes::WorkMode(4)), E_FAIL);
  // Starts with the value that the next check excludes, so a query that wrote nothing would be
  // noticed.
  Modes::WorkMode mode = Modes::EditMode;
  Must(Modes::GetWorkMode(part, mode));
  EXPECT_NE(mode, Modes::EditMode);
  Must(Modes::SetWorkMode(part, Modes::EditMode));
  Must(Modes::GetWorkMode(part, mode));
  EXPECT_EQ(mode, Modes::EditMode);
  EXPECT_TRUE(bolt.Document());
}

TEST(Cycles, AreFoundThroughLevelsThatNobodyHasLookedAt) {
  const TestAssembly line("Line"), cell("Cell"), pump("Pump"), twin("Twin");
  pump.Add(pump.Root(), "Seal");
  cell.Add(cell.Root(), pump);
  line.Add(line.Root(), cell);
  // The line reaches the pump through the cell, so putting the line into the pump would close a
  // circle across two levels. The other way round, a second pump in the line closes none.
  EXPECT_TRUE(PrdTestCycle(pump.Root(), line.Root(), 0));
  EXPECT_FALSE(PrdTestCycle(line.Root(), pump.Root(), 0));
  // The twin is another product with the number of the line. With 0 the objects are compared and
  // no circle is found, with 1 an equal part number is enough.
  twin.Root()->SetPartNumber("Line");
  EXPECT_FALSE(PrdTestCycle(pump.Root(), twin.Root(), 0));
  EXPECT_TRUE(PrdTestCycle(pump.Root(), twin.Root(), 1));

  EXPECT_EQ(PrdCycleRefence(line.Root(), 0), 0);
  // The pump is now reached directly and through the cell, and the answer changes from 0 to 1
  // although no product contains itself.
  line.Add(line.Root(), pump);
  EXPECT_EQ(PrdCycleRefence(line.Root(), 0), 1);

  // Releases the names of the cell and what lies below it. The number Pump must stay taken all the
  // same, because the line still holds a pump directly.
  Services::RemoveObjectInNameServer(line.Root(), line.Find("Cell.1"), /*recursive=*/1);
  EXPECT_EQ(PrdTestUniquePartNumberInContainer(line.Container(), "Cell"), S_OK);
  EXPECT_NE(PrdTestUniquePartNumberInContainer(line.Container(), "Pump"), S_OK);
}

TEST(StructureAnalysis, ListsWhatUsesAComponentFromOutsideOnce) {
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  pump.Add(pump.Root(), bolt);
  pump.Add(pump.Root(), "Seal");
  // Builds a constraint in the owner whose two connectors both lead to the box through the same
  // component. A component that is used twice by one constraint must still be listed with it once.
  const auto constrain = [&](const TestAssembly& owner, const char* path) {
    const KIVIConnection_var connection =
        owner.Root()->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Fix", nullptr, nullptr);
    for (const char* const family : {"First", "Second"}) {
      connection->AddConnector(owner.Find(path)->AddConnector(box, nullptr), family);
    }
    const KIVISpecObject_var constraint =
        PrdStartUp<ASMWINDOW>()->Instanciate("", owner.Container());
    Must(KIVISpecAttrAccess_var(connection)
             ->SetSpecObject(kPrdKeys.CONNECTION_ShapeConnector, constraint));
    return KIVBaseUnknown_var(constraint);
  };
  // Starts with no list, so the call allocates one, and TakeList takes it over and returns its
  // content.
  const auto dependentsOf = [](const KIVIStructureAnalyse_var& product, const char* interfaceName) {
    KIVListValKIVBaseUnknown_var* found = nullptr;
    product->ListDependents(interfaceName, found);
    return TakeList(found);
  };
  line.Add(line.Root(), pump);
  constrain(pump, "Bolt.1");
  const KIVBaseUnknown_var outer = constrain(line, "Pump.1/Bolt.1");

  // The constraint inside the pump uses the bolt too, but belongs to the pump's own content, so
  // from Pump.1 just the outer one is listed.
  EXPECT_THAT(dependentsOf(line.Find("Pump.1"), "KIVISpecObject"), ElementsAre(outer));
  // Asked in the pump's own document, the bolt still knows the constraint that reaches it from the
  // line through Pump.1.
  EXPECT_THAT(dependentsOf(pump.Find("Bolt.1"), "KIVISpecObject"), testing::Contains(outer));
  EXPECT_THAT(dependentsOf(pump.Find("Seal.1"), "KIVISpecObject"), ElementsAre());
  // An unknown interface name gives an empty list and not a failure.
  EXPECT_THAT(dependentsOf(line.Find("Pump.1"), "Unknown"), ElementsAre());
}

TEST(Geometry, ComposesPositionsAlongAPathAndSquaresAxes) {
  const TestAssembly line("Line");
  const KIVIProduct_var pump = Place(line.Add(line.Root(), "Pump"), 1, 0, 0);
  Place(line.Add(pump->GetReferenceProduct(), "Bolt"), 0, 2, 0);
  // MakePath hands out a new path, and Adopt takes it over so that it is released at the end.
  const auto upper = KIVPathElement_var::Adopt(MakePath(pump));
  const auto lower = KIVPathElement_var::Adopt(MakePath(line.Find("Pump.1/Bolt.1")));
  KIVMathTransformation first, second;
  // The pump is itself the father of the bolt, yet the common father is the line, the level above
  // both. The transformations lead there, so the bolt's origin becomes 1 0 0 plus 0 2 0, which is
  // 1 2 0.
  EXPECT_EQ(PrdComputeClosestCommonFather(upper, lower, &first, &second), line.Root());
  EXPECT_TRUE(second * KIVMathVector() == KIVMathVector(1, 2, 0));

  // The first and third axis keep their directions and are shortened from 2 and 4 to 1. The second
  // is not corrected but computed anew as third times first, (0,0,1) x (0,1,0) = (-1,0,0), so its
  // 7 7 7 has no influence. The origin 1 2 3 stays.
  const KIVMathTransformation skewed({{0, 2, 0}, {7, 7, 7}, {0, 0, 4}}, {1, 2, 3});
  const KIVMathTransformation turned({{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}, {1, 2, 3});
  EXPECT_TRUE(PrdNormalizeMatrix(skewed) == turned);
}

}  // namespace
