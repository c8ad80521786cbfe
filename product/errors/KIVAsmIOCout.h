#pragma once

#include "platform/system/KIVUnicodeString.h"

/// Builds one trace line, which all objects of the class share. A value that would bring it to 255
/// characters is dropped.
class KIVAsmIOCout {
 public:
  KIVAsmIOCout& operator<<(int);
  KIVAsmIOCout& operator<<(float);
  KIVAsmIOCout& operator<<(double);
  KIVAsmIOCout& operator<<(const KIVUnicodeString&);
  KIVAsmIOCout& operator<<(const char*);
  KIVAsmIOCout& operator<<(const void*);

  /// Ends the line and answers it. The text is valid until the next value is written, which begins
  /// a new line.
  char* flush();
};
