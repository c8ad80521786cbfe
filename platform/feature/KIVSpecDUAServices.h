#pragma once

#include "platform/feature/KIVISpecObject.h"

class KIVSpecDUAServices {
 public:
  /// Gives a start-up to a feature whose own was missing when it was loaded. Such a feature is of
  /// the late type "KIVSpecObject_Broken": it stands in its father's list, answers KIVISpecObject
  /// and KIVIProperty, and keeps its data through a save. Not undoable; E_FAIL for a sound feature.
  static HRESULT SetStartUpAfterLoad(KIVISpecObject* broken, KIVISpecObject* startUp);
};
