#pragma once

#include <exception>
#include <functional>
#include <utility>

/// Calls a function at the end of a scope. An exception of that function leaves the scope like any
/// other one. But when the scope ends because of an earlier exception, the earlier one goes on, and
/// the later one is dropped.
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
