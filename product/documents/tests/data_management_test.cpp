/*
 * Tests what products tell a data-management side and take from it: lists of documents, link
 * paths, edits and saves in their order, failures in the middle of a command, and documents handed
 * over as bytes. The classes at the top play that other side. The product code reaches them
 * through their ties, and they answer from a list or counter that a test sets first. All tests but
 * the last start from one small assembly, a bolt in a pump in a line.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/exchange/KIVDataManagementHooks.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/documents/KIVPLMLinksServices.h"
#include "product/documents/KIVPSLoqBlobData.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdAppFactory.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdLists.h"
#include "product/testing/ForbiddenCommand.h"
#include "product/testing/TestAssembly.h"

/// A data-management side that manages every document in `ids`.
class TestPDMServices final : public KIVIPDMServices {
  KIV_CLASS(TestPDMServices)

 public:
  // Needs a type of its own, since KIVSessionState finds its value by type.
  struct Managed {
    KIVListValKIVBaseUnknown_var ids;
  };
  static KIVListValKIVBaseUnknown_var& Ids() { return KIVSessionState<Managed>().ids; }

  HRESULT ListDocuments(KIVDocument*, KIVListValKIVBaseUnknown_var& ids, const char*) override {
    ids = Ids();
    // An empty list stands for a side that manages nothing. The first test expects Compute to fail
    // with this same code.
    return ids.IsEmpty() ? E_UNEXPECTED : S_OK;
  }
  HRESULT AreSame(KIVIDocId* a, KIVIDocId* b) override {
    // Compares identifiers, not pointers, so two id objects for one document count as the same.
    return a->GetIdentifier() == b->GetIdentifier() ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(TestPDMServices, KIVBaseUnknown, KIVCodeExtension, "PDMServices")
KIV_TIE(KIVIPDMServices, TestPDMServices)

/// Another application's feature. It has itself and the last managed document saved with a product.
class TestIntegration final : public KIVIPDMDocumentIntegration1 {
  KIV_CLASS(TestIntegration)

 public:
  HRESULT Compute() override { return S_OK; }
  HRESULT GetDocumentCount(int& count) override { return GetObjectCount(count); }
  HRESULT GetDocument(int, KIVUnicodeString& name, KIVIDocId*& id) override {
    name = "Drawing";
    // Lists count from 1, so the index Size() gives the last entry, and the list must not be
    // empty. Detach leaves the reference to the caller.
    id = KIVIDocId_var(TestPDMServices::Ids()[TestPDMServices::Ids().Size()]).Detach();
    return S_OK;
  }
  HRESULT GetDocumentTime(int, KIVTime& time) override {
    // A recognizable value: the test looks for 77 to see that the time came from this feature.
    time = KIVTime(77);
    return S_OK;
  }
  HRESULT GetObjectCount(int& count) override {
    count = 1;
    return S_OK;
  }
  HRESULT GetObject(int, KIVUnicodeString& name, KIVBaseUnknown*& object) override {
    name = "Note";
    object = KIVBaseUnknown_var(this).Detach();
    return S_OK;
  }
};

KIV_DEFINE_CLASS(TestIntegration, KIVBaseUnknown, KIVCodeExtension, "ASMWINDOW")
KIV_TIE(KIVIPDMDocumentIntegration1, TestIntegration)

/// Counts the saves, while a test has set `saves`.
class TestCheckIn final : public KIVIDocPersistencyExits {
  KIV_CLASS(TestCheckIn)

 public:
  // Points at a counter of the running test. ExecuteAfterSave writes through it without a check
  // and relies on IsCheckedIn, which withholds the interface while this is null.
  static inline int* saves = nullptr;

  HRESULT ExecuteBeforeLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteAfterLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteBeforeSave(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteAfterSave(KIVDocument*) override { return ++*saves, S_OK; }
};

// The condition of the tie below. Products and parts have these exits only while a counter is set,
// so the other tests save without them.
int IsCheckedIn(KIVBaseUnknown*) { return TestCheckIn::saves != nullptr; }

KIV_DEFINE_CLASS(TestCheckIn, KIVBaseUnknown, KIVCodeExtension, "KIVProduct", "KIVPart")
KIV_TIE_IF(KIVIDocPersistencyExits, TestCheckIn, IsCheckedIn)

namespace {

using testing::ElementsAre;

// Puts Pump.1 at x = 10 in the line and Bolt.1 at z = 5 in the pump. Tests rely on these names and
// places.
struct DataManagement : testing::Test {
  DataManagement() {
    Place(pump.Add(pump.Root(), bolt), 0, 0, 5);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
  }

  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(box, name);
  }

  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  // Has to stay below `bolt`: members are initialized in the order of their declaration, and this
  // one is made from it.
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
};

TEST_F(DataManagement, ListsEachDocumentOnceWithThoseOfApplicationsFirst) {
  // Without the setting, the document does not offer the interface at all, and the handle is null.
  EXPECT_FALSE(KIVIPDMDocumentIntegration1_var(line.Document()));
  const ScopedEnv on("CrossDocLink", "1");
  const KIVIPDMDocumentIntegration1_var integration(line.Document());
  int count = 0;
  EXPECT_EQ(integration->Compute(), E_UNEXPECTED);
  EXPECT_EQ(integration->GetDocumentCount(count), E_FAIL);

  TestPDMServices::Ids() = {pump.Document()->GetDocId(), bolt.Document()->GetDocId()};
  const KIVISpecObject_var note =
      KIVOsmSUHandler("ASMWINDOW", "", "ProductModel.feat").Instanciate("", line.Container());
  Must(integration->Compute());
  // The second call must replace the first result, not add to it, or the count below would be too
  // high.
  Must(integration->Compute());
  Must(integration->GetDocumentCount(count));
  // The bolt comes from the feature and from the managed list, but is counted once. With the pump,
  // that makes two.
  EXPECT_EQ(count, 2);

  KIVUnicodeString name;
  KIVIDocId_var id;
  KIVTime time;
  Must(integration->GetDocument(0, name, id.Out()));
  Must(integration->GetDocumentTime(0, time));
  // Index 0 is the bolt, the last managed document, with the name and time that the feature gave
  // it.
  EXPECT_TRUE(name == "Drawing" && id == TestPDMServices::Ids()[2] && time == KIVTime(77));
  Must(integration->GetDocument(1, name, id.Out()));
  // The pump comes from the managed list alone, so it has no name, and asking for its time fails.
  EXPECT_TRUE(name == "" && id == TestPDMServices::Ids()[1]);
  EXPECT_EQ(integration->GetDocumentTime(1, time), E_FAIL);
  // Documents count from 0 here, unlike the entries of lists, so 2 is the first index past the
  // end.
  EXPECT_EQ(integration->GetDocument(2, name, id.Out()), E_INVALIDARG);
  KIVBaseUnknown_var object;
  Must(integration->GetObject(0, name, object.Out()));
  EXPECT_TRUE(name == "Note" && object == note);
}

TEST_F(DataManagement, ReadsTheLogicalPathOfALink) {
  KIVISpecAttrAccess_var link;
  Must(KIVInstantiate<KIVIPrdAppFactory>("KIVPrdAppFactory")
           ->CreatePLMPrdLink(line.Container(), link));
  const KIVIPDMLogicalPath_var path(link);
  KIVListValKIVBaseUnknown_var objects;
  KIVRawCollint stamps;
  int status = -1;
  // A link without a target is no error: it has an empty path.
  EXPECT_EQ(path->GetLogicalPath(objects, stamps, status), S_OK);
  EXPECT_TRUE(objects.IsEmpty());

  KIVUnicodeString name = "Head";
  const KIVIConnector_var head = bolt.Root()->AddConnector(Face("Face.1"), nullptr);
  ASSERT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->Publish(name, head), 1);
  Must(KIVIPrdLink_var(link)->SetValue(KIVIPrdObjectPublisher_var(line.Find("Pump.1/Bolt.1")),
                                       name));
  KIVISpecUpdate_var(link)->Update(nullptr);
  EXPECT_EQ(path->GetLogicalPath(objects, stamps, status), S_OK);
  // The path runs from the outside in: the pump in the line, the bolt in the pump, then the
  // published connector.
  ASSERT_EQ(objects.Size(), 3);
  EXPECT_TRUE(objects[1] == line.Find("Pump.1"));
  EXPECT_TRUE(objects[2] == pump.Find("Bolt.1"));  // in the reference of the rigid pump
  EXPECT_TRUE(objects[3] == head);
  EXPECT_EQ(status, 0);

  // Now the link points at a product and not at a publication. The path must shrink to that one
  // entry, with nothing left from before.
  Must(KIVIPrdLink_var(link)->SetProductValue(line.Find("Pump.1")));
  KIVISpecUpdate_var(link)->Update(nullptr);
  EXPECT_EQ(path->GetLogicalPath(objects, stamps, status), S_OK);
  ASSERT_EQ(objects.Size(), 1);
  EXPECT_TRUE(objects[1] == line.Find("Pump.1"));
  KIVRawCollint known;
  Must(KIVIPrsLateDependencies_var(link)->GetKnownDependenciesStamps(known));
  EXPECT_EQ(stamps.Size(), known.Size() - 1);  // without that of the instance pointed at
}

TEST_F(DataManagement, CarriesAVirtualLinkOverAsText) {
  // Each connection is also entered in the list of the line's discipline, so both belong to the
  // same assembly and differ only in how they get their connector.
  const auto newConnection = [&]() -> KIVIConnection_var {
    const KIVISpecObject_var made =
        KIVIAsmPiecesFactory_var(line.Container())->CreateConnection("Contact");
    const KIVISpecAttrAccess_var discipline = line.Root()->GetDiscipline("ASMGEOMETRY", 1);
    Must(discipline->AppendSpecObject(discipline->GetAttrKey("_hasConnections"), made));
    return made;
  };
  const KIVIConnection_var original = newConnection(), rebuilt = newConnection();
  KIVIConnector_var connector;
  Must(KIVIPrdVConnectors_var(line.Find("Pump.1/Bolt.1"))
           ->RetrieveConnector(connector.Out(), Face("Face.1"), 4));
  KIVUnicodeString text;
  // The connector is not in the connection yet, so there is no text to read. The text that is
  // still empty is then refused as input.
  EXPECT_EQ(KIVPLMLinksServices::GetVirtualLinkString(original, connector, text), E_FAIL);
  EXPECT_EQ(KIVPLMLinksServices::SetVirtualLinkString(rebuilt, "First", text), E_INVALIDARG);

  original->AddConnector(connector, "First");
  Must(KIVPLMLinksServices::GetVirtualLinkString(original, connector, text));
  Must(KIVPLMLinksServices::SetVirtualLinkString(rebuilt, "First", text));
  // Setting the same text again must not add a second entry to the families.
  Must(KIVPLMLinksServices::SetVirtualLinkString(rebuilt, "First", text));
  EXPECT_EQ(TakeList(rebuilt->ListFamilies()), KIVListValKIVUnicodeString{"First"});
  Must(KIVIAProduct_var(line.Find("Pump.1"))->SetName("Main"));  // before the text was resolved
  // The text was made while the component was called Pump.1. It still leads to the connector, so
  // it must not depend on that name.
  EXPECT_EQ(TakeList(rebuilt->ListConnectors(nullptr)).Locate(connector), 1);
}

TEST_F(DataManagement, ForbidsToRenameAComponentButNotToNameANewOne) {
  const ForbiddenCommand noRename("Rename");
  // The new component has to receive the name Pump.2 although the command to rename is forbidden.
  line.Add(line.Root(), pump);
  EXPECT_EQ(line.Find("Pump.2")->SetPrdInstanceName("Spare"), E_FAIL);
  // Shows that the stored names are right too, and that the refused name did not reach the file.
  line.Reopen(folder);
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Pump.1", "Pump.2"));
}

TEST_F(DataManagement, HearsOfNewExtensionsButItsOwn) {
  RecordingDataManager manager;
  const KIVIExtendable_var root(line.Root());
  // Succeeds like the one for Views below, but belongs to the data-management side itself, so it
  // must not be reported.
  Must(root->ActivateExtension("ASMVIEW@ProductModel.feat", "PDMData", 1));
  EXPECT_EQ(root->ActivateExtension("Unknown@ProductModel.feat", "Views", 1), E_FAIL);
  Must(root->ActivateExtension("ASMVIEW@ProductModel.feat", "Views", 1));
  Must(root->ActivateExtension("ASMVIEW@ProductModel.feat", "Views", 0));
  // Four calls leave one line: PDMData is passed over, the unknown type fails, and the last call
  // on Views makes no new extension.
  EXPECT_THAT(manager.TakeLines(),
              ElementsAre("modification 12 Line Views.ASMVIEW@ProductModel.feat"));
}

TEST_F(DataManagement, HearsOfEachEditInItsOrder) {
  RecordingDataManager manager;
  // Runs the edit as one command and gives a line for each report: the name, then the kind of a
  // modification or else the operation. Names are read after the command, so a renamed component
  // appears under its new name.
  const auto logOf = [&](const std::function<void()>& edit) {
    application.Do(edit);
    std::vector<std::string> lines;
    for (const auto& entry : manager.Take()) {
      const bool hasKind = entry.operation == "modification";
      lines.push_back(NameOf(KIVIProduct_var(entry.object)) + " " +
                      (hasKind ? std::to_string(entry.kind) : entry.operation));
    }
    return lines;
  };
  // Lives outside the edits, because the later ones work on the component that the first one
  // makes.
  KIVIProduct_var valve;
  EXPECT_THAT(logOf([&] { valve = line.Add(line.Root(), "Valve"); }),
              ElementsAre("Valve creation", "Valve.1 creation", "Valve.1 0"));
  EXPECT_THAT(logOf([&] { Place(valve, 1, 0, 0); }), ElementsAre("Valve.1 7"));
  EXPECT_THAT(logOf([&] { Must(KIVIPrdProperties_var(valve)->SetInstanceName("Inlet")); }),
              ElementsAre("Inlet 0"));
  EXPECT_THAT(logOf([&] { pump.Add(pump.Root(), bolt); }),
              ElementsAre("Bolt.2 creation", "Bolt.2 0"));
  // The pump has two bolts by now, so its new instance brings two components along. They are
  // reported between the creation of Pump.2 and its modification, the later bolt first.
  EXPECT_THAT(logOf([&] {
                KIVIContainer_var container;
                KIVListValKIVBaseUnknown_var* added = nullptr;
                Must(line.Root()->AddProducts({pump.Root()}, container, added));
                (void)TakeList(added);
              }),
              ElementsAre("Pump.2 creation", "Bolt.2 creation", "Bolt.1 creation", "Pump.2 0"));

  // Fetched while the instance is still in the assembly, to be compared after the removal.
  const KIVIProduct_var reference = valve->GetReferenceProduct();
  application.Do([&] { TestAssembly::Remove(valve); });
  std::vector<KIVIProduct_var> removed;
  for (const auto& entry : manager.Take()) {
    EXPECT_EQ(entry.operation, "removal");
    removed.emplace_back(entry.object);
  }
  // The instance is reported twice, then its reference, which goes as well because this was its
  // only instance.
  EXPECT_THAT(removed, ElementsAre(valve, valve, reference));
}

TEST_F(DataManagement, HearsOfSavesThatKeepTheFormerNamesForClosedAssemblies) {
  int saves = 0;
  // The former pointer comes back at the end of the test, so that it does not outlive the local
  // counter.
  const KIVScopedValue checkIn(TestCheckIn::saves, &saves);
  application.Do([&] {
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link"))
             ->SetProductValue(line.Find("Pump.1/Bolt.1")));
  });
  line.Save(folder);
  // One save each for the line, the pump and the bolt.
  EXPECT_EQ(saves, 3);
  CloseAllDocuments();
  TestAssembly::Open(pump.Path());
  // The line is closed during the renaming and not saved after it, so its file still holds the
  // link as made for Bolt.1.
  Must(KIVIAProduct_var(pump.Find("Bolt.1"))->SetName("Inlet"));
  Must(KIVDocumentServices::Save(pump.Document()));
  CloseAllDocuments();

  TestAssembly::Open(line.Path());
  const KIVIPrdLink_var link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  KIVIProduct_var target;
  Must(link->ResolveProduct(target.Out()));
  // The link must find the component under its new name, although the line never heard of the
  // change.
  EXPECT_EQ(target, line.Find("Pump.1/Inlet"));
}

TEST_F(DataManagement, ThatIsUnreachableForAMomentHasTheCommandTakenBack) {
  const TestPart screw("Screw");
  line.Save(folder);
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  const std::string before = line.Dump();
  RecordingDataManager vault;
  // Each command runs several times, so it looks up its components by name on every run and keeps
  // nothing from the last.
  const std::function<void()> commands[] = {
      [&] {
        KIVIAProduct_var successor;
        Must(KIVIAProducts_var(pump.Root())
                 ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")),
                                  KIVIAProduct_var(screw.Root()), 0, successor.Out()));
      },
      [&] {
        KIVListValKIVBaseUnknown_var pasted;
        Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
      }};
  for (const auto& command : commands) {
    vault.persistencyModes[line.Document()] = vault.persistencyModes[pump.Document()] = 1;
    int questions = 0;
    // Round n makes the nth question to the manager fail. If a command asks five, rounds 1 to 5
    // fail and have to leave no trace, and round 6 succeeds and ends the loop.
    for (bool isOver = false; !isOver; ++questions) {
      SCOPED_TRACE(questions + 1);
      vault.failsAt = questions + 1;
      const HRESULT result = application.Transaction(command);
      // A value that is still positive means that the failure was not reached, so this run must
      // have succeeded.
      isOver = vault.failsAt > 0;
      // Switched off before the undo and the comparison, which are not meant to fail.
      vault.failsAt = 0;
      EXPECT_EQ(SUCCEEDED(result), isOver);
      // Takes back the one run that succeeded, so that the next command starts from the same
      // assembly.
      if (isOver) line.Undo();
      EXPECT_EQ(line.Dump(), before);
    }
    // The count includes the round that succeeded, so more than 3 means that at least three
    // failures were tried. Otherwise the test could pass with a manager that is hardly asked.
    EXPECT_GT(questions, 3);
  }
}

TEST_F(DataManagement, KnowsAProductByAnIdentifierThatOutlastsTheSession) {
  const auto identify = [](const KIVIPDMPublication_var& product) {
    _SEQUENCE_octet identifier;
    KIVTime time;
    Must(product->GetIdentifier(identifier, time));
    return identifier;
  };
  const _SEQUENCE_octet ofPump = identify(line.Find("Pump.1"));
  // Without this check, an identifier that is the same for all products would pass the comparison
  // below.
  EXPECT_FALSE(ofPump == identify(line.Root()));
  line.Reopen(folder);
  EXPECT_TRUE(ofPump == identify(line.Find("Pump.1")));
}

TEST_F(DataManagement, RefusesAComponentMovedInAFlexibleAssembly) {
  RecordingDataManager manager;
  manager.persistencyModes[line.Document()] = 2;  // stored by the host
  const KIVIPDMSavePSExit_var component(line.Find("Pump.1/Bolt.1"));
  // In a rigid pump, the bolt would have no place of its own in the line that could differ from
  // the one in the pump's reference.
  KIVIBlockMovable_var(line.Find("Pump.1"))->MakeSoftAssembly(nullptr);

  KIVPrdServices::UseFlexible = 1;
  EXPECT_EQ(component->CheckFlexibility(), S_OK);  // the place of the pump does not count
  // The bolt goes from z = 5 to z = 6, away from its place in the reference, and this is what gets
  // refused.
  Place(component, 0, 0, 6);
  EXPECT_EQ(ErrorKeyOf(component->CheckFlexibility()), "ProductERR_1002");
  // Puts the shared setting back and shows that the same moved bolt is accepted while it is off.
  KIVPrdServices::UseFlexible = 0;
  EXPECT_EQ(component->CheckFlexibility(), S_OK);
}

// Makes a new blob for each call, so that nothing carries over between calls except files and open
// documents. In mode 0, `bytes` is the content and `name` the wanted path without its ending. In
// mode 1, `bytes` is the path of a file, and `name` returns where it is then.
KIVDocument* Build(const std::string& bytes, const char* type, KIVUnicodeString& name, int mode) {
  return KIVPSLoqBlobData(bytes.data(), int(bytes.size()), type).BuildDocument(name, mode);
}

TEST_F(DataManagement, HandsADocumentOverAsBytesOrAsAPath) {
  bolt.Save(folder);
  CloseAllDocuments();
  const std::string bytes = folder.Read("Bolt.KIVPart");

  KIVUnicodeString name = folder.File("Handed");
  // The type becomes the ending of the file name, so one that contains a path is refused, and no
  // file is written.
  EXPECT_FALSE(Build(bytes, "x/../Escaped.KIVPart", name, 0));
  EXPECT_FALSE(folder.Has("Escaped.KIVPart"));
  EXPECT_FALSE(Build("", "KIVPart", name, 0));
  // Content that is cut off gives no document, just like empty content above.
  EXPECT_FALSE(Build(bytes.substr(0, bytes.size() / 2), "KIVPart", name, 0));
  const KIVDocument* document = Build(bytes, "KIVPart", name, 0);
  ASSERT_TRUE(document);
  EXPECT_EQ(document->StorageName(), name + ".KIVPart");
  // The same content under the same name gives back the open document, not a second one.
  EXPECT_EQ(Build(bytes, "KIVPart", name, 0), document);
  EXPECT_FALSE(Build(bytes + "newer", "KIVPart", name, 0));  // The open document would hide it.
  // The refused bytes must not have reached the file either.
  EXPECT_EQ(folder.Read("Handed.KIVPart"), bytes);
  CloseAllDocuments();

  // The folder of this path does not exist, so the bytes cannot be written.
  name = folder.File("Nowhere") + "/Handed";
  EXPECT_FALSE(Build(bytes, "KIVPart", name, 0));

  // The file holds a part but ends like a product. With the type KIVPart it is renamed to
  // a-.KIVPart, and `name` tells the new path.
  const std::string path = folder.Write("a-.kivproduct", bytes).ConvertToChar();
  EXPECT_TRUE(Build(path, "KIVPart", name, 1));
  EXPECT_EQ(name, folder.File("a-.KIVPart"));
  EXPECT_FALSE(Build(path, "KIVPart", name, 1));  // The file was renamed.
  // Hands over the same file a second time, under the old name. It must be accepted and disappear
  // again, although its target exists already.
  folder.Write("a-.kivproduct", bytes);
  EXPECT_TRUE(Build(path, "KIVPart", name, 1)) << "the same again, while it is open";
  EXPECT_FALSE(folder.Has("a-.kivproduct"));

  folder.Write("a-.kivproduct", bytes + "newer");
  EXPECT_FALSE(Build(path, "KIVPart", name, 1));  // The open document would hide it.
  EXPECT_EQ(folder.Read("a-.KIVPart"), bytes);
}

TEST(ComponentsByLink, OfAPartThatIsAwayHaveTheirOwnNamesAlsoWhereRenamingIsForbidden) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const TestPart bolt("Bolt");
  bolt.Save(folder);
  // The link is taken while the part is in session. After the removal below, it is all that the
  // instances are made from.
  const _SEQUENCE_octet link = KIVILinkableObject_var(bolt.Root())->GetName_B(0);
  Must(KIVDocumentServices::Remove(bolt.Document()));
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);

  const ForbiddenCommand noRename("Rename");
  // A name that is taken gets a number, so the second Left becomes Left.1. An empty name gives one
  // made from the part: Bolt.1, then Bolt.2. All four have to be set although renaming is
  // forbidden.
  for (const char* const wanted : {"Left", "Left", "", ""}) {
    KIVIProduct_var instance;
    Must(KIVPrdServices::CreatePartInstanceByLink(line.Root(), link, wanted, instance));
  }
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Left", "Left.1", "Bolt.1", "Bolt.2"));
}

}  // namespace
