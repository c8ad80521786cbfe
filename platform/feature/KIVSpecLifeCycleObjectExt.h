#pragma once

#include "platform/system/LifeCycleObject.h"

/// LifeCycleObject as every feature answers it, and the base of classes that clean up first.
///
/// Each deletion of a feature calls `remove`: also for an element that is taken out of its list,
/// for what a deleted feature owns, and for its copies. Undo and redo do not call it; they only
/// tell the data extensions, through ChangeComponentState.
class KIVSpecLifeCycleObjectExt : public LifeCycleObject {
  KIV_CLASS(KIVSpecLifeCycleObjectExt)

 public:
  /// The same deletion as KIVSpecObjectExt::remove; neither calls the other.
  void remove(int mode) override;
};
