#pragma once

/// Named traces. Before code prints a trace, it asks here whether the trace is on at its level.
class KIVAsmCout {
 public:
  /// Reads "name level" lines from the file named by "CTRACE". The line "*tracetog 1" switches
  /// tracing on, and lines count only while it is on. A line is cut after 254 characters; one
  /// without a level is skipped.
  static void traceset();

  /// Registers the trace or changes its level.
  static void traceadd(const char* name, int level);

  /// 1 when tracing is on and the trace has at least this level.
  static int tracetog(const char* name, int level);

  /// traceon and traceoff switch all tracing, and answer whether it was on before.
  static int traceon();
  static int traceoff();

  /// The prefix of a trace line, which shows the nesting depth. Mode 1 enters a level, -1 leaves
  /// one. The text is borrowed and changes with the next call.
  static char* GetIndent(int mode);
};
