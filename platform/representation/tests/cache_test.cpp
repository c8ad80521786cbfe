/*
 * Checks when a visualization file is found, made, refused or replaced, using a saved and closed
 * box document. The tests change the document, its time or the bytes of the file, then call Seek:
 * 0 only looks for a file, 1 also makes one. Time comes from `now`, which a test moves forward
 * before it saves again, so that the two states get different stamps and file names. Drawing the
 * file at the end shows by its volume whose shapes it holds.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVIDocId.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/representation/tests/Shapes.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVTime.h"

using namespace std::string_literals;

namespace {

class Cache : public WithCrate {
 protected:
  static constexpr char First[] = "Crate.KIVShape.2040-01-01-00-00-00.cgr";
  // 65 seconds after `First`, which is what the tests add to `now`.
  static constexpr char Second[] = "Crate.KIVShape.2040-01-01-00-01-05.cgr";

  void SetUp() override {
    // The clock has to be set before the document is saved, since the stamp in the name `First`
    // comes from it.
    KIVSetClock([this] { return now; });
    WithCrate::SetUp();
    // Taken while the document is open; the tests go on using it after the document is closed.
    id = document->GetDocId();
    SaveAndClose();
  }

  HRESULT Seek(int produce) {
    char* text = nullptr;
    const HRESULT result = KIVPrdRepServices::SeekInCache(id, "cgr", text, produce, "", nullptr);
    // The caller owns the returned array. The temporary pointer frees it at the end of the
    // statement, after `found` has been assigned.
    found = std::unique_ptr<char[]>(text).get();
    return result;
  }

  long long now = KIVTime(2040, 1, 1, 0, 0, 0, 0).GetTimeInSeconds();
  KIVIDocId_var id;
  KIVUnicodeString found;
};

TEST_F(Cache, MakesAFileOnRequestAndFindsItAgain) {
  EXPECT_EQ(Seek(0), E_FAIL);
  EXPECT_EQ(found, "");
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_EQ(found, folder.File(First));
  // Making the file needs the document open, but must not leave it open.
  EXPECT_EQ(KIVDocumentServices::GetDocumentInSession(path), nullptr);
  EXPECT_EQ(Seek(0), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(KIVVisualizationFile::Open(id))), 6);
}

TEST_F(Cache, AFileIsStaleOnceItsDocumentIsSavedAgain) {
  const char* const ofAnEarlierSession = "Crate.KIVShape.2001-02-03-04-05-06.cgr";
  // This name merely ends like one of the crate's files, so cleaning up must match from the start
  // of the name. The notes file below has the right start but no time stamp, and must survive too.
  const char* const ofAnotherShape = "Big Crate.KIVShape.2001-02-03-04-05-06.cgr";
  for (const char* name : {ofAnEarlierSession, ofAnotherShape}) folder.Write(name, "old");
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_FALSE(folder.Has(ofAnEarlierSession));
  EXPECT_TRUE(folder.Has(ofAnotherShape));
  folder.Write("Crate.KIVShape.notes.cgr", "somebody else's");
  now += 65;
  Reopen();
  Resize(2, 2, 3);
  EXPECT_EQ(Seek(0), S_OK) << "the stored document is unchanged";
  SaveAndClose();

  EXPECT_EQ(Seek(0), E_FAIL);
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_EQ(found, folder.File(Second));
  EXPECT_FALSE(folder.Has(First));
  EXPECT_TRUE(folder.Has("Crate.KIVShape.notes.cgr"));
  EXPECT_DOUBLE_EQ(Volume(*Draw(KIVVisualizationFile::Open(id))), 12);
}

TEST_F(Cache, AFileOlderThanItsDocumentIsStaleWhateverItsName) {
  ASSERT_EQ(Seek(1), S_OK);
  ASSERT_TRUE(KIVVisualizationFile::Open(id));
  namespace fs = std::filesystem;
  // Changes nothing but the document's modification time, to one second after that of the
  // visualization file; the name still fits.
  fs::last_write_time(KIVToPath(path),
                      fs::last_write_time(KIVToPath(found)) + std::chrono::seconds(1));
  EXPECT_EQ(Seek(0), E_FAIL);
  EXPECT_EQ(KIVVisualizationFile::GetInSession(id), nullptr) << "although it is open";
  // Open may make the file again because it was up to date earlier in this session.
  EXPECT_TRUE(KIVVisualizationFile::Open(id)) << "a view has it made again";
}

TEST_F(Cache, MakesAFileAlsoForADocumentWithATimeToCome) {
  // A file made now is five hours older than its document, so comparing the two times alone would
  // call it stale at once.
  std::filesystem::last_write_time(
      KIVToPath(path), std::filesystem::file_time_type::clock::now() + std::chrono::hours(5));
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_EQ(Seek(0), S_OK);
  EXPECT_TRUE(KIVVisualizationFile::Open(id));
}

TEST_F(Cache, NoSessionStoresAnOlderStateAsWhatSomebodyElseHasSaved) {
  const std::string small = folder.Read("Crate.KIVShape");
  now += 65;
  Reopen();
  Resize(2, 2, 3);
  SaveAndClose();
  const std::string big = folder.Read("Crate.KIVShape");
  folder.Write("Crate.KIVShape", small);
  // The session reads the small box, then the big one takes its place on disk. A file made from
  // the open document would show volume 6 under the stamp of the state with 12, so Seek must fail
  // until that document is closed.
  Reopen();
  folder.Write("Crate.KIVShape", big);
  EXPECT_EQ(Seek(1), E_FAIL);
  ASSERT_EQ(KIVDocumentServices::Remove(document), S_OK);
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(KIVVisualizationFile::Open(id))), 12);
}

TEST_F(Cache, TellsWhyThereIsNoFile) {
  Reopen();
  Resize(2, 2, 3);
  EXPECT_EQ(Seek(1), E_FAIL) << "unsaved changes must not pass for the stored document";
  ASSERT_EQ(KIVDocumentServices::Remove(document), S_OK);

  // A folder in the place of the file makes writing fail, which is reported differently from a
  // document with edits.
  std::filesystem::create_directory(folder.Path() / First);
  EXPECT_EQ(Seek(1), KIVCacheRefused);
  EXPECT_EQ(found, "");

  ASSERT_EQ(KIVDocumentServices::New("KIVProcess", document), S_OK);
  id = document->GetDocId();
  EXPECT_EQ(Seek(1), E_NOINTERFACE);
}

TEST_F(Cache, ADamagedFileGivesNoTriangles) {
  ASSERT_EQ(Seek(1), S_OK);
  const std::string whole = folder.Read(First);
  ASSERT_TRUE(KIVVisualizationFile::Read(found));
  // The cases cover cuts, an extra byte, a wrong signature and zeroed triangles. The last one has
  // no sums and claims 4294967295 triangles with no bytes after the count, so the size must be
  // compared before memory is reserved for them.
  for (const std::string& bytes :
       {std::string(), whole.substr(0, 10), whole.substr(0, 100), whole + "x",
        "x" + whole.substr(1), whole.substr(0, 8) + "\xFF\xFF\xFF\xFF",
        whole.substr(0, whole.size() - 8) + std::string(8, '\0'), "KIVcgr1\n\xFF\xFF\xFF\xFF"s}) {
    EXPECT_FALSE(KIVVisualizationFile::Read(folder.Write(First, bytes))) << bytes.size();
  }
}

TEST_F(Cache, AFileOfAnEarlierVersionIsReadAndReplaced) {
  ASSERT_EQ(Seek(1), S_OK);
  // Cuts off the signature (8 bytes) and two sums of 4 bytes each, so the rest begins with the
  // length of the head.
  const std::string withoutSum = "KIVcgr2\n" + folder.Read(First).substr(16);
  EXPECT_TRUE(KIVVisualizationFile::Read(folder.Write(First, withoutSum)));
  EXPECT_EQ(Seek(0), S_OK);
  // Zero triangles are a valid, empty result for Read. Seek still rejects the file, because it has
  // no head.
  EXPECT_TRUE(KIVVisualizationFile::Read(folder.Write(First, "KIVcgr1\n\0\0\0\0"s)));
  EXPECT_EQ(Seek(0), E_FAIL);
  ASSERT_EQ(Seek(1), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(KIVVisualizationFile::Open(id))), 6);
}

TEST_F(Cache, AFileThatAPowerCutHasDamagedIsMadeAgain) {
  ASSERT_EQ(Seek(1), S_OK);
  const std::string whole = folder.Read(First);
  const auto loseFrom = [&](std::size_t place) {
    folder.Write(First, whole.substr(0, place) + std::string(whole.size() - place, '\0'));
  };
  // With zeros after the signature, the head has length 0 and the stored sum is 0, but the sum of
  // an empty head is not 0.
  loseFrom(8);
  EXPECT_EQ(Seek(0), E_FAIL);
  EXPECT_EQ(Seek(1), S_OK);
  EXPECT_EQ(folder.Read(First), whole);

  // The head stays whole here, so the damage shows only when the triangles are read.
  loseFrom(whole.size() - 50);
  EXPECT_EQ(Seek(0), S_OK) << "only who draws it reads that far";
  EXPECT_DOUBLE_EQ(Volume(*Draw(KIVVisualizationFile::Open(id))), 6);
  EXPECT_EQ(folder.Read(First), whole);
}

}  // namespace
