#pragma once

#include <string>

/// Thrown inside this folder; KIVDocumentFile turns it into the error "ERR_<reason>".
struct KIVFileFailure {
  enum Reason {
    Unreadable = 2002,
    Foreign = 2003,
    Newer = 2004,
    Damaged = 2005,
    OtherFile = 2006,
    Unwritable = 2007,
    Busy = 2012,
    WithoutLocks = 2013,
    NoMemoryToWrite = 2024,
    SavedByOther = 2027
  };

  Reason reason;
  std::string detail;  ///< for the log; with Newer the version or flag, for the user
};

/// Refuses a file whose content breaks a rule of the format.
inline void KIVRequireOfFile(bool holds, const char* otherwise) {
  if (!holds) throw KIVFileFailure{KIVFileFailure::Damaged, otherwise};
}
