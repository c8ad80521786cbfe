#pragma once

#include "platform/system/KIVError.h"

KIV_DECLARE(KIVPrdCompoAdditionError)

/// An objection to the addition of one component.
class KIVPrdCompoAdditionError : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdCompoAdditionError)

 public:
  KIVPrdCompoAdditionError(const KIVBaseUnknown_var& object, KIVError* error)
      : m_object(object), m_error(error) {}

  /// Gives the error, which the caller has to release; null when there is none.
  void GetError(KIVError*& error) { error = KIVError_var(m_error).Detach(); }

  void GetObject(KIVBaseUnknown_var& object) { object = m_object; }

 private:
  const KIVBaseUnknown_var m_object;
  const KIVError_var m_error;
};
