#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// Rigid and flexible assemblies. The components of a rigid instance stand where they do in its
/// reference; those of a flexible ("soft") one have positions of their own. One that is added later
/// gets its own when it is moved there.
KIV_INTERFACE(KIVIBlockMovable, "")
class KIVIBlockMovable : public virtual KIVBaseUnknown {
 public:
  /// Gives the product a position of its own, equal to its present one. Makes no undo record of the
  /// flexible state.
  virtual void MakeSoft(KIVIProduct* unused) = 0;

  /// Removes the own position of the component, which then has the same place as in the father's
  /// reference.
  virtual void MakeRigid(KIVIProduct* unused) = 0;

  /// Whether the product has a position of its own.
  virtual unsigned char IsLocal() = 0;

  /// Whether components of the product have positions of their own. Always false for a reference.
  virtual unsigned char IsSoft() = 0;

  /// Makes the product flexible, and its fathers with it. Undoable. The constraints on the
  /// components of `constrained`, mostly this product, hear of it through
  /// KIVICstChanged::OnSoftState. Null: no constraint hears of it.
  virtual void MakeSoftAssembly(KIVIProduct* constrained) = 0;

  /// Drops the own positions of everything below the product, but not those of a reference's own
  /// components, which have no other. Undoable.
  virtual void MakeRigidAssembly(KIVIProduct* unused) = 0;

  /// Sets whether the assembly counts as flexible while none of its components has a position of
  /// its own.
  virtual void SetSoft(unsigned char soft) = 0;

  /// Copies the positions of a flexible product's components into its reference.
  virtual void PropagatePosition() = 0;

  /// The component of `reference` of which this product is a copy; null when there is none. The
  /// caller releases it.
  virtual KIVIProduct* FindFirstInstance(KIVIProduct* reference) = 0;
};
