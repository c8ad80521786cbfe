/*
 * Checks how links between documents are stored, found again and loaded when files are moved,
 * copied, replaced, damaged or missing. Most tests write files with SaveLinePumpBolt, change the
 * folder with plain file operations, open a document again and compare the file that a link leads
 * to with the expected one. TakeErrors then shows what the user would be told, and it empties the
 * list for the next step. The reset of the session between steps matters: a document that is still
 * in memory would hide what lies on the disk.
 */
#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocLocatorManager.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/document/file/KIVFilesAhead.h"
#include "platform/document/tests/DocumentTest.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/LifeCycleObject.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

class Links : public DocumentTest {
 protected:
  void Move(const std::string& from, const std::string& to) {
    // The target goes through File() because tests move things to folders, such as archive/2026,
    // that nothing else has made. A rename that fails throws and ends the test.
    fs::rename(folder.Path() / from, folder.File(to).ConvertToChar());
  }

  // This loads the document behind the reference if the rules for loading allow it. "none" stands
  // for a link that leads nowhere.
  static KIVUnicodeString FileOfReference(KIVISpecObject* instance) {
    const KIVILinkableObject_var reference = instance->GetReference();
    return reference ? reference->GetDocument()->StorageName() : "none";
  }

  void SearchIn(const Names& directories) {
    std::vector<KIVUnicodeString> paths;
    for (const std::string& directory : directories) paths.push_back(folder.File(directory));
    KIVSettingRepository::GetRepository("DocumentSearchOrder")
        ->StoreSetting("Directories", paths.data(), std::ssize(paths));
  }

  static _SEQUENCE_octet LinkTo(KIVBaseUnknown* object) {
    return KIVILinkableObject_var(object)->GetName_B(0);
  }

  static KIVBaseUnknown_var Bind(const _SEQUENCE_octet& link, const char* interfaceName,
                                 KIVFlavorParam flavor = DEFAULT_PRIORITY) {
    KIVBaseUnknown_var object;
    const HRESULT result = KIVBindInterface(link, interfaceName, flavor, object);
    // A success without an object, or an object with a failure, would be wrong for every link, so
    // each call checks it.
    EXPECT_EQ(SUCCEEDED(result), object != nullptr);
    return object;
  }

  // An id is made from a path alone and brings no document into the session.
  KIVIDocId_var IdOf(const std::string& name) {
    KIVIDocId_var id;
    EXPECT_EQ(KIVDocEnvManager::GetEnvironment("File")->GetDocId(PathOf(name), "", id), S_OK);
    return id;
  }
};

TEST_F(Links, HoldInAMovedFolderAndStayInsideACopiedOne) {
  SaveLinePumpBolt("first/");
  Move("first", "moved");
  fs::copy(folder.Path() / "moved", folder.Path() / "copied");
  KIVDocument* const moved = Open("moved/Line");
  EXPECT_EQ(FileOfReference(PartOf(RootOf(moved))), PathOf("moved/Pump"));
  // Finding the files in their new folder doesn't count as a change of the document.
  EXPECT_FALSE(moved->GetDirty());
  ASSERT_EQ(Services::Save(moved), S_OK);

  // This line was saved in "moved", where its pump still lies. In "copied" it must nevertheless
  // take the pump beside it, or work on the copy would reach the original.
  fs::copy(folder.Path() / "moved/Line.Test", folder.Path() / "copied/Line.Test",
           fs::copy_options::overwrite_existing);
  EXPECT_EQ(FileOfReference(PartOf(RootOf(Open("copied/Line")))), PathOf("copied/Pump"));

  EXPECT_THAT(TakeErrors(), IsEmpty());

  // A library outside the folder stays where it was, however deep the folder has moved.
  SaveAs(moved, "project/Line");
  KIVResetSession();
  // The folder now lies one level deeper. Seen from the line, the pump was at ../moved/Pump and is
  // now at ../../moved/Pump.
  Move("project", "archive/2026");
  KIVDocument* const archived = Open("archive/2026/Line");
  EXPECT_EQ(FileOfReference(PartOf(RootOf(archived))), PathOf("moved/Pump"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
  ASSERT_EQ(Services::Save(archived), S_OK);
  KIVResetSession();
  // This puts a pump at ../moved/Pump, where the link led before the move. The save above has
  // brought the link up to date, so the copy must not be taken.
  fs::copy(folder.Path() / "moved", folder.Path() / "archive/moved");
  EXPECT_EQ(FileOfReference(PartOf(RootOf(Open("archive/2026/Line")))), PathOf("moved/Pump"));

  // A file that moves alone finds the others where they were, and reports that. After a save, it
  // still prefers a file beside it.
  fs::copy(folder.Path() / "moved/Line.Test", PathOf("alone/Line").ConvertToChar());
  KIVDocument* const alone = Open("alone/Line");
  EXPECT_EQ(FileOfReference(PartOf(RootOf(alone))), PathOf("moved/Pump"));
  EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2008"));
  ASSERT_EQ(Services::Save(alone), S_OK);
  KIVResetSession();
  // The bolt comes along too, so the pump also finds what it uses beside itself and nothing is
  // reported.
  for (const char* file : {"Pump.Test", "Bolt.Test"}) {
    fs::copy(folder.Path() / "moved" / file, folder.Path() / "alone" / file);
  }
  KIVDocument* const complete = Open("alone/Line");
  EXPECT_EQ(FileOfReference(PartOf(RootOf(complete))), PathOf("alone/Pump"));
  EXPECT_THAT(TakeErrors(), IsEmpty());
}

TEST_F(Links, OfAFileThatMovedAloneFollowADocumentThatIsSavedElsewhere) {
  SaveLinePumpBolt("first/");
  fs::copy(PathOf("first/Line").ConvertToChar(), PathOf("alone/Line").ConvertToChar());
  KIVDocument* const line = Open("alone/Line");
  // The open line uses this pump, so its link must follow to other/Pump2, and the save then writes
  // that.
  SaveAs(Services::GetDocumentInSession(PathOf("first/Pump")), "other/Pump2");
  ASSERT_EQ(Services::Save(line), S_OK);
  KIVResetSession();
  // A pump beside the line would win if the link still named first/Pump, as the test above shows.
  fs::copy(PathOf("first/Pump").ConvertToChar(), PathOf("alone/Pump").ConvertToChar());
  EXPECT_EQ(FileOfReference(PartOf(RootOf(Open("alone/Line")))), PathOf("other/Pump2"));
}

// The line in "order" uses the pump in the neighbouring folder "master". Its link must keep both
// the way from folder to folder and the full path, since each step below leaves only one of them
// right.
TEST_F(Links, OfAFileThatWasCopiedAloneHoldWhenTheWholeProjectMovesOrIsCopied) {
  SaveLinePumpBolt("2026/master/");
  fs::copy(PathOf("2026/master/Line").ConvertToChar(), PathOf("2026/order/Line").ConvertToChar());
  ASSERT_EQ(Services::Save(Open("2026/order/Line")), S_OK);
  KIVResetSession();
  // The original project still exists, so a link that tried the full path first would leave the
  // copy.
  fs::copy(folder.Path() / "2026", folder.Path() / "copied", fs::copy_options::recursive);
  const auto fileOfPump = [&](const std::string& line) {
    return FileOfReference(PartOf(RootOf(Open(line))));
  };
  EXPECT_EQ(fileOfPump("copied/order/Line"), PathOf("copied/master/Pump"));
  KIVResetSession();
  Move("2026", "2027");
  EXPECT_EQ(fileOfPump("2027/order/Line"), PathOf("2027/master/Pump"));

  // When that file moves on alone, the others are found where they were.
  KIVResetSession();
  // The file was last saved when the project was called 2026, so that is the full path it
  // remembers. From away/from/all the way to a neighbouring folder leads nowhere.
  Move("2027", "2026");
  Move("2026/order/Line.Test", "away/from/all/Line.Test");
  EXPECT_EQ(fileOfPump("away/from/all/Line"), PathOf("2026/master/Pump"));
}

TEST_F(Links, AMissingDocumentIsReportedOnceAndItsLinkSurvivesASave) {
  SaveLinePumpBolt("first/");
  Move("first/Pump.Test", "away");
  Move("first", "second");
  {
    // The block lets go of the handles and the scope before the session is reset.
    KIVDocument* const line = Open("second/Line");
    const KIVISpecObject_var instance = PartOf(RootOf(line));
    const KIVBindFlavorScope insisting(instance, ANYWHERE);
    // The link is asked twice, even with a flavor that insists, but the list below holds one
    // error.
    EXPECT_FALSE(instance->GetReference() || instance->CanGetReference());
    const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
    // The user is told the path where the pump should lie now, in the renamed folder, not the one
    // where it lay when the line was saved.
    EXPECT_EQ(errors->GetError(1)->GetNLSRequestParams()[1], PathOf("second/Pump"));
    EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2001"));
    SetText(instance, "changed meanwhile");
    // The save has to write a link whose target it can't find. If it dropped the link, the steps
    // below could not find the pump again.
    ASSERT_EQ(Services::Save(line), S_OK);
  }
  KIVResetSession();

  Move("second", "third");
  const KIVISpecObject_var instance = PartOf(RootOf(Open("third/Line")));
  Move("away", "third/Pump.Test");
  EXPECT_FALSE(instance->GetReference());  // a read after a failed one does not search again
  const KIVISpecObject_var pump = RootOf(Open("third/Pump"));
  // Once the pump has been opened by itself, the waiting link leads to it without a new search.
  EXPECT_EQ(instance->GetReference(), pump);
  EXPECT_EQ(TextOf(instance), "changed meanwhile");
}

// The copied line finds its pump in the former folder (ERR_2008), and that pump lacks its bolt
// (ERR_2001). Both belong to the opening, so the second round must report them again.
TEST_F(Links, TellWhatIsMissingAtEachOpenAfterTheListWasEmptied) {
  SaveLinePumpBolt("original/");
  fs::copy(PathOf("original/Line").ConvertToChar(), PathOf("copy/Line").ConvertToChar());
  fs::remove(PathOf("original/Bolt").ConvertToChar());
  for (int open = 1; open <= 2; ++open) {
    SCOPED_TRACE(open);
    KIVDocument* const line = Open("copy/Line");
    EXPECT_THAT(TakeErrors(), testing::UnorderedElementsAre("ERR_2008", "ERR_2001"));
    // The same gap met again within one opening adds nothing to the list.
    EXPECT_FALSE(PartOf(PartOf(RootOf(line))->GetReference())->GetReference());
    EXPECT_THAT(TakeErrors(), IsEmpty());
    ASSERT_EQ(Services::Remove(line), S_OK);
  }
}

TEST_F(Links, ADocumentThatComesBackTakesTheMemoryOfOneThatNobodyHolds) {
  SaveLinePumpBolt();
  const KIVISpecObject_var instance = PartOf(RootOf(Open("Pump")));
  const KIVBindFlavorScope insisting(instance, ANYWHERE);
  // Closes the bolt, follows the pump's link so that the bolt is opened again, and returns the
  // document that now stands for the file.
  const auto comeBack = [&](KIVDocument* leaving) {
    EXPECT_EQ(Services::Remove(leaving, /*force=*/1), S_OK);
    EXPECT_EQ(FileOfReference(instance), PathOf("Bolt"));
    return Services::GetDocumentInSession(PathOf("Bolt"));
  };
  KIVDocument* const first = Services::GetDocumentInSession(PathOf("Bolt"));
  SetText(RootOf(first), "not saved");
  // The same address comes back, but with the content of the file: the unsaved text is gone.
  ASSERT_EQ(comeBack(first), first);
  EXPECT_NE(TextOf(RootOf(first)), "not saved");

  // A closed document is not used again for another one while a handle or a lock holds it.
  const KIVDocument_var held(first);
  KIVDocument* const locked = comeBack(first);
  ASSERT_EQ(KIVLockDocument(locked), S_OK);
  KIVDocument* const third = comeBack(locked);
  // The documents held by the handle and by the lock are passed over, while the third, which
  // nobody holds, is used again at once.
  EXPECT_EQ(comeBack(third), third);
  EXPECT_TRUE(held->IsNull() && locked->IsNull());
}

// The bolt is found while the old file lies there, and the new one takes its place just as the
// opening starts. Content remembered from the search would give the old text.
TEST_F(Links, LoadWhatTheFileHoldsWhenItIsOpenedRatherThanWhenItWasFound) {
  SaveLinePumpBolt();
  fs::copy(PathOf("Bolt").ConvertToChar(), folder.Path() / "old");
  KIVDocument* const bolt = Open("Bolt");
  SetText(RootOf(bolt), "new");
  ASSERT_EQ(Services::Save(bolt), S_OK);
  KIVResetSession();
  // The two files change places: the newer one waits under the name "new", and the older one is
  // the bolt for now.
  Move("Bolt.Test", "new");
  Move("old", "Bolt.Test");

  const KIVISpecObject_var instance = PartOf(RootOf(Open("Pump")));
  // The pump's start-up has loaded the bolt already. It must leave the session so that the link
  // opens it a second time.
  ASSERT_EQ(Services::Unload({Services::GetDocumentInSession(PathOf("Bolt"))}), S_OK);
  KIVEventSubscriber subscriber;
  AddCallback(&subscriber, KIVSession::GetPtrSession(), KIVSession::START_OPEN,
              [&](auto...) { Move("new", "Bolt.Test"); });
  const KIVBindFlavorScope insisting(instance, ANYWHERE);
  EXPECT_EQ(TextOf(instance->GetReference()), "new");
}

// The line's start-up follows its parts in order, so files behind the current one may already have
// been read. Two of them are replaced in the middle of this, and the parts must show the newer
// content.
TEST_F(Links, BringWhatLiesInTheFilesEvenIfTheseWereReadAhead) {
  KIVDocument* const line = New("Line");
  const Names names{"1", "2", "damaged", "4", "5", "replaced", "replaced and opened"};
  for (const std::string& name : names) {
    KIVDocument* const part = New(name);
    SetText(RootOf(part), "as at first");
    SaveAs(part, name);
    // Parts are appended in the order of the names, so position i belongs to names[i - 1].
    Use(line, part);
  }
  SaveAs(line, "Line");
  // The file is cut after 5000 bytes. This part alone is lost, and the parts behind it still load.
  folder.Write("damaged.Test", folder.Read("damaged.Test").substr(0, 5000));
  for (const std::string& name : {names[5], names[6]}) {
    const std::string former = folder.Read(name + ".Test");
    KIVDocument* const replaced = Services::GetDocumentInSession(PathOf(name));
    SetText(RootOf(replaced), "by somebody else");
    ASSERT_EQ(Services::Save(replaced), S_OK);
    // The newer file waits aside while the former content lies at the path where reading ahead
    // will meet it.
    Move(name + ".Test", name + " newer");
    folder.Write(name + ".Test", former);
  }
  KIVResetSession();

  Observed().onStartUp = [&](KIVDocument& document) {
    // The fifth part is a point at which the sixth and seventh files may have been read but not
    // yet opened. The seventh is then opened directly, before the line comes to it.
    if (document.StorageName() != PathOf("5")) return;
    for (const std::string& name : {names[5], names[6]}) Move(name + " newer", name + ".Test");
    Open(names[6]);
  };
  const KIVISpecObject_var root = RootOf(Open("Line"));
  Names texts;
  for (int i = 1; i <= std::ssize(names); ++i) {
    const KIVISpecObject_var part = PartOf(root, i)->GetReference();
    texts.push_back(part ? TextOf(part) : "none");
  }
  EXPECT_THAT(texts, ElementsAre("as at first", "as at first", "none", "as at first", "as at first",
                                 "by somebody else", "by somebody else"));
  EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2005"));
}

TEST_F(Links, ThatAreFollowedOneByOneAreReadAheadUntilADocumentIsSaved) {
  KIVDocument* const line = New("Line");
  constexpr int kParts = 30;
  for (int i = 1; i <= kParts; ++i) {
    KIVDocument* const part = New(std::to_string(i));
    SetText(RootOf(part), "as at first");
    SaveAs(part, std::to_string(i));
    Use(line, part);
  }
  SaveAs(line, "Line");
  // As in the test above, file 12 first holds the former content, and the newer one waits aside.
  fs::copy(PathOf("12").ConvertToChar(), folder.Path() / "former");
  KIVDocument* const replaced = Services::GetDocumentInSession(PathOf("12"));
  SetText(RootOf(replaced), "by somebody else");
  ASSERT_EQ(Services::Save(replaced), S_OK);
  Move("12.Test", "newer");
  Move("former", "12.Test");
  KIVResetSession();

  const auto openWithoutParts = [&] {
    // Without this scope the start-up of the line would follow all the links itself and leave none
    // to follow one by one.
    const KIVNoLoadScope noLoad;
    return Open("Line");
  };
  KIVDocument* const opened = openWithoutParts();
  const auto follow = [root = RootOf(opened)](int first, int last) {
    for (int i = first; i <= last; ++i) {
      EXPECT_EQ(TextOf(PartOf(root, i)->GetReference()),
                i == 12 ? "by somebody else" : "as at first");
    }
    // Tells whether files are being read ahead after the last link of this stretch.
    return KIVReadAheadScope::Files() != nullptr;
  };
  EXPECT_FALSE(follow(1, 2));  // after two links, no further files are read ahead
  EXPECT_TRUE(follow(3, 10));
  // File 12 may have been read by now, since links 3 to 10 have been followed. Part 12 must still
  // show the newer text.
  Move("newer", "12.Test");
  EXPECT_TRUE(follow(11, 13));
  // A save ends the reading ahead. One link followed after it doesn't start it again, but the
  // links from 15 on do.
  ASSERT_EQ(Services::Save(opened), S_OK);
  EXPECT_FALSE(follow(14, 14));
  EXPECT_TRUE(follow(15, kParts));
  ASSERT_EQ(Services::Remove(opened), S_OK);
  EXPECT_FALSE(KIVReadAheadScope::Files());
}

// The line knows its parts under "parts/", which is now a link to another folder. What was read
// under one path must be recognized under the other.
TEST_F(Links, UseWhatIsReadAheadAlsoWhereTheFolderHasBecomeALink) {
  KIVDocument* const line = New("Line");
  for (const char* name : {"parts/1", "parts/2", "parts/3"}) {
    // Skips the six characters of "parts/", so the document is called "1", while its file goes
    // into the folder.
    KIVDocument* const part = New(name + 6);
    SaveAs(part, name);
    Use(line, part);
  }
  SaveAs(line, "Line");
  KIVResetSession();
  Move("parts", "larger disk");
  fs::create_directory_symlink("larger disk", folder.Path() / "parts");

  // This scope outlasts Open, so the test can still ask what is left of the files read ahead.
  const KIVReadAheadScope readAhead;
  EXPECT_EQ(Open("Line")->IsPointingAt().Size(), 3);
  for (const char* name : {"parts/2", "parts/3"}) {
    // Nothing is left to take because the opening has used it. Bytes still lying here would mean
    // that the file was read twice.
    EXPECT_FALSE(KIVReadAheadScope::Files()->Take(PathOf(name).ConvertToChar())) << name;
  }
}

// The file beside the pump has the right name but is another document. The link must report that
// rather than lead to the wrong bolt.
TEST_F(Links, PassOverAnotherDocumentOfTheSameName) {
  SaveLinePumpBolt();
  Move("Bolt.Test", "library/Bolt.Test");
  KIVDocument* const stranger = New("Bolt");
  SaveAs(stranger, "Bolt");
  const KIVISpecObject_var instance = PartOf(RootOf(Open("Pump")));
  EXPECT_FALSE(instance->GetReference());
  EXPECT_THAT(stranger->IsPointedBy(), IsEmpty());
  EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2009"));

  SearchIn({"library"});
  // A mere read after the failure would not search again. This call does, now that the search
  // order names the library.
  EXPECT_EQ(KIVSpecUpdateStartUpFromReference(instance, nullptr), S_OK);
  EXPECT_EQ(FileOfReference(instance), PathOf("library/Bolt"));
}

// Both folders hold a copy of the same motor. The search order names 71 first, but the link came
// from 80, so the folder name must decide.
TEST_F(Links, OfAMovedLibraryLeadToTheFolderOfTheSameNameAndSaySoUntilTheyAreSaved) {
  SaveAs(New("Motor"), "library/71/Motor");
  fs::copy(folder.Path() / "library/71", folder.Path() / "library/80");  // to make the next size of
  KIVResetSession();
  KIVDocument* const line = New("Line");
  Use(line, Open("library/80/Motor"));
  SaveAs(line, "Line");
  Move("library", "standard/library");
  for (const Names& told : {Names{"ERR_2026"}, Names{}}) {
    KIVResetSession();
    // The slash at the end of the second directory must make no difference when the folder names
    // are compared.
    SearchIn({"standard/library/71", "standard/library/80/"});
    KIVDocument* const opened = Open("Line");
    EXPECT_EQ(FileOfReference(PartOf(RootOf(opened))), PathOf("standard/library/80/Motor"));
    EXPECT_EQ(TakeErrors(), told);
    // The save writes the new place into the line, so the second round has nothing more to tell.
    ASSERT_EQ(Services::Save(opened), S_OK);
  }
}

// The line went from plant/line to plant/archive/line. One folder up from it there is at first no
// bolt, so the link leads to plant/Bolt. In the second round a bolt lies there and is preferred.
TEST_F(Links, OfAFolderThatMovedFurtherDownLeadWhereTheyDidUnlessAFileCameAlong) {
  KIVDocument *line = New("Line"), *bolt = New("Bolt");
  Use(line, bolt);
  SaveAs(bolt, "plant/Bolt");
  SaveAs(line, "plant/line/Line");
  KIVResetSession();
  Move("plant/line", "plant/archive/line");
  for (const char* const used : {"plant/Bolt", "plant/archive/Bolt"}) {
    // In the first round the bolt is already there; only the second round needs a copy.
    if (!folder.Has(used + std::string(".Test"))) {
      fs::copy(PathOf("plant/Bolt").ConvertToChar(), PathOf(used).ConvertToChar());
    }
    EXPECT_EQ(FileOfReference(PartOf(RootOf(Open("plant/archive/line/Line")))), PathOf(used));
    EXPECT_THAT(TakeErrors(), IsEmpty());
    KIVResetSession();
  }
}

// The line is never saved, so both rounds start from the same link. The first finds nothing beside
// it; the second finds a pump that is another document, and the message differs accordingly.
TEST_F(Links, TellWhatServesInPlaceOfTheFileBesideThem) {
  SaveLinePumpBolt("original/");
  fs::copy(PathOf("original/Line").ConvertToChar(), PathOf("copy/Line").ConvertToChar());
  for (const char* const told : {"ERR_2008", "ERR_2025"}) {
    EXPECT_EQ(FileOfReference(PartOf(RootOf(Open("copy/Line")))), PathOf("original/Pump"));
    EXPECT_THAT(TakeErrors(), ElementsAre(told));
    SaveAs(New("Pump"), "copy/Pump");  // another one
    KIVResetSession();
  }
}

// Each round closes the bolt and changes what lies at its path before the link is asked. Knowledge
// from the time when the document was open must not decide the answer.
TEST_F(Links, OfADocumentThatWasOpenLeadToWhatHasLainThereSince) {
  SaveLinePumpBolt();
  SaveAs(New("Stranger"), "Stranger");
  fs::copy(PathOf("Bolt").ConvertToChar(), folder.Path() / "kept");
  const KIVISpecObject_var instance = PartOf(RootOf(Open("Pump")));
  const struct {
    const char* there;
    // The last case repeats the first, to show that a refusal is not remembered once the right
    // file is back.
    bool canBeFollowed;
  } cases[] = {{"kept", true}, {"Stranger.Test", false}, {nullptr, false}, {"kept", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.there ? c.there : "nothing");
    KIVDocument* bolt = nullptr;
    // In the first round the pump has already brought the bolt into the session, so any success
    // code is accepted.
    ASSERT_TRUE(SUCCEEDED(Services::Open(PathOf("Bolt"), bolt)));
    ASSERT_EQ(Services::Remove(bolt, /*force=*/1), S_OK);
    fs::remove(PathOf("Bolt").ConvertToChar());
    if (c.there) fs::copy(folder.Path() / c.there, PathOf("Bolt").ConvertToChar());
    EXPECT_EQ(instance->CanGetReference(), c.canBeFollowed);
    // Puts the right file back, so that the next round can open the bolt.
    fs::copy(folder.Path() / "kept", PathOf("Bolt").ConvertToChar(),
             fs::copy_options::overwrite_existing);
  }
}

TEST_F(Links, ADamagedDocumentOrALostObjectDoesNotStopItsHolder) {
  SaveLinePumpBolt();
  const std::string whole = folder.Read("Bolt.Test");
  folder.Write("Bolt.Test", whole.substr(0, whole.size() / 2));
  EXPECT_FALSE(PartOf(RootOf(Open("Pump")))->GetReference());
  EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2005"));
  // The damage is told in the list of load errors. No last error may stay behind for a later
  // caller to mistake for its own.
  EXPECT_EQ(LastError(E_FAIL), "no error");
  KIVResetSession();

  folder.Write("Bolt.Test", whole);
  // The bolt now opens without trouble but lacks the object that the link names, which is reported
  // differently from a damaged file.
  LifeCycleObject_var(RootOf(Open("Bolt")))->remove(0);
  EXPECT_FALSE(PartOf(RootOf(Open("Pump")))->GetReference());
  EXPECT_THAT(TakeErrors(), ElementsAre("ERR_2011"));
}

TEST_F(Links, LoadAsFarAsFlavorScopeAndCacheAllow) {
  KIVDocument* part = nullptr;
  ASSERT_EQ(Services::New("KIVPart", part), S_OK);
  ASSERT_EQ(Services::SaveAs(part, folder.File("Bolt.KIVPart")), S_OK);
  // The link is plain bytes and so survives the resets below, unlike the document it was made
  // from.
  const _SEQUENCE_octet link = LinkTo(RootOf(part));
  const struct {
    KIVFlavorParam flavor;
    int noLoad, cache;
    // With the cache on, the default flavor no longer loads, but LINK_PRIORITY does. A scope
    // without loading stops even ANYWHERE, and the last two flavors don't load at all.
    bool loads;
  } cases[] = {{DEFAULT_PRIORITY, 0, 0, true}, {DEFAULT_PRIORITY, 0, 1, false},
               {LINK_PRIORITY, 0, 1, true},    {ANYWHERE, 1, 0, false},
               {IN_SESSION, 0, 0, false},      {DONT_BIND, 0, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    KIVResetSession();
    KIVSettingRepository::GetRepository("KIVCacheSetting")
        ->StoreSetting("ActivationMode", &c.cache);
    std::optional<KIVNoLoadScope> noLoad;
    if (c.noLoad) noLoad.emplace();
    EXPECT_EQ(Bind(link, "KIVISpecObject", c.flavor) != nullptr, c.loads);
    EXPECT_EQ(InSession().size(), c.loads ? 1u : 0u);
    // A link that was not followed on purpose is not an error.
    EXPECT_THAT(TakeErrors(), IsEmpty());
  }
}

TEST_F(Links, NameDocumentsContainersFeaturesAndCopies) {
  KIVDocument *pump = New("Pump"), *bolt = New("Bolt");
  AddNode(RootOf(bolt), "head");
  // The instance in the pump has its own copy of the bolt's head. The copy needs a name of its
  // own, different from that of the instance and that of the bolt.
  const KIVISpecObject_var copy = PartOf(Use(pump, bolt));
  const KIVBaseUnknown_var objects[] = {pump, ContainerOf(pump), RootOf(pump), copy, RootOf(bolt)};
  std::vector<_SEQUENCE_octet> links;
  for (const KIVBaseUnknown_var& object : objects) links.push_back(LinkTo(object));

  SaveAs(pump, "Renamed");  // a link made before the first save still holds
  for (std::size_t i = 0; i < links.size(); ++i) {
    EXPECT_EQ(Bind(links[i], "KIVILinkableObject"), objects[i]) << i;
    for (std::size_t j = 0; j < links.size(); ++j) {
      int equal = -1;
      EXPECT_EQ(KIVCompareName_B(links[i], LinkTo(objects[j]), equal), S_OK);
      // Each link equals a newly made one for the same object and differs from those of the other
      // four.
      EXPECT_EQ(equal, i == j) << i << " " << j;
    }
  }
  // The copy lies in the pump, so its link names the pump and not the bolt it was copied from.
  EXPECT_EQ(KIVCreateDocIdFromNameB(links[3]), pump->GetDocId());
  // A document asked for a feature answers with its root, but a feature doesn't answer for its
  // container. An unknown part at the end of a link is not ignored either.
  EXPECT_EQ(Bind(links[0], "KIVISpecObject"), RootOf(pump));
  EXPECT_FALSE(Bind(links[2], "KIVIContainer"));
  EXPECT_FALSE(Bind(KIVAppendName_B(links[2], "unknown"), "KIVILinkableObject"));
}

// After SaveAs, both files hold the feature that the link names. The document that was saved
// elsewhere wins while it is open; once it is closed, the link leads to the other.
TEST_F(Links, ThatSomebodyRemembersLeadToTheFileThatTheUserWentOnWith) {
  KIVDocument *copy = New("Pump"), *former = nullptr;
  SaveAs(copy, "Pump");
  const KIVLastingLink link(LinkTo(RootOf(copy)));
  SaveAs(copy, "Copy");
  former = Open("Pump");
  EXPECT_EQ(link.Find(), RootOf(copy));
  ASSERT_EQ(Services::Remove(copy), S_OK);
  EXPECT_EQ(link.Find(), RootOf(former));
  ASSERT_EQ(Services::Remove(former), S_OK);
  // Find looks among the open documents and loads nothing.
  EXPECT_FALSE(link.Find());
  copy = Open("Copy");
  EXPECT_EQ(link.Find(), RootOf(copy));
}

TEST_F(Links, KeepNoDocumentInSessionOnceTheirBytesHaveBeenAskedFor) {
  {
    KIVDocument *line = New("Line"), *pump = New("Pump"), *bolt = New("Bolt");
    const KIVISpecAttrAccess_var root(RootOf(bolt));
    ASSERT_EQ(root->SetSpecObject(Key("Partner"), AddNode(RootOf(bolt), "head")), S_OK);
    Use(pump, bolt);
    Use(line, pump);
    SaveAs(line, "Line");
  }
  KIVResetSession();
  // The bolt is opened by itself, so it must stay when the line goes. The pump came only with the
  // line and must go with it, though the bytes of a link in it have been asked for.
  Open("Bolt");
  KIVDocument* const line = Open("Line");
  const KIVISpecAttrAccess_var use(PartOf(PartOf(RootOf(line))->GetReference()));
  // the link to the bolt's partner, as the pump shows it
  EXPECT_FALSE(use->GetLink(Key("Partner")).empty());
  ASSERT_EQ(Services::Remove(line), S_OK);
  EXPECT_THAT(InSession(), ElementsAre("Bolt"));
}

// Every shortened link must name nothing. A link with one changed byte may still lead to the node
// or to nothing, but never to another object.
TEST_F(Links, DamagedBytesNameNothingElse) {
  KIVDocument* const a = New("A");
  const KIVISpecObject_var node = AddNode(RootOf(a), "node");
  const _SEQUENCE_octet link = LinkTo(node);
  for (int length = 0; length < link.length(); ++length) {
    const _SEQUENCE_octet cut(link.data(), length);
    EXPECT_FALSE(Bind(cut, "KIVISpecObject") || KIVCreateDocIdFromNameB(cut)) << length;
    _SEQUENCE_octet garbled = link;
    // This flips the highest and the lowest bit, so the byte is always a different one.
    garbled[length] ^= 0x81;
    const KIVBaseUnknown_var found = Bind(garbled, "KIVISpecObject");
    EXPECT_TRUE(!found || found == node) << length;
  }
}

TEST_F(Links, ToForeignFilesAndIntoTheirOwnDocumentMoveWithTheFolder) {
  {
    KIVDocument *a = New("A"), *drawing = nullptr;
    ASSERT_EQ(Services::Open(folder.Write("first/wheel.cgr", "triangles"), drawing), S_OK);
    const KIVISpecAttrAccess_var root(RootOf(a)), node(AddNode(RootOf(a), "node"));
    ASSERT_EQ(root->SetSpecObject(Key("Outside"), drawing), S_OK);
    // The node points to the container of its own document. After the file has been renamed to B,
    // that link must lead into B and not look for A.
    ASSERT_EQ(node->SetSpecObject(Key("Outside"), ContainerOf(a)), S_OK);
    SaveAs(a, "first/A");
  }
  KIVResetSession();
  Move("first/A.Test", "first/B.Test");
  Move("first", "second");

  KIVDocument* const b = Open("second/B");
  const KIVISpecAttrAccess_var root(RootOf(b)), node(PartOf(RootOf(b)));
  EXPECT_EQ(KIVCreateDocIdFromNameB(root->GetLink(Key("Outside")))->GetIdentifier(),
            folder.File("second/wheel.cgr"));
  // Asking for the bytes of the link and its path has not loaded the drawing. GetObject below
  // does.
  EXPECT_THAT(InSession(), ElementsAre("B"));
  EXPECT_TRUE(root->GetObject(Key("Outside")));
  EXPECT_EQ(node->GetObject(Key("Outside")), ContainerOf(b));
  EXPECT_THAT(NamesOf(b->IsPointingAt()), ElementsAre("wheel"));
}

TEST_F(Links, OfADocumentCanBeListedAndRedirected) {
  SaveLinePumpBolt();
  // The screw is a copy of the bolt, so the object that the link names also exists in it.
  fs::copy(folder.Path() / "Bolt.Test", folder.Path() / "Screw.Test");
  KIVDocument* const pump = Open("Pump");
  const KIVIPointedSymbols_var symbols(pump);
  // The pump has no link to the line, so there is nothing to replace.
  EXPECT_EQ(symbols->ReplacePointedDocument(IdOf("Line"), IdOf("Screw")), E_FAIL);
  ASSERT_EQ(symbols->ReplacePointedDocument(IdOf("Bolt"), IdOf("Screw")), S_OK);
  EXPECT_TRUE(pump->GetDirty());

  KIVListValKIVBaseUnknown_var ids, *listed = nullptr;
  ASSERT_EQ(symbols->ListPointedDocuments(2, ids), S_OK);
  EXPECT_THAT(ids, ElementsAre(IdOf("Screw")));
  EXPECT_EQ(symbols->GetLinkCount(IdOf("Bolt")), 0);
  ASSERT_EQ(KIVIExternalLinks_var(pump)->ListLinks(listed), S_OK);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> links(listed);
  ASSERT_EQ(links->Size(), 1);
  const KIVIExternalLink_var link((*links)[1]);
  // The list shows the link without loading its target. The object appears once the reference has
  // been followed.
  EXPECT_FALSE(link->GetPointedObject());

  EXPECT_EQ(FileOfReference(PartOf(RootOf(pump))), PathOf("Screw"));
  EXPECT_EQ(link->GetPointedObject(), Services::GetDocumentInSession(IdOf("Screw")));
}

// The redirection stays although the command fails. Taking back the command must not clear the
// mark of a changed document too, or the new target would be lost at closing.
TEST_F(Links, ARedirectionThatOutlastsAFailedCommandStillWantsSaving) {
  SaveLinePumpBolt();
  fs::copy(folder.Path() / "Bolt.Test", folder.Path() / "Screw.Test");
  KIVDocument* const pump = Open("Pump");
  KIVApplication application("test");
  const HRESULT result = application.Transaction([&] {
    (void)RootOf(pump)->SetName("taken back");
    (void)KIVIPointedSymbols_var(pump)->ReplacePointedDocument(IdOf("Bolt"), IdOf("Screw"));
    throw std::runtime_error("the command fails");
  });
  EXPECT_EQ(result, E_UNEXPECTED);
  EXPECT_EQ(FileOfReference(PartOf(RootOf(pump))), PathOf("Screw"));
  EXPECT_TRUE(pump->GetDirty());
}

TEST_F(Links, TheLocatorLooksBesideADocumentAndInTheSearchOrder) {
  SaveLinePumpBolt("machine/");
  KIVDocLocatorManager* const locator = KIVDocLocatorManager::GetDocLocatorManager();
  KIVIDocDescriptor_var descriptor;
  // No file lies at this path, and without a neighbour or a search order there is nowhere else to
  // look.
  EXPECT_EQ(locator->Retrieve(IdOf("Bolt"), nullptr, descriptor), E_FAIL);
  // The line serves as the neighbour: the bolt is looked for in its folder.
  EXPECT_EQ(locator->Retrieve(IdOf("Bolt"), IdOf("machine/Line"), descriptor), S_OK);
  SearchIn({"machine"});
  ASSERT_EQ(locator->Retrieve(IdOf("Bolt"), nullptr, descriptor), S_OK);
  EXPECT_THAT(InSession(), IsEmpty());

  KIVDocument* bolt = nullptr;
  // Retrieve has only found the file. The document is opened here, from the place found and not
  // from the path asked for.
  ASSERT_EQ(descriptor->GetDocument(bolt), S_OK);
  EXPECT_EQ(bolt->StorageName(), PathOf("machine/Bolt"));
}

}  // namespace
