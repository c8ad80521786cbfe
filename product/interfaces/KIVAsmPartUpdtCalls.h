#pragma once

#include <optional>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// The inputs of a product's update, for the rest of the module. The input of an instance can be
/// its reference; the inputs of a reference are its shapes. They are found when the product is
/// first tested or updated.
KIV_INTERFACE(KIVAsmPartUpdtCalls, "")
class KIVAsmPartUpdtCalls : public virtual KIVBaseUnknown {
 public:
  /// Sets whether this instance goes out of date with its reference.
  virtual void SetFollowingItsRef(bool follow) = 0;
  virtual void GetFollowingItsRef(bool& follows) = 0;
  /// Does the same as SetFollowingItsRef(true), for a load. When the reference is out of date, the
  /// mark of the instance is then no unsaved change, since the next load finds the same again.
  virtual void FollowItsRef(bool isReferenceUpToDate) = 0;

  /// Whether the instance should go out of date with its reference. This is so when it is active
  /// and rigid, and its father is a reference or flexible. To find out whether the father is
  /// flexible, this visits the father's components. So pass `isFatherSoft` when you ask for many
  /// components of one father.
  virtual bool NeedToFollowItsRef(std::optional<bool> isFatherSoft = {}) = 0;

  /// Finds the inputs of the product's update again. Call it after an instance became rigid or
  /// flexible or got another reference, and after a reference got other shapes.
  virtual void ReinitModelForIsUpToDate() = 0;

  /// Has the inputs found again only when the product is next updated, or asked whether it is up to
  /// date. For undo records, which may run before the undo has restored all data.
  virtual void ReinitAtNextTest() = 0;

  /// Whether all inputs have been found.
  virtual bool IsComplete() const = 0;

  /// The reference of an instance, whether or not the instance goes out of date with it. Empty
  /// while it is not loaded.
  virtual const KIVISpecObject_var& Reference() const = 0;

  /// The shapes that are inputs of a reference.
  virtual const KIVListValKIVISpecObject_var& Shapes() const = 0;
};

// ReinitModelForIsUpToDate and ReinitAtNextTest as functions, for any product. They do nothing for
// a product that was never tested or updated, since that has no inputs.

inline void PrdFindUpdateInputsAgain(const KIVBaseUnknown* product) {
  if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(product)) {
    inputs->ReinitModelForIsUpToDate();
  }
}

inline void PrdFindUpdateInputsLater(const KIVBaseUnknown* product) {
  if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(product)) inputs->ReinitAtNextTest();
}
