#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVError;
KIV_DECLARE(KIVPrdCompoAdditionError)

KIV_DECLARE(KIVPrdComponentAdditionInfo)

/// Tells KIVIPrdComponentFather how to deal with objections, and receives the outcome.
class KIVPrdComponentAdditionInfo : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdComponentAdditionInfo)

 public:
  /// `insertIfInformationType`: a component is added although an objection of the type
  /// "information" was raised. `continueIfError`: when one component is refused, the others are
  /// still added.
  KIVPrdComponentAdditionInfo(unsigned char insertIfInformationType, unsigned char continueIfError)
      : m_continueIfError(continueIfError), m_insertIfInformationType(insertIfInformationType) {}

  unsigned char ContinueInsertIfError() { return m_continueIfError; }
  unsigned char InsertIfInformationTypeError() { return m_insertIfInformationType; }
  void SetResult(KIVPrdComponentAdditionResult result) { m_result = result; }

  /// PrdNoneAdded until something was added.
  KIVPrdComponentAdditionResult GetResult() { return m_result; }

  /// Adds an error for an object. Does nothing when one of the two is null.
  void AddAdditionError(const KIVBaseUnknown_var& object, KIVError* error);

  /// Appends the objections, which stay owned by this object.
  void GetAdditionErrors(KIVListPtrKIVPrdCompoAdditionError& errors);

 private:
  KIVPrdComponentAdditionResult m_result = PrdNoneAdded;
  unsigned char m_continueIfError;
  unsigned char m_insertIfInformationType;
  KIVListValKIVPrdCompoAdditionError_var m_errors;
};
