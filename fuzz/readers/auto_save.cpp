// The log that a warm start replays on the sample.

#include <cstring>

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/document/KIVOmbAutoSaveManager.h"
#include "product/loading/KIVPrdAutoSaveRecords.h"
#include "product/loading/KIVPrdVisuModification.h"
#include "product/testing/TestAssembly.h"

namespace {

// Relative, so the log lies in the working folder. Seeds writes it and Read replaces it.
constexpr char kLog[] = "auto-save.log";

/// Each seed has one record more than the one before.
std::vector<std::string> Seeds() {
  const KIVIProduct_var line = OpenSample(), bolt = FindBelow(line, "Pump.2/Bolt.1");
  const KIVSpecModification_var records[] = {
      KIVNew<KIVPrdModStartup>(line.Get()),
      KIVNew<KIVPrdVisuModification>(bolt, KIVProductExtCalls_var(bolt)->GetShownShapes()),
      KIVNew<KIVPrdModReplace>(FindBelow(line, "Pump.1"), bolt->GetReferenceProduct(), 0),
      KIVNew<KIVPrdModReplace>(FindBelow(line, "Frame.1"), KIVUnicodeString("Pump.KIVProduct"), 1),
      KIVNew<KIVPrdModUnload>(FindBelow(line, "Bracket.1")),
  };
  // Start replays a log that it finds, so an old one must go before the seeds are recorded.
  std::filesystem::remove(kLog);
  KIVOmbAutoSaveManager::Start(kLog);
  std::vector<std::string> seeds;
  for (const KIVSpecModification_var& record : records) {
    Must(KIVOmbAutoSaveManager::GetAutoSaveManager()->SaveToLogFile(record));
    // The whole file is read after each record, so the first seed holds one record and the fifth
    // all five. The leading 1 makes Read repair the sums.
    seeds.push_back(WithChoice(1, BytesOf(kLog)));
  }
  return seeds;
}

/// After the heading, a frame is a length, an FNV-1a sum and that many bytes.
void RepairSums(std::string& log) {
  // Declared outside the loop because the step to the next frame needs it. A log without a line
  // break is read from its start, as npos + 1 is 0.
  std::uint32_t length = 0;
  for (std::size_t at = log.find('\n') + 1; at + 8 <= log.size(); at += 8 + length) {
    std::memcpy(&length, &log[at], 4);
    // A length that runs past the end is cut to what is left: in a log of 40 bytes, a frame at 20
    // that claims 100 gets 12, and the loop ends.
    length = std::min<std::size_t>(length, log.size() - at - 8);
    std::uint32_t sum = 0x811C9DC5;
    for (const unsigned char byte : log.substr(at + 8, length)) sum = (sum ^ byte) * 0x01000193;
    std::memcpy(&log[at], &length, 4);
    std::memcpy(&log[at + 4], &sum, 4);
  }
}

bool Read(std::string_view bytes) {
  // One choice in eight, and an empty input, leaves the sums as they came, so that their check is
  // tried too. With the others, changed records get past it.
  const bool repair = TakeChoice(bytes, 8) != 0;
  std::string log(bytes);
  if (repair) RepairSums(log);
  PutFile(kLog, log);

  KIVApplication application("fuzz");
  KIVOmbAutoSaveManager::Start(kLog);
  if (!KIVDocumentServices::GetDocumentInSession(kSampleFiles[0])) return false;
  // Compared before the walk and the saving. If the file no longer begins with all of the input,
  // part of the log was not accepted.
  const bool isWhole = BytesOf(kLog).starts_with(log);
  Walk(OpenSample());
  SaveAndReopen();
  return isWhole;
}

// No mutate function is given, so inputs change as plain bytes; RepairSums makes up for the sums
// that this breaks.
const FuzzEntry entry("auto_save", {Seeds, Read});

}  // namespace
