#include "product/documents/KIVPrdComponentAdditionInfo.h"

#include "product/documents/KIVPrdCompoAdditionError.h"

KIV_DEFINE_CLASS(KIVPrdComponentAdditionInfo, KIVBaseUnknown, KIVImplementation)

KIVPrdComponentAdditionInfo::KIVPrdComponentAdditionInfo(unsigned char insertIfInformationType,
                                                         unsigned char continueIfError)
    : m_continueIfError(continueIfError), m_insertIfInformationType(insertIfInformationType) {}

unsigned char KIVPrdComponentAdditionInfo::ContinueInsertIfError() { return m_continueIfError; }

unsigned char KIVPrdComponentAdditionInfo::InsertIfInformationTypeError() {
  return m_insertIfInformationType;
}

void KIVPrdComponentAdditionInfo::SetResult(KIVPrdComponentAdditionResult result) {
  m_result = result;
}

KIVPrdComponentAdditionResult KIVPrdComponentAdditionInfo::GetResult() { return m_result; }

void KIVPrdComponentAdditionInfo::AddAdditionError(const KIVBaseUnknown_var& object,
                                                   KIVError* error) {
  if (object && error) m_errors.Append(KIVNew<KIVPrdCompoAdditionError>(object, error));
}

void KIVPrdComponentAdditionInfo::GetAdditionErrors(KIVListPtrKIVPrdCompoAdditionError& errors) {
  for (const KIVPrdCompoAdditionError_var& error : m_errors) errors.Append(error.Get());
}
