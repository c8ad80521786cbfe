#pragma once

#include "platform/system/KIVSessionState.h"

/// While one lives, the root product of a document may be deleted: another one is taking its place.
class [[nodiscard]] KIVPrdRootReplacement {
 public:
  static bool IsUnderWay() { return KIVSessionState<State>().isUnderWay; }

 private:
  struct State {
    bool isUnderWay = false;
  };

  const KIVScopedValue<bool> m_scope{KIVSessionState<State>().isUnderWay, true};
};
