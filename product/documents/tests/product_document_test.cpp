/*
 * Tests assembly documents end to end: creating, editing, undoing, saving and opening them again.
 * All tests but one start from the same fixture, which builds a small assembly in memory. A test
 * then changes or saves it, often closes the documents and opens the files again, and compares the
 * result with a text dump or a list of names. To imitate components that are absent or arrive
 * late, files are removed, cut or renamed between the steps. Load errors and the container
 * callback are held in the session, so a test clears or sets them before the step it observes.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVIUserId.h"
#include "platform/document/KIVInit.h"
#include "platform/document/KIVSession.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/NewProcess.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/loading/KIVPrdDocListener.h"
#include "product/model/PrdRoots.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;

/// The container of another application. At its start-up it calls the function that the test has
/// set.
class TestContainerInit final : public KIVInit {
  KIV_CLASS(TestContainerInit)

 public:
  // Links a test to the containers that the platform creates, through session state. Init calls
  // start without checking it, and an empty std::function throws std::bad_function_call, so a test
  // sets it before the reopening that it observes.
  struct Script {
    std::function<void(KIVUnicodeString name)> start;
  };
  void Init(unsigned char) override {
    KIVSessionState<Script>().start(KIVIUserId_var(this)->GetUserId());
  }
  KIVBaseUnknown_var GetRootContainer(const char*) override { return nullptr; }
};

KIV_DEFINE_CLASS(TestContainerInit, KIVBaseUnknown, KIVCodeExtension, "TestStartedCont")
KIV_TIE(KIVInit, TestContainerInit)

namespace {

// Gives the keys of the load errors that the session holds, in their stored order. The error list
// counts from 1, so the loop includes GetCount itself.
std::vector<std::string> LoadErrors() {
  const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
  std::vector<std::string> keys;
  for (int i = 1; i <= errors->GetCount(); ++i) keys.push_back(errors->GetError(i)->GetMsgId());
  return keys;
}

/// A line of two pumps with a bolt each, over three documents.
struct ProductDocument : testing::Test {
  // The bolt is placed once, in the pump, and both instances show it: with Pump.2 at 20 0 0 and
  // the bolt at 0 0 1, that bolt lies at 20 0 1 in the line.
  ProductDocument() {
    Place(pump.Add(pump.Root(), bolt), 0, 0, 1);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
    Place(line.Add(line.Root(), pump), 20, 0, 0);
  }

  // Members are destroyed in reverse order, so the part and the assemblies go first, then the
  // application, and the folder last.
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
};

TEST(NewDocument, NamesItsRootAfterItsFile) {
  // The folder and the last extension are dropped, but a dot inside the name stays. An empty name
  // gives the default number.
  for (const auto& [name, partNumber] :
       {std::pair{"", "Product1"}, {"x/Skid.v2.KIVProduct", "Skid.v2"}}) {
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::New("KIVProduct", document, name));
    EXPECT_TRUE(KIVPrdIsItARootProduct(PrdGiveDocRootProduct(document)));
    EXPECT_EQ(PrdGiveDocRootProduct(document)->GetPartNumber(), partNumber);
  }
}

TEST_F(ProductDocument, ADayOfEditsIsUndoneInAllDocumentsAndReachesANewProcess) {
  const std::string morning = line.Dump();
  application.Do([&] { Place(pump.Add(pump.Root(), "Seal"), 0, 2, 0); });
  application.Do([&] { KIVIBlockMovable_var(line.Find("Pump.2"))->MakeSoftAssembly(nullptr); });
  application.Do([&] {
    // The position is absolute. Pump.2 stands at 20 0 0, so 20 0 7 becomes 0 0 7 in the dump,
    // which shows positions relative to the parent.
    Must(KIVIMovable_var(line.Find("Pump.2/Bolt.1"))->SetAbsPosition({{}, {20, 0, 7}}));
  });
  application.Do([&] { Must(KIVIPrdGhost_var(line.Find("Pump.1"))->Deactivate()); });
  const std::string evening = line.Dump();
  EXPECT_THAT(evening, testing::EndsWith("  Pump.2 at 20 0 0 flexible\n"
                                         "    Bolt.1 at 0 0 7\n"
                                         "    Seal.1 at 0 2 0\n"));
  // The pump itself has gained the seal but keeps its bolt at 0 0 1: the move belongs to the
  // flexible instance in the line.
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1 at 0 0 1\n  Seal.1 at 0 2 0\n");

  // The line undoes all four commands, also the one that changed the pump, and the pump then
  // redoes them all. This works only if linked documents share one history.
  for (int step = 0; step < 4; ++step) line.Undo();
  EXPECT_EQ(line.Dump(), morning);
  for (int step = 0; step < 4; ++step) pump.Redo();
  line.Save(folder);
  const KIVUnicodeString path = line.Path();
  // A new process has none of these documents in memory, so the dump must come from the files.
  // Pump.1 was deactivated and is no longer among the children, and opening alone must not mark
  // the document as changed.
  EXPECT_TRUE(InNewProcess([&] {
    const TestAssembly opened = TestAssembly::Open(path);
    EXPECT_EQ(opened.Dump(), evening);
    EXPECT_THAT(ChildNamesOf(opened.Root()), ElementsAre("Pump.2"));
    EXPECT_FALSE(opened.Document()->GetDirty());
  }));
}

TEST_F(ProductDocument, OpensWithoutAComponentSaysSoOnceAndLosesNothing) {
  const std::string whole = line.Dump();
  line.Save(folder);
  const std::string bytes = folder.Read("Pump.KIVProduct");
  for (const bool isMissing : {true, false}) {
    SCOPED_TRACE(isMissing ? "missing" : "damaged");
    CloseAllDocuments();
    // Errors of an earlier pass must not count, as the check below expects exactly one key.
    KIVISaveLoadError_var(KIVSession::GetPtrSession())->Clear();
    // Half of the content makes a damaged file; for the other case the file is then removed
    // altogether.
    folder.Write("Pump.KIVProduct", bytes.substr(0, bytes.size() / 2));
    if (isMissing) std::filesystem::remove(folder.Path() / "Pump.KIVProduct");

    const TestAssembly opened = TestAssembly::Open(line.Path());
    EXPECT_EQ(opened.Dump(),
              "Line\n  Pump.1 at 10 0 0 unresolved\n  Pump.2 at 20 0 0 unresolved\n");
    // Two instances point to the same component, yet its failure is reported once.
    EXPECT_THAT(LoadErrors(), ElementsAre(isMissing ? "ERR_2001" : "ERR_2005"));
    // Saves while both pumps are unresolved. Once the component is back, the copy must give the
    // full dump, which shows that saving kept the links and the positions.
    Must(KIVDocumentServices::SaveAs(opened.Document(), folder.File("Again.KIVProduct")));
    CloseAllDocuments();
    folder.Write("Pump.KIVProduct", bytes);
    EXPECT_EQ(TestAssembly::Open(folder.File("Again.KIVProduct")).Dump(), whole);
  }
}

/// A program that fetches the missing document opens it by the identifier that ListPointedDocuments
/// gives.
TEST_F(ProductDocument, NamesAMissingDocumentInTheFolderWhereItLiesItself) {
  line.Save(folder);
  CloseAllDocuments();
  const TemporaryFolder other;
  const KIVUnicodeString path = other.Write("Line.KIVProduct", folder.Read("Line.KIVProduct"));
  const std::string missing = folder.Read("Pump.KIVProduct");
  // The component must be gone from its first folder too, or it could still be found there.
  std::filesystem::remove(folder.Path() / "Pump.KIVProduct");
  const TestAssembly alone = TestAssembly::Open(path);
  KIVListValKIVBaseUnknown_var ids;
  Must(KIVIPointedSymbols_var(alone.Document())->ListPointedDocuments(0, ids));
  // Both instances share one document, so one identifier is expected. The list counts from 1.
  ASSERT_EQ(ids.Size(), 1);
  // The identifier names a path beside the opened file, although nothing lies there yet. The test
  // can therefore write the file to that place and open it by the same identifier.
  EXPECT_EQ(KIVIDocId_var(ids[1])->GetIdentifier(), other.File("Pump.KIVProduct"));
  other.Write("Pump.KIVProduct", missing);
  KIVDocument* fetched = nullptr;
  EXPECT_EQ(KIVDocumentServices::Open(KIVIDocId_var(ids[1]), fetched), S_OK);
  // Pump.1 has its child now, without the assembly being opened again.
  EXPECT_THAT(ChildNamesOf(alone.Find("Pump.1")), ElementsAre("Bolt.1"));
}

TEST_F(ProductDocument, StartsTheContainersOfOthersInOrderAndReportsAnErrorThatEndsIt) {
  for (const char* name : {"NuwCont", "Sticker", "KIVMechProdCont", "Unknown"}) {
    KIVCreateApplicativeContainer(line.Document(), "TestStartedCont", "KIVFeatCont", name);
  }
  auto& start = KIVSessionState<TestContainerInit::Script>().start;
  std::vector<std::string> started;
  start = [&](const KIVUnicodeString& name) { started.push_back(name.ConvertToChar()); };
  const std::string whole = line.Dump();
  line.Reopen(folder);
  // Eight starts in three rounds: all four as stored, one alone, then three in another order. The
  // container named Unknown is started in the first round only.
  EXPECT_THAT(started, ElementsAre("NuwCont", "Sticker", "KIVMechProdCont", "Unknown",  // as stored
                                   "KIVMechProdCont",  // before the synchronization
                                   "KIVMechProdCont", "Sticker", "NuwCont"));

  int starts = 0;
  start = [&](auto) {
    // The fifth start is the single one between the two longer rounds. Since the count stays at 5,
    // the error also cancels the three starts that would follow, while the document still opens
    // whole.
    if (++starts == 5) KIVInputError("broken", "test").raise();
  };
  line.Reopen(folder);
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  ASSERT_EQ(reporter->GetCount(), 1);
  EXPECT_EQ(reporter->GetError(1)->GetMsgId(), "broken");
  EXPECT_EQ(starts, 5);
  EXPECT_EQ(line.Dump(), whole);
}

TEST_F(ProductDocument, TheListenerHoldsSeveralOpensTogetherAsOne) {
  const TestAssembly other("Other");
  other.Save(folder);
  line.Save(folder);
  CloseAllDocuments();
  KIVEventSubscriber subscriber;
  int ends = 0;
  AddCallback(&subscriber, KIVSession::GetPtrSession(), KIVSession::END_OPEN,
              [&](auto...) { ++ends; });

  KIVPrdDocListener* const listener = KIVPrdGetDocListener(1);
  listener->AddCBOnStartOpen();
  // This pair encloses no open, so it must not send an END_OPEN of its own. The next call starts
  // the bracket that holds both opens, and its end sends the one event.
  listener->RemoveCBOnStartOpen();
  listener->AddCBOnStartOpen();
  TestAssembly::Open(line.Path());
  TestAssembly::Open(other.Path());
  EXPECT_EQ(ends, 0);
  listener->RemoveCBOnStartOpen();
  EXPECT_EQ(ends, 1);
}

TEST_F(ProductDocument, TheListenerLinksADocumentThatArrivesLater) {
  line.Save(folder);
  CloseAllDocuments();
  // Hides the component while the line opens, so that its link stays unresolved until the file is
  // opened by itself.
  std::filesystem::rename(folder.Path() / "Pump.KIVProduct", folder.Path() / "away");
  const TestAssembly opened = TestAssembly::Open(line.Path());

  std::filesystem::rename(folder.Path() / "away", folder.Path() / "Pump.KIVProduct");
  const TestAssembly late = TestAssembly::Open(pump.Path());
  EXPECT_TRUE(opened.Document()->IsDocForUndo(late.Document()));
  EXPECT_EQ(opened.Find("Pump.2/Bolt.1")->GetPartNumber(), "Bolt");
}

TEST_F(ProductDocument, TheListenerGoesOnAfterAnErrorInAView) {
  line.Add(line.Root(), TestAssembly("Valve"));
  line.Save(folder);
  CloseAllDocuments();
  // Renames both components by changing their endings: the first call turns Pump.KIVProduct into
  // Pump, the second turns it back.
  const auto move = [&](const char* from, const char* to) {
    for (const std::string name : {"Pump", "Valve"}) {
      std::filesystem::rename(folder.Path() / (name + from), folder.Path() / (name + to));
    }
  };
  move(".KIVProduct", "");
  const TestAssembly opened = TestAssembly::Open(line.Path());
  move("", ".KIVProduct");

  const ShownRoot shown(opened.Root());
  KIVEventSubscriber view;
  KIVNotificationDispatcher* const events = KIVIModelEvents_var(opened.Root())->GetDispatcher();
  // This view fails at each event it receives. With two late documents, the second shows that the
  // listener still links after an error at the first.
  AddCallback(&view, events, events->GetConnexion(),
              [](auto...) { KIVInputError("broken", "test").raise(); });
  for (const char* const name : {"Pump.KIVProduct", "Valve.KIVProduct"}) {
    const TestAssembly late = TestAssembly::Open(folder.File(name));
    EXPECT_TRUE(opened.Document()->IsDocForUndo(late.Document())) << name;
  }
}

TEST_F(ProductDocument, AnUndoTellsTheViewsOfWhatItShowsAgainAndNotOfItsNamesake) {
  KIVVisPropertiesValues hidden;
  hidden.SetShowAttr(KIVHidden);
  const KIVIProduct_var one = line.Find("Pump.1/Bolt.1"), namesake = line.Find("Pump.2/Bolt.1");
  application.Do([&] {
    Must(KIVIVisProperties_var(one)->SetPropertiesAtt(hidden, KIVVisShow, KIVVisGlobal));
    Place(namesake, 1, 1, 1);
  });
  // The logs are created after the command, so they hold what the undo sends and not what the
  // command itself sent.
  const NotificationLog ofOne(one), ofNamesake(namesake);
  line.Undo();
  const auto toldOfShow = testing::Contains(testing::StartsWith("KIVModifyShowAttribut"));
  EXPECT_THAT(ofOne.Lines(), toldOfShow);
  // The undo also moves the namesake back, so its log may have other lines. Only the news about
  // showing must be absent.
  EXPECT_THAT(ofNamesake.Lines(), testing::Not(toldOfShow));
}

TEST_F(ProductDocument, HasOneEditorUntilThatIsClosed) {
  // Asking twice gives the same editor; after Close the document answers with a different one.
  const KIVIEditor_var document = line.Document();
  const KIVFrmEditor_var first = document->GetEditor();
  EXPECT_TRUE(first == document->GetEditor());
  first->Close();
  EXPECT_FALSE(first == document->GetEditor());
}

}  // namespace
