#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIVisitor)

/// The work mode of the structure below a product, and a visit of its components.
KIV_INTERFACE(KIVIProductContext, "")
class KIVIProductContext : public virtual KIVBaseUnknown {
 public:
  /// Loads or unloads the documents below the product to reach the mode.
  virtual void SetWorkMode(workMode mode = KIVIProductContext_defaultWorkMode(),
                           unsigned char unused = 0) = 0;

  /// The mode of the least loaded component; always design while the shape cache is off.
  virtual workMode GetWorkMode() = 0;

  /// Has no effect.
  virtual void EmptyContextOperation() = 0;

  /// Hands each active direct component to the visitor. Only E_OUTOFMEMORY from it ends the visit
  /// early.
  virtual void VisitChildren(KIVIVisitor* visitor) = 0;
};
