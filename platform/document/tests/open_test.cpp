/*
 * These tests create, open, unload and remove documents through Services and then check the error
 * code, the documents left in the session and the order of events. The fixture lets session
 * notifications and the documents' own steps go into one list, Observed().calls, so that their
 * relative order can be compared. A test that must read from a file saves its documents first and
 * empties the session with KIVResetSession, because a document still in the session would be
 * handed back without loading. Lifetime is the same fixture under a second name, for the tests
 * about what keeps a document in the session.
 */
#include <malloc.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVSession.h"
#include "platform/document/tests/DocumentTest.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSlabs.h"
#include "platform/system/KIVTime.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Events are recorded just in tests that call Listen. The others find nothing but the documents'
// own entries in Observed().calls.
class Opening : public DocumentTest {
 protected:
  /// Notes the session's events among the calls of the documents.
  void Listen() {
    // One callback serves all three events, because Tell recognises a notification by its class
    // and not by the event name.
    for (const char* event : {KIVSession::START_OPEN, KIVSession::END_OPEN, KIVSession::UNLOAD}) {
      AddCallback(&listener, KIVSession::GetPtrSession(), event,
                  [](const char*, void*, KIVNotification* notification, void*, int) {
                    Observed().calls.push_back(Tell(notification));
                  });
    }
  }

  // Each handle made from the notification is null unless the object has that class, so the tests
  // for the classes act as a switch. An open that brought in Line, Pump and Bolt gives "END Line
  // Pump Bolt", and one that brought in nothing gives just "END".
  static std::string Tell(KIVNotification* notification) {
    if (const KIVEndOpenNotification_var end = notification) {
      std::string text = "END";
      for (const std::string& name : NamesOf(end->GetOpenedDocList())) text += " " + name;
      return text;
    }
    if (const KIVBeginDocUnloadNotif_var begin = notification) {
      return "UNLOAD " + std::to_string(begin->GetDocToUnloadHTabOnAddr()->Size());
    }
    // START is what remains when no class matches. A further event added to Listen would therefore
    // be recorded as START until it gets its own branch here.
    const KIVEndDocUnloadNotif_var end = notification;
    return !end ? "START" : end->UnloadFailed() ? "FAILED" : "UNLOADED";
  }

  // Looks only among the open documents and never loads one, so null means that the document is
  // not in the session.
  KIVDocument* Find(const std::string& name) {
    return Services::GetDocumentInSession(PathOf(name));
  }

  // AddCallback gets the address of this subscriber, so it belongs to the fixture and not to
  // Listen, which has returned before the events come.
  KIVEventSubscriber listener;
};
using Lifetime = Opening;

TEST_F(Opening, NewDocumentsComeWithTheirRoots) {
  // The part number comes from the file name without its folder and its last suffix:
  // "/some/where/Pump.v2.KIVProduct" gives "Pump.v2". Without a name, the document gets
  // "Product1". The short type names lead to the same classes as the long ones.
  const struct {
    const char *type, *name, *lateType, *partNumber;
    int fromPart;
  } cases[] = {{"Product", "", "KIVProduct", "Product1", 0},
               {"KIVProduct", "/some/where/Pump.v2.KIVProduct", "KIVProduct", "Pump.v2", 0},
               {"Part", "Bolt.KIVPart", "KIVPart", "Bolt", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.partNumber);
    KIVDocument* document = nullptr;
    ASSERT_EQ(Services::New(c.type, document, c.name), S_OK);
    EXPECT_STREQ(document->IsA(), c.lateType);
    EXPECT_EQ(document->StorageName(), c.name);
    // A new document counts as changed from the start, since no file holds it yet.
    EXPECT_TRUE(document->GetDirty() && !document->IsSaved());

    const KIVISpecObject_var root = RootOf(document);
    const KIVISpecAttrAccess_var access(root);
    EXPECT_EQ(access->GetString(access->GetAttrKey("_PartNumber")), c.partNumber);
    EXPECT_EQ(root->GetStartUp(), root);
    const KIVIProperty_var properties(root);
    properties->delete_all_properties();  // as a program clears what it has noted there
    // The mark must survive the clearing above, which removes what programs have added.
    EXPECT_TRUE(properties->is_property_defined("IsRoot")) << "no later open would find the root";
    EXPECT_EQ(properties->is_property_defined("FromKIVPart"), c.fromPart);
    EXPECT_EQ(KIVILinkableObject_var(root)->GetDocument(), document);
  }

  KIVDocument* refused = nullptr;
  // Some of these names resemble real types, but New answers all of them alike, down to the empty
  // one.
  for (const char* type : {"cgr", "KIVSpecClip", "KIVDocument", "KIVProdCont", "Unknown", ""}) {
    EXPECT_EQ(LastError(Services::New(type, refused)), "ERR_2017") << type;
  }
  // This is the file name of the second case spelled with a detour, so names have to be brought to
  // one form before they are compared.
  const char* const taken = "/some/where/../where/Pump.v2.KIVProduct";
  EXPECT_EQ(LastError(Services::New("KIVProduct", refused, taken)), "ERR_2018");
  // The three documents of the table are still open, and no refused call has added one.
  EXPECT_EQ(InSession().size(), 3u);
}

TEST_F(Opening, ADocumentIsFoundInAnotherLetterCaseUnlessAFileHasThatName) {
  KIVDocument* const pump = New("Pump");
  SaveAs(pump, "Pump");
  EXPECT_EQ(Find("pump"), pump);
  // From here on "pump" means this file, which is not open, so the lookup may no longer fall back
  // to Pump. "PUMP" has no file of its own and still does. The test needs a file system that tells
  // letter cases apart.
  folder.Write("pump.Test", "another one");
  EXPECT_EQ(Find("pump"), nullptr);
  EXPECT_EQ(Find("PUMP"), pump);
}

TEST_F(Opening, NestedOpensShareOneEnd) {
  SaveLinePumpBolt();
  Listen();
  KIVDocument* const line = Open("Line");
  // A document is loaded and started before its links are followed, so Line has started when Pump
  // begins to load. The two inner opens send no START or END of their own, and the single END
  // names all three in the order of loading.
  EXPECT_THAT(Observed().calls, ElementsAre("START", "load Line", "loaded Line", "start Line",
                                            "load Pump", "loaded Pump", "start Pump", "load Bolt",
                                            "loaded Bolt", "start Bolt", "END Line Pump Bolt"));
  EXPECT_EQ(TextOf(PartOf(PartOf(RootOf(line)))), "M8");
  EXPECT_THAT(NamesOf(line->IsPointingAt()), ElementsAre("Pump"));
  EXPECT_THAT(NamesOf(Find("Bolt")->IsPointedBy()), ElementsAre("Pump"));

  // However it is spelled, a file is open once.
  Observed().calls.clear();
  // Through this link the same file has a second path, which a comparison of the spelled names
  // alone would take for another file.
  std::filesystem::create_directory_symlink(folder.Path(), folder.Path() / "alias");
  // The relative paths below are resolved against the working folder, so it has to be the test's
  // folder while they are opened.
  const ScopedWorkingFolder working(folder.Path());
  for (const char* path : {"Line.Test", "./alias/Line.Test", "alias\\Line.Test"}) {
    KIVDocument* again = nullptr;
    // S_FALSE tells that the document was open already. The caller still gets it, and no event is
    // sent.
    EXPECT_EQ(Services::Open(path, again), S_FALSE) << path;
    EXPECT_EQ(again, line);
  }
  EXPECT_EQ(Find("LINE"), line);
  EXPECT_THAT(Observed().calls, IsEmpty());
}

TEST_F(Opening, ASubscriberThatThrowsAtItsEndDoesNotChangeIt) {
  SaveAs(New("A"), "A");
  KIVResetSession();
  // A thrown string is no std::exception, so just a handler for everything can stop it.
  AddCallback(&listener, KIVSession::GetPtrSession(), KIVSession::END_OPEN,
              [](auto...) { throw "no exception class"; });
  KIVDocument* document = nullptr;
  EXPECT_EQ(Services::Open(PathOf("A"), document), S_OK);
  EXPECT_EQ(InSession().size(), 1u);
}

TEST_F(Opening, AHeldOpenEndsOnce) {
  SaveAs(New("A"), "A");
  SaveAs(New("B"), "B");
  KIVResetSession();
  Listen();

  // Until the matching KIVEndOpen, the two opens below join this one and do not end by themselves.
  KIVStartOpen();
  KIVDocument* const a = Open("A");
  Open("B");
  EXPECT_EQ(KIVIsOpenStarted(), S_OK);
  // A has been loaded, but it is not ready before the outer open has ended.
  EXPECT_FALSE(a->IsReadyForSynchronize());
  KIVEndOpen();
  KIVEndOpen();  // one too many

  EXPECT_TRUE(a->IsReadyForSynchronize());
  EXPECT_EQ(std::ranges::count(Observed().calls, "START"), 1);
  // Both documents are in one list although two calls opened them, and the surplus KIVEndOpen has
  // added no entry after it.
  EXPECT_EQ(Observed().calls.back(), "END A B");
}

TEST_F(Opening, WhatAStartUpWritesIsNoChangeAndNoStep) {
  // The clock stands still. A real change within the same second would move the document's time on
  // to 1001, so the 1000 expected below shows that the start-up did not count as one.
  KIVSetClock([] { return 1000; });
  SaveAs(New("A"), "A");
  KIVResetSession();

  KIVApplication application("test");
  Observed().onStartUp = [](KIVDocument& document) { SetText(RootOf(&document), "upgraded"); };
  KIVDocument* a = nullptr;
  // The open runs inside a transaction because that is where changes would normally become a step
  // to undo.
  ASSERT_EQ(application.Transaction([&] { a = Open("A"); }), S_OK);

  KIVTime time;
  ASSERT_EQ(a->GetTimeStamp(time), S_OK);
  EXPECT_EQ(time.GetTimeInSeconds(), 1000);
  EXPECT_FALSE(a->GetDirty());
  // S_FALSE means that there was no step to take back, and the text written by the start-up stays.
  EXPECT_EQ(a->Undo(), S_FALSE);
  EXPECT_EQ(TextOf(RootOf(a)), "upgraded");
}

TEST_F(Opening, AStartUpThatThrowsLeavesNothingBehind) {
  SaveLinePumpBolt();
  // Bolt is open on its own before the failures, so it has to survive them while all that came
  // with Line goes.
  Open("Bolt");
  Listen();
  // An error that is raised keeps its own name, whereas a failed assertion and a lack of memory
  // are turned into fixed codes.
  const struct {
    std::function<void()> fail;
    const char* error;
  } cases[] = {{[] { KIVError("Refused", "Test").raise(); }, "Refused"},
               {[] { KIV_ASSERT(false); }, "ERR_2005"},
               {[] { throw std::bad_alloc(); }, "ERR_2019"}};
  for (const auto& c : cases) {
    Observed().onStartUp = [&](KIVDocument& document) {
      // The hook runs for each document that starts, so the name is compared to let just Line
      // fail.
      if (document.displayName() == "Line.Test") c.fail();
    };
    KIVDocument* line = nullptr;
    EXPECT_EQ(LastError(Services::Open(PathOf("Line"), line)), c.error);
    EXPECT_EQ(line, nullptr);
    EXPECT_THAT(InSession(), ElementsAre("Bolt"));
    // No instance may go on referring to Bolt from a document that was given up.
    EXPECT_EQ(RootOf(Find("Bolt"))->GetNumberOfInstances(), 0);
    // A failed open is closed by an END as well, so that subscribers can pair it with its START.
    // Its list is empty.
    EXPECT_EQ(Observed().calls.back(), "END");
    // Taking the errors also empties the list. Otherwise the second case would find two.
    EXPECT_THAT(TakeErrors(), ElementsAre(c.error));
  }
}

TEST_F(Opening, TellsWhyAFileIsNoDocument) {
  SaveAs(New("A"), "A");
  KIVResetSession();
  std::filesystem::create_directory(folder.Path() / "folder.cgr");
  // ERR_2002 stands for a path with no file behind it, which includes a folder and an empty path.
  // ERR_2003 stands for a file that exists but cannot be opened as a document, such as the last
  // one, whose suffix claims another type than its content has.
  const struct {
    KIVUnicodeString path;
    const char* error;
  } cases[] = {{PathOf("absent"), "ERR_2002"},
               {folder.File("absent.cgr"), "ERR_2002"},
               {folder.File("folder.cgr"), "ERR_2002"},
               {"", "ERR_2002"},
               {"#7", "ERR_2002"},
               {folder.Write("notes.txt", "text"), "ERR_2003"},
               {folder.Write("clip.KIVSpecClip", "text"), "ERR_2003"},
               {folder.Write("renamed.KIVProduct", folder.Read("A.Test")), "ERR_2003"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    KIVDocument* document = nullptr;
    EXPECT_EQ(LastError(Services::Open(c.path, document)), c.error);
    EXPECT_THAT(TakeErrors(), ElementsAre(c.error));
    EXPECT_THAT(InSession(), IsEmpty());
  }

  KIVDocument* document = nullptr;
  // The suffix "backup" claims no type, so here the content decides and the file opens as a Test
  // document.
  ASSERT_EQ(Services::Open(folder.Write("A.backup", folder.Read("A.Test")), document), S_OK);
  EXPECT_STREQ(document->IsA(), "Test");
}

TEST_F(Opening, AServiceMayGoOnForWeeksWithoutMoreMemory) {
  SaveAs(New("Bolt"), "Bolt");
  KIVResetSession();
  const struct {
    const char* what;
    std::function<void()> request;
  } cases[] = {
      {"a file that is not there",
       [&] {
         KIVDocument* document = nullptr;
         EXPECT_EQ(LastError(Services::Open(PathOf("Nut"), document)), "ERR_2002");
       }},
      {"a file that is edited",
       [&] {
         SetText(RootOf(Open("Bolt")), "changed");
         // Remove succeeds although the document has an unsaved change, so each round reads the
         // file afresh.
         ASSERT_EQ(Services::Remove(Find("Bolt")), S_OK);
       }},
      {"a new document", [&] { ASSERT_EQ(Services::Remove(New("Line")), S_OK); }},
  };
  for (const auto& c : cases) {
    const auto usedAfter = [&](int times) {
      for (; times > 0; --times) c.request();
      // The recorded calls grow with each request and would be counted as memory that the requests
      // keep.
      Observed().calls = {};
      // The slabs are counted beside what malloc reports. The sum is signed because the later
      // figure may be the smaller one.
      return static_cast<std::int64_t>(mallinfo2().uordblks + KIVSlabs::BytesInUse());
    };
    // The first 200 requests fill caches and pools, so that what grows once does not look like a
    // leak.
    const std::int64_t before = usedAfter(200);
    // For 1000 requests the limit is 500 bytes each: a request that kept 500 bytes would add
    // 500,000 and fail.
    EXPECT_LT(usedAfter(1000) - before, 500'000) << c.what;  // some slabs come and go
  }
}

TEST_F(Opening, AForeignFileHasOneRootAndIsNeverWritten) {
  KIVDocument* document = nullptr;
  ASSERT_EQ(Services::Open(folder.Write("wheel.CGR", "triangles"), document), S_OK);
  EXPECT_STREQ(document->IsA(), "cgr");
  // The caller owns the list that GiveDocRoots returns, hence the unique_ptr.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(
      KIVIDocRoots_var(document)->GiveDocRoots());
  ASSERT_TRUE(roots && roots->Size() == 1);
  // These lists count from 1.
  EXPECT_EQ(KIVILinkableObject_var((*roots)[1])->GetDocument(), document);

  EXPECT_EQ(Services::Save(document), E_FAIL);
  EXPECT_EQ(folder.Read("wheel.CGR"), "triangles");
  EXPECT_EQ(Services::Remove(document), S_OK);
  // The list still holds a handle to the root after the document has gone. Such a handle can be
  // called and answers that its object is closed.
  EXPECT_TRUE((*roots)[1]->IsNull());
}

TEST_F(Lifetime, ADocumentLoadedForALinkLeavesWithItsLastHolder) {
  SaveLinePumpBolt();
  // The holders are optionals outside the loop, so that hold can create one that outlasts its own
  // call and the loop can end it.
  std::optional<KIVDocumentLock> lock;
  std::optional<KIVDocumentInUse> use;
  // What is held keeps what it points at, but not what points at it: a lock on Pump keeps Pump and
  // Bolt, an editor on Bolt keeps Bolt alone. An unsaved change holds a document just as a lock
  // does.
  const struct {
    const char* what;
    std::function<void()> hold;
    Names staying;
  } cases[] = {
      {"nothing", [] {}, {}},
      {"a lock", [&] { lock.emplace(Find("Pump")); }, {"Pump", "Bolt"}},
      {"an editor", [&] { use.emplace(Find("Bolt")); }, {"Bolt"}},
      {"a change", [&] { SetText(RootOf(Find("Pump")), "new"); }, {"Pump", "Bolt"}},
      {"another holder", [&] { Use(New("Other"), Find("Bolt")); }, {"Bolt", "Other"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    KIVDocument* const line = Open("Line");
    c.hold();
    ASSERT_EQ(Services::Remove(line), S_OK);
    EXPECT_EQ(InSession(), c.staying);
    // The holders end before the session is reset, so that the next case starts without them.
    lock.reset();
    use.reset();
    KIVResetSession();
  }
}

TEST_F(Lifetime, DocumentsInARingDoNotKeepEachOther) {
  {
    KIVDocument *top = New("Top"), *a = New("A"), *b = New("B");
    Use(top, a);
    Use(a, b);
    // This closes the ring: Top points at A, A at B, and B back at A. The link is a plain
    // attribute here and not an instance.
    ASSERT_EQ(KIVISpecAttrAccess_var(RootOf(b))->SetSpecObject(Key("Partner"), RootOf(a)), S_OK);
    SaveAs(top, "Top");
    EXPECT_FALSE(top->GetDirty() || a->GetDirty() || b->GetDirty());
  }
  KIVResetSession();
  KIVDocument* const top = Open("Top");
  // B still points at A when Top goes, so counting the documents that point at A would keep both
  // open for good.
  EXPECT_THAT(NamesOf(Find("A")->IsPointedBy()), ElementsAre("Top", "B"));
  ASSERT_EQ(Services::Remove(top), S_OK);
  EXPECT_THAT(InSession(), IsEmpty());

  KIVDocument *const a = Open("A"), *const other = New("Other");
  SetText(RootOf(a), "new");
  {
    // B cannot leave while it is in use, and it points at A, so A has to stay too.
    const KIVDocumentInUse use(Find("B"));
    EXPECT_EQ(a->IsRemovable(), E_FAIL);
  }
  {
    const KIVDocumentLock lock(Find("B"), other);
    EXPECT_EQ(Services::Remove(a), E_FAIL);
    // A refused removal must not cost the user the unsaved change.
    EXPECT_TRUE(a->GetDirty());
  }
  {
    // The second argument names the holder. A lock held by A ends together with A, so it does not
    // stand in the way, unlike the one held by Other.
    const KIVDocumentLock goesWithA(Find("B"), a);
    EXPECT_EQ(a->IsRemovable(), S_OK);
  }
  EXPECT_EQ(Services::Remove(a), S_OK);
  EXPECT_THAT(InSession(), ElementsAre("Other"));
}

TEST_F(Lifetime, RemoveRefusesADocumentInUseUnlessForced) {
  SaveLinePumpBolt();
  // Bolt is opened by itself first, so it stays when Pump goes. Pump is there just because Line
  // uses it.
  KIVDocument *bolt = Open("Bolt"), *line = Open("Line"), *pump = Find("Pump");
  const KIVIContainer_var container = ContainerOf(pump);
  const KIVISpecObject_var root = RootOf(pump);
  line->AddDocForUndo(pump);
  EXPECT_TRUE(line->IsDocForUndo(pump));
  EXPECT_EQ(Services::Remove(pump), E_FAIL);
  {
    const KIVDocumentLock lock(line);
    EXPECT_EQ(Services::Remove(line), E_FAIL);
  }

  // The second argument forces the removal although Line still uses Pump. Line then has to forget
  // Pump among its documents for undo, or it would keep a closed one.
  ASSERT_EQ(Services::Remove(pump, 1), S_OK);
  EXPECT_THAT(InSession(), ElementsAre("Bolt", "Line"));
  EXPECT_THAT(line->GetDocsForUndo(), IsEmpty());
  EXPECT_THAT(bolt->IsPointedBy(), IsEmpty());

  // Handles of the closed document and of its objects stay callable.
  EXPECT_TRUE(pump->IsNull() && container->IsNull() && root->IsNull());
  EXPECT_THAT(container->ListMembersHere("KIVISpecObject"), IsEmpty());
  EXPECT_FALSE(RootOf(pump) || pump->GetCompoundContainer());
  EXPECT_EQ(KIVLockDocument(pump), E_FAIL);
  EXPECT_EQ(pump->Undo(), E_FAIL);
  EXPECT_EQ(Services::Save(pump), E_FAIL);
  // S_FALSE tells that there was nothing left to close.
  EXPECT_EQ(Services::Remove(pump), S_FALSE);
}

TEST_F(Lifetime, ASubscriberThatThrowsKeepsNothingOpen) {
  SaveLinePumpBolt();
  Open("Line");
  // UNLOAD is sent both before and after an unload, so this subscriber throws twice for each.
  AddCallback(&listener, KIVSession::GetPtrSession(), KIVSession::UNLOAD,
              [](auto...) { throw "no exception class"; });
  EXPECT_EQ(Services::Unload({Find("Bolt")}), S_OK);
  EXPECT_EQ(Services::Remove(Find("Pump"), /*force=*/1), S_OK);
  EXPECT_THAT(InSession(), ElementsAre("Line"));
}

TEST_F(Lifetime, ASubscriberMayOpenTheFileOfAClosedDocumentAgain) {
  SaveLinePumpBolt();
  Open("Line");
  AddCallback(&listener, KIVSession::GetPtrSession(), KIVSession::UNLOAD,
              [&](const char*, void*, KIVNotification* unload, void*, int) {
                // The same event announces the beginning, so the class is tested to wait for the
                // end, when the old document is out of the session.
                if (KIVEndDocUnloadNotif_var(unload)) Open("Bolt");
              });
  EXPECT_EQ(Services::Remove(Find("Bolt"), /*force=*/1), S_OK);
  EXPECT_TRUE(Find("Bolt"));
}

TEST_F(Lifetime, AnUnloadedDocumentStaysAwayUntilItIsOpened) {
  SaveLinePumpBolt();
  KIVDocument* const line = Open("Line");
  const KIVISpecObject_var instance = PartOf(RootOf(line));
  Listen();
  {
    const KIVDocumentLock lock(Find("Pump"));
    Observed().calls.clear();
    // The lock makes the unload fail as a whole, and the subscribers are told of the failure after
    // the announcement.
    EXPECT_EQ(Services::Unload({Find("Pump")}), E_FAIL);
  }
  EXPECT_EQ(Services::Unload({Find("Pump"), Find("Bolt")}), S_OK);
  EXPECT_THAT(Observed().calls, ElementsAre("UNLOAD 1", "FAILED", "UNLOAD 2", "UNLOADED"));

  // Asking for the reference does not load the file again. The link itself is intact, which is why
  // CanGetReference still says yes and Line is not changed.
  EXPECT_FALSE(instance->GetReference());
  EXPECT_TRUE(instance->CanGetReference());
  EXPECT_THAT(InSession(), ElementsAre("Line"));
  EXPECT_FALSE(line->GetDirty());

  const KIVISpecObject_var pump = RootOf(Open("Pump"));
  EXPECT_EQ(pump->GetNumberOfInstances(), 1);
  // Opening Pump again reconnects the instance that was there all the time, without a new one in
  // Line.
  EXPECT_EQ(instance->GetReference(), pump);
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST(Session, KnowsWhichMessagesWereReported) {
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  const KIVError_var error = KIVNew<KIVError>("Key", "Catalog");
  ASSERT_EQ(reporter->Report("Pump", error), S_OK);
  // A second handle made from the session sees the same message, so the messages belong to the
  // session and not to the handle.
  EXPECT_TRUE(KIVIReporter_var(KIVSession::GetPtrSession())->IsReported(error->GetNLSMessage()));
  EXPECT_EQ(reporter->GetError(1), error.Get());
  // Positions start at 1, and one past the end gives null instead of failing.
  EXPECT_EQ(reporter->GetError(2), nullptr);
  reporter->Clear();
  EXPECT_FALSE(reporter->IsReported(error->GetNLSMessage()));
}

}  // namespace
