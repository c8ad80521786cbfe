#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Access to the cached result of a connector's geometry check.
class KIVPrdGeoSynchronizeServices {
 public:
  /// S_OK while the geometry has not been checked, else E_FAIL.
  static HRESULT IsCtorCacheReset(KIVIPrdGeoSynchronize_var synchronize);

  static HRESULT ResetGeoWasChecked(KIVIPrdGeoSynchronize_var synchronize);
};
