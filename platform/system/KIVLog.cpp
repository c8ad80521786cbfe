#include "platform/system/KIVLog.h"

#include <algorithm>
#include <deque>
#include <map>
#include <vector>

#if __has_include(<execinfo.h>)
#include <execinfo.h>
#endif

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVSessionState.h"

namespace {

constexpr std::size_t kLinesKept = 1000;
constexpr std::size_t kLinesDumped = 20;

struct SessionLog {
  std::deque<KIVString> lines;
};

struct ReportSection {
  KIVString title;
  std::vector<KIVAbendInfo*> parts;
};

/// The sections of the crash report (KIVAbendInfo), by number. Kept in no session state, since
/// KIVAbendInfo objects may outlast the session.
std::map<int, ReportSection>& ReportSections() {
  static auto& sections = *new std::map<int, ReportSection>;
  return sections;
}

void AppendLine(KIVString& report, const char* text) {
  if (!text || !*text) return;
  report += text;
  if (!report.ends_with('\n')) report += '\n';
}

}  // namespace

void KIVSysLogAbend(const char* line) {
  std::deque<KIVString>& lines = KIVSessionState<SessionLog>().lines;
  lines.emplace_back(line ? line : "");
  if (const char* const path = KIVGetEnv("KIVErrorLog"); path && *path) {
    if (std::FILE* const file = std::fopen(path, "a")) {
      std::fprintf(file, "%s\n", lines.back().c_str());
      std::fclose(file);
    }
  }
  if (lines.size() > kLinesKept) lines.pop_front();
}

namespace {

/// When there is no memory for the line, the work goes on without it.
void LogFailure(const char* what, const char* reason) noexcept try {
  KIVSysLogAbend((KIVString(what) + " failed" + (*reason ? ": " : "") + reason).c_str());
} catch (...) {
}

}  // namespace

bool KIVAttempt(const char* what, const std::function<void()>& call) noexcept {
  try {
    const KIVLastErrorScope notTheirs;
    call();
    return true;
  } catch (const std::exception& error) {
    LogFailure(what, error.what());
  } catch (...) {
    LogFailure(what, "");
  }
  return false;
}

KIVListValKIVString KIVGetLog() {
  KIVListValKIVString log;
  for (const KIVString& line : KIVSessionState<SessionLog>().lines) log.Append(line);
  return log;
}

KIVAbendInfo::KIVAbendInfo(int section) : m_section(section) {
  ReportSections()[section].parts.push_back(this);
}

KIVAbendInfo::~KIVAbendInfo() { std::erase(ReportSections()[m_section].parts, this); }

const char* KIVAbendInfo::Dump() { return nullptr; }

void KIVAbendInfo::SetInformationSpecs(int section, const char* title, int, int) {
  ReportSections()[section].title = title ? title : "";
}

KIVString KIVAbendInfo::BuildReport() {
  KIVString report;
  for (const auto& [number, section] : ReportSections()) {
    if (section.parts.empty()) continue;
    AppendLine(report, section.title.c_str());
    for (KIVAbendInfo* part : section.parts) AppendLine(report, part->Dump());
  }
  return report;
}

void KIVLastTransactionDump(FILE* file) {
  if (!file) return;
  const std::deque<KIVString>& lines = KIVSessionState<SessionLog>().lines;
  for (auto line = lines.end() - std::min(lines.size(), kLinesDumped); line != lines.end();
       ++line) {
    std::fprintf(file, "%s\n", line->c_str());
  }
}

void KIVStackTrace::DirectTrace([[maybe_unused]] FILE* file, [[maybe_unused]] int frames) {
#if __has_include(<execinfo.h>)
  if (!file || frames <= 0) return;
  std::vector<void*> addresses(frames);
  std::fflush(file);
  backtrace_symbols_fd(addresses.data(), backtrace(addresses.data(), frames), fileno(file));
#endif
}
