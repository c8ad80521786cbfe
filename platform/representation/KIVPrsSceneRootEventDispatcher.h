#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrsSceneRootEventDispatcher)

/// Publishes an event before and after each save of a document on which a scene
/// (KIVITransientModel) is open. The events carry no data.
class KIVPrsSceneRootEventDispatcher : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrsSceneRootEventDispatcher)

 public:
  static const char* const BEFORE_SAVE_IN_SCENE;
  static const char* const AFTER_SAVE_IN_SCENE;
  /// The session's publisher, with a reference for the caller.
  static HRESULT GetSceneRootEventDispatcher(KIVPrsSceneRootEventDispatcher*& dispatcher);
};
