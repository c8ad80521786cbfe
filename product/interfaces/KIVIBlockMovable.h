#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Rigid and flexible assemblies. The components of a rigid instance stand where they do in its
/// reference; those of a flexible ("soft") one have positions of their own.
KIV_INTERFACE(KIVIBlockMovable, "")
class KIVIBlockMovable : public virtual KIVBaseUnknown {
 public:
  /// Makes the product's present position its own. Registers no undo record of the flexible state.
  virtual void MakeSoft(KIVIProduct* unused) = 0;

  /// Lets it follow its counterpart in the father's reference again, if it has one.
  virtual void MakeRigid(KIVIProduct* unused) = 0;

  /// Whether the product's position is its own.
  virtual unsigned char IsLocal() = 0;

  /// Whether its components' positions are. A reference is never soft.
  virtual unsigned char IsSoft() = 0;

  /// Makes the product flexible, and its fathers with it. Undoable. When `constrained` is not null,
  /// the constraints on the components are told.
  virtual void MakeSoftAssembly(KIVIProduct* constrained) = 0;

  /// Drops the own positions of everything below the product, but not those of a reference's own
  /// components, which have no other. Undoable.
  virtual void MakeRigidAssembly(KIVIProduct* unused) = 0;

  /// Has it count as flexible also while no component has a position of its own.
  virtual void SetSoft(unsigned char soft) = 0;

  /// Copies the positions of a flexible product's components into its reference.
  virtual void PropagatePosition() = 0;

  /// The component of `reference` that this product is a copy of, with a reference; or null.
  virtual KIVIProduct* FindFirstInstance(KIVIProduct* reference) = 0;
};
