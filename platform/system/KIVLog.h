#pragma once

#include <cstdio>
#include <functional>

#include "platform/system/KIVList.h"

/// Writes one line to the session's log and, when the variable "KIVErrorLog" names a file, to the
/// end of that file. The program goes on.
void KIVSysLogAbend(const char* line);
/// Calls code that isn't ours from work that must be finished. When it throws, the exception is
/// logged with the name `what`, and the result is false. The last error stays as it is.
bool KIVAttempt(const char* what, const std::function<void()>& call) noexcept;
/// The newest 1,000 lines of the session's log, oldest first.
KIVListValKIVString KIVGetLog();

/// A part of the crash report, which is written when the program ends abnormally. The part is in
/// the report as long as this object exists.
class KIVAbendInfo {
 public:
  explicit KIVAbendInfo(int section);
  KIVAbendInfo(const KIVAbendInfo&) = delete;
  KIVAbendInfo& operator=(const KIVAbendInfo&) = delete;
  virtual ~KIVAbendInfo();

  /// The text that this object adds to the crash report, borrowed; null or empty for none.
  virtual const char* Dump();

  /// Gives a section of the crash report its title. The last two arguments have no effect.
  static void SetInformationSpecs(int section, const char* title, int = 0, int = 0);
  /// The crash report: its sections in order of their numbers, each with its title and the texts of
  /// the KIVAbendInfo objects in it.
  static KIVString BuildReport();

 private:
  int m_section;
};

/// Writes the newest lines of the session's log to `file`.
void KIVLastTransactionDump(FILE* file);

class KIVStackTrace {
 public:
  /// Writes the functions on the stack, one a line, where the system can tell them.
  static void DirectTrace(FILE* file, int frames = 99);
};
