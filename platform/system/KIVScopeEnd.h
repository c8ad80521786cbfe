#pragma once

#include <exception>
#include <functional>
#include <utility>

/// Calls somebody else's code at the end of a scope. An exception of that code leaves the scope
/// like any other one. But when an earlier exception is what ends the scope, the earlier one goes
/// on.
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
