#pragma once

#include <exception>
#include <functional>
#include <utility>

/// Calls somebody else's code at the end of a scope. What that throws leaves the scope like any
/// other exception; on the way out of an earlier one, that one goes on.
class [[nodiscard]] KIVScopeEnd {
 public:
  explicit KIVScopeEnd(std::function<void()> call) : m_call(std::move(call)) {}
  KIVScopeEnd(const KIVScopeEnd&) = delete;
  KIVScopeEnd& operator=(const KIVScopeEnd&) = delete;
  ~KIVScopeEnd() noexcept(false) {
    try {
      m_call();
    } catch (...) {
      if (std::uncaught_exceptions() == m_exceptions) throw;
    }
  }

 private:
  const std::function<void()> m_call;
  const int m_exceptions = std::uncaught_exceptions();
};
