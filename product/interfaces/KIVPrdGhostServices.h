#pragma once

#include <optional>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVICkeParm)
KIV_DECLARE(KIVISpecObject)

/// The Boolean attribute that stores the state; without a value the component is active.
inline constexpr char kPrdActivationAttribute[] = "_ComponentActivationState";

/// Reads and changes whether a component is active. The objects that depend on the component can be
/// switched with it.
class KIVPrdGhostServices {
 public:
  /// The stored state: true when active. Empty when the state was never set, and for a broken
  /// feature, which has no attributes.
  static std::optional<bool> GetStoredState(const KIVBaseUnknown* product);
  static HRESULT StoreState(const KIVISpecObject_var& product, bool isActive);

  /// Whether the product is active, as its KIVIPrdGhost answers. Use this when you ask for every
  /// occurrence, since it makes no extension on each.
  static bool IsActive(const KIVIProduct_var& product);
  static bool IsActiveInStructure(const KIVBaseUnknown* product);

  /// Stores the new state. `withDependents` also switches the objects that depend on the component.
  static HRESULT ChangeComponentActivation(const KIVIPrdGhost_var& component,
                                           unsigned char deactivate, unsigned char withDependents);

  /// The parameter of the stored state. Deep in an assembly, it is shared by all instances of the
  /// component's father. E_FAIL and an empty handle when there is none.
  static HRESULT GetComponentActivationParm(const KIVIProduct_var& product,
                                            KIVICkeParm_var& parameter);

  /// Call it after a component was loaded in a design mode. If a relation (a formula) had activated
  /// the component before, activates the objects that depend on it, which may not have been loaded
  /// then.
  static int GetContextAfterLoad(KIVIProduct_var& product);

  /// Does the same as GetContextAfterLoad. When the product's reference has contexts, does nothing
  /// and returns -1.
  static int CheckContextAfterLoad(KIVIProduct_var& product);

  /// Called by a listener while ChangeComponentActivation activates a component. Then the objects
  /// that use the component's contextual inputs are activated too.
  static void RunGetContextAfterActivate();

  /// S_OK when the objects that use the contextual inputs of a component have to be activated with
  /// the component; otherwise S_FALSE.
  static HRESULT DoGetContextAfterActRun();

  /// Updates what the session remembers of a component's state (KIVIPrdGhostInSession). Does
  /// nothing for empty handles.
  static void ManageFlagSession(const KIVIPrdGhostInSession_var& component,
                                const KIVISpecObject_var& storingInstance, int value);
};
