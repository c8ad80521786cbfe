// A legacy session, imported into a new assembly. An input is the twelve numbers of a placement and
// then the data of a link; the session has two such links, each placed twice.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/exchange/KIVLegacyReader.h"
#include "product/documents/PrdLegacyImport.h"
#include "product/testing/TestAssembly.h"

/// Without a model that tells its unit, nothing is placed.
class FuzzModelUnit final : public KIVIUnitInfo {
  KIV_CLASS(FuzzModelUnit)

 public:
  double GetUnitFactor() override { return 10; }
};

KIV_DEFINE_CLASS(FuzzModelUnit, KIVBaseUnknown, KIVCodeExtension, "modelRoot")
KIV_TIE(KIVIUnitInfo, FuzzModelUnit)

namespace {

// The nine numbers of an identity matrix, then a shift of 5 along the first axis.
constexpr double kShift[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 5, 0, 0};

// Highest byte first: 20 in two bytes is 0, 20.
std::string BigEndian(std::size_t number, int width = 4) {
  std::string bytes;
  while (width-- > 0) bytes += static_cast<char>(number >> 8 * width);
  return bytes;
}

// Each block is a tag of four characters, " 1", the length in two bytes and the value, filled up
// with blanks to a multiple of 8. TYPE with "FILE" and TITL with "Arm" take 16 bytes each; with
// the 16 zero bytes in front the record has 48, and the fourth number of the header says 48 / 8 =
// 6.
std::string LinkData(std::initializer_list<std::pair<std::string, std::string>> blocks) {
  std::string record(16, '\0');
  for (auto [tag, value] : blocks) {
    // The length is taken before the padding, so "Arm" counts 3 and not 8, and the two blanks of
    // "Arm  " stay part of the value.
    record += tag + " 1" + BigEndian(value.size(), 2);
    value.resize((value.size() + 7) / 8 * 8, ' ');
    record += value;
  }
  return BigEndian(1) + BigEndian(0) + BigEndian(20) + BigEndian(record.size() / 8) + BigEndian(0) +
         BigEndian(0) + record;
}

/// Element 1 is a sound link, 2 and 3 are those of the input, 4 and 5 their placements.
class Session final : public KIVLegacyReader {
 public:
  explicit Session(std::string_view input) {
    // The first 96 bytes are the placement, in the machine's own form of a double. A shorter input
    // leaves the bytes it lacks zero and the link empty.
    input.remove_prefix(input.copy(reinterpret_cast<char*>(m_placement), sizeof m_placement));
    m_link.assign(input.begin(), input.end());
  }

  HRESULT Open(const KIVUnicodeString&) override { return S_OK; }
  // Starting from 0 this gives 1, 2, 3 and then 0 for the end.
  int GetNextElement(int element) override { return element < 3 ? element + 1 : 0; }
  // For elements 2 and 3 the sequence from 0 is 4, 5, 0, as `max` lifts the first step from 1 to
  // 4; element 1 has none.
  int GetNextRelated(int element, int related) override {
    return element == 1 || related == 5 ? 0 : std::max(related + 1, 4);
  }
  HRESULT GetType(int element, int& type, int& subtype) override {
    type = element <= 3 ? 1003 : 40;
    subtype = 1;
    return S_OK;
  }
  HRESULT GetData(int element, int, const unsigned char*& bytes, int& length) override {
    // The pointers lead into members that do not change after the constructor, so they hold as
    // long as the session object.
    bytes = element == 1 ? reinterpret_cast<const unsigned char*>(m_sound.data()) : m_link.data();
    length = static_cast<int>(element == 1 ? m_sound.size() : m_link.size());
    return S_OK;
  }
  HRESULT GetDefinition(int element, double values[12], int& flag) override {
    std::copy_n(element == 1 ? kShift : m_placement, 12, values);
    flag = 1;
    return S_OK;
  }
  void Close() override {}

 private:
  const std::string m_sound = LinkData({{"TYPE", "FILE"}, {"TITL", "Arm"}});
  std::vector<unsigned char> m_link;  // Of the exact size, for the sanitizer.
  double m_placement[12] = {};
};

std::vector<std::string> Seeds() {
  const std::string placement(reinterpret_cast<const char*>(kShift), sizeof kShift);
  return {
      placement + LinkData({{"TYPE", "FILE"}, {"TITL", "Arm  "}, {"DSNA", "MODELS"}}),
      placement + LinkData({{"TYPE", "SPOL"}, {"TITL", "Hand"}, {"IDEN", "MODSESMO"}}),
      placement +
          LinkData({{"TYPE", "DBMS"}, {"COID", "1"}, {"COMP", "2"}, {"ENV ", "3"}, {"TAB ", "4"}}),
  };
}

bool Read(std::string_view bytes) {
  PutFile("Arm.model", "");
  KIVApplication application("fuzz");
  KIVLegacyReader::SetReader(KIVNew<Session>(bytes));
  const TestAssembly plant("Plant");
  KIVBaseUnknown_var cell;
  RunCommand([&] {
    Must(PrdImportLegacySession(plant.Container(), plant.Root(), "./Cell.session", cell.Out()));
    plant.Add(plant.Root(), KIVIProduct_var(cell));
  });
  // Without an imported child there is nothing worth saving and reading back.
  if (ChildrenOf(cell).empty()) return false;
  Walk(plant.Root());
  Must(KIVDocumentServices::SaveAs(plant.Document(), "Plant.KIVProduct"));
  CloseAllDocuments();
  TestAssembly::Open("Plant.KIVProduct");
  return true;
}

const FuzzEntry entry("legacy", {Seeds, Read});

}  // namespace
