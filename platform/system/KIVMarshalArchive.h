#pragma once

#include <unordered_map>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

class KIVMarshalArchive;

/// Writes a record into an archive and reads it back. The late type of the record answers this
/// interface.
KIV_INTERFACE(KIVMarshallableCorba, "")
class KIVMarshallableCorba : public virtual KIVBaseUnknown {
 public:
  /// Writes the fields of the record, between BeginWrite and EndWrite. Returns 0 on success.
  virtual int Marshal(KIVMarshalArchive& archive, int number) = 0;
  /// Reads the fields, between BeginRead and EndRead, into `existing` or, when that is null, into a
  /// new record. Returns an empty handle for damaged data. May be called on an object that has the
  /// late type of the record, but no data.
  virtual KIVBaseUnknown_var Unmarshal(KIVMarshalArchive& archive, KIVBaseUnknown* existing,
                                       int number) = 0;
};

/// Holds records as bytes, for the auto-save log, which the next start after a crash replays. Every
/// field is stored with its kind, and every length is checked when it is read. After one failed
/// read the archive counts as damaged, and all reads fail.
class KIVMarshalArchive {
 public:
  /// An empty archive, to be written.
  KIVMarshalArchive() = default;
  /// An archive to be read, from the bytes of one that was written.
  explicit KIVMarshalArchive(_SEQUENCE_octet bytes) : m_bytes(std::move(bytes)) {}

  const _SEQUENCE_octet& GetBytes() const { return m_bytes; }
  /// The number of bytes not read yet. No field is longer: check a length against it before
  /// allocating.
  int GetRemaining() const { return m_bytes.length() - m_position; }
  bool IsAtEnd() const { return GetRemaining() == 0; }
  bool IsDamaged() const { return m_isDamaged; }

  // Whole records. Their KIVMarshallableCorba writes and reads them.

  /// Writes a record. E_NOINTERFACE when it answers no KIVMarshallableCorba; after a failure
  /// nothing is written.
  HRESULT WriteRecord(KIVBaseUnknown* record, int number = 0);
  /// Reads the next record. Empty at the end and for damaged data: never half a record.
  KIVBaseUnknown_var ReadRecord(int number = 0);

  // The beginning and end of a record, for implementations of KIVMarshallableCorba. The archive
  // holds a reference on each record that it writes or reads.

  /// Begins a record and returns its identifier in this archive, from 1. Returns 0 when the record
  /// was written before: then write neither fields nor EndWrite.
  int BeginWrite(int number, const char* className, KIVBaseUnknown* record);
  void EndWrite();
  /// Begins to read a record. Returns the record when it was read before: then read no fields, and
  /// don't call EndRead. Else returns an empty handle, and `ident` becomes the identifier of the
  /// record in this archive, or 0 for damaged data. The fields are to be read into `existing`; when
  /// that is null, make a new record, and call BindIdent with it first.
  KIVBaseUnknown_var BeginRead(int number, KIVBaseUnknown* existing, int& ident);
  /// Tells the archive which object the record `ident` is read into.
  void BindIdent(int ident, KIVBaseUnknown* record);
  void EndRead();

  // Fields. A read returns 1; it returns 0 and leaves its argument unchanged when the next field is
  // of another kind.

  void Write(int value);
  void Write(const void* bytes, int length);
  void Write(const KIVUnicodeString& text);
  int Read(int& value);
  /// Reads bytes; `length` must be that with which they were written.
  int Read(void* bytes, int length);
  int Read(KIVUnicodeString& text);

 private:
  enum class Field : unsigned char;

  void Put(Field field, int value);
  void PutBlock(Field field, std::string_view block);
  bool IsNext(Field field) const;
  bool Take(Field field, int& value);
  bool TakeBlock(Field field, std::string_view& block);
  bool Fail();

  _SEQUENCE_octet m_bytes;
  int m_position = 0;
  bool m_isDamaged = false;
  std::unordered_map<KIVBaseUnknown_var, int> m_written;
  std::unordered_map<int, KIVBaseUnknown_var> m_read;
};
