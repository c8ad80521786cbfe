/*
 * Keeps named trace levels, a main switch and a nesting depth in session state, and answers from
 * them whether a trace should be printed and with which prefix. The settings file goes line by
 * line through the same functions that code can call directly. Order matters there: a level that
 * comes before the line that switches tracing on is dropped, unless tracing was on already.
 */
#include "product/errors/KIVAsmCout.h"

#include <algorithm>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVSessionState.h"

namespace {

constexpr std::size_t kLongestLine = 254;
constexpr int kDeepestIndent = 99;

struct TraceSwitches {
  KIVNameMap<int> levels;
  int on = 0;
  int depth = 0;
  std::string indent;
};

TraceSwitches& Traces() { return KIVSessionState<TraceSwitches>(); }

// Extra words after the level are ignored, and so are other names that begin with a star.
void ApplySwitch(const std::string& line) {
  std::istringstream words(line);
  std::string name;
  int level = 0;
  if (!(words >> name >> level)) return;
  if (name.starts_with('*')) {
    if (name == "*tracetog" && level == 1) KIVAsmCout::traceon();
  } else if (Traces().on) {
    KIVAsmCout::traceadd(name.c_str(), level);
  }
}

}  // namespace

void KIVAsmCout::traceset() {
  const char* const path = KIVGetEnv("CTRACE");
  const std::optional<std::string> text = path ? KIVReadFile(KIVToPath(path)) : std::nullopt;
  if (!text) return;
  std::istringstream lines(*text);
  for (std::string line; std::getline(lines, line);) ApplySwitch(line.substr(0, kLongestLine));
}

void KIVAsmCout::traceadd(const char* name, int level) {
  if (name) Traces().levels[name] = level;
}

int KIVAsmCout::tracetog(const char* name, int level) {
  const TraceSwitches& traces = Traces();
  if (!traces.on || !name) return 0;
  // An unregistered trace is off at any level. One registered at 2 answers 1 for levels 1 and 2,
  // and 0 for 3.
  const auto trace = traces.levels.find(std::string_view(name));
  return trace != traces.levels.end() && trace->second >= level;
}

int KIVAsmCout::traceon() { return std::exchange(Traces().on, 1); }

int KIVAsmCout::traceoff() { return std::exchange(Traces().on, 0); }

char* KIVAsmCout::GetIndent(int mode) {
  TraceSwitches& traces = Traces();
  // Leaving more levels than were entered stops at 0. Other modes only read the depth.
  if (mode == 1 || mode == -1) traces.depth = std::max(traces.depth + mode, 0);

  std::string& indent = traces.indent;
  indent.reserve(256);  // reserved, so that earlier answers of this function stay valid
  // Depth 2 gives "02 . .". Beyond 99 the dots stop growing and ">>" follows, so the text stays
  // within the reserved size.
  indent.assign(traces.depth < 10 ? "0" : "").append(std::to_string(traces.depth));
  for (int level = std::min(traces.depth, kDeepestIndent); level > 0; --level) indent += " .";
  if (traces.depth > kDeepestIndent) indent += ">>";
  return indent.data();
}
