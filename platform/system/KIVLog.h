#pragma once

#include <cstdio>
#include <functional>

#include "platform/system/KIVList.h"

/// Writes one line to the session's log, and appends it to the file that the variable "KIVErrorLog"
/// names when it is set; the program goes on.
void KIVSysLogAbend(const char* line);
/// Runs foreign code in the middle of work that must be finished. What it throws is logged under
/// that name, and answers false. The last error stays as it is.
bool KIVAttempt(const char* what, const std::function<void()>& call) noexcept;
/// The newest 1,000 lines of that log, oldest first.
KIVListValKIVString KIVGetLog();

/// A part of the report that is written when the program ends abnormally. It belongs to the report
/// as long as it exists; one made with `new` and never deleted does so until the process ends.
class KIVAbendInfo {
 public:
  explicit KIVAbendInfo(int section);
  KIVAbendInfo(const KIVAbendInfo&) = delete;
  KIVAbendInfo& operator=(const KIVAbendInfo&) = delete;
  virtual ~KIVAbendInfo();

  /// The text of this part, borrowed; null or empty for none.
  virtual const char* Dump();

  /// Gives a section its title. The last two arguments have no effect.
  static void SetInformationSpecs(int section, const char* title, int = 0, int = 0);
  /// The sections in order of their numbers, each with its title and the texts of its parts.
  static KIVString BuildReport();

 private:
  int m_section;
};

/// Writes what the session logged last.
void KIVLastTransactionDump(FILE* file);

class KIVStackTrace {
 public:
  /// Writes the calls that led here, one a line, where the system can tell them.
  static void DirectTrace(FILE* file, int frames = 99);
};
