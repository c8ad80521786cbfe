/*
 * These tests save documents singly, all at once, under new names, as copies and in other formats,
 * and check the files, the names and the remaining unsaved changes. The hooks onSave and onSaved
 * in Observed() let a test change documents while a save is under way. InNewProcess opens the
 * files in a process whose session is empty, so what it sees can only come from the files. The two
 * classes at the top give Test documents export formats, and the last test uses them.
 */
#include <ostream>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocIdServices.h"
#include "platform/document/KIVIDataObject.h"
#include "platform/document/KIVIExportTypeManager.h"
#include "platform/document/KIVIUserId.h"
#include "platform/document/tests/DocumentTest.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "platform/system/KIVUuid.h"
#include "platform/testing/NewProcess.h"

// It offers two formats but writes only "stp". With "igs" a test can see what happens when an
// offered format produces nothing.
class TestExports final : public KIVIDataObject {
  KIV_CLASS(TestExports)

 public:
  void ExportData(const KIVUnicodeString& format, void* stream) override {
    // The stream arrives as void*, so the caller has to pass a pointer to std::ostream itself. For
    // another format the stream is left untouched.
    if (format == "stp") *static_cast<std::ostream*>(stream) << "converted";
  }
  KIVListValKIVUnicodeString ListFormats() override { return {"stp", "igs"}; }
  unsigned char QueryGetData(const KIVUnicodeString& format) override {
    // Locate gives a position from 1, and 0 when the format is not in the list.
    return ListFormats().Locate(format) != 0;
  }
};
KIV_DEFINE_CLASS(TestExports, KIVBaseUnknown, KIVCodeExtension, "Test")
KIV_TIE(KIVIDataObject, TestExports)

class TestTextExport final : public KIVIExportTypeManager {
  KIV_CLASS(TestTextExport)

 public:
  HRESULT ExportData(KIVDocument* document, KIVUnicodeString path) override {
    // The content is the document's name, so a test can tell which document was exported. The
    // stream is a temporary and closes at the end of the statement, before success is returned.
    std::ofstream(path.ConvertToChar()) << document->displayName();
    return S_OK;
  }
  HRESULT ExportData(KIVUnicodeString, KIVUnicodeString) override { return E_NOTIMPL; }
};
// The name joins the document type and the format, and this is how an export to "txt" finds the
// class.
KIV_DEFINE_CLASS(TestTextExport, KIVBaseUnknown, KIVCodeExtension, "Test_txt")
KIV_TIE(KIVIExportTypeManager, TestTextExport)

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Saving = DocumentTest;

// A failure is noted with EXPECT because ASSERT cannot be used in a function that returns a value.
// The caller then gets the nil identifier.
KIVUuid UuidOf(KIVBaseUnknown* object) {
  KIVUuid uuid = KIVUuid::Nil();
  EXPECT_EQ(KIVIUuid_var(object)->GetUuid(uuid), S_OK);
  return uuid;
}

TEST_F(Saving, GivesPointedDocumentsTheirFilesFirst) {
  KIVDocument *line = New("Line"), *pump = New("Pump"), *bolt = New("Bolt");
  Use(line, pump);
  Use(pump, bolt);
  // Without a name, Bolt cannot be saved by itself. Saved along with Line, it takes its display
  // name as its file name.
  bolt->SetStorageName("");
  EXPECT_EQ(LastError(Services::Save(bolt)), "ERR_2020");
  const std::string unnamed = bolt->displayName().ConvertToChar();

  Observed().calls.clear();
  // Line has only a bare file name so far, so it goes to the working folder.
  const ScopedWorkingFolder working(folder.Path());
  ASSERT_EQ(Services::Save(line), S_OK);
  // The order runs from the bottom up, because a document can store a link only to a file name
  // that is settled.
  EXPECT_THAT(Observed().calls, ElementsAre("save " + unnamed, "saved " + unnamed, "save Pump",
                                            "saved Pump", "save Line", "saved Line"));
  EXPECT_EQ(line->StorageName(), PathOf("Line"));
  EXPECT_EQ(bolt->StorageName(), PathOf(unnamed));
  for (const KIVDocument* document : {line, pump, bolt}) {
    EXPECT_TRUE(document->IsSaved() && !document->GetDirty());
  }

  // A pointed document that has a file is not saved along: the user does that.
  SetText(RootOf(bolt), "unsaved");
  ASSERT_EQ(Services::Save(line), S_OK);
  EXPECT_TRUE(bolt->GetDirty());
  EXPECT_TRUE(InNewProcess([&] {
    // The changed text was never written, so the file still has the empty one.
    EXPECT_EQ(TextOf(PartOf(PartOf(RootOf(Open("Line"))))), "");
    EXPECT_THAT(InSession(), ElementsAre("Line", "Pump", unnamed));
  }));
}

TEST_F(Saving, OfAllBeginsBelowAndLeavesOutWhatUsesARefusedDocument) {
  // The names in left are the documents that still have changes afterwards. A Pump whose file was
  // replaced by somebody holds back Line, which uses it, while a read-only Pump holds back only
  // itself. Bolt and Other are saved in each case.
  const struct {
    const char* what;
    std::function<void(KIVDocument* line, KIVDocument* pump)> trouble;
    const char* reason;
    Names left;
  } cases[] = {
      {"none", [](auto...) {}, "success", {}},
      {"the pump uses the line, too",
       [](auto* line, auto* pump) { Use(pump, line); },
       "success",
       {}},
      {"a part without a name", [](auto*, auto* pump) { Use(pump, New("")); }, "success", {}},
      {"somebody else has saved the pump",
       [&](auto...) { folder.Write("Pump.Test", "a letter"); },
       "ERR_2027",
       {"Line", "Pump"}},
      {"the pump is read-only",
       [](auto*, auto* pump) { pump->SetReadOnly(1); },
       "ERR_2028",
       {"Pump"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    SaveLinePumpBolt();
    KIVDocument *line = Open("Line"), *other = New("");
    KIVDocument* const pump = Services::GetDocumentInSession(PathOf("Pump"));
    KIVDocument* const bolt = Services::GetDocumentInSession(PathOf("Bolt"));
    SaveAs(other, "Other");
    for (KIVDocument* const each : {line, pump, bolt, other}) SetText(RootOf(each), "changed");
    // The trouble comes after all four documents have been changed, so that each of them has
    // something to save.
    c.trouble(line, pump);
    Observed().calls.clear();
    EXPECT_EQ(LastError(Services::SaveAll()), c.reason);
    EXPECT_EQ(Observed().calls.front(), "save Bolt");
    // Line uses Pump, so the save comes by Pump more than once. The first refusal has to be
    // remembered.
    EXPECT_LE(std::ranges::count(Observed().calls, "save Pump"), 1)
        << "a refused one is not asked again";
    KIVListPtrKIVDocument left;
    for (KIVDocument* const each : {line, pump, bolt, other}) {
      if (each->GetDirty()) left.Append(each);
    }
    EXPECT_EQ(NamesOf(left), c.left);
    KIVResetSession();
    // A document saved along with its user does not replace an existing file, so these go before
    // the next round makes them again. Other is saved by SaveAs, which replaces its file.
    for (const char* const file : {"Line", "Pump", "Bolt"}) {
      std::filesystem::remove(PathOf(file).ConvertToChar());
    }
  }
}

TEST_F(Saving, OfAllWritesNothingThatCountsOnARefusedDocumentByWayOfARing) {
  for (const char* const refused : {"Line", "Pump", "Bolt"}) {
    SCOPED_TRACE(refused);
    // Each round has a folder of its own, so no file of an earlier round is in the way.
    const std::string subfolder = refused + std::string("/");
    SaveLinePumpBolt(subfolder);
    KIVDocument* const line = Open(subfolder + "Line");
    KIVDocument* const pump = Services::GetDocumentInSession(PathOf(subfolder + "Pump"));
    KIVDocument* const bolt = Services::GetDocumentInSession(PathOf(subfolder + "Bolt"));
    KIVDocument *const cover = New("Cover"), *const user = New("User"), *const other = New("Other");
    SaveAs(cover, subfolder + "Cover");
    SaveAs(user, subfolder + "User");
    SaveAs(other, subfolder + "Other");
    // Together with the next call this makes a ring of Line and Cover. User stands above the ring,
    // and Pump and Bolt hang below it.
    Use(cover, line);  // as a part does that is designed in its place
    Use(line, cover);
    Use(user, cover);
    // Line, Cover and User need no new text, since the uses added above have changed them already.
    for (KIVDocument* const each : {pump, bolt, other}) SetText(RootOf(each), "changed");
    // A file altered behind the session's back is what makes the save refuse this document.
    folder.Write(subfolder + refused + ".Test", "a letter");
    EXPECT_EQ(LastError(Services::SaveAll()), "ERR_2027");
    // With Bolt refused, Line is held back from two levels above, Cover because it uses Line, and
    // User because it uses Cover. Had Cover been judged before the ring was followed to its end,
    // it would have been written.
    for (KIVDocument* const each : {line, cover, user}) {
      EXPECT_TRUE(each->HasEdits()) << each->displayName();
    }
    // Nothing connects Other with the refused document, so it must not suffer from the failure.
    EXPECT_FALSE(other->HasEdits());
    KIVResetSession();
  }
}

TEST_F(Saving, OfAllIncludesWhatAnApplicationChangesMeanwhile) {
  SaveLinePumpBolt();
  KIVDocument* const line = Open("Line");
  KIVDocument* const bolt = Services::GetDocumentInSession(PathOf("Bolt"));
  const auto noteInParts = [](KIVDocument& document, const std::string& note) {
    for (KIVDocument* const part : document.IsPointingAt()) {
      // The comparison keeps an equal text from counting as a new change, which lets the saving
      // come to an end.
      if (TextOf(RootOf(part)) != note) SetText(RootOf(part), note.c_str());
    }
  };
  // Only Line is changed at first. Its save changes Pump, and the save of Pump changes Bolt, so a
  // list of documents drawn up at the start would miss both.
  Observed().onSave = [&](KIVDocument& document) {
    noteInParts(document, TextOf(RootOf(&document)));
  };
  SetText(RootOf(line), "order 7");
  EXPECT_EQ(Services::SaveAll(), S_OK);
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(TextOf(RootOf(Open("Bolt"))), "order 7"); }));

  // With a new note at each save, and parts that use each other, there is always one left.
  int saves = 0;
  // The counter makes each note differ from the last, so the comparison in noteInParts no longer
  // stops anything.
  Observed().onSave = [&](KIVDocument& document) {
    noteInParts(document, std::to_string(++saves));
  };
  // Now Line, Pump and Bolt form a ring in which each save changes the next document. SaveAll has
  // to stop by itself and still report success.
  Use(bolt, line);
  EXPECT_EQ(Services::SaveAll(), S_OK);
}

TEST_F(Saving, OfAllWritesADocumentOnceWhenAnApplicationNotesEachVersionInIt) {
  SaveLinePumpBolt();
  KIVDocument* const line = Open("Line");
  int saves = 0;
  // This hook runs after the file has been written, so the document has a new change as soon as it
  // is saved. Repeating until nothing is left would never end.
  Observed().onSaved = [&](KIVDocument& document) {
    SetText(RootOf(&document), ("version " + std::to_string(++saves)).c_str());
  };
  SetText(RootOf(line), "order 7");
  EXPECT_EQ(Services::SaveAll(), S_OK);
  EXPECT_EQ(saves, 1);
  // The note of the version came too late for the file and waits for the next save.
  EXPECT_TRUE(line->HasEdits());

  // What another one changes in a part meanwhile is saved all the same.
  KIVDocument* const bolt = Services::GetDocumentInSession(PathOf("Bolt"));
  // This change comes from the save of Line and not from that of Bolt, so it must be told apart
  // from a document's note in itself.
  Observed().onSave = [&](KIVDocument& document) {
    if (&document == line) SetText(RootOf(bolt), "of the line");
  };
  EXPECT_EQ(Services::SaveAll(), S_OK);
  // One save came from the first round, and this round adds Line, which still had its note, and
  // Bolt, which was changed meanwhile: 1 + 2 = 3.
  EXPECT_EQ(saves, 3);
  // The version note for Bolt was set after its save, so the file has the text from before it.
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(TextOf(RootOf(Open("Bolt"))), "of the line"); }));
}

TEST_F(Saving, OfAllWaitsWithANewDocumentUntilWhatUsesItHasAName) {
  KIVDocument *line = New("Line"), *pump = New("Pump");
  line->SetStorageName("");
  Use(line, pump);
  // Pump takes its folder from the document that uses it, and Line has none yet. Pump therefore
  // keeps its bare name instead of landing in some other folder.
  EXPECT_EQ(LastError(Services::SaveAll()), "ERR_2020");
  EXPECT_EQ(pump->StorageName(), "Pump.Test");
  SaveAs(line, "Line");
  // Saving Line gave it a folder, and Pump was written beside it in the same call.
  EXPECT_EQ(pump->StorageName(), PathOf("Pump"));
}

TEST_F(Saving, PutsANewDocumentBesideOneThatUsesIt) {
  KIVDocument *line = New("Line"), *pump = New("Pump"), *bolt = New("Bolt");
  SaveAs(line, "Line");
  Use(line, pump);
  Use(pump, bolt);
  // Only Pump uses Bolt directly, and Pump has no file either. The folder is found one level
  // further up, at Line.
  ASSERT_EQ(Services::Save(bolt), S_OK);
  EXPECT_EQ(bolt->StorageName(), PathOf("Bolt"));

  // The user takes one away again, and then saves all that has changed.
  KIVDocument *motor = New("Motor"), *nut = New("Nut");
  const KIVISpecObject_var inLine = Use(line, motor);
  Use(motor, nut);
  // Nothing links Line with Motor any more, but Nut and Motor are still meant to land beside Line,
  // even once Line has been closed.
  inLine->remove(0);
  ASSERT_EQ(Services::Save(nut), S_OK);
  EXPECT_EQ(nut->StorageName(), PathOf("Nut"));
  ASSERT_EQ(Services::Remove(line), S_OK);
  ASSERT_EQ(Services::Save(motor), S_OK);
  EXPECT_EQ(motor->StorageName(), PathOf("Motor"));
}

TEST_F(Saving, NeverReplacesTheFileOfAnotherDocument) {
  folder.Write("Pump.Test", "somebody's work");
  KIVDocument *line = New("Line"), *pump = New("Pump");
  Use(line, pump);
  // Pump has to be written first, and its name belongs to a file that it did not come from. The
  // failure of the part makes the whole SaveAs fail.
  EXPECT_EQ(LastError(Services::SaveAs(line, PathOf("Line"))), "ERR_2006");
  // No entry for Line follows, so the save stopped before reaching it. "saved" marks the end of an
  // attempt and not its success.
  EXPECT_EQ(Observed().calls.back(), "saved Pump");
  EXPECT_EQ(folder.Read("Pump.Test"), "somebody's work");
  EXPECT_FALSE(folder.Has("Line.Test"));
  // The new name is taken back after the failure, so Line does not claim a file that was never
  // written.
  EXPECT_EQ(line->StorageName(), "Line.Test");
  EXPECT_EQ(pump->StorageName(), "Pump.Test");
  EXPECT_TRUE(line->GetDirty() && !line->IsSaved() && !pump->IsSaved());

  // SaveAs and SaveCopy replace a file, but not that of an open document.
  SaveAs(pump, "Pump");
  EXPECT_EQ(LastError(Services::SaveAs(line, PathOf("Pump"))), "ERR_2006");
  EXPECT_EQ(LastError(Services::SaveCopy(line, PathOf("Pump"))), "ERR_2006");

  // Both new documents would become Twin.Test. Neither is written, since whichever came second
  // would overwrite the first, and each of them reports an error.
  Use(line, New("Twin"));
  Use(line, New("Twin"));
  EXPECT_EQ(LastError(Services::SaveAs(line, PathOf("Line"))), "ERR_2006");
  EXPECT_FALSE(folder.Has("Twin.Test"));
  EXPECT_EQ(TakeErrors(), Names(2, "ERR_2006"));  // for two files
}

TEST_F(Saving, ASymbolicLinkIsTheFileThatItLeadsTo) {
  SaveAs(New("Line"), "Line");
  SaveAs(New("Pump"), "Pump");
  KIVResetSession();
  // The target is relative to the folder of the link, so Latest.Test leads to the Pump.Test beside
  // it.
  std::filesystem::create_symlink("Pump.Test", folder.Path() / "Latest.Test");
  // Either spelling may be the one that was opened first, and the other must then be recognised as
  // the same file.
  for (const auto& [opened, other] : {std::pair{"Pump", "Latest"}, {"Latest", "Pump"}}) {
    SCOPED_TRACE(opened);
    KIVDocument *const line = Open("Line"), *const pump = Open(opened);
    KIVDocument* again = nullptr;
    EXPECT_EQ(Services::Open(PathOf(other), again), S_FALSE);
    EXPECT_EQ(again, pump);
    EXPECT_EQ(LastError(Services::SaveAs(line, PathOf(other))), "ERR_2006");
    // An export is refused as well, because it would write over the file of the open document just
    // as a save would.
    EXPECT_EQ(LastError(Services::SaveAs(line, PathOf(other), "txt")), "ERR_2006");
    EXPECT_EQ(LastError(Services::SaveCopy(line, PathOf(other))), "ERR_2006");
    // Saving a document to its own file stays possible, also when it was opened through the link.
    EXPECT_EQ(Services::Save(pump), S_OK);
    KIVResetSession();
  }
}

TEST_F(Saving, ANameThatNobodyChoseGivesWayToAFile) {
  folder.Write("Pump.Test", "somebody's work");
  KIVDocument *line = New("Line"), *first = New(""), *second = New("");
  for (KIVDocument* const pump : {first, second}) {
    Use(line, pump);
    // A proposed name is only a suggestion and may be altered, unlike one set by New or
    // SetStorageName, which leads to an error when it is taken.
    pump->ProposeStorageName("Pump.Test");
  }
  SaveAs(line, "Line");
  EXPECT_EQ(folder.Read("Pump.Test"), "somebody's work");
  // The number is raised until a name is free: Pump.Test is there already, so the first document
  // gets (2), and the second finds (2) taken and gets (3).
  EXPECT_EQ(first->StorageName(), PathOf("Pump (2)"));
  EXPECT_EQ(second->StorageName(), PathOf("Pump (3)"));
}

TEST_F(Saving, WritesNoFileThatItsSuffixWouldKeepFromOpening) {
  KIVDocument* const a = New("A");
  // A Test document could not be opened again under these suffixes, so it is refused before a file
  // is made.
  for (const char* name : {"A.KIVPart", "A.wrl"}) {
    SCOPED_TRACE(name);
    EXPECT_EQ(LastError(Services::SaveAs(a, folder.File(name))), "ERR_2015");
    EXPECT_EQ(LastError(Services::SaveCopy(a, folder.File(name))), "ERR_2015");
    EXPECT_FALSE(folder.Has(name));
  }
  // Whoever saves it under such a name expects another format.
  EXPECT_EQ(LastError(Services::SaveAs(a, folder.File("A.step"))), "ERR_2015");
  // The failed attempts must not count as a save.
  EXPECT_TRUE(a->GetDirty());

  // A backup may be opened, and then saved as what it is.
  ASSERT_EQ(Services::SaveCopy(a, folder.File("A.backup")), S_OK);
  KIVResetSession();
  KIVDocument* opened = nullptr;
  // This suffix stands for no other type, so the content can decide and the file opens.
  EXPECT_EQ(Services::Open(folder.File("A.backup"), opened), S_OK);
  EXPECT_EQ(Services::Save(opened), S_OK);
  EXPECT_EQ(Services::SaveAs(opened, folder.File("A.backup")), S_OK);
}

TEST_F(Saving, AFolderThatIsMissingIsToldAsTheReason) {
  KIVDocument* const a = New("A");
  const std::filesystem::path parts = folder.Path() / "parts";
  EXPECT_EQ(LastError(Services::SaveAs(a, KIVFromPath(parts / "A.Test"))), "ERR_2014");
  // The helper creates the folder that the direct call above did not find. A plain save never does
  // so.
  SaveAs(a, "parts/A");
  // The folder disappears under an open document, so its next save fails for the same reason as a
  // first one.
  std::filesystem::rename(parts, folder.Path() / "renamed");
  SetText(RootOf(a), "changed");
  EXPECT_EQ(LastError(Services::Save(a)), "ERR_2014");
}

TEST_F(Saving, ANewNameThatOutlastsAFailedCommandStillWantsSaving) {
  SaveLinePumpBolt();
  KIVDocument *pump = Open("Pump"), *line = Open("Line");
  KIVApplication application("test");
  const HRESULT result = application.Transaction([&] {
    for (KIVDocument* const each : {line, pump}) SetText(RootOf(each), "taken back");
    // The name is set inside the transaction, but it is not undone with it, unlike the two texts.
    pump->SetStorageName(PathOf("Pump2"));
    throw std::runtime_error("the command fails");
  });
  // An exception that is no KIVError comes back as E_UNEXPECTED.
  EXPECT_EQ(result, E_UNEXPECTED);
  // The texts are as they were, but Pump is not stored under its new name, and the link in Line
  // has to be written with that name.
  EXPECT_TRUE(pump->GetDirty());
  EXPECT_TRUE(line->GetDirty());
}

TEST_F(Saving, AReadOnlyDocumentNeedsAnotherFile) {
  SaveAs(New("A"), "A");
  KIVResetSession();
  KIVDocument* a = nullptr;
  // The last argument opens the document read-only.
  ASSERT_EQ(Services::Open(PathOf("A"), a, "", 1), S_OK);
  SetText(RootOf(a), "changed");
  EXPECT_EQ(LastError(Services::Save(a)), "ERR_2028");
  SaveAs(a, "B");
  // Being read-only concerned the file A. After SaveAs the document belongs to B, where it may
  // write.
  EXPECT_EQ(Services::Save(a), S_OK);
  // The document in the session is B now, so this reads A from its file, which has never received
  // the change.
  EXPECT_EQ(TextOf(RootOf(Open("A"))), "");
}

TEST_F(Saving, LinksAndIdentifiersFollowADocumentToItsNewName) {
  SaveLinePumpBolt();
  KIVDocument *pump = Open("Pump"), *line = Open("Line");
  // The identifier is taken before the new name is given, to see whether one that somebody already
  // holds moves along.
  const KIVIDocId_var id = pump->GetDocId();
  KIVIDocId_var ofNewPath, ofOldPath;
  KIVIDocEnvironment* const files = KIVDocEnvManager::GetEnvironment("File");
  // An identifier can be had for a path at which there is no file yet.
  ASSERT_EQ(files->GetDocId(PathOf("parts/Pump2"), "", ofNewPath), S_OK);
  const KIVUuid uuid = UuidOf(RootOf(pump));

  SaveAs(pump, "parts/Pump2");
  ASSERT_EQ(files->GetDocId(PathOf("Pump"), "", ofOldPath), S_OK);
  EXPECT_EQ(id, pump->GetDocId());
  EXPECT_TRUE(KIVDocIdServices::AreEqual(id, ofNewPath));
  EXPECT_FALSE(KIVDocIdServices::AreEqual(id, ofOldPath));
  EXPECT_EQ(Services::GetDocumentInSession(ofNewPath), pump);
  EXPECT_EQ(Services::GetDocumentInSession(PathOf("Pump")), nullptr);
  // Line stores the file name of Pump, so the new name counts as a change in Line.
  EXPECT_TRUE(line->GetDirty());
  ASSERT_EQ(Services::Save(line), S_OK);
  EXPECT_TRUE(InNewProcess([&] {
    // The comparison by identifier shows that the link leads to the same object under the new
    // path. Bolt is found as well, although Pump now lies in another folder.
    EXPECT_EQ(UuidOf(PartOf(RootOf(Open("Line")))->GetReference()), uuid);
    EXPECT_THAT(InSession(), ElementsAre("Line", "Pump2", "Bolt"));
  }));

  // Back under its old name, the document may write its old file. Saving a document that points at
  // it does so.
  pump->SetStorageName(PathOf("Pump"));
  // The identifier follows SetStorageName at once, before anything is saved.
  EXPECT_FALSE(KIVDocIdServices::AreEqual(id, ofNewPath));
  SetText(RootOf(pump), "back");
  ASSERT_EQ(Services::Save(line), S_OK);
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(TextOf(PartOf(RootOf(Open("Line")))), "back"); }));
}

TEST_F(Saving, CopiesKeepTheIdentifiersAndLeaveTheOriginalAlone) {
  KIVDocument *pump = New("Pump"), *bolt = New("Bolt");
  Use(pump, bolt);
  // Bolt has no file, and a normal save would have to give it one first. A copy leaves both
  // documents as they were.
  ASSERT_EQ(Services::SaveCopy(pump, PathOf("template")), S_OK);
  EXPECT_FALSE(pump->IsSaved() || bolt->IsSaved() || folder.Has("Bolt.Test"));

  KIVDocument* copy = nullptr;
  ASSERT_EQ(Services::NewFrom(PathOf("template"), copy), S_OK);
  EXPECT_TRUE(copy->StorageName().IsEmpty() && !copy->IsSaved() && copy->GetDirty());
  // Original and copy are open together with equal identifiers, so an identifier alone does not
  // tell one document from another.
  EXPECT_EQ(UuidOf(RootOf(copy)), UuidOf(RootOf(pump)));
  // The link in the copy finds the Bolt that is open, although no file of it exists.
  EXPECT_EQ(PartOf(RootOf(copy))->GetReference(), RootOf(bolt));

  // A document made from a template has not come from that file, so it may not replace it, even
  // when it is given the same name.
  copy->SetStorageName(PathOf("template"));
  EXPECT_EQ(LastError(Services::Save(copy)), "ERR_2006");
}

TEST_F(Saving, KeepsContainersAndTheTimeOfTheLastChange) {
  KIVSetClock([] { return 1000; });
  KIVDocument* const a = New("A");
  const KIVIContainer_var extra = KIVCreateApplicativeContainer(a, "ExtraCont", "KIVFeatCont", "x");
  // One object goes into the additional container, so that the counts below can show whether the
  // two containers stay apart.
  KIVOsmSUHandler("Node", "", "DocumentTests.feat").Instanciate("inside", extra);
  // The name "x" is in use in this document, and a different type does not help. The result is
  // null.
  EXPECT_FALSE(KIVCreateApplicativeContainer(a, "OtherCont", "KIVFeatCont", "x"));
  // The main container has this name, so the attempt changes nothing, and the next call gives a
  // free one.
  KIVIUserId_var(extra)->SetUserId("TestCont");  // taken
  KIVIUserId_var(extra)->SetUserId("extra");
  for (const char* type : {"KIVProduct", "Node", "KIVSession", ""}) {
    EXPECT_FALSE(KIVCreateApplicativeContainer(a, type, "KIVFeatCont", "odd")) << type;
  }
  // The clock moves on between the last change and the save, so the stored time shows which of the
  // two was noted.
  KIVSetClock([] { return 2000; });
  SaveAs(a, "A");

  const KIVUuid uuid = UuidOf(extra);
  EXPECT_TRUE(InNewProcess([&] {
    KIVDocument* const opened = Open("A");
    const KIVIContainer_var found = KIVGetApplicativeContainer(opened, "extra");
    ASSERT_TRUE(found);
    EXPECT_TRUE(found->IsAKindOf("ExtraCont") && found->IsAKindOf("KIVFeatCont"));
    EXPECT_EQ(UuidOf(found), uuid);
    EXPECT_EQ(found->ListMembersHere("KIVISpecObject").Size(), 1);
    EXPECT_EQ(ContainerOf(opened)->ListMembersHere("KIVISpecObject").Size(), 1);
    EXPECT_EQ(KIVGetApplicativeContainer(opened, "TestCont"), ContainerOf(opened));
    // The compound container lists the additional containers, without the main one.
    EXPECT_THAT(opened->GetCompoundContainer()->ListMembersHere("KIVIContainer"),
                ElementsAre(found));

    KIVTime stored;
    ASSERT_EQ(opened->GetDocEnvironment()->GetRecord(opened->GetDocId(), stored), S_OK);
    // The time is 1000, when the document was changed, and not 2000, when it was saved.
    EXPECT_EQ(stored.GetTimeInSeconds(), 1000);
  }));
}

TEST_F(Saving, TwoStatesOfTheSameSecondHaveDifferentTimes) {
  KIVSetClock([] { return 1000; });
  KIVDocument* const pump = New("Pump");
  std::vector<long long> times;
  for (const char* const text : {"first", "second"}) {
    SetText(RootOf(pump), text);
    SaveAs(pump, "Pump");
    KIVTime time;
    ASSERT_EQ(pump->GetTimeStamp(time), S_OK);
    times.push_back(time.GetTimeInSeconds());
  }
  // Both texts are set at second 1000. The second state is moved on to 1001, since with equal
  // times nobody could tell from the time that the document had changed.
  EXPECT_EQ(times, (std::vector<long long>{1000, 1001}));
}

TEST_F(Saving, AnExportLeavesTheDocumentWhatItWas) {
  KIVDocument* const a = New("A");
  // An empty content marks a format that must fail: "igs" is offered but writes nothing, and
  // "unknown" is not offered at all.
  const struct {
    const char *format, *content;
  } cases[] = {{"txt", "A.Test"}, {"stp", "converted"}, {"igs", ""}, {"unknown", ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.format);
    EXPECT_EQ(LastError(Services::SaveAs(a, folder.File(c.format), c.format)),
              *c.content ? "success" : "ERR_2016");
    // A failed export leaves no empty file behind.
    EXPECT_EQ(folder.Has(c.format), *c.content != 0);
    EXPECT_EQ(folder.Read(c.format), c.content);
  }
  // An export is not a save: name, change and saved state stay the same, also after the two that
  // succeeded.
  EXPECT_TRUE(a->StorageName() == "A.Test" && a->GetDirty() && !a->IsSaved());
}

}  // namespace
