#include "product/documents/KIVPrdCompoAdditionError.h"

KIV_DEFINE_CLASS(KIVPrdCompoAdditionError, KIVBaseUnknown, KIVImplementation)

KIVPrdCompoAdditionError::KIVPrdCompoAdditionError(const KIVBaseUnknown_var& object,
                                                   KIVError* error)
    : m_object(object), m_error(error) {}

void KIVPrdCompoAdditionError::GetError(KIVError*& error) {
  error = KIVError_var(m_error).Detach();
}

void KIVPrdCompoAdditionError::GetObject(KIVBaseUnknown_var& object) { object = m_object; }
