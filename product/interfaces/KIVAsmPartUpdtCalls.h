#pragma once

#include <optional>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// The inputs of a product's update, for the rest of the module: an instance may have its reference
/// as input, a reference has its shapes. They are found at the first test or update.
KIV_INTERFACE(KIVAsmPartUpdtCalls, "")
class KIVAsmPartUpdtCalls : public virtual KIVBaseUnknown {
 public:
  /// An instance that follows its reference is out of date whenever the reference is.
  virtual void SetFollowingItsRef(bool follow) = 0;
  virtual void GetFollowingItsRef(bool& follows) = 0;
  /// As SetFollowingItsRef(true), for a caller who has asked the reference whether it is up to
  /// date.
  virtual void FollowItsRef(bool isReferenceUpToDate) = 0;

  /// Whether it should: it is active and rigid, and its father is a reference or flexible. To ask
  /// the father that costs by its components, so who asks many of them says it.
  virtual bool NeedToFollowItsRef(std::optional<bool> isFatherSoft = {}) = 0;

  /// Finds the inputs again, after an instance became rigid or flexible or got another reference,
  /// and after a reference got other shapes.
  virtual void ReinitModelForIsUpToDate() = 0;

  /// The same, at the next test or update. For undo records, which may run before all data is back.
  virtual void ReinitAtNextTest() = 0;

  /// Drops all inputs. The next test or update finds them again.
  virtual void CleanUp() = 0;

  /// False while some inputs are still to be found.
  virtual bool IsComplete() const = 0;

  /// Of an instance, whether it follows it or not; empty while it is out of reach.
  virtual const KIVISpecObject_var& Reference() const = 0;

  /// Of a reference.
  virtual const KIVListValKIVISpecObject_var& Shapes() const = 0;
};

// The same for a product that may never have been tested or updated, and then has no inputs.

inline void PrdFindUpdateInputsAgain(const KIVBaseUnknown* product) {
  if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(product)) {
    inputs->ReinitModelForIsUpToDate();
  }
}

inline void PrdFindUpdateInputsLater(const KIVBaseUnknown* product) {
  if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(product)) inputs->ReinitAtNextTest();
}
