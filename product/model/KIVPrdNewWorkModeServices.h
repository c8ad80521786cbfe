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

/// Changes the mode as far as it goes, with the memory control when that is enabled. The user is
/// told what has stopped it, under the name of `about`, which may be null.
void PrdTryWorkMode(const KIVUnicodeString& mode, const KIVIProduct_var& product,
                    KIVBaseUnknown* about = nullptr);
