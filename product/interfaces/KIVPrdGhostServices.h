#pragma once

#include <optional>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVICkeParm)
KIV_DECLARE(KIVISpecObject)

/// The Boolean attribute that stores the state; without a value the component is active.
inline constexpr char kPrdActivationAttribute[] = "_ComponentActivationState";

/// The activation of a component, and its changes together with what depends on it.
class KIVPrdGhostServices {
 public:
  /// Nothing when the state was never set, and for a broken feature, which has no attributes.
  static std::optional<bool> GetStoredState(const KIVBaseUnknown* product);
  static HRESULT StoreState(const KIVISpecObject_var& product, bool isActive);

  /// What the product's KIVIPrdGhost answers, for questions about every occurrence: that would
  /// leave an extension on each.
  static bool IsActive(const KIVIProduct_var& product);
  static bool IsActiveInStructure(const KIVBaseUnknown* product);

  /// Stores the new state; `withDependents` carries it to the objects that depend on the component.
  static HRESULT ChangeComponentActivation(const KIVIPrdGhost_var& component,
                                           unsigned char deactivate, unsigned char withDependents);

  /// The parameter that stands for the stored state, so deep in an assembly that of all instances
  /// of the component's father. E_FAIL and an empty handle when there is none.
  static HRESULT GetComponentActivationParm(const KIVIProduct_var& product,
                                            KIVICkeParm_var& parameter);

  /// After a load in a design mode: activates again the dependents of a component whose state a
  /// relation drives.
  static int GetContextAfterLoad(KIVIProduct_var& product);

  /// The same, but -1 and nothing done when the product's reference has contexts.
  static int CheckContextAfterLoad(KIVIProduct_var& product);

  /// Lets a listener mark the rest of the running activation as a re-activation.
  static void RunGetContextAfterActivate();

  /// S_OK while that mark is set, else S_FALSE.
  static HRESULT DoGetContextAfterActRun();

  /// Carries a change of state to the session's caches. Nothing for empty handles.
  static void ManageFlagSession(const KIVIPrdGhostInSession_var& component,
                                const KIVISpecObject_var& storingInstance, int value);
};
