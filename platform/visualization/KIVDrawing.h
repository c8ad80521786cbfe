#pragma once

#include "platform/system/KIVSessionState.h"

/// All that is drawn while a KIVDrawing lives counts as one drawing. Within a drawing, the disk is
/// asked only once whether a visualization file is up to date. KIVVisManager::BuildRep makes a
/// KIVDrawing itself.
class KIVDrawing {
 public:
  KIVDrawing();
  /// The number of the present drawing: that of the outermost KIVDrawing. 0 when there is none.
  static unsigned long Current();

 private:
  const KIVScopedValue<unsigned long> m_current;
};
