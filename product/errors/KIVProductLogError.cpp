/*
 * Records an abnormal deletion in two places: a line in the module's section of the abnormal-end
 * report, held as session state, and a separate log with the last transaction and the call stack.
 * The line is added first, so it is kept even when the log cannot be opened.
 */
#include "product/errors/KIVProductLogError.h"

#include <unistd.h>

#include <cstdio>
#include <list>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "product/errors/KIVProductAbendInfo.h"

namespace {

/// The module's section of the abnormal-end report.
struct AbendSection {
  // The number must match the section that KIVProductAbendInfo passes to its base.
  AbendSection() { KIVAbendInfo::SetInformationSpecs(32, "RERUDOVARIDEZUDU INFORMATIONS", 1, 0); }
  std::list<KIVProductAbendInfo> lines;
};

/// The path of the log. Errors of the same minute go into one file.
std::filesystem::path LogPath() {
  KIVUnicodeString folder, platformLog;
  KIVSplitPath(KIVGetEnv("KIVErrorLog"), folder, platformLog);
  // Day 45 of the year at 09:07 gives "d045_h09m07". An empty stamp is replaced by the process
  // number.
  KIVUnicodeString stamp = KIVTime().ConvertToString("d%j_h%Hm%M");
  if (stamp.IsEmpty()) stamp.BuildFromNum(static_cast<int>(getpid()));
  return KIVToPath(KIVMakePath(folder, KIVUnicodeString("ProductLogError_") + stamp + ".txt"));
}

}  // namespace

KIV_DEFINE_CLASS(KIVProductLogError, KIVBaseUnknown, KIVImplementation)

KIVProductLogError::KIVProductLogError() = default;

void KIVProductLogError::ProductLogAbend() {
  KIVSessionState<AbendSection>().lines.emplace_back(
      " A corruption happened. Root product has been deleted abnormally.");

  // Append mode keeps what an earlier error of the same minute wrote.
  const std::unique_ptr<FILE, int (*)(FILE*)> log(std::fopen(LogPath().c_str(), "a"), std::fclose);
  if (!log) return;
  std::fputs("\n[LAST_INTERACTIONS] \n\n", log.get());
  KIVLastTransactionDump(log.get());
  std::fputs("\n[STACK_TRACE] \n\n", log.get());
  KIVStackTrace::DirectTrace(log.get(), 99);
}
