#pragma once

#include "platform/system/KIVSessionState.h"

/// All that is drawn while such an object lives counts as one drawing, in which the disk is asked
/// only once whether a file is up to date. KIVVisManager::BuildRep makes such an object itself.
class KIVDrawing {
 public:
  KIVDrawing();
  /// The number of the outermost one; 0 when there is none.
  static unsigned long Current();

 private:
  const KIVScopedValue<unsigned long> m_current;
};
