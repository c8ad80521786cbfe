#pragma once

#include <unordered_map>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

class KIVMarshalArchive;

/// Writes a record into an archive and reads it back. Answered on the late type of the record.
KIV_INTERFACE(KIVMarshallableCorba, "")
class KIVMarshallableCorba : public virtual KIVBaseUnknown {
 public:
  /// Writes the fields between BeginWrite and EndWrite. Returns 0 on success.
  virtual int Marshal(KIVMarshalArchive& archive, int number) = 0;
  /// Reads them between BeginRead and EndRead, into `existing` or else into a new record. May be
  /// called on an empty stand-in of the late type. Empty for damaged data.
  virtual KIVBaseUnknown_var Unmarshal(KIVMarshalArchive& archive, KIVBaseUnknown* existing,
                                       int number) = 0;
};

/// Records as bytes, for the log that a warm start replays. Every field carries its kind, and every
/// length is checked when read. After one failed read the archive is damaged and all reads fail.
class KIVMarshalArchive {
 public:
  /// Empty, to be written.
  KIVMarshalArchive() = default;
  /// To be read, from the bytes of one that was written.
  explicit KIVMarshalArchive(_SEQUENCE_octet bytes) : m_bytes(std::move(bytes)) {}

  const _SEQUENCE_octet& GetBytes() const { return m_bytes; }
  /// Bytes not read yet: no field is longer. Check a length against it before allocating.
  int GetRemaining() const { return m_bytes.length() - m_position; }
  bool IsAtEnd() const { return GetRemaining() == 0; }
  bool IsDamaged() const { return m_isDamaged; }

  // Whole records, through their KIVMarshallableCorba.

  /// E_NOINTERFACE for a record that cannot be marshalled; after a failure nothing is written.
  HRESULT WriteRecord(KIVBaseUnknown* record, int number = 0);
  /// The next record. Empty at the end and for damaged data: never half a record.
  KIVBaseUnknown_var ReadRecord(int number = 0);

  // The frame of a record, for marshallers. The archive holds a reference on each record it meets.

  /// The identifier of the record in this archive, from 1 on. 0: it was written before, and neither
  /// fields nor EndWrite follow.
  int BeginWrite(int number, const char* className, KIVBaseUnknown* record);
  void EndWrite();
  /// The record when it was read before; neither fields nor EndRead follow then. Else empty, with
  /// `ident` for BindIdent, and `existing` bound to it when given. `ident` is 0 for damaged data.
  KIVBaseUnknown_var BeginRead(int number, KIVBaseUnknown* existing, int& ident);
  void BindIdent(int ident, KIVBaseUnknown* record);
  void EndRead();

  // Fields. A read returns 1, or 0 with its argument unchanged when something else stands there.

  void Write(int value);
  void Write(const void* bytes, int length);
  void Write(const KIVUnicodeString& text);
  int Read(int& value);
  /// `length` must be the one written.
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
