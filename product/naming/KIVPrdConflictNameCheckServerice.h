#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// A switch for applications that look for taken part numbers themselves, in an environment of data
/// management. While it is on, the module accepts a part number that is taken.
class KIVPrdConflictNameCheckServerice {
 public:
  static unsigned char IsNewConflictPartNumberCheckActivated();
  static HRESULT SetNewConflictPartNumberCheckActivation(unsigned char on);

  /// The environment that was passed to AddNewComponentWithConflictPartNumberCheck, while that
  /// runs; otherwise empty.
  static KIVUnicodeString getConflictPartdocEnv();

  /// Calls KIVIAProducts::AddNewComponent with the switch on. Afterwards it is off.
  static HRESULT AddNewComponentWithConflictPartNumberCheck(KIVIAProducts* products,
                                                            const KIVUnicodeString& type,
                                                            const KIVUnicodeString& partNumber,
                                                            KIVIAProduct*& component,
                                                            KIVUnicodeString environment);
};
