#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Update links: an instance that has one is out of date whenever its reference is.
class KIVPrdUpdateServices {
 public:
  /// Set and remove the links of all instances below the product. E_POINTER for an empty handle,
  /// E_UNEXPECTED when there is nothing to do.
  static HRESULT InitUpdateLinks(const KIVIProduct_var& product);
  static HRESULT RemoveUpdateLinks(const KIVIProduct_var& product);

  /// Links the instances of references that were just loaded. E_FAIL when none is given.
  static HRESULT ReinitUpdateLinksAfterLoad(KIVListValKIVISpecObject_var& references);
  static HRESULT ReinitUpdateLinksAfterLoad(KIVSysSimpleHashTable& references);
};
