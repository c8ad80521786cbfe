#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrsSceneRootEventDispatcher)

/// Publishes, without data, that a document with a scene is about to be saved or has been.
class KIVPrsSceneRootEventDispatcher : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrsSceneRootEventDispatcher)

 public:
  static const char* const BEFORE_SAVE_IN_SCENE;
  static const char* const AFTER_SAVE_IN_SCENE;
  /// The session's publisher, with a reference for the caller.
  static HRESULT GetSceneRootEventDispatcher(KIVPrsSceneRootEventDispatcher*& dispatcher);
};
