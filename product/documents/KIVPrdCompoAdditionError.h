#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVError;

KIV_DECLARE(KIVPrdCompoAdditionError)

/// An objection to the addition of one component.
class KIVPrdCompoAdditionError : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdCompoAdditionError)

 public:
  KIVPrdCompoAdditionError(const KIVBaseUnknown_var& object, KIVError* error);

  /// With a reference; null when there is none.
  void GetError(KIVError*& error);

  void GetObject(KIVBaseUnknown_var& object);
};
