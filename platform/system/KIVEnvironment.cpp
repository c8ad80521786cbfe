/*
 * Wraps the process environment. Plain reads ask getenv anew, while KIVIsEnvSetOnce stores its
 * first answer for each name in session state.
 */
#include "platform/system/KIVEnvironment.h"

#include <cstdlib>
#include <cstring>

#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct Switches {
  KIVNameMap<bool> isSet;
};

}  // namespace

const char* KIVGetEnv(const char* name) { return name ? std::getenv(name) : nullptr; }

int KIVGetEnvValue(const char* name, char** copy) {
  const char* const value = KIVGetEnv(name);
  // The extra byte holds the terminating zero: "abc" takes four.
  if (copy) *copy = value ? std::strcpy(new char[std::strlen(value) + 1], value) : nullptr;
  return value ? 0 : 1;
}

int KIVPutEnv(const char* name, const char* value) {
  if (!name) return -1;
  // An empty value still defines the variable; the 1 makes setenv replace an earlier one.
  return value ? setenv(name, value, 1) : unsetenv(name);
}

bool KIVIsEnvSetOnce(const char* name) {
  KIVNameMap<bool>& known = KIVSessionState<Switches>().isSet;
  const auto found = known.find(name);
  if (found != known.end()) return found->second;
  return known[name] = KIVIsEnvSet(name);
}
