/*
 * Drives settings, message catalogs, file writing, paths, environment switches and time through
 * their public calls, mostly on real files. The fixture gives a test its own folder, Put fills it,
 * and ScopedEnv points the data or settings path at it before anything is read. Repositories and
 * switches keep what they have read for a session, so tests that need a second reading call
 * KIVResetSession in between.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVKeyFile.h"
#include "platform/system/KIVMemoryUse.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"

namespace fs = std::filesystem;

namespace {

struct Configuration : testing::Test {
  // Creates the parent folders first, because KIVWriteFile fails where they don't exist. The full
  // path is returned even if the write failed, which is only recorded as a failed expectation.
  fs::path Put(const fs::path& name, std::string_view content) const {
    const fs::path path = folder / name;
    fs::create_directories(path.parent_path());
    EXPECT_EQ(KIVWriteFile(path, content), S_OK);
    return path;
  }

  const TemporaryFolder temporary;
  // Initialised from temporary, so it must stay declared after it.
  const fs::path folder = temporary.Path();
};

TEST(ShippedData, EveryCatalogAndRepositoryIsWellFormed) {
  int files = 0;
  for (const auto& entry : fs::recursive_directory_iterator(KIVGetDataFolder())) {
    if (entry.path().extension() != ".txt") continue;
    EXPECT_TRUE(KIVKeyFile::Read(entry.path())) << entry.path();
    ++files;
  }
  // Without this count an empty or wrong data folder would pass, as the loop would check nothing.
  EXPECT_GT(files, 0);
}

TEST_F(Configuration, MessagesTakeTheirParametersOnce) {
  // Mixes both line endings, swapped parameters, a quoted value with escapes and a last line
  // without an end.
  Put("messages/Test.txt",
      "# comment\r\nBoth = /P2 then /P1\nQuoted = \" \\\"a\\\"\\n\"\nOdd = 5%% /P "
      "/P0/P3/P99999999999.");
  const ScopedEnv data("KIVDataPath", folder.c_str());
  // The second text itself contains /P1. It must come out as it is, which shows that inserted text
  // isn't searched again.
  const KIVUnicodeString parameters[] = {"one", "/P1/two"};
  // With two parameters, "Odd" keeps the bare /P, while /P0, /P3 and the number too large for an
  // int vanish, leaving "5%% /P .".
  const std::pair<const char*, const char*> cases[] = {{"Both", "/P1/two then one"},
                                                       {"Quoted", " \"a\"\n"},
                                                       {"Odd", "5%% /P ."},
                                                       {"Missing", "fallback"}};
  for (const auto& [key, text] : cases) {
    EXPECT_EQ(KIVMsgCatalog::BuildMessage("Test", key, parameters, 2, "fallback"), text);
  }
  // Only a message catalog of this name was written, and it must not be taken for a resource
  // catalog.
  EXPECT_EQ(KIVRscCatalog::LoadRscCatalog("Test"), E_FAIL);
}

TEST_F(Configuration, ADamagedFileCountsAsAbsent) {
  const ScopedEnv data("KIVDataPath", folder.c_str());
  const ScopedEnv users("KIVSettingPath", (folder / "user").c_str());
  Put("settings/Test.txt", "Good = 7");
  // The NUL needs the length constructor, since a literal "\0" would convert to an empty string.
  const std::string damages[] = {"no sign",   "= 1",          "A = \"open",  "A = \"x\\",
                                 "A = [1, 2", "A = [1] more", "A = \"x\" y", std::string(1, '\0')};
  for (const std::string& damage : damages) {
    SCOPED_TRACE(damage);
    // The good line comes first, to show that one damaged line discards the whole file and not
    // just the rest of it.
    Put("messages/Test.txt", "Good = 1\n" + damage);
    Put("user/Test.txt", "Good = 1\n" + damage);
    KIVResetSession();
    EXPECT_EQ(KIVMsgCatalog::LoadMsgCatalog("Test"), E_FAIL);
    int value = 0;
    // 7 comes from the data folder. Reading 1 would mean that the damaged user file was used in
    // part.
    KIVSettingRepository::GetRepository("Test")->ReadSetting("Good", &value);
    EXPECT_EQ(value, 7);
  }
}

TEST_F(Configuration, ChangedSettingsReachTheNextSessionWithTheirTypes) {
  // This folder doesn't exist yet, and SaveRepository isn't called: the reset itself has to create
  // the folder and save.
  const ScopedEnv users("KIVSettingPath", (folder / "new").c_str());
  const int numbers[] = {3, -4};
  // "12" must come back as text and not as a number; the other text holds the characters that
  // delimit lists and strings.
  const KIVUnicodeString texts[] = {"12", " a, \"b\"]\n\\é"};
  KIVSettingRepository* tree = KIVSettingRepository::GetRepository("TreeCustomize");
  tree->StoreSetting("numbers", numbers, 2);
  tree->StoreSetting("# = texts", texts, 2);
  KIVResetSession();

  tree = KIVSettingRepository::GetRepository("TreeCustomize");
  // The 9 lies beyond the two stored numbers, so it shows whether a read touches more elements
  // than it reports.
  int readNumbers[] = {0, 0, 9};
  KIVUnicodeString readTexts[2];
  // Texts asked for as numbers give a count of 0, even though "12" could be converted.
  EXPECT_EQ(tree->ReadSetting("# = texts", readNumbers, 3), 0);
  EXPECT_EQ(tree->ReadSetting("numbers", readNumbers, 1), 1);
  EXPECT_THAT(readNumbers, testing::ElementsAre(3, 0, 9));
  EXPECT_EQ(tree->ReadSetting("numbers", readNumbers, 3), 2);
  EXPECT_THAT(readNumbers, testing::ElementsAre(3, -4, 9));
  EXPECT_EQ(tree->ReadSetting("# = texts", readTexts, 2), 2);
  EXPECT_THAT(readTexts, testing::ElementsAreArray(texts));
  EXPECT_EQ(KIVSettingRepository::GetRepository("Unknown"), nullptr);
  EXPECT_EQ(KIVSettingRepository::GetPreferenceRepository("TreeCustomize"), nullptr);
}

TEST_F(Configuration, AStoreLeavesWhatOthersHaveWritten) {
  const ScopedEnv users("KIVSettingPath", folder.c_str());
  const auto store = [](const char* key, int value) {
    auto* const tree = KIVSettingRepository::GetRepository("TreeCustomize");
    tree->StoreSetting(key, &value);
    return tree->SaveRepository();
  };
  EXPECT_EQ(store("mine", 1), S_OK);
  // Replaces the file behind the repository's back, as a second running session would.
  Put("TreeCustomize.txt", "mine = 2\nother = \"of another session\"\n");
  EXPECT_EQ(store("also mine", 3), S_OK);
  // Only keys stored since the last save are merged into the file. "mine" was saved before, so the
  // other session's 2 stands, and just "also mine" is added.
  EXPECT_EQ(KIVReadFile(folder / "TreeCustomize.txt"),
            "\"also mine\" = 3\nmine = 2\nother = \"of another session\"\n");

  const std::string damaged = "mine = 2\nother = \"open\n";
  Put("TreeCustomize.txt", damaged);
  // A file that can't be parsed can't be merged, so the save must fail rather than overwrite what
  // the user might still repair.
  EXPECT_EQ(store("mine", 4), E_FAIL);
  EXPECT_EQ(KIVReadFile(folder / "TreeCustomize.txt"), damaged);
  Put("TreeCustomize.txt", "other = 5\n");
  // The 4 from the failed save is still pending and is written now without a new store. "also
  // mine" had been saved already, so it doesn't return.
  EXPECT_EQ(KIVSettingRepository::GetRepository("TreeCustomize")->SaveRepository(), S_OK);
  EXPECT_EQ(KIVReadFile(folder / "TreeCustomize.txt"), "mine = 4\nother = 5\n");
}

TEST_F(Configuration, SettingsThatCannotBeWrittenSaySoAndHoldForTheSession) {
  // The settings path names a plain file, so no settings file can be created below it.
  const ScopedEnv users("KIVSettingPath", Put("not a folder", "").c_str());
  KIVSettingRepository* const warning = KIVSettingRepository::GetRepository("MemoryWarning");
  const int threshold = 50;
  KIVSetMemoryProbe([] { return 60.f; });
  EXPECT_FALSE(KIVLowMemoryDetection());
  warning->StoreSetting("Threshold", &threshold);
  EXPECT_EQ(warning->SaveRepository(), E_FAIL);
  // The reading of 60 now exceeds the stored threshold of 50, although saving it failed.
  EXPECT_TRUE(KIVLowMemoryDetection());
}

TEST(KIVFrequentSetting, FollowsEachStoreAndEndsWithTheSession) {
  struct Frequent {
    // The last argument is the value read when the repository, the key or a number is lacking.
    KIVFrequentSetting threshold{"MemoryWarning", "Threshold", 7};
  };
  const auto read = [] { return KIVSessionState<Frequent>().threshold.Read(); };
  const auto store = [](const auto& value) {
    KIVSettingRepository::GetRepository("MemoryWarning")->StoreSetting("Threshold", &value);
  };
  EXPECT_EQ(read(), 7);
  store(50);
  EXPECT_EQ(read(), 50);
  // A text replaces the 50, and the read must fall back to 7 instead of keeping the last good
  // number.
  store(KIVUnicodeString("no number"));
  EXPECT_EQ(read(), 7);
  store(60);
  EXPECT_EQ(read(), 60);
  KIVResetSession();
  EXPECT_EQ(read(), 7);
  EXPECT_EQ(KIVFrequentSetting("Unknown", "Threshold", 3).Read(), 3);
}

TEST(Environment, ASwitchReadOnceHoldsForTheSession) {
  EXPECT_FALSE(KIVIsEnvSetOnce("KIVTestSwitch"));
  // Being set is what counts, even with an empty value. The answer given before still holds until
  // the reset.
  const ScopedEnv set("KIVTestSwitch", "");
  EXPECT_FALSE(KIVIsEnvSetOnce("KIVTestSwitch"));
  KIVResetSession();
  EXPECT_TRUE(KIVIsEnvSetOnce("KIVTestSwitch"));
}

TEST_F(Configuration, AWriteFollowsLinksAndKeepsPermissions) {
  const fs::path file = Put("real/bill.txt", "old");
  const fs::perms secret = fs::perms::owner_read | fs::perms::owner_write;
  fs::permissions(file, secret);
  // A relative target is resolved from the folder of the link, not from the working directory.
  fs::create_symlink("real/bill.txt", folder / "link");
  for (const char* separator : {"/", "\\"}) {
    const std::string path = folder.string() + separator;
    EXPECT_TRUE(KIVIsLink(path + "link"));
    EXPECT_FALSE(KIVIsLink(path + "real"));
  }
  EXPECT_EQ(KIVWriteFile(folder / "link", "new"), S_OK);
  EXPECT_EQ(KIVReadFile(file), "new");
  EXPECT_EQ(fs::status(file).permissions(), secret);
  // The target doesn't exist yet; the write must create it there and not replace the link by a
  // file.
  fs::create_symlink("real/next.txt", folder / "to be made");
  EXPECT_EQ(KIVWriteFile(folder / "to be made", "new"), S_OK);
  EXPECT_EQ(KIVReadFile(folder / "real/next.txt"), "new");
  EXPECT_EQ(KIVWriteFile("/dev/null", "new"), S_OK);
  // In turn: a device that reports no space on each write, a folder, and a file whose parent
  // folder is absent.
  for (const fs::path& target : {fs::path("/dev/full"), folder / "real", folder / "no/file"}) {
    EXPECT_EQ(KIVWriteFile(target, "new"), E_FAIL) << target;
  }
}

TEST_F(Configuration, AFullDiskLeavesTheEarlierFileAndNothingElse) {
  const fs::path file = Put("bill.txt", "old");
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit is lowered. Keeping the hard limit lets the process raise it again
  // afterwards.
  const rlimit small{100, before.rlim_max};
  // By default this signal ends the process; ignored, the write past 100 bytes fails with an error
  // instead.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const HRESULT result = KIVWriteFile(file, std::string(1000, 'x'));
  // The limit holds for the whole process, so it is lifted before any expectation can write
  // output.
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);

  EXPECT_EQ(result, E_FAIL);
  EXPECT_EQ(KIVReadFile(file), "old");
  // The one entry is bill.txt; a leftover temporary file would make it two.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), fs::directory_iterator()), 1);
}

TEST(Paths, SplitAndJoinAtEitherSeparator) {
  // Each row holds the path, its folder, its file name and the two joined again. The split is at
  // the last separator of either kind, and joining puts "/" there: "a/b\c" becomes "a/b/c".
  const char* const cases[][4] = {{"a\\b/c.txt", "a\\b", "c.txt", "a\\b/c.txt"},
                                  {"a/b\\c", "a/b", "c", "a/b/c"},
                                  {"/c", "/", "c", "/c"},
                                  {"c", "", "c", "c"}};
  for (const auto& [path, wantedFolder, wantedFile, joined] : cases) {
    KIVUnicodeString folder, file = path;
    // The input is also an output here, so the split must not read the path after writing the file
    // name.
    KIVSplitPath(file, folder, file);
    EXPECT_EQ(folder, wantedFolder);
    EXPECT_EQ(file, wantedFile);
    EXPECT_EQ(KIVMakePath(folder, file), joined);
  }
  // Includes names Windows reserves for devices, with or without an extension, and a trailing
  // blank.
  for (const char* name :
       {"", "..", "a/b", "a\\b", "a:b", "a?", "a\n", "end ", "nul.txt", "COM1"}) {
    EXPECT_NE(CheckFileName(name), 0) << name;
  }
  EXPECT_EQ(CheckFileName("Complete pump ü.1.KIVProduct"), 0);
}

TEST(KIVTime, CountsFromItsFieldsAndRefusesImpossibleOnes) {
  // The last field is the offset from UTC in hours: 3:46:40 less 2 is 1:46:40 UTC, exactly a
  // billion seconds after the epoch.
  EXPECT_EQ(KIVTime(2001, 9, 9, 3, 46, 40, 2).GetTimeInSeconds(), 1'000'000'000);
  EXPECT_EQ(KIVTime(2001, 2, 29, 0, 0, 0, 0).GetStatus(), 0);
  KIVSetClock([] { return 1'000'000'000; });
  // Year and month are the same in every time zone at this moment, so the local zone doesn't
  // matter.
  EXPECT_EQ(KIVTime().ConvertToString("%Y/%m"), "2001/09");
}

}  // namespace
