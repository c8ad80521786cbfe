// Writes the module's undo records to the auto-save log, and reads them again. All records are
// framed in the same way; each writes and reads its own fields.

#include "platform/system/KIVMarshalArchive.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/loading/KIVPrdVisuModification.h"

// The template joins a record's WriteFields and ReadFields to the archive's framing. Marshal opens
// a frame, lets the record write and closes it; Unmarshal finds or makes the record and fills it
// the same way. The classes below add no logic and only bind the template to a record class.
template <class Record>
class KIVPrdMarshaller : public KIVMarshallableCorba {
 public:
  int Marshal(KIVMarshalArchive& archive, int number) override {
    const KIV_var<Record> record(this);
    if (!record) return 1;
    // the archive has this record already
    if (archive.BeginWrite(number, record->IsA(), GetImpl()) == 0) return 0;
    record->WriteFields(archive);
    archive.EndWrite();
    return 0;
  }

  KIVBaseUnknown_var Unmarshal(KIVMarshalArchive& archive, KIVBaseUnknown* existing,
                               int number) override {
    int ident = 0;
    // A record that the archive already knows is returned as it is, without reading fields or
    // ending a frame.
    if (KIVBaseUnknown_var known = archive.BeginRead(number, existing, ident)) return known;
    const KIV_var<Record> record = existing ? KIV_var<Record>(existing) : KIVNew<Record>();
    if (ident == 0 || !record) return nullptr;
    // Bound before its fields are read, so the archive already knows the new record while
    // ReadFields runs.
    if (!existing) archive.BindIdent(ident, record);
    record->ReadFields(archive);
    archive.EndRead();
    // After damage the record may be only partly filled, so the caller gets null instead.
    return archive.IsDamaged() ? nullptr : KIVBaseUnknown_var(record);
  }
};

class KIVMarshalModReplace final : public KIVPrdMarshaller<KIVPrdModReplace> {
  KIV_CLASS(KIVMarshalModReplace)
};
// The last argument has to name the template's record class, or Marshal finds no Record behind
// `this`.
KIV_DEFINE_CLASS(KIVMarshalModReplace, KIVBaseUnknown, KIVCodeExtension, "KIVPrdModReplace")
KIV_TIE(KIVMarshallableCorba, KIVMarshalModReplace)

class KIVMarshalModStartup final : public KIVPrdMarshaller<KIVPrdModStartup> {
  KIV_CLASS(KIVMarshalModStartup)
};
KIV_DEFINE_CLASS(KIVMarshalModStartup, KIVBaseUnknown, KIVCodeExtension, "KIVPrdModStartup")
KIV_TIE(KIVMarshallableCorba, KIVMarshalModStartup)

class KIVMarshalModUnload final : public KIVPrdMarshaller<KIVPrdModUnload> {
  KIV_CLASS(KIVMarshalModUnload)
};
KIV_DEFINE_CLASS(KIVMarshalModUnload, KIVBaseUnknown, KIVCodeExtension, "KIVPrdModUnload")
KIV_TIE(KIVMarshallableCorba, KIVMarshalModUnload)

class KIVMarshalVisuModif final : public KIVPrdMarshaller<KIVPrdVisuModification> {
  KIV_CLASS(KIVMarshalVisuModif)
};
KIV_DEFINE_CLASS(KIVMarshalVisuModif, KIVBaseUnknown, KIVCodeExtension, "KIVPrdVisuModification")
KIV_TIE(KIVMarshallableCorba, KIVMarshalVisuModif)
