#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecAttrKey)

/// Names the attributes that an instance takes over from its reference when it is synchronized.
/// Each operation appends their keys, and returns E_FAIL when it has none to add.
KIV_INTERFACE(KIVIPrdSynchronization, "{D31124FB-C629-4770-A672-079E5EFD06D2}")
class KIVIPrdSynchronization : public virtual KIVBaseUnknown {
 public:
  /// The list of components.
  virtual HRESULT GetListKeysLight(KIVListValKIVISpecAttrKey_var& keys) = 0;

  /// Always E_FAIL.
  virtual HRESULT GetListKeysLight(KIVListValKIVBaseUnknown_var& keys) = 0;

  /// Connectors, disciplines, publications, parameters and the activation state.
  virtual HRESULT GetListKeysComplete(KIVListValKIVBaseUnknown_var& keys) = 0;
  virtual HRESULT GetListKeysComplete(KIVListValKIVISpecAttrKey_var& keys) = 0;

  /// Always E_FAIL.
  virtual HRESULT GetListKeysCompleteWithReset(KIVListValKIVBaseUnknown_var& keys) = 0;

  /// Attributes that an instance takes over even where it has a value of its own, which is lost.
  /// E_FAIL unless the settings let an open repair documents (PrdRepairsOnOpen).
  virtual HRESULT GetListKeysCompleteWithReset(KIVListValKIVISpecAttrKey_var& keys) = 0;
};
