#include "product/documents/KIVPrdComponentAdditionInfo.h"

#include "product/documents/KIVPrdCompoAdditionError.h"

KIV_DEFINE_CLASS(KIVPrdComponentAdditionInfo, KIVBaseUnknown, KIVImplementation)

void KIVPrdComponentAdditionInfo::AddAdditionError(const KIVBaseUnknown_var& object,
                                                   KIVError* error) {
  if (object && error) m_errors.Append(KIVNew<KIVPrdCompoAdditionError>(object, error));
}

void KIVPrdComponentAdditionInfo::GetAdditionErrors(KIVListPtrKIVPrdCompoAdditionError& errors) {
  for (const KIVPrdCompoAdditionError_var& error : m_errors) errors.Append(error.Get());
}
