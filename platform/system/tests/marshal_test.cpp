/*
 * Writes records into an archive and reads them back, whole, cut short and altered. WriteRecord
 * and ReadRecord reach the marshaller through its tie to TestRecord; the marshaller frames the
 * fields with begin and end calls. Since it ignores read failures, the tests show that the archive
 * itself detects them.
 */
#include <gmock/gmock.h>

#include "platform/system/KIVMarshalArchive.h"

namespace {

class TestRecord final : public virtual KIVBaseUnknown {
  KIV_CLASS(TestRecord)

 public:
  int form = 0;
  char stream[3] = {};
  KIVUnicodeString path;
};
KIV_DEFINE_CLASS(TestRecord, KIVBaseUnknown, KIVImplementation)

constexpr int kUnwritable = 13;

/// A marshaller that checks none of its reads. The archive must still never return half a record.
class TestRecordMarshaller final : public KIVMarshallableCorba {
  KIV_CLASS(TestRecordMarshaller)

 public:
  int Marshal(KIVMarshalArchive& archive, int number) override {
    const KIV_var<TestRecord> record(this);
    // False means there is no content to write here, which is not a failure; that is why 0 is
    // returned.
    if (!archive.BeginWrite(number, "TestRecord", record)) return 0;
    archive.Write(record->form);
    // Fails with the form already written and EndWrite not called, so the archive has to take back
    // a partial record.
    if (record->form == kUnwritable) return 1;
    // Fields have to be written in the order in which Unmarshal reads them.
    archive.Write(record->stream, sizeof record->stream);
    archive.Write(record->path);
    archive.EndWrite();
    return 0;
  }

  KIVBaseUnknown_var Unmarshal(KIVMarshalArchive& archive, KIVBaseUnknown* existing,
                               int number) override {
    int ident = 0;
    // A record met before comes back from BeginRead as the same object, without its fields being
    // read again.
    if (KIVBaseUnknown_var known = archive.BeginRead(number, existing, ident)) return known;
    const auto record = KIVNew<TestRecord>();
    // Binds the number to the new object, so that a later repetition can be resolved to it.
    archive.BindIdent(ident, record);
    archive.Read(record->form);
    archive.Read(record->stream, sizeof record->stream);
    archive.Read(record->path);
    archive.EndRead();
    return record;
  }
};
KIV_DEFINE_CLASS(TestRecordMarshaller, KIVBaseUnknown, KIVCodeExtension, "TestRecord")
KIV_TIE(KIVMarshallableCorba, TestRecordMarshaller)

KIV_var<TestRecord> SampleRecord(int form) {
  const auto record = KIVNew<TestRecord>();
  record->form = form;
  record->stream[1] = 'x';
  record->path = "Écrou";
  return record;
}

TEST(Archive, GivesRecordsBackWithTheirIdentityAndNothingOfAFailedWrite) {
  KIVMarshalArchive writer;
  const auto twice = SampleRecord(kUnwritable);
  EXPECT_EQ(writer.WriteRecord(twice), E_FAIL);
  EXPECT_EQ(writer.WriteRecord(nullptr), E_NOINTERFACE);
  twice->form = -2;
  // The first record appears twice, to be stored as one identity. Its form was changed above, so
  // it can be written now.
  for (const auto& record : {twice, SampleRecord(7), twice}) {
    ASSERT_EQ(writer.WriteRecord(record), S_OK);
  }

  KIVMarshalArchive reader(writer.GetBytes());
  const KIV_var<TestRecord> first = reader.ReadRecord(), second = reader.ReadRecord();
  EXPECT_EQ(first->form, -2);
  EXPECT_THAT(first->stream, testing::ElementsAre(0, 'x', 0));
  EXPECT_EQ(first->path, "Écrou");
  EXPECT_EQ(second->form, 7);
  // Compares the objects, not their content: the third record must be the first one again.
  EXPECT_EQ(reader.ReadRecord(), first);
  // The plain end of the bytes also gives null, but doesn't count as damage.
  EXPECT_FALSE(reader.ReadRecord());
  EXPECT_FALSE(reader.IsDamaged());
}

TEST(Archive, GivesNoRecordForDamagedBytes) {
  KIVMarshalArchive writer;
  ASSERT_EQ(writer.WriteRecord(SampleRecord(1)), S_OK);
  const _SEQUENCE_octet& whole = writer.GetBytes();

  // Starts at 1, because an archive of no bytes is merely at its end and not damaged.
  for (int at = 1; at < whole.length(); ++at) {
    KIVMarshalArchive cut(_SEQUENCE_octet(whole.data(), at));
    EXPECT_FALSE(cut.ReadRecord()) << at;
    EXPECT_TRUE(cut.IsDamaged());

    // A changed value may pass; a changed kind or length must not lead outside the bytes.
    _SEQUENCE_octet changed = whole;
    // Flips all eight bits, so the byte is certain to differ.
    changed[at] ^= 0xFF;
    KIVMarshalArchive reader(changed);
    const bool gaveRecord = reader.ReadRecord();
    EXPECT_TRUE(gaveRecord ? reader.IsAtEnd() : reader.IsDamaged()) << at;
  }
}

}  // namespace
