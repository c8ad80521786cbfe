#pragma once

#include "platform/system/KIVSessionState.h"

/// What is drawn while one lives is one drawing: what the disk has said about the files of an
/// object is not asked again for the next one. KIVVisManager::BuildRep makes one itself.
class KIVDrawing {
 public:
  KIVDrawing();
  /// The number of the outermost one; 0 when there is none.
  static unsigned long Current();

 private:
  const KIVScopedValue<unsigned long> m_current;
};
