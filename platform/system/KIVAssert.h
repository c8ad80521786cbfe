#pragma once

#include <exception>
#include <string>

/// Thrown when a condition doesn't hold that always must. Only the outermost code of a command or
/// of the program catches it.
class KIVAssertionFailed : public std::exception {
 public:
  KIVAssertionFailed(const char* text, const char* file, int line);

  /// The text given to KIVFatalError.
  const char* what() const noexcept override;
  const char* GetFile() const { return m_file.c_str(); }
  int GetLine() const { return m_line; }

 private:
  std::string m_text;
  std::string m_file;
  int m_line;
};

/// Throws KIVAssertionFailed.
[[noreturn]] void KIVFatalError(const char* text, const char* file, int line);

/// Writes a failed check to the session's log; the program goes on.
void KIVSysCheckFailure(const char* text, const char* file, int line);

/// Throws KIVAssertionFailed unless the expression holds. Active in every kind of build.
#define KIV_ASSERT(...) \
  ((__VA_ARGS__) ? void() : KIVFatalError("AssertionFailed:" #__VA_ARGS__, __FILE__, __LINE__))
