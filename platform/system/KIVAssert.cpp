/*
 * Reports broken conditions in two ways: by an exception, or by a log entry after which the caller
 * goes on.
 */
#include "platform/system/KIVAssert.h"

#include "platform/system/KIVLog.h"

namespace {

// Turns null into an empty text, since a std::string must not be built from null.
const char* OrEmpty(const char* text) { return text ? text : ""; }

}  // namespace

KIVAssertionFailed::KIVAssertionFailed(const char* text, const char* file, int line)
    : m_text(OrEmpty(text)), m_file(OrEmpty(file)), m_line(line) {}

const char* KIVAssertionFailed::what() const noexcept { return m_text.c_str(); }

void KIVFatalError(const char* text, const char* file, int line) {
  throw KIVAssertionFailed(text, file, line);
}

void KIVSysCheckFailure(const char* text, const char* file, int line) {
  KIVString entry = OrEmpty(text);
  if (file) entry += KIVString(" (") + file + ":" + std::to_string(line) + ")";
  KIVSysLogAbend(entry.c_str());
}
