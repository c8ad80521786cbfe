#include "platform/system/KIVMarshalArchive.h"

#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVObject.h"

// A field is one byte for its kind and a number of four bytes, low byte first. Of a block the
// number is the length, and that many bytes follow.
//
//   record = Begin(identifier) ClassName(block) fields… End(0)  |  Again(identifier)
enum class KIVMarshalArchive::Field : unsigned char {
  Begin = 'B',
  ClassName = 'C',
  End = 'E',
  Again = 'A',
  Integer = 'I',
  Bytes = 'O',
  Text = 'T'
};

namespace {

constexpr int kNumberSize = 4;

}  // namespace

// Whole records

HRESULT KIVMarshalArchive::WriteRecord(KIVBaseUnknown* record, int number) {
  const KIVMarshallableCorba_var marshaller(record);
  if (!marshaller) return E_NOINTERFACE;

  const int length = m_bytes.length();
  const int known = static_cast<int>(m_written.size());
  const auto takeBack = [&] {
    m_bytes.length(length);
    std::erase_if(m_written, [&](const auto& entry) { return entry.second > known; });
  };
  try {
    if (marshaller->Marshal(*this, number) == 0) return S_OK;
  } catch (...) {
    takeBack();
    throw;
  }
  takeBack();
  return E_FAIL;
}

KIVBaseUnknown_var KIVMarshalArchive::ReadRecord(int number) {
  if (m_isDamaged || IsAtEnd()) return {};
  int ident = 0;
  if (IsNext(Field::Again)) return BeginRead(number, nullptr, ident);

  // The name of the class is read first, to find the marshaller. That then reads the record from
  // its start.
  const int start = m_position;
  std::string_view name;
  if (!Take(Field::Begin, ident) || !TakeBlock(Field::ClassName, name)) return {};
  m_position = start;

  KIVBaseUnknown_var record;
  if (const KIVMetaClass* const type = KIVMetaClass::Find(KIVString(name).c_str())) {
    const KIVMarshallableCorba_var marshaller(KIVNew<KIVObject>(type->GetName()));
    if (marshaller) record = marshaller->Unmarshal(*this, nullptr, number);
  }
  if (!record) Fail();
  return m_isDamaged ? nullptr : record;
}

// The frame of a record

int KIVMarshalArchive::BeginWrite(int, const char* className, KIVBaseUnknown* record) {
  KIV_ASSERT(className && record);
  const auto [entry, isNew] = m_written.emplace(record, static_cast<int>(m_written.size()) + 1);
  Put(isNew ? Field::Begin : Field::Again, entry->second);
  if (!isNew) return 0;
  PutBlock(Field::ClassName, className);
  return entry->second;
}

void KIVMarshalArchive::EndWrite() { Put(Field::End, 0); }

KIVBaseUnknown_var KIVMarshalArchive::BeginRead(int, KIVBaseUnknown* existing, int& ident) {
  ident = 0;
  int stored = 0;
  if (IsNext(Field::Again)) {
    const auto known = Take(Field::Again, stored) ? m_read.find(stored) : m_read.end();
    if (known == m_read.end()) {
      Fail();
      return {};
    }
    ident = stored;
    return known->second;
  }

  std::string_view className;
  if (Take(Field::Begin, stored) && TakeBlock(Field::ClassName, className) && stored > 0) {
    ident = stored;
    BindIdent(ident, existing);
  } else {
    Fail();
  }
  return {};
}

void KIVMarshalArchive::BindIdent(int ident, KIVBaseUnknown* record) {
  if (ident > 0 && record) m_read[ident] = record;
}

void KIVMarshalArchive::EndRead() {
  int unused = 0;
  Take(Field::End, unused);
}

// Fields

void KIVMarshalArchive::Write(int value) { Put(Field::Integer, value); }

void KIVMarshalArchive::Write(const void* bytes, int length) {
  KIV_ASSERT(length == 0 || (bytes && length > 0));
  PutBlock(Field::Bytes, {static_cast<const char*>(bytes), std::size_t(length)});
}

void KIVMarshalArchive::Write(const KIVUnicodeString& text) {
  PutBlock(Field::Text, text.ToUtf8());
}

int KIVMarshalArchive::Read(int& value) { return Take(Field::Integer, value); }

int KIVMarshalArchive::Read(void* bytes, int length) {
  std::string_view block;
  if (!TakeBlock(Field::Bytes, block) || std::ssize(block) != length) return Fail();
  block.copy(static_cast<char*>(bytes), block.size());
  return 1;
}

int KIVMarshalArchive::Read(KIVUnicodeString& text) {
  std::string_view block;
  if (!TakeBlock(Field::Text, block)) return 0;
  text = KIVUnicodeString(block);
  return 1;
}

// Bytes

void KIVMarshalArchive::Put(Field field, int value) {
  m_bytes.Append(static_cast<unsigned char>(field));
  for (int i = 0; i < kNumberSize; ++i) {
    m_bytes.Append(static_cast<unsigned char>(static_cast<std::uint32_t>(value) >> 8 * i));
  }
}

void KIVMarshalArchive::PutBlock(Field field, std::string_view block) {
  const int length = static_cast<int>(block.size());
  Put(field, length);
  m_bytes.Append(reinterpret_cast<const unsigned char*>(block.data()), length);
}

bool KIVMarshalArchive::IsNext(Field field) const {
  return !m_isDamaged && !IsAtEnd() && m_bytes[m_position] == static_cast<unsigned char>(field);
}

bool KIVMarshalArchive::Take(Field field, int& value) {
  if (!IsNext(field) || GetRemaining() < 1 + kNumberSize) return Fail();
  std::uint32_t number = 0;
  for (int i = kNumberSize; i >= 1; --i) number = number << 8 | m_bytes[m_position + i];
  value = static_cast<int>(number);
  m_position += 1 + kNumberSize;
  return true;
}

bool KIVMarshalArchive::TakeBlock(Field field, std::string_view& block) {
  int length = 0;
  if (!Take(field, length) || length < 0 || length > GetRemaining()) return Fail();
  block = KIVViewOf(m_bytes).substr(m_position, length);
  m_position += length;
  return true;
}

bool KIVMarshalArchive::Fail() {
  m_isDamaged = true;
  return false;
}
