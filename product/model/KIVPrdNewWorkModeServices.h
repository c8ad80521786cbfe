#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// Work-mode changes that stop before memory runs out. After a stop the pending error says why.
class KIVPrdNewWorkModeServices {
 public:
  static HRESULT ChangeWorkModeWithMemoryControl(KIVUnicodeString mode,
                                                 const KIVIProduct_var& product);

  /// Loads only the references that `filter` accepts.
  static HRESULT SelectivelyChangeWorkModeWithMemoryControl(KIVUnicodeString mode,
                                                            const KIVIProduct_var& product,
                                                            KIVPrdProductFilter filter);

  /// Whether "PS_MemoryControlInChangeWorkMode" is set; read once.
  static unsigned char IsMemoryControlEnabled();
};

/// Changes the work mode as far as possible, under the memory control when that is enabled. When
/// something stops the change, the user is told, with the name of `about`, which may be null.
void PrdTryWorkMode(const KIVUnicodeString& mode, const KIVIProduct_var& product,
                    KIVBaseUnknown* about = nullptr);
