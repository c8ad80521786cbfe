#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVPrdComponentAdditionInfo;

/// Adds checked components to the reference of a product. Adding and announcing are separate, so
/// that many additions cost one update of the views.
KIV_INTERFACE(KIVIPrdComponentFather, "")
class KIVIPrdComponentFather : public virtual KIVBaseUnknown {
 public:
  /// Adds an instance of each reference. `info` says how to go on after an objection and receives
  /// the outcome. E_INVALIDARG for an empty list.
  virtual HRESULT AddComponents(const KIVListValKIVBaseUnknown_var& components,
                                KIVListValKIVBaseUnknown_var& newInstances,
                                KIVPrdComponentAdditionInfo& info) = 0;

  /// Tells listeners and views of the new components. E_INVALIDARG for an empty list.
  virtual HRESULT NotifyComponentsAdded(const KIVListValKIVBaseUnknown_var& newInstances) = 0;

  /// Adds an instance of the reference `component`. E_INVALIDARG when `component` is empty or no
  /// reference.
  virtual HRESULT AddComponent(const KIVIProduct_var& component, KIVIProduct_var& newInstance,
                               KIVPrdComponentAdditionInfo& info) = 0;

  virtual HRESULT NotifyComponentAdded(const KIVIProduct_var& newInstance) = 0;
};
