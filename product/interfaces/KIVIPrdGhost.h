#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Switches a component off without removing it. An inactive component, and all below it, is left
/// out of views, lists of children and updates. A connector is inactive while its product is.
///
/// The state is kept in the component's own assembly. A component that is switched off inside one
/// instance of this assembly is off in all instances.
KIV_INTERFACE(KIVIPrdGhost, "{66A34F4E-21EB-11D5-A3B7-00D0B7668DB6}")
class KIVIPrdGhost : public virtual KIVBaseUnknown {
 public:
  /// Switches the component off. Stored and undoable, as is Activate. E_FAIL on a reference product
  /// and on a connector.
  virtual HRESULT Deactivate() = 0;
  virtual HRESULT Activate() = 0;

  /// True when the component and all its fathers are active.
  virtual unsigned char IsActiveInStructure() = 0;

  /// The component's own state.
  virtual unsigned char IsActive() = 0;

  /// The direct children that answer the interface, as a new list; E_FAIL and null when the product
  /// has no children at all.
  virtual HRESULT ListChildren(unsigned char includeInactive, const char* interfaceName,
                               KIVListValKIVBaseUnknown_var*& children) = 0;

  /// Lists the children at all levels, the deeper ones first.
  virtual HRESULT ListAllChildren(unsigned char includeInactive, const char* interfaceName,
                                  KIVListValKIVBaseUnknown_var*& children) = 0;
};
