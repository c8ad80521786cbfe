#pragma once

#include <optional>
#include <string>

#include "platform/system/KIVEnvironment.h"

/// Sets an environment variable for a scope; a null value undefines it.
class ScopedEnv {
 public:
  ScopedEnv(const char* name, const char* value) : m_name(name) {
    if (const char* before = KIVGetEnv(name)) m_before = before;
    KIVPutEnv(name, value);
  }
  ~ScopedEnv() { KIVPutEnv(m_name.c_str(), m_before ? m_before->c_str() : nullptr); }
  ScopedEnv(const ScopedEnv&) = delete;
  ScopedEnv& operator=(const ScopedEnv&) = delete;

 private:
  std::string m_name;
  std::optional<std::string> m_before;
};
