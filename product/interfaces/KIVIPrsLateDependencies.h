#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

/// What a link, an input or a publication depends on: the products on its path, whose moves put it
/// out of date (its modifiers), and the object at which the path ends (its relay). `action` must be
/// 1: with any other nothing is appended, and GetDependencies answers E_FAIL.
KIV_INTERFACE(KIVIPrsLateDependencies, "{0E0F48B2-D307-4FA2-87D9-9828F89B66CA}")
class KIVIPrsLateDependencies : public virtual KIVBaseUnknown {
 public:
  /// Appends the modifiers to the list, and answers the relay.
  virtual HRESULT GetDependencies(KIVListValKIVBaseUnknown_var*& modifiers,
                                  KIVBaseUnknown_var& relay, int action) = 0;

  /// The present time stamps of the modifiers' positions, then the update stamp of the relay.
  virtual HRESULT GetCurrentDependenciesStamps(KIVListValKIVBaseUnknown_var* modifiers,
                                               const KIVBaseUnknown_var& relay,
                                               KIVRawCollint& stamps, int action) = 0;

  /// The stamps of modifiers and relay that were stored at the last update.
  virtual HRESULT GetKnownDependenciesStamps(KIVRawCollint& stamps) = 0;

  virtual HRESULT GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) = 0;
};
