#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Copy and paste for integrations.
class KIVPrdWX4CCPService {
 public:
  /// Whether the setting "RZ8IntegrationMode" is 1; read once.
  static unsigned char EnableWX4_CCP_PS();

  /// See KIVPrdCopyServices::PrdCopyInstanceNameCCP.
  static HRESULT PrdCopyInstanceName_CCP(KIVIProduct_var& father, KIVIProduct_var& pasted,
                                         KIVIProduct_var& source);
};
