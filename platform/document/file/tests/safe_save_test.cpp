// A save loses nothing: not by a crash, a full disk, missing rights or a second user.

#include <signal.h>
#include <sqlite3.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

#include "platform/command/KIVApplication.h"
#include "platform/document/file/KIVFileSystem.h"
#include "platform/document/file/KIVSqlite.h"
#include "platform/document/file/tests/FileTestModel.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVUuid.h"

namespace file_test {
namespace {

namespace fs = std::filesystem;

constexpr const char* kName = "A.KIVProcess";

/// Writes one edition number all over a document of several blocks.
void WriteEdition(KIVDocument* document, int edition) {
  // The 400 things are made on the first call; later editions overwrite them.
  if (!Member(document, "thing")) {
    for (int i = 0; i < 400; ++i) NewThing(document, "thing");
  }
  for (const KIVISpecObject_var member : RootOf(document)->ListMembersHere("KIVISpecObject")) {
    Feature(member).SetInteger("Count", edition);
    // The length changes with the edition: 150 for edition 1, 250 for 2, 50 for 3, then again from
    // the start. Blocks therefore have to grow and shrink.
    Feature(member).SetText("Text", std::string(50 + edition % 3 * 100, 'x'));
  }
}

/// 0 when there is no file; -1 for a mixture.
int EditionIn(const KIVUnicodeString& path) {
  if (!fs::exists(path.ConvertToChar())) return 0;
  KIVDocument* const document = Open(path);
  const auto members = RootOf(document)->ListMembersHere("KIVISpecObject");
  // Any other number of members counts as a mixture. Once the edition is -1 it stays so, because
  // the members carry positive numbers.
  int edition = members.Size() == 400 ? Member(document, "thing").Integer("Count") : -1;
  for (const KIVISpecObject_var member : members) {
    if (Feature(member).Integer("Count") != edition) edition = -1;
  }
  Close(document);
  return edition;
}

/// What a child process tells before it is killed: the editions that it has begun to save, and
/// saved.
struct Progress {
  // Atomic, because one process writes them while another reads. They differ from just before a
  // save until just after it.
  std::atomic<int> begun, saved;
};

// Runs in the forked child and must not return into the test there. An exception therefore ends in
// _exit, which runs no destructors and so leaves the parent's folder alone.
[[noreturn]] void SaveForEver(const KIVUnicodeString& path, Progress& progress) try {
  KIVDocument* const document = NewDocument(path);
  for (int edition = 1;; ++edition) {
    WriteEdition(document, edition);
    // A file that was touched is written whole again.
    if (edition % 3 == 0) fs::last_write_time(path.ConvertToChar(), fs::file_time_type());
    // Set before the save, and saved after it, so that whenever the kill comes, the file has to
    // hold one of these two editions.
    progress.begun = edition;
    Save(document);
    progress.saved = edition;
  }
} catch (...) {
  _exit(1);
}

TEST(SafeSave, AKilledProcessLeavesTheOldOrTheNewDocument) {
  // A shared mapping, so that the parent still reads what the child wrote after the child is dead.
  void* const shared =
      mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  int insideASave = 0, withJournal = 0;
  Repeat(24, [&](std::mt19937& random) {
    const TemporaryFolder folder;
    const KIVUnicodeString path = folder.File(kName);
    NewThing(NewDocument(""), "defines the catalog");
    // Built anew in the same memory for each round, which puts both numbers back to 0.
    Progress& progress = *new (shared) Progress{};
    const pid_t child = fork();
    if (child == 0) SaveForEver(path, progress);
    ASSERT_GT(child, 0);

    // Waits until edition 1, 2, 3 or 4 has been begun. As long as the child runs, waitpid with
    // WNOHANG gives 0; anything else means that it ended by itself.
    for (const int edition = 1 + random() % 4; progress.begun < edition; usleep(50)) {
      ASSERT_EQ(waitpid(child, nullptr, WNOHANG), 0) << "a save failed";
    }
    // The upper bound is itself random, from 1000 to 16000 microseconds, so that kills fall early
    // as well as late in a save.
    usleep(random() % (1000 << random() % 5));
    kill(child, SIGKILL);
    // Waits for the end of the child, so that nobody writes any more when the file is read.
    waitpid(child, nullptr, 0);

    insideASave += progress.begun > progress.saved;
    withJournal += folder.Has(std::string(kName) + "-journal");
    // If edition 3 was begun and 2 saved, both are right, and a mixture, -1, is not. Before the
    // first save is complete, 0 for a missing file is allowed too.
    EXPECT_THAT(EditionIn(path), testing::AnyOf(progress.saved.load(), progress.begun.load()));

    // A save by somebody else over the remains has to clear them away: one file is left in the
    // folder, with no journal or scratch file.
    KIVDocument* const next = NewDocument("");
    ASSERT_EQ(KIVDocumentServices::SaveAs(next, path), S_OK);
    Close(next);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.Path()), {}), 1) << "something is left";
  });
  munmap(shared, sizeof(Progress));
  std::printf("%d kills inside a save, %d left a journal\n", insideASave, withJournal);
}

TEST(SafeSave, APathIsRefusedOrGoodForLaterSavesAndOpens) {
  const TemporaryFolder folder;
  const std::string deep = std::string(200, 'a') + "/" + std::string(150, 'b') + "/";
  fs::create_directories(folder.Path() / deep);
  // 244 characters and the 11 of the ending make 255, the usual limit for one name, so nothing can
  // be appended to it. Below the folders of 200 and 150 characters the path is at least 607 long
  // and is refused at the first save.
  const std::string longest = std::string(244, 'c') + ".KIVProcess";
  EXPECT_EQ(SaveError(NewDocument(folder.File(deep + longest))), "ERR_2007");

  // Percent sign, hash and question mark have a meaning in a URI; here they must be taken as plain
  // characters of the name.
  const KIVUnicodeString file = folder.File("%41 #1?/" + longest);
  KIVDocument* const document = NewDocument(file);
  // The first round creates the file and the second changes an existing one, which may need other
  // names beside it.
  for (const int edition : {1, 2}) {
    WriteEdition(document, edition);
    Save(document);
  }
  Close(document);
  EXPECT_EQ(EditionIn(file), 2);
}

class SavedOnce : public testing::Test {
 protected:
  SavedOnce() {
    WriteEdition(m_document, 1);
    Save(m_document);
    // Open to everyone, because some tests go on in a process that has given up its privileges.
    fs::permissions(m_folder.Path(), fs::perms::all);
    fs::permissions(m_file, fs::perms(0666));
  }
  // This body runs before the members are destroyed, so m_folder has its rights back by then, also
  // after a test that made it read-only.
  ~SavedOnce() override { fs::permissions(m_folder.Path(), fs::perms::owner_all); }

  /// Leaves the file half written, with the journal that can mend it.
  void InterruptASave() {
    const std::string before = m_folder.Read(kName);
    ASSERT_TRUE(InNewProcess([&] {
      // Left open on purpose: closing it would roll the transaction back and remove the journal.
      auto* const neverClosed = new KIVSqliteDatabase(m_file);
      // With a cache of one page, changed pages have to go to the file before any commit, and the
      // old ones are kept in the journal.
      neverClosed->Execute(
          "PRAGMA cache_size = 1; BEGIN; UPDATE block SET features = zeroblob(90000)");
    }));
    ASSERT_NE(m_folder.Read(kName), before);
  }

  // A refused save must leave no trace: the file, the content in memory, the dirty mark and the
  // number of entries in the folder are all as before.
  void ExpectRefusedSave(KIVDocument* document, const char* error) {
    const std::string file = m_folder.Read(kName), content = Everything(document);
    const auto entries = [&] { return std::distance(fs::directory_iterator(m_folder.Path()), {}); };
    const auto entriesBefore = entries();
    EXPECT_EQ(SaveError(document), error);
    // Compared within EXPECT_TRUE, so that a failure does not print whole files.
    EXPECT_TRUE(m_folder.Read(kName) == file);
    EXPECT_TRUE(Everything(document) == content);
    EXPECT_TRUE(document->GetDirty());
    EXPECT_EQ(entries(), entriesBefore);
  }

  const TemporaryFolder m_folder;
  const KIVUnicodeString m_path = m_folder.File(kName);
  const fs::path m_file = m_path.ConvertToChar();
  KIVDocument* const m_document = NewDocument(m_path);
};

TEST_F(SavedOnce, AFullDiskRefusesTheSaveAndTheNextOneCatchesUp) {
  const rlim_t size = fs::file_size(m_file);
  // Room for nothing; for a part of the journal; for the journal, but not for the file to grow.
  for (const rlim_t room : {rlim_t{0}, size / 2, size + 8192}) {
    SCOPED_TRACE(room);
    const std::string original = m_folder.Read(kName);
    EXPECT_TRUE(InNewProcess([&] {
      KIVDocument* const document = Open(m_path);
      KIVDocument* const unsaved = NewDocument(m_folder.File("B.KIVProcess"));
      WriteEdition(document, 2);
      WriteEdition(unsaved, 2);
      // Without this, a write beyond the limit would kill the process by a signal; ignored, it
      // makes the write fail with an error, much as on a full disk.
      signal(SIGXFSZ, SIG_IGN);
      // Just the soft limit is lowered. The hard one stays infinite, so that the limit can be
      // lifted again below.
      rlimit limit{room, RLIM_INFINITY};
      ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
      ExpectRefusedSave(document, "ERR_2007");
      // This document has no file yet, so its refusal must not leave one behind either.
      ExpectRefusedSave(unsaved, "ERR_2007");

      limit.rlim_cur = RLIM_INFINITY;
      ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
      Save(document);
    }));
    EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(EditionIn(m_path), 2); }));
    // Puts the first edition back, so that each limit meets the same file.
    m_folder.Write(kName, original);
  }
}

TEST_F(SavedOnce, AReadThatFailsForAMomentIsNotTakenForDamage) {
  EXPECT_TRUE(InNewProcess([&] {
    // Static, so that the lambda needs no capture and can become a plain function pointer.
    static int untilFailure = 0;
    const auto read = +[](int file, void* bytes, std::size_t count, off_t offset) -> ssize_t {
      // Fails exactly one read: with 3 the counter passes 2 and 1, and the third call reaches 0.
      // After that it is negative and reads work again.
      if (--untilFailure != 0) return pread(file, bytes, count, offset);
      errno = EIO;
      return -1;
    };
    sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
    // Which of the two names is in use depends on how SQLite was built, so both are replaced and
    // the results are ignored.
    for (const char* const call : {"pread", "pread64"}) {
      (void)files->xSetSystemCall(files, call, reinterpret_cast<sqlite3_syscall_ptr>(read));
    }
    for (int failing = 1; failing <= 12; ++failing) {
      untilFailure = failing;
      // ERR_2005 is the answer to a damaged file. Another error is fine here, and so is none, when
      // opening needs fewer reads than this.
      EXPECT_NE(OpenError(m_path), "ERR_2005") << failing;
    }
  }));
}

TEST_F(SavedOnce, ASaveThatFailsAtItsLastStepIsNotTakenForSomebodyElses) {
  EXPECT_TRUE(InNewProcess([&] {
    KIVDocument* const document = Open(m_path);
    WriteEdition(document, 2);
    sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
    const auto fail = reinterpret_cast<sqlite3_syscall_ptr>(+[](const char*) { return -1; });
    // Deleting the journal is what completes a commit in SQLite, so this failure comes after the
    // new pages have reached the file.
    ASSERT_EQ(files->xSetSystemCall(files, "unlink", fail), SQLITE_OK);
    EXPECT_EQ(SaveError(document), "ERR_2007");  // the file is written, but its journal stays
    ASSERT_EQ(files->xSetSystemCall(files, "unlink", nullptr), SQLITE_OK);

    // A second failure, of another kind, follows the first. The document must still know the file
    // as its own, so that the last save is not refused as it would be over foreign work.
    WriteEdition(document, 3);
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit{0, RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
    EXPECT_EQ(SaveError(document), "ERR_2007");
    limit.rlim_cur = RLIM_INFINITY;
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
    Save(document);
  }));
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(EditionIn(m_path), 3); }));
}

TEST_F(SavedOnce, AWholeSaveThatFailsAmongItsBlocksLeavesTheOldFile) {
  EXPECT_TRUE(InNewProcess([&] {
    // More than the database keeps in memory, so that blocks reach the disk while others are made.
    KIVDocument* const document = Open(m_path);
    // 700 texts of 5000 characters make 3.5 million, far above the limit of 1048576 bytes set
    // below, so the save breaks off in the middle.
    for (int i = 0; i < 700; ++i) NewThing(document, "big").SetText("Text", std::string(5000, 'x'));
    // A file that was touched meanwhile is written whole.
    fs::last_write_time(m_file, fs::last_write_time(m_file) - std::chrono::hours(1));
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit{1 << 20, RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
    ExpectRefusedSave(document, "ERR_2007");

    limit.rlim_cur = RLIM_INFINITY;
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
    Save(document);
    Close(document);
    EXPECT_EQ(RootOf(Open(m_path))->ListMembersHere("KIVISpecObject").Size(), 400 + 700);
  }));
}

TEST_F(SavedOnce, AChainTooLongToOpenIsNotSaved) {
  // Two ways to hang one feature below another: as an owned part, and as an instance of a
  // reference.
  const std::function<void(const Feature&, const Feature&)> ways[] = {
      [](const Feature& upper, const Feature& lower) { upper.Set("Part", lower); },
      [](const Feature& upper, const Feature& lower) {
        ASSERT_EQ(KIVSpecObjServices::PlugInstanceToReference(lower, upper, 0), S_OK);
      }};
  for (const auto& hang : ways) {
    const Feature top = NewThing(m_document, "top");
    Feature last = top;
    // With the top, 4095 links make a chain of 4096 features, which can still be saved and opened.
    // One more above it is too many.
    for (int length = 1; length < 4096; ++length) {
      const Feature next = NewThing(m_document, "link");
      // The exchange hands over the old end as the upper feature and makes the new one the end for
      // the next round.
      hang(std::exchange(last, next), next);
    }
    Save(m_document);
    EXPECT_TRUE(InNewProcess([&] { Open(m_path); }));

    // The end of the chain lies in a block that this save does not write.
    for (int i = 0; i < 200; ++i) NewThing(m_document, "filler");
    Save(m_document);
    const Feature above = NewThing(m_document, "above");
    KIVApplication application("test");
    // Hanging the chain is a transaction of its own, so that one Undo shortens it again and the
    // document can be saved.
    ASSERT_EQ(application.Transaction([&] { hang(above, top); }), S_OK);
    ExpectRefusedSave(m_document, "ERR_2007");
    EXPECT_EQ(KIVDocumentServices::SaveAs(m_document, m_folder.File("B.KIVProcess")), E_FAIL);
    ASSERT_EQ(m_document->Undo(), S_OK);
    Save(m_document);
  }
}

TEST_F(SavedOnce, ASaveLeavesTheScratchFileOfALiveSaveAlone) {
  const KIVScratchFile live(m_file, KIVScratchFile::Readers::Owner);
  // Without its file the document has to be written whole, while another scratch file for the same
  // path is in use.
  fs::remove(m_file);
  Save(m_document);
  EXPECT_TRUE(fs::exists(live.Path()));
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(EditionIn(m_path), 1); }));
}

TEST_F(SavedOnce, TwoProcessesNeverGiveOutTheSameIdentifiers) {
  for (const char* const name : {"first", "second"}) {
    ASSERT_TRUE(InNewProcess([&] {
      // Neither process saves its new feature, so nothing in the file can tell the second which
      // identifiers the first has used. The results come back through files in the folder.
      KIVUuid ofFeature;
      ASSERT_EQ(KIVIUuid_var(NewThing(Open(m_path), "new"))->GetUuid(ofFeature), S_OK);
      m_folder.Write(std::string(name) + " feature", ofFeature.ToString());
      m_folder.Write(name, KIVUuid().ToString());
    }));
  }
  EXPECT_NE(m_folder.Read("first feature"), m_folder.Read("second feature"));
  EXPECT_NE(m_folder.Read("first"), m_folder.Read("second"));
}

TEST_F(SavedOnce, MissingRightsRefuseTheSave) {
  // In the first case the file may be written but nothing can be created beside it; in the second
  // it is the other way round.
  const struct {
    const char* what;
    int folder, file;
  } cases[] = {{"the folder", 0555, 0666}, {"the file", 0777, 0444}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Rights given up here do not affect the test process, which has to set up the next case.
    EXPECT_TRUE(InNewProcess([&] {
      KIVDocument* const document = Open(m_path);
      WriteEdition(document, 2);
      // Done after the document is open and before the privileges go, because the lesser user may
      // not be able to change these rights.
      fs::permissions(m_file, fs::perms(c.file));
      fs::permissions(m_folder.Path(), fs::perms(c.folder));
      GiveUpPrivileges();
      ExpectRefusedSave(document, "ERR_2007");
    }));
  }
}

TEST_F(SavedOnce, ADocumentCanBeSavedOnceTheUserHasMendedItsRights) {
  EXPECT_TRUE(InNewProcess([&] {
    // Privileges go first, so that the file belongs to the lesser user, who can then change its
    // rights himself.
    GiveUpPrivileges();
    const KIVUnicodeString own = m_folder.Write("Own.KIVProcess", m_folder.Read(kName));
    fs::permissions(own.ConvertToChar(), fs::perms(0444));
    KIVDocument* const document = Open(own);
    WriteEdition(document, 2);
    // The file was already read-only when it was opened, which has an error of its own. Once the
    // rights are mended, the same open document can be saved.
    EXPECT_EQ(SaveError(document), "ERR_2028");
    fs::permissions(own.ConvertToChar(), fs::perms(0644));
    EXPECT_EQ(SaveError(document), "");
  }));
}

TEST_F(SavedOnce, TheWorkOfSomebodyElseIsReplacedOnlyBySaveAs) {
  ASSERT_TRUE(InNewProcess([&] {
    WriteEdition(Open(m_path), 2);
    Save(Open(m_path));
  }));
  WriteEdition(m_document, 3);
  ExpectRefusedSave(m_document, "ERR_2027");
  // A new document that never read the file gets another error than one whose file has changed
  // since.
  EXPECT_TRUE(InNewProcess([&] { ExpectRefusedSave(NewDocument(m_path), "ERR_2006"); }));
  // Even when the file is no document any more, a plain save does not replace it.
  m_folder.Write(kName, "a letter");
  ExpectRefusedSave(m_document, "ERR_2027");

  ASSERT_EQ(KIVDocumentServices::SaveAs(m_document, m_path), S_OK);
  Close(m_document);
  EXPECT_EQ(EditionIn(m_path), 3);
}

TEST_F(SavedOnce, AFileThatSufferedMeanwhileIsWrittenWhole) {
  // Each case harms the file behind the back of the open document, which still holds the whole
  // content.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"deleted", [&] { fs::remove(m_file); }},
      {"lost a block", [&] { RunSql(m_path, "DELETE FROM block WHERE no = 2"); }},
      {"save interrupted", [&] { InterruptASave(); }},
      {"deleted, but not its journal", [&] { InterruptASave(), fs::remove(m_file); }},
  };
  for (const auto& [what, harm] : cases) {
    SCOPED_TRACE(what);
    usleep(20'000);  // file times go in ticks
    harm();
    // A single feature changes, so a save of the changes alone would not bring back what the file
    // has lost.
    Member(m_document, "thing").SetText("Text", what);
    Save(m_document);
    const std::string saved = Everything(m_document);
    EXPECT_TRUE(InNewProcess([&] { EXPECT_TRUE(Everything(Open(m_path)) == saved); }));
  }
}

TEST_F(SavedOnce, AWholeSaveKeepsRightsAndSymbolicLinks) {
  // The path becomes a link to the real file, and the changed file time calls for a whole save.
  // That save must replace the content behind the link, and neither the link nor the mode 0640.
  const fs::path real = m_folder.Path() / "real";
  fs::rename(m_file, real);
  fs::create_symlink(real, m_file);
  fs::permissions(real, fs::perms(0640));
  fs::last_write_time(real, fs::file_time_type());
  WriteEdition(m_document, 2);
  ASSERT_EQ(KIVDocumentServices::SaveAs(m_document, m_path), S_OK);
  Close(m_document);
  EXPECT_TRUE(fs::is_symlink(m_file));
  EXPECT_EQ(fs::status(real).permissions(), fs::perms(0640));
  EXPECT_EQ(EditionIn(m_path), 2);
}

TEST_F(SavedOnce, AnInterruptedSaveIsRolledBackAlsoWithoutWriteAccess) {
  Close(m_document);
  InterruptASave();
  const std::string halfWritten = m_folder.Read(kName);
  // Under another name there is no journal beside the file, so the half-written content can't be
  // mended and counts as damage.
  EXPECT_EQ(OpenError(m_folder.Write("WithoutJournal.KIVProcess", halfWritten)), "ERR_2005");

  // Now neither the file nor the folder can be written, so the old edition must be made out from
  // the journal without changing a byte on the disk.
  fs::permissions(m_file, fs::perms(0444));
  fs::permissions(m_folder.Path(), fs::perms(0555));
  EXPECT_TRUE(InNewProcess([&] {
    GiveUpPrivileges();
    EXPECT_EQ(EditionIn(m_path), 1);
  }));
  EXPECT_TRUE(m_folder.Read(kName) == halfWritten);

  fs::permissions(m_folder.Path(), fs::perms::owner_all);
  fs::permissions(m_file, fs::perms(0644));
  // With write access, opening the file rolls it back for good, and the journal is gone
  // afterwards.
  EXPECT_EQ(EditionIn(m_path), 1);
  EXPECT_FALSE(m_folder.Has(std::string(kName) + "-journal"));
}

TEST_F(SavedOnce, ABackupStaysWhatItIsBesideTheJournalOfAnInterruptedSave) {
  const std::string backup = m_folder.Read(kName);
  WriteEdition(m_document, 2);
  Save(m_document);
  Close(m_document);
  InterruptASave();
  // The backup holds edition 1, while the journal beside it comes from an interrupted save over
  // edition 2. Rolling that journal back would put pages of edition 2 into the backup.
  m_folder.Write(kName, backup);

  fs::permissions(m_file, fs::perms(0444));
  fs::permissions(m_folder.Path(), fs::perms(0555));
  EXPECT_TRUE(InNewProcess([&] {
    GiveUpPrivileges();
    // The foreign journal has to be passed over even by a reader who can't remove it. With write
    // access it is deleted, and the backup stays the same byte for byte.
    EXPECT_EQ(EditionIn(m_path), 1);
  }));
  fs::permissions(m_folder.Path(), fs::perms::owner_all);
  fs::permissions(m_file, fs::perms(0644));
  EXPECT_EQ(EditionIn(m_path), 1);
  EXPECT_TRUE(m_folder.Read(kName) == backup);
  EXPECT_FALSE(m_folder.Has(std::string(kName) + "-journal"));
}

}  // namespace
}  // namespace file_test
