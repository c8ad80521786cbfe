#pragma once

#include "platform/system/KIVSessionState.h"

/// Base of scope objects. A function makes one to tell the functions that it calls what it is
/// doing, however deep they are called. Scopes of one class nest. `Scope` is the derived class.
template <class Scope>
class KIVPrdSessionScope {
 public:
  KIVPrdSessionScope() : m_open(KIVSessionState<State>().isOpen, true) {}

  /// Whether an object of the class lives.
  static bool IsOpen() { return KIVSessionState<State>().isOpen; }

 private:
  struct State {
    bool isOpen = false;
  };

  KIVScopedValue<bool> m_open;
};
