#pragma once

#include "platform/system/KIVError.h"

KIV_DECLARE(KIVPrdCompoAdditionError)

/// An objection to the addition of one component.
class KIVPrdCompoAdditionError : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdCompoAdditionError)

 public:
  KIVPrdCompoAdditionError(const KIVBaseUnknown_var& object, KIVError* error);

  /// The caller releases the error. Null when there is none.
  void GetError(KIVError*& error);

  void GetObject(KIVBaseUnknown_var& object);

 private:
  const KIVBaseUnknown_var m_object;
  const KIVError_var m_error;
};
