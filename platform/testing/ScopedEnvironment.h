#pragma once

#include <optional>
#include <string>

#include "platform/system/KIVEnvironment.h"

/// Gives an environment variable a value, or with null takes it away, for one scope.
class [[nodiscard]] ScopedEnvironment {
 public:
  ScopedEnvironment(const char* name, const char* value) : m_name(name) {
    if (const char* const before = KIVGetEnv(name)) m_before = before;
    KIVPutEnv(name, value);
  }
  ~ScopedEnvironment() { KIVPutEnv(m_name.c_str(), m_before ? m_before->c_str() : nullptr); }
  ScopedEnvironment(const ScopedEnvironment&) = delete;
  ScopedEnvironment& operator=(const ScopedEnvironment&) = delete;

 private:
  std::string m_name;
  std::optional<std::string> m_before;
};
