#pragma once

#include "platform/system/KIVSessionState.h"

/// Base of the scope objects that tell distant code what is going on further up the stack. Scopes
/// of one class nest. `Scope` is the derived class.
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
