#include "product/errors/KIVProductLogError.h"

#include <unistd.h>

#include <cstdio>
#include <list>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"

namespace {

constexpr int kProductSection = 32;

/// A line of the module in the abnormal-end report.
class KIVProductAbendInfo final : public KIVAbendInfo {
 public:
  explicit KIVProductAbendInfo(const char* text) : KIVAbendInfo(kProductSection), m_text(text) {}
  const char* Dump() override { return m_text; }

 private:
  const char* const m_text;
};

/// The module's section of the abnormal-end report.
struct AbendSection {
  AbendSection() {
    KIVAbendInfo::SetInformationSpecs(kProductSection, "RERUDOVARIDEZUDU INFORMATIONS", 1, 0);
  }
  std::list<KIVProductAbendInfo> lines;
};

/// The path of the log. Errors of the same minute go into one file.
std::filesystem::path LogPath() {
  KIVUnicodeString folder, platformLog;
  KIVSplitPath(KIVGetEnv("KIVErrorLog"), folder, platformLog);
  KIVUnicodeString stamp = KIVTime().ConvertToString("d%j_h%Hm%M");
  if (stamp.IsEmpty()) stamp.BuildFromNum(static_cast<int>(getpid()));
  return KIVToPath(KIVMakePath(folder, KIVUnicodeString("ProductLogError_") + stamp + ".txt"));
}

}  // namespace

KIV_DEFINE_CLASS(KIVProductLogError, KIVBaseUnknown, KIVImplementation)

void KIVProductLogError::ProductLogAbend() {
  KIVSessionState<AbendSection>().lines.emplace_back(
      " A corruption happened. Root product has been deleted abnormally.");

  const std::unique_ptr<FILE, int (*)(FILE*)> log(std::fopen(LogPath().c_str(), "a"), std::fclose);
  if (!log) return;
  std::fputs("\n[LAST_INTERACTIONS] \n\n", log.get());
  KIVLastTransactionDump(log.get());
  std::fputs("\n[STACK_TRACE] \n\n", log.get());
  KIVStackTrace::DirectTrace(log.get(), 99);
}
