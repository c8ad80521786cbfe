#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Switches on the check of a new component's part number against a document environment.
class KIVPrdConflictNameCheckServerice {
 public:
  static unsigned char IsNewConflictPartNumberCheckActivated();
  static HRESULT SetNewConflictPartNumberCheckActivation(unsigned char on);

  /// The environment against which the part number is checked.
  static KIVUnicodeString getConflictPartdocEnv();

  /// KIVIAProducts::AddNewComponent with the check switched on.
  static HRESULT AddNewComponentWithConflictPartNumberCheck(KIVIAProducts* products,
                                                            const KIVUnicodeString& type,
                                                            const KIVUnicodeString& partNumber,
                                                            KIVIAProduct*& component,
                                                            KIVUnicodeString environment);
};
